#pragma once

#include <vector>

struct Unit;

// The unit whose orders and weapons the panels show; null without one. Left alone, the HUD takes the first selected
// one.
Unit* GetSelectedUnit();
void SetHudSelectedUnit(Unit* unit);
std::vector<Unit*> GetSelectedUnitList();  // of several selected units; empty while there is one
void UpdateHudSelection();                 // with each frame, and before a click between two
// The unit is about to go: nothing of the HUD may refer to it any more.
void ForgetHudUnit(const Unit& unit);
