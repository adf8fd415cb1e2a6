#pragma once

#include <functional>
#include <span>

class FileStruct;
class Parser;
struct GameParameters;
struct MapStruct;
struct OwnerGrid;

// What the reading of a map section goes by.
struct MapSectionReading {
    MapStruct& map;
    Parser& reader;
    GameParameters* setup;
    bool newGame;
    bool setupRead;  // for set-up screens: nothing heavy is loaded
    OwnerGrid& ownerGrid;
    bool loadMapMod;
};

// One key of the map section: how it is read, and how a save writes it.
struct MapSectionKey {
    const char* keyword;
    std::function<void(MapSectionReading&)> read;  // behind the keyword; none: saves have a line without a key
    std::function<void(FileStruct&, const MapStruct&)> write = nullptr;
    bool readsKeyword = false;  // the reader wants to see the keyword itself
    bool repeats = false;
};

// In the order in which saves write them.
std::span<const MapSectionKey> MapSectionKeys();
