#include "map_files.h"

#include <algorithm>

#include "core/file.h"
#include "nav/border_set.h"
#include "world/raster.h"

static void WriteRaster(FileStruct& file, const std::vector<int32_t>& cells) {
    EncodedMapRaster::FromCells(MapWidth, cells)->Write(file);
}
static void WriteRasterFile(const std::string& name, const std::vector<int32_t>& cells) {
    FileStruct file;
    file.Open(name.c_str(), "wb", true);
    WriteRaster(file, cells);
    file.Close();
}

// Numbers the connected pieces of water and of land from 1.
static std::vector<int32_t> NumberPieces(const std::vector<bool>& water) {
    std::vector<int32_t> cells(water.size());
    std::vector<std::pair<int, int>> open;
    int pieces = 0;
    for (int row = 0; row < MapHeight; row++)
        for (int column = 0; column < MapWidth; column++) {
            if (cells[CellIndex(column, row)]) continue;
            bool kind = water[CellIndex(column, row)];
            int32_t cell =
                EncodeCellConnectionArea(EncodeCellTerrainClass(0, kind ? TerrainWater : TerrainLand), ++pieces);
            cells[CellIndex(column, row)] = cell;
            open = {{column, row}};
            while (!open.empty()) {
                auto [x, y] = open.back();
                open.pop_back();
                for (auto [nextX, nextY] : {std::pair(x + 1, y), {x - 1, y}, {x, y + 1}, {x, y - 1}}) {
                    if (nextY < 0 || nextY >= MapHeight) continue;
                    size_t index = CellIndex(nextX, nextY);
                    if (cells[index] || water[index] != kind) continue;
                    cells[index] = cell;
                    open.push_back({(nextX + MapWidth) % MapWidth, nextY});
                }
            }
        }
    return cells;
}

void WriteMovementLayers(const Geography& geography, const std::string& folder) {
    struct {
        const char* name;
        int mover;
    } layers[] = {{"water", SurfaceShips}, {"land", GroundUnits}, {"deep", Submarines}};
    for (auto [name, mover] : layers) {
        std::vector<bool> water(size_t(MapWidth) * MapHeight);
        for (size_t i = 0; i < water.size(); i++)
            water[i] = ((geography.movers.numbers[i] & mover) != 0) != (mover == GroundUnits);
        WriteRasterFile(folder + name + ".cmap", NumberPieces(water));
    }
}

static std::vector<int> NumbersOnMap(const Geography& geography, const MapPlan& plan) {
    std::vector<int> numbers(geography.regions.size(), NoRegion);
    for (size_t i = 0; i < plan.regions.size(); i++) numbers[size_t(plan.regions[i])] = int(i);
    return numbers;
}

// Squares of eight cells a side.
static BorderSet MakeBorders(const Geography& geography, const MapPlan& plan) {
    constexpr int side = 8;
    BorderSet set;
    for (int region : plan.regions) {
        BorderLine line;
        for (int row = 0; row < MapHeight; row += side)
            for (int column = 0; column < MapWidth; column += side) {
                auto isOurs = [&](int x) { return geography.land[CellIndex(x + side / 2, row + side / 2)] == region; };
                if (!isOurs(column)) continue;
                int end = column + side;
                while (end < MapWidth && isOurs(end)) end += side;
                int first = int(line.Vertices.size());
                for (auto [x, y] : {std::pair(column, row), {end, row}, {end, row + side}, {column, row + side}})
                    line.Vertices.push_back({float(x) / MapWidth, float(y) / MapHeight});
                for (int corner : {0, 1, 2, 0, 2, 3}) line.Indices.push_back(first + corner);
                column = end;
            }
        set.Lines.push_back(line);
    }
    return set;
}

void WriteRegionFiles(const Geography& geography, const MapPlan& plan) {
    std::vector<int> numbers = NumbersOnMap(geography, plan);
    std::vector<int32_t> cells, owners(geography.land.size(), EncodeCellOwner(0, NoOwner));
    for (uint8_t region : geography.coastal)
        cells.push_back(EncodeCellOwner(0, region == NoRegion ? NoRegion : numbers[region]));
    WriteRasterFile(plan.folder + "regions", cells);
    WriteRasterFile(plan.folder + "players.cmap", owners);

    FileStruct file;
    file.Open((plan.folder + "borders").c_str(), "wb", true);
    MakeBorders(geography, plan).Write(file);
    file.Close();

    FileStruct countries, owned;
    countries.Open((plan.folder + "countries.txt").c_str(), "wb", true);
    owned.Open((plan.folder + "owners.txt").c_str(), "wb", true);
    for (size_t i = 0; i < plan.regions.size(); i++) {
        const RegionRow& region = geography.regions[size_t(plan.regions[i])];
        auto nation = std::find(plan.nations.begin(), plan.nations.end(), region.owner);
        countries.Printf("\"%s\" GDP 1 %d\n", region.name.c_str(), int(i));
        owned.Printf("\"%s\" %d\n", region.name.c_str(),
                     nation == plan.nations.end() ? -1 : int(nation - plan.nations.begin()));
    }
    countries.Printf("END\n");
    owned.Printf("END\n");
    countries.Close();
    owned.Close();
}

void WriteCities(const Geography& geography, const MapPlan& plan) {
    std::vector<int> numbers = NumbersOnMap(geography, plan);
    FileStruct file;
    file.Open((plan.folder + "cities.txt").c_str(), "wb", true);
    file.Printf("Absolute\n");
    for (const CityRow& city : geography.cities)
        if (numbers[size_t(city.region)] != NoRegion)
            file.Printf("%s;%d;%.6f;%.6f\n", city.name.c_str(), city.people, 0.5 + city.longitude / 360,
                        0.5 - city.latitude / 180);
    file.Printf("END\n");
    file.Close();
}
