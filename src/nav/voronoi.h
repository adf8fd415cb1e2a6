#pragma once

#include "nav/polygons.h"

// Which point of a set is nearest, everywhere in the plane: cells with a point each, their corners and edges.
struct VoronoiEdge {
    int32_t end;   // the corner it leads to; -1: none, it has no end
    int32_t site;  // the point whose cell lies on its left
};
struct VoronoiDiagram {
    struct Corner {
        double x, y;
        int32_t firstEdge, edgeCount;  // in order around the corner
    };
    std::vector<Corner> corners;
    std::vector<VoronoiEdge> edges;
};
// The points must differ.
VoronoiDiagram MakeVoronoiDiagram(const std::vector<PlanePoint>& points);
