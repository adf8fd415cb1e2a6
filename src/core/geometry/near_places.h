#pragma once

#include "core/geometry/globe.h"

// For two places on the globe that are so near it is never false. It may also be true a little beyond, and far beyond
// when the way is longer than the globe's radius. Much quicker than the distance, so that those who look for neighbours
// ask it first; a loop over many places compares several at once.
inline bool MayBeWithinKm(const Vec3& a, const Vec3& b, float km) {
    const Vec3 chord = a - b;
    const float angle = km * RadiansPerKm * 1.0001f;
    return (km >= 0) & (DotVec3(chord, chord) <= angle * angle);
}
