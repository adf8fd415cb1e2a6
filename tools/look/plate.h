#pragma once

#include "canvas.h"

// A rectangle of smoked glass whose top left corner is cut: cards, buttons, slots and boxes are all made of it.
struct Plate {
    Paint glass;
    Paint line;
    double lineWidth = 3;
    double cut = 0;
    Ink cutLine{0, 0, 0, 0};  // along the cut corner
    double cutLineWidth = 3.4;
    double ink = 0;          // dark line around it
    double shadow = 0;       // soft shadow around it, as wide
    double highlight = 0;    // light below the upper line
    double innerShadow = 0;  // dark below the upper line, as high
    Ink lamp{0, 0, 0, 0};    // along the bottom, with a glow
};

// The outline grown by a distance (or shrunk).
Outline CutGrown(double x, double y, double w, double h, double cut, double by);
void Draw(Canvas& canvas, double x, double y, double w, double h, const Plate& plate);
