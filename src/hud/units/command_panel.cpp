/*
 * Decides which command buttons a selection gets, how they are labelled and why they are locked,
 * and carries out supply and recall commands. A table joins a button to its text, icon, lock test
 * and action. FillCommandPanel asks the lock test for the units: the number of a text is a reason,
 * 0 means free, and a button locks when nobody is free. For supplies and recalls a click asks the
 * same tests again through ForSelection, so just the units that can obey do so. Labels for a unit
 * alone come after the table, since they overwrite what it gave.
 */
#include "hud/units/command_panel.h"

#include <algorithm>
#include <array>
#include <utility>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "hud/units/panel_toggles.h"
#include "hud/units/selection.h"
#include "render/unit_display.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "session/view/camera_focus.h"
#include "state/player.h"
#include "state/unit_responses.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/texts.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/approach.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

enum {
    IconAlone = -1,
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
    NoWeaponsText = 3540,
    CantFollowText = 3541,
    CantChangeHereText = 3542,
    FullyLoadedText = 3543,
    HangarFullText = 3544,
    NoOrdersText = 3545,
    NobodyOutText = 3546,
    StillFollowsText = 3725,
    RelocatesText = 3806,
    LoadsAloneText = 3807,
    CancelsAloneText = 4987,
};

// ---- Why a button is locked for a unit: the number of a text, 0 when it isn't ----

int FindLockOfMove(const Unit& unit) {
    if (IsMobile(*unit.Type)) return 0;
    // RelocatesText marks who can move after being taken down; RefineForSingleUnit frees the
    // button for such a unit when it is alone.
    return GetDisassembleTime(*unit.Type, unit.Owner) > 0 ? RelocatesText : CantMoveText;
}

// A field that only surrounds it is no weapon to attack with.
int FindLockOfAttack(const Unit& unit) {
    auto canAttack = [](const MissileLoadEntry& weapon) {
        return weapon.type->CanBeUsedAgainst != 0 || !weapon.type->SpecificTargets.empty();
    };
    if (std::ranges::any_of(unit.Missiles, canAttack) || unit.Type->HostingSlotCount > 0) return 0;
    // Weapons that are set up but not aboard are told apart from having none at all, so the
    // refusal speaks of ammunition, not of weapons.
    const bool awaitsWeapons =
        unit.ConfigUsed && std::ranges::any_of(GetMissilesForUnit(*unit.ConfigUsed, unit), canAttack);
    return awaitsWeapons ? NoAmmunitionText : NoWeaponsText;
}

int FindLockOfFollow(const Unit& unit) { return IsImmobileSurfaceType(*unit.Type) ? 0 : CantFollowText; }
int FindLockOfRecall(const Unit& unit) { return unit.LaunchedHosted.empty() ? NobodyOutText : 0; }

// Who only waits for supplies gives that up when somebody selects it alone.
int FindLockOfStop(const Unit& unit) {
    if (!GetLatestOrders(unit).empty()) return 0;
    return unit.State & (WaitsForGuests | WaitsForMissiles) ? CancelsAloneText : NoOrdersText;
}

// The member pointer chooses between HighState and LowState, and gives each direction a plain
// function that fits the table. Both start from the type that the unit will have after its state
// orders, so a further press counts from there. A type without that form is null here and locks
// the button.
template <UnitType* UnitType::*Form>
int FindLockOfForm(const Unit& unit) {
    const UnitType* form = GetTypeAfterStateOrders(unit)->*Form;
    return form && CanOperateAsType(unit, *form) ? 0 : CantChangeHereText;
}

// A base may order warheads ahead, full or not.
bool OrdersWarheads(const Unit& unit) {
    return !MovesByItself(*unit.Type) &&
           (FindHostedConfigMissile(unit) || (unit.ConfigUsed && HasAvailableMissiles(*unit.ConfigUsed, unit.Owner)));
}

// The command is for ships and for those who store missiles. The others load when somebody selects them alone.
int ExplainNoNeed(const Unit& unit) {
    const bool isArmed = unit.ConfigUsed || std::ranges::any_of(unit.Hosted, [](const HostedEntry& guest) {
                             return guest.unit && guest.unit->ConfigUsed;
                         });
    if (!isArmed) return NoWeaponsText;
    if (IsFullyLoaded(unit, false)) return FullyLoadedText;
    // One missing type in the owner's stock is enough, but the stockpile also has to be within
    // reach. The answer then is that the unit loads alone.
    MissileList missing;
    ListMissingLoadedMissiles(unit, nullptr, missing, true);
    const MissileList& stock = StateOf(unit.Owner).AvailableMissiles;
    const bool isInStock = std::ranges::any_of(missing, [&](const MissileLoadEntry& wanted) {
        return std::ranges::any_of(
            stock, [&](const MissileLoadEntry& entry) { return entry.type == wanted.type && entry.Count > 0; });
    });
    if (isInStock && CanReachWeaponStockpile(unit)) return LoadsAloneText;
    const bool isEmpty =
        std::ranges::all_of(unit.Missiles, [](const MissileLoadEntry& entry) { return entry.Count <= 0; });
    return isEmpty ? NoAmmunitionText : NothingToLoadText;
}

// A ship can sail to where there are supplies.
int FindLockOfResupply(const Unit& unit) {
    if (!NeedsResupply(unit) && !OrdersWarheads(unit)) return ExplainNoNeed(unit);
    if (unit.State & WaitsForMissiles) return LoadingText;
    return CanReachWeaponStockpile(unit) || IsShip(unit) ? 0 : NothingToLoadText;
}

int FindLockOfFilling(const Unit& unit) {
    if (!HasFreeHangarSpace(unit)) return HangarFullText;
    if (unit.State & WaitsForGuests) return LoadingText;
    return MayDrawOnReserve(unit) || IsShip(unit) ? 0 : NothingToLoadText;
}

// The first press ends the way, the next one the following.
bool WouldStillFollow(const Unit& unit) {
    // Counts follow orders against the whole list: one among three makes it true, but a list of
    // nothing else is false, because then the first press already ends the following.
    const OrderList& orders = GetLatestOrders(unit);
    const auto follows = std::ranges::count(orders, int(otFollow), &UnitOrder::kind);
    return follows > 0 && follows < std::ssize(orders);
}

// ---- Commands ----

// A button is free when any of the selection can do what it says, and those do it. The selected unit comes first.
template <class Action>
void ForSelection(int (*findLock)(const Unit&), Action action) {
    // The lock is tested right before a unit acts, so it sees what the units before it have
    // changed. The selected unit is left out of the loop, or it would act twice.
    Unit* selected = GetSelectedUnit();
    if (selected && !findLock(*selected)) action(*selected);
    for (Unit* unit : GetSelectedUnitList())
        if (unit != selected && !findLock(*unit)) action(*unit);
}

void ResupplySelectedUnits() {
    // The flag is true for the first unit that really acts, which needn't be the selected one, and
    // false from then on. ForSelection keeps one copy of the lambda for all units, so the flag
    // lasts through the loop.
    ForSelection(FindLockOfResupply,
                 [isFirst = true](Unit& unit) mutable { RequestResupply(unit, std::exchange(isFirst, false)); });
}

void FillSelectedHosts() {
    ForSelection(FindLockOfFilling, [](Unit& unit) {
        FillHostedUnits(unit, {.order = true});
        ShowUnitResponse(unit, SupplyResponse, true);
    });
}

void RecallForSelectedUnits() { ForSelection(FindLockOfRecall, RecallLaunchedHosted); }

// ---- The buttons ----

struct ButtonRule {
    PanelButton button;
    int text;
    SkinElement icon;
    int (*findLock)(const Unit&);
    void (*action)() = nullptr;
};
// Commands are found by button, so the order of the rows doesn't matter. IconAlone leaves the
// label empty, and RefineForSingleUnit may set it later.
constexpr ButtonRule ButtonRules[] = {
    {MoveButton, MoveText, Main2_IconMove, FindLockOfMove},
    {AttackButton, AttackText, Main2_IconAttack, FindLockOfAttack},
    {FollowButton, FollowText, Main2_IconFollow, FindLockOfFollow},
    {StateUpButton, IconAlone, Main2_IconShiftUp, FindLockOfForm<&UnitType::HighState>, PressStateUpButton},
    {StateDownButton, IconAlone, Main2_IconShiftDown, FindLockOfForm<&UnitType::LowState>, PressStateDownButton},
    {ResupplyButton, IconAlone, Main2_IconAddMissiles, FindLockOfResupply, ResupplySelectedUnits},
    {FillHostedButton, LoadAircraftText, Main2_IconAddAircraft, FindLockOfFilling, FillSelectedHosts},
    {StopButton, CancelOrdersText, Main2_IconCancelOrders, FindLockOfStop, StopSelectedUnits},
    {RecallButton, RecallText, Main2_IconReturnToBase, FindLockOfRecall, RecallForSelectedUnits},
};

// Of several locked for different reasons the one speaks that can be helped most easily.
const Unit& ChooseSpeaker(const ButtonRule& rule, const std::vector<Unit*>& units) {
    constexpr std::array<int, 6> BestFirst = {LoadsAloneText, CancelsAloneText,  RelocatesText,
                                              LoadingText,    NothingToLoadText, NoAmmunitionText};
    // Reasons outside the list rank behind all in it, and of equals the first unit wins. If one
    // unit has no weapons and the next has nothing to load, the next one speaks. The units mustn't
    // be empty, because the result is followed at once.
    return **std::ranges::min_element(
        units, {}, [&](const Unit* unit) { return std::ranges::find(BestFirst, rule.findLock(*unit)); });
}

// One unit alone gets buttons that speak of it.
void RefineForSingleUnit(const Unit& unit, HudPanelToggles& panel) {
    const UnitType& type = *unit.Type;
    auto& commands = panel.commands;
    // Lifts the lock that FindLockOfMove set with RelocatesText, which is why this has to run
    // after the table.
    if (GetDisassembleTime(type, unit.Owner) > 0) {
        commands[MoveButton].label = GetUIString(RelocateText);
        commands[MoveButton].locked = false;
    }
    const UnitType& form = *GetTypeAfterStateOrders(unit);  // which the buttons change
    if (form.HighState) commands[StateUpButton].label = GetUIString(form.HighStateStringIDX);
    if (form.LowState) commands[StateDownButton].label = GetUIString(form.LowStateStringIDX);

    commands[ResupplyButton].label = GetUIString(FindHostedConfigMissile(unit) ? LoadForGuestsText
                                                 : OrdersWarheads(unit)        ? LoadWarheadsText
                                                                               : LoadMissilesText);
    // Locked although something is missing: the reason goes into the description as well. A unit
    // that is simply full doesn't get that.
    if (commands[ResupplyButton].locked && NeedsResupply(unit))
        commands[ResupplyButton].description = commands[ResupplyButton].refusal;
    if (commands[FillHostedButton].locked && HasFreeHangarSpace(unit))
        commands[FillHostedButton].description = commands[FillHostedButton].refusal;

    if (const Unit* home = type.Slave && unit.Host ? FindLandingPlace(unit) : nullptr)
        commands[StopButton].label = FormatText(GetUIString(ReturnToHostText), GetDisplayName(*home));
    if (unit.State & (WaitsForGuests | WaitsForMissiles)) commands[StopButton].locked = false;
}

// Cargo comes and goes, and with it the types that are listed: an armed launch stays that of its type. With nobody left
// aboard one more click is still meant for it.
void FollowArmedType(const Unit& unit, const std::vector<HostedTypeCount>& types, HudPanelToggles& panel) {
    // Notes the unit for the next call and tells whether it is the same as last time. For another
    // unit the types are just recorded, as there is no earlier list of its own to compare with.
    const bool isSame = std::exchange(panel.launcher, unit.UID) == unit.UID;
    if (isSame && types.empty()) return;
    const auto before = std::exchange(panel.launchedTypes, {});
    for (size_t i = 0; i < types.size(); i++) panel.launchedTypes[i] = types[i].type;
    if (!isSame) return;
    for (int i = 0; i < LaunchButtonCount; i++) {
        // Say A, B and C were listed and B, at 1, is armed. When A is used up the list is B, C:
        // place 1 now holds C, so it closes and 0, where B went, opens. A type that is gone leaves
        // this launch disarmed.
        if (!panel.open[FirstLaunchButton + i] || before[i] == panel.launchedTypes[i]) continue;
        panel.open[FirstLaunchButton + i] = false;
        const auto place = std::ranges::find(types, before[i], &HostedTypeCount::type);
        if (place != types.end()) panel.open[FirstLaunchButton + (place - types.begin())] = true;
        // Must stop here: a type that moved to a later place would be met again there and compared
        // with the old list.
        return;
    }
}

void FillLaunchButtons(const Unit& unit, HudPanelToggles& panel) {
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(unit);
    FollowArmedType(unit, types, panel);
    for (size_t i = 0; i < LaunchButtonCount; i++) {
        PanelCommand& command = panel.commands[FirstLaunchButton + i];
        command.label = GetUIString(LaunchText);
        // The place in the list is what counts here, so this also covers the buttons beyond the
        // last type; those have no sound to set.
        const OrderRefusal lack = FindLackOfGuests(unit, i);
        command.locked = lack != OrderRefusal::None;
        command.refusal = GetUIString(lack == OrderRefusal::AllAreOrdered ? AllAreOrderedText : NobodyAboardText);
        if (i < types.size()) command.sound = types[i].type->LaunchMeSoundUI;
    }
}

}  // namespace

// Clears the commands but not which launch is armed, so FollowArmedType can still compare on the
// next fill.
void ResetCommandPanel(HudPanelToggles& panel) { panel.commands = {}; }

void FillCommandPanel(Unit& unit, HudPanelToggles& panel) {
    ResetCommandPanel(panel);
    if (unit.Owner != LocalPlayer || unit.City || unit.MissileType) return;
    const std::vector<Unit*> selection = GetSelectedUnitList();
    // Without a selection list the unit stands for itself. So the list has a member, which all_of
    // and ChooseSpeaker rely on: over an empty one the buttons would be locked with nobody to
    // speak.
    const std::vector<Unit*> units = selection.empty() ? std::vector{&unit} : selection;
    for (const ButtonRule& rule : ButtonRules) {
        PanelCommand& command = panel.commands[rule.button];
        command.label = rule.text == IconAlone ? "" : GetUIString(rule.text);
        command.icon = SkinSpriteTable[rule.icon];
        command.action = rule.action;
        command.locked = std::ranges::all_of(units, [&](const Unit* member) { return rule.findLock(*member) != 0; });
        if (!command.locked) continue;
        const Unit& speaker = ChooseSpeaker(rule, units);
        command.refusal = FormatText(GetUIString(rule.findLock(speaker)), GetDisplayName(speaker));
    }
    if (std::ranges::any_of(units, [](const Unit* member) { return WouldStillFollow(*member); }))
        panel.commands[StopButton].description = GetUIString(StillFollowsText);
    if (selection.empty()) RefineForSingleUnit(unit, panel);
    FillLaunchButtons(unit, panel);
}
