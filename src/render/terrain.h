#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

struct ALLEGRO_BITMAP;
struct HeightMesh;
struct MapStruct;

// The tiles that one frame draws, in their order.
struct GroundTiles {
    struct Draw {
        HeightMesh* mesh;
        std::array<float, 4> place;  // "vertex_shift"
        std::array<float, 4> piece;  // "texture_shift"
        ALLEGRO_BITMAP* colour;
        ALLEGRO_BITMAP* normal;
        bool lights = false;   // lies over the one before
        float overlap = 0;     // how much of its height it reaches under the next row
        int64_t pictures = 0;  // the number of a tile's own ones
    };
    std::vector<Draw> draws;
    size_t firstOfLevel = 0;  // those before it are of the coarser one
    bool complete = false;    // on the globe: the whole map's picture need not lie below
};

// Choose the tiles of the level that suits the view, and ask for those that it lacks and may need next. Where one is
// missing, a coarser one or the picture of the whole map stands in. Once a frame, before the functions below.
void UpdateFlatTerrain(MapStruct& map);
void UpdateGlobeTerrain(MapStruct& map);

void DrawGroundTiles(MapStruct& map);  // with the current shader
// The ground of the flat map, with the bands above and below it.
void DrawFlatGround(MapStruct& map);
// Into the picture of shadows: the slopes that turn from the light.
void DrawShadedSlopes(MapStruct& map);
// Pixels above the sea; 0 where no relief is drawn.
float GetReliefHeight(const MapStruct& map, float mapX, float mapY);
