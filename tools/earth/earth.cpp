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
    Geography geography = ReadGeography(std::string(arguments[1]) + "/tools/earth/inputs");

    MapPlan world{"Maps/earth_8/",
                  std::vector<int>(geography.regions.size()),
                  {"Western Europe", "Eurasia", "North America", "North Africa", "Middle East", "South Asia",
                   "South America", "Pacific", "East Asia", "Southern Africa"}};
    std::iota(world.regions.begin(), world.regions.end(), 0);
    WriteMovementLayers(geography, world.folder);
    WriteRegionFiles(geography, world);
    WriteCities(geography, world);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "earth: %s\n", error.what());
    return 1;
}
