#pragma once

#include <string>
#include <vector>

#include "grid.h"

// The towns by night. Large ones scatter their light in grains round their centre.
class TownLights {
  public:
    explicit TownLights(const std::string& towns);
    // How bright each pixel is, from 0 to 1, in a piece of a map that is `mapWidth` wide. Any thread.
    std::vector<float> Paint(int mapWidth, int x, int y, int width, int height) const;

  private:
    struct Grain {
        float u, v, light;
    };
    std::vector<std::vector<Grain>> m_rows;  // by latitude, each row from west to east
    Grid m_glow;                             // faint light over the wider surroundings
};
