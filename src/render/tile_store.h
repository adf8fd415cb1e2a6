#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "render/tile_streaming.h"

// Tiles of other levels than the one that is drawn come later, by so much.
constexpr int LaterTiles = 10000;

// A tile on the card.
struct TilePictures {
    ALLEGRO_BITMAP* colour = nullptr;
    ALLEGRO_BITMAP* normal = nullptr;  // null without
    int damage = 0;                    // the version of it that it shows
    int contrast = 0;
    const int64_t number = ++Made;  // no two have the same

    TilePictures() = default;
    TilePictures(const TilePictures&) = delete;
    ~TilePictures();

  private:
    inline static int64_t Made = 0;
};

// The tiles of a set that are on the card, and what is to come. Main thread only.
class TileStore {
  public:
    explicit TileStore(BigTexture& set) : set(set) {}

    // A frame names what it needs, the lowest priority first; then the rest follows by itself.
    void BeginFrame();
    // Null while the tile isn't there; it then comes as soon as possible.
    TilePictures* Need(int level, int column, int row, bool globe, int priority);
    // Asks for what is missing, puts on the card what has arrived, and frees what the card has no room for.
    void EndFrame();

    // So many are made, unless there are plenty; calm frames make one.
    static void MakeSpareBitmaps(int count);
    // The card has lost everything.
    void Drop();

  private:
    TileRequest MakeRequest(int level, int column, int row, bool globe, int priority);
    BigTextureTile::Variant& VariantOf(const TileRequest& request);
    void TakeArrivals();
    void PutOnCard(LoadedTile& tile);
    void DropLongestUnseen();
    void KeepBudget();

    BigTexture& set;
    int64_t frame = 0;
    int calmFrames = 0;  // since the last tile arrived
    std::vector<TileRequest> missing;
    std::vector<LoadedTile> arrived;  // waits for its turn to reach the card
    std::vector<BigTextureTile::Variant*> resident;
    std::shared_ptr<const TileSource> source;
};
