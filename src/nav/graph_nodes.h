#pragma once

#include "core/geometry/arc_polygon.h"

// Nodes of path graphs stand so far off their corner, about 4 km.
constexpr float NodeDistance = 0.3f * Pi / 1440;

// Off the corner at the segment's start, on the side of those who move.
inline Vec3 PlaceGraphNode(const CoastSegment& segment, bool landLayer) {
    return NormalizeVec3(segment.arc.start + segment.startCornerDirection * (landLayer ? -NodeDistance : NodeDistance));
}
