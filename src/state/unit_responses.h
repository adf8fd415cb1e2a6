#pragma once

struct Unit;

// Icons that confirm an order.
enum UnitResponse {
    StateDownResponse = 8,
    StateUpResponse = 9,
    SupplyResponse = 9,
    StopResponse = 10,
};
// Over the unit, or at the HUD's place for it.
void ShowUnitResponse(const Unit& unit, int icon, bool atUnit);
