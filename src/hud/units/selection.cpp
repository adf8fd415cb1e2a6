/*
 * Keeps the HUD's idea of what is selected in step with the Selected flags of the units. Each
 * update first settles the one unit that the panels show, then rebuilds the list of several
 * selected units. A unit set from outside lasts only while its flag is set, as the next update
 * drops it otherwise. The HUD holds plain pointers, so a unit must be forgotten here before it is
 * destroyed.
 */
#include "hud/units/selection.h"

#include <algorithm>
#include <utility>

#include "hud/game_hud.h"
#include "hud/hud.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/players_hand.h"
#include "state/units/questions.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_removal.h"

Unit* GetSelectedUnit() { return HudExists() ? TheHud().selectedUnit : nullptr; }
std::vector<Unit*> GetSelectedUnitList() { return HudExists() ? TheHud().selection : std::vector<Unit*>(); }

void SetHudSelectedUnit(Unit* unit) {
    if (HudExists()) TheHud().selectedUnit = unit;
}

namespace {

// A selected host stands in for the unit it carries. Cities come last, when no selected unit of
// the local player is found.
Unit* FindFirstSelectedUnit() {
    for (const UnitNode& node : displayWorld->units) {
        Unit& unit = *node.unit;
        if (unit.Selected && unit.Owner == LocalPlayer) return unit.Host && unit.Host->Selected ? unit.Host : &unit;
    }
    for (const auto& city : CurrentMap->Cities)
        if (city->CityUnit.reference && city->CityUnit.reference->Selected) return city->CityUnit.reference;
    return nullptr;
}

void AdoptSelectedUnit(GameHud& hud) {
    if (hud.selectedUnit && !hud.selectedUnit->Selected) hud.selectedUnit = nullptr;
    if (!hud.selectedUnit) hud.selectedUnit = FindFirstSelectedUnit();
    // A city gives way to those who can be sent.
    if (hud.selectedUnit && hud.selectedUnit->City)
        if (Unit* first = FindFirstSelectedUnit(); first && !first->City) hud.selectedUnit = first;
    // Deselected as well, or the next update would find the city again.
    if (Unit* unit = hud.selectedUnit; unit && unit->City && unit->City->IsInUnownedRegion()) {
        Deselect(*unit);
        hud.selectedUnit = nullptr;
    }
}

void CollectSelection(GameHud& hud) {
    hud.selection.clear();
    for (const UnitNode& node : displayWorld->units)
        if (node.unit->Selected && node.unit->Owner == LocalPlayer && IsOperational(*node.unit))
            hud.selection.push_back(node.unit);
    // A single unit is left to selectedUnit, so an empty list means one unit or none.
    if (hud.selection.size() == 1) hud.selection.clear();
    // The most valuable types first.
    std::ranges::stable_sort(hud.selection, {},
                             [](const Unit* unit) { return std::pair(-unit->Type->ProductionCost, unit->Type->Id); });
}

}  // namespace

void UpdateHudSelection() {
    if (!HudExists() || !displayWorld || LocalPlayer < 0) return;
    AdoptSelectedUnit(TheHud());
    CollectSelection(TheHud());
}

// The hand is cleared before the test for the HUD, because it may hold the unit even without one.
void ForgetHudUnit(const Unit& unit) {
    if (TheHand.selected == &unit) TheHand.selected = nullptr;
    std::erase(TheHand.reserve, &unit);
    if (!HudExists()) return;
    GameHud& hud = TheHud();
    InfoPanelHover& hover = hud.info.hover;
    for (Unit** reference : {&hud.selectedUnit, &hud.hoveredUnit, &hud.highlightedUnit, &hover.panelUnit,
                             &hover.hostedUnit, &hover.listUnit})
        if (*reference == &unit) *reference = nullptr;
    std::erase(hud.selection, &unit);
    std::erase(hud.placement.companions, &unit);
    if (hud.placement.ghost == &unit) EndPlacement(false);
}
