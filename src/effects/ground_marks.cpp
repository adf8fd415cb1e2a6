/*
 * Turns the clouds of a world into soft discs on the ground and composes them off screen before
 * they reach the map. Scorch and pollution are projected to discs on the screen, painted into one
 * shared mask of half the screen's size, and the mask is then laid through a shader over the
 * squares that the discs touch. The glow of launches and blasts goes past the mask, straight to
 * the batch, and only while scorch marks are switched on. The mask outlives the frame and is made
 * anew when the screen's size changes.
 */
#include "effects/ground_marks.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <allegro5/allegro.h>

#include "core/random.h"
#include "core/settings.h"
#include "effects/effect_view.h"
#include "graph/batch_mesh.h"
#include "graph/bitmap.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "render/pulse.h"
#include "rules/missile_launch.h"
#include "session/world_state.h"
#include "units/unit.h"

namespace {

constexpr int MaskShrink = 2;           // marks are soft, so their mask needs fewer pixels than the screen
constexpr float SmallestRadius = 0.6f;  // pixels

// A disc on the ground, as the screen shows it: two radii at right angles.
struct GroundMark {
    Vec2 centre, across, along;
    Color color;
};
using GroundMarks = std::vector<GroundMark>;

// Adds one mark for each place where the screen shows the point, so a map that repeats sideways
// can yield several from one call.
void AddMark(GroundMarks& marks, const MapStruct& map, float mapX, float mapY, float radiusKm, float turn,
             const Color& color) {
    const float radius = radiusKm * GetPixelsPerKm(map);
    if (radius < SmallestRadius) return;
    constexpr float MostStretch = 8;
    // The flat map widens the ground towards the poles by 1 / cos(latitude). At mapY 0.25, which
    // is 45 degrees, a spot becomes 1.41 times as wide as high; near 83 degrees the limit of 8
    // takes over.
    const float stretch = map.GlobeView ? 1 : std::min(MostStretch, 1 / std::cos((0.5f - mapY) * Pi));
    // A turned square reaches 1.41 radii from its centre with its corners, so 1.5 keeps marks
    // whose centre lies just off the screen.
    VisitPlacesOnScreen(map, mapX, mapY, 0, 1.5f * radius * stretch, [&](Vec2 centre) {
        Vec2 east{radius * stretch, 0}, south{0, radius};
        if (map.GlobeView) {
            // Two directions along the ground at this point, turned with the globe. Dropping their
            // depth flattens the disc towards the rim.
            const Vec3 up = MapCoordsToYUpVector(mapX, mapY), side = PerpendicularAxis(up, {0, 1, 0});
            const Vec3 first = map.GlobeRotation.RotateVec3(side),
                       second = map.GlobeRotation.RotateVec3(CrossVec3(up, side));
            east = Vec2{first.x, first.y} * radius;
            south = Vec2{second.x, second.y} * radius;
        }
        // Mixing the two radii turns the picture within the ellipse; the ellipse itself keeps its
        // outline.
        const float cosine = std::cos(turn), sine = std::sin(turn);
        marks.push_back({centre, east * cosine + south * sine, south * cosine - east * sine, color});
    });
}

void BatchMarks(const GroundMarks& marks, const char* imageName, float scale) {
    LoadedImage* image = marks.empty() ? nullptr : AcquireLazyImage(GetLazyImage(imageName));
    if (!image) return;
    for (const GroundMark& mark : marks) {
        BatchMesh mesh(4, 6, image->bitmap);
        // Runs from -1 to 1 both ways: -1 is the first pixel of the image and 1 its full width or
        // height.
        auto add = [&](float across, float along) {
            Vec2 point = (mark.centre + mark.across * across + mark.along * along) * scale;
            return mesh.Add(point.x, point.y, 0, mark.color, float(image->width) * (across + 1) / 2,
                            float(image->height) * (along + 1) / 2);
        };
        const int corners[] = {add(-1, -1), add(1, -1), add(1, 1), add(-1, 1)};
        mesh.Quad(corners[0], corners[1], corners[2], corners[3]);
    }
}

// ---- The mask: pollution adds up in its colours, the darkest scorch stays in its opacity ----

constexpr const char* MarkImage = "Images/ScorchMark.png";
ALLEGRO_BITMAP* Mask = nullptr;

void DropMask() { DestroyVideoBitmap(std::exchange(Mask, nullptr)); }
// The comma expression lets a constant make the call at start-up. After DropMask the pointer is
// null, so the next PaintMask creates the bitmap again.
[[maybe_unused]] const bool registered = (RegisterGpuResources(
                                              "marks on the ground", [] {}, DropMask),
                                          true);

void PaintMask(const GroundMarks& scorch, const GroundMarks& pollution) {
    // Rounded up, so that an odd size keeps its last pixel: 1081 gives 541.
    const int width = (DisplaySize.width + MaskShrink - 1) / MaskShrink,
              height = (DisplaySize.height + MaskShrink - 1) / MaskShrink;
    if (Mask && (al_get_bitmap_width(Mask) != width || al_get_bitmap_height(Mask) != height)) DropMask();
    if (!Mask) Mask = CreateVideoBitmap(width, height);
    // Sprites that still wait belong to the screen, so they must go out before the target changes.
    FlushSpriteBatch();
    ALLEGRO_BITMAP* screen = al_get_target_bitmap();
    al_set_target_bitmap(Mask);
    al_clear_to_color({0, 0, 0, 0});
    // Scorch is black, so the maximum can raise only the opacity. Pollution comes with an alpha of
    // 0 and adds only colour, so both share one bitmap without disturbing each other.
    SetBlendMode(BlendMode::Maximum);
    BatchMarks(scorch, MarkImage, 1.0f / MaskShrink);
    SetBlendMode(BlendMode::Additive);
    BatchMarks(pollution, MarkImage, 1.0f / MaskShrink);
    SetBlendMode(BlendMode::Normal);
    al_set_target_bitmap(screen);
}

// Only the squares of the screen that marks reach.
void LayMaskOnGround(const GroundMarks& scorch, const GroundMarks& pollution) {
    constexpr int Side = 64;
    // The extra one takes the remainder: 1080 / 64 gives 16, and the seventeenth row covers the
    // last 56 pixels.
    const int columns = DisplaySize.width / Side + 1, rows = DisplaySize.height / Side + 1;
    std::vector<bool> marked(size_t(columns * rows));
    for (const GroundMarks* marks : {&scorch, &pollution})
        for (const GroundMark& mark : *marks) {
            // Half the width and height of the box around the ellipse, whatever its turn.
            const Vec2 reach{std::hypot(mark.across.x, mark.along.x), std::hypot(mark.across.y, mark.along.y)};
            const Vec2 first = (mark.centre - reach) * (1.0f / Side), last = (mark.centre + reach) * (1.0f / Side);
            for (int row = std::max(0, int(first.y)); row <= std::min(rows - 1, int(last.y)); row++)
                for (int column = std::max(0, int(first.x)); column <= std::min(columns - 1, int(last.x)); column++)
                    marked[size_t(row * columns + column)] = true;
        }
    static Shader* const shader = CreateShader("ground_marks", "std_vertex");
    ShaderScope scope(shader);
    SetShaderUniform("MaxPollutionAlpha", SlowPulse(360) * 0.2f + 0.15f);
    for (int i = 0; i < columns * rows; i++) {
        if (!marked[size_t(i)]) continue;
        BatchMesh mesh(4, 6, Mask);
        auto add = [&](int right, int down) {
            // A square in column 3 begins at pixel 192 on the screen and at pixel 96 in the mask.
            float x = float((i % columns + right) * Side), y = float((i / columns + down) * Side);
            return mesh.Add(x, y, 0, PaletteWhite, x / MaskShrink, y / MaskShrink);
        };
        const int corners[] = {add(0, 0), add(1, 0), add(1, 1), add(0, 1)};
        mesh.Quad(corners[0], corners[1], corners[2], corners[3]);
    }
}

// ---- Glows ----

// A light makes the widest spot when it stands on the ground.
float GetGlowRadius(float reachKm, float height) {
    // With a reach of 10 km the radius is 10 at height 0, about 7.1 at 5 km and 0 from 10 km up.
    return height < reachKm ? std::cos(height / reachKm * Pi / 2) * reachKm : 0;
}

GroundMarks CollectGlows(const WorldState& world, const MapStruct& map) {
    constexpr Color Glow{0.16f, 0.11f, 0.05f, 0};
    GroundMarks glows;
    for (const UnitNode& node : world.missiles) {
        const Unit& missile = *node.unit;
        if (!missile.MissileAnimationData || !missile.DrawState.drawn) continue;
        const GlobePoint& place = missile.DrawState.place;
        // The fourth root holds the glow back from fading until late: halfway through the launch
        // 0.84 of it is left, at 15/16 still half.
        const float left = std::pow(1 - GetLaunchFraction(missile), 0.25f);
        AddMark(glows, map, place.mapX, place.mapY,
                left * GetGlowRadius(missile.MissileType->LaunchLightSize, place.height), 0, Glow);
    }
    for (const Explosion& explosion : world.explosionsShared) {
        const ExplosionType& type = *explosion.type;
        // A count of 0 means that another blast of the group carries the light, so this one adds
        // no glow.
        if (!IsBlast(type) || !type.shape->light.draw || explosion.lightCount == 0 || !IsShown(explosion)) continue;
        const ShapeLight& light = type.shape->light;
        const float spent = std::min(1.0f, GetAgeInFrame(explosion) * light.ProgressSpeedMultiplier / type.TimeTotal);
        // The ground's shader throws the far light; this is the bright core of it.
        const float reachKm = std::sqrt(std::sqrt(float(explosion.lightCount)) * (1 - spent)) * light.Scale * 5 *
                              type.drawSize * map.ExplosionScaling;
        AddMark(glows, map, explosion.x, explosion.y,
                GetGlowRadius(reachKm, LerpFloat(light.MinHeight, light.MaxHeight, spent) + explosion.height), 0, Glow);
    }
    return glows;
}

}  // namespace

float GetCloudColor(const PollutionCloud& cloud, Color& color) {
    float brightness;
    // Fallout. It fades in while the timer runs down from FallingTime, towards a flicker between
    // 0.4 and about 1.2. The seed shifts the phase, so that clouds do not swell in step.
    if (cloud.amount < 0) {
        const int period = std::max(1, cloud.period);
        const float swell = std::fabs(std::sin(float((UITick + cloud.seed) % period) * Pi / float(period)));
        brightness = (RandomUnitFloat() * 0.25f + 0.5f) * swell * 1.1f + 0.4f;
        brightness *= 1 - cloud.timer / PollutionCloud::FallingTime;
    } else if (cloud.timer > 0 && !cloud.fallout) {
        // Growth climbs from 0.025 to 0.15, which is just where the thinning below starts, so the
        // change of case does not show.
        brightness = (cloud.growTime - cloud.timer) * 0.125f / cloud.growTime + 0.025f;
    } else {
        brightness = cloud.fullAmount > 0 ? cloud.amount / cloud.fullAmount * 0.15f : 0;
    }
    color =
        ScaledColor(cloud.fallout ? ThePollutionSettings.FalloutColor : ThePollutionSettings.CloudColor, brightness);
    return cloud.size * (cloud.fallout ? 2.5f : 1);
}

void DrawScorchAndPollution(const WorldState& world, const MapStruct& map) {
    GroundMarks scorch, pollution;
    for (const PollutionCloud& cloud : world.pollutionClouds) {
        // One of 32 turns, 11.25 degrees apart. It hangs on the seed alone, so a mark keeps its
        // look from frame to frame.
        const float turn = float(cloud.seed % 32) * Pi / 16;
        if (DrawScorchMarks) AddMark(scorch, map, cloud.x, cloud.y, cloud.scorch, turn, PaletteBlack);
        if (!DrawPollution || cloud.size <= 0) continue;
        Color color;
        const float radius = GetCloudColor(cloud, color);
        AddMark(pollution, map, cloud.x, cloud.y, radius, -turn, {color.r, color.g, color.b, 0});
    }
    if (!scorch.empty() || !pollution.empty()) {
        PaintMask(scorch, pollution);
        LayMaskOnGround(scorch, pollution);
    }
    if (!DrawScorchMarks) return;
    for (const GroundMark& glow : CollectGlows(world, map))
        BatchGlow(glow.centre.x, glow.centre.y, std::hypot(glow.across.x, glow.along.x),
                  std::hypot(glow.across.y, glow.along.y), glow.color);
}
