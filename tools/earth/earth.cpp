// Makes the files of the maps that show the Earth; their texts stand in data/Maps.
//   earth SOURCE_ROOT DATA_FOLDER

#include <algorithm>
#include <cstdio>
#include <exception>
#include <stdexcept>

#include "core/failure.h"
#include "core/files/folders.h"
#include "map_files.h"

// Ten nations in the order of the map's players. Land without an owner could never be taken, so there is none.
static MapPlan PlanEarth(const Geography& geography) {
    const std::vector<std::string> nations{"Western Europe", "Eurasia",        "North America", "North Africa",
                                           "Middle East",    "South Asia",     "South America", "Pacific",
                                           "East Asia",      "Southern Africa"};
    MapPlan plan{"Maps/earth_8/", {}, {}};
    for (size_t i = 0; i < geography.regions.size(); i++) {
        auto nation = std::find(nations.begin(), nations.end(), geography.regions[i].owner);
        if (nation == nations.end()) throw std::runtime_error("No nation owns " + geography.regions[i].name);
        plan.regions.push_back({int(i), int(nation - nations.begin())});
    }
    return plan;
}

// Four nations around the Mediterranean.
static MapPlan PlanMiddleSea(const Geography& geography) {
    MapPlan plan{"Maps/middle_sea/", {-18, 61, 51, 19}, {}};
    const std::pair<const char*, int> regions[] = {
        {"Iberia", 0},          {"France", 0},           {"Italy", 1},          {"Balkans", 1},
        {"Anatolia", 2},        {"Fertile Crescent", 2}, {"Maghreb", 3},        {"Egypt and Libya", 3},
        {"Central Europe", -1}, {"British Isles", -1},   {"Eastern Europe", -1}};
    for (auto [name, owner] : regions) plan.regions.push_back({FindRegion(geography.regions, name), owner});
    return plan;
}

int main(int count, char** arguments) try {
    if (count < 3) throw std::runtime_error("earth SOURCE_ROOT DATA_FOLDER");
    SetDataFolder(arguments[2]);
    SetUserFolder(arguments[2]);  // where files are written
    std::string inputs = std::string(arguments[1]) + "/tools/earth/inputs";
    Geography geography = ReadGeography(inputs);

    for (const MapPlan& plan : {PlanEarth(geography), PlanMiddleSea(geography)}) {
        MovementLayers layers = MakeMovementLayers(geography, plan.area);
        WriteMovementLayers(layers, plan.folder);
        PlannedMap map(geography, plan);
        WriteRegionFiles(map);
        WriteCities(map, layers);
        WriteConditionalMap(map, layers);
        WriteLandingFile(map, layers);
    }
    // These serve every map.
    WriteHeights(geography, inputs, "Maps/earth_8/heights");
    WriteTerrain(geography, inputs, "Maps/earth_8/terrain");
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "earth: %s\n", error.what());
    return 1;
}
