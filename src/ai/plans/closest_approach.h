#pragma once

#include "core/geometry/globe.h"

struct Unit;

struct Vec3d {
    double x = 0, y = 0, z = 0;
};
Vec3d NormalizeVec3d(const Vec3d& vector);  // one without length gives zero

// A point that moves along a great circle of the unit sphere.
struct GreatCircleTrack {
    Vec3d start;
    Vec3d axis;
    double speed = 0;  // radians in a unit of time

    Vec3d PositionAt(double time) const;
};

struct ClosestApproach {
    double angle = 0;
    double time = 0;
    Vec3d first, second;  // where the two are then
};
ClosestApproach ClosestApproachOnSphere(const GreatCircleTrack& a, const GreatCircleTrack& b, double window);

// How near, in km, two units come if they keep their courses until the faster one has gone so far.
float EstimateUnitClosestApproach(const Unit& a, const Unit& b, float windowKm);
