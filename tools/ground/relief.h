#pragma once

#include <string>

#include "grid.h"
#include "outlines.h"

// The meshes that lift the tiles of one level off the map, with their lists, into "HEIGHT_MESH" of the tile set's
// folder. Heights are metres. `rowStep` says how much narrower a row's tiles are for the globe.
void WriteRelief(const Grid& heights, const Outlines& coasts, const std::string& folder, int level,
                 int (*rowStep)(int level, int row));
