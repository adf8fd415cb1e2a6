// What clicks on the panel of the selected unit do.
#include <algorithm>

#include "core/usage_counters.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "hud/units/group_selection.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "net/messages/unit_supply.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "session/view/camera_focus.h"
#include "state/units/range_rings.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/input.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/new_orders.h"
#include "units/selection_group.h"
#include "units/unit_removal.h"
#include "warplan/view/plan_panels.h"

using namespace hudkit;

namespace {

constexpr float ArrowStep = 80;

// The selection, or without one the whole world.
std::vector<Unit*> ListOwnUnits(const GameHud& hud) {
    if (!hud.selection.empty()) return hud.selection;
    std::vector<Unit*> units;
    for (const UnitNode& node : displayWorld->units)
        if (node.unit->Owner == LocalPlayer) units.push_back(node.unit);
    return units;
}

// SameType compares the Type pointers. AnyForm asks IsStateVariantOf, so a unit of another Type
// passes when it counts as a state of the subject's type.
enum Likeness { SameType, AnyForm };

// The panel's unit if it is the player's own; with Shift all own units like it.
std::vector<Unit*> ListAffectedUnits(const GameHud& hud, Unit& subject, UsageCounter counter, Likeness likeness) {
    // Without Shift a foreign subject gives an empty list, so the loops of the callers need no
    // owner test of their own.
    if (!IsShiftDown()) return subject.Owner == LocalPlayer ? std::vector{&subject} : std::vector<Unit*>();
    CountUsage(counter);
    // With Shift the subject gets no special place: if something is selected and the subject is
    // not part of it, the subject stays unchanged.
    std::vector<Unit*> units = ListOwnUnits(hud);
    std::erase_if(units, [&](const Unit* unit) {
        return likeness == SameType ? unit->Type != subject.Type : !IsStateVariantOf(*subject.Type, *unit->Type);
    });
    return units;
}

// Gives whether that changed them.
bool SetBits(uint8_t& flags, int bits, bool on) {
    // Stores the new flags and keeps the old ones for the comparison. With flags 5 and bits 2,
    // switching on gives 7 and true; a repeat leaves 7 and gives false. Only bits 0 to 7 survive
    // the cast.
    const uint8_t before = std::exchange(flags, uint8_t(on ? flags | bits : flags & ~bits));
    return flags != before;
}

// ---- Switches ----

void DeleteUnit(GameHud& hud, Unit& unit) {
    CountUsage(UsageCounter::DeleteUnitButton);
    if (unit.Owner != LocalPlayer) return;
    // Types with a self-destruct time get an order that carries this time, and the unit stays
    // selected. For the others the removal is requested directly.
    if (unit.Type->SelfDestructTime > 0) {
        UnitOrder order = InitUnitOrder(otSelfDestruct, unit.Position);
        order.compl_ = unit.Type->SelfDestructTime;
        return GiveOrder(unit, order, true);
    }
    Deselect(unit);
    RequestDestroy(unit);
    // The hover still points at the deleted unit. Clearing it keeps the handlers that
    // HandleUnitPanelMouse runs next from picking the unit up again.
    hud.info.hover = {};
}

// The new state comes from the subject and goes to all affected units, so a mixed group ends up
// equal instead of each unit flipping. With bits 5 and patrol 2 the bit is set, so on is false and
// the subject keeps 1.
void TogglePatrolBitForSelection(const GameHud& hud, Unit& subject, int patrol) {
    const bool on = !(subject.RequestedPatrolBitscale >> patrol & 1);
    Play(SwitchSound);
    for (Unit* unit : ListAffectedUnits(hud, subject, UsageCounter::ShiftToMassPatrol, SameType))
        if (SetBits(unit->RequestedPatrolBitscale, 1 << patrol, on))
            RequestPatrolEnabled(*unit, unit->RequestedPatrolBitscale);
}

void ToggleSubjectAutoState(const GameHud& hud, Unit& subject, int flag) {
    const bool on = !(subject.RequestedAutoFlags & flag);
    Play(SwitchSound);
    for (Unit* unit : ListAffectedUnits(hud, subject, UsageCounter::ShiftToMassAutoAttackSat, AnyForm))
        if (SetBits(unit->RequestedAutoFlags, flag, on)) TellOrAsk(SetAutoFlags{unit, unit->RequestedAutoFlags});
}

void TogglePlanExclusion(const GameHud& hud, Unit& subject, int plan) {
    const bool on = !(subject.ExcludedFromStrikePlan >> plan & 1);
    Play(SwitchSound);
    CountUsage(UsageCounter::ExcludeFromPlan);
    for (Unit* unit : ListAffectedUnits(hud, subject, UsageCounter::ShiftToMassExcludeFromPlan, AnyForm))
        SetBits(unit->ExcludedFromStrikePlan, 1 << plan, on);
    // Runs once after the loop, because the loop only writes the exclusions into the units. Unlike
    // patrols and auto flags, nothing is sent per unit.
    ApplyPlanExclusions();
}

void ToggleDisplayFlag(const GameHud& hud, Unit& subject, bool Unit::*flag, UsageCounter counter) {
    const bool on = !(subject.*flag);
    Play(SwitchSound);
    for (Unit* unit : ListAffectedUnits(hud, subject, counter, SameType)) unit->*flag = on;
}

void SwitchMissile(Unit& unit, const MissileType* missile, bool on) {
    const auto load = std::ranges::find(unit.Missiles, missile, &MissileLoadEntry::type);
    if (load == unit.Missiles.end() || load->Enabled == on) return;
    load->Enabled = on;
    TellOrAsk(EnableMissile{&unit, load->type, on});
}

// Goes down through all levels of hosting. The type test guards only the switch and not the
// descent, so a host of another type is still searched for matching units aboard.
void SwitchMissileWithGuests(Unit& unit, const UnitType& type, const MissileType* missile, bool on) {
    if (IsStateVariantOf(type, *unit.Type)) SwitchMissile(unit, missile, on);
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) SwitchMissileWithGuests(*hosted.unit, type, missile, on);
}

void SwitchHoveredMissile(const GameHud& hud, Unit& subject, const MissileType* missile) {
    const auto load = std::ranges::find(subject.Missiles, missile, &MissileLoadEntry::type);
    if (load == subject.Missiles.end()) return;
    MissileType& switched = *load->type;
    const bool on = !load->Enabled;
    Play(SwitchSound);
    if (!IsShiftDown()) {
        if (subject.Owner == LocalPlayer) SwitchMissile(subject, missile, on);
        return;
    }
    CountUsage(UsageCounter::ShiftToMassSwitchMissile);
    // Takes the list without a type filter, since matching units may sit inside hosts of other
    // types; SwitchMissileWithGuests does the type test.
    for (Unit* unit : ListOwnUnits(hud)) SwitchMissileWithGuests(*unit, *subject.Type, missile, on);
    // With nothing selected the switch went over all own units of the world, so the default for
    // the type is requested as well. With a selection no new default is requested.
    if (hud.selection.empty()) RequestDefaultMissile(LocalPlayer, *subject.Type, switched, on);
}

// The ring with the id, and with Shift those of the same radar or weapon on units like the subject.
void ToggleRing(const GameHud& hud, Unit& subject, RangeRingGroup group, int id, UsageCounter massCounter) {
    if (!subject.RangeDisplays) return;
    const std::vector<RangeRing>& rings = subject.RangeDisplays->rings[group];
    const auto found = std::ranges::find(rings, id, &RangeRing::id);
    if (found == rings.end() || (found->missile && found->missile->HideRange)) return;
    // A copy, because the loop below also writes to the subject's own ring. Through a reference
    // the first match would flip the value that is read for the next one, and that ring would be
    // switched the other way.
    const RangeRing clicked = *found;
    Play(SwitchSound);
    CountUsage(clicked.missile ? UsageCounter::RangeSwitch : UsageCounter::DetectionSwitch);
    for (Unit* unit : IsShiftDown() ? ListAffectedUnits(hud, subject, massCounter, AnyForm) : std::vector{&subject}) {
        if (!unit->RangeDisplays) continue;
        // Ids are looked up only on the subject. Here rings match by radar and missile, so several
        // equal rings of one unit switch together.
        for (RangeRing& ring : unit->RangeDisplays->rings[group])
            if (ring.radar == clicked.radar && ring.missile == clicked.missile) ring.disabled = !clicked.disabled;
    }
}

void ToggleRadarEntry(const GameHud& hud, Unit& subject, int id) {
    for (RangeRingGroup group : {RadarRings, SatelliteRings})
        ToggleRing(hud, subject, group, id, UsageCounter::ShiftToMassDetectionSwitch);
}

// ---- Choices that open on the first click and are made by the second ----

void ApplyChosenWeaponConfig(const GameHud& hud, Unit& subject, UnitType& type, WeaponConfig& config) {
    const bool own = &type == subject.Type;
    auto getCurrent = [&](const Unit& unit) {
        // A choice already made counts before the config in use, so a click on a pending choice is
        // no change.
        return !own ? GetHostedTypeConfig(unit, type, true) : unit.ChosenConfig ? unit.ChosenConfig : unit.ConfigUsed;
    };
    Play(FindBuildableMissile(config, LocalPlayer) ? ChooseWarheadSound : ChooseSound);
    // With Shift the work goes on even if the subject already has this config, because other units
    // may differ.
    if (getCurrent(subject) == &config && !IsShiftDown()) return;
    if (!own) {
        RaiseTutorialEventTextText("HOSTED CONFIG", subject.Type->Name, config.Name, int(subject.UID));
        RaiseTutorialEventIntTextText("HOSTED CONFIG", subject.UID, subject.Type->Name, config.Name, int(subject.UID));
    }
    for (Unit* unit : ListAffectedUnits(hud, subject, UsageCounter::ShiftToMassReload, SameType)) {
        if (getCurrent(*unit) == &config || (own && !CanChooseLoad(*unit))) continue;
        if (own)
            unit->ChosenConfig = &config;
        else
            SetHostedTypeConfigChoice(*unit, &type, &config);
        RequestUnitWeaponConfig(*unit, own ? nullptr : &type, &config);
    }
}

void ClickConfig(GameHud& hud, Unit& subject) {
    InfoPanelContext& context = hud.info;
    UnitType* type = context.hover.unitType;
    context.dropdownConfigType = nullptr;
    // The clicked type becomes the open one, and the previous value decides. A click on A opens A,
    // a click on B then opens B instead, and only another click on B applies the config and closes
    // the choice.
    if (std::exchange(context.expandedConfigType, type) != type) return Play(ExpandSound);
    ApplyChosenWeaponConfig(hud, subject, *type, *context.hover.config);
    context.expandedConfigType = nullptr;
}

void ClickHostedUnit(InfoPanelContext& context, Unit& subject) {
    UnitType* type = context.hover.unitType;
    if (std::exchange(context.expandedHostedType, type) != type) return Play(ExpandSound);
    Play(ChooseSound);
    SetPreferredHosted(subject, *context.hover.hostedUnit);
    context.expandedHostedType = nullptr;
}

void HandleControls(GameHud& hud, Unit& subject, const MouseButtons& buttons) {
    InfoPanelContext& context = hud.info;
    const InfoPanelHover hover = context.hover;
    constexpr int None = InfoPanelHover::None;
    // Remembers whether the press began on the delete button. A deletion needs both the press and
    // the click there, so dragging onto the button does not delete.
    if (buttons.press) context.deleteLatch = hover.deleteButton;
    // A right click works on the whole slot. A left click switches only on the lamp, where
    // AddWeaponSwitch has cleared weaponEntry; elsewhere on the slot weaponEntry is set, and the
    // click toggles the range ring further down.
    if (hover.switchMissile && (buttons.rightClick || (buttons.click && hover.weaponEntry == None))) {
        SwitchHoveredMissile(hud, subject, hover.switchMissile);
        if (buttons.rightClick) CountUsage(UsageCounter::RightClickSwitchMissileOnOff);
    }
    if (!buttons.click) return;

    // Any click uses up the latch. After a deletion the function has to leave, since the tests
    // below would go on working with the removed unit.
    if (std::exchange(context.deleteLatch, false) && hover.deleteButton) return DeleteUnit(hud, subject);
    if (hover.patrol != None) TogglePatrolBitForSelection(hud, subject, hover.patrol);
    if (hover.warPlan != None) TogglePlanExclusion(hud, subject, hover.warPlan);
    if (hover.option) ToggleSubjectAutoState(hud, subject, hover.option);
    if (hover.submergedRanges)
        ToggleDisplayFlag(hud, subject, &Unit::DrawSubmergedRangesEnabled, UsageCounter::ShiftToMassSubmergedRanges);
    if (hover.showRange) ToggleDisplayFlag(hud, subject, &Unit::DrawFlightRange, UsageCounter::ShiftToMassShowRange);
    if (hover.radarEntry != None) ToggleRadarEntry(hud, subject, hover.radarEntry);
    if (hover.weaponEntry != None)
        ToggleRing(hud, subject, WeaponRings, hover.weaponEntry, UsageCounter::ShiftToMassRangeSwitch);
    if (hover.config) ClickConfig(hud, subject);
    if (hover.hostedUnit) ClickHostedUnit(context, subject);
}

// ---- The list of the selection ----

void DropFromSelection(GameHud& hud, Unit& first) {
    const std::vector<Unit*>& list = hud.selection;
    auto place = std::ranges::find(list, &first);
    if (place == list.end()) return;
    CountUsage(UsageCounter::CtrlInMultiselect);
    if (&first == hud.selectedUnit) {
        first.Selected = false;
        // The leading unit hands its place to the next in the list, to the previous one if it was
        // last, or to nobody if it was alone.
        hud.selectedUnit = place + 1 != list.end() ? place[1] : place != list.begin() ? place[-1] : nullptr;
        return;
    }
    // Drops the clicked unit and those of its type directly after it, stopping at the leading
    // unit. In a list T T T U with the first T leading, a click on the second T leaves the first T
    // and U. Only Selected is cleared; the list itself is not shortened here.
    for (; place != list.end() && (*place)->Type == first.Type && *place != hud.selectedUnit; ++place)
        (*place)->Selected = false;
}

void KeepOnlyType(GameHud& hud, Unit& example) {
    CountUsage(UsageCounter::ShiftInMultiselect);
    // Comes before the deselection so that the leading unit is one of those that stay.
    // selectedUnit must not be null, which HandleUnitPanelMouse checks.
    if (hud.selectedUnit->Type != example.Type) hud.selectedUnit = &example;
    for (Unit* unit : hud.selection)
        if (unit->Type != example.Type) unit->Selected = false;
}

void HandleSelectionList(GameHud& hud, const MouseButtons& buttons) {
    const InfoPanelHover& hover = hud.info.hover;
    if (Unit* unit = hover.listUnit; unit && (buttons.click || buttons.rightClick)) {
        Play(SwitchSound);
        if (buttons.rightClick || IsCtrlDown())
            DropFromSelection(hud, *unit);
        else if (IsShiftDown())
            KeepOnlyType(hud, *unit);
        else
            hud.selectedUnit = unit;
    } else if (buttons.click && hover.listPart > InfoPanelHover::OnList) {
        Play(SwitchSound);
        hud.selectionList.Scroll(Sy(hover.listPart == InfoPanelHover::OnUpArrow ? -ArrowStep : ArrowStep));
    }
}

// ---- Names and groups ----

void HandleDoubleClick(GameHud& hud) {
    const InfoPanelHover& hover = hud.info.hover;
    if (hover.groupRow != InfoPanelHover::None) {
        OpenGroupRename(hover.groupRow);
        CountUsage(UsageCounter::EditGroupName);
    }
    if (!hud.selectedUnit) return;
    if (hover.unitWindow) {
        Play(SwitchSound);
        FocusViewOnUnit(*hud.selectedUnit, true);
    }
    if (hover.nameRow) {
        OpenUnitRename(hud, *hud.selectedUnit);
        CountUsage(UsageCounter::EditUnitName);
    }
}

void ClickGroupIcon(int group) {
    if (group == InfoPanelHover::NewGroup) {
        OpenGroupRename(AssignSelectionGroup(-1));
        CountUsage(UsageCounter::CreateGroup);
    } else {
        ClearSelectionGroupByNumber(group);
        CountUsage(UsageCounter::DeleteGroup);
    }
}

}  // namespace

void HandleUnitPanelMouse(GameHud& hud, const MouseButtons& buttons) {
    // The tutorial lock covers the controls and the selection list, but not double clicks and
    // group icons.
    if (CheckTutorialControlAllowed(TutorialControl::SelectUnit)) {
        if (Unit* subject = hud.info.hover.panelUnit) HandleControls(hud, *subject, buttons);
        // Tested only after HandleControls, as a deletion there may have changed the selection.
        if (hud.selectedUnit) HandleSelectionList(hud, buttons);
    }
    if (buttons.doubleClick) HandleDoubleClick(hud);
    if (buttons.click && hud.info.hover.groupDelete != InfoPanelHover::None) ClickGroupIcon(hud.info.hover.groupDelete);
}
