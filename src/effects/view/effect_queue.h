#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <vector>

#include "effects/view/blast_geometry.h"
#include "effects/view/effect_vertex.h"

struct LazyImage;

// The work of the thread of effects: from the blasts of a frame to their triangles.

constexpr size_t MostBlasts = 512;

// What an explosion with a shape and that thread share. The explosion follows these marks in a later frame.
struct ExplosionEffect {
    std::atomic<bool> culled = false;   // for good: there were too many
    std::atomic<bool> merged = false;   // for good: another one stands for it
    std::atomic<int> gainedLights = 0;  // from those that it stands for

    std::optional<BlastElements> elements;  // the thread's own, made when it first comes into view
};

struct EffectQueueEntry {
    std::shared_ptr<ExplosionEffect> effect;
    const ExplosionShape* shape;
    float x, y;
    float height, scale;  // in widths of the map
    float phase;          // 0 to 2 over its life
    float time;
    int lightCount;
    bool inView;

    bool operator==(const EffectQueueEntry&) const = default;
};

using EffectQueue = std::vector<EffectQueueEntry>;

// Triangles of one texture and one way of blending.
struct EffectBatch {
    LazyImage* image;
    bool additive;
    size_t firstIndex, count;
};

struct EffectGeometry {
    Triangles<EffectVertex> triangles;
    std::vector<EffectBatch> batches;
};

// Layer by layer, and within one from north to south. Of blasts that hide one another one stands for all; beyond the
// greatest number, old ones and those beside younger ones go.
EffectGeometry BuildAllEffectGeometry(const EffectQueue& queue);
