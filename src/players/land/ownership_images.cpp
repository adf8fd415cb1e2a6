/*
 * Paints the overlay of owners into an image for all players or one for a single player, and finds
 * the player whose colour a pixel has. For each pixel the displayed raster is sampled and
 * ShownOwner decides whom the cell stands for; where that is nobody to be shown, GetNeighbourOwner
 * supplies a fainter edge. A grid of owners can be painted instead, without such edges. Both ways
 * go through PaintImage, which calls the painter from parallel work, so a painter may only read
 * what it shares with the others.
 */
#include <algorithm>
#include <cstring>

#include <allegro5/allegro.h>

#include "core/threads/parallel.h"
#include "graph/lazy_image.h"
#include "players/land/player_colours.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "world/color_match.h"

// The players' colours are converted once, as they are now; a colour changed later needs a new
// matcher.
PlayerColourMatcher::PlayerColourMatcher() {
    for (int i = 0; i < PlayerCount; i++) players[i] = XyzToLab(SrgbToXyz(PlayerTable[i].Color));
}

int PlayerColourMatcher::Match(const uint8_t* pixel) {
    uint32_t colour = pixel[0] | pixel[1] << 8 | pixel[2] << 16;
    // The colour is entered with NoOwner before the search, so a colour that matches nobody is
    // remembered too and isn't compared again. As this changes the table, a matcher can't be
    // shared by threads without a lock.
    auto [entry, isNew] = known.try_emplace(colour, NoOwner);
    if (!isNew) return entry->second;
    LabColor lab = XyzToLab(SrgbToXyz(Rgb(pixel[0], pixel[1], pixel[2])));
    for (int i = 0; i < PlayerCount; i++)
        if (LabDistance(lab, players[i]) < 10) return entry->second = i;
    return NoOwner;
}

namespace {

// Pixels are red, green, blue, opacity; the colour at `quarters` quarters of its strength.
uint32_t PaintOwner(const MapStruct& map, int owner, int quarters) {
    const Color& colour = PlayerTable[owner].CurrentColor;
    // Colour and opacity are weakened together. At 2 quarters a channel of 0.5 gives 63 and an
    // overlay alpha of 128 gives 64. Red lies in the lowest byte, as the format in which
    // PaintImage locks the image has it.
    auto channel = [&](float c) { return static_cast<uint32_t>(std::clamp(c * 255 * quarters * 0.25f, 0.0f, 255.0f)); };
    uint32_t alpha = std::clamp(map.OwnershipOverlayAlpha, 0, 255) * quarters / 4;
    return channel(colour.r) | channel(colour.g) << 8 | channel(colour.b) << 16 | alpha << 24;
}

// Locks an image and lets paint(column, row, width, height) give each pixel.
template <class Paint>
void PaintImage(LazyImage* image, Paint&& paint) {
    LoadedImage* loaded = image ? AcquireLazyImage(image) : nullptr;
    if (!loaded) return;
    // Locked for writing only, the old pixels can't be relied on, so the painter has to give a
    // value for every pixel, 0 where nothing is to be seen.
    ALLEGRO_LOCKED_REGION* region = LockLoadedImage(loaded, ALLEGRO_PIXEL_FORMAT_ABGR_8888_LE, ALLEGRO_LOCK_WRITEONLY);
    if (!region) return;
    int width = loaded->width, height = loaded->height;
    ParallelFor(0, height, 16, [&](size_t first, size_t end) {
        std::vector<uint32_t> pixels(width);
        for (size_t row = first; row < end; row++) {
            for (int column = 0; column < width; column++)
                pixels[column] = paint(column, static_cast<int>(row), width, height);
            // Rows are placed by the pitch, which in Allegro may be negative or wider than the
            // pixels, hence the signed 64-bit product.
            std::memcpy(static_cast<char*>(region->data) + static_cast<int64_t>(row) * region->pitch, pixels.data(),
                        pixels.size() * 4);
        }
    });
    UnlockLoadedImage(loaded);
}

// For map makers, who look at a movement layer instead of the owners.
int OwnerForTerrainClass(int terrainClass) {
    // Expects a class from 0 to 3. Class 2, for example, is shown in the colour of player 0.
    constexpr int owners[] = {4, 3, 0, 1};
    return owners[terrainClass];
}

const PublishedRaster& DisplayedRaster(const MapStruct& map) {
    return map.OwnershipDisplayLayer == 3 ? map.OwnershipRaster : map.GetLayerRaster(map.OwnershipDisplayLayer);
}

// Only the layer of owners leaves out players who aren't active; the movement layers borrow player
// numbers just for their colours.
int ShownOwner(const MapStruct& map, int32_t cell) {
    if (map.OwnershipDisplayLayer != 3) return OwnerForTerrainClass(DecodeCellTerrainClass(cell));
    int owner = DecodeCellOwner(cell);
    return owner < PlayerCount && PlayerTable[owner].Active ? owner : NoOwner;
}

}  // namespace

// Looks at the four pixels beside this one. If the owned ones agree, their owner is returned and
// count says how many there are; if none is owned, count is the number of unowned ones. Two
// different owners give NoOwner. With player 2 on the left and below, and nobody on the right and
// above, the result is 2 with a count of 2, which is painted at half strength.
int MapStruct::GetNeighbourOwner(int pixelX, int pixelY, int imageWidth, int imageHeight, int& count) const {
    count = 0;
    RasterReader raster = DisplayedRaster(*this).Read();
    if (!raster) return NoOwner;
    int found = NoOwner, foundCount = 0, unowned = 0;
    constexpr int steps[4][2] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};
    for (auto [dx, dy] : steps) {
        int column = (pixelX + dx) * raster->Width() / imageWidth, row = (pixelY + dy) * raster->Height() / imageHeight;
        // The pixel itself is tested for being negative because the division rounds towards zero:
        // -1 * 4096 / 8192 is column 0, which would pass for a cell inside.
        if (pixelX + dx < 0 || pixelY + dy < 0 || column >= raster->Width() || row >= raster->Height()) continue;
        int owner = ShownOwner(*this, raster->SampleCell(column, row));
        if (owner >= NoOwner) {
            unowned++;
        } else if (found == NoOwner || owner == found) {
            found = owner;
            foundCount++;
        } else {
            count = unowned;
            return NoOwner;
        }
    }
    count = found == NoOwner ? unowned : foundCount;
    return found;
}

void MapStruct::PaintOwnershipImage(int player) {
    RasterReader raster = DisplayedRaster(*this).Read();
    // A player of -1 stands for all. Otherwise land of other players counts as not shown, and can
    // still get an edge in the player's colour.
    auto isShown = [&](int owner) { return owner < NoOwner && (player == -1 || owner == player); };
    PaintImage(
        player == -1 ? OwnershipImage : OnePlayerOwnershipImage, [&](int column, int row, int width, int height) {
            if (!raster) return 0u;
            int32_t cell = raster->SampleAt(static_cast<float>(column) / width, static_cast<float>(row) / height);
            int owner = ShownOwner(*this, cell);
            if (isShown(owner)) return PaintOwner(*this, owner, 4);
            int neighbours;
            owner = GetNeighbourOwner(column, row, width, height, neighbours);
            return isShown(owner) && neighbours > 0 ? PaintOwner(*this, owner, neighbours) : 0u;
        });
}

void MapStruct::PaintOwnerGridImage(const OwnerGrid& grid, int player) {
    if (grid.owners.empty()) return;
    PaintImage(player == -1 ? OwnershipImage : OnePlayerOwnershipImage,
               [&](int column, int row, int width, int height) {
                   // As column is below width, the cell stays inside the grid: with 256 cells for
                   // 1024 pixels, column 1023 falls in cell 255.
                   int owner = grid.At(grid.width * column / width, grid.height * row / height);
                   bool shown = owner < PlayerCount && PlayerTable[owner].Active && (player == -1 || owner == player);
                   return shown ? PaintOwner(*this, owner, 4) : 0u;
               });
}
