#pragma once

#include <vector>

#include "render/map_cells.h"
#include "render/occupation_shapes.h"

struct ALLEGRO_BITMAP;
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
// The picture has the red of each territory's player, from 1, in the pixels that show it.
void DrawOccupationAreas(const MapStruct& map, ALLEGRO_BITMAP* territoryNumbers);
