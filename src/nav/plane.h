#pragma once

#include <cmath>

#include "core/geometry/vector_math.h"
#include "nav/polygons.h"

// The map as a plane of whole units, in which a step along x is as long as one along y at the equator.
constexpr int32_t PlaneWidth = 1 << 23;  // a float holds every place up to twice round the globe

inline PlanePoint ToPlane(Vec2 mapPoint) {
    return {static_cast<int32_t>(std::lround(double(mapPoint.x) * PlaneWidth)),
            static_cast<int32_t>(std::lround(double(mapPoint.y) * (PlaneWidth / 2)))};
}
inline Vec2 FromPlane(PlanePoint point) {
    return {static_cast<float>(double(point.x) / PlaneWidth), static_cast<float>(double(point.y) / (PlaneWidth / 2))};
}

// Points inside an area that keep its triangles so small that they follow the globe.
PlaneRing MakeFillPoints(const PlaneArea& area);
