#pragma once

#include <vector>

#include "core/color.h"
#include "core/geometry/vector_math.h"

struct AtlasSprite;
struct ExplosionShape;

// A blast in three dimensions, piled up of sprites. Its particles are made once, by chance; where they are at any
// moment follows from the time alone, so a blast needs no steps and looks the same at any frame rate.
//
// Lengths are in sizes of the blast: x to the east, y to the south, z up. The phase runs from 0 to 2.

enum BlastLayer { BehindLayer, GlowLayer, CloudLayer, RingLayer, BlastLayerCount };  // the glow adds light

struct BlastQuad {
    Vec3 centre;
    float size;
    float turn;
    Color color;
    const AtlasSprite* sprite;
};
using BlastQuads = std::vector<BlastQuad>[BlastLayerCount];

struct BlastParticle {
    Vec2 direction;   // along the ground
    float reach = 0;  // how far out: a share of the radius, or in the cap an angle from its top
    float size = 1;
    float turn = 0;
    float spin = 0;
    float growth = 0;
    float bulge = 1;  // of the cap or ring at its place
    int frameShift = 0;
    bool glows = true;
    float rank = 0;  // 0 to 1; a thinned blast leaves out the higher ones
};

struct BlastElements {
    explicit BlastElements(const ExplosionShape& shape);

    // Appends to the layers, from the back to the front. A density below 1 draws that share of the particles.
    void Build(float phase, float time, float density, BlastQuads& layers) const;

    // The far half of an element and the near one.
    struct Halves {
        std::vector<BlastParticle> back, front;
    };

    const ExplosionShape& shape;
    Halves surge, stem, cap, water, crown, rings[3];
    std::vector<BlastParticle> fallout, fireRing;
};
