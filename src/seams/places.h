#pragma once

// "ai" answers, from its table of the map's places: a map is sorted once for everybody.

#include <cstdint>
#include <vector>

struct MapStruct;
struct Unit;
struct Vec2;

void RefreshAIRegionData(const MapStruct& map);  // the regions may have other owners

// Places in a region where a player may put land units, with a view to the region's owner.
std::vector<Vec2> CollectAILandPoints(int region, int player, int owner);
// Areas of the water layer off the region's ports.
void CollectNavalBaseWaterAreas(const MapStruct& map, int region, std::vector<int32_t>& areas);
// The naval base to which the ship has the shortest way, if possible one where none of the others is going. False
// without any.
bool FindNearestNavalBase(const Unit& ship, const std::vector<Unit*>& others, Vec2& place);
