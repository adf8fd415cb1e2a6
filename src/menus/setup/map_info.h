#pragma once

#include <string>
#include <vector>

struct LazyImage;

// What the head of a map file says.
struct MapInfoEntry {
    std::string path;
    std::string name;  // empty: the file is no map
    std::string description;
    LazyImage* image = nullptr;
    int result = 0;  // of a scenario's map: the best so far, 1 to 5
};
MapInfoEntry ReadMapInfo(const std::string& path);

// Those in "MAPS" of all layers that have a name and a picture.
std::vector<MapInfoEntry> ListMaps();

// The paths of a folder's files, each once: the player's own, then the game's, then those of each mod in turn.
std::vector<std::string> ListFilesByOrigin(const char* folder);
