// Makes the files of the maps that show the Earth; their texts stand in data/Maps.
//   earth SOURCE_ROOT DATA_FOLDER

#include <cstdio>
#include <exception>
#include <numeric>
#include <stdexcept>

#include "core/failure.h"
#include "core/folders.h"
#include "map_files.h"

int main(int count, char** arguments) try {
    if (count < 3) throw std::runtime_error("earth SOURCE_ROOT DATA_FOLDER");
    SetDataFolder(arguments[2]);
    SetUserFolder(arguments[2]);  // where files are written
    std::string inputs = std::string(arguments[1]) + "/tools/earth/inputs";
    Geography geography = ReadGeography(inputs);

    MapPlan world{"Maps/earth_8/",
                  {"Western Europe", "Eurasia", "North America", "North Africa", "Middle East", "South Asia",
                   "South America", "Pacific", "East Asia", "Southern Africa"},
                  std::vector<int>(geography.regions.size())};
    std::iota(world.regions.begin(), world.regions.end(), 0);

    // Ways, heights and terrain serve all maps.
    MovementLayers layers = MakeMovementLayers(geography);
    WriteMovementLayers(layers, world.folder);
    WriteHeights(geography, inputs, world.folder + "heights");
    WriteTerrain(geography, inputs, world.folder + "terrain");
    for (const MapPlan& plan : {world}) {
        PlannedMap map(geography, plan);
        WriteRegionFiles(map);
        WriteCities(map, layers);
        WriteConditionalMap(map, layers);
        WriteLandingFile(map, layers);
    }
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "earth: %s\n", error.what());
    return 1;
}
