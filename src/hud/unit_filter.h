#pragma once

struct Unit;

// Whether the map's unit filter lets the unit be seen.
bool PassesUnitFilter(const Unit& unit);
