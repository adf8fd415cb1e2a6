/*
 * Combines, offsets, simplifies and repairs areas, and tells where a point lies. The set
 * operations and the offset turn rings into Clipper's paths and back; RepairArea sends Clipper's
 * result through Boost.Polygon as well. Simplifying keeps the points that lie farther from a chord
 * than the tolerance, measured with SquaredDistanceToSegment.
 */
#include "nav/polygons.h"

#include <algorithm>
#include <cmath>
#include <polyclipping/clipper.hpp>

#include <boost/polygon/polygon.hpp>

namespace {

ClipperLib::Paths ToPaths(const PlaneArea& area) {
    ClipperLib::Paths paths;
    for (const PlaneRing& ring : area) {
        ClipperLib::Path& path = paths.emplace_back();
        for (PlanePoint point : ring) path.emplace_back(point.x, point.y);
    }
    return paths;
}

PlaneArea ToArea(const ClipperLib::Paths& paths) {
    PlaneArea area;
    for (const ClipperLib::Path& path : paths) {
        PlaneRing& ring = area.emplace_back();
        for (const ClipperLib::IntPoint& point : path)
            ring.push_back({static_cast<int32_t>(point.X), static_cast<int32_t>(point.Y)});
    }
    return area;
}

PlaneArea Combine(ClipperLib::ClipType type, const PlaneArea& a, const PlaneArea& b) {
    ClipperLib::Clipper clipper;
    // Clipper would otherwise drop corners that lie on a straight edge.
    clipper.PreserveCollinear(true);
    clipper.AddPaths(ToPaths(a), ClipperLib::ptSubject, true);
    clipper.AddPaths(ToPaths(b), ClipperLib::ptClip, true);
    ClipperLib::Paths result;
    clipper.Execute(type, result, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    return ToArea(result);
}

// Splits the line at its farthest point and goes on with both halves, on a stack of its own so
// that long lines need no deep recursion. The caller marks first and last itself. With a tolerance
// of 2 the bar is 4: a point 2 away is left out, one 3 away gives 9 and splits.
void KeepFarPoints(const PlanePoint* points, size_t first, size_t last, double tolerance, std::vector<bool>& kept) {
    std::vector<std::pair<size_t, size_t>> open{{first, last}};
    while (!open.empty()) {
        auto [from, to] = open.back();
        open.pop_back();
        double farthest = tolerance * tolerance;
        size_t split = from;
        for (size_t i = from + 1; i < to; i++)
            if (double distance = SquaredDistanceToSegment(points[i], points[from], points[to]); distance > farthest) {
                farthest = distance;
                split = i;
            }
        if (split == from) continue;
        kept[split] = true;
        open.push_back({from, split});
        open.push_back({split, to});
    }
}

}  // namespace

PlaneArea UniteAreas(const PlaneArea& a, const PlaneArea& b) { return Combine(ClipperLib::ctUnion, a, b); }
PlaneArea IntersectAreas(const PlaneArea& a, const PlaneArea& b) { return Combine(ClipperLib::ctIntersection, a, b); }
PlaneArea SubtractArea(const PlaneArea& a, const PlaneArea& b) { return Combine(ClipperLib::ctDifference, a, b); }

PlaneArea OffsetArea(const PlaneArea& area, double distance) {
    ClipperLib::ClipperOffset offset(2);
    // The rings' directions tell holes from outlines, so holes must run against the outer rings,
    // as they do in the results above.
    offset.AddPaths(ToPaths(area), ClipperLib::jtMiter, ClipperLib::etClosedPolygon);
    ClipperLib::Paths result;
    offset.Execute(result, distance);
    return ToArea(result);
}

std::vector<PlanePoint> SimplifyLine(const std::vector<PlanePoint>& line, double tolerance) {
    if (line.size() < 3) return line;
    std::vector<bool> kept(line.size());
    kept.front() = kept.back() = true;
    if (line.front() == line.back()) {
        // A closed line has no chord: its ends and the point farthest from them stay.
        size_t farthest = 0;
        // Below any distance, so that a point is picked even when all lie on the ends.
        double best = -1;
        for (size_t i = 1; i + 1 < line.size(); i++)
            if (double distance = SquaredDistanceToSegment(line[i], line[0], line[0]); distance > best) {
                best = distance;
                farthest = i;
            }
        kept[farthest] = true;
        KeepFarPoints(line.data(), 0, farthest, tolerance, kept);
        KeepFarPoints(line.data(), farthest, line.size() - 1, tolerance, kept);
    } else {
        KeepFarPoints(line.data(), 0, line.size() - 1, tolerance, kept);
    }
    std::vector<PlanePoint> result;
    for (size_t i = 0; i < line.size(); i++)
        if (kept[i]) result.push_back(line[i]);
    return result;
}

// Repeats the first corner at the end so that SimplifyLine takes the ring as a closed line; that
// corner therefore stays. Few corners may be left: a square of side 10 with tolerance 8 keeps two
// opposite ones, as the others lie about 7.07 from the diagonal.
PlaneRing SimplifyRing(const PlaneRing& ring, double tolerance) {
    if (ring.size() < 4) return ring;
    PlaneRing closed = ring;
    closed.push_back(ring.front());
    closed = SimplifyLine(closed, tolerance);
    closed.pop_back();
    return closed;
}

PlaneArea RepairArea(const PlaneArea& area) {
    using namespace boost::polygon;
    ClipperLib::Paths rings;
    ClipperLib::Clipper clipper;
    clipper.PreserveCollinear(true);
    clipper.AddPaths(ToPaths(area), ClipperLib::ptSubject, true);
    clipper.Execute(ClipperLib::ctUnion, rings, ClipperLib::pftEvenOdd);

    // What the clipper gives can still cross by a unit.
    polygon_set_data<int> set;
    for (const ClipperLib::Path& path : rings) {
        std::vector<point_data<int>> points;
        for (const ClipperLib::IntPoint& point : path) points.emplace_back(int(point.X), int(point.Y));
        polygon_data<int> polygon;
        set_points(polygon, points.begin(), points.end());
        // The second argument marks a hole: rings that Clipper turned the other way are taken out
        // of the set.
        set.insert(polygon, !ClipperLib::Orientation(path));
    }
    std::vector<polygon_with_holes_data<int>> polygons;
    set.get(polygons);
    PlaneArea result;
    auto add = [&](auto begin, auto end) {
        PlaneRing& ring = result.emplace_back();
        for (auto point = begin; point != end; ++point) ring.push_back({point->x(), point->y()});
        if (ring.size() > 1 && ring.front() == ring.back()) ring.pop_back();
    };
    for (const auto& polygon : polygons) {
        add(polygon.begin(), polygon.end());
        for (auto hole = polygon.begin_holes(); hole != polygon.end_holes(); ++hole) add(hole->begin(), hole->end());
    }
    return result;
}

// Finds the nearest place on the segment as a share t of its length, held between its ends. From
// (0,0) to (10,0), the point (13,4) gives 1.3, held to 1, and so 9 + 16 = 25. When a and b are the
// same, t is 0 and the distance is to that point.
double SquaredDistanceToSegment(PlanePoint point, PlanePoint a, PlanePoint b) {
    double dx = double(b.x) - a.x, dy = double(b.y) - a.y, px = double(point.x) - a.x, py = double(point.y) - a.y;
    double length = dx * dx + dy * dy;
    double t = length > 0 ? std::clamp((px * dx + py * dy) / length, 0.0, 1.0) : 0;
    return (px - t * dx) * (px - t * dx) + (py - t * dy) * (py - t * dy);
}

RingSide LocateInRing(PlanePoint point, const PlaneRing& ring) {
    bool inside = false;
    for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
        PlanePoint a = ring[last], b = ring[i];
        // With places up to 2^29 from the origin, differences reach 2^30 and products 2^60, which
        // int64_t holds.
        int64_t side =
            (int64_t(b.x) - a.x) * (int64_t(point.y) - a.y) - (int64_t(b.y) - a.y) * (int64_t(point.x) - a.x);
        if (side == 0 && std::min(a.x, b.x) <= point.x && point.x <= std::max(a.x, b.x) &&
            std::min(a.y, b.y) <= point.y && point.y <= std::max(a.y, b.y))
            return RingSide::OnEdge;
        // Counts edges that cross the point's level at a greater x. For the edge (10,0) to (10,10)
        // and the point (4,5), side is 60 and the edge rises, so inside flips.
        if ((a.y > point.y) != (b.y > point.y) && (side > 0) == (b.y > a.y)) inside = !inside;
    }
    return inside ? RingSide::Inside : RingSide::Outside;
}
