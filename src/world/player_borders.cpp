#include <algorithm>
#include <cmath>

#include "core/file.h"
#include "nav/border_set.h"
#include "nav/territory_making.h"
#include "players/player.h"
#include "world/map_making.h"
#include "world/map_struct.h"

namespace {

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
                if ((a.y > y) != (b.y > y)) crossings.push_back((a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y)) * width);
            }
        std::ranges::sort(crossings);
        for (size_t i = 0; i + 1 < crossings.size(); i += 2)
            for (int column = int(std::ceil(crossings[i] - 0.5f)); column + 0.5f < crossings[i + 1]; column++)
                cells[size_t(row) * width + column % width] = EncodeCellOwner(0, owner);
    }
}

}  // namespace

void GeneratePlayerBorders(MapStruct& map, float smooth, float filter, MapRaster& owners) {
    int width = owners.Width();
    std::vector<uint8_t> cells(size_t(width) * owners.Height());
    for (size_t i = 0; i < cells.size(); i++)
        cells[i] = uint8_t(DecodeCellOwner(owners.SampleCell(int(i % width), int(i / width))));

    constexpr float leastTolerance = 0.6f;  // in cells: takes the steps out of slanting borders
    float tolerance = smooth > 0 ? std::max(leastTolerance, width / (2 * smooth)) : leastTolerance;
    std::vector<TerritoryOutline> territories = TraceTerritories(cells, width, PlayerCount, tolerance);
    if (filter > 0)
        for (TerritoryOutline& territory : territories)
            std::erase_if(territory.rings, [&](auto& ring) { return EnclosedArea(ring) <= 1 / (2 * Pi * filter); });

    BorderSet made = MakeBorderSet(territories);
    map.PlayerBorderSets = {};
    for (size_t player = 0; player < territories.size(); player++) {
        BorderSet& set = *(map.PlayerBorderSets[player] = std::make_shared<BorderSet>());
        set.Kind = made.Kind;
        set.MinX = made.Lines[player].MinX;
        set.MaxX = made.Lines[player].MaxX;
        set.Lines.push_back(std::move(made.Lines[player]));
    }
    std::vector<int32_t> painted(cells.size(), EncodeCellOwner(0, NoOwner));
    for (size_t player = 0; player < territories.size(); player++)
        PaintTerritory(territories[player], int(player), width, painted);
    owners = MapRaster::FromCells(width, painted);

    FileStruct file;
    file.Open(map.OwnershipName.c_str(), "wb", true);
    file.Write("BMAR", 4);
    uint8_t count = MaxMapPlayers;
    file.Write(&count, 1);
    for (const auto& borders : map.PlayerBorderSets) (borders ? *borders : BorderSet()).Write(file);
    file.Close();
}
