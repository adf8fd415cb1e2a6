#include "effects/blast_drawing.h"

#include <algorithm>
#include <cmath>

#include "effects/blast_geometry.h"
#include "effects/effect_view.h"
#include "effects/explosion_type.h"
#include "graph/turned_sprite.h"
#include "session/world_state.h"

namespace {

// The map is seen from above, but a blast is known by its side: it leans back as if seen from the south.
constexpr float GroundSquash = 0.55f, HeightLean = 0.8f;
constexpr float Extent = 6;  // how many of its sizes a blast may reach from its foot

// In widths of the map.
float GetBlastSize(const Explosion& explosion) { return explosion.type->drawSize * 2 / MapWidthKm; }

float GetKeepScore(const Explosion& blast, const std::vector<Explosion*>& all) {
    const float phase = GetBlastPhase(blast);
    float score = (1.8f - phase) * 25 + 50;
    for (const Explosion* other : all) {
        const float older = phase - GetBlastPhase(*other);
        if (older <= 0 || GetBlastSize(*other) < GetBlastSize(blast)) continue;
        float apart = std::fabs(std::remainder(blast.x - other->x, 1.0f)) + std::fabs(blast.y - other->y);
        score = std::min(score, apart * 100 + older * 25);
    }
    return score;
}

void CullExplosionEffects(std::vector<Explosion*>& blasts) {
    std::vector<std::pair<float, Explosion*>> scored;
    for (Explosion* blast : blasts) scored.emplace_back(GetKeepScore(*blast, blasts), blast);
    std::ranges::stable_sort(scored, {}, [](const auto& entry) { return entry.first; });
    for (size_t i = 0; i < blasts.size() - MostBlasts; i++) scored[i].second->effect->culled = true;
    std::erase_if(blasts, [](const Explosion* blast) { return blast->effect->culled; });
}

// Of about one size and age, and covering four fifths of each other.
bool AreAlike(const Explosion& a, const Explosion& b) {
    const float side = 2 * GetBlastSize(a), otherSide = 2 * GetBlastSize(b);
    const float across = side - std::fabs(a.x - b.x), down = side - std::fabs(a.y - b.y) / 2;
    return across > 0 && down > 0 && across * down > 0.8f * side * side &&
           std::fabs(side * side - otherSide * otherSide) < 0.1f * side * side &&
           std::fabs(GetBlastPhase(a) - GetBlastPhase(b)) < 0.15f;
}

void MergeBlasts(std::vector<Explosion*>& blasts) {
    std::vector<Explosion*> kept;
    for (Explosion* blast : blasts) {
        auto twin = std::ranges::find_if(kept, [&](const Explosion* other) { return AreAlike(*blast, *other); });
        if (twin == kept.end()) {
            kept.push_back(blast);
            continue;
        }
        blast->doNotDraw = true;
        (*twin)->lightCount = uint8_t(std::min<int>(Explosion::MostLights, (*twin)->lightCount + blast->lightCount));
    }
    blasts = std::move(kept);
}

struct PlacedBlast {
    const Explosion* explosion;
    Vec2 foot;
    float pixels;  // of its size
};

// Particles cost by their number and by their pixels; small blasts need few, and many or huge ones can't have all.
float ChooseDensity(const PlacedBlast& blast, size_t count, float totalArea) {
    constexpr float FullDetailPixels = 40, FullDetailCount = 12, AffordableArea = 90 * 90, Thinnest = 0.12f;
    float density =
        std::min({1.0f, blast.pixels / FullDetailPixels, FullDetailCount / float(count), AffordableArea / totalArea});
    return std::max(density, Thinnest);
}

void BatchQuad(const BlastQuad& quad, const PlacedBlast& blast) {
    const float size = quad.size * blast.pixels;
    const Vec2 centre =
        blast.foot + Vec2{quad.centre.x, quad.centre.y * GroundSquash - quad.centre.z * HeightLean} * blast.pixels;
    BatchTurnedSprite(quad.sprite, centre.x - size / 2, centre.y - size / 2, size, size, quad.turn, quad.color);
}

}  // namespace

float GetBlastPhase(const Explosion& explosion) {
    const float life = explosion.type->TimeTotal - Explosion::FirstProgress;
    return life > 0 ? std::clamp(2 * (GetAgeInFrame(explosion) - Explosion::FirstProgress) / life, 0.0f, 2.0f) : 2;
}

std::vector<Explosion*> ChooseBlasts(WorldState& world) {
    std::vector<Explosion*> blasts;
    for (Explosion& explosion : world.explosionsShared) {
        if (!IsBlast(*explosion.type) || !IsShown(explosion)) continue;
        if (!explosion.effect) explosion.effect = std::make_shared<ExplosionEffect>(*explosion.type->shape);
        if (!explosion.effect->culled) blasts.push_back(&explosion);
    }
    std::ranges::stable_sort(blasts, {}, &Explosion::y);
    if (blasts.size() > MostBlasts) CullExplosionEffects(blasts);
    MergeBlasts(blasts);
    return blasts;
}

void DrawBlasts(WorldState& world, const MapStruct& map) {
    std::vector<PlacedBlast> placed;
    float area = 0;
    for (const Explosion* blast : ChooseBlasts(world)) {
        const float pixels = GetBlastSize(*blast) * MapWidthKm * GetPixelsPerKm(map) * map.ExplosionScaling;
        VisitPlacesOnScreen(map, blast->x, blast->y, blast->height, Extent * pixels, [&](Vec2 foot) {
            placed.push_back({blast, foot, pixels});
            area += pixels * pixels;
        });
    }
    if (placed.empty()) return;

    static BlastQuads layers;
    std::vector<size_t> ends[BlastLayerCount];
    for (const PlacedBlast& blast : placed) {
        const float phase = GetBlastPhase(*blast.explosion);
        blast.explosion->effect->Build(phase, phase * blast.explosion->type->TimeTotal,
                                       ChooseDensity(blast, placed.size(), area), layers);
        for (int layer = 0; layer < BlastLayerCount; layer++) ends[layer].push_back(layers[layer].size());
    }
    for (int layer = 0; layer < BlastLayerCount; layer++) {
        SetBlendMode(layer == GlowLayer ? BlendMode::Additive : BlendMode::Normal);
        for (size_t blast = 0, i = 0; blast < placed.size(); blast++)
            for (; i < ends[layer][blast]; i++) BatchQuad(layers[layer][i], placed[blast]);
        layers[layer].clear();
    }
}
