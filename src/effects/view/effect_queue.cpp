/*
 * Turns the blasts of one frame into triangles, batched by texture and blending.
 * BuildAllEffectGeometry sorts the queue by y, thins it by culling and then merging, and lets the
 * blasts left in view build quads, which become vertices layer by layer. Both thinning steps need
 * that sorting. They report through the marks in ExplosionEffect, and a blast marked there is
 * skipped when it is queued again.
 */
#include "effects/view/effect_queue.h"

#include <algorithm>
#include <cmath>

#include "graph/sprite.h"

namespace {

using Blasts = std::vector<const EffectQueueEntry*>;  // from north to south

// The lowest scores are culled first. Age alone gives 95 at phase 0 and 45 at phase 2, and a
// younger blast nearby of at least the same scale can lower that. At phase 1 the start is 70; a
// neighbour of phase 0.2 at a distance of 0.1 brings it to 10 + 20 = 30.
float GetKeepScore(const Blasts& all, size_t index) {
    const EffectQueueEntry& blast = *all[index];
    float score = (1.8f - blast.phase) * 25 + 50;
    // Outwards to the north and to the south, until the distance alone scores more.
    for (ptrdiff_t step : {-1, 1})
        for (ptrdiff_t i = ptrdiff_t(index) + step; i >= 0 && i < std::ssize(all); i += step) {
            const EffectQueueEntry& other = *all[size_t(i)];
            const float down = std::fabs(blast.y - other.y), older = blast.phase - other.phase;
            if (down * 100 >= score) break;
            // The remainder takes x the short way round the map: 0.95 and 0.05 are 0.1 apart.
            if (older > 0 && other.scale >= blast.scale)
                score = std::min(score, (std::fabs(std::remainder(blast.x - other.x, 1.0f)) + down) * 100 + older * 25);
        }
    return score;
}

void CullExplosionEffects(Blasts& blasts) {
    if (blasts.size() <= MostBlasts) return;
    std::vector<std::pair<float, size_t>> scored;
    for (size_t i = 0; i < blasts.size(); i++) scored.emplace_back(GetKeepScore(blasts, i), i);
    // Equal scores are ordered by index, so the northern one of them goes first.
    std::ranges::sort(scored);
    for (size_t i = 0; i < blasts.size() - MostBlasts; i++) blasts[scored[i].second]->effect->culled = true;
    std::erase_if(blasts, [](const EffectQueueEntry* blast) -> bool { return blast->effect->culled; });
}

// Of about one size and age, and covering four fifths of each other.
bool AreAlike(const EffectQueueEntry& a, const EffectQueueEntry& b) {
    const float side = 2 * a.scale, otherSide = 2 * b.scale;
    const float across = side - std::fabs(a.x - b.x), down = side - std::fabs(a.y - b.y) / 2;
    // Both overlaps must be positive, since two negative ones would multiply to a positive area.
    // With a scale of 0.01 the side is 0.02: 0.002 apart in x leaves 90% covered and passes, 0.005
    // leaves 75% and fails.
    return across > 0 && down > 0 && across * down > 0.8f * side * side &&
           std::fabs(side * side - otherSide * otherSide) < 0.1f * side * side && std::fabs(a.phase - b.phase) < 0.15f;
}

void MergeBlasts(Blasts& blasts) {
    Blasts kept;
    for (const EffectQueueEntry* blast : blasts) {
        // Blasts come in order of y, so kept stays sorted and can be searched. Whatever lies more
        // than one scale to the north covers less than 1.5 of the 2 scales of a side, under the
        // four fifths that AreAlike wants, and can be skipped.
        auto near = std::ranges::lower_bound(kept, blast->y - blast->scale, {}, &EffectQueueEntry::y);
        auto twin =
            std::find_if(near, kept.end(), [&](const EffectQueueEntry* other) { return AreAlike(*blast, *other); });
        if (twin == kept.end()) {
            kept.push_back(blast);
            continue;
        }
        (*twin)->effect->gainedLights += blast->lightCount;
        blast->effect->merged = true;
    }
    blasts = std::move(kept);
}

// A few blasts have all their particles; many share what a few would have.
float ChooseDensity(const Blasts& blasts) {
    constexpr float FullDetailCount = 5;
    return std::min(1.0f, FullDetailCount / float(blasts.size()));
}

struct PlacedQuad {
    BlastQuad quad;
    const EffectQueueEntry* blast;
};

void AppendEffectQuad(EffectGeometry& geometry, const PlacedQuad& placed, bool additive) {
    const auto& [quad, blast] = placed;
    auto& [vertices, indices] = geometry.triangles;
    std::vector<EffectBatch>& batches = geometry.batches;
    if (batches.empty() || batches.back().image != quad.sprite->image || batches.back().additive != additive)
        batches.push_back({quad.sprite->image, additive, indices.size(), 0});
    batches.back().count += 6;
    // The indices go in before the vertices, because they count from the number of vertices before
    // this quad.
    for (int corner : {0, 1, 2, 2, 1, 3}) indices.push_back(int(vertices.size()) + corner);

    const float size = quad.size * blast->scale;
    // The quad is in units of the blast's scale. Offsets in y are doubled below, as y runs from 0
    // to 1 over half the length that x does.
    const Vec3 centre = quad.centre * blast->scale;
    SpriteQuadVertex corners[4];
    MakeSpriteQuad(quad.sprite, -size / 2, -size / 2, 0, size, size, quad.turn, quad.color, corners);
    for (const SpriteQuadVertex& corner : corners)
        vertices.push_back(
            {{blast->x + centre.x + corner.x, blast->y + 2 * (centre.y + corner.y), blast->height + centre.z},
             corner.u,
             corner.v,
             blast->x,
             quad.color,
             {corner.x, corner.y},
             blast->y,
             blast->height});
}

// Each change of the texture is a draw. Among many blasts nobody sees which cap lies before which stem.
void GatherByImage(std::vector<PlacedQuad>& quads) {
    std::vector<LazyImage*> images;
    for (const PlacedQuad& placed : quads)
        if (!std::ranges::count(images, placed.quad.sprite->image)) images.push_back(placed.quad.sprite->image);
    std::ranges::stable_sort(
        quads, {}, [&](const PlacedQuad& placed) { return std::ranges::find(images, placed.quad.sprite->image); });
}

}  // namespace

EffectGeometry BuildAllEffectGeometry(const EffectQueue& queue) {
    constexpr size_t ManyBlasts = 16;
    Blasts blasts;
    for (const EffectQueueEntry& entry : queue)
        if (!entry.effect->culled && !entry.effect->merged) blasts.push_back(&entry);
    std::ranges::stable_sort(blasts, {}, &EffectQueueEntry::y);
    CullExplosionEffects(blasts);
    MergeBlasts(blasts);
    // Only now, so that being culled or merged doesn't depend on where the viewer looks. The
    // density then counts just the blasts in view.
    std::erase_if(blasts, [](const EffectQueueEntry* blast) { return !blast->inView; });
    if (blasts.empty()) return {};

    const float density = ChooseDensity(blasts);
    std::vector<PlacedQuad> layers[BlastLayerCount];
    BlastQuads quads;
    for (const EffectQueueEntry* blast : blasts) {
        std::optional<BlastElements>& elements = blast->effect->elements;
        if (!elements) elements.emplace(*blast->shape);
        elements->Build(blast->phase, blast->time, density, quads);
        for (int layer = 0; layer < BlastLayerCount; layer++) {
            for (const BlastQuad& quad : quads[layer]) layers[layer].push_back({quad, blast});
            // The lists are reused for the next blast, which would otherwise add these quads again
            // as its own.
            quads[layer].clear();
        }
    }
    EffectGeometry geometry;
    for (int layer = 0; layer < BlastLayerCount; layer++) {
        if (blasts.size() > ManyBlasts) GatherByImage(layers[layer]);
        for (const PlacedQuad& placed : layers[layer]) AppendEffectQuad(geometry, placed, layer == GlowLayer);
    }
    return geometry;
}
