/*
 * Draws a route on the globe or the flat map as thick lines. Draw marks the steps that lie on a
 * given polyline, and DrawLegs hands the others to a RouteLine. That cuts arcs into screen points
 * and gathers them until the style changes, a marked step or the globe's rim interrupts the line,
 * or the route ends; Flush then draws what is gathered, once for each visible copy of a flat map.
 */
#include <cmath>
#include <vector>

#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/sprite.h"
#include "graph/thick_polyline.h"
#include "hud/hud_skin.h"
#include "nav/route.h"
#include "ui/ui_clock.h"
#include "world/map_struct.h"

namespace {

constexpr float LeastDepth = 0.075f;  // what lies behind the globe's rim has less

// Floats between 0.5 and 1 lie about 6e-8 apart, so components of that size must be equal; the
// margin helps only small ones.
bool IsSamePlace(const Vec3& a, const Vec3& b) {
    constexpr float Rounding = 1e-8f;
    return std::fabs(a.x - b.x) <= Rounding && std::fabs(a.y - b.y) <= Rounding && std::fabs(a.z - b.z) <= Rounding;
}

// The polyline counts as closed, its last point joined to the first. An arc that runs the other
// way doesn't match.
bool IsOnPolyline(const GreatCircleArc& arc, const std::vector<GlobePoint>& line) {
    for (size_t i = 0; i < line.size(); i++)
        if (IsSamePlace(arc.start, line[i].vector) && IsSamePlace(arc.end, line[(i + 1) % line.size()].vector))
            return true;
    return false;
}

// The copies of something on a flat map that can be seen: calls draw(shift) for each.
template <class Draw>
void VisitCopies(const MapStruct& map, float left, float right, Draw&& draw) {
    if (map.GlobeView) return draw(0.0f);
    float width = map.FlatMapWidth;
    if (!(width > 0)) return;
    // Begins with the first copy whose right edge reaches the screen. On a map 1000 wide and a
    // screen 1920 wide, something from -200 to 300 is drawn with shifts 0, 1000 and 2000.
    for (float copy = std::ceil(-right / width); left + copy * width < float(DisplaySize.width); copy++)
        draw(copy * width);
}

// A line along arcs, drawn in pieces where it is hidden or changes its style.
class RouteLine {
  public:
    // pulse swings from 0.75 to about 1.25 and back in 75 ticks; flow climbs from 0 to 0.98 in 50
    // ticks and starts again.
    RouteLine(const MapStruct& map, const Route::DrawOptions& options)
        : map(map),
          pulse(options.pulse ? std::fabs(std::sin(float(UITick % 75) * Pi / 75)) * 0.5f + 0.75f : 1),
          flow(options.flow ? float(UITick % 50) / 50 : 0) {}

    // Styles are compared and kept by address, so a style must outlive its use here. What is
    // gathered is drawn first, in the old style.
    void Use(const RouteStyle& next) {
        if (style == &next) return;
        Flush();
        style = &next;
    }
    void Add(const GreatCircleArc& arc) {
        // One piece for each half degree, at least two: an arc of 0.1 gives 11.
        int steps = std::max(2, int(arc.angle * 360 / Pi));
        for (int i = 0; i <= steps; i++) AddPoint(GlobePoint(arc.PointAt(float(i) / float(steps))));
    }
    void Flush() {
        if (points.size() > 1) {
            float left = points[0].x, right = left;
            for (Vec2 point : points) {
                left = std::min(left, point.x);
                right = std::max(right, point.x);
            }
            float width = Size(*style) * 2 * UIScale.x;
            VisitCopies(map, left - width, right + width, [&](float shift) {
                std::vector<Vec2> copy = points;
                for (Vec2& point : copy) point.x += shift;
                BatchThickPolyline(copy, style->color, width, flow, 1, style->pattern);
            });
        }
        points.clear();
    }
    void DrawMarker(const GlobePoint& end) const {
        const AtlasSprite* sprite = SkinSpriteTable[FinalPosition_Mark];
        float x, y, depth;
        map.SurfaceToScreen(end.mapX, end.mapY, x, y, depth);
        if (!sprite || depth < LeastDepth) return;
        float natural = GetSpriteNaturalWidth(sprite);
        if (!(natural > 0)) return;
        float width = std::sqrt(map.MapScale) * natural * 0.5f * Size(*style) * UIScale.x;
        float height = GetSpriteNaturalHeight(sprite) * width / natural;
        VisitCopies(map, x - width / 2, x + width / 2, [&](float shift) {
            BatchSpriteQuad(sprite, x + shift - width / 2, y - height / 2, 0, width, height);
        });
    }

  private:
    float Size(const RouteStyle& of) const { return pulse * map.OrdersScaling * of.width; }

    // On the globe, a point behind the rim ends the piece. On a flat map 1000 wide, a point at 5
    // after one at 990 is moved to 1005, so the line doesn't run back across the map.
    void AddPoint(const GlobePoint& place) {
        Vec2 point;
        float depth;
        map.SurfaceToScreen(place.mapX, place.mapY, point.x, point.y, depth);
        if (map.GlobeView && depth < LeastDepth) return Flush();
        // On a flat map the line goes on beyond the seam.
        if (!map.GlobeView && !points.empty())
            point.x += std::round((points.back().x - point.x) / map.FlatMapWidth) * map.FlatMapWidth;
        if (points.empty() || !(points.back() == point)) points.push_back(point);
    }

    const MapStruct& map;
    const RouteStyle* style = nullptr;
    float pulse, flow;
    std::vector<Vec2> points;
};

}  // namespace

void Route::Draw(const MapStruct& map, const RouteStyle& style, const DrawOptions& options) {
    if (drawMatch != options.matchPolyline) {
        drawMatch = options.matchPolyline;
        for (RouteStep& step : steps)
            step.onDrawMatch = options.matchPolyline && IsOnPolyline(step.arc, *options.matchPolyline);
    }
    DrawLegs(map, style, style, options);
}

void Route::DrawLegs(const MapStruct& map, const RouteStyle& style, const RouteStyle& landingStyle,
                     const DrawOptions& options) const {
    if (steps.empty()) return;
    RouteLine line(map, options);
    for (const RouteStep& step : steps) {
        line.Use(step.tag == 1 ? landingStyle : style);
        if (options.matchPolyline && step.onDrawMatch)
            line.Flush();
        else
            line.Add(step.arc);
        // A stop point ends the drawing here, so the marker isn't drawn.
        if (options.stopPoint && IsSamePlace(step.arc.end, options.stopPoint->vector)) return line.Flush();
    }
    line.Flush();
    if (options.marker) line.DrawMarker(end);
}
