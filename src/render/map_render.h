#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "render/kept_layer.h"
#include "render/terrain.h"

struct LazyImage;
struct MapStruct;
struct Shader;

// The lights of explosions near the ground: their place on the screen, from -1 to 1, and their height.
struct MapLights {
    static constexpr int Count = 16;
    int used = 0;  // the first ones
    float positions[Count][3] = {};
    float colours[Count][3] = {};
    float squaredSizes[Count][2] = {};
};

// What drawing remembers about a map from frame to frame.
struct MapRenderState {
    int64_t drawnTick = 0;  // of the displayed world, in the last frame
    Shader* currentShader = nullptr;
    bool depthCleared = false;
    int displayWidth = 0;  // for which the sizes of units were worked out
    bool extenderPainted = false;
    bool closeShadersPrepared = false, blastsPrepared = false;
    int paintedPlayer = -1;  // in the picture of one player's land
    MapLights lights;        // of this frame
    GroundTiles ground;      // the same
    KeptLayer stillGround;
    KeptLayer territories;               // with their names
    KeptLayer territoryNumbers;          // red: whose land a pixel shows, from 1, where others may hold some
    std::shared_ptr<HeightMesh> sphere;  // the ball in map coordinates
    // The map's own, by the names of both files and the options of the first.
    std::map<std::pair<std::string, std::string>, Shader*> ownGroundShaders;
};
MapRenderState& GetRenderState(MapStruct& map);

// Frees the map's shaders, buffers and painted pictures; they are made again when the map is next drawn.
void DestroyRenderResources(MapStruct& map);

// The moon shines on the globe, and on the flat map unless the player has switched that off.
bool HasGloss(const MapStruct& map);

// Uniforms of the water for the current shader.
void SetWaterUniforms(float zoom, float targetZoom);
// The map's own or the usual one, with what this frame shows compiled in.
Shader* GetGroundShader(MapStruct& map);
Shader* GetGroundShader(MapStruct& map, bool terrainView, const std::string& options);
