/*
 * Decides whether a part of the map can be seen, erring towards yes. The constructor turns the
 * window into one upright rectangle, in screen pixels or, for the tilted view, on the terrain
 * plane; Shows places an area in the same measure and compares. The rectangle is taken once while
 * shifts, sizes and rotation are read from the map at each call, so an object is good only for the
 * view it was built in.
 */
#include "render/visible_area.h"

#include <algorithm>
#include <cmath>

#include "graph/display.h"
#include "render/map_camera.h"
#include "state/map/map_struct.h"

VisibleArea::VisibleArea(const MapStruct& map) : map(map) {
    float width = float(DisplaySize.width), height = float(DisplaySize.height);
    // The bounds start inside out, so the first corner sets all four.
    left = top = 1e9f;
    right = bottom = -1e9f;
    // Mountains rise into the tilted view from below it. On the globe the middle of an edge may reach farthest.
    const float low = map.TerrainView ? 1.08f * height : height;
    for (Vec2 corner : {Vec2{0, 0}, {width / 2, 0}, {width, 0}, {0, low}, {width / 2, low}, {width, low}}) {
        if (map.TerrainView) corner = ScreenToTerrainPlane(map, corner.x, corner.y);
        left = std::min(left, corner.x);
        right = std::max(right, corner.x);
        top = std::min(top, corner.y);
        bottom = std::max(bottom, corner.y);
    }
}

bool VisibleArea::Shows(float minX, float maxX, float minY, float maxY, float shift) const {
    if (!map.GlobeView) {
        float x = map.MapShiftX + shift, y = map.MapShiftY + map.FlatMapOffsetY;
        return maxX * map.FlatMapWidth + x >= left && minX * map.FlatMapWidth + x <= right &&
               maxY * map.FlatMapHeight + y >= top && minY * map.FlatMapHeight + y <= bottom;
    }
    // A circle around the area, wide enough where it comes nearest to the equator.
    float widest = std::sin(std::clamp(0.5f, minY, maxY) * Pi);
    // Half the diagonal, on a globe of radius 1. An area 0.1 by 0.1 at the equator gives
    // hypot(0.314, 0.157), about 0.35.
    float radius = std::hypot((maxX - minX) * Pi * widest, (maxY - minY) * Pi / 2);
    if (radius > 1) return true;
    Vec3 centre = map.GlobeRotation.RotateVec3(MapCoordsToYUpVector((minX + maxX) / 2, (minY + maxY) / 2));
    // Positive z faces the viewer, so this circle lies wholly on the far side.
    if (centre.z < -radius) return false;
    float x = centre.x * map.GlobeRadius + float(DisplaySize.width / 2),
          y = centre.y * map.GlobeRadius + float(DisplaySize.height / 2);
    float reach = radius * map.GlobeRadius;
    return x + reach >= left && x - reach <= right && y + reach >= top && y - reach <= bottom;
}
