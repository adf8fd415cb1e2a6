#pragma once

#include <cmath>
#include <vector>

#include "core/geometry/great_circle.h"
#include "graph/display.h"
#include "render/map_camera.h"
#include "state/map/map_struct.h"

// What lies on the far side of the globe has less.
constexpr float LeastVisibleDepth = 0.075f;

// The copies of something on a flat map that can be seen: calls draw(shift) for each.
template <class Draw>
void VisitMapCopies(const MapStruct& map, float left, float right, Draw&& draw) {
    if (map.GlobeView) return draw(0.0f);
    float width = map.FlatMapWidth;
    if (!(width > 0)) return;
    // The tilted view widens towards the horizon.
    const float screen = float(DisplaySize.width), beyond = map.TerrainView ? screen / 2 : 0;
    for (float copy = std::ceil((-beyond - right) / width); left + copy * width < screen + beyond; copy++)
        draw(copy * width);
}

// Projects arcs that follow one another. Calls draw(points) for each piece of the line that can be seen, a line of this
// width in pixels.
template <class Draw>
void VisitMapLine(const MapStruct& map, const std::vector<const GreatCircleArc*>& arcs, float width, Draw&& draw) {
    std::vector<Vec2> points;
    float left = 0, right = 0;
    auto finish = [&] {
        if (points.size() > 1)
            VisitMapCopies(map, left - width, right + width, [&](float shift) {
                std::vector<Vec2> copy = points;
                for (Vec2& point : copy) point.x += shift;
                draw(copy);
            });
        points.clear();
    };
    for (const GreatCircleArc* arc : arcs) {
        int steps = std::max(2, int(arc->angle * 360 / Pi));
        for (int i = 0; i <= steps; i++) {
            GlobePoint place(arc->PointAt(float(i) / float(steps)));
            Vec2 point;
            float depth;
            SurfaceToScreen(map, place.mapX, place.mapY, point.x, point.y, depth);
            if (map.GlobeView && depth < LeastVisibleDepth) {
                finish();
                continue;
            }
            // On a flat map the line goes on beyond the seam.
            if (!map.GlobeView && !points.empty())
                point.x += std::round((points.back().x - point.x) / map.FlatMapWidth) * map.FlatMapWidth;
            if (!points.empty() && points.back() == point) continue;
            left = points.empty() ? point.x : std::min(left, point.x);
            right = points.empty() ? point.x : std::max(right, point.x);
            points.push_back(point);
        }
    }
    finish();
}
