#pragma once

#include <vector>

#include "outlines.h"
#include "planet.h"

struct Rgb32 {
    float r = 0, g = 0, b = 0;
};

// A painted piece of the map, in linear light, with the ground's slopes to the east and to the south.
struct Painting {
    int width = 0, height = 0;
    std::vector<Rgb32> colors;
    std::vector<float> slopeEast, slopeSouth;
};

// Paints the ground as the game shows it by day: land shaded by its relief, a calm sea with its shelves, ice where it
// is.
class Painter {
  public:
    // For pictures of the whole map that are this wide.
    Painter(const Planet& planet, int width);
    // Any thread. Columns wrap.
    Painting Paint(int x, int y, int width, int height) const;

  private:
    struct Patch;
    void RaiseLand(Patch& patch) const;
    void Shade(Patch& patch) const;
    Rgb32 LandColor(const Patch& patch, int column, int row) const;
    Rgb32 SeaColor(double u, double v) const;

    const Planet& m_planet;
    Coverage m_land;
    int m_width, m_height;
    float m_kmPerPixel, m_seaRelief;
};
