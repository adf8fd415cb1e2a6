#include "render/map_render.h"

#include <string>
#include <utility>

#include "core/files/settings.h"
#include "effects/view/blast_drawing.h"
#include "effects/view/trail_drawing.h"
#include "graph/shader.h"
#include "render/big_texture.h"
#include "render/globe.h"
#include "render/shadow_passes.h"
#include "render/water.h"
#include "world/map_struct.h"

MapRenderState& GetRenderState(MapStruct& map) {
    if (!map.Render) map.Render = std::make_shared<MapRenderState>();
    return *map.Render;
}

// The map's own shaders are read from their files again; another map or mod may bring others of the same names.
void DestroyRenderResources(MapStruct& map) {
    for (Shader** shader : {&map.TerrainShader, &map.MapShader, &map.UnitShader, &map.SilhouetteShader})
        DestroyShader(std::exchange(*shader, nullptr));
    map.CurrentShader = nullptr;
    if (!std::exchange(map.Render, nullptr)) return;
    ForgetMasksAndShadows();
    ForgetBlasts();
    ForgetTrails();
}

static Setting<bool> SpecularOnMap{"SpecularOnMap", true};

bool HasGloss(const MapStruct& map) { return map.GlobeView || SpecularOnMap; }

Shader* GetDefaultMapShader(const MapStruct& map, bool terrainView) {
    bool normals = map.Texture && map.Texture->NormalImage;
    std::string name = !normals ? "map" : terrainView ? "map_normal_lights" : "map_normal";
    if (map.GetDiscolorFactor() <= 0) name += "+CLOSE";
    if (GetWaterBlend(map.MapScale) > 0) name += "+WATER";
    if (map.Render && map.Render->lights.used > 0) name += "+EXPLOSIONS";
    if (AreShadowsDrawn()) name += "+SHADOWS";
    if (AreMasksDrawn()) name += "+MASKS";
    return CreateShader(name.c_str(), "ext_vertex");
}
