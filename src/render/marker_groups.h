#pragma once

#include <vector>

struct MapStruct;
struct ShownPlan;
struct Unit;
struct WorldState;

// Markers of units that would overlap on the screen gather in framed groups, which live for one frame. Their units
// count as not drawn: only the group shows them, and sets HoveredMarkerUnit.

void BuildMarkerGroups(const WorldState& world, const MapStruct& map);
void ClearMarkerGroups();
void FindHoveredMarker(bool takesMouse);
// Related types share a row, unless the player must see what one of them carries.
bool CanStackMarkers(const Unit& a, const Unit& b);

void DrawMarkerGroupFrames(const MapStruct& map);
void DrawMarkerGroups(const MapStruct& map);
void DrawMarkerGroupLabels(const ShownPlan& plan);

// The local player's living units whose rows lie inside the rectangle, for the selection box.
std::vector<Unit*> FindGroupedUnitsInBox(float left, float top, float right, float bottom);
