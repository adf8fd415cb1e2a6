#pragma once

#include <vector>

struct Unit;

// New units come onto the map.

void PlaceUnitsAtCursor();      // those that the HUD holds
int GetPlacementCursorShape();  // what a click would do with them; -1: put them down
void UpdatePlacementGhost();    // while the map is drawn: it follows the mouse
// Takes the units out of the reserve and asks for them at the point, behind the unit to follow or inside the host. Only
// the head world keeps these very units; elsewhere copies come back, and the caller frees his.
void IssueMoveOrderForUnits(float x, float y, Unit& unit, const std::vector<Unit*>& companions, Unit* followTarget,
                            Unit* host);
void PrepareUnitForPlacement(Unit& unit, Unit* followTarget, float x, float y);
void PrepareUnitWithoutReserve(Unit& unit, Unit* followTarget, float x, float y);
