#pragma once

#include <vector>

struct Unit;

// New units come onto the map.

// Takes the units out of the reserve and asks for them at the point, behind the unit to follow or inside the host. Only
// the head world keeps these very units; elsewhere copies come back, and the caller frees his.
void IssueMoveOrderForUnits(float x, float y, Unit& unit, const std::vector<Unit*>& companions, Unit* followTarget,
                            Unit* host);
void PrepareUnitForPlacement(Unit& unit, Unit* followTarget, float x, float y);
void PrepareUnitWithoutReserve(Unit& unit, Unit* followTarget, float x, float y);
void PutOnPoint(Unit& unit, float x, float y);
