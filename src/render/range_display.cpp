#include "render/range_display.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "graph/batch_mesh.h"
#include "nav/map_line.h"
#include "render/primitive_mesh.h"
#include "ui/ui_clock.h"
#include "world/map_struct.h"

namespace {

constexpr int UnusedTicks = 900;                   // after which a cap is forgotten
constexpr float DashLength = 22, RimWidth = 3.5f;  // in units of the interface

constexpr float FillStrength = 0.6f;  // the rim tells where a range ends, so the ground may stay as it is

struct CapDetail {
    float upToKm;
    int rings, segments;
};
constexpr CapDetail CapDetails[] = {{400, 4, 48}, {1500, 6, 64}, {4500, 8, 96}, {INFINITY, 16, 128}};

const CapDetail& GetCapDetail(float radius) {
    return *std::ranges::find_if(CapDetails, [&](const CapDetail& detail) { return radius <= detail.upToKm; });
}

// Ranges of one radius share a cap.
std::map<int, PrimitiveMesh> Caps;

const PrimitiveMesh& GetRangeCapMesh(float radius) {
    auto [entry, fresh] = Caps.try_emplace(int(std::lround(radius)));
    const CapDetail& detail = GetCapDetail(radius);
    if (fresh) BuildSphereCapMesh(entry->second, radius * RadiansPerKm, detail.rings, detail.segments, PaletteWhite);
    entry->second.lastUsed = UITick;
    return entry->second;
}

void AgeRangeCapMeshes() {
    std::erase_if(Caps, [](const auto& entry) { return UITick - entry.second.lastUsed > UnusedTicks; });
}

// A circle in pixels of the screen. The nearness of a point is 1 at the centre and 0 at the radius.
struct ShownCircle {
    struct Point {
        Vec2 place;
        float nearness;
        bool hidden = false;  // behind the globe, and moved to its rim
    };
    std::vector<Point> points;
    std::vector<int> triangles;
    std::vector<std::pair<int, int>> rim;

    void Quad(int a, int b, int c, int d) { triangles.insert(triangles.end(), {a, b, c, a, c, d}); }
};

// From north to south, in rows that reach as far to both sides as the circle does. Gives half its greatest width.
float LayOutOnFlatMap(const MapStruct& map, float mapY, float radius, ShownCircle& circle) {
    const float angle = radius * RadiansPerKm, latitude = std::clamp((0.5f - mapY) * Pi, -1.555f, 1.555f);
    const float sinLatitude = std::sin(latitude), cosLatitude = std::cos(latitude);
    const float sinAngle = std::sin(angle), cosAngle = std::cos(angle);
    float widest = 0;
    auto addRow = [&](float rowLatitude, float longitude, bool onRim) {
        float y = map.FlatMapOffsetY + map.MapShiftY + (0.5f - rowLatitude / Pi) * map.FlatMapHeight;
        float half = longitude / (2 * Pi) * map.FlatMapWidth;
        widest = std::max(widest, half);
        int left = int(circle.points.size()), middle = left + 1, right = left + 2;
        float nearness = std::max(0.0f, 1 - std::fabs(rowLatitude - latitude) / angle);
        circle.points.insert(circle.points.end(), {{{-half, y}, 0}, {{0, y}, nearness}, {{half, y}, 0}});
        if (left == 0) return;
        circle.Quad(left - 3, middle - 3, middle, left);
        circle.Quad(middle - 3, right - 3, right, middle);
        if (onRim) circle.rim.insert(circle.rim.end(), {{left - 3, left}, {right - 3, right}});
    };
    // Around both poles the circle is what a smaller one around the opposite point leaves.
    const bool north = latitude + angle > Pi / 2, south = latitude - angle < -Pi / 2;
    const int rows = GetCapDetail(radius).segments / 2;
    if (north) addRow(Pi / 2, Pi, false);
    for (int i = 0; i <= rows; i++) {
        float bearing = Pi * float(i) / float(rows), towardsNorth = sinAngle * std::cos(bearing);
        float height = std::clamp(sinLatitude * cosAngle + cosLatitude * towardsNorth, -1.0f, 1.0f);
        float longitude =
            std::atan2(sinAngle * std::fabs(std::sin(bearing)), cosLatitude * cosAngle - sinLatitude * towardsNorth);
        addRow(std::asin(height), longitude, i > 0);
    }
    if (south) addRow(-Pi / 2, Pi, false);
    return widest;
}

// False when nothing of it can be seen.
bool LayOutOnGlobe(const MapStruct& map, float mapX, float mapY, float radius, ShownCircle& circle) {
    const float angle = radius * RadiansPerKm;
    const Vec3 axis = map.GlobeRotation.RotateVec3(MapCoordsToYUpVector(mapX, mapY));
    const Vec2 middle{float(DisplaySize.width / 2), float(DisplaySize.height / 2)};
    const float reach = map.GlobeRadius * angle;
    if (std::acos(std::clamp(axis.z, -1.0f, 1.0f)) - angle > Pi / 2 ||
        std::fabs(axis.x) * map.GlobeRadius - reach > 2 * middle.x ||
        std::fabs(axis.y) * map.GlobeRadius - reach > 2 * middle.y)
        return false;
    const Vec3 across = PerpendicularAxis(axis, {0, 1, 0}), along = CrossVec3(axis, across);
    const PrimitiveMesh& cap = GetRangeCapMesh(radius);
    for (size_t i = 0; i < cap.vertices.size(); i++) {
        Vec3 point = across * cap.vertices[i].x + along * cap.vertices[i].y + axis * cap.vertices[i].z;
        float scale = map.GlobeRadius / (point.z < 0 ? std::max(1e-6f, std::hypot(point.x, point.y)) : 1);
        int ring = (int(i) + cap.segments - 1) / cap.segments;
        circle.points.push_back(
            {middle + Vec2{point.x, point.y} * scale, 1 - float(ring) / float(cap.rings), point.z < 0});
        if (!map.TerrainView) continue;
        Vec2& place = circle.points.back().place;
        map.ProjectPointToScreen(place.x, place.y, std::max(0.0f, point.z), place.x, place.y);
    }
    auto isHidden = [&](int index) { return circle.points[size_t(index)].hidden; };
    for (auto corner = cap.indices.begin(); corner != cap.indices.end(); corner += 3)
        if (!std::all_of(corner, corner + 3, isHidden))
            circle.triangles.insert(circle.triangles.end(), corner, corner + 3);
    const int first = int(cap.vertices.size()) - cap.segments;
    for (int i = 0; i < cap.segments; i++) {
        int from = first + i, to = first + (i + 1) % cap.segments;
        if (!isHidden(from) && !isHidden(to)) circle.rim.emplace_back(from, to);
    }
    return true;
}

// Calls visit(circle) for each copy of it that the view may show.
template <class Visit>
void VisitShownCircles(const MapStruct& map, float mapX, float mapY, float radius, Visit&& visit) {
    radius = std::min(radius, 0.999f * Pi * KmPerRadian);
    if (!(radius > 0)) return;
    ShownCircle circle;
    if (map.GlobeView) {
        if (LayOutOnGlobe(map, mapX, mapY, radius, circle)) visit(circle);
        return;
    }
    const float screenHeight = float(DisplaySize.height), reach = radius / (Pi * KmPerRadian) * map.FlatMapHeight;
    const float x = map.MapShiftX + mapX * map.FlatMapWidth,
                y = map.FlatMapOffsetY + map.MapShiftY + mapY * map.FlatMapHeight;
    if (y + reach < (map.TerrainView ? -screenHeight : 0) || y - reach > screenHeight) return;
    const float half = LayOutOnFlatMap(map, mapY, radius, circle) + (map.TerrainView ? screenHeight : 0);
    VisitMapCopies(map, x - half, x + half, [&](float shift) {
        ShownCircle copy = circle;
        for (ShownCircle::Point& point : copy.points) {
            Vec2& place = point.place;
            place.x += x + shift;
            // Far below the screen lies what is behind the tilted camera.
            if (map.TerrainView)
                map.ProjectPointToScreen(place.x, std::min(place.y, 2 * screenHeight), 0, place.x, place.y);
        }
        visit(copy);
    });
}

template <class ColorAt>
void BatchArea(const ShownCircle& circle, float depth, ColorAt&& colorAt) {
    BatchMesh mesh(int(circle.points.size()), int(circle.triangles.size()));
    int base = 0;
    for (size_t i = 0; i < circle.points.size(); i++) {
        const ShownCircle::Point& point = circle.points[i];
        base = mesh.Add(point.place.x, point.place.y, depth, colorAt(point.nearness)) - int(i);
    }
    for (size_t i = 0; i < circle.triangles.size(); i += 3)
        mesh.Triangle(base + circle.triangles[i], base + circle.triangles[i + 1], base + circle.triangles[i + 2]);
}

struct RimPiece {
    Vec2 from, to;
    float start;  // how far along its rim it begins
};

void AppendRim(const ShownCircle& circle, std::vector<RimPiece>& pieces) {
    float along = 0;
    // On the flat map the two halves take turns, and each counts its own length.
    const bool halves = circle.rim.size() > 1 && circle.rim[0].second != circle.rim[1].first;
    for (size_t i = 0; i < circle.rim.size(); i++) {
        Vec2 from = circle.points[size_t(circle.rim[i].first)].place,
             to = circle.points[size_t(circle.rim[i].second)].place;
        if (std::max(from.x, to.x) >= 0 && std::min(from.x, to.x) <= float(DisplaySize.width) &&
            std::max(from.y, to.y) >= 0 && std::min(from.y, to.y) <= float(DisplaySize.height))
            pieces.push_back({from, to, along});
        if (!halves || i % 2) along += std::hypot(to.x - from.x, to.y - from.y);
    }
}

void BatchDashes(const RimPiece& piece, float depth, const Color& color) {
    const Vec2 way = piece.to - piece.from;
    const float length = std::hypot(way.x, way.y), period = DashLength * UIScale.x;
    if (!(length > 0) || length > 1000 * period) return;
    const Vec2 side = Vec2{-way.y, way.x} * (std::max(1.5f, RimWidth * UIScale.x) / length);
    for (float dash = -std::fmod(piece.start, period); dash < length; dash += period) {
        float ends[2] = {std::max(0.0f, dash), std::min(length, dash + 0.6f * period)};
        if (ends[0] >= ends[1]) continue;
        BatchMesh mesh(6, 12);
        int corners[2][3];
        for (int end = 0; end < 2; end++)
            for (int i = 0; i < 3; i++) {
                Vec2 point = piece.from + way * (ends[end] / length) + side * float(i - 1);
                corners[end][i] = mesh.Add(point.x, point.y, depth, i == 1 ? color : PaletteClear);
            }
        for (int i = 0; i < 2; i++) mesh.Quad(corners[0][i], corners[0][i + 1], corners[1][i + 1], corners[1][i]);
    }
}

Color GetRimColor(const Color& fill) {
    float brightest = std::max({fill.r, fill.g, fill.b, 0.01f});
    return LerpColor({fill.r / brightest, fill.g / brightest, fill.b / brightest, 1}, PaletteWhite, 0.3f);
}

// At one depth each pixel is tinted once: holes come first, and of the rims only the outer outline is left.
void BatchGroup(const MapStruct& map, const std::vector<PlacedRing>& group, float depth) {
    std::vector<RimPiece> rim;
    auto fill = [&](const PlacedRing& placed, float radius, const Color& color) {
        VisitShownCircles(map, placed.mapX, placed.mapY, radius, [&](const ShownCircle& circle) {
            BatchArea(circle, depth, [&](float) { return color; });
            AppendRim(circle, rim);
        });
    };
    for (const PlacedRing& placed : group) fill(placed, placed.ring.innerRadius, PaletteClear);
    for (const PlacedRing& placed : group)
        fill(placed, placed.ring.radius, ScaledColor(placed.ring.color, FillStrength));
    const Color color = GetRimColor(group.front().ring.color);
    for (const RimPiece& piece : rim) BatchDashes(piece, depth, color);
}

}  // namespace

void DrawRangeDisplays(MapStruct& map, const RingsOfAFrame& groups) {
    AgeRangeCapMeshes();
    if (groups.empty()) return;
    FlushSpriteBatch();
    map.ResetDepthBuffer();
    // Each group lies nearer than the one before.
    for (size_t i = 0; i < groups.size(); i++) BatchGroup(map, groups[i], -float(i) / float(groups.size()));
    FlushSpriteBatch();
    map.ResetDepthState();
}

void BatchFadingRange(const MapStruct& map, float mapX, float mapY, float radius, const Color& color) {
    VisitShownCircles(map, mapX, mapY, radius, [&](const ShownCircle& circle) {
        BatchArea(circle, 0, [&](float nearness) { return ScaledColor(color, nearness); });
    });
}
