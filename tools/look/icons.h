#pragma once

#include <map>
#include <string>

#include "canvas.h"

// The game's symbols, drawn on 20 x 20 cells. Each has up to four layers, the lowest first: loose parts, the body, its
// far side, fine cuts.
struct Icon {
    Outline soft, body, shade, cut;
};

class Icons {
  public:
    // Reads the symbols of an SVG file whose outlines are made of straight lines. A failure ends the program.
    explicit Icons(const std::string& path);
    const Icon& Get(const std::string& name) const;
    // Draws a symbol in a square of this size in units. Cuts are left out where they would vanish.
    void Draw(Canvas& canvas, const std::string& name, double x, double y, double size, Ink ink) const;
    // A flat symbol in one outline.
    Outline Whole(const std::string& name, double x, double y, double size) const;

  private:
    std::map<std::string, Icon> icons;
};
