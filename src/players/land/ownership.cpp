/*
 * Turns the owners held by the regions into what is drawn and looked up: a table by region index,
 * a raster, border lines per player and masks of neighbouring players. The table has to be right
 * first, since the neighbours are read from the stored table while the borders are taken from the
 * regions themselves. ApplyOwnershipRaster therefore comes after both have their new owners. Apart
 * from this, a raster of owners can be made from a picture, by matching its colours to the
 * players.
 */
#include <algorithm>
#include <array>

#include "core/failure.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/pixels.h"
#include "nav/border_set.h"
#include "players/land/player_colours.h"
#include "players/land/region_links.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"
#include "state/player.h"

// Who owns which land: the table of the regions' owners, and the raster, borders and neighbours that follow from it.

OwnerTable MapStruct::MakeRegionOwnerTable() const {
    OwnerTable table;
    // Indexes without a region keep NoOwner, and so do regions whose owner is negative or not
    // below PlayerCount.
    table.fill(NoOwner);
    for (const auto& region : Regions)
        if (region->Owner >= 0 && region->Owner < PlayerCount) table[region->Index] = region->Owner;
    return table;
}

void MapStruct::RebuildRegionOwnerTable() {
    RegionOwnerTable = MakeRegionOwnerTable();
    UpdateSharedLandOwnerMasks(*this);
}

// A cell that regions of different owners share belongs to nobody.
std::unique_ptr<EncodedMapRaster> MapStruct::BuildOwnershipRaster(const EncodedMapRaster& regions,
                                                                  const EncodedMapRaster* shares,
                                                                  const OwnerTable& owners) const {
    return CombineRasters(regions, shares, [&](int32_t region, int32_t share) {
        int index = DecodeCellOwner(region);
        int owner = index < MaxRegions ? owners[index] : NoOwner;
        // The share packs three region numbers, a byte each and one above the region's index, so
        // that 0 means none. With 0x0503 the first is 3 and the next is 5, and owners[2] is
        // compared with owners[4].
        if (int first = share & 0xFF)
            for (int next : {share >> 8 & 0xFF, share >> 16 & 0xFF})
                if (next && owners[next - 1] != owners[first - 1]) owner = NoOwner;
        return EncodeCellOwner(0, owner);
    });
}

// Whether the set consists of these lines of the map's border file. Marks between neighbours make point lists differ.
static bool HasLines(const BorderSet* set, const std::vector<const BorderLine*>& lines) {
    auto same = [](const BorderLine& line, const BorderLine* other) {
        return line.Number >= 0 && line.Number == other->Number && !line.IsPointList();
    };
    // An empty list never matches, so a player who has no lines gets a new, empty set each time.
    return set && !lines.empty() && std::ranges::equal(set->Lines, lines, same);
}

// Players who neither won nor lost land keep their sets, with all that was made to draw them.
static void CollectPlayerBorders(MapStruct& map, const RegionList& regions) {
    ByPlayer<std::vector<const BorderLine*>> lines;
    std::array<uint8_t, MaxMapPlayers> kinds{};
    for (const auto& region : regions) {
        if (region->Owner < 0 || region->Owner >= PlayerCount || !region->Borders) continue;
        kinds[region->Owner] = std::max(kinds[region->Owner], region->Borders->Kind);
        for (const BorderLine& line : region->Borders->Lines) lines[region->Owner].push_back(&line);
    }
    for (int player = 0; player < MaxMapPlayers; player++) {
        std::shared_ptr<BorderSet>& borders = map.PlayerBorderSets[player];
        if (player < PlayerCount && HasLines(borders.get(), lines[player])) continue;
        // Slots from PlayerCount on become null. No lines were collected for them above, so the
        // loop below doesn't touch the null pointer.
        borders = player < PlayerCount ? std::make_shared<BorderSet>() : nullptr;
        for (const BorderLine* line : lines[player]) {
            BorderLine& copy = borders->Lines.emplace_back(*line);
            if (copy.Vertices.empty() && copy.Edges.empty()) copy.BuildVertexArray();
            borders->Kind = kinds[player];
            borders->MinX = std::min(borders->MinX, copy.MinX);
            borders->MaxX = std::max(borders->MaxX, copy.MaxX);
        }
    }
}

static void FindPlayerNeighbours(MapStruct& map) {
    map.PlayerNeighbourMasks = {};
    for (int a = 0; a < MaxRegions; a++)
        for (int b = a + 1; b < MaxRegions; b++) {
            int p = map.RegionOwnerTable[a], q = map.RegionOwnerTable[b];
            // Each pair is looked up once, with the lower index first, and entered for both
            // players. Unowned regions drop out because NoOwner isn't a player's number.
            if (!map.RegionAdjacency[a][b] || p == q || p >= PlayerCount || q >= PlayerCount) continue;
            map.PlayerNeighbourMasks[p].Add(q);
            map.PlayerNeighbourMasks[q].Add(p);
        }
}

void MapStruct::ApplyOwnershipRaster(std::unique_ptr<const EncodedMapRaster> raster) {
    OwnershipRaster.Publish(std::move(raster));
    CollectPlayerBorders(*this, Regions);
    FindPlayerNeighbours(*this);
}

void MapStruct::BuildPlayerBorderSets(const RegionList& regions) {
    // The matching comes before the collecting because the players' sets hold copies of the
    // regions' lines, which later changes wouldn't reach.
    MatchInternalBorderEdges(regions);
    CollectPlayerBorders(*this, regions);
}

MapRaster MapStruct::BuildOwnershipRasterFromImage(const char* image, bool showProgress) {
    std::optional<Pixels> picture = LoadPixels(image);
    if (!picture) FatalError("File not found: %s\n", image);
    int width = picture->width, height = width / 2;
    if (width > 1 && width & (width - 1)) FatalError("MapSize must be power of 2!\n");
    PlayerColourMatcher matcher;
    std::vector<int32_t> cells(static_cast<size_t>(width) * height);
    for (int row = 0; row < height; row++) {
        if (showProgress) ShowLoadingProgress(FormatText(GetUIString(2350), (row * 100 + height / 2) / height).c_str());
        // Rows are scaled to the nearest of the picture, columns are taken one to one. With 2048
        // rows from a picture of 1024, row 3 reads (3072 + 1024) / 2048 = 2, and row 2047 would
        // read 1024, which the limit brings back to 1023.
        int source = std::min((row * picture->height + height / 2) / height, picture->height - 1);
        for (int column = 0; column < width; column++)
            cells[static_cast<size_t>(row) * width + column] =
                EncodeCellOwner(0, matcher.Match(picture->At(column, source)));
    }
    return MapRaster::FromCells(width, cells);
}
