/*
 * Turns traced lines into filled shapes on a map whose width is 1. ComputeInnerOffsets makes the x
 * of each line run on across the date line, then sets the inner points, and turns the line round
 * if they came out on the wrong side. GenerateOutlines fills the points with triangles, working in
 * plane coordinates, and widens the extents of the set.
 */
#include "nav/border_outlines.h"

#include <algorithm>
#include <cmath>

#include "core/failure.h"
#include "nav/border_set.h"
#include "nav/plane.h"
#include "nav/triangulation.h"

namespace {

void Unwrap(std::vector<BorderPoint>& points) {
    constexpr float jump = 0.75f;
    // Each point is compared with the one before it, which has already been moved: after 0.98, a
    // 0.02 is a step of -0.96 and becomes 1.02.
    for (size_t i = 1; i < points.size(); i++) {
        float step = points[i].point.x - points[i - 1].point.x;
        if (std::fabs(step) > jump) points[i].point.x -= std::round(step);
    }
    float west = std::ranges::min(points, {}, [](const BorderPoint& point) { return point.point.x; }).point.x;
    // Shifts the line by whole maps until its west end lies from 0 up to 1: -0.02 becomes 0.98.
    for (BorderPoint& point : points) point.point.x -= std::floor(west);
}

// Of length 1, to the right of the way from one to the other.
Vec2 RightOf(Vec2 from, Vec2 to) {
    Vec2 way = to - from;
    way.x -= std::fabs(way.x) > 0.75f ? std::round(way.x) : 0;  // the edge that closes a ring around a pole
    float length = std::hypot(way.x, way.y);
    return length > 0 ? Vec2{way.y / length, -way.x / length} : Vec2{};
}

// Where the two edges at each point meet once they are moved to the right.
void OffsetToRight(BorderLine& line, float distance) {
    std::vector<BorderPoint>& points = line.Points;
    const size_t count = points.size();
    for (size_t i = 0; i < count; i++) {
        const Vec2 here = points[i].point;
        Vec2 before = RightOf(points[(i + count - 1) % count].point, here);
        Vec2 after = RightOf(here, points[(i + 1) % count].point);
        if (!line.Closed && i == 0) before = after;
        if (!line.Closed && i == count - 1) after = before;
        float agreement = 1 + before.x * after.x + before.y * after.y;
        // On a straight line the mitre is the normal itself; at a right angle agreement is 1 and
        // the mitre 1.41 long. A hairpin brings agreement near 0, where the division would blow
        // up, so one normal is used alone.
        Vec2 mitre = agreement > 1e-6f ? (before + after) * (1 / agreement) : after;
        points[i].inner = here + mitre * distance;
        points[i].support = here * 0.8f + points[i].inner * 0.2f;
    }
}

float SpanOf(const BorderLine& line, Vec2 BorderPoint::*which) {
    auto [west, east] =
        std::ranges::minmax(line.Points, {}, [&](const BorderPoint& point) { return (point.*which).x; });
    return (east.*which).x - (west.*which).x;
}

void GenerateOutline(BorderLine& line, float inset) {
    PlaneRing ring;
    for (const BorderPoint& point : line.Points) {
        const Vec2 place = point.point;
        if (!std::isfinite(place.x) || !std::isfinite(place.y))
            FatalError("Error generating border, point %f %f\n", double(place.x), double(place.y));
        ring.push_back(ToPlane(place));
    }
    PlaneArea area = UniteAreas({ring});
    if (inset != 0) {
        const double distance = double(inset) * PlaneWidth;
        area = OffsetArea(area, -distance);
        for (PlaneRing& part : area) part = SimplifyRing(part, std::fabs(distance) * 0.025);
    }
    area = RepairArea(area);

    // A failed triangulation leaves the line without triangles instead of ending the program.
    const TriangleMesh mesh = TriangulateArea(area, MakeFillPoints(area)).value_or(TriangleMesh{});
    line.Vertices.clear();
    line.Indices.clear();
    for (PlanePoint point : mesh.points) line.Vertices.push_back(FromPlane(point));
    // Hit tests expect them turned the other way.
    for (const auto& triangle : mesh.triangles)
        line.Indices.insert(line.Indices.end(), triangle.rbegin(), triangle.rend());
    line.ComputeExtents();
}

}  // namespace

void RemoveShortLines(BorderSet& set) {
    std::erase_if(set.Lines, [](const BorderLine& line) { return line.Points.size() < 2; });
}

void ComputeInnerOffsets(BorderSet& set, float width) {
    for (BorderLine& line : set.Lines) {
        if (line.Points.size() < 2) continue;
        Unwrap(line.Points);
        OffsetToRight(line, width / 4096);
        // An outline moved inwards shouldn't grow wider from west to east, so a greater span calls
        // for the other side.
        if (SpanOf(line, &BorderPoint::inner) <= SpanOf(line, &BorderPoint::point)) continue;
        std::ranges::reverse(line.Points);  // its right was the outside
        OffsetToRight(line, width / 4096);
    }
}

void GenerateOutlines(BorderSet& set, float inset) {
    // Buffers made from the old triangles would no longer fit.
    set.ReleaseBuffers();
    for (BorderLine& line : set.Lines) {
        GenerateOutline(line, inset);
        set.MinX = std::min(set.MinX, line.MinX);
        set.MaxX = std::max(set.MaxX, line.MaxX);
    }
}
