#include <algorithm>
#include <cmath>

#include "graph/batch2d.h"
#include "render/map_preview.h"
#include "warplan/view/panel_parts.h"

// On the flat map a circle widens towards the poles.
void DrawRangeDisk(const PointPlusRadius& circle, const MapPreview& view, const Color& color) {
    constexpr int Corners = 32;
    constexpr float HighestLatitude = 0.9f * Pi / 2;
    const float halfHeight = circle.radius / Pi;
    for (float wrap : {0.f, 1.f, -1.f}) {
        auto corner = [&](int number) {
            const float angle = 2 * Pi * float(number) / Corners, y = circle.point.mapY + halfHeight * std::sin(angle);
            const float latitude = std::min(std::abs(y - 0.5f) * Pi, HighestLatitude);
            return view.ToScreen(circle.point.mapX + wrap + halfHeight / 2 * std::cos(angle) / std::cos(latitude), y);
        };
        const Vec2 centre = view.ToScreen(circle.point.mapX + wrap, circle.point.mapY);
        for (int number = 0; number < Corners; number++) {
            const Vec2 from = corner(number), to = corner(number + 1);
            BatchTriangle(centre.x, centre.y, from.x, from.y, to.x, to.y, color);
        }
    }
}
