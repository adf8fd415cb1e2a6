/*
 * Picks pairs of points where units pass from ship to shore and from one region into the next over
 * land, and writes both kinds to one file. The constructor copies the pieces of land and water out
 * of the rasters, places the cities and takes their cells out of the water. Write then runs both
 * searches before it saves anything. Each search scans the map cell by cell, keeps one pair per
 * block, region and piece, and turns land cells into points by MakeLandPoint, which also marks the
 * cities in reach.
 */
#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>
#include <tuple>

#include "core/files/file.h"
#include "core/geometry/great_circle.h"
#include "core/threads/parallel.h"
#include "map_files.h"
#include "nav/layer_graph.h"
#include "state/map/map_struct.h"
#include "state/map/raster.h"
#include "world/landing.h"

namespace {

struct Cell {
    int column, row;
};

// Half a cell is added to get the middle: column 0 lies at 0.5 / MapWidth.
float MapX(Cell cell) { return (float(cell.column) + 0.5f) / MapWidth; }
float MapY(Cell cell) { return (float(cell.row) + 0.5f) / MapHeight; }

// The pieces of a movement layer that one can stand on, by cell; 0 elsewhere.
class Ground {
  public:
    // Cells of another terrain class keep the 0 that the vector starts with. Each call of the
    // lambda writes only the rows it was given, so no lock is needed. Area numbers are kept in 16
    // bits.
    Ground(const EncodedMapRaster& raster, int terrainClass) : areas(size_t(MapWidth) * MapHeight) {
        ParallelFor(0, MapHeight, 64, [&](size_t first, size_t end) {
            for (int row = int(first); row < int(end); row++)
                for (int column = 0; column < MapWidth; column++) {
                    int32_t cell = raster.SampleCell(column, row);
                    if (DecodeCellTerrainClass(cell) == terrainClass)
                        areas[CellIndex(column, row)] = uint16_t(DecodeCellConnectionArea(cell));
                }
        });
    }
    int AreaAt(Cell cell) const { return areas[CellIndex(cell.column, cell.row)]; }
    // Whether everything this near belongs to the same piece.
    bool IsClear(Cell cell, int distance) const {
        // The cell's own row must lie on the map, since its area is read before the rows are
        // checked. Cells closer to the top or bottom than the distance are refused, because the
        // loops would leave the raster there.
        int area = AreaAt(cell);
        if (!area || cell.row < distance || cell.row >= MapHeight - distance) return false;
        for (int y = -distance; y <= distance; y++)
            for (int x = -distance; x <= distance; x++)
                if (AreaAt({cell.column + x, cell.row + y}) != area) return false;
        return true;
    }
    // Area 0 belongs to no piece, so IsClear with a distance of 1 then fails for this cell and for
    // the eight around it.
    void Remove(Cell cell) { areas[CellIndex(cell.column, cell.row)] = 0; }
    // Counts over the whole raster at each call, which is why FindLandings remembers the answer
    // for each sea. Removed cells no longer count.
    size_t SizeOf(int area) const { return size_t(std::count(areas.begin(), areas.end(), area)); }

  private:
    std::vector<uint16_t> areas;
};

// The nearest cell that suits, within so many cells up, down and to the sides.
template <class Suits>
std::optional<Cell> FindNearest(Cell from, int reach, Suits suits) {
    std::optional<Cell> nearest;
    // Columns move closer together towards the poles, by the cosine of the latitude. At 60 degrees
    // it is 0.5, so 4 columns weigh as much as 2 rows. Distances stay squared here, as only their
    // order matters.
    double shrink = std::cos((0.5 - MapY(from)) * std::numbers::pi), best = 1e9;
    for (int y = -reach; y <= reach; y++)
        for (int x = -reach; x <= reach; x++) {
            Cell cell{(from.column + x + MapWidth) % MapWidth, from.row + y};
            double distance = x * x * shrink * shrink + y * y;
            // The row is checked before suits is asked, which would otherwise read outside the
            // map. Only a strictly nearer cell replaces the best, so among equals the northernmost
            // and then the first in its row of the search wins.
            if (distance >= best || cell.row < 0 || cell.row >= MapHeight || !suits(cell)) continue;
            best = distance;
            nearest = cell;
        }
    return nearest;
}

// Measured in row heights, the short way round: the first and the last column are 1 apart. The
// latitude of a serves for both cells, so they should be close together.
double DistanceInCells(Cell a, Cell b) {
    int apart = std::abs(a.column - b.column);
    double x = std::min(apart, MapWidth - apart) * std::cos((0.5 - MapY(a)) * std::numbers::pi), y = a.row - b.row;
    return std::sqrt(x * x + y * y);
}

class LandingMaker {
  public:
    // Keeps references to the map and to the coast of the land graph, so both must outlive the
    // object. A city's place in its region's list is the same in cities and in cityValues, and
    // MakeLandPoint takes its bit from it.
    LandingMaker(const PlannedMap& map, const MovementLayers& layers)
        : map(map),
          land(*layers[LandLayer].raster, TerrainLand),
          water(*layers[WaterLayer].raster, TerrainWater),
          coast(layers[LandLayer].graph->coast),
          cities(map.plan.regions.size()),
          cityValues(map.plan.regions.size()) {
        for (const CityRow* city : map.cities) {
            // PlannedMap lists only cities whose region is on the map, so this is a valid index
            // and not NoRegion.
            auto region = size_t(map.NumberOf(city->region));
            float x = float(city->MapX()), y = float(city->MapY());
            int32_t cell = layers[LandLayer].raster->SampleAt(x, y);
            cities[region].push_back({MapCoordsToVector(x, y), DecodeCellConnectionArea(cell)});
            cityValues[region].push_back(0);
            const RasterCell place = MapToCell(x, y, MapWidth);
            water.Remove({place.column, place.row});  // in a game no ship stops in a city
        }
    }

    void Write() {
        FindLandings();
        FindCrossings();
        FileStruct file;
        file.Open((map.plan.folder + "landings").c_str(), "wb", true);
        WriteLandingPairs(file, *grid, crossings, cityValues);
        file.Close();
    }

  private:
    // Stretches of coast or border in which one pair is enough: 1.4 degrees a side, as high as a cell of the grid.
    static constexpr int BlockSide = MapHeight / LandingGrid::Size;
    // How many cells a ship may lie from the shore cell, in rows and in columns.
    static constexpr int Reach = 10;

    int RegionAt(Cell cell) const { return map.regions[CellIndex(cell.column, cell.row)]; }

    // The cell must lie in a region of the map, since its number picks the list of cities. Both
    // searches skip NoRegion before they come here.
    LandingStructLand MakeLandPoint(Cell cell) const {
        LandingStructLand point;
        point.x = MapX(cell), point.y = MapY(cell);
        point.vector = MapCoordsToVector(point.x, point.y);
        point.area = land.AreaAt(cell);
        point.region = RegionAt(cell);
        const std::vector<PlacedCity>& near = cities[size_t(point.region)];
        // A city counts as reachable when it stands on the same piece of land and the straight arc
        // to it crosses no coast. The remainder keeps the shift below the 32 bits of the mask.
        for (size_t i = 0; i < near.size(); i++)
            if (near[i].landArea == point.area && !coast.FindCrossing(GreatCircleArc(point.vector, near[i].vector)))
                point.ReachableCityMask |= 1u << i % 32;
        return point;
    }

    // A pair for each stretch of coast, where ship and shore are nearest.
    void FindLandings() {
        struct Landing {
            Cell land, water;
            double distance;
        };
        using Place = std::tuple<int, int, int, int, int>;  // block, region and pieces of land and water
        // In cells; water pieces smaller than this get no landings.
        constexpr size_t smallestSea = 400;
        std::map<int, bool> isSea;
        // The map is ordered by place, so the pairs come out in the same order on each run.
        std::map<Place, Landing> landings;
        for (int row = 1; row < MapHeight - 1; row++)
            for (int column = 0; column < MapWidth; column++) {
                Cell shore{column, row};
                // Clear at 1 but not at 2 picks a line of cells just behind the coast. If land
                // begins at column 10, column 10 touches the water, 11 qualifies and 12 is already
                // inland.
                if (!land.IsClear(shore, 1) || land.IsClear(shore, 2) || RegionAt(shore) == NoRegion) continue;
                // The ship needs water on all sides as well. With water up to column 9 it lies at
                // column 8, 3 cells from the shore cell at column 11 on the equator.
                auto ship = FindNearest(shore, Reach, [&](Cell cell) { return water.IsClear(cell, 1); });
                if (!ship) continue;
                int sea = water.AreaAt(*ship);
                if (!isSea.count(sea)) isSea[sea] = water.SizeOf(sea) >= smallestSea;
                if (!isSea[sea]) continue;
                Landing landing{shore, *ship, DistanceInCells(shore, *ship)};
                Place place{column / BlockSide, row / BlockSide, RegionAt(shore), land.AreaAt(shore), sea};
                // The first landing of a place is stored at once; later ones replace it only when
                // ship and shore are strictly nearer.
                auto [known, isNew] = landings.try_emplace(place, landing);
                if (!isNew && landing.distance < known->second.distance) known->second = landing;
            }
        for (const auto& [place, landing] : landings) {
            LandingPair pair;
            pair.water.x = MapX(landing.water), pair.water.y = MapY(landing.water);
            pair.water.area = water.AreaAt(landing.water);
            pair.land = MakeLandPoint(landing.land);
            auto region = size_t(pair.land.region);
            // Reads the bits back by the rule that MakeLandPoint set them with, and adds 1 for
            // each city that can be reached from this landing.
            for (size_t i = 0; i < cityValues[region].size(); i++)
                cityValues[region][i] += int(pair.land.ReachableCityMask >> i % 32 & 1);
            // The shore cell, not the ship's, decides the cell of the grid.
            grid->At(landing.land.column * LandingGrid::Size / MapWidth, landing.land.row / BlockSide).push_back(pair);
        }
    }

    // A pair for each stretch of a border that units can pass, in both directions.
    void FindCrossings() {
        using Place = std::tuple<int, int, int, int, int>;  // both regions, block, piece of land
        std::map<Place, std::pair<Cell, Cell>> passages;
        // Steps back from a border cell to the nearest one whose nine cells share its region and
        // its piece of land. It finds nothing where the strip within 4 cells is too narrow.
        auto inside = [&](Cell border) {
            int region = RegionAt(border), area = land.AreaAt(border);
            auto suits = [&](Cell cell) {
                for (int y = -1; y <= 1; y++)
                    for (int x = -1; x <= 1; x++)
                        if (RegionAt({cell.column + x, cell.row + y}) != region) return false;
                return land.AreaAt(cell) == area && land.IsClear(cell, 1);
            };
            return FindNearest(border, 4, suits);
        };
        // Comparing with the cell to the right and the one below is enough to meet each border
        // once.
        for (int row = 2; row < MapHeight - 2; row++)
            for (int column = 0; column < MapWidth; column++)
                for (Cell other : {Cell{column + 1, row}, Cell{column, row + 1}}) {
                    Cell from{column, row}, to{other.column % MapWidth, other.row};
                    int a = RegionAt(from), b = RegionAt(to), area = land.AreaAt(from);
                    if (a == b || a == NoRegion || b == NoRegion || !area || land.AreaAt(to) != area) continue;
                    if (!map.AreNeighbours(a, b)) continue;
                    // The lower number goes first, and the cells are swapped along with it. A
                    // border between 7 and 3 thus has the key 3, 7 whichever side the scan meets
                    // first.
                    if (a > b) std::swap(a, b), std::swap(from, to);
                    Place place{a, b, column / BlockSide, row / BlockSide, area};
                    // The first success settles a place. If either side finds no room, nothing is
                    // stored and the next border cell of the block gets its try.
                    if (passages.count(place)) continue;
                    auto first = inside(from), second = inside(to);
                    if (first && second) passages[place] = {*first, *second};
                }
        for (const auto& [place, passage] : passages) {
            LandCrossingPair pair{MakeLandPoint(passage.first), MakeLandPoint(passage.second)};
            // Both ends may stand on one piece of land and still have a bay between them; such a
            // pair is dropped.
            if (coast.FindCrossing(GreatCircleArc(pair.first.vector, pair.second.vector))) continue;
            crossings.push_back(pair);
            crossings.push_back({pair.second, pair.first});
        }
        // Brings the ways out of a region together. The sort is stable, so within a region they
        // keep the order of their places.
        std::stable_sort(crossings.begin(), crossings.end(), [](const LandCrossingPair& a, const LandCrossingPair& b) {
            return a.first.region < b.first.region;
        });
    }

    struct PlacedCity {
        Vec3 vector;
        int landArea;
    };
    const PlannedMap& map;
    Ground land, water;
    const SegmentGrid& coast;                      // of the land
    std::vector<std::vector<PlacedCity>> cities;   // by region
    std::vector<std::vector<int32_t>> cityValues;  // from how many landings one can march there straight
    std::unique_ptr<LandingGrid> grid = std::make_unique<LandingGrid>();
    std::vector<LandCrossingPair> crossings;
};

}  // namespace

// The maker is a temporary that lives until the end of this statement, and so map and layers
// outlive its references.
void WriteLandingFile(const PlannedMap& map, const MovementLayers& layers) { LandingMaker(map, layers).Write(); }
