#pragma once

#include <cstdint>
#include <vector>

#include "core/geometry/vector_math.h"

struct BorderSet;

// What a region covers: closed rings in map coordinates, holes among them. One that crosses the date line stays whole,
// with x beyond 1.
struct TerritoryOutline {
    std::vector<std::vector<Vec2>> rings;
};

// Traces the areas 0 to count - 1 in a picture of area numbers, row by row; higher numbers belong to none. The picture
// covers the map and is twice as wide as high. Neighbours get the same points along their common border. The outlines
// keep within `tolerance` cells of their course.
std::vector<TerritoryOutline> TraceTerritories(const std::vector<uint8_t>& cells, int width, int count,
                                               float tolerance = 0.35f);

// A border set as map files hold it: a numbered line for each outline, with triangles to fill, edges to draw, and marks
// where two lines share an edge.
BorderSet MakeBorderSet(const std::vector<TerritoryOutline>& outlines);
