/*
 * Keeps the drawing state of a map and chooses the ground shader for a frame. The state is created
 * when first asked for. The shorter GetGroundShader turns what the frame shows into option
 * suffixes and hands them to the longer one, which prefers the map's own shader.
 */
#include "render/map_render.h"

#include <string>
#include <utility>

#include "core/files/settings.h"
#include "effects/view/blast_drawing.h"
#include "effects/view/trail_drawing.h"
#include "graph/shader.h"
#include "render/big_texture.h"
#include "render/globe.h"
#include "render/map_camera.h"
#include "render/shadow_passes.h"
#include "render/water.h"
#include "state/map/map_struct.h"

MapRenderState& GetRenderState(MapStruct& map) {
    if (!map.Render) map.Render = std::make_shared<MapRenderState>();
    return *map.Render;
}

// The map's own shaders are read from their files again; another map or mod may bring others of the same names.
void DestroyRenderResources(MapStruct& map) {
    for (Shader** shader : {&map.TerrainShader, &map.MapShader, &map.UnitShader, &map.SilhouetteShader})
        DestroyShader(std::exchange(*shader, nullptr));
    if (!map.Render) return;
    for (auto& [names, shader] : map.Render->ownGroundShaders) DestroyShader(shader);
    map.Render = nullptr;
    ForgetMasksAndShadows();
    ForgetBlasts();
    ForgetTrails();
}

static Setting<bool> SpecularOnMap{"SpecularOnMap", true};

bool HasGloss(const MapStruct& map) { return map.GlobeView || SpecularOnMap; }

Shader* GetGroundShader(MapStruct& map, bool terrainView, const std::string& options) {
    if (const Shader* named = terrainView ? map.TerrainShader : map.MapShader) {
        const std::string pixel = named->pixelName + options;
        // A new pair of names gets a null entry, and the reference stores the created shader in it
        // for later calls. A null result would be tried again.
        Shader*& own = GetRenderState(map).ownGroundShaders[{pixel, named->vertexName}];
        if (!own) own = CreateOwnShader(pixel.c_str(), named->vertexName.c_str());
        return own;
    }
    const bool normals = map.Texture && map.Texture->NormalImage;
    // Without a normal image both views share one shader. With one, the terrain view and +WATER
    // give map_normal_lights+WATER.
    const std::string name = !normals ? "map" : terrainView ? "map_normal_lights" : "map_normal";
    return CreateShader((name + options).c_str(), "ext_vertex");
}

Shader* GetGroundShader(MapStruct& map) {
    std::string options;
    // The suffixes go on in a fixed order, so equal conditions give equal names and find the same
    // shader.
    if (GetDiscolorFactor(map) <= 0) options += "+CLOSE";
    if (GetWaterBlend(map.MapScale) > 0) options += "+WATER";
    if (map.Render && map.Render->lights.used > 0) options += "+EXPLOSIONS";
    if (AreShadowsDrawn()) options += "+SHADOWS";
    if (AreMasksDrawn()) options += "+MASKS";
    return GetGroundShader(map, map.TerrainView, options);
}
