/*
 * Fills Stars with small diamonds at random places, as one list of vertices and indices.
 * GenerateStarField empties it, turns each star to a random direction and distance, and has
 * AppendStarQuad add its shape.
 */
#include "core/random.h"
#include "state/map/map_view.h"

StarField Stars;

namespace {

float RandomAngle() { return (RandomBelow(2000) - 1000) * Pi / 1000; }

void RotateAbout(Mat4& transform, const Vec3& axis) {
    al_rotate_transform_3d(&transform, axis.x, axis.y, axis.z, RandomAngle());
}

}  // namespace

void AppendStarQuad(float x, float y, float z, float size, const Color& color) {
    int first = static_cast<int>(Stars.vertices.size());
    // The middle and four tips; the last of the four triangles takes tip 1 again, as 4 % 4 + 1.
    for (Vec2 corner : {Vec2{0, 0}, Vec2{0, -size}, Vec2{size, 0}, Vec2{0, size}, Vec2{-size, 0}})
        Stars.vertices.push_back({x + corner.x, y + corner.y, z, color});
    for (int i = 1; i <= 4; i++)
        for (int vertex : {0, i, i % 4 + 1}) Stars.indices.push_back(first + vertex);
}

void GenerateStarField() {
    Stars = {};
    for (int i = 0; i < StarField::Count; i++) {
        Mat4 turn;
        RotateAbout(turn, {0, 0, 1});
        RotateAbout(turn, turn.RotateVec3(Vec3{0, 1, 0}));
        RotateAbout(turn, turn.RotateVec3(Vec3{1, 0, 0}));
        Vec3 place = turn.RotateVec3(Vec3{RandomBelow(1000) / 1000.0f * 0.49f + 0.25f, 0, 0});
        AppendStarQuad(place.x, place.y, place.z, 0.00125f, RandomBelow(2) ? Rgb(71, 182, 171) : Rgb(124, 133, 189));
        // One for each star, not for each vertex.
        Stars.phases.push_back(RandomBelow(450) - 225);
    }
}
