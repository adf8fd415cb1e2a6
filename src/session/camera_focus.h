#pragma once

struct Unit;

// The local player's new unit: selected, and shown when asked for.
void SelectUnitAndShow(Unit& unit, bool refill, bool bringIntoView);
