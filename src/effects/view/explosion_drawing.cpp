/*
 * Draws the explosions and launch smoke of a frame over the map and gathers the lights that blasts
 * cast. DrawExplosionPass runs its steps in a fixed order and switches the blending between them,
 * while smoke and lights have entry points of their own. Most steps take the age of an effect,
 * derive a size and a fade from it, and let VisitPlacesOnScreen call back for each place where the
 * effect shows. Nothing is kept between frames except the smoke's sprite.
 */
#include "effects/view/explosion_drawing.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "effects/view/blast_drawing.h"
#include "effects/view/effect_view.h"
#include "graph/batch_mesh.h"
#include "graph/lazy_image.h"
#include "graph/movie.h"
#include "render/elbow_room.h"
#include "render/map_camera.h"
#include "render/map_render.h"
#include "render/range_collection.h"
#include "render/range_display.h"
#include "rules/units/pictures.h"
#include "state/world_state.h"

namespace {

// If the two limits ever cross, the lower one wins, as it is applied last.
float GetExplosionZoom(const MapStruct& map) {
    return std::max(map.MinExplosionZoom, std::min(map.MapScale, map.MaxExplosionZoom));
}

// Everything in explosions comes before everything in blasts, which is also the order in which
// they are drawn.
template <class Visit>
void VisitExplosions(const WorldState& world, Visit&& visit) {
    for (const PooledList<Explosion>* list : {&world.explosions, &world.blasts})
        for (const Explosion& explosion : *list) visit(explosion);
}

void DrawFlashLights(const WorldState& world, const MapStruct& map) {
    std::vector<PlacedRing> flashes;
    VisitExplosions(world, [&](const Explosion& explosion) {
        const ExplosionType& type = *explosion.type;
        const float intensity = GetFlashIntensity(explosion);
        // Asks IsSeen and not IsShown: a flash runs on UI ticks, apart from the progress of its
        // explosion, and may outlast it.
        if (intensity <= 0 || !IsSeen(explosion.visibleTo)) return;
        const float radius = type.ForcedInstantFlash > 0 ? type.ForcedInstantFlash : 5 * type.PollutionSize;
        // Below 48 pixels of radius the ring is marked as simple.
        const bool small = radius * GetPixelsPerKm(map) < 48;
        flashes.push_back({{.radius = radius,
                            .color = type.InstantFlashColor,
                            .alpha = intensity,
                            .fadeOutward = true,
                            .simple = small},
                           explosion.x,
                           explosion.y});
    });
    DrawLooseRanges(map, flashes);
}

// In the tilted view its far corners are darker than its near ones, so that it seems round.
void BatchShadedSprite(const AtlasSprite* frame, Vec3 place, Vec2 size, float turn, const Color& color, float shading) {
    ALLEGRO_BITMAP* bitmap = GetLazyImageBitmap(frame->image);
    if (!bitmap) return;
    SpriteQuadVertex corners[4];
    MakeSpriteQuad(frame, place.x - size.x / 2, place.y - size.y / 2, place.z, size.x, size.y, turn, color, corners);
    const auto [farthest, nearest] = std::ranges::minmax(corners, {}, &SpriteQuadVertex::y);
    BatchMesh mesh(4, 6, bitmap);
    int index[4];
    for (int i = 0; i < 4; i++) {
        const SpriteQuadVertex& corner = corners[i];
        // The lower limit prevents a division by zero when all corners share one y.
        const float light =
            1 + shading * (2 * corner.y - nearest.y - farthest.y) / std::max(nearest.y - farthest.y, 0.001f);
        index[i] = mesh.Add(corner.x, corner.y, corner.z, {color.r * light, color.g * light, color.b * light, color.a},
                            corner.u, corner.v);
    }
    // The corners come in two rows, so the last two are swapped to go round the edge.
    mesh.Quad(index[0], index[1], index[3], index[2]);
}

// It plays while it grows, and then its last frame fades.
void DrawAnimation(const Explosion& explosion, const MapStruct& map) {
    const ExplosionType& type = *explosion.type;
    if (!type.movie || type.drawWave || !IsShown(explosion)) return;
    const float age = GetAgeInFrame(explosion), width = type.drawRadius * map.ExplosionScaling * GetExplosionZoom(map);
    const bool grows = age < type.TimeGrowing;
    // Falls from 1 to 0 between TimeGrowing and TimeTotal. With 2 and 6, an age of 5 leaves 0.25,
    // which is squared below to about 0.06.
    const float left = grows ? 1 : std::max(0.0f, (type.TimeTotal - age) / (type.TimeTotal - type.TimeGrowing));
    const float frames = float(type.movie->frames.size());
    const AtlasSprite* frame =
        GetMovieFrameForSize(type.movie, int(frames * (grows ? age / type.TimeGrowing : 1)), width);
    // The width is the divisor of the next step.
    if (!frame || GetSpriteNaturalWidth(frame) <= 0) return;
    const float height = width * GetSpriteNaturalHeight(frame) / GetSpriteNaturalWidth(frame);
    constexpr float MostShading = 0.5f;
    const float shading =
        std::min(MostShading, type.drawSize * map.ExplosionScaling * (map.GlobeView ? 0.001f : 0.25f)) *
        GetZoomBlendFactor(map);
    const GlobePoint hit = GetShownPlaceOfHit({explosion.x, explosion.y});
    VisitPlacesOnScreen(map, hit.mapX, hit.mapY, explosion.height, width + height, [&](Vec3 place, Vec2) {
        // With a DrawYShift of 1 the lower edge of the picture stands on the place; with 0 its
        // middle does.
        place.y -= height / 2 * type.DrawYShift;
        BatchShadedSprite(frame, place, {width, height}, explosion.angle, ScaledColor(PaletteWhite, left * left),
                          shading);
    });
}

void DrawWave(const Explosion& explosion, const MapStruct& map) {
    const ExplosionType& type = *explosion.type;
    if (!type.drawWave || IsBlast(type) || !IsShown(explosion) || type.TimeGrowing <= 0) return;
    const float radius = float(DisplaySize.width) * GetExplosionZoom(map) * type.FullEffectRange / MapWidthKm;
    // The reach is a tenth larger than the radius, because the soft outer edge of DrawWaveRing
    // extends that far.
    VisitPlacesOnScreen(map, explosion.x, explosion.y, explosion.height, 1.1f * radius, [&](Vec3 place, Vec2) {
        DrawWaveRing(place.x, place.y, place.z, radius, GetAgeInFrame(explosion) / type.TimeGrowing, type.waveColor);
    });
}

void DrawLaunchSmoke(const LaunchSmoke& smoke, const MapStruct& map) {
    constexpr float FadesFrom = 0.25f;  // of its life
    static const AtlasSprite puff{GetLazyImage("Images/Explosion/launch_smoke.png")};
    if (!IsSeen(smoke.visibleTo) || !smoke.unitType || smoke.unitType->DrawSize <= 0) return;
    const float age = std::min(1.0f, (smoke.elapsed + FrameTickFraction * TickTime) / LaunchSmoke::Lifetime);
    // The fourth root makes the puffs spring out and then slow down: after a sixteenth of the life
    // they have half their size. They stay opaque for the first quarter, and at an age of 0.7 left
    // is 0.4.
    const float grown = std::pow(age, 0.25f), left = std::min(1.0f, (1 - age) / (1 - FadesFrom));
    const float launcherSize = GetScreenDrawSize(*smoke.unitType, map);
    const float size = smoke.SizeMult * 16 * launcherSize / smoke.unitType->DrawSize * UIScale.x * grown;
    const float reachKm = grown * smoke.SpeedMult * 3.5f * launcherSize / map.MapScale * 0.5f / UIScale.x;
    for (size_t i = 0; i < smoke.puffs.size(); i++) {
        // Each puff moves over the globe by turning the launch position about its own axis. Half
        // the way round counts as 20000 km, so 100 km are about 0.016 radians.
        const GlobePoint point(
            RotateVec3Copy(smoke.position.vector, smoke.puffs[i], smoke.spread[i] * reachKm * Pi / 20000));
        const float altitude = smoke.position.height + reachKm * smoke.rise[i] * 0.25f;
        VisitPlacesOnScreen(map, point.mapX, point.mapY, altitude, size, [&](Vec3 place, Vec2) {
            BatchSpriteQuadTinted(&puff, place.x - size / 2, place.y - size / 2, place.z, size, size,
                                  ScaledColor(PaletteWhite, left * left));
        });
    }
}

struct Light {
    Vec2 place;  // pixels, as the size
    float height, size;
    float stretch;  // from west to east
    Color color;
};

// Adds one light for each place where the blast shows, so a flat map that repeats can give several
// for one blast.
void AppendLights(const Explosion& explosion, const MapStruct& map, std::vector<Light>& lights) {
    const ExplosionType& type = *explosion.type;
    if (!IsBlast(type) || !type.shape->light.draw || explosion.lightCount == 0 || !IsShown(explosion)) return;
    const ShapeLight& light = type.shape->light;
    const float spent = std::min(1.0f, light.ProgressSpeedMultiplier * explosion.progress / type.TimeTotal);
    // Grows with the fourth root of the count, so 16 lights together look twice as large as one.
    // It shrinks to 0 as spent reaches 1.
    const float size = 2 * std::sqrt(std::sqrt(float(explosion.lightCount)) * (1 - spent)) * light.Scale *
                       map.MapScale * type.drawRadius * map.ExplosionScaling;
    const Color color =
        LerpColor(light.StartCol, light.EndCol, std::min(1.0f, spent * light.ColorProgressSpeedMultiplier));
    // From 1 at the equator, where y is 0.5, to 2 at the poles.
    const float stretch = map.GlobeView ? 1 : std::fabs(std::sin((0.5f - explosion.y) * Pi)) + 1;
    if (size <= 0) return;
    VisitPlacesOnScreen(map, explosion.x, explosion.y, explosion.height, size / 4, [&](Vec3, Vec2 place) {
        lights.push_back({place, LerpFloat(light.MinHeight, light.MaxHeight, spent), size, stretch, color});
    });
}

}  // namespace

// Rises during the growth and falls during the rest, both squared. With a duration of 60 and a
// growth of 10, 55 ticks left and 25 ticks left both give a share of 0.5 and so 0.25.
float GetFlashIntensity(const Explosion& explosion) {
    const float left = float(explosion.flashEnd - UITick), duration = float(explosion.type->InstantFlashDuration);
    const float growth = float(explosion.type->InstantFlashGrowth);
    // Also keeps the divisions below from a zero: without growth the first branch is never
    // reached, and with growth over the whole duration the second isn't.
    if (left <= 0 || left > duration) return 0;
    const float share = left > duration - growth ? (duration - left) / growth : left / (duration - growth);
    return share * share;
}

void DrawExplosionPass(const WorldState& world, const MapStruct& map) {
    SetBlendMode(BlendMode::Additive);
    DrawFlashLights(world, map);
    SetBlendMode(BlendMode::Normal);
    VisitExplosions(world, [&](const Explosion& explosion) { DrawAnimation(explosion, map); });
    DrawEffectBatches(map);
    SetBlendMode(BlendMode::Additive);
    VisitExplosions(world, [&](const Explosion& explosion) { DrawWave(explosion, map); });
    // Leaves normal blending for whatever is drawn next.
    SetBlendMode(BlendMode::Normal);
}

void DrawLaunchSmokes(const WorldState& world, const MapStruct& map) {
    for (const LaunchSmoke& smoke : world.launchSmoke) DrawLaunchSmoke(smoke, map);
}

MapLights CollectExplosionLights(const WorldState& world, const MapStruct& map) {
    std::vector<Light> lights;
    for (const Explosion& explosion : world.blasts) AppendLights(explosion, map, lights);
    // Only the first MapLights::Count are passed on, so the largest must come first.
    std::ranges::stable_sort(lights, std::ranges::greater(), &Light::size);
    MapLights shown;
    shown.used = std::min(int(lights.size()), MapLights::Count);
    const float width = float(DisplaySize.width), height = float(DisplaySize.height);
    for (int i = 0; i < shown.used; i++) {
        const Light& light = lights[size_t(i)];
        const float across = light.size * light.stretch / width, down = light.size / height;
        // From pixels to -1 to 1 with y upwards: on a screen 1000 wide, x = 250 becomes -0.5. On
        // that scale half the light's size is size / width, which is why across and down aren't
        // halved.
        std::ranges::copy(std::array{light.place.x / width * 2 - 1, 1 - light.place.y / height * 2, light.height},
                          shown.positions[i]);
        std::ranges::copy(std::array{light.color.r, light.color.g, light.color.b}, shown.colours[i]);
        std::ranges::copy(std::array{across * across, down * down}, shown.squaredSizes[i]);
    }
    return shown;
}

void DrawWaveRing(float x, float y, float z, float radius, float progress, const Color& color) {
    constexpr int Segments = 24;
    if (progress >= 1) return;
    // Halfway out a quarter of the strength is left.
    const Color crest = ScaledColor(color, color.a * (1 - progress) * (1 - progress));
    BatchMesh mesh(1 + 2 * (Segments + 1), 9 * Segments);
    const int centre = mesh.Add(x, y, z, PaletteClear);
    // One step more than there are segments: the last pair of corners lies on the first and closes
    // the ring.
    for (int i = 0; i <= Segments; i++) {
        float angle = 2 * Pi * float(i) / Segments;
        Vec2 out = Vec2{std::cos(angle), std::sin(angle)} * (radius * progress);
        int inner = mesh.Add(x + out.x, y + out.y, z, crest);
        int outer = mesh.Add(x + 1.1f * out.x, y + 1.1f * out.y, z, PaletteClear);
        if (i == 0) continue;
        // Each step adds two corners, so inner - 2 is the inner corner of the step before. The
        // colour rises from clear in the centre to the crest and is clear again at 1.1 of the
        // radius.
        mesh.Triangle(centre, inner - 2, inner);
        mesh.Quad(inner - 2, outer - 2, outer, inner);
    }
}
