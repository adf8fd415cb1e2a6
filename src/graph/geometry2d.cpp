#include "graph/geometry2d.h"

#include <algorithm>

namespace {
constexpr float Tolerance = 0.001f;
constexpr float SquaredTolerance = 1.0000001e-6f;

float Side(float ax, float ay, float bx, float by, float x, float y) {
    return (by - ay) * (x - ax) + (ax - bx) * (y - ay);
}

float SquaredDistanceToEdge(float ax, float ay, float bx, float by, float x, float y) {
    float dx = bx - ax, dy = by - ay;
    float length = dx * dx + dy * dy;
    float t = length > 0 ? std::clamp(((x - ax) * dx + (y - ay) * dy) / length, 0.f, 1.f) : 0.f;
    float px = ax + t * dx - x, py = ay + t * dy - y;
    return px * px + py * py;
}
}  // namespace

bool PointInTriangle(float ax, float ay, float bx, float by, float cx, float cy, float x, float y) {
    if (x < std::min({ax, bx, cx}) - Tolerance || x > std::max({ax, bx, cx}) + Tolerance ||
        y < std::min({ay, by, cy}) - Tolerance || y > std::max({ay, by, cy}) + Tolerance)
        return false;
    if (Side(ax, ay, bx, by, x, y) >= 0 && Side(bx, by, cx, cy, x, y) >= 0 && Side(cx, cy, ax, ay, x, y) >= 0)
        return true;
    return SquaredDistanceToEdge(ax, ay, bx, by, x, y) <= SquaredTolerance ||
           SquaredDistanceToEdge(bx, by, cx, cy, x, y) <= SquaredTolerance ||
           SquaredDistanceToEdge(cx, cy, ax, ay, x, y) <= SquaredTolerance;
}
