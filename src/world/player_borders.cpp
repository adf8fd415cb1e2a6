/*
 * Turns the cells that players own into smooth borders and draws the cells again from them.
 * GeneratePlayerBorders traces one outline per player, drops the smallest rings, and hands the
 * same outlines to the map's line sets, to the new owner raster and to the border file, so that
 * the three agree. The filter has to run before any of them is made. Outlines are in map
 * coordinates, where x and y each span 0 to 1 and the raster is twice as wide as high.
 */
#include <algorithm>
#include <cmath>

#include "core/file.h"
#include "nav/border_outlines.h"
#include "nav/border_set.h"
#include "nav/territory_making.h"
#include "players/player.h"
#include "world/map_making.h"
#include "world/map_struct.h"

namespace {

// Sums cross products along the ring, starting with the edge that closes it. The sign depends on
// the ring's direction, so holes need the absolute value too. The result is a share of the whole
// map.
float EnclosedArea(const std::vector<Vec2>& ring) {
    float area = 0;
    for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++)
        area += ring[last].x * ring[i].y - ring[i].x * ring[last].y;
    return std::fabs(area) / 2;
}

// Gives a territory the cells whose middles it covers.
void PaintTerritory(const TerritoryOutline& outline, int owner, int width, std::vector<int32_t>& cells) {
    for (int row = 0; row < width / 2; row++) {
        float y = (row + 0.5f) / (width / 2);
        std::vector<float> crossings;
        for (const std::vector<Vec2>& ring : outline.rings)
            for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
                Vec2 a = ring[last], b = ring[i];
                // A point exactly on y counts as not above it, so a corner on the row's middle
                // isn't counted twice, and level edges drop out before the division by their
                // height.
                if ((a.y > y) != (b.y > y)) crossings.push_back((a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y)) * width);
            }
        std::ranges::sort(crossings);
        // Sorted crossings pair up as entry and exit, so a hole's ring leaves a gap. Crossings at
        // 2.3 and 5.5 paint columns 2 to 4, since the middle of column 5 lies on the exit. The
        // remainder brings columns beyond the right edge back to the left.
        for (size_t i = 0; i + 1 < crossings.size(); i += 2)
            for (int column = int(std::ceil(crossings[i] - 0.5f)); column + 0.5f < crossings[i + 1]; column++)
                cells[size_t(row) * width + column % width] = EncodeCellOwner(0, owner);
    }
}

// The lines as they were traced, for the map's maker to look at.
std::shared_ptr<BorderSet> MakePointLists(const MapStruct& map, const TerritoryOutline& outline) {
    constexpr float innerWidth = 5, fillInset = 1.0f / 8192;
    auto set = std::make_shared<BorderSet>();
    for (const std::vector<Vec2>& ring : outline.rings) {
        BorderLine& line = set->Lines.emplace_back();
        line.Closed = true;
        for (Vec2 place : ring) {
            int32_t cell = 0;
            map.SampleRaster(place.x, place.y, WaterLayer, cell);
            line.Points.push_back({place, {}, {}, DecodeCellTerrainClass(cell) == TerrainWater});
        }
        line.RemoveCollinearPoints();
    }
    ComputeInnerOffsets(*set, innerWidth);
    RemoveShortLines(*set);
    GenerateOutlines(*set, fillInset);
    return set;
}

// The file keeps no points, so its lines get the edges that a game draws.
void WritePlayerBorders(const std::string& name, const std::vector<TerritoryOutline>& territories) {
    BorderSet all = MakeBorderSet(territories);
    FileStruct file;
    file.Open(name.c_str(), "wb", true);
    file.Write("BMAR", 4);
    const uint8_t count = MaxMapPlayers;
    file.Write(&count, 1);
    // Players without a territory get an empty set, so that a set's place in the file is the
    // player's index.
    for (size_t player = 0; player < count; player++) {
        BorderSet set;
        if (player < all.Lines.size()) set.Lines.push_back(std::move(all.Lines[player]));
        set.Write(file);
    }
    file.Close();
}

}  // namespace

void GeneratePlayerBorders(MapStruct& map, float smooth, float filter, MapRaster& owners) {
    int width = owners.Width();
    std::vector<uint8_t> cells(size_t(width) * owners.Height());
    for (size_t i = 0; i < cells.size(); i++)
        cells[i] = uint8_t(DecodeCellOwner(owners.SampleCell(int(i % width), int(i / width))));

    constexpr float leastTolerance = 0.6f;  // in cells: takes the steps out of slanting borders
    // A higher `smooth` follows the cells more closely: with a width of 8192, 2048 allows 2 cells
    // and 8192 would allow 0.5, which is raised to 0.6.
    float tolerance = smooth > 0 ? std::max(leastTolerance, width / (2 * smooth)) : leastTolerance;
    std::vector<TerritoryOutline> territories = TraceTerritories(cells, width, PlayerCount, tolerance);
    // A filter of 1000 drops rings up to about 0.00016 of the map. A hole dropped here is painted
    // over by the territory around it.
    if (filter > 0)
        for (TerritoryOutline& territory : territories)
            std::erase_if(territory.rings, [&](auto& ring) { return EnclosedArea(ring) <= 1 / (2 * Pi * filter); });

    map.PlayerBorderSets = {};
    for (size_t player = 0; player < territories.size(); player++)
        map.PlayerBorderSets[player] = MakePointLists(map, territories[player]);
    // Cells that no outline covers stay without an owner; where outlines overlap, the later player
    // wins.
    std::vector<int32_t> painted(cells.size(), EncodeCellOwner(0, NoOwner));
    for (size_t player = 0; player < territories.size(); player++)
        PaintTerritory(territories[player], int(player), width, painted);
    owners = MapRaster::FromCells(width, painted);
    WritePlayerBorders(map.OwnershipName, territories);
}
