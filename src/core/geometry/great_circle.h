#pragma once

#include <algorithm>
#include <vector>

#include "core/geometry/globe.h"

enum class ArcPart { Inside, Start, End };

// The shortest way between two points of the globe.
struct GreatCircleArc {
    float angle = 0;
    Vec3 start{1, 0, 0};
    Vec3 end{1, 0, 0};
    // Derived by Compute:
    Vec3 normal;  // of the plane

    GreatCircleArc() = default;
    GreatCircleArc(const Vec3& from, const Vec3& to) { Set(from, to); }

    void Set(const Vec3& from, const Vec3& to);
    void Init(const GlobePoint& from, const GlobePoint& to) { Set(from.vector, to.vector); }
    void Compute();                  // after an end was changed
    void ScaleLength(float factor);  // keeps the start

    Vec3 GetTangent() const { return CrossVec3(normal, start); }  // the direction at the start
    Vec3 GetMiddle() const;
    // At a fraction of the way.
    Vec3 PointAt(float t) const;
    void PointAt(float t, GlobePoint& point) const;
    LatLon LatLonAt(float t) const;

    float DistanceToPoint(const Vec3& point) const;
    float NearestPart(const Vec3& point, ArcPart& part) const;
    static bool Intersect(const GreatCircleArc& a, const GreatCircleArc& b, Vec3& crossing);
    // Whether its ends lie on two sides of a plane. A point on the plane belongs to one side always.
    bool IsPartedBy(const Vec3& normal) const { return (DotVec3(start, normal) >= 0) != (DotVec3(end, normal) >= 0); }
};

// An arc that also knows the map position of its ends and a direction at each, in map space.
struct ExtendedArc : GreatCircleArc {
    LatLon startPosition;
    LatLon endPosition;
    Vec2 startHeading;
    Vec2 endHeading;

    void SetStartMapCoords(float x, float y);
    void SetEndMapCoords(float x, float y);
    void SetStartWithHeading(float x, float y, float headingX, float headingY);
    void SetEndWithHeading(float x, float y, float headingX, float headingY);
    void Reverse();
};
