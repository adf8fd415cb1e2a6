#include <algorithm>
#include <cmath>

#include <allegro5/allegro.h>

#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "graph/display.h"
#include "graph/shader.h"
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

void ClearDepth(float value) {
    al_set_render_state(ALLEGRO_DEPTH_TEST, false);
    al_set_render_state(ALLEGRO_WRITE_MASK, MapFullMask);
    al_clear_depth_buffer(value);
}

void SetVector(const char* name, const Vec3& vector) { SetShaderUniform(name, &vector.x, 3); }

}  // namespace

void MapStruct::CreateShaders() {
    DestroyRenderResources(*this);
    struct {
        const ShaderNames& names;
        Shader*& shader;
    } shaders[] = {{MapShaderNames, MapShader},
                   {TerrainShaderNames, TerrainShader},
                   {UnitShaderNames, UnitShader},
                   {SilhouetteShaderNames, SilhouetteShader}};
    for (auto& [names, shader] : shaders)
        if (!names.Vertex.empty() && !names.Pixel.empty())
            shader = CreateOwnShader(names.Pixel.c_str(), names.Vertex.c_str());
}

void MapStruct::UseShader(Shader* shader) {
    if (shader && shader == CurrentShader) return;
    ::UseShader(shader);
    CurrentShader = shader;
}

void MapStruct::UseFlatProjection() {
    al_use_projection_transform(&ViewProjection);
    ALLEGRO_TRANSFORM identity;
    al_identity_transform(&identity);
    al_use_transform(&identity);
    TransformMode = 3;
}

void MapStruct::UseFlatTransforms() {
    UseFlatProjection();
    if (TerrainView) ResetDepthBuffer();
}

void UseMapFlatTransforms() {
    if (CurrentMap) CurrentMap->UseFlatTransforms();
}

void MapStruct::EnableDepthTest(bool clearFirst) {
    if (clearFirst && !DepthCleared) {
        ClearDepth(0);
        DepthCleared = true;
    }
    SetDepthState(true, ALLEGRO_RENDER_GREATER, MapFullMask);
    DepthTesting = true;
}

void MapStruct::ResetDepthBuffer() {
    ClearDepth(1);
    SetDepthState(true, ALLEGRO_RENDER_LESS, MapFullMask);
}

void MapStruct::ResetDepthState() {
    SetDepthState(false, ALLEGRO_RENDER_GREATER_EQUAL, MapColourMask);
    DepthCleared = DepthTesting = false;
}

void MapStruct::SetMapShaderUniforms() {
    float width = std::max(1, DisplaySize.width), height = std::max(1, DisplaySize.height);

    Mat4 turn;
    float turned = GlobeView ? MapShiftX : MapShiftX - static_cast<int>(width) / 2;
    al_rotate_transform_3d(&turn, ViewCentreVector.x, ViewCentreVector.y, ViewCentreVector.z,
                           turned / FlatMapWidth * 2 * Pi);
    float scale = MapScale < 10 || MaxScale <= 10 ? 1 : 1 - (MapScale - 10) * 0.35f / (MaxScale - 10);
    ViewUpVector = turn.RotateVec3(ViewUpVector) * scale;
    ViewRightVector = turn.RotateVec3(ViewRightVector) * scale;
    for (Vec3* vector : {&ViewUpVector, &ViewRightVector}) *vector = {-vector->x, vector->y, -vector->z};
    TargetMapScale = std::min(TargetMapScale, MaxScale);

    UseShader(GetGroundShader(*this));
    if (TerrainView && !GlobeView) {
        UseFlatProjection();
        ResetDepthBuffer();
    }
    SetWaterUniforms(GlobeRadius, MapScale, TargetMapScale);

    SetVector("ScreenCenterVector", {ViewCentreVector.x, -ViewCentreVector.y, ViewCentreVector.z});
    SetVector("ScreenXVector", ViewUpVector);
    SetVector("ScreenYVector", ViewRightVector);
    SetVector("NoiseShift", {UITick % 36000 / 36000.0f + MapShiftY / FlatMapHeight, MapShiftX / FlatMapWidth, 0});
    float diameterX = 2 * GlobeRadius / width, diameterY = 2 * GlobeRadius / height;
    if (GlobeView) {
        SetShaderUniform("SphereRadius", GlobeRadius);
        SetShaderUniform("tint", SpecularColor);
        SetShaderUniform("size_x", diameterX);
        SetShaderUniform("size_y", diameterY);
    } else {
        float mapVector[4] = {MapShiftX, MapShiftY + FlatMapOffsetY, FlatMapWidth, FlatMapHeight};
        SetShaderUniform("map_vector", mapVector, 4);
        Color tint{SpecularColor.r * 0.7f, SpecularColor.g * 0.7f, SpecularColor.b * 0.7f, SpecularColor.a};
        SetShaderUniform("tint", tint);
        float row = (height * 0.5f - FlatMapOffsetY - MapShiftY) / FlatMapHeight;
        row = std::clamp(row, 1.0f / 2048, 0.99975586f);
        SetShaderUniform("size_x", (std::fabs(std::sin((0.5f - row) * Pi)) + 1) * diameterX);
        SetShaderUniform("size_y", diameterY);
        SetShaderUniform("SphereRadius", -1.0f);
    }
    const MapLights& lights = GetRenderState(*this).lights;
    SetShaderUniform("light_count", lights.used);
    SetShaderUniform("LightPosition", lights.positions[0], 3, MapLights::Count);
    SetShaderUniform("LightColor", lights.colours[0], 3, MapLights::Count);
    SetShaderUniform("LightSizeSq", lights.squaredSizes[0], 2, MapLights::Count);
    SetShaderUniform("use_specular", HasGloss(*this));
    SetShaderUniform("MapDiscolorBlend", GetDiscolorFactor());
    SetShaderUniform("MaxPollutionAlpha", SlowPulse(360) * 0.2f + 0.15f);
    BindMasksAndShadows();
}
