#include "render/map_render.h"

#include "graph/shader.h"
#include "render/big_texture.h"
#include "render/globe.h"
#include "world/map_struct.h"

MapRenderState& GetRenderState(MapStruct& map) {
    if (!map.Render) map.Render = std::make_shared<MapRenderState>();
    return *map.Render;
}

// Shaders live as long as the program; the map only stops using them.
void DestroyRenderResources(MapStruct& map) {
    map.TerrainShader = map.MapShader = map.UnitShader = map.SilhouetteShader = map.CurrentShader = nullptr;
    map.Render.reset();
}

Shader* GetDefaultMapShader(const MapStruct& map, bool terrainView) {
    if (terrainView) return CreateShader("map_normal_lights", "ext_vertex");
    return CreateShader(map.Texture && map.Texture->NormalImage ? "map_normal" : "map", "ext_vertex");
}
