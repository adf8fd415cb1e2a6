#include "render/map_render.h"

#include <string>

#include "graph/shader.h"
#include "render/big_texture.h"
#include "render/globe.h"
#include "render/water.h"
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
    bool normals = map.Texture && map.Texture->NormalImage;
    std::string name = !normals ? "map" : terrainView ? "map_normal_lights" : "map_normal";
    if (GetWaterBlend(map.MapScale) > 0) name += "+WATER";
    if (map.Render && map.Render->lights.used > 0) name += "+EXPLOSIONS";
    return CreateShader(name.c_str(), "ext_vertex");
}
