#pragma once

#include <cstdint>
#include <vector>

#include "core/color.h"

struct BorderSet;

// A vertex of a set of point lists. With 1000 added to its alpha it lies on the way from the second place to the first,
// as far as SupportPointMultiplier says.
struct StripVertex {
    float x, y, fromX, fromY;
    Color color;
};
static_assert(sizeof(StripVertex) == 32);

struct StripMesh {
    std::vector<StripVertex> vertices;
    std::vector<int32_t> indices;
};

void AppendFill(StripMesh& mesh, const BorderSet& set, const Color& color);
// Between regions of one owner: mode 0 a plain band in the third colour, 1 one that turns into the second, 2 an
// ordinary edge of half the main colour.
void AppendEdgeStrips(StripMesh& mesh, const BorderSet& set, float internalMode, const Color& main, const Color& second,
                      const Color& third);
