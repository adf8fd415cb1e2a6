#pragma once

#include <cstdint>
#include <vector>

// Areas of the plane in whole units, up to 2^29 from the origin. Rings close by themselves.
struct PlanePoint {
    int32_t x = 0, y = 0;
    friend bool operator==(const PlanePoint&, const PlanePoint&) = default;
    friend auto operator<=>(const PlanePoint&, const PlanePoint&) = default;
};
using PlaneRing = std::vector<PlanePoint>;
using PlaneArea = std::vector<PlaneRing>;

// The results' outer rings and holes run in opposite directions. The inputs' rings cover what lies inside any of them,
// counted by direction.
PlaneArea UniteAreas(const PlaneArea& a, const PlaneArea& b = {});
PlaneArea IntersectAreas(const PlaneArea& a, const PlaneArea& b);
PlaneArea SubtractArea(const PlaneArea& a, const PlaneArea& b);
// Moves the outline outwards, or inwards when the distance is negative. Corners stay sharp up to twice the distance.
PlaneArea OffsetArea(const PlaneArea& area, double distance);
// Leaves out points that the outline doesn't need to stay this near to its course.
PlaneRing SimplifyRing(const PlaneRing& ring, double tolerance);
std::vector<PlanePoint> SimplifyLine(const std::vector<PlanePoint>& line, double tolerance);  // both ends stay
// The same area, by the even-odd rule, with rings that nowhere cross: what triangles need.
PlaneArea RepairArea(const PlaneArea& area);

double SquaredDistanceToSegment(PlanePoint point, PlanePoint a, PlanePoint b);
enum class RingSide { Outside, Inside, OnEdge };
RingSide LocateInRing(PlanePoint point, const PlaneRing& ring);
