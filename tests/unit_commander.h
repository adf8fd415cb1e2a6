/*
 * Plays a player by setting the state that his mouse and keys would leave behind, and then calling
 * the handlers of the interface. Each call of Act is one round: it holds keys at random, then
 * either places units from the reserve or selects some and gives them a command, and finally
 * releases the keys and the selection. The rounds share the global input, the HUD, the current map
 * and the reference world. Choices come from one seeded generator, so the same seed and the same
 * course of the world repeat a run.
 */
#pragma once

// Gives units every command that a player has, through the functions that his clicks call: the buttons of the command
// panel, the controls of the panel of the selected unit, clicks on the map with the left and the right button, with and
// without Shift and Control, and units from the reserve. Whom and when it meets is up to chance.

#include <random>

#include <allegro5/keycodes.h>

#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "hud/units/command_panel.h"
#include "hud/units/group_selection.h"
#include "hud/units/info_panel_rows.h"
#include "hud/units/selection.h"
#include "rules/missiles/missile_list.h"
#include "rules/technologies/research.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "session/view/game_mouse.h"
#include "session/view/order_input.h"
#include "session/view/placement_cursor.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "ui/input.h"
#include "units/selection_group.h"
#include "units/unit_queries.h"

class UnitCommander {
  public:
    explicit UnitCommander(unsigned seed) : m_random(seed) {}

    // Some of each type, and all that they need. Before the head world is made.
    static void GiveForces(int player) {
        constexpr int OfEach = 3;
        // Sets each technology to its full points, so that no unit or weapon is held back by
        // research.
        for (Technology* technology : Technologies.all) SetTechnologyProgress(*technology, player, technology->points);
        PlayerWorldState& state = referenceWorld->players[player];
        // Leaves out companion missiles, the city unit and types that are only another state of a
        // base type. The reserve so holds each unit once, under its base type.
        for (UnitType* type : UnitTypes())
            if (!type->CompanionMissile && type != CityUnitType && GetBaseStateType(*type) == type)
                AddUnitTypeCount(state.AvailableUnits, type, OfEach);
        for (MissileType* type : MissileTypes()) AddMissilesToList(state.AvailableMissiles, type, 10 * OfEach);
        // Comes last, because it works from the technologies and stocks set above.
        RecomputeProjectedValues(player);
    }

    void Act() {
        if (!HudExists()) ResetHud();
        HoldKeys(true);
        OneIn(6) ? PlaceUnits() : CommandUnits();
        // Sets both keys back to 0, so that nothing outside the round finds Shift or Control held.
        HoldKeys(false);
        ClearUnitSelection();
    }

  private:
    bool OneIn(unsigned n) { return m_random() % n == 0; }
    // n must be above zero, as the remainder by zero is undefined; callers check for empty lists
    // first.
    int Below(int n) { return int(m_random() % unsigned(n)); }
    template <class T>
    T Pick(const std::vector<T>& choices) {
        // An empty list gives a null pointer for pointer types, so callers must check either the
        // list or the result.
        return choices.empty() ? T() : choices[m_random() % choices.size()];
    }

    void HoldKeys(bool down) {
        // Each key is held with a chance of one in three, independently of the other. When
        // releasing, no random number is drawn.
        for (int key : {ALLEGRO_KEY_LSHIFT, ALLEGRO_KEY_LCTRL}) Input.keyDownTick[key] = down && OneIn(3);
    }

    // Built anew at each call, since units come and go between rounds. Units that aren't
    // operational are left out.
    static std::vector<Unit*> List(auto&& isWanted) {
        std::vector<Unit*> units;
        for (const UnitNode& node : referenceWorld->units)
            if (IsOperational(*node.unit) && isWanted(*node.unit)) units.push_back(node.unit);
        return units;
    }
    static bool IsOwn(const Unit& unit) { return unit.Owner == LocalPlayer; }

    // The mouse points at a unit, beside it, at a city or into the blue.
    void PointAtSomething() {
        // Takes in all own units and about a quarter of the others, so that both friends and
        // strangers become targets.
        Unit* unit = Pick(List([this](const Unit& other) { return IsOwn(other) || OneIn(4); }));
        City& city = *CurrentMap->Cities[m_random() % CurrentMap->Cities.size()];
        // Also the way out when no unit was found: a city has a unit of its own to point at. The
        // map must hold at least one city.
        if (!unit || OneIn(4)) unit = city.CityUnit.reference;
        const float farthest = OneIn(4) ? 0.05f : 0.004f;
        // Half the time exactly on the unit, otherwise up to farthest to either side. A draw of
        // 500 gives 0.5 - 1 = -0.5, which with 0.004 makes -0.002.
        const float aside = OneIn(2) ? 0 : farthest * (float(Below(2001)) / 1000 - 1);
        PointAt({unit->Position.mapX + aside, unit->Position.mapY + aside * (OneIn(2) ? 1 : -1)});
        // A unit is hovered only when the mouse is exactly on it and the player owns or knows it.
        // Otherwise the pointer is cleared, so none remains from an earlier round.
        TheHud().hoveredUnit = aside == 0 && (IsOwn(*unit) || IsKnown(*unit)) ? unit : nullptr;
    }
    static void PointAt(const GlobePoint& place) {
        MapStruct& map = *CurrentMap;
        map.GlobeView = map.TerrainView = false;
        map.FlatMapWidth = 40960;
        map.FlatMapHeight = 20480;
        map.GlobeRadius = 1000;
        // The mouse stays at the origin and the map is moved under it. With mapX 0.25 the shift is
        // -10240, which brings that place to x 0.
        Input.mouse = {};
        map.MapShiftX = -place.mapX * map.FlatMapWidth;
        map.MapShiftY = -place.mapY * map.FlatMapHeight - map.FlatMapOffsetY;
    }

    // ---- The selection ----

    void ChooseUnits() {
        ClearUnitSelection();
        const std::vector<Unit*> own = List(IsOwn);
        Unit* first = Pick(own);
        if (!first) return;
        Select(*first, OneIn(2));
        // The sixth value has no case and leaves the single unit selected.
        switch (Below(6)) {
            case 0:
                // Up to seven more. The same unit may be picked twice, and the list can't be empty
                // here, because first came from it.
                for (int more = Below(8); more > 0; more--) Select(*Pick(own), false);
                break;
            case 1:
                if (first->Group) SelectMembers(*first->Group);
                break;
            case 2:
                for (Unit* unit : own)
                    if (unit->Type == first->Type) Select(*unit, false);
                break;
            case 3:
                AssignSelectionGroup(Below(9));
                break;
            case 4:
                if (!SelectSelectionGroup(Below(9))) ClearSelectionGroupByNumber(Below(9));
                break;
        }
        // Brings the HUD in line with the new selection; CommandUnits reads selectedUnit from it
        // right afterwards.
        UpdateHudSelection();
    }

    void CommandUnits() {
        ChooseUnits();
        GameHud& hud = TheHud();
        if (!hud.selectedUnit) return;
        PointAtSomething();
        CloseAllHudPanels();
        // Of eight rounds, on average two give a right click, one uses the panel of the unit and
        // five press a command button.
        switch (Below(8)) {
            case 0:
            case 1:
                return OrderByRightClick();
            case 2:
                return UsePanel(hud, *hud.selectedUnit);
            default:
                return PressButton(hud, *hud.selectedUnit);
        }
    }

    // One that acts at once, or one that arms a command for the click on the map.
    void PressButton(GameHud& hud, Unit& unit) {
        // Must come first: which buttons are locked depends on this unit.
        FillCommandPanel(unit, hud.toggles);
        std::vector<int> buttons = {-1};  // none: the click says it all
        for (int button = 0; button < PanelButtonCount; button++)
            if (!hud.toggles.IsLocked(button)) buttons.push_back(button);
        hud.toggles.hovered = Pick(buttons);
        HandleUnitPanelToggleClick(hud.toggles, true);
        // Follows the button, so that the preview already knows the armed command when the click
        // on the map is handled.
        BuildOrderPreview();
        OrderByLeftClick();
    }

    // A click on one of the controls in the panel of the unit.
    void UsePanel(GameHud& hud, Unit& unit) {
        // Clears what an earlier round left, so that the click below meets only the control chosen
        // now.
        InfoPanelHover& hover = hud.info.hover = {};
        hover.panelUnit = &unit;
        switch (Below(7)) {
            case 0:
                // Keeps deleting rare, at one in 56 uses of the panel; otherwise the forces would
                // soon melt away.
                if (!OneIn(8)) break;
                hud.info.deleteLatch = hover.deleteButton = true;
                break;
            case 1:
                if (!unit.Type->Patrol.empty()) hover.patrol = Below(int(unit.Type->Patrol.size()));
                break;
            case 2:
                // Gives 1, 2 or 4, a single bit for one of three options.
                hover.option = 1 << Below(3);
                break;
            case 3:
                hover.warPlan = Below(5);
                break;
            case 4:
                ChooseWeapons(hud, unit);
                break;
            case 5:
                if (!unit.Hosted.empty()) hover.hostedUnit = unit.Hosted[m_random() % unit.Hosted.size()].unit;
                if (hover.hostedUnit) hud.info.expandedHostedType = hover.unitType = hover.hostedUnit->Type;
                break;
            case 6:
                if (!unit.Missiles.empty()) hover.switchMissile = unit.Missiles[m_random() % unit.Missiles.size()].type;
                break;
        }
        // Also called when nothing was chosen, for example with no missiles aboard: then the click
        // falls on an empty part of the panel.
        HandleUnitPanelMouse(hud, {.click = true});
    }

    void ChooseWeapons(GameHud& hud, Unit& unit) {
        std::vector<UnitType*> types = {unit.Type};
        // A type is listed once per guest, so a common one is picked more often.
        for (const HostedEntry& guest : unit.Hosted) types.push_back(guest.unit->Type);
        UnitType* type = Pick(types);
        const std::vector<WeaponConfig*> configs = ListAvailableConfigs(*type, unit.Owner);
        if (configs.empty()) return;
        hud.info.hover.config = Pick(configs);
        hud.info.expandedConfigType = hud.info.hover.unitType = type;
    }

    // ---- The reserve ----

    void PlaceUnits() {
        constexpr int MostUnits = 45;
        const UnitTypeCountList& reserve = referenceWorld->players[LocalPlayer].AvailableUnits;
        // Stops at 45 own operational units, so that the world doesn't fill up over a long run.
        if (reserve.empty() || List(IsOwn).size() >= MostUnits) return;
        UnitType* type = reserve[m_random() % reserve.size()].type;
        // Many places are unfit for a given type, so up to 30 are tried, each with a fresh ghost.
        for (int attempt = 0; attempt < 30; attempt++) {
            PointAtSomething();
            StartPlacementGhost(type);
            if (!GetPlacementUnit()) return;
            UpdatePlacementGhost();
            PlaceUnitsAtCursor();
            // The ghost is gone once the placement is done with; if it is still there, this place
            // was refused.
            if (!GetPlacementUnit()) return;
            // Ends this attempt before the next one starts its own, and leaves no ghost behind
            // after the last.
            EndPlacement(true);
        }
    }

    std::mt19937 m_random;
};
