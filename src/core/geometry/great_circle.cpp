/*
 * Measures along and between arcs given by two unit vectors. Compute derives the plane's normal
 * and the angle, and all questions about points, distances and crossings rest on these, so it must
 * follow a direct change of an end. An ExtendedArc also keeps map positions and headings, which
 * its own setters and Reverse move along with the ends.
 */
#include "core/geometry/great_circle.h"

void GreatCircleArc::Set(const Vec3& from, const Vec3& to) {
    start = from;
    end = to;
    Compute();
}

void GreatCircleArc::Compute() {
    float across;
    normal = PerpendicularAxis(start, end, across);
    angle = ArcTangent(across, DotVec3(start, end));
}

Vec3 GreatCircleArc::GetMiddle() const {
    constexpr float nearlyAround = 3;  // the ends of longer arcs don't tell on which side the middle is
    // At half a turn the ends cancel out, and beyond it their sum points away from the middle.
    return angle < nearlyAround ? NormalizeVec3(start + end) : PointAt(0.5f);
}

void GreatCircleArc::ScaleLength(float factor) {
    // The end comes first, as PointAt still needs the old angle. The result may exceed half a
    // turn, but a later Compute takes the short way again: 1 radian scaled by 4 is 4, and would
    // become 2.28.
    end = PointAt(factor);
    angle *= factor;
}

Vec3 GreatCircleArc::PointAt(float t) const { return start * std::cos(t * angle) + GetTangent() * std::sin(t * angle); }

void GreatCircleArc::PointAt(float t, GlobePoint& point) const { point.SetFromVector(PointAt(t)); }

LatLon GreatCircleArc::LatLonAt(float t) const { return PointAt(t).ToLatLon(); }

float GreatCircleArc::DistanceToPoint(const Vec3& point) const {
    ArcPart part;
    return NearestPart(point, part);
}

float GreatCircleArc::NearestPart(const Vec3& point, ArcPart& part) const {
    float along = DotVec3(point, start);
    float across = DotVec3(point, GetTangent());
    float place = ArcTangent(across, along);
    // The arc tangent ends at half a turn. On an arc of 4 radians a point at -2.5 is really at
    // 3.78, inside.
    if (place < 0 && angle > Pi) place += 2 * Pi;
    if (place >= 0 && place <= angle) {
        part = ArcPart::Inside;
        // The height above the arc's plane against the length within it gives the angle to the
        // circle.
        return ArcTangent(std::fabs(DotVec3(point, normal)), std::sqrt(along * along + across * across));
    }
    float toStart = AngularDistance(point, start);
    float toEnd = AngularDistance(point, end);
    part = toStart <= toEnd ? ArcPart::Start : ArcPart::End;
    return std::min(toStart, toEnd);
}

bool GreatCircleArc::Intersect(const GreatCircleArc& a, const GreatCircleArc& b, Vec3& crossing) {
    // So that a crossing at the joint of two arcs is found on one of them.
    if (!b.IsPartedBy(a.normal) || !a.IsPartedBy(b.normal)) return false;
    // Both planes hold this line, which meets the globe at two opposite points. The one on the
    // side of a's middle is tried, and `crossing` is written only if b has it too.
    Vec3 line = CrossVec3(a.normal, b.normal);
    float length = LengthVec3(line);
    if (length == 0) return false;
    line = line * (1 / length);
    if (DotVec3(line, a.GetMiddle()) < 0) line = -line;
    if (DotVec3(line, b.GetMiddle()) < 0) return false;  // they cross two opposite points
    crossing = line;
    return true;
}

void ExtendedArc::SetStartMapCoords(float x, float y) {
    startPosition = MapCoordsToLatLon(x, y);
    start = MapCoordsToVector(x, y);
    // Until the other end is set too, the arc runs to the old one.
    Compute();
}

void ExtendedArc::SetEndMapCoords(float x, float y) {
    endPosition = MapCoordsToLatLon(x, y);
    end = MapCoordsToVector(x, y);
    Compute();
}

void ExtendedArc::SetStartWithHeading(float x, float y, float headingX, float headingY) {
    startHeading = {headingX, headingY};
    SetStartMapCoords(x, y);
}

void ExtendedArc::SetEndWithHeading(float x, float y, float headingX, float headingY) {
    endHeading = {headingX, headingY};
    SetEndMapCoords(x, y);
}

void ExtendedArc::Reverse() {
    std::swap(start, end);
    std::swap(startPosition, endPosition);
    std::swap(startHeading, endHeading);
    Compute();
}
