#pragma once

#include <vector>

#include "render/map_cells.h"
#include "render/occupation_shapes.h"

struct MapStruct;
struct WorldState;

// Land of a player that units of others hold, worked out on a thread of its own. For the main thread.

void StartOccupationAreaThread();
void StopOccupationAreaThread();
// When a game begins.
void ResetOccupationAreas();

// What the local player knows to be in foreign land, and who stands up to it.
std::vector<OccupationSource> CollectOccupationSources(const WorldState& world);
// Once a frame: hands a new tick of the displayed world to the thread, and takes over what that has finished.
void UpdateOccupationAreas();
bool HasOccupationAreas(int player);
bool ShowsOccupationAreas(const MapStruct& map, int player);  // in the view
const MapCells& GetOccupiedCells(int player);                 // where they lie
void DrawOccupationAreas(const MapStruct& map, int player);
