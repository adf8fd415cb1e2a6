#include "session/view/game_mouse.h"

#include "core/files/settings.h"
#include "graph/display.h"
#include "graph/sound.h"
#include "hud/game_hud.h"
#include "hud/hud.h"
#include "hud/hud_input.h"
#include "hud/units/group_selection.h"
#include "hud/units/panel_toggles.h"
#include "hud/units/selection.h"
#include "menus/tutorial/tutorial.h"
#include "render/marker_groups.h"
#include "render/unit_display.h"
#include "render/unit_view.h"
#include "rules/units/states.h"
#include "session/game_sounds.h"
#include "session/view/event_log_panel.h"
#include "session/view/order_input.h"
#include "session/view/placement_cursor.h"
#include "session/view/view_input.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/input.h"
#include "units/unit_group.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"

namespace {

// A run of the wheel stays with what it began on, until the mouse moves or a key opens or closes something.
enum class WheelUse { Undecided, Hud, Zoom } Wheel;

bool Overlaps(const Unit& unit, ScreenPoint from, ScreenPoint to) {
    const Box box = BoxOf(unit);
    return unit.DrawState.drawn && box.x <= float(to.x) && box.Right() >= float(from.x) && box.y <= float(to.y) &&
           box.Bottom() >= float(from.y);
}

// Own units whose marks touch the rectangle, also inside a group of marks. Its rows count when they lie within, or
// stick out by less than `overhang`.
std::vector<Unit*> FindOwnUnitsIn(ScreenPoint from, ScreenPoint to, float overhang = 0) {
    std::vector<Unit*> found = FindGroupedUnitsInBox(float(from.x) - overhang, float(from.y) - overhang,
                                                     float(to.x) + overhang, float(to.y) + overhang);
    for (const UnitNode& node : displayWorld->units) {
        Unit* unit = node.unit;
        if (IsUnitOwnedByLocalPlayer(*unit) && IsOperational(*unit) && Overlaps(*unit, from, to) &&
            std::ranges::find(found, unit) == found.end())
            found.push_back(unit);
    }
    return found;
}

void ToggleSelection(Unit& unit) {
    if (unit.Selected)
        Deselect(unit);
    else
        Select(unit, true);
}

void SelectAllOfType(const UnitType& type) {
    std::vector<Unit*> units;
    if (DoubleClickSelectsVisibleOnly)
        units = FindOwnUnitsIn({0, 0}, {DisplaySize.width, DisplaySize.height}, float(DisplaySize.width));
    else
        for (const UnitNode& node : GetCurrentWorld()->units) units.push_back(node.unit);
    for (Unit* unit : units)
        if (IsUnitOwnedByLocalPlayer(*unit) && IsStateVariantOf(*unit->Type, type)) Select(*unit, false);
}

void SelectAtCursor(bool doubleClick) {
    Unit* unit = GetLiveHoveredHudUnit();
    CloseAllHudPanels();
    // A second click on a leader takes his group along.
    const bool wholeGroup = unit && unit->Selected && unit->Group && unit->Group->leader == unit &&
                            IsUnitOwnedByLocalPlayer(*unit) && !AllSelected(*unit->Group);
    if (!IsCtrlDown()) ClearUnitSelection();
    if (!unit) return;
    PlaySoundEffect(SelectSound);
    if (doubleClick && IsUnitOwnedByLocalPlayer(*unit))
        SelectAllOfType(*unit->Type);
    else if (IsCtrlDown())
        ToggleSelection(*unit);
    else if (wholeGroup)
        SelectMembers(*unit->Group);
    else
        Select(*unit, true);
}

bool HasOwnSelection() {
    const Unit* selected = GetSelectedUnit();
    return selected && IsUnitOwnedByLocalPlayer(*selected);
}

void HandleLeftClick(const InputRecord& event, bool pointerOnHud) {
    if (GetPlacementUnit() && !IsMouseOverHud()) return PlaceUnitsAtCursor();
    if (pointerOnHud || IsInAutoPauseGrace() || !CheckTutorialControlAllowed(TutorialControl::SelectUnit)) return;
    const bool isToolOpen = IsAnyHudToolOpen(GetHudPanelToggles());
    if (HasOwnSelection() && (isToolOpen || !GetOrderPreviews().empty())) {
        OrderByLeftClick();
        SetMouseCursor(CursorStandard);
    } else if (!isToolOpen) {
        // What can't be attacked is selected instead, and the pointer has no more reason to say why.
        const std::string refusal = GetMouseCursor() == CursorDisabled ? ExplainNoPreview() : "";
        SelectAtCursor(event.Is(DoubleClick));
        if (!refusal.empty()) RefuseClick(refusal);
    }
}

void HandleWheel(int steps) {
    if (Wheel != WheelUse::Zoom && IsMouseOverHud() && !GetPlacementUnit() &&
        (RouteWheelToLogs(steps) || HandleHudMouseWheel(steps)))
        Wheel = WheelUse::Hud;
    if (Wheel == WheelUse::Hud) return;
    Wheel = WheelUse::Zoom;
    ZoomByWheel(steps);
}

// Where the borders of the screen don't scroll the map, they pull out the panels.
void OpenPanelAtBorder() {
    if (ScrollWithMouseAtScreenBorderMainScreen || LocalPlayer < 0 || IsAnySidePanelShown() || Drags.map || Drags.box)
        return;
    const auto [x, y] = Input.mouse;
    const bool belowTopBar = float(y) > 150 * UIScale.y;
    if (IsMouseOverSpeedDial() || GetPlacementUnit()) return;
    if (x >= DisplaySize.width - 1 && belowTopBar && MayOpenProduction(false))
        OpenRightPanel();
    else if (x <= 0 && belowTopBar && MayOpenResearch(false))
        OpenLeftPanel();
    else if (y >= DisplaySize.height - 1 && MayOpenDiplomacy(false))
        OpenDiplomacyPanel();
}

// True when the release ends a drag, and so is no click.
bool EndsDrag(const InputRecord& event) {
    bool& leftDrag = ScrollMapWithLeftClick ? Drags.map : Drags.box;
    bool& middleDrag = ScrollMapWithLeftClick ? Drags.box : Drags.map;
    return (event.Is(LeftUp) && std::exchange(leftDrag, false)) ||
           (event.Is(MiddleUp) && std::exchange(middleDrag, false));
}

}  // namespace

void EndWheelRun() { Wheel = WheelUse::Undecided; }

void HandleGameMouseEvent(const InputRecord& event, bool& pointerOnHud) {
    if (!Drags.map && !Drags.box && HandleHudKey(event)) {
        pointerOnHud = true;
        return;
    }
    OpenPanelAtBorder();
    if (!event.Is(WheelTurned) || event.Is(MouseMoved)) EndWheelRun();
    if (event.Is(WheelTurned)) {
        if (event.wheelZ) HandleWheel(event.wheelZ);
        return;
    }
    if (EndsDrag(event) || !event.IsAction()) return;
    if (event.Is(RightUp) && GetPlacementUnit()) return EndPlacement(true);

    if (HandleHudMouseEvent(&event)) {
        pointerOnHud = true;
    } else if (event.Is(LeftUp)) {
        HandleLeftClick(event, pointerOnHud);
    } else if (event.Is(RightUp) && (!pointerOnHud || IsGroupListUnderMouse()) && HasOwnSelection() &&
               !IsInAutoPauseGrace()) {
        SetMouseCursor(CursorStandard);
        OrderByRightClick();
    }
}

void SelectUnitsInBox() {
    if (!CheckTutorialControlAllowed(TutorialControl::SelectUnit)) return;
    if (!IsCtrlDown() && !IsShiftDown()) ClearUnitSelection();
    ScreenPoint from, to;
    GetSelectionBox(from, to);
    for (Unit* unit : FindOwnUnitsIn(from, to)) {
        if (IsCtrlDown() && unit->Selected)
            Deselect(*unit);
        else
            Select(*unit, false);
    }
}

bool ArrivalIsSelected = false;

void ClearUnitSelection() {
    ArrivalIsSelected = false;
    if (WorldState* world = GetCurrentWorld())
        for (const UnitList* list : {&world->units, &world->missiles})
            for (const UnitNode& node : *list) node.unit->Selected = false;
    if (CurrentMap)
        for (const auto& city : CurrentMap->Cities)
            if (city->CityUnit.reference) city->CityUnit.reference->Selected = false;
    SetHudSelectedUnit(nullptr);
    ClearOrderPreview();
}
