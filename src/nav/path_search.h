#pragma once

struct GlobePoint;
struct GreatCircleArc;
struct GridSegment;
struct MapStruct;
struct Route;
struct Unit;
struct UnitType;

// Player -1 and no type: what anybody may pass. False without a way.
bool FindPath(Route& route, const MapStruct& map, const GlobePoint& from, const GlobePoint& to, int player,
              const UnitType* type, bool allowGeneral, bool includeEnemies);
bool FindPathForUnit(Route& route, const MapStruct& map, const GlobePoint& from, const GlobePoint& to, const Unit* unit,
                     bool allowGeneral, bool includeEnemies);

// What stands in the way of a straight move in a movement layer; null when it is free.
const GridSegment* FindBlockingSegment(const MapStruct& map, const GreatCircleArc& arc, int layer);

void TruncateToLength(Route& route, float length);
