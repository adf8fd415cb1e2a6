/*
 * Carries the events of a unit's life between worlds: its end, leaving and entering hosts,
 * launches, beams, delays, health and what players know of its place. Form writes or reads a
 * message and drops what can't be used, Apply changes the local world, and Allows and Answer deal
 * with a player's wish. A launched missile takes the longest path: reading creates the unit and
 * parks it in PendingLaunchedMissiles, and Apply then moves it into the world's missile list.
 */
#include "net/messages/unit_states.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "effects/effect_steps.h"
#include "net/network_session.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/leaders.h"
#include "seams/turns.h"
#include "seams/units.h"
#include "state/count_limits.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/guest_changes.h"
#include "state/units/queued_units.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/beams.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/contacts/visibility_records.h"
#include "units/damage/unit_damage.h"
#include "units/deferred_commands.h"
#include "units/hosting/hosting.h"
#include "units/hosting/launch.h"
#include "units/hosting/supply.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/tick/reactions.h"
#include "units/unit_copy.h"
#include "units/unit_forms.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"
#include "units/units_on_map.h"

namespace {

// Shared last step of GuestLeaves and MoveToHost. Both set the position and reset the place cache
// before they call it.
void ComeOntoMap(Unit& unit) {
    unit.OnMap = true;
    NoteGuestChange();
    StartActivationDelays(unit);
    AddUnitToWorldList(unit);
}

bool IsAirTarget(const Unit& unit) {
    int unitClass = unit.Type->UnitClass;
    return unitClass == AirborneClass || unitClass == MissileClass || unitClass == HighMissileClass;
}

// A computer player learns what shoots its aircraft and missiles down.
void ReportUnitLossToAI(const Unit& lost, const Unit* destroyer) {
    // An owner below 0 has no entry in PlayerTable, so that test must come before the lookups.
    if (!destroyer || lost.Owner < 0 || !PlayerTable[lost.Owner].AI || !PlayerTable[lost.Owner].AIStrategy) return;
    if (!IsAirTarget(lost) || IsPermanentAllyOf(lost.Owner, destroyer->Owner)) return;
    RecordDefenceKill(lost.Owner, *destroyer, lost);
}

void CountLaunch(const Unit& launcher, const Unit& missile) {
    const MissileType& type = *missile.MissileType;
    int owner = launcher.Owner;
    if (owner < 0) return;
    // A missile that costs nothing to produce is reported with 0 heads and leaves the statistics
    // untouched.
    if (GetProjectedValue(type, ProductionCostProperty, owner) <= 0)
        return Happened.warheadsSpent(launcher, missile, 0);
    // The cast cuts off fractions and the floor is one head: 2.7 counts as 2, and 0.4 would be 0
    // but counts as 1.
    int heads = std::max(1, static_cast<int>(GetProjectedValue(type, HeadsProperty, &launcher)));
    PlayerStats& stats = PlayerTable[owner].Stats;
    stats.launched += heads;
    Happened.warheadsSpent(launcher, missile, heads);
    int unitClass = launcher.Type->UnitClass;
    // These flags record what has been broken and are never cleared here. A naval launcher leaves
    // flag 0 alone but raises flag 1; a ground launcher that can move raises flag 0 only.
    if (unitClass != NavalClass && unitClass != SubwaterClass) stats.achievementFlags[0] = true;
    if (unitClass != GroundClass || GetVirtualSpeed(*launcher.Type, owner) <= 0) stats.achievementFlags[1] = true;
    // Counts launches by aircraft that can't reach and return any more although their host is
    // still alive.
    if (unitClass == AirborneClass && launcher.Host && IsAlive(*launcher.Host) &&
        !CanReachAndReturnWithExtra(launcher, 0))
        stats.achievementCounts[0]++;
}

constexpr MessageKind UnitStateKinds[] = {
    MessageRow<UnitEnds>("ID_UNIT_DESTROY"),
    MessageRow<GuestLeaves>("ID_UNIT_LEAVE_HOST", AuthorityMessage),
    MessageRow<ComeAboard>("ID_UNIT_ENTER_HOST", AuthorityMessage),
    MessageRow<MoveToHost>("ID_UNIT_CHANGE_HOST", AuthorityMessage),
    MessageRow<UnitDelays>("ID_UNIT_UPDATE_DELAYS", AuthorityMessage),
    MessageRow<LastAttackers>("ID_UNIT_UPDATE_LAST_ATTACKED"),
    MessageRow<FireMissile>("ID_UNIT_FIRE", AuthorityMessage),
    MessageRow<StartBeam>("ID_BEAM_START", AuthorityMessage),
    MessageRow<KnownPosition>("ID_UNIT_SET_KNOWN_POSITION", AuthorityMessage),
    MessageRow<InRangeChange>("ID_IN_RANGE_CHANGE", AuthorityMessage),
    MessageRow<BlockerChange>("ID_BLOCKER_CHANGE", AuthorityMessage),
    MessageRow<UnitHealth>("ID_UNIT_UPDATE_HEALTH", AuthorityMessage),
    MessageRow<MissileEngagement>("ID_UNIT_MISSILE_SETTING", AuthorityMessage),
};

}  // namespace

constexpr MessageFamily UnitStateMessages = UnitStateKinds;

// ---- Destroyed ----

void UnitEnds::Apply() {
    // The report comes first, while power and derived state are still as they were in life.
    ReportUnitLossToAI(*lost, destroyer);
    lost->power = -1;
    NoteEnd(*lost);
    ResetDerivedState(*lost, false);
    EndGuests(*lost);
}

bool UnitEnds::Allows(int) const { return MayBeDestroyedByOwner(*lost) && lost->Type->SelfDestructTime == 0; }

// The unit's own end in the head world tells the others.
void UnitEnds::Answer(const MessageSender&) {
    // Set before Explode, so that the order is on record while the end is being worked out.
    // Nothing is applied or told here directly.
    lost->KillFlags |= EndsByOrder;
    Explode(*lost, false, {}, nullptr);
}

void RequestDestroy(Unit& unit) {
    if (IsRequest()) {
        // While the request is under way the owner's view is already changed: the place is
        // remembered, sight of the unit ends and it is deselected. Units without an owner have no
        // record of their own.
        if (unit.Owner >= 0) {
            VisibilityRecord& own = unit.Visibility[unit.Owner];
            RememberPlace(own, unit);
            own.vis = 0;
            own.ghost = false;
        }
        unit.Selected = false;
    }
    TellOrAsk(UnitEnds{&unit, unit.DestroyedByThisUnit});
}

// ---- Aboard and away ----

void GuestLeaves::Apply() {
    Unit &host = *unit, &left = *guest;
    RemoveHosted(host, left);
    auto& configs = left.Type->WeaponConfigs;
    // Numbers count from 1, so 2 picks configs[1]. With 0 or a number past the end the guest keeps
    // its load and is only refilled.
    if (config >= 1 && config <= std::ssize(configs)) {
        SetWeaponConfig(left, &configs[size_t(config) - 1], true, true);
    } else {
        RefillRange(left, true);
        RefillWeapons(left, false);
    }
    int slot = GetHangarSlotOfType(host, *left.Type);
    // A guest from the carry slot is cut loose from its host for good. Others are entered as
    // launched guests of the host and leave with full power, unless power is already 0 or less,
    // which must not be raised again.
    if (slot == host.Type->CarrySlot) {
        left.Host = nullptr;
        if (!InHeadWorld()) Happened.guestLaunched(host, left);
    } else {
        if (left.power > 0) left.power = GetPowerForUnit(*left.Type, left);
        AddLaunchedHosted(host, left);
    }
    // The slot is blocked for a while after a launch: with a modifier of 0.5 and a slot time of 60
    // the delay is 30. The range test keeps the index inside SlotTime.
    if (slot >= 0 && slot < UnitType::MaxHostingSlots)
        host.Delays.insert(host.Delays.begin(),
                           {WeaponDelay::HostingKey(slot),
                            GlobalAircraftLaunchDelayModifier * host.Type->SlotTime[slot], WeaponDelay::NoLaunchPoint});
    left.Owner = host.Owner;
    left.Position = place;
    left.HeadingNormal = heading;
    left.TargetHeadingNormal = targetHeading;
    left.Tilt = 0;
    left.SatelliteTraverseProgress = host.SatelliteTraverseProgress;
    left.SatelliteTraverseVector = host.SatelliteTraverseVector;
    // The cache belongs to the old position, so it is reset after the move and before the unit
    // enters the map.
    ResetPlaceCache(left);
    ComeOntoMap(left);
}

void SendUnitLeaveHost(Unit& host, Unit& unit, WeaponConfig* config) {
    const auto& configs = unit.Type->WeaponConfigs;
    // The third entry becomes 3, and null becomes 0. A number beyond the list also goes out as 0,
    // which GuestLeaves::Apply takes as no new configuration.
    const size_t number = config ? static_cast<size_t>(config - configs.data()) + 1 : 0;
    // Place and headings are read from the unit, so the caller must have set them before this
    // call.
    Tell(GuestLeaves{&host, &unit, unit.Position, unit.HeadingNormal, unit.TargetHeadingNormal,
                     static_cast<uint8_t>(number <= configs.size() ? number : 0)});
}

void ComeAboard::Apply() {
    constexpr int BoardingByMessage = 4;
    EnterHost(*host, *unit, InHeadWorld(), BoardingByMessage);
}

void MoveToHost::Apply() {
    Unit& moved = *unit;
    Unit* old = moved.Host;
    if (old) {
        // Both lists of the old host are cleared before SetHost, as the unit may be aboard or
        // launched.
        RemoveLaunchedHosted(*old, moved);
        RemoveHosted(*old, moved);
    }
    SetHost(moved, host);
    if (moved.Host) {
        AddLaunchedHosted(*moved.Host, moved);
        return;
    }
    if (moved.OnMap) return;  // an aircraft whose base is gone flies on
    // It appears where the first carrier stands that is still there.
    while (old && old->Host && !IsOperational(*old)) old = old->Host;
    // If the old host is out of action but stood on a working carrier, the unit appears at that
    // carrier. The climb ends at the outermost host in any case, and without an old host the
    // position stays.
    if (old) moved.Position = old->Position;
    ResetPlaceCache(moved);
    if (ontoMap) ComeOntoMap(moved);
}

// ---- Weapons ----

void UnitDelays::Form(MessageForm& form) {
    form(unit);
    // One callback serves both directions, so the order of the fields can't drift apart between
    // writing and reading.
    form.Several<uint8_t>(delays, [&](WeaponDelay& delay) {
        form.Writing() ? WriteDelayBits(delay, form.Stream()) : void(delay = ReadDelayBits(form.Stream()));
    });
}
void UnitDelays::Apply() { unit->Delays = std::move(delays); }

void LastAttackers::Form(MessageForm& form) {
    form.Speaker(unit);
    form.Several<uint16_t>(attackers, [&](UnitRefNode& attacker) {
        // An attacker may be unknown to the receiver. Its entry is still read to the end, to keep
        // the stream in step, and is thrown out once the list is complete.
        form.IfKnown(attacker.unit);
        int64_t tick = attacker.value;
        form.Tick(tick);
        attacker.value = int32_t(tick);
    });
    if (!form.Writing()) erase_if(attackers, [](const UnitRefNode& attacker) { return !attacker.unit; });
}
bool LastAttackers::Allows(int) const { return attackers.size() <= MostRemembered; }
void LastAttackers::Apply() { unit->LastAttacked = std::move(attackers); }
void LastAttackers::Answer(const MessageSender&) {
    Apply();
    // Apply has moved the list out of this message, so the reply is built from the unit's own
    // list.
    Tell(LastAttackers{unit, unit->LastAttacked});
}

void RequestForgettingAttackers(Unit& unit) {
    // During a tick only the flag is set. Otherwise an empty list is sent, which wipes the
    // receiver's list when applied.
    if (InHeadWorld() && GetCurrentWorld()->tickInProgress)
        unit.NotifyFlags |= NotifyLastAttacked;
    else
        TellOrAsk(LastAttackers{&unit});
}

void FireMissile::Form(MessageForm& form) {
    form(weapon, variant, launchPoint);
    if (form.Writing()) return WriteMessageBits(*missile, form.Stream());
    const int64_t tick = TickOfKey(form.Stamp());
    missile = ReadUnitMessageBits(form.Stream(), tick);
    if (missile) missile = ResolveDummyUnit(missile);
    // Without a type or a host the missile can't be launched. It belongs to nobody yet, so it is
    // freed here when the message is made void.
    if (!missile || !missile->MissileType || !missile->Host || !form.Valid()) {
        form.MakeVoid();
        if (missile) FreeUnit(missile);
        return;
    }
    // The launcher isn't sent on its own but taken from the missile's host.
    unit = missile->Host;
    // From here until Apply the pending list keeps hold of the missile.
    PendingLaunchedMissiles.Add(missile, form.Stamp());
    if (variant != None || launchPoint != None) RecordLaunchFromOrder(*unit, tick, *missile);
}

void FireMissile::Apply() {
    Unit &launcher = *unit, &missile = *this->missile;
    WorldState& world = *GetCurrentWorld();
    EquipNewUnit(missile);
    missile.IsPardoned = launcher.IsPardoned;
    // SendUnitFire turns a variant of -1 into the byte 255, and this cast makes it -1 again.
    BuildLaunchTrajectory(missile, static_cast<int8_t>(variant));
    PendingLaunchedMissiles.Remove(&missile);
    world.missiles.push_front({&missile, 0});
    HashMissile(world, &missile);
    // The view that follows a missile goes on with its first warhead.
    if (launcher.MissileType && CurrentMap->CameraFollowMeUnitUID == int32_t(launcher.UID))
        CurrentMap->CameraFollowMeUnitUID = int32_t(missile.UID);
    Unit* target = missile.CurrentOrder.empty() ? nullptr : missile.CurrentOrder.front().target;
    Happened.missileFired(missile, target);
    ApplyWeaponLaunch(launcher, weapon, target);
    if (target) {
        // A launcher that isn't on the ground spreads the notice of its attack, even for a missile
        // target. A ground launcher is noted by the target alone, and only if that isn't a
        // missile.
        if (launcher.Type->UnitClass != GroundClass)
            SpreadAttackNotice(launcher, *target, target);
        else if (!target->MissileType)
            NoteAttacker(*target, launcher, nullptr);
    }
    if (missile.MissileType->SmokeSizeMult > 0)
        CreateLaunchSmoke(missile.Position, missile.HeadingNormal, launcher, *missile.MissileType);
    CountLaunch(launcher, missile);
}

void SendUnitFire(Unit&, Unit& missile, int missileIndex, int trajectoryVariant, int launchPoint) {
    Tell(FireMissile{static_cast<uint8_t>(missileIndex), static_cast<uint8_t>(trajectoryVariant),
                     static_cast<uint8_t>(launchPoint), &missile});
}

void StartBeam::Form(MessageForm& form) {
    form(unit);
    form.Maybe(target);
    // The place is sent only when there is no target, so reader and writer must both settle the
    // target first.
    if (!target) form.Place(place);
    form(type, weapon, delay, launchPoint);
    if (form.Writing()) return;
    // Checked on reading only: the weapon number must fit into a byte.
    form.Require(weapon >= 0 && weapon <= UINT8_MAX);
    if (unit && target) RecordLaunchAtPoint(*unit, TickOfKey(form.Stamp()), target->Position);
}

void StartBeam::Apply() {
    AddBeam(*type, *unit, target, place);
    PlayLaunchSound(*unit, *type);
    unit->Delays.insert(unit->Delays.begin(),
                        {WeaponDelay::WeaponKey(weapon), delay, static_cast<int8_t>(launchPoint)});
}

// ---- What a player knows of a place ----

void KnownPosition::Apply() {
    LearnsOf(player, *unit);
    VisibilityRecord& record = unit->Visibility[player];
    record.ghost = record.know_exists = true;
    record.pos = place;
}
void KnownPosition::Answer(const MessageSender&) {
    // A player who already has a ghost of the unit keeps the position he knows, and nothing is
    // told.
    if (unit->Visibility[player].ghost) return;
    Apply();
    Tell(*this);
}

void RequestKnownPosition(Unit& unit, int player, const GlobePoint& point) {
    if (DefersUnitCommands()) {
        DeferredUnitCommand command;
        command.unit = &unit;
        command.code = DeferredUnitCommand::ChangeKnownPosition;
        command.flag = static_cast<uint8_t>(player);
        // A deferred command has no field filled with a place here, so the point travels as a move
        // order.
        command.orders.push_back(InitMoveOrder(point));
        AddDeferredCommand(std::move(command));
        return;
    }
    TellOrAsk(KnownPosition{&unit, player, point});
}

// ---- In range, near ----

void InRangeChange::Apply() {
    unit->InRangeBitscale = enemies;
    unit->InRangeBitscaleAllies = allies;
}

void BlockerChange::Apply() {
    if (!blocker) return;
    // Removal works in any condition, but a blocker is added only while both units are
    // operational, and no more than once.
    if (!stands)
        RemoveUnitFromList(unit->PotentialBlockers, *blocker);
    else if (IsOperational(*unit) && IsOperational(*blocker))
        PrependUnitRefUnique(unit->PotentialBlockers, *blocker);
}

// ---- Health and settings ----

void UnitHealth::Apply() {
    const float whole = GetPowerForUnit(*unit->Type, *unit);
    // Full health is worked out by the receiver from its own maximum. Otherwise the sent power is
    // capped: with a maximum of 100, 120 becomes 100 and 40 stays 40.
    unit->power = full ? whole : std::min(whole, power);
}

void SendHealth(Unit& unit) { Tell(UnitHealth{&unit, unit.power == GetPowerForUnit(*unit.Type, unit), unit.power}); }

void MissileEngagement::Apply() {
    for (MissileLoadEntry& entry : unit->Missiles)
        if (entry.type == type) entry.AutoEngage = mode;
}
