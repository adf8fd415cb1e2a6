#pragma once

struct GlobePoint;
struct MapStruct;
struct Unit;
struct UnitOrder;

// What units have been told to do, as lines on the ground and icons at their ends.

void DrawOrders(Unit& unit, const MapStruct& map);
// From the point to where a launch is aimed.
void DrawOrderTargetLine(const Unit& unit, const MapStruct& map, const GlobePoint& from, const UnitOrder& order,
                         bool withRing);
void DrawOrderTargetIcons(const Unit& unit, const MapStruct& map);
void DrawFormationLeaderRing(const Unit& unit, const MapStruct& map);
// What the plan that is open has in store for the unit.
void DrawWarPlanTargetLines(const Unit& unit, const MapStruct& map);
void DrawWarPlanTargetIcons(Unit& unit, const MapStruct& map);
