/*
 * Collects the marks that lie on the ground, namely scorch, pollution and the glow of launches and
 * blasts, and draws each kind as a pass of its own. CollectMaskMarks rebuilds the marks and meshes
 * of all passes in the shared Marks. HasScorchMarks, DescribeMarks and DrawScorchPass only read
 * them, so they show the state of the last collection. Everything becomes a GroundMark first, is
 * filtered by the view and then turned into a textured polygon.
 */
#include "effects/view/ground_marks.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <allegro5/allegro.h>

#include "core/files/settings.h"
#include "core/random.h"
#include "core/ui_clock.h"
#include "effects/view/effect_vertex.h"
#include "effects/view/effect_view.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "render/kept_layer.h"
#include "render/map_camera.h"
#include "render/map_drawing.h"
#include "render/unit_display.h"
#include "render/visible_area.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/hosting/launch.h"
#include "units/unit_queries.h"

namespace {

struct GroundMark {
    float x, y;
    float radiusKm;
    Color color = PaletteWhite;
    int rotation = 0;  // in 32nds of a turn
};

// The marks are kept beside their mesh because DescribeMarks builds its key from them.
struct {
    std::vector<GroundMark> shown;
    CardMesh<EffectVertex> mesh;
} Marks[MarkPassCount];

ALLEGRO_BITMAP* GetMarkPicture(MarkPass pass) {
    return pass == PollutionPass ? nullptr : GetLazyImageBitmap(GetLazyImage("Images/ScorchMark.png"));
}

// On the flat map a circle is stretched from west to east.
bool IsInView(const GroundMark& mark, const MapStruct& map, const VisibleArea& view) {
    constexpr float SmallestRadius = 0.6f;  // pixels
    // Written as a negation so that a radius that isn't a number is dropped too. A radius of 0, as
    // GetGlowRadius gives for a light too high up, also ends here.
    if (!(mark.radiusKm * GetPixelsPerKm(map) >= SmallestRadius)) return false;
    // In y the radius counts double, since the map is half as high as it is wide. In x it widens
    // towards the poles: at y = 1/6 the sine is 0.5 and the mark is twice as wide. The limit of
    // 0.125 stops this at eight times.
    const float down = 2 * mark.radiusKm / MapWidthKm, across = down / 2 / std::max(0.125f, std::sin(mark.y * Pi));
    const float shift = map.GlobeView ? 0 : float(GetWrapShift(map, mark.x)) * map.FlatMapWidth;
    return view.Shows(mark.x - across, mark.x + across, mark.y - down, mark.y + down, shift);
}

// Small marks need fewer corners.
void AddScorchMark(Triangles<EffectVertex>& triangles, const GroundMark& mark, const MapStruct& map) {
    constexpr int Corners = 32;
    constexpr float Middle = 128;  // of the image
    static const auto directions = [] {
        std::array<Vec2, Corners> all;
        for (size_t i = 0; i < all.size(); i++) all[i] = {std::cos(float(i) * Pi / 16), std::sin(float(i) * Pi / 16)};
        return all;
    }();
    const float radius = mark.radiusKm / MapWidthKm, pixels = mark.radiusKm * GetPixelsPerKm(map);
    // Gives 4, 8, 16 or 32 corners. A radius of 20 pixels has a step of 4 and so 8 corners.
    const int step = pixels < 8 ? 8 : pixels < 48 ? 4 : pixels < 128 ? 2 : 1, count = Corners / step;
    const int first = int(triangles.vertices.size());
    auto add = [&](Vec2 out, Vec2 inImage) {
        triangles.vertices.push_back({{mark.x + radius * out.x, mark.y + 2 * radius * out.y, 0},
                                      Middle * (1 + inImage.x),
                                      Middle * (1 + inImage.y),
                                      mark.x,
                                      mark.color,
                                      out * radius,
                                      mark.y,
                                      0});
    };
    // The rotation turns only the picture, not the outline. The mask wraps the sum into the table
    // and needs Corners to be a power of two.
    for (int i = 0; i < Corners; i += step)
        add(directions[size_t(i)], directions[size_t((mark.rotation + i) & (Corners - 1))]);
    // A large one bends with the globe.
    const bool bends = step == 1;
    // The middle must follow the corners, as the indices below expect it at first + count.
    if (bends) add({}, {});
    // With a middle there are as many triangles as corners, and the last one wraps to corner 0.
    // Without it they fan out from corner 0, so 8 corners make 6 triangles.
    for (int i = bends ? 0 : 1; i < (bends ? count : count - 1); i++)
        triangles.indices.insert(triangles.indices.end(),
                                 {first + (bends ? count : 0), first + i, first + (i + 1) % count});
}

// A light makes the widest spot when it stands on the ground.
float GetGlowRadius(float reachKm, float height) {
    // With a reach of 30 km, a light 20 km up gives cos(60°) * 30 = 15 km. The comparison also
    // keeps a reach of 0 out of the division.
    return height < reachKm ? std::cos(height / reachKm * Pi / 2) * reachKm : 0;
}

void AppendLaunchGlows(const WorldState& world, std::vector<GroundMark>& glows) {
    for (const UnitNode& node : world.missiles) {
        const Unit& missile = *node.unit;
        if (!missile.MissileAnimationData || !missile.DrawState.drawn) continue;
        const GlobePoint& place = missile.DrawState.place;
        // The fourth root keeps the glow strong until late: at a fraction of 0.9375 it is still
        // half.
        const float left = std::pow(1 - GetLaunchFraction(missile, FrameTickFraction * TickTime), 0.25f);
        glows.push_back(
            {place.mapX, place.mapY, left * GetGlowRadius(missile.MissileType->LaunchLightSize, place.height)});
    }
}

void AppendExplosionTerrainLights(const WorldState& world, const MapStruct& map, std::vector<GroundMark>& glows) {
    for (const Explosion& explosion : world.blasts) {
        const ExplosionType& type = *explosion.type;
        if (!IsBlast(type) || !type.shape->light.draw || explosion.lightCount == 0 || !IsShown(explosion)) continue;
        const ShapeLight& light = type.shape->light;
        const float spent = std::min(1.0f, GetAgeInFrame(explosion) * light.ProgressSpeedMultiplier / type.TimeTotal);
        // As with the lights on the screen, 16 lights reach twice as far as one.
        const float reachKm = std::sqrt(std::sqrt(float(explosion.lightCount)) * (1 - spent)) * light.Scale * 40 *
                              type.drawSize * map.ExplosionScaling;
        glows.push_back(
            {explosion.x, explosion.y,
             GetGlowRadius(reachKm, LerpFloat(light.MinHeight, light.MaxHeight, spent) + explosion.height)});
    }
}

// Glows are wide, and the brightest hides the others: once they could cover the screen several times, the rest is left
// out.
void DropSurplusGlows(std::vector<GroundMark>& glows, const MapStruct& map) {
    const float screen = float(DisplaySize.width * DisplaySize.height);
    float left = 8 * screen;
    std::erase_if(glows, [&](const GroundMark& glow) {
        // The area is subtracted even for a glow that is dropped, so after the first dropped one
        // all later ones go as well. Of glows that fill the screen, eight stay and the ninth goes.
        // Launch glows come first in the list and so have precedence over those of blasts.
        return (left -= std::min(screen, Pi * std::pow(glow.radiusKm * GetPixelsPerKm(map), 2.0f))) < 0;
    });
}

void AppendClouds(const WorldState& world, std::vector<GroundMark>& scorch, std::vector<GroundMark>& pollution) {
    for (const std::list<PollutionCloud>* clouds : {&world.pollutionClouds, &world.settledFallout})
        for (const PollutionCloud& cloud : *clouds) {
            if (DrawScorchMarks) scorch.push_back({cloud.x, cloud.y, cloud.scorch, PaletteWhite, cloud.seed});
            if (!DrawPollution || cloud.size <= 0) continue;
            // The mark is added first, since GetCloudColor writes its colour in place and returns
            // its radius.
            GroundMark& mark = pollution.emplace_back(GroundMark{cloud.x, cloud.y, 0});
            mark.radiusKm = GetCloudColor(cloud, mark.color);
        }
}

}  // namespace

// Sets the colour and returns the radius in km. A negative amount flickers and dims as the timer
// nears FallingTime. A growing cloud brightens from 0.025 to 0.15 while its timer runs down: 20
// left of 40 gives 0.0875. After that the brightness follows the share of the full amount, again
// at most 0.15 while the amount doesn't exceed it.
float GetCloudColor(const PollutionCloud& cloud, Color& color) {
    float brightness;
    if (cloud.amount < 0) {
        // A period of 0 would make the remainder below undefined.
        const int period = std::max(1, cloud.period);
        const float swell = std::fabs(std::sin(float((UITick + cloud.seed) % period) * Pi / float(period)));
        brightness = (RandomUnitFloat() * 0.25f + 0.5f) * swell * 1.1f + 0.4f;
        brightness *= 1 - cloud.timer / PollutionCloud::FallingTime;
    } else if (cloud.timer > 0 && !cloud.fallout) {
        brightness = (cloud.growTime - cloud.timer) * 0.125f / cloud.growTime + 0.025f;
    } else {
        brightness = cloud.fullAmount > 0 ? cloud.amount / cloud.fullAmount * 0.15f : 0;
    }
    color =
        ScaledColor(cloud.fallout ? ThePollutionSettings.FalloutColor : ThePollutionSettings.CloudColor, brightness);
    return cloud.size * (cloud.fallout ? 2.5f : 1);
}

// Without a world the lists stay empty and the meshes are filled with nothing, which clears the
// marks of an earlier call.
void CollectMaskMarks(const WorldState* world, const MapStruct& map) {
    std::vector<GroundMark> marks[MarkPassCount];
    if (world) AppendClouds(*world, marks[ScorchPass], marks[PollutionPass]);
    if (world && DrawScorchMarks) {
        AppendLaunchGlows(*world, marks[GlowPass]);
        AppendExplosionTerrainLights(*world, map, marks[GlowPass]);
    }
    const VisibleArea view(map);
    for (int pass = 0; pass < MarkPassCount; pass++) {
        std::erase_if(marks[pass], [&](const GroundMark& mark) { return !IsInView(mark, map, view); });
        // Runs after the filter by view, so that glows off the screen don't use up the allowance.
        if (pass == GlowPass) DropSurplusGlows(marks[pass], map);
        Triangles<EffectVertex> triangles;
        for (const GroundMark& mark : marks[pass]) AddScorchMark(triangles, mark, map);
        Marks[pass].mesh.Fill(std::move(triangles));
        Marks[pass].shown = std::move(marks[pass]);
    }
}

bool HasScorchMarks(MarkPass pass) { return !Marks[pass].mesh.IsEmpty(); }

void DescribeMarks(LayerKey& key, MarkPass pass) {
    // The picture is part of the key, as the same marks look different with another one.
    key.Add(pass, Marks[pass].shown.size(), GetMarkPicture(pass));
    for (const GroundMark& mark : Marks[pass].shown) key.Add(mark);
}

void DrawScorchPass(MapStruct& map, const Mat4& transform, MarkPass pass) {
    if (!HasScorchMarks(pass)) return;
    // The shader comes before the uniforms, which are set on the current one.
    UseShader(map, CreateShader("shadow_mask_obj_f_s", "ext_vertex_ee_skorch"));
    UseProjection(transform);
    SetShaderUniform("tint", PaletteWhite);
    SetShaderUniform("alpha_mult", 1.0f);
    SetShaderUniform("g_mWorldView", transform);
    SetShaderUniform("fake_light", pass == GlowPass);
    SetEffectViewUniforms(map);
    Marks[pass].mesh.Draw(GetMarkPicture(pass));
}
