/*
 * Turns a plan for part of the Earth into the files of one map. PlannedMap first translates the
 * Earth's region numbers into the map's own, which follow the order of the plan; the writers then
 * work with these and go back to the geography for names, outputs and neighbours. Raster files go
 * through WriteRasterFile, text files are printed line by line and closed with END.
 */
#include "map_files.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "core/files/file.h"
#include "nav/border_set.h"
#include "nav/territory_graph.h"
#include "nav/territory_making.h"
#include "state/map/map_struct.h"
#include "state/map/raster.h"

// Cells come row by row. Only the width is passed, so their count has to be a multiple of it.
void WriteRasterFile(const std::string& name, int width, const std::vector<int32_t>& cells) {
    FileStruct file;
    file.Open(name.c_str(), "wb", true);
    EncodedMapRaster::FromCells(width, cells)->Write(file);
    file.Close();
}

// The table of numbers must be filled first, because the regions and cities below are looked up in
// it. With regions 12 and 5 in the plan, 12 becomes 0, 5 becomes 1 and the others stay NoRegion;
// the table's extra entry lets NoRegion itself be looked up. The cities are pointers into the
// geography, which must stay unchanged while the map is in use.
PlannedMap::PlannedMap(const Geography& geography, const MapPlan& plan)
    : geography(geography), plan(plan), numbers(NoRegion + 1, NoRegion) {
    for (size_t i = 0; i < plan.regions.size(); i++) numbers[size_t(plan.regions[i].region)] = int(i);
    for (uint8_t region : geography.coastal) regions.push_back(uint8_t(NumberOf(region)));
    for (const CityRow& city : geography.cities)
        if (NumberOf(city.region) != NoRegion) cities.push_back(&city);
}

// Goes back to the Earth's numbers, in which the neighbour lists are kept. Only the list of a is
// searched, and neither number may be NoRegion.
bool PlannedMap::AreNeighbours(int a, int b) const {
    const std::vector<int>& neighbours = geography.regions[size_t(plan.regions[size_t(a)].region)].neighbours;
    return std::find(neighbours.begin(), neighbours.end(), plan.regions[size_t(b)].region) != neighbours.end();
}

// The weights of each nation's regions add up to 1, on small maps too. Land without an owner is shared out as if it
// were one more.
static double ShareOutput(const PlannedMap& map, const PlannedRegion& planned, double RegionRow::*output) {
    auto outputOf = [&](const PlannedRegion& of) {
        constexpr double Contrast = 1.5;
        // The power widens the gaps between regions. Outputs of 4 and 1 weigh 8 and 1, so the
        // shares are 0.89 and 0.11 instead of 0.8 and 0.2.
        return std::pow(map.geography.regions[size_t(of.region)].*output, Contrast);
    };
    double total = 0;
    for (const PlannedRegion& other : map.plan.regions)
        if (other.owner == planned.owner) total += outputOf(other);
    // The total includes the region itself, so it is above 0 whenever the region's own output is.
    return outputOf(planned) / total;
}

void WriteRegionFiles(const PlannedMap& map) {
    const Geography& geography = map.geography;
    const MapPlan& plan = map.plan;
    std::vector<int32_t> cells;
    for (uint8_t region : map.regions) cells.push_back(EncodeCellOwner(0, region));
    WriteRasterFile(plan.folder + "regions", MapWidth, cells);
    // Who owns the land follows from the regions.
    WriteRasterFile(plan.folder + "players.cmap", 2, std::vector<int32_t>(2, EncodeCellOwner(0, NoOwner)));

    // The borders are traced from a picture of their own with its own width, not from the cells
    // written above. Regions outside the plan become NoRegion.
    std::vector<uint8_t> outlines;
    for (uint16_t region : geography.outlines.numbers) outlines.push_back(uint8_t(map.NumberOf(region)));
    FileStruct borders, countries, owners;
    borders.Open((plan.folder + "borders").c_str(), "wb", true);
    MakeBorderSet(TraceTerritories(outlines, geography.outlines.width, int(plan.regions.size()))).Write(borders);
    borders.Close();

    countries.Open((plan.folder + "countries.txt").c_str(), "wb", true);
    owners.Open((plan.folder + "owners.txt").c_str(), "wb", true);
    // Lines follow the map's numbering, which the countries also carry at their end. An owner of
    // -1 is written as it is.
    for (size_t i = 0; i < plan.regions.size(); i++) {
        const RegionRow& region = geography.regions[size_t(plan.regions[i].region)];
        // The pointer to member picks the column, so one function serves all three outputs.
        auto share = [&](double RegionRow::*output) { return ShareOutput(map, plan.regions[i], output); };
        countries.Printf("\"%s\" Production %.4f Science %.4f Espionage %.4f %d\n", region.name.c_str(),
                         share(&RegionRow::production), share(&RegionRow::science), share(&RegionRow::espionage),
                         int(i));
        owners.Printf("\"%s\" %d\n", region.name.c_str(), plan.regions[i].owner);
    }
    countries.Printf("END\n");
    owners.Printf("END\n");
    countries.Close();
    owners.Close();
}

void WriteCities(const PlannedMap& map, const MovementLayers& layers) {
    FileStruct file;
    file.Open((map.plan.folder + "cities.txt").c_str(), "wb", true);
    file.Printf("Absolute\n");
    for (const CityRow* city : map.cities) {
        auto x = float(city->MapX()), y = float(city->MapY());
        RasterCell cell = MapToCell(x, y, MapWidth);
        // The regions are carried out over the coastal waters, so a city just off the shore would
        // pass the first test; the land raster catches it. An exception leaves the file without
        // its END.
        if (map.regions[CellIndex(cell.column, cell.row)] != map.NumberOf(city->region) ||
            DecodeCellTerrainClass(layers[LandLayer].raster->SampleAt(x, y)) != TerrainLand)
            throw std::runtime_error("A city lies outside its region: " + city->name);
        file.Printf("%s;%d;%.6f;%.6f\n", city->name.c_str(), city->people, x, y);
    }
    file.Printf("END\n");
    file.Close();
}

void WriteConditionalMap(const PlannedMap& map, const MovementLayers& layers) {
    const MadeLayer& land = layers[LandLayer];
    int count = int(map.plan.regions.size());
    // The adjacency is replaced below by the neighbour lists of the geography, so the graph may be
    // written only after that.
    ConditionalGraph graph = MakeConditionalGraph(*land.graph, *land.raster, map.regions, count);
    // Narrow gulfs are dry on the map; regions that face each other over one are no neighbours.
    for (int a = 0; a < count; a++)
        for (int b = 0; b < count; b++) graph.adjacency[size_t(a)][size_t(b)] = map.AreNeighbours(a, b);
    WriteConditionalFile(graph, MapWidth, (map.plan.folder + "borders_on_land").c_str());
}
