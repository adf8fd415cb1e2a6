#pragma once

struct MapStruct;
struct Shader;

// Frees the map's shaders, buffers and painted pictures; they are made again when the map is next drawn.
void DestroyRenderResources(MapStruct& map);

// Uniforms of the water for the current shader.
void SetWaterUniforms(float globeRadius, float zoom, float targetZoom);
// What stands in for a shader that the map doesn't name: of the terrain view, or of the far view.
Shader* GetDefaultMapShader(const MapStruct& map, bool terrainView);
// The shadow passes set their uniforms on the current shader.
void BindShadowMaps();

// The lights of explosions near the ground; unused ones are black.
struct MapLights {
    static constexpr int Count = 16;
    float positions[Count][3] = {};
    float colours[Count][3] = {};
    float squaredSizes[Count][2] = {};
};
MapLights GetMapLights();
