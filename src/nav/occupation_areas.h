#pragma once

struct MapStruct;

// Land of a player that units of others hold, worked out on a thread of its own.
bool HasOccupationAreas(int player);
void DrawOccupationAreas(const MapStruct& map, int player);
