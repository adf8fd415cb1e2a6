#include "effects/trail.h"

#include <algorithm>
#include <cmath>

#include "core/settings.h"
#include "core/text_exchange.h"
#include "graph/batch_mesh.h"
#include "nav/map_line.h"
#include "render/unit_view.h"
#include "rules/missile_type.h"
#include "session/world_state.h"

namespace {

constexpr float GlobeRadiusKm = 6370;  // saves give heights in radii

// Works out what a point knows of its neighbours.
void Measure(Trail& trail, size_t index) {
    Trail::Point& point = trail.points[index];
    const bool last = index + 1 == trail.points.size();
    trail.length -= point.toNext;
    point.toNext = last ? 0 : AngularDistance(point.place.vector, trail.points[index + 1].place.vector);
    trail.length += point.toNext;
    point.bend = 1;
    if (last || index == 0) return;
    const Vec3 back = trail.points[index - 1].place.vector - point.place.vector;
    const Vec3 ahead = trail.points[index + 1].place.vector - point.place.vector;
    auto dot = [](const Vec3& a, const Vec3& b) { return double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z; };
    if (double lengths = std::sqrt(dot(back, back) * dot(ahead, ahead)); lengths > 0)
        point.bend = dot(back, ahead) / lengths;
}

void Remove(Trail& trail, size_t index) {
    trail.length -= trail.points[index].toNext;
    trail.points.erase(trail.points.begin() + ptrdiff_t(index));
    if (index > 0) Measure(trail, index - 1);
    Measure(trail, index);
}

// From the tail at 0 to the missile at 1. Each channel fades at its own pace; it only adds light.
Color GetTrailColor(const TrailSettings& settings, float share) {
    auto blend = [&](float Color::*channel, float power) {
        return LerpFloat(settings.EndColor.*channel * share, settings.StartColor.*channel, std::pow(share, power));
    };
    return {blend(&Color::r, settings.BlendR), blend(&Color::g, settings.BlendG), blend(&Color::b, settings.BlendB), 0};
}

struct ShownPoint {
    Vec2 place;
    float share;
};

// Bright along its middle.
void BatchRibbon(const std::vector<ShownPoint>& line, float shift, float halfWidth, const TrailSettings& settings) {
    BatchMesh mesh(3 * int(line.size()), 12 * int(line.size()));
    for (size_t i = 0; i < line.size(); i++) {
        const Vec2 way = line[std::min(i + 1, line.size() - 1)].place - line[i > 0 ? i - 1 : 0].place;
        const Vec2 side = Vec2{-way.y, way.x} * (halfWidth / std::max(0.001f, std::hypot(way.x, way.y)));
        const Vec2 place = line[i].place + Vec2{shift, 0};
        const int left = mesh.Add(place.x - side.x, place.y - side.y, 0, PaletteClear);
        mesh.Add(place.x, place.y, 0, GetTrailColor(settings, line[i].share));
        mesh.Add(place.x + side.x, place.y + side.y, 0, PaletteClear);
        for (int k = left; k < left + 2 && i > 0; k++) mesh.Quad(k - 3, k - 2, k + 1, k);
    }
}

void DrawTrail(const Unit& missile, const MapStruct& map) {
    constexpr float ShortestPiece = 4;  // pixels
    const Trail& trail = *missile.Trajectory;
    const MissileType& type = *missile.MissileType;
    if (trail.points.size() < 2 || !(trail.length > 0)) return;
    const float halfWidth =
        std::max(1.2f, 0.15f * type.DrawScale * type.Trajectory.WidthMult * std::pow(map.MapScale, 0.3f));

    static std::vector<ShownPoint> line;
    auto finish = [&] {
        if (line.size() > 1) {
            auto [left, right] = std::ranges::minmax(line, {}, [](const ShownPoint& point) { return point.place.x; });
            if (map.TerrainView)
                BatchRibbon(line, 0, halfWidth, type.Trajectory);
            else
                VisitMapCopies(map, left.place.x, right.place.x,
                               [&](float shift) { BatchRibbon(line, shift, halfWidth, type.Trajectory); });
        }
        line.clear();
    };
    float flown = 0;
    for (const Trail::Point& point : trail.points) {
        const bool head = &point == &trail.points.back();
        const GlobePoint& place = head && IsDetected(missile) ? missile.DrawState.place : point.place;
        const float share = std::min(1.0f, flown / trail.length);
        flown += point.toNext;
        Vec3 shown;
        map.WorldToScreen(place.mapX, place.mapY, place.height, shown.x, shown.y, shown.z);
        if (shown.z < LeastVisibleDepth) {
            finish();
            continue;
        }
        if (map.TerrainView) shown = map.ProjectToScreen(shown);
        if (!line.empty()) {
            Vec2 last = line.back().place;
            // On a flat map the line goes on beyond the seam.
            if (!map.GlobeView) shown.x += std::round((last.x - shown.x) / map.FlatMapWidth) * map.FlatMapWidth;
            if (!head && std::fabs(shown.x - last.x) + std::fabs(shown.y - last.y) < ShortestPiece) continue;
        }
        line.push_back({{shown.x, shown.y}, share});
    }
    finish();
}

}  // namespace

void Trail::Append(const GlobePoint& place, const TrailSettings& settings) {
    if (std::isnan(place.vector.x + place.vector.y + place.vector.z)) return;
    if (!points.empty() && IsWithinManhattanDistance(points.back().place.vector, place.vector, 1e-8f)) return;
    points.push_back({place});
    if (points.size() > 1) Measure(*this, points.size() - 2);
    while (length > settings.MaxLength && points.size() > 2) Remove(*this, 0);
    while (int(points.size()) > std::max(2, settings.MaxPoints))
        Remove(*this, size_t(std::ranges::min_element(points.begin() + 1, points.end() - 1, {}, &Point::bend) -
                             points.begin()));
}

void ExtendTrail(Unit& missile) {
    const MissileType& type = *missile.MissileType;
    if (!type.Trajectory.Enabled || !DrawTraces || (!type.Ballistic && !IsKnown(missile))) return;
    if (!missile.Trajectory) missile.Trajectory = MakeDeep<Trail>();
    missile.Trajectory->Append(missile.Position, type.Trajectory);
}

void ExchangeTrail(TextExchange& form, Unit& missile) {
    constexpr std::string_view layout = "p % % ";
    if (!form.Optional(bool(missile.Trajectory), "Trajectory ")) return;
    Vec3 vector;
    float height = 0;
    if (form.Writing()) {
        for (const Trail::Point& point : missile.Trajectory->points)
            form.Line(layout, vector = point.place.vector, height = point.place.height / GlobeRadiusKm);
    } else {
        const bool wanted = missile.MissileType && missile.MissileType->Trajectory.Enabled;
        if (wanted) missile.Trajectory = MakeDeep<Trail>();
        while (form.Optional(false, layout, vector, height)) {
            GlobePoint place(NormalizeVec3(vector));
            place.height = height * GlobeRadiusKm;
            if (wanted) missile.Trajectory->Append(place, missile.MissileType->Trajectory);
        }
    }
    form.Line("\n");
}

void DrawTrails(const WorldState& world, const MapStruct& map) {
    if (!DrawTraces) return;
    for (const UnitNode& node : world.missiles) {
        const Unit& missile = *node.unit;
        if (missile.Trajectory && !missile.MissileType->FreeFalling && IsKnown(missile)) DrawTrail(missile, map);
    }
}
