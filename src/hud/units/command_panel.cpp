#include "hud/units/command_panel.h"

#include <algorithm>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "hud/units/panel_toggles.h"
#include "hud/units/selection.h"
#include "render/unit_display.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "session/view/camera_focus.h"
#include "state/player.h"
#include "state/unit_responses.h"
#include "state/units/unit.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/motion.h"
#include "units/orders/new_orders.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

enum {
    NoText = -1,
    LaunchText = 2000,
    AttackText = 2004,
    MoveText = 2005,
    FollowText = 2006,
    LoadMissilesText = 2060,
    RelocateText = 2063,
    LoadAircraftText = 2067,
    NothingToLoadText = 2081,
    CancelOrdersText = 2090,
    LoadingText = 2604,
    LoadWarheadsText = 2607,
    LoadForGuestsText = 2608,
    ReturnToHostText = 2697,
    RecallText = 3132,
    CantMoveText = 3510,
    NoWeaponsText = 3540,
    CantFollowText = 3541,
    CantChangeHereText = 3542,
    FullyLoadedText = 3543,
    HangarFullText = 3544,
    NoOrdersText = 3545,
    NobodyOutText = 3546,
    NobodyAboardText = 3547,
    StillFollowsText = 3725,
};

// ---- What a unit can do ----

bool CanMove(const Unit& unit) { return IsMobile(*unit.Type); }
// A field that only surrounds it is no weapon to attack with.
bool CanAttack(const Unit& unit) {
    return unit.Type->HostingSlotCount > 0 || std::ranges::any_of(unit.Missiles, [](const MissileLoadEntry& weapon) {
               return weapon.type->CanBeUsedAgainst != 0 || !weapon.type->SpecificTargets.empty();
           });
}
bool CanTakeFollowOrder(const Unit& unit) { return IsImmobileSurfaceType(*unit.Type); }
bool HasOrders(const Unit& unit) { return !GetLatestOrders(unit).empty(); }
// The first press ends the way, the next one the following.
bool WouldStillFollow(const Unit& unit) {
    const OrderList& orders = GetLatestOrders(unit);
    const auto follows = std::ranges::count(orders, int(otFollow), &UnitOrder::kind);
    return follows > 0 && follows < std::ssize(orders);
}
bool HasLaunchedUnits(const Unit& unit) { return !unit.LaunchedHosted.empty(); }

template <UnitType* UnitType::*Form>
bool CanChangeForm(const Unit& unit) {
    const UnitType* form = GetTypeAfterStateOrders(unit)->*Form;
    return form && CanOperateAsType(unit, *form);
}

// It can sail to where there are supplies.
bool ReachesStockpile(const Unit& unit) { return unit.Type->CanAccessWeaponStockpile || IsInSupplyArea(unit); }
bool ReachesReserve(const Unit& unit) {
    return unit.Type->CanAccessUnitStockpile || IsInSupplyArea(unit) || IsShip(unit);
}

// A base may order warheads ahead, full or not.
bool OrdersWarheads(const Unit& unit) {
    return !MovesByItself(*unit.Type) &&
           (FindHostedConfigMissile(unit) || (unit.ConfigUsed && FindBuildableMissile(*unit.ConfigUsed, unit.Owner)));
}
bool WantsMissiles(const Unit& unit) {
    return (NeedsResupply(unit) || OrdersWarheads(unit)) && !(unit.State & WaitsForMissiles);
}
bool CanResupplyHere(const Unit& unit) { return WantsMissiles(unit) && ReachesStockpile(unit); }
bool CanTakeGuests(const Unit& unit) {
    return HasFreeHangarSpace(unit) && ReachesReserve(unit) && !(unit.State & WaitsForGuests);
}

// ---- Commands ----

// The selected unit has passed the test of its button; the others of the selection take part if they can.
template <class Action>
void ForSelection(bool (*isPossible)(const Unit&), Action action) {
    Unit* selected = GetSelectedUnit();
    if (selected) action(*selected);
    for (Unit* unit : GetSelectedUnitList())
        if (unit != selected && isPossible(*unit)) action(*unit);
}

void ResupplySelectedUnits() {
    ForSelection(CanResupplyHere, [](Unit& unit) { RequestResupply(unit, &unit == GetSelectedUnit()); });
}

void FillSelectedHosts() {
    ForSelection(CanTakeGuests, [](Unit& unit) {
        if (!HasFreeHangarSpace(unit)) return;
        FillHostedUnits(unit, {.order = true});
        ShowUnitResponse(unit, SupplyResponse, true);
    });
}

void RecallForSelectedUnits() { ForSelection(HasLaunchedUnits, RecallLaunchedHosted); }

// ---- The buttons ----

struct ButtonRule {
    PanelButton button;
    int text;
    SkinElement icon;
    int refusal;  // while it isn't possible
    bool (*isPossible)(const Unit&);
    void (*action)() = nullptr;
};
constexpr ButtonRule ButtonRules[] = {
    {MoveButton, MoveText, Main2_IconMove, CantMoveText, CanMove},
    {AttackButton, AttackText, Main2_IconAttack, NoWeaponsText, CanAttack},
    {FollowButton, FollowText, Main2_IconFollow, CantFollowText, CanTakeFollowOrder},
    {StateUpButton, NoText, Main2_IconShiftUp, CantChangeHereText, CanChangeForm<&UnitType::HighState>,
     PressStateUpButton},
    {StateDownButton, NoText, Main2_IconShiftDown, CantChangeHereText, CanChangeForm<&UnitType::LowState>,
     PressStateDownButton},
    {ResupplyButton, NoText, Main2_IconAddMissiles, FullyLoadedText, CanResupplyHere, ResupplySelectedUnits},
    {FillHostedButton, LoadAircraftText, Main2_IconAddAircraft, HangarFullText, CanTakeGuests, FillSelectedHosts},
    {StopButton, CancelOrdersText, Main2_IconCancelOrders, NoOrdersText, HasOrders, StopSelectedUnits},
    {RecallButton, RecallText, Main2_IconReturnToBase, NobodyOutText, HasLaunchedUnits, RecallForSelectedUnits},
};

const char* ExplainLoading(bool needed, bool waiting, bool possible) {
    if (!needed || (possible && !waiting)) return "";
    return GetUIString(waiting ? LoadingText : NothingToLoadText);
}

// One unit alone gets buttons that speak of it.
void RefineForSingleUnit(const Unit& unit, HudPanelToggles& panel) {
    const UnitType& type = *unit.Type;
    auto& commands = panel.commands;
    if (GetDisassembleTime(type, unit.Owner) > 0) {
        commands[MoveButton].label = GetUIString(RelocateText);
        commands[MoveButton].locked = false;
    }
    if (type.HighState) commands[StateUpButton].label = GetUIString(type.HighStateStringIDX);
    if (type.LowState) commands[StateDownButton].label = GetUIString(type.LowStateStringIDX);

    const bool supplied = ReachesStockpile(unit) || IsShip(unit);
    PanelCommand& resupply = commands[ResupplyButton];
    resupply.label = GetUIString(FindHostedConfigMissile(unit) ? LoadForGuestsText
                                 : OrdersWarheads(unit)        ? LoadWarheadsText
                                                               : LoadMissilesText);
    resupply.locked = !WantsMissiles(unit) || !supplied;
    resupply.description = ExplainLoading(NeedsResupply(unit), unit.State & WaitsForMissiles, supplied);
    commands[FillHostedButton].description =
        ExplainLoading(HasFreeHangarSpace(unit), unit.State & WaitsForGuests, ReachesReserve(unit));
    for (PanelButton button : {ResupplyButton, FillHostedButton})
        if (!commands[button].description.empty()) commands[button].refusal = commands[button].description;

    if (type.Slave && unit.Host)
        commands[StopButton].label = FormatText(GetUIString(ReturnToHostText), GetDisplayName(*unit.Host));
    if (unit.State & (WaitsForGuests | WaitsForMissiles)) commands[StopButton].locked = false;
}

void FillLaunchButtons(const Unit& unit, HudPanelToggles& panel) {
    const std::vector<HostedTypeCount> types = ListHostedUnitTypes(unit, LaunchButtonCount, true, false);
    for (size_t i = 0; i < LaunchButtonCount; i++) {
        PanelCommand& command = panel.commands[FirstLaunchButton + i];
        command.label = GetUIString(LaunchText);
        command.refusal = GetUIString(NobodyAboardText);
        if (i >= types.size()) continue;
        command.locked = types[i].count <= 0;
        command.sound = types[i].type->LaunchMeSoundUI;
    }
}

}  // namespace

void ResetCommandPanel(HudPanelToggles& panel) { panel.commands = {}; }

void FillCommandPanel(Unit& unit, HudPanelToggles& panel) {
    ResetCommandPanel(panel);
    if (unit.Owner != LocalPlayer || unit.City || unit.MissileType) return;
    const std::vector<Unit*> selection = GetSelectedUnitList();
    for (const ButtonRule& rule : ButtonRules) {
        PanelCommand& command = panel.commands[rule.button];
        command.label = rule.text == NoText ? "" : GetUIString(rule.text);
        command.icon = SkinSpriteTable[rule.icon];
        command.action = rule.action;
        command.refusal = FormatText(GetUIString(rule.refusal), GetDisplayName(unit));
        command.locked = selection.empty()
                             ? !rule.isPossible(unit)
                             : std::ranges::none_of(selection, [&](Unit* member) { return rule.isPossible(*member); });
    }
    if (selection.empty() ? WouldStillFollow(unit)
                          : std::ranges::any_of(selection, [](Unit* member) { return WouldStillFollow(*member); }))
        panel.commands[StopButton].description = GetUIString(StillFollowsText);
    if (selection.empty()) RefineForSingleUnit(unit, panel);
    FillLaunchButtons(unit, panel);
}
