/*
 * Draws the shadow picture and the two masks into off-screen targets and hands them to the
 * ground's shaders. Each frame DrawMasksAndShadows forgets which pictures count, collects the
 * marks and goes through the targets; one whose contents match its key from before is used again,
 * the others are drawn anew between Begin and End. BindMasksAndShadows comes after that, with the
 * ground's shader in use, and gives a blank pixel for a target that has nothing in this frame.
 */
#include "render/shadow_passes.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <allegro5/allegro.h>

#include "core/files/settings.h"
#include "effects/view/ground_marks.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/opengl.h"
#include "graph/pixels.h"
#include "graph/shader.h"
#include "hud/hud.h"
#include "render/border_drawing.h"
#include "render/city_labels.h"
#include "render/city_model.h"
#include "render/kept_layer.h"
#include "render/map_camera.h"
#include "render/map_drawing.h"
#include "render/map_frame.h"
#include "render/map_render.h"
#include "render/model_drawing.h"
#include "render/scene.h"
#include "render/terrain.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"

namespace {

constexpr int TargetSize = 2048;
// From the upper left, as the relief is painted on the ground.
constexpr Vec3 ShadowLight{-25438.19f, -8000, 29814.4f}, MaskLight{0, 0, 40000};

// From the scene to the picture.
Mat4 MakeLightTransform(const Vec3& light) {
    constexpr float WidestScreen = 1920;  // that fits with its tilt
    const Vec3 centre{float(DisplaySize.width / 2), float(DisplaySize.height / 2), 0};
    Mat4 transform = MakeLookAtTransform(light, centre, {0, 0, 1}), projection;
    // The tangent is about 21.6, so from 40000 away the picture covers some 1850 pixels to each
    // side. A screen 3840 wide halves the factor and so doubles the ground that fits.
    projection.m[0][0] = projection.m[1][1] =
        std::tan(1.5245965f) * std::min(1.0f, WidestScreen / float(DisplaySize.width));
    // Depth comes out as 0.5 + 50 / distance: the nearer to the light, the larger. Begin clears
    // the depth to 0 accordingly.
    projection.m[2][2] = 0.5f;
    projection.m[3][2] = 50;
    projection.m[2][3] = 1;
    projection.m[3][3] = 0;
    al_compose_transform(&transform, &projection);
    return transform;
}

class LightTarget {
  public:
    LightTarget(const char* transformName, const char* samplerName, TextureUnit unit, const Vec3& light, bool depth)
        : transformName(transformName), samplerName(samplerName), unit(unit), light(light), depth(depth) {}

    // Makes it the target, empty. False when the card has no room for it.
    bool Begin(const MapStruct& map) {
        if (!bitmap) {
            al_set_new_bitmap_depth(depth ? 24 : 0);
            bitmap = CreateBitmapWithFallback(TargetSize, TargetSize, ALLEGRO_NO_PRESERVE_TEXTURE);
            // Back to no depth, or bitmaps made elsewhere later would get one too.
            al_set_new_bitmap_depth(0);
        }
        if (!bitmap || !al_get_opengl_texture(bitmap)) {
            // Holds has already taken the new key, and without this it would claim next time that
            // the picture is there.
            held = {};
            return false;
        }
        ofScene = MakeLightTransform(light);
        ofGround = map.GlobeModel;
        al_compose_transform(&ofGround, &ofScene);
        screen = al_get_target_bitmap();
        al_set_target_bitmap(bitmap);
        ClipToView(map);
        // Clearing obeys the write mask, so colour and depth are both opened first.
        al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_RGBA | ALLEGRO_MASK_DEPTH);
        al_clear_to_color({0, 0, 0, depth ? 1.0f : 0});
        if (depth) al_clear_depth_buffer(0);
        version++;
        return drawn = true;
    }

    void End(MapStruct& map) {
        UseShader(map, nullptr);
        ResetDepthState(map);
        SetBlendMode(BlendMode::Normal);
        // Clipping belongs to the bitmap in Allegro, so the old target comes back with its own.
        al_set_target_bitmap(screen);
    }

    // A target that was not drawn gives one pixel with the alpha of an empty picture, 1 for the
    // shadows and 0 for the masks, so the shaders need no case for it.
    void Bind() {
        if (!blank) {
            Pixels pixel(1, 1);
            pixel.At(0, 0)[3] = depth ? 255 : 0;
            blank = MakeBitmap(pixel);
        }
        SetShaderUniform(transformName, ofGround);
        SetShaderTexture(samplerName, drawn ? bitmap : blank, unit);
    }

    // When it already shows these, nothing need be drawn.
    bool Holds(LayerKey contents) {
        if (contents == held) return drawn = true;
        // Taken before anything is drawn: on false the caller has to go on to Begin.
        held = std::move(contents);
        return false;
    }

    void Drop() {
        held = {};
        DestroyVideoBitmap(std::exchange(bitmap, nullptr));
        DestroyVideoBitmap(std::exchange(blank, nullptr));
        drawn = false;
    }

    Mat4 ofScene, ofGround;  // the latter from where the ground's shaders have their vertices
    bool drawn = false;      // in this frame
    int version = 0;         // grows with each new picture

  private:
    // The screen shows a small part of the picture, and the rest need not be cleared.
    void ClipToView(const MapStruct& map) const {
        const float width = float(DisplaySize.width), height = float(DisplaySize.height);
        const float highest = map.TerrainView ? 0.004f * map.FlatMapWidth : 0;
        // The square of the distance from the screen's centre to a corner is a quarter of this
        // sum; a third reaches a little farther out. For 1600 by 1200 and a radius of 2000 this
        // leaves 2/3, and the ground there lies 367 pixels deep. When that point is beyond the
        // globe, the depth of its centre is taken.
        const float beyondRim = 1 - (width * width + height * height) / (3 * map.GlobeRadius * map.GlobeRadius);
        const float lowest = map.GlobeView ? (std::sqrt(std::max(0.0f, beyondRim)) - 1) * map.GlobeRadius : 0;
        Vec2 least{1, 1}, most{-1, -1};
        for (Vec2 corner : {Vec2{0, 0}, {width, 0}, {0, height}, {width, height}}) {
            if (map.TerrainView) corner = ScreenToTerrainPlane(map, corner.x, corner.y);
            for (float z : {lowest, highest}) {
                Vec3 point{corner.x, corner.y, z};
                al_transform_coordinates_3d_projective(&ofScene, &point.x, &point.y, &point.z);
                least = {std::min(least.x, point.x), std::min(least.y, point.y)};
                most = {std::max(most.x, point.x), std::max(most.y, point.y)};
            }
        }
        constexpr float Half = TargetSize / 2, Margin = 24;
        // Clip space runs from -1 to 1 with y upwards, the picture's pixels from 0 to 2048 with y
        // downwards. A least x of -0.5 gives 512, and 488 with the margin.
        al_set_clipping_rectangle(int((1 + least.x) * Half - Margin), int((1 - most.y) * Half - Margin),
                                  int((most.x - least.x) * Half + 2 * Margin),
                                  int((most.y - least.y) * Half + 2 * Margin));
    }

    const char *transformName, *samplerName;
    TextureUnit unit;
    Vec3 light;
    bool depth;
    ALLEGRO_BITMAP *bitmap = nullptr, *blank = nullptr, *screen = nullptr;
    LayerKey held;
};

LightTarget ShadowHandler{"g_mWorldView", "ShadowTexture", ShadowTextureUnit, ShadowLight, true};
LightTarget ShadowMaskHandler[] = {{"g_mWorldViewMark_0", "ShadowMaskTexture_0", MaskTextureUnit0, MaskLight, false},
                                   {"g_mWorldViewMark_1", "ShadowMaskTexture_1", MaskTextureUnit1, MaskLight, false}};
// GetMaskAndShadowVersions gives its numbers in this order.
LightTarget* const Targets[] = {&ShadowHandler, &ShadowMaskHandler[0], &ShadowMaskHandler[1]};

void DropTargets() {
    for (LightTarget* target : Targets) target->Drop();
}
[[maybe_unused]] const bool shadowsRegistered = (RegisterGpuResources(
                                                     "shadows and masks", [] {}, DropTargets),
                                                 true);

void DrawMask(MapStruct& map, LightTarget& mask, BlendMode blending, std::initializer_list<MarkPass> passes) {
    // The target stays undrawn for this frame then, but keeps its old picture and key.
    if (std::ranges::none_of(passes, HasScorchMarks)) return;
    LayerKey key;
    DescribeMapView(key, map);
    key.Add(map.GlobeModel);
    for (MarkPass pass : passes) DescribeMarks(key, pass);
    // Begin runs only if the key is new, and End only after a Begin that succeeded.
    if (mask.Holds(std::move(key)) || !mask.Begin(map)) return;
    SetBlendMode(blending);
    for (MarkPass pass : passes) DrawScorchPass(map, mask.ofGround, pass);
    mask.End(map);
}

void UseCasterShader(MapStruct& map, const char* pixel, const char* vertex, const Mat4& transform, float caster) {
    UseShader(map, CreateShader(pixel, vertex));
    UseProjection(transform);
    SetShaderUniform("g_mWorldView", transform);
    SetShaderUniform("RenderShadowCaster", caster);
}

void DrawReliefShadows(MapStruct& map) {
    // Relief comes from the ground's meshes and takes ofGround; objects stand in the scene and
    // take ofScene.
    UseCasterShader(map, "shadow_f_s", "shadow_v", ShadowHandler.ofGround, 0);
    SetShaderUniform("SphereRadius", map.GlobeView ? map.GlobeRadius : -1.0f);
    DrawShadedSlopes(map);
}

void DrawObjectShadows(MapStruct& map, bool cities) {
    UseCasterShader(map, "shadow_obj_f_s", AreModelsSkinned() ? "shadow_obj_v" : "shadow_obj_v+RIGID",
                    ShadowHandler.ofScene, 1);
    SetShaderUniform("SinkHeight", 0.0f);
    SetShaderUniform("SinkTranspDepth", 0.0f);
    SetShaderUniform("UseTextureForShadow", true);
    if (cities)
        for (const auto& city : map.Cities) DrawCityShadow(*city, map);
    SetShaderUniform("UseTextureForShadow", false);
    DrawModelShadows(map);
}

LayerKey DescribeCasters(MapStruct& map, bool cities, bool models) {
    LayerKey key;
    DescribeMapView(key, map);
    key.Add(map.GlobeModel, cities, models);
    // Relief arrives tile by tile, and each new mesh has to make a new picture.
    if (map.TerrainView)
        for (const GroundTiles::Draw& tile : GetRenderState(map).ground.draws) key.Add(tile.mesh, tile.place);
    if (cities)
        for (const auto& city : map.Cities) DescribeCityShadow(key, *city, map);
    if (models) DescribeModelShadows(key, map);
    return key;
}

void DrawShadowCasters(MapStruct& map) {
    const bool cities = GetCityLabelAlpha(map) <= 0;
    // With the side panel open, cities and models cast no shadows; relief still does.
    const bool objects = (cities || HasModelShadows()) && !(HudExists() && IsSidePanelOpen());
    if (!objects && !map.TerrainView) return;
    if (ShadowHandler.Holds(DescribeCasters(map, objects && cities, objects)) || !ShadowHandler.Begin(map)) return;
    SetBlendMode(BlendMode::Replace);
    EnableDepthTest(map, false);
    if (map.TerrainView) DrawReliefShadows(map);
    if (objects) DrawObjectShadows(map, cities);
    ShadowHandler.End(map);
}

}  // namespace

Mat4 MakeLookAtTransform(const Vec3& eye, const Vec3& target, const Vec3& up) {
    // Up must not be parallel to the view, or there is no side axis. MaskLight looks almost
    // straight down, but it stands above the screen's corner and aims at its middle, which keeps
    // the two apart.
    const Vec3 forward = NormalizeVec3(target - eye), side = NormalizeVec3(CrossVec3(up, forward));
    Mat4 transform;
    int column = 0;
    for (const Vec3& axis : {side, CrossVec3(forward, side), forward}) {
        transform.m[0][column] = axis.x;
        transform.m[1][column] = axis.y;
        transform.m[2][column] = axis.z;
        transform.m[3][column++] = -DotVec3(axis, eye);
    }
    return transform;
}

void DrawMasksAndShadows(WorldFrame& frame) {
    // Before anything else: DrawMask may return early, and last frame's flag must not survive
    // that.
    ForgetMasksAndShadows();
    CollectMaskMarks(frame.world, frame.map);
    // Overlapping marks of the first mask keep the strongest value, those of the second add up.
    DrawMask(frame.map, ShadowMaskHandler[0], BlendMode::Maximum, {ScorchPass, GlowPass});
    DrawMask(frame.map, ShadowMaskHandler[1], BlendMode::Additive, {PollutionPass});
    if (DrawShadows) DrawShadowCasters(frame.map);
}

void BindMasksAndShadows() {
    for (LightTarget* target : Targets) target->Bind();
    SetShaderUniform("g_vLightPos", &ShadowLight.x, 3);
}

std::array<int, 3> GetMaskAndShadowVersions() {
    std::array<int, 3> versions;
    std::ranges::transform(Targets, versions.begin(),
                           [](const LightTarget* target) { return target->drawn ? target->version : -1; });
    return versions;
}
bool AreShadowsDrawn() { return ShadowHandler.drawn; }
bool AreMasksDrawn() { return ShadowMaskHandler[0].drawn || ShadowMaskHandler[1].drawn; }

// Pictures and keys stay, so that Holds can bring them back without drawing.
void ForgetMasksAndShadows() {
    for (LightTarget* target : Targets) target->drawn = false;
}
