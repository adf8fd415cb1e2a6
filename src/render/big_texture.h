#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "state/map/ground_lights.h"

struct LazyImage;
struct HeightMesh;
struct TilePictures;
class WholeMapLights;
class TileStore;

// The damage to a tile's lights: what is worked out already, and what has come since.
struct TileDamage {
    std::shared_ptr<const std::vector<uint8_t>> lightLeft;  // a byte a pixel; null while all is left
    std::vector<LightDamageArea> areas;
    int32_t version = 0;  // grows with every change
};

// Which file of a tile is wanted. The globe takes narrowed ones near the poles, where a tile of the flat map would
// shrink to a sliver.
enum class TileFile { Colour, Light, Normal, Relief };

// A piece of 512 x 256 pixels of a level.
struct BigTextureTile {
    static constexpr int Width = 512, Height = 256;

    // Of the flat map's picture [0], and of the narrowed one [1], which is the same where there is none.
    struct Variant {
        float west = 0, east = 0;  // in map coordinates
        bool light = false, normal = false;
        bool ownRelief = false;  // its relief stands in a file of its own
        int32_t reliefVertices = 0, reliefIndices = 0;
        TileDamage damage;

        // What the main thread has of it. A picture stays in use until its successor arrives.
        std::shared_ptr<TilePictures> pictures;
        std::shared_ptr<HeightMesh> relief;  // comes ahead of them
        bool unreadable = false;
        int64_t neededFrame = -1;
        int32_t priority = 0;  // in that frame
    };
    Variant variants[2];
    float north = 0, south = 0;
    bool exists = false;
    bool hasReduced = false;

    Variant& Get(bool globe) { return variants[globe && hasReduced]; }
    const Variant& Get(bool globe) const { return variants[globe && hasReduced]; }
};

struct BigTextureLevel {
    int width = 0;  // of the whole map, in pixels
    bool hasRelief = false;
    int number = 0;
    int across = 0, down = 0;             // tiles
    std::vector<int> rowSteps{};          // how much narrower each row's tiles are for the globe
    std::vector<BigTextureTile> tiles{};  // column by column

    BigTextureTile& At(int column, int row) { return tiles[size_t(column) * size_t(down) + size_t(row)]; }
    const BigTextureTile& At(int column, int row) const { return tiles[size_t(column) * size_t(down) + size_t(row)]; }
};

// The ground of a map: a folder with pictures of the whole map, each level twice as wide as the one before.
struct BigTexture {
    static constexpr int MaxLevels = 8;
    using Level = BigTextureLevel;
    std::vector<Level> Levels;     // the coarsest first
    bool LightBlendAlpha = false;  // damage dims the lights' opacity instead of their colour
    float LightBlendPower = 0.5f;

    LazyImage* Image = nullptr;        // the whole map
    LazyImage* LightImage = nullptr;   // its lights; null without
    LazyImage* NormalImage = nullptr;  // its slopes; null without

    std::string folder, extension;
    uint32_t number = 0;                     // tells sets apart, and one set before and after a reset of its lights
    std::shared_ptr<WholeMapLights> lights;  // what LightImage shows, with the damage
    int64_t copiedLightPixels = 0;           // to the card, since it was opened
    std::shared_ptr<TileStore> Store;        // what is on the card, and on its way there
};

// "Maps/Earth/3/1705.webp"; the reduced width is the level's for the plain tile.
std::string GetTileFileName(const std::string& folder, const std::string& extension, TileFile file, int level,
                            int column, int row, int reducedWidth);
// The level drawn at this width of the whole map: the first that is no coarser, else the last. -1 without levels.
int PickTileLevel(const BigTexture& set, float width);

// Replaces the tile set; null when the folder holds none. The set lives until the next call.
BigTexture* OpenBigTexture(const char* folder, bool showProgress);
BigTexture* GetOpenBigTexture();
// The width in pixels of the first level with relief, 2^26 without one.
int GetReliefStartWidth(const BigTexture& set);
// Whether the level drawn at this width has relief.
bool LevelHasRelief(const BigTexture& set, float width);

void ListenForGround();  // from now on it follows the map

// Dims the lights around a place for good.
void InvalidateBigTextureArea(BigTexture& set, const LightDamageArea& area);

void ResetLightDamage(BigTexture& set);
// Reads the whole map's lights from their file. Tiles that are on their way are no longer wanted.
void LoadLights(BigTexture& set);
