#pragma once

#include <cstdint>
#include <vector>

#include "nav/border_set.h"

struct ALLEGRO_VERTEX_DECL;
struct Shader;

// A corner of a triangulated strip along borders. Those on the border itself are marked.
struct BorderEdgePoint {
    Vec2 position;
    bool onBorder = false;
};

// A vertex for each index: the corner, its whole triangle, and where the outline goes on from each of its corners.
std::vector<EdgeRecord> BuildBorderEdgeVertices(const std::vector<BorderEdgePoint>& points,
                                                const std::vector<int32_t>& indices);

// A vertex whose support pair lies on an edge that another line shares.
struct EdgeMark {
    static constexpr uint32_t MaxVertex = 0x1FFFFF, MaxLine = 255;
    uint32_t vertex = 0, pair = 0, line = 0;
};
constexpr uint32_t PackEdgeMark(EdgeMark mark) { return mark.vertex | mark.pair << 21 | mark.line << 24; }
constexpr EdgeMark UnpackEdgeMark(uint32_t code) { return {code & EdgeMark::MaxVertex, code >> 21 & 7, code >> 24}; }
