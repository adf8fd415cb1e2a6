#pragma once

#include <vector>

struct Unit;

// New units come onto the map.

void PlaceUnitsAtCursor();    // those that the HUD holds
void UpdatePlacementGhost();  // while the map is drawn: it follows the mouse
// Takes the units out of the reserve and asks for them at the point, behind the unit to follow or inside the host.
void IssueMoveOrderForUnits(float x, float y, Unit& unit, const std::vector<Unit*>& companions, Unit* followTarget,
                            Unit* host);
void PrepareUnitForPlacement(Unit& unit, Unit* followTarget, float x, float y);
void PrepareUnitWithoutReserve(Unit& unit, Unit* followTarget, float x, float y);
