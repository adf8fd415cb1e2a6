/*
 * Draws the legs of a route as thick lines, in runs that share a style. DrawLegs walks the steps
 * in order and hands each arc to a RouteLine, which gathers them and sends a run to the batch when
 * the style changes, a leg is left out or the route ends. The gathered arcs are pointers into the
 * route's steps, so a RouteLine must not outlive the call.
 */
#include <cmath>
#include <vector>

#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/sprite.h"
#include "graph/thick_polyline.h"
#include "render/map_camera.h"
#include "render/map_line.h"
#include "state/map/map_struct.h"
#include "state/units/route.h"
#include "ui/hud_skin.h"

namespace {

bool IsSamePlace(const Vec3& a, const Vec3& b) {
    constexpr float Rounding = 1e-8f;
    return std::fabs(a.x - b.x) <= Rounding && std::fabs(a.y - b.y) <= Rounding && std::fabs(a.z - b.z) <= Rounding;
}

// The line is closed: the leg from its last point back to its first counts too. An arc that runs
// the other way does not match.
bool IsOnPolyline(const GreatCircleArc& arc, const std::vector<GlobePoint>& line) {
    for (size_t i = 0; i < line.size(); i++)
        if (IsSamePlace(arc.start, line[i].vector) && IsSamePlace(arc.end, line[(i + 1) % line.size()].vector))
            return true;
    return false;
}

// A route's line, drawn in pieces where it changes its style.
class RouteLine {
  public:
    // Over 75 ticks the pulse swells the width from 0.75 to about 1.25 times and back; without it
    // the factor is 1.
    RouteLine(const MapStruct& map, const Route::DrawOptions& options)
        : map(map),
          pulse(options.pulse ? std::fabs(std::sin(float(UITick % 75) * Pi / 75)) * 0.5f + 0.75f : 1),
          flow(options.flow ? float(UITick % 50) / 50 : 0) {}

    void Use(const RouteStyle& next) {
        if (style == &next) return;
        // What has been gathered still belongs to the old style, so it goes out first. On the
        // first call there is no style yet, but no arcs either.
        Flush();
        style = &next;
    }
    void Add(const GreatCircleArc& arc) { arcs.push_back(&arc); }
    void Flush() {
        if (arcs.empty()) return;
        float width = Size(*style) * 2 * UIScale.x;
        VisitMapLine(map, arcs, width, [&](const std::vector<Vec2>& points) {
            BatchThickPolyline(points, style->color, width, flow, 1, style->pattern);
        });
        arcs.clear();
    }
    void DrawMarker(const GlobePoint& end) const {
        const AtlasSprite* sprite = SkinSpriteTable[FinalPosition_Mark];
        float x, y, depth;
        SurfaceToScreen(map, end.mapX, end.mapY, x, y, depth);
        if (!sprite || depth < LeastVisibleDepth) return;
        float natural = GetSpriteNaturalWidth(sprite);
        if (!(natural > 0)) return;
        // At four times the scale the marker is twice as wide.
        float width = std::sqrt(map.MapScale) * natural * 0.5f * Size(*style) * UIScale.x;
        float height = GetSpriteNaturalHeight(sprite) * width / natural;
        VisitMapCopies(map, x - width / 2, x + width / 2, [&](float shift) {
            BatchSpriteQuad(sprite, x + shift - width / 2, y - height / 2, 0, width, height);
        });
    }

  private:
    float Size(const RouteStyle& of) const { return pulse * map.OrdersScaling * of.width; }

    const MapStruct& map;
    const RouteStyle* style = nullptr;
    float pulse, flow;
    std::vector<const GreatCircleArc*> arcs;  // that follow one another in this style
};

}  // namespace

void Route::DrawLegs(const MapStruct& map, const RouteStyle& style, const RouteStyle& landingStyle,
                     const DrawOptions& options) const {
    if (steps.empty()) return;
    RouteLine line(map, options);
    for (const RouteStep& step : steps) {
        line.Use(step.tag == 1 ? landingStyle : style);
        if (options.matchPolyline && IsOnPolyline(step.arc, *options.matchPolyline))
            line.Flush();
        else
            line.Add(step.arc);
        // The leg that ends here is still drawn, but no marker.
        if (options.stopPoint && IsSamePlace(step.arc.end, options.stopPoint->vector)) return line.Flush();
    }
    line.Flush();
    if (options.marker) line.DrawMarker(end);
}
