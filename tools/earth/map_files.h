#pragma once

#include <string>

#include "geography.h"
#include "movement.h"

struct PlannedRegion {
    int region;  // by its number among all
    int owner;   // a player of the map, -1 for none
};

// A map of some regions of the Earth. Its files lie in a folder of their own below Maps/.
struct MapPlan {
    std::string folder;
    Area area;                           // where units may move
    std::vector<PlannedRegion> regions;  // in the order in which the map numbers them
};

// What a plan makes of the Earth.
struct PlannedMap {
    PlannedMap(const Geography& geography, const MapPlan& plan);

    const Geography& geography;
    const MapPlan& plan;
    RegionCells regions;  // by their number on the map, carried out over the coastal waters
    std::vector<const CityRow*> cities;
    bool AreNeighbours(int a, int b) const;                             // by their numbers on the map
    int NumberOf(int region) const { return numbers[size_t(region)]; }  // NoRegion when it isn't on the map

  private:
    std::vector<int> numbers;
};

void WriteRegionFiles(const PlannedMap& map);
void WriteCities(const PlannedMap& map, const MovementLayers& layers);
// What the borders mean for the ways over land, and which regions touch.
void WriteConditionalMap(const PlannedMap& map, const MovementLayers& layers);
// Where units go ashore, and where they cross from one region into another.
void WriteLandingFile(const PlannedMap& map, const MovementLayers& layers);
void WriteHeights(const Geography& geography, const std::string& inputs, const std::string& name);
// The kinds of terrain, in the order in which map texts name them.
void WriteTerrain(const Geography& geography, const std::string& inputs, const std::string& name);
void WriteRasterFile(const std::string& name, int width, const std::vector<int32_t>& cells);
