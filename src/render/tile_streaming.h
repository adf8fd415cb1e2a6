#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "graph/pixels.h"
#include "render/big_texture.h"
#include "render/height_mesh.h"

struct ALLEGRO_BITMAP;

// Pictures of tiles are read and decoded in the background. The main thread says each frame what it needs, gets plain
// memory back and puts it on the card itself; nothing else is shared.

// What all requests for one tile set have in common; renewed when it changes.
struct TileSource {
    std::string folder, extension;
    uint32_t set = 0;  // BigTexture::number
    bool dimsOpacity = false;
    float damagePower = 0.5f;
    std::vector<LightDamageArea> damage;
    int contrast = 0;
};

struct TileRequest {
    std::shared_ptr<const TileSource> source;
    int level = 0, column = 0, row = 0;
    int reducedWidth = 0;  // of the level, for the globe; the level's own width else
    bool reduced = false;
    bool light = false, normal = false;
    int damage = 0;    // how many areas of damaged lights reach it
    int priority = 0;  // the lowest first
    float west = 0, east = 0, north = 0, south = 0;
    std::string reliefFile;  // empty without
    HeightMeshCounts relief;

    bool IsSameAs(const TileRequest& other) const {
        return source->set == other.source->set && level == other.level && column == other.column && row == other.row &&
               reduced == other.reduced && damage == other.damage;
    }
};

struct LoadedTile {
    TileRequest request;
    bool readable = false;  // the coarser tile stands in for one that isn't
    // The lowest row first.
    static constexpr int NormalWidth = BigTextureTile::Width / 2, NormalHeight = BigTextureTile::Height / 2;
    Pixels colour;  // with the lights
    Pixels normal;  // half as wide and high; may be empty
    std::shared_ptr<HeightMesh> relief;
};
// On the calling thread.
LoadedTile LoadTile(const TileRequest& request);

// The thread "BigTextureHandler", from start-up to shut-down.
void StartBigTextureStreaming();
void StopBigTextureStreaming();

// Takes the place of all requests that nobody has begun.
void RequestTiles(std::vector<TileRequest> requests);
// What has arrived since the last call, also what is no longer wanted.
std::vector<LoadedTile> TakeLoadedTiles();
// Drops all requests and waits until none is being read any more; false when that would wait for the calling thread.
bool AbortBigTextureCycle();
int CountWaitingTiles();
