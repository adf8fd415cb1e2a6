/*
 * Builds solids out of flat faces whose normals point outwards. The shapes differ in the rings of
 * points they lay, and Skin turns such rings into faces, so their corners may run either way
 * round. Mark adds its one face without Skin. The methods give the piece back, which lets calls be
 * chained.
 */
#include <cmath>

#include "workshop.h"

namespace {

constexpr float SheetThickness = 0.14f;

Vec3 Middle(const std::vector<Vec3>& points) {
    Vec3 sum;
    for (const Vec3& point : points) sum = sum + point;
    return sum * (1 / float(points.size()));
}

// Lays a ring of ten points for each pair of the profile. A radius of 0 puts all ten at one place,
// which makes a tip.
template <class Place>
std::vector<std::vector<Vec3>> MakeRings(const std::vector<Vec2>& profile, Place&& place) {
    constexpr int Sides = 10;
    std::vector<std::vector<Vec3>> rings;
    for (auto [along, radius] : profile) {
        std::vector<Vec3>& ring = rings.emplace_back();
        for (int i = 0; i < Sides; i++) {
            const float angle = 2 * Pi * float(i) / Sides;
            ring.push_back(place(along, radius * std::cos(angle), radius * std::sin(angle)));
        }
    }
    return rings;
}

}  // namespace

// Joins rings of equally many points, and closes both ends.
Piece& Piece::Skin(Paint paint, const std::vector<std::vector<Vec3>>& rings) {
    auto add = [&](const std::vector<Vec3>& corners, const Vec3& inside) {
        Vec3 normal;
        // The sum's direction depends on which way the corners run, and its length is twice the
        // area.
        for (size_t i = 0; i < corners.size(); i++)
            normal = normal + CrossVec3(corners[i], corners[(i + 1) % corners.size()]);
        // Drops what has no area, such as the end of a solid that closes with radius 0.
        if (LengthVec3(normal) < 1e-5f) return;
        // The normal is turned away from the inside. The corners keep the order they came in, even
        // then.
        faces.push_back(
            {corners, NormalizeVec3(DotVec3(normal, Middle(corners) - inside) < 0 ? -normal : normal), paint});
    };
    // An end is compared with the ring next to it, so there must be at least two rings.
    add(rings.front(), Middle(rings[1]));
    add(rings.back(), Middle(rings[rings.size() - 2]));
    for (size_t ring = 1; ring < rings.size(); ring++) {
        const std::vector<Vec3>&from = rings[ring - 1], &to = rings[ring];
        for (size_t i = 0, next = 1; i < from.size(); i++, next = (i + 1) % from.size())
            add({from[i], from[next], to[next], to[i]}, LerpVec3(Middle(from), Middle(to), 0.5f));
    }
    return *this;
}

Piece& Piece::Body(Paint paint, const std::vector<Rib>& ribs, float x) {
    std::vector<std::vector<Vec3>> rings;
    // Taper narrows the top alone: a half width of 1.2 and a taper of 0.85 give 1.02 up there.
    for (auto [z, half, bottom, top, taper] : ribs)
        rings.push_back(
            {{x - half, bottom, z}, {x + half, bottom, z}, {x + half * taper, top, z}, {x - half * taper, top, z}});
    return Skin(paint, rings);
}

Piece& Piece::Box(Paint paint, Vec3 low, Vec3 high) {
    const float half = (high.x - low.x) / 2;
    return Body(paint, {{low.z, half, low.y, high.y}, {high.z, half, low.y, high.y}}, low.x + half);
}

Piece& Piece::Tube(Paint paint, float x, float y, const std::vector<Vec2>& profile) {
    return Skin(paint, MakeRings(profile, [&](float along, float a, float b) { return Vec3{x + a, y + b, along}; }));
}

Piece& Piece::Tower(Paint paint, float x, float z, const std::vector<Vec2>& profile) {
    return Skin(paint, MakeRings(profile, [&](float along, float a, float b) { return Vec3{x + a, along, z + b}; }));
}

Piece& Piece::Plate(Paint paint, float y, float thickness, const std::vector<Vec2>& outline) {
    // The lower and the upper face are the two rings, so the outline must go round in order, with
    // sides that look away from its middle.
    std::vector<std::vector<Vec3>> sides(2);
    for (auto [x, z] : outline) {
        sides[0].push_back({x, y, z});
        sides[1].push_back({x, y + thickness, z});
    }
    return Skin(paint, sides);
}

Piece& Piece::Wings(Paint paint, float y, std::vector<Vec2> outline) {
    Plate(paint, y, SheetThickness, outline);
    // Mirrors its own copy. The points now run the other way round, which Skin allows for.
    for (Vec2& point : outline) point.x = -point.x;
    return Plate(paint, y, SheetThickness, outline);
}

Piece& Piece::Fin(Paint paint, float x, const std::vector<Vec2>& outline) {
    std::vector<std::vector<Vec3>> sides(2);
    for (auto [z, y] : outline) {
        sides[0].push_back({x - SheetThickness / 2, y, z});
        sides[1].push_back({x + SheetThickness / 2, y, z});
    }
    return Skin(paint, sides);
}

Piece& Piece::Mark(float x, float y, float fromZ, float toZ, float half) {
    faces.push_back(
        {{{x - half, y, fromZ}, {x + half, y, fromZ}, {x + half, y, toZ}, {x - half, y, toZ}}, {0, 1, 0}, Dark});
    return *this;
}
