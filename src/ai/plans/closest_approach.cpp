/*
 * Finds how near two points come to each other while both move along great circles for a limited
 * time. Unit headings and speeds become tracks on the unit sphere, a search over time narrows down
 * the nearest moment, and the result is weighed against where the two are now. Distances are
 * compared as squared chords; the angle is worked out only for the answer and turned into km for
 * units.
 */
#include "ai/plans/closest_approach.h"

#include <algorithm>
#include <cmath>

#include "rules/units/values.h"
#include "state/units/unit.h"

namespace {

constexpr double Tiny = 1e-10;

double Dot(const Vec3d& a, const Vec3d& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// The chord grows with the angle up to half a turn, so it orders distances alike, and it stays
// exact for tiny angles where an arc cosine loses digits.
double SquaredChord(const Vec3d& a, const Vec3d& b) {
    Vec3d chord{b.x - a.x, b.y - a.y, b.z - a.z};
    return Dot(chord, chord);
}

ClosestApproach Meeting(const Vec3d& a, const Vec3d& b, double time) {
    // Rounding can push the product just past 1, where acos would give NaN.
    return {std::acos(std::clamp(Dot(a, b), -1.0, 1.0)), time, a, b};
}

double FindClosestTime(const GreatCircleTrack& a, const GreatCircleTrack& b, double window) {
    auto apartAt = [&](double time) { return SquaredChord(a.PositionAt(time), b.PositionAt(time)); };
    constexpr int MostSteps = 200;  // far into a long window no double tells times apart that finely
    double low = 0, high = window;
    for (int step = 0; high - low > Tiny && step < MostSteps; step++) {
        // Each step drops a third of the span. From 0 to 9 it compares times 3 and 6; if the two
        // are farther apart at 3, low becomes 3.
        double third = (high - low) / 3;
        if (apartAt(low + third) > apartAt(high - third))
            low += third;
        else
            high -= third;
    }
    return (low + high) / 2;
}

Vec3d ToUnitVector(const Vec3& vector) { return NormalizeVec3d({vector.x, vector.y, vector.z}); }

GreatCircleTrack TrackOf(const Unit& unit, float speed) {
    return {ToUnitVector(unit.Position.vector), ToUnitVector(unit.HeadingNormal), double(speed) * RadiansPerKm};
}

}  // namespace

Vec3d NormalizeVec3d(const Vec3d& vector) {
    double length = std::sqrt(Dot(vector, vector));
    if (length <= Tiny) return {};
    return {vector.x / length, vector.y / length, vector.z / length};
}

Vec3d GreatCircleTrack::PositionAt(double time) const {
    double cosine = std::cos(speed * time), sine = std::sin(speed * time);
    // The cross product points a quarter turn ahead: start (1,0,0) with axis (0,0,1) gives
    // (0,1,0), reached when speed times time is half of pi.
    Vec3d ahead{axis.y * start.z - axis.z * start.y, axis.z * start.x - axis.x * start.z,
                axis.x * start.y - axis.y * start.x};
    return NormalizeVec3d(
        {start.x * cosine + ahead.x * sine, start.y * cosine + ahead.y * sine, start.z * cosine + ahead.z * sine});
}

ClosestApproach ClosestApproachOnSphere(const GreatCircleTrack& a, const GreatCircleTrack& b, double window) {
    const ClosestApproach now = Meeting(a.start, b.start, 0);
    if (std::fabs(a.speed) < Tiny && std::fabs(b.speed) < Tiny) return now;
    const double apartNow = SquaredChord(a.start, b.start);
    if (apartNow < Tiny * Tiny) return {0, 0, a.start, b.start};

    double time = FindClosestTime(a, b, window);
    ClosestApproach later = Meeting(a.PositionAt(time), b.PositionAt(time), time);
    // The search only nears time 0, so for tracks that draw apart the present position has to be
    // compared on its own.
    return apartNow < SquaredChord(later.first, later.second) ? now : later;
}

float EstimateUnitClosestApproach(const Unit& a, const Unit& b, float windowKm) {
    float speedA = GetSpeedForUnit(*a.Type, a), speedB = GetSpeedForUnit(*b.Type, b);
    float faster = std::max(speedA, speedB);
    // At speeds 500 and 250, a window of 1000 km lasts 2 time units, and the slower unit covers
    // 500 km.
    double window = faster > 0 ? windowKm / faster : 0;
    return float(ClosestApproachOnSphere(TrackOf(a, speedA), TrackOf(b, speedB), window).angle) * KmPerRadian;
}
