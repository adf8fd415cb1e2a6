#pragma once

#include <vector>

#include "state/map/region.h"
#include "state/map/renames.h"

class FileStruct;
struct BorderSet;
struct MapStruct;

// The map's region files. The border lines that the definitions name move from the given set into the regions.
void ReadRegionDefinitions(const char* name, BorderSet& lines, RegionList& regions);
void ReadRegionRemap(const char* name, RegionList& regions, NamePairList& renames,
                     std::vector<RegionVariant>& variants);
void WriteRegionRemapFile(const char* name, const std::vector<RegionVariant>& variants);
// The same form for the live regions of a save, with what happened to them.
void WriteRegionState(FileStruct& file, const MapStruct& map);
