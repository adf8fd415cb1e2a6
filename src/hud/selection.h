#pragma once

#include <vector>

struct Unit;

// The one unit that is selected, whose orders and weapons the panels show; null without one.
Unit* GetSelectedUnit();
std::vector<Unit*> GetSelectedUnitList();  // of several selected units; empty while there is one
// The unit is about to go: nothing of the HUD may refer to it any more.
void ForgetUnitInHud(const Unit& unit);
