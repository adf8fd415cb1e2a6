#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <tuple>
#include <vector>

#include "graph/pixels.h"
#include "render/big_texture.h"
#include "render/height_mesh.h"
#include "render/light_damage.h"

struct ALLEGRO_BITMAP;

// Pictures of tiles are read and decoded in the background. The main thread says each frame what it needs, gets plain
// memory back and puts it on the card itself; nothing else is shared.

// What all requests for one tile set have in common; renewed when it changes.
struct TileSource {
    std::string folder, extension;
    uint32_t set = 0;  // BigTexture::number
    LightDimming dimming;
    int contrast = 0;
};

struct TileRequest {
    std::shared_ptr<const TileSource> source;
    int level = 0, column = 0, row = 0;
    int reducedWidth = 0;  // of the level, for the globe; the level's own width else
    bool reduced = false;
    bool light = false, normal = false;
    TileDamage damage;
    int priority = 0;  // the lowest first
    MapPart part;
    std::string reliefFile;  // with one, the relief is wanted and not the pictures
    HeightMeshCounts relief;

    // The same for requests that bring the same.
    auto Key() const {
        return std::tuple(source->set, level, column, row, reduced, reliefFile.empty() ? damage.version : -1);
    }
};

struct LoadedTile {
    TileRequest request;
    bool readable = false;  // the coarser tile stands in for one that isn't
    // The lowest row first.
    Pixels colour;                                          // with the lights
    Pixels normal;                                          // may be empty
    std::shared_ptr<const std::vector<uint8_t>> lightLeft;  // after the request's areas
    std::shared_ptr<HeightMesh> relief;
};

// On the calling thread.
LoadedTile LoadTile(const TileRequest& request);

// The thread "BigTextureHandler", from start-up to shut-down.
void StartBigTextureStreaming();
void StopBigTextureStreaming();

// Takes the place of all requests that nobody has begun.
void RequestTiles(std::vector<TileRequest> requests);
void RequestDimming(std::shared_ptr<WholeMapLights> lights);  // before any further tile
// What has arrived since the last call, also what is no longer wanted.
std::vector<LoadedTile> TakeLoadedTiles();
// Drops all requests and waits until none is being read any more; false when that would wait for the calling thread.
bool AbortBigTextureCycle();
int CountWaitingTiles(bool withArrived = true);
