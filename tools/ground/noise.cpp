/*
 * Both noises blend values from the eight corners of the unit cube round a point. BlendCorners
 * finds the cube and the weights, while its callers derive each corner's value from Hash. Nothing
 * is stored, so equal arguments give equal results in any order of calls.
 */
#include "noise.h"

#include <cmath>

static unsigned Hash(int x, int y, int z, unsigned seed) {
    unsigned h = seed * 0x9e3779b9u + unsigned(x) * 0x85ebca6bu + unsigned(y) * 0xc2b2ae35u + unsigned(z) * 0x27d4eb2fu;
    h = (h ^ (h >> 15)) * 0x2c1b3c6du;
    h = (h ^ (h >> 12)) * 0x297a2d39u;
    return h ^ (h >> 15);
}

// The slope towards one of the twelve edges of a cube.
static float Slope(unsigned hash, float x, float y, float z) {
    // Sixteen hashes fall on twelve edges, so 12 to 15 repeat four of the earlier ones.
    unsigned h = hash & 15;
    float u = h < 8 ? x : y, v = h < 4 ? y : h == 12 || h == 14 ? x : z;
    return ((h & 1) ? -u : u) + ((h & 2) ? -v : v);
}

template <class Corner>
static float BlendCorners(float x, float y, float z, Corner corner) {
    int ix = int(std::floor(x)), iy = int(std::floor(y)), iz = int(std::floor(z));
    x -= float(ix), y -= float(iy), z -= float(iz);
    // Flat at 0 and 1, so neighbouring cubes join without a crease.
    auto fade = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
    auto mix = [](float a, float b, float t) { return a + (b - a) * t; };
    float u = fade(x), v = fade(y), w = fade(z);
    auto at = [&](int i, int j, int k) {
        return corner(ix + i, iy + j, iz + k, x - float(i), y - float(j), z - float(k));
    };
    return mix(mix(mix(at(0, 0, 0), at(1, 0, 0), u), mix(at(0, 1, 0), at(1, 1, 0), u), v),
               mix(mix(at(0, 0, 1), at(1, 0, 1), u), mix(at(0, 1, 1), at(1, 1, 1), u), v), w);
}

float GradientNoise(float x, float y, float z, unsigned seed) {
    constexpr float deviation = 0.27f;  // of the blended slopes
    return BlendCorners(x, y, z,
                        [seed](int i, int j, int k, float dx, float dy, float dz) {
                            return Slope(Hash(i, j, k, seed), dx, dy, dz);
                        }) /
           deviation;
}

float ValueNoise(float x, float y, float z, unsigned seed) {
    return BlendCorners(x, y, z, [seed](int i, int j, int k, float, float, float) {
        // The low 16 bits run from 0 to 65535, and 65535 / 32767.5 - 1 is 1.
        return float(Hash(i, j, k, seed) & 0xffff) / 32767.5f - 1;
    });
}
