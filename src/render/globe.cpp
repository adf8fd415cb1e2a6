#include "render/globe.h"

#include <cmath>

#include <allegro5/allegro.h>

#include "core/settings.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "players/player.h"
#include "render/big_texture.h"
#include "render/height_mesh.h"
#include "render/map_frame.h"
#include "render/map_overlays.h"
#include "render/map_render.h"
#include "render/primitive_mesh.h"
#include "render/terrain.h"
#include "render/territory_drawing.h"
#include "world/map_struct.h"

static Setting<float> AtmoGlowPower{"AtmoGlowPower", 1};  // 0: no glow

namespace {

constexpr int ColourMask = ALLEGRO_MASK_RGBA, FullMask = ALLEGRO_MASK_RGBA | ALLEGRO_MASK_DEPTH;

float ScreenWidth() { return float(DisplaySize.width); }
float ScreenHeight() { return float(DisplaySize.height); }

// The ball in map coordinates.
HeightMesh& GetSphere() {
    static auto* sphere = new std::shared_ptr<HeightMesh>(ReadHeightMesh("Maps/sphere.mesh"));
    return **sphere;
}

void UseProjection(const Mat4& projection) {
    Mat4 none;
    al_use_projection_transform(&projection);
    al_use_transform(&none);
}

// What lies beyond the globe's rim fails the test from now on.
void HideFarSide(const MapStruct& map) {
    FlushSpriteBatch();
    al_set_render_state(ALLEGRO_DEPTH_TEST, true);
    al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_DEPTH);
    al_clear_depth_buffer(map.TerrainView ? 0.35f : 0.5f);
    al_set_render_state(ALLEGRO_WRITE_MASK, ColourMask);
    al_set_render_state(ALLEGRO_DEPTH_FUNCTION, ALLEGRO_RENDER_GREATER_EQUAL);
}

// The whole map's picture, and its lights over it.
void DrawBase(MapStruct& map) {
    ALLEGRO_BITMAP* whole = GetLazyImageBitmap(map.TextureImage ? map.TextureImage : map.Texture->Image);
    if (!whole || al_get_bitmap_flags(whole) & ALLEGRO_MEMORY_BITMAP) return;
    if (map.Texture->NormalImage)
        SetShaderTexture("normal_tex", GetLazyImageBitmap(map.Texture->NormalImage), NormalTextureUnit);
    DrawWholeGlobeMesh(GetSphere(), whole);
    if (ALLEGRO_BITMAP* lights = GetLightBitmap(*map.Texture)) {
        map.UseShader(CreateShader("null", "ext_vertex"));
        SetShaderUniform("SphereRadius", map.GlobeRadius);
        DrawWholeGlobeMesh(GetSphere(), lights);
        map.SetMapShaderUniforms();
    }
}

void DrawOverlays(MapStruct& map) {
    if (map.Generated && (map.NavalPlacement || map.OtherPlacement)) DrawGlobeOwnershipOverlay(map, true);
    UseProjection(map.OverlayTransform);
    HideFarSide(map);
    SetBlendMode(BlendMode::Normal);
    if (!map.Generated) {
        DrawPlayerBorders(map, false);
        DrawChosenOverlay(map, false);
    }
    DrawOccupationAreas(map);
    FlushSpriteBatch();
    map.UseShader(nullptr);
    map.ResetDepthState();
}

void DrawGrid(MapStruct& map) {
    constexpr int Steps = 72;
    static auto* unit = new std::shared_ptr<PrimitiveMesh>(BuildGlobeGridMesh(Steps));
    static auto* grid = new PrimitiveMesh(**unit);
    Vec3 scale{-map.GlobeRadius, -map.GlobeRadius, map.GlobeRadius};
    if (grid->scale.z != scale.z) {
        ScalePrimitiveMesh(*grid, unit->get(), scale);
        UpdatePrimitiveMesh(*grid);
    }
    map.UseFlatTransforms();
    SetBlendMode(BlendMode::Additive);
    DrawPrimitiveMesh(*grid);
}

}  // namespace

void DrawStarfield(MapStruct& map) {
    float size = float((DisplaySize.width + DisplaySize.height) / 2), nearest = size / 4;
    float angle = Pi / 2 / (1.35f * std::pow(map.MapScale, 0.05f));
    float half = std::tan(angle / 2) * nearest, across = half * ScreenWidth() / ScreenHeight();
    Mat4 projection;
    al_perspective_transform(&projection, -across, -half, nearest, across, half, 4 * size);

    Mat4 turn = map.SunRotation;
    al_translate_transform_3d(&turn, -ScreenWidth() / 2, -ScreenHeight() / 2, 0);
    al_scale_transform_3d(&turn, -1 / map.MapScale, -1 / map.MapScale, 1 / map.MapScale);
    for (int i = 0; i < 3; i++) turn.m[3][i] *= 0.1f;  // the stars hardly move with the globe
    Mat4 place;
    al_scale_transform_3d(&place, size, size, -size);
    al_compose_transform(&place, &turn);

    static LazyImage* image = GetLazyImage("#wrap#1#Images/Starfield/plain_starfield_1.png");
    static auto* sky = new std::shared_ptr<PrimitiveMesh>;
    LoadedImage* stars = AcquireLazyImage(image);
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
    bool seesRim = map.TerrainView || map.GlobeRadius < std::hypot(ScreenWidth(), ScreenHeight()) / 2;
    if (seesRim) DrawStarfield(map);
    SetBlendMode(BlendMode::Normal);
    map.UseFlatTransforms();
    map.SetMapShaderUniforms();
    GlobeTiles tiles = NeedGlobeTiles(map);
    if (seesRim || !tiles.complete) DrawBase(map);
    if (map.TerrainView) map.ResetDepthBuffer();
    DrawGlobeTiles(map, tiles);
    map.UseShader(nullptr);
    map.ResetDepthState();

    DrawOverlays(map);
    DrawGrid(map);
    map.ResetDepthState();
    RestoreScreenProjection();
    if (AtmoGlowPower > 0 && map.UseAtmoGlow)
        DrawGlobeHalo(ScreenWidth() / 2, ScreenHeight() / 2, 0, map.GlobeRadius * 1.0001f, map.GlobeRadius * 315 / 300,
                      ScaledColor(map.AtmoGlow, AtmoGlowPower), 0, 0.6f, -Pi * 0.75f);
    SetBlendMode(BlendMode::Normal);
}

void DrawGlobeOwnershipOverlay(MapStruct& map, bool localPlayer) {
    LazyImage* image = localPlayer ? map.OnePlayerOwnershipImage : map.OwnershipImage;
    LoadedImage* loaded = AcquireLazyImage(image);
    if (!loaded) return;
    if (loaded->locked) map.PaintOwnershipImage(localPlayer ? LocalPlayer : -1);
    map.UseFlatTransforms();
    map.SetMapShaderUniforms();
    SetShaderUniform("use_specular", false);
    SetBlendMode(BlendMode::Normal);
    DrawWholeGlobeMesh(GetSphere(), loaded->bitmap);
    map.UseShader(nullptr);
    map.ResetDepthState();
    RestoreScreenProjection();
}
