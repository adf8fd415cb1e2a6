#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "inputs.h"

// All rasters of a map have this size. Passages need four cells to stay open; half the width closes the Red Sea.
constexpr int MapWidth = 4096, MapHeight = MapWidth / 2;

// Numbers of regions by cell, row by row; NoRegion where there is none.
using RegionCells = std::vector<uint8_t>;
constexpr size_t CellIndex(int column, int row) {
    return size_t(row) * MapWidth + size_t((column + MapWidth) % MapWidth);
}

// Who moves where, by the sums in layers.png.
enum MoverBits { SurfaceShips = 1, Submarines = 2, GroundUnits = 4 };

struct Geography {
    std::vector<RegionRow> regions;
    std::vector<CityRow> cities;
    NumberPicture outlines;  // regions, finer than the map's cells
    RegionCells land;        // on land alone
    RegionCells coastal;     // carried out over the coastal waters
    NumberPicture movers;
};
Geography ReadGeography(const std::string& inputs);
