/*
 * Draws the map as a globe, from the stars behind it to the glow around it. DrawGlobe lays the
 * ground first, with the whole map's picture under the finer tiles where those leave gaps, then
 * overlays, grid and glow. The steps share the shader, blending, depth state and projection, so
 * each that changes them has to hand them back in the state the next one expects. The sphere mesh
 * is kept with the map's render state, while the meshes of grid and sky are shared by all maps.
 */
#include "render/globe.h"

#include <algorithm>
#include <cmath>

#include <allegro5/allegro.h>

#include "core/files/settings.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "render/big_texture.h"
#include "render/height_mesh.h"
#include "render/light_damage.h"
#include "render/map_camera.h"
#include "render/map_drawing.h"
#include "render/map_frame.h"
#include "render/map_overlays.h"
#include "render/map_render.h"
#include "render/primitive_mesh.h"
#include "render/scene.h"
#include "render/still_ground.h"
#include "render/terrain.h"
#include "render/territory_drawing.h"
#include "state/map/map_struct.h"
#include "state/player.h"

static Setting<float> AtmoGlowPower{"AtmoGlowPower", 1};  // 0: no glow

namespace {

constexpr int ColourMask = ALLEGRO_MASK_RGBA, FullMask = ALLEGRO_MASK_RGBA | ALLEGRO_MASK_DEPTH;

HeightMesh& GetSphere(MapStruct& map) {
    std::shared_ptr<HeightMesh>& sphere = GetRenderState(map).sphere;
    // Read at first use and then kept, since both the base picture and the ownership overlay need
    // it.
    if (!sphere) sphere = ReadHeightMesh("Maps/sphere.mesh");
    return *sphere;
}

bool SeesRim(const MapStruct& map) {
    // Seen straight on, the rim shows once the radius is below half the screen's diagonal: on 1600
    // by 1200 that is 1000. The tilted view instead asks whether a ray through a corner misses the
    // globe.
    if (!map.TerrainView) return map.GlobeRadius < std::hypot(ScreenWidth(), ScreenHeight()) / 2;
    Vec3 point;
    return !PickTerrainGlobe(map, 0, 0, point) || !PickTerrainGlobe(map, 0, ScreenHeight(), point);
}

// The whole map's picture, and its lights over it.
void DrawBase(MapStruct& map) {
    ALLEGRO_BITMAP* whole = GetLazyImageBitmap(map.TextureImage ? map.TextureImage : map.Texture->Image);
    // A bitmap in main memory can't serve as a texture for the shader.
    if (!whole || al_get_bitmap_flags(whole) & ALLEGRO_MEMORY_BITMAP) return;
    if (map.Texture->NormalImage)
        SetShaderTexture("normal_tex", GetLazyImageBitmap(map.Texture->NormalImage), NormalTextureUnit);
    DrawWholeGlobeMesh(GetSphere(map), whole);
    if (ALLEGRO_BITMAP* lights = GetLightBitmap(*map.Texture)) {
        UseShader(map, CreateShader("null", "ext_vertex"));
        SetShaderUniform("SphereRadius", map.GlobeRadius);
        // The lights use the same mesh at the same depth as the picture below; a strict comparison
        // would reject them.
        al_set_render_state(ALLEGRO_DEPTH_FUNCTION, ALLEGRO_RENDER_LESS_EQUAL);
        DrawWholeGlobeMesh(GetSphere(map), lights);
        // Puts the map's own shader values back for the tiles, which are drawn next.
        SetMapShaderUniforms(map);
    }
}

void DrawOverlays(MapStruct& map) {
    if (map.Generated && (map.NavalPlacement || map.OtherPlacement)) DrawGlobeOwnershipOverlay(map, true);
    if (!map.Generated) DrawPlayerBorders(map, false);
    HideFarSide(map);
    SetBlendMode(BlendMode::Normal);
    if (!map.Generated) DrawChosenOverlay(map, false);
    DrawOccupationAreas(map);
    // Has to go out before the depth state is reset, else batched parts from the far side would
    // show through.
    FlushSpriteBatch();
    UseShader(map, nullptr);
    ResetDepthState(map);
}

void DrawGrid(MapStruct& map) {
    constexpr int Steps = 72;
    // The unit grid stays unscaled as the source for the scaled copy. Rescaling happens when the
    // radius has changed, and from the source, so that errors don't add up.
    static auto* unit = new std::shared_ptr<PrimitiveMesh>(BuildGlobeGridMesh(Steps));
    static auto* grid = new PrimitiveMesh(**unit);
    Vec3 scale{-map.GlobeRadius, -map.GlobeRadius, map.GlobeRadius};
    if (grid->scale.z != scale.z) {
        ScalePrimitiveMesh(*grid, unit->get(), scale);
        UpdatePrimitiveMesh(*grid);
    }
    UseFlatProjection(map);
    SetBlendMode(BlendMode::Additive);
    DrawPrimitiveMesh(*grid);
}

// Along the rim that the view shows. The tilted one sees less than half of the globe, and that from aside.
void DrawGlow(const MapStruct& map) {
    float radius = map.GlobeRadius;
    // The centre lies one radius behind the screen plane, so the globe's front just touches it.
    const Vec3 globe{ScreenWidth() / 2, ScreenHeight() / 2, -radius};
    Mat4 place;
    if (map.TerrainView) {
        Mat4 camera, projection = GetSceneProjection(map), unused;
        BuildFlatCamera(map, camera, unused);
        const Mat4 back = InvertMat4(camera);
        // The last row of the inverted camera matrix is the eye's position.
        const Vec3 toEye = Vec3{back.m[3][0], back.m[3][1], back.m[3][2]} - globe;
        // From nearby the rim is a smaller circle, closer to the eye. With a radius of 600 and the
        // eye 1000 from the centre, the sine is 0.6: the circle's centre moves 360 towards the
        // eye, and its radius is 600 * 0.8 = 480.
        const float sine = radius / LengthVec3(toEye);
        StandInScene(map, globe + NormalizeVec3(toEye) * (radius * sine), place);
        radius *= std::sqrt(1 - sine * sine);
        for (auto& row : projection.m) row[2] = 0;  // at any depth
        UseProjection(projection);
    } else {
        al_translate_transform(&place, globe.x, globe.y);
    }
    // The halo reaches from just outside the rim to 315 / 300 = 1.05 times its radius, so from 480
    // to 504 in the example above.
    al_use_transform(&place);
    // The tilted view soon comes too close for the rim, and its haze isn't to go with a jolt.
    DrawGlobeHalo(radius * 1.0001f, radius * 315 / 300, map.TerrainView ? 0.85f : 0.4f,
                  ScaledColor(map.AtmoGlow, AtmoGlowPower), 0, 0.6f, -Pi * 0.75f);
    RestoreScreenProjection();
}

}  // namespace

void HideFarSide(const MapStruct& map) {
    // Fills the depth buffer with one value and lets through what lies at or above it, which
    // leaves the near side. The mask is set to depth before the clear, as it governs that too, and
    // then to colour, so overlays don't hide one another. Callers have to flush their batch and
    // reset the depth state afterwards.
    UseProjection(map.OverlayTransform);
    al_set_render_state(ALLEGRO_DEPTH_TEST, true);
    al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_DEPTH);
    al_clear_depth_buffer(map.TerrainView ? 0.35f : 0.5f);
    al_set_render_state(ALLEGRO_WRITE_MASK, ColourMask);
    al_set_render_state(ALLEGRO_DEPTH_FUNCTION, ALLEGRO_RENDER_GREATER_EQUAL);
}

void DrawStarfield(MapStruct& map) {
    // The sky comes nearer the more the globe is magnified.
    float size = float((DisplaySize.width + DisplaySize.height) / 2), nearest = size / 4 / std::max(1.0f, map.MapScale);
    // The field of view narrows slowly with the zoom: about 67 degrees at a MapScale of 1 and 59
    // at 10.
    float angle = Pi / 2 / (1.35f * std::pow(map.MapScale, 0.05f));
    float half = std::tan(angle / 2) * nearest, across = half * ScreenWidth() / ScreenHeight();
    Mat4 projection;
    al_perspective_transform(&projection, -across, -half, nearest, across, half, 4 * size);

    Mat4 turn = map.SunRotation;
    // Takes the screen's centre and the zoom out of the globe's rotation matrix, so that the stars
    // turn with it but don't grow.
    al_translate_transform_3d(&turn, -ScreenWidth() / 2, -ScreenHeight() / 2, 0);
    al_scale_transform_3d(&turn, -1 / map.MapScale, -1 / map.MapScale, 1 / map.MapScale);
    for (int i = 0; i < 3; i++) turn.m[3][i] *= 0.1f;  // the stars hardly move with the globe
    Mat4 place;
    al_scale_transform_3d(&place, size, size, -size);
    al_compose_transform(&place, &turn);

    static LazyImage* image = GetLazyImage("#wrap#1#Images/Starfield/plain_starfield_1.png");
    static auto* sky = new std::shared_ptr<PrimitiveMesh>;
    LoadedImage* stars = AcquireLazyImage(image);
    // The mesh is built once and keeps the picture's measures, so nothing is drawn before the real
    // picture has arrived.
    if (!stars || stars->standIn) return;
    // The square picture goes around twice.
    if (!*sky) *sky = BuildSkySphereMesh(8, 2 * float(stars->width), float(stars->height), PaletteWhite);
    UseProjection(projection);
    al_use_transform(&place);
    SetBlendMode(BlendMode::Additive);
    DrawPrimitiveMesh(**sky, stars->bitmap);
    RestoreScreenProjection();
}

void DrawGlobe(MapStruct& map) {
    const bool seesRim = SeesRim(map);
    if (seesRim) DrawStarfield(map);
    SetBlendMode(BlendMode::Normal);
    SetBatchBall({});
    DrawStillGround(map, [&] {
        UseFlatTransforms(map);
        SetMapShaderUniforms(map);
        // The base picture is needed where tiles don't cover the view: at the rim, or while some
        // are still to come.
        if (seesRim || !GetRenderState(map).ground.complete) {
            DrawBase(map);
            // The base is a mere backdrop; its depth must not hide the tiles that follow.
            if (map.TerrainView) ResetDepthBuffer();
        }
        DrawGroundTiles(map);
        UseShader(map, nullptr);
        ResetDepthState(map);
    });

    DrawOverlays(map);
    DrawGrid(map);
    ResetDepthState(map);
    RestoreScreenProjection();
    // A tilted view without the rim has no glow to show.
    if (AtmoGlowPower > 0 && map.UseAtmoGlow && (seesRim || !map.TerrainView)) DrawGlow(map);
    SetBlendMode(BlendMode::Normal);
}

void DrawGlobeOwnershipOverlay(MapStruct& map, bool localPlayer) {
    ALLEGRO_BITMAP* owners = GetLazyImageBitmap(GetPaintedOwnershipImage(map, localPlayer));
    // Leaves before any state is touched, so the caller's settings remain as they were.
    if (!owners) return;

    UseFlatTransforms(map);
    SetMapShaderUniforms(map);
    SetShaderUniform("use_specular", false);
    // Its colours are not multiplied by their opacity.
    al_set_blender(ALLEGRO_ADD, ALLEGRO_ALPHA, ALLEGRO_INVERSE_ALPHA);
    DrawWholeGlobeMesh(GetSphere(map), owners);
    // Restores blending, shader, depth and projection, because this runs both as a pass of its own
    // and in the middle of DrawOverlays.
    SetBlendMode(BlendMode::Normal);
    UseShader(map, nullptr);
    ResetDepthState(map);
    RestoreScreenProjection();
}
