#pragma once

#include <string>

#include "geography.h"

// A map of the regions named, or of all. Its files lie in a folder of their own below Maps/.
struct MapPlan {
    std::string folder;
    std::vector<int> regions;          // by number in regions.tsv; the map numbers them in this order
    std::vector<std::string> nations;  // in the order of the map's players
};

void WriteMovementLayers(const Geography& geography, const std::string& folder);
void WriteRegionFiles(const Geography& geography, const MapPlan& plan);
void WriteCities(const Geography& geography, const MapPlan& plan);
