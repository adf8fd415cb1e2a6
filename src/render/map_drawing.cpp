/*
 * Brings the card into the state for drawing the map: shaders, projection, depth test and the
 * ground shader's uniforms. The render state of the map remembers the shader in use, so shaders
 * must be switched through the UseShader that takes the map. SetMapShaderUniforms builds on the
 * sizes and vectors that UpdateView stored, so it belongs after that call.
 */
#include "render/map_drawing.h"

#include <algorithm>
#include <cmath>

#include <allegro5/allegro.h>

#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "graph/display.h"
#include "graph/shader.h"
#include "render/map_camera.h"
#include "render/map_render.h"
#include "render/pulse.h"
#include "render/shadow_passes.h"
#include "state/map/map_struct.h"

namespace {

constexpr int MapColourMask = ALLEGRO_MASK_RGBA, MapFullMask = ALLEGRO_MASK_RGBA | ALLEGRO_MASK_DEPTH;

void SetDepthState(bool test, int function, int writeMask) {
    al_set_render_state(ALLEGRO_DEPTH_TEST, test);
    al_set_render_state(ALLEGRO_DEPTH_FUNCTION, function);
    al_set_render_state(ALLEGRO_WRITE_MASK, writeMask);
}

// With OpenGL a clear obeys the write mask, so depth writing must be on before it. The depth test
// is left off; the callers follow with SetDepthState.
void ClearDepth(float value) {
    al_set_render_state(ALLEGRO_DEPTH_TEST, false);
    al_set_render_state(ALLEGRO_WRITE_MASK, MapFullMask);
    al_clear_depth_buffer(value);
}

void SetVector(const char* name, const Vec3& vector) { SetShaderUniform(name, &vector.x, 3); }

}  // namespace

// The old resources go first, so this may be called again. Each entry refers to a pointer in the
// map, which is filled in place; one that lacks either name stays as DestroyRenderResources left
// it.
void CreateShaders(MapStruct& map) {
    DestroyRenderResources(map);
    struct {
        const MapFileNames::ShaderNames& names;
        Shader*& shader;
    } shaders[] = {{map.MapShaderNames, map.MapShader},
                   {map.TerrainShaderNames, map.TerrainShader},
                   {map.UnitShaderNames, map.UnitShader},
                   {map.SilhouetteShaderNames, map.SilhouetteShader}};
    for (auto& [names, shader] : shaders)
        if (!names.Vertex.empty() && !names.Pixel.empty())
            shader = CreateOwnShader(names.Pixel.c_str(), names.Vertex.c_str());
}

void UseShader(MapStruct& map, Shader* shader) {
    Shader*& current = GetRenderState(map).currentShader;
    // A null shader is passed on each time, even when none is noted as current.
    if (shader && shader == current) return;
    UseShader(shader);
    current = shader;
}

void UseFlatProjection(const MapStruct& map) {
    al_use_projection_transform(&map.ViewProjection);
    // ViewProjection already contains the camera, so any other transform would come on top of it.
    ALLEGRO_TRANSFORM identity;
    al_identity_transform(&identity);
    al_use_transform(&identity);
}

void UseFlatTransforms(const MapStruct& map) {
    UseFlatProjection(map);
    if (map.TerrainView) ResetDepthBuffer();
}

void EnableDepthTest(MapStruct& map, bool clearFirst) {
    // Here greater depths win over a buffer cleared to 0, the reverse of ResetDepthBuffer. The
    // clear happens once until ResetDepthState takes the mark back, so later callers keep the
    // depths already drawn.
    if (bool& cleared = GetRenderState(map).depthCleared; clearFirst && !cleared) {
        ClearDepth(0);
        cleared = true;
    }
    SetDepthState(true, ALLEGRO_RENDER_GREATER, MapFullMask);
}

void ResetDepthBuffer() {
    ClearDepth(1);
    SetDepthState(true, ALLEGRO_RENDER_LESS, MapFullMask);
}

void ResetDepthState(MapStruct& map) {
    SetDepthState(false, ALLEGRO_RENDER_GREATER_EQUAL, MapColourMask);
    GetRenderState(map).depthCleared = false;
}

// Turns and scales ViewUpVector and ViewRightVector in the map itself, so a second call without
// UpdateView in between would turn them twice.
void SetMapShaderUniforms(MapStruct& map) {
    float width = std::max(1, DisplaySize.width), height = std::max(1, DisplaySize.height);

    Mat4 turn;
    float turned = map.GlobeView ? map.MapShiftX : map.MapShiftX - static_cast<int>(width) / 2;
    al_rotate_transform_3d(&turn, map.ViewCentreVector.x, map.ViewCentreVector.y, map.ViewCentreVector.z,
                           turned / map.FlatMapWidth * 2 * Pi);
    // Shrinks linearly from 1 at scale 10 to 0.65 at MaxScale: with a MaxScale of 30, scale 20
    // gives 0.825.
    float scale = map.MapScale < 10 || map.MaxScale <= 10 ? 1 : 1 - (map.MapScale - 10) * 0.35f / (map.MaxScale - 10);
    map.ViewUpVector = turn.RotateVec3(map.ViewUpVector) * scale;
    map.ViewRightVector = turn.RotateVec3(map.ViewRightVector) * scale;
    for (Vec3* vector : {&map.ViewUpVector, &map.ViewRightVector}) *vector = {-vector->x, vector->y, -vector->z};
    map.TargetMapScale = std::min(map.TargetMapScale, map.MaxScale);

    // Uniforms go to the shader in use, so this comes before all of them.
    UseShader(map, GetGroundShader(map));
    if (map.TerrainView && !map.GlobeView) {
        UseFlatProjection(map);
        ResetDepthBuffer();
    }
    SetWaterUniforms(map.MapScale, map.TargetMapScale);

    SetVector("ScreenCenterVector", {map.ViewCentreVector.x, -map.ViewCentreVector.y, map.ViewCentreVector.z});
    SetVector("ScreenXVector", map.ViewUpVector);
    SetVector("ScreenYVector", map.ViewRightVector);
    SetVector("NoiseShift",
              {UITick % 36000 / 36000.0f + map.MapShiftY / map.FlatMapHeight, map.MapShiftX / map.FlatMapWidth, 0});
    float diameterX = 2 * map.GlobeRadius / width, diameterY = 2 * map.GlobeRadius / height;
    if (map.GlobeView) {
        SetShaderUniform("SphereRadius", map.GlobeRadius);
        SetShaderUniform("tint", map.SpecularColor);
        SetShaderUniform("size_x", diameterX);
        SetShaderUniform("size_y", diameterY);
    } else {
        float mapVector[4] = {map.MapShiftX, map.MapShiftY + map.FlatMapOffsetY, map.FlatMapWidth, map.FlatMapHeight};
        SetShaderUniform("map_vector", mapVector, 4);
        Color tint{map.SpecularColor.r * 0.7f, map.SpecularColor.g * 0.7f, map.SpecularColor.b * 0.7f,
                   map.SpecularColor.a};
        SetShaderUniform("tint", tint);
        float row = (height * 0.5f - map.FlatMapOffsetY - map.MapShiftY) / map.FlatMapHeight;
        row = std::clamp(row, 1.0f / 2048, 0.99975586f);
        // The sine is 0 at the equator and nearly 1 at the poles, so the width grows from one
        // diameter to almost two: row 0.25 gives a factor of 1.71.
        SetShaderUniform("size_x", (std::fabs(std::sin((0.5f - row) * Pi)) + 1) * diameterX);
        SetShaderUniform("size_y", diameterY);
        SetShaderUniform("SphereRadius", -1.0f);
    }
    const MapLights& lights = GetRenderState(map).lights;
    // The arrays below go over at full length; this count tells how many entries are in use.
    SetShaderUniform("light_count", lights.used);
    SetShaderUniform("LightPosition", lights.positions[0], 3, MapLights::Count);
    SetShaderUniform("LightColor", lights.colours[0], 3, MapLights::Count);
    SetShaderUniform("LightSizeSq", lights.squaredSizes[0], 2, MapLights::Count);
    SetShaderUniform("use_specular", HasGloss(map));
    SetShaderUniform("MapDiscolorBlend", GetDiscolorFactor(map));
    SetShaderUniform("MaxPollutionAlpha", SlowPulse(360) * 0.2f + 0.15f);
    BindMasksAndShadows();
}
