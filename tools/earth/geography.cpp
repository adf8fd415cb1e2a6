/*
 * Gathers the inputs of the map tools into one Geography. Tables and pictures are read first; then
 * the fine picture of regions is shrunk to the map's cells, and the result is carried out over the
 * coastal sea. Each raster step needs the one before it.
 */
#include "geography.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <stdexcept>

#include "core/threads/parallel.h"
#include "state/map/cell.h"

// The region that most of a cell's pixels belong to; none when most are sea.
static RegionCells ShrinkRegions(const NumberPicture& picture) {
    // Pixels along one side of a cell: a picture 8192 wide gives 2, so four pixels vote on each
    // cell.
    int across = picture.width / MapWidth;
    RegionCells cells(size_t(MapWidth) * MapHeight);
    for (int row = 0; row < MapHeight; row++)
        for (int column = 0; column < MapWidth; column++) {
            int count[NoRegion + 1] = {}, best = NoRegion;
            for (int y = 0; y < across; y++)
                for (int x = 0; x < across; x++) count[picture.At(column * across + x, row * across + y)]++;
            // Half sea still counts as land: of four pixels, two of sea give 4 <= 4, three give 6
            // > 4. On a tie between regions the lowest number wins.
            if (count[NoRegion] * 2 <= across * across) best = int(std::max_element(count, count + NoRegion) - count);
            cells[CellIndex(column, row)] = uint8_t(best);
        }
    return cells;
}

// Gives the sea within `degrees` of a coast the region of the nearest land.
static RegionCells SpreadOverSea(const RegionCells& land, double degrees) {
    constexpr double cellAngle = 2 * std::numbers::pi / MapWidth;
    double reach = degrees * std::numbers::pi / 180;
    // A cell spans 360 / 4096 = 0.088 degrees, so 1.5 degrees reach 17 rows.
    int rowReach = int(reach / cellAngle);
    RegionCells cells = land;
    // Along a parallel near the pole a degree spans many cells.
    auto latitude = [&](int row) { return std::numbers::pi / 2 - (row + 0.5) * cellAngle; };
    auto isCoast = [&](int column, int row) {
        for (auto [x, y] : {std::pair(1, 0), {-1, 0}, {0, 1}, {0, -1}})
            if (row + y >= 0 && row + y < MapHeight && land[CellIndex(column + x, row + y)] == NoRegion) return true;
        return false;
    };
    std::vector<std::vector<int>> coasts(MapHeight);
    for (int row = 0; row < MapHeight; row++)
        for (int column = 0; column < MapWidth; column++)
            if (land[CellIndex(column, row)] != NoRegion && isCoast(column, row)) coasts[size_t(row)].push_back(column);
    // Each thread writes only its own rows of `cells` and reads regions from `land`, so filled sea
    // never spreads any further.
    ParallelFor(0, MapHeight, 8, [&](size_t first, size_t end) {
        std::vector<double> nearest(MapWidth);
        for (int row = int(first); row < int(end); row++) {
            std::fill(nearest.begin(), nearest.end(), reach);
            for (int from = std::max(row - rowReach, 0); from <= std::min(row + rowReach, MapHeight - 1); from++) {
                double apart = (from - row) * cellAngle;
                double scale = std::cos(latitude(row)) * std::cos(latitude(from));
                // Solves apart² + scale · x² = reach² for x, the widest offset still in reach. The
                // lower bound on the scale avoids dividing by almost nothing at the poles, and the
                // span stays below half the map so that no cell is visited twice.
                double width = std::sqrt(std::max(reach * reach - apart * apart, 0.0) / std::max(scale, 1e-4));
                int span = std::min(int(width / cellAngle), MapWidth / 2 - 1);
                for (int column : coasts[size_t(from)])
                    for (int x = -span; x <= span; x++) {
                        if (land[CellIndex(column + x, row)] != NoRegion) continue;
                        double distance = std::sqrt(apart * apart + scale * x * x * cellAngle * cellAngle);
                        double& best = nearest[CellIndex(column + x, 0)];
                        // At equal distance the coast found first stays, which is the one in the
                        // more northern row.
                        if (distance >= best) continue;
                        best = distance;
                        cells[CellIndex(column + x, row)] = land[CellIndex(column, from)];
                    }
            }
        }
    });
    return cells;
}

Geography ReadGeography(const std::string& inputs) {
    Geography geography;
    geography.regions = ReadRegions(inputs + "/regions.tsv");
    geography.cities = ReadCities(inputs + "/cities.tsv", geography.regions);
    geography.movers = ReadNumberPicture(inputs + "/layers.png");
    if (geography.movers.width != MapWidth) throw std::runtime_error("layers.png has another size than the map");
    geography.outlines = ReadNumberPicture(inputs + "/regions.png");
    geography.land = ShrinkRegions(geography.outlines);
    geography.coastal = SpreadOverSea(geography.land, 1.5);
    return geography;
}
