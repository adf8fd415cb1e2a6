/*
 * Takes dead units and missiles out of play and later hands them on for destruction, once nothing
 * names them any more. RemoveDeadUnits cuts their ties and puts them into the killed lists, or
 * withdrawn units into their owner's reserve. SweepUnreferencedObjects marks what is still named
 * and retires what has gone unmarked for long enough. Two other functions replace one unit object
 * by another: a dummy takes over the contents of the real unit, and a change of owner creates a
 * new unit in place of the old one.
 */
#include "units/unit_removal.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <utility>

#include "core/log.h"
#include "core/ui_clock.h"
#include "net/messages/player_settings.h"
#include "net/messages/reserve.h"
#include "net/messages/unit_creation.h"
#include "net/messages/unit_orders.h"
#include "net/messages/unit_states.h"
#include "rules/missiles/values.h"
#include "rules/units/states.h"
#include "seams/leaders.h"
#include "seams/plans.h"
#include "seams/scripts.h"
#include "seams/units.h"
#include "state/player.h"
#include "state/unit_type_list.h"
#include "state/units/dummy_units.h"
#include "state/units/queued_units.h"
#include "state/units/unit_fetch.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"
#include "units/damage/unit_damage.h"
#include "units/deferred_commands.h"
#include "units/hosting/hosting.h"
#include "units/tick/outlook.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/traversal.h"
#include "units/unit_copy.h"
#include "units/unit_group.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/units_on_map.h"

// ---- Leaving the lists ----

namespace {

// Also used for a unit that lives on aboard another: it too loses its orders, contacts and marks
// of pursuit.
void StopActing(Unit& unit) {
    unit.CurrentOrder.clear();
    ResetContacts(unit);
    ResetPlaceCache(unit);
    unit.LastAttacked.clear();
    unit.PotentialBlockers.clear();
    for (VisibilityRecord& record : unit.Visibility) {
        record.rattack.clear();
        record.rfollow.clear();
    }
}

// A withdrawn unit is kept as this very object with its load, so unlike a disbanded one it isn't
// unloaded into the stock. The latest stands first in the list.
void GoToReserve(Unit& unit) {
    unit.PendingOrders.reset();
    unit.Delays.clear();
    if (unit.Route) unit.Route->Clear();
    unit.QueuedRoutes.clear();
    if (InHeadWorld()) Tell(ReserveChange{.player = unit.Owner, .unit = &unit});
    if (unit.Owner < 0) return;
    std::vector<Unit*>& reserve = StateOf(unit.Owner).DisassembledUnits;
    reserve.insert(reserve.begin(), &unit);
}

// Messages may still name it: it stays in the hash.
void Bury(Unit& unit) {
    // The 0 is the age of the entry, which RetireUnreferenced raises or sets back.
    WorldState& world = *GetCurrentWorld();
    (unit.MissileType ? world.killedMissiles : world.killedUnits).push_front({&unit, 0});
    EndGuests(unit);
}

// What it carries that had to be built goes into the player's stock.
void UnloadInto(int player, const Unit& unit) {
    for (const MissileList* left : {&unit.Missiles, &unit.StoredMissiles})
        for (const MissileLoadEntry& entry : *left)
            if (entry.Count > 0 && IsCostly(*entry.type, player))
                ChangeMissileReserve(player, *entry.type, entry.Count);
}

// It takes its weapons from the stock when it is placed again, and so do the guests that come with it then.
void Unload(const Unit& unit, int player) {
    // Calls itself for each guest, so the weapons of guests of guests come back too.
    UnloadInto(player, unit);
    for (const HostedEntry& guest : unit.Hosted) Unload(*guest.unit, player);
}

void ReturnToReserve(const Unit& unit) {
    if (unit.Owner < 0) return;
    Unload(unit, unit.Owner);
    // The reserve counts base types: a unit disbanded in another state returns as its base form.
    UnitType* type = GetBaseStateType(*unit.Type);
    UnitTypeCountList& reserve = GetCurrentWorld()->players[unit.Owner].AvailableUnits;
    if (PlayerTable[unit.Owner].AI || type->NoAutoDeploy)
        AddUnitTypeCount(reserve, type, 1);
    else
        AddUnitTypeCountAtCurrentTick(reserve, type, 1);
    ChangeUnitReserve(unit.Owner, *type, 1);
}

// Tells three endings apart: a unit still alive has gone aboard another and needs no more than the
// first steps, a withdrawn one goes to the reserve, and the rest are buried. StopActing comes
// before all of them.
void RemoveUnit(Unit& unit) {
    StopActing(unit);
    if (!InHeadWorld()) Happened.unitLeftMap(unit);
    // Aboard another unit it lives on.
    if (IsAlive(unit)) {
        if (InHeadWorld()) PostUnitEvent(unit.Owner, ScriptEventInactive, unit);
        return;
    }
    bool killed = !unit.Withdrawn;
    if (!InHeadWorld()) {
        Deselect(unit);
        Happened.unitLost(unit);
    } else if (killed) {
        // After all steps: who takes weapons from the reserve in this tick comes first in every world.
        if (unit.KillFlags & Disbands) ReturnToReserve(unit);
        Tell(UnitEnds{&unit, unit.DestroyedByThisUnit});
        PostDestroyedEvents(unit);
    }
    // It may stand in either list of its host. Left there, it would still be named by the host
    // after its end.
    if (unit.Host) {
        RemoveLaunchedHosted(*unit.Host, unit);
        RemoveHosted(*unit.Host, unit);
    }
    PostLossNotices(unit);
    killed ? Bury(unit) : GoToReserve(unit);
}

void RemoveMissile(Unit& missile) {
    StopActing(missile);
    if (InHeadWorld())
        Tell(UnitEnds{&missile, missile.DestroyedByThisUnit});
    else
        Happened.unitLost(missile);
    PostLossNotices(missile);
    Bury(missile);
}

// Without a unit that can set it a player's level of alert can't stay.
void DropAlerts(PlayerSet players) {
    // Who still has an operational unit of this kind is struck off, and those left over fall to
    // level 0. The dead must have left the list of units by now.
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Type->CanSetDEFCON && IsOperational(*node.unit)) players.Remove(node.unit->Owner);
    for (int player : players) {
        TargetDefcon peace{player, 0};
        peace.Apply();
        Tell(peace);
    }
}

// In ticks. The ages in the killed lists are counted in sweeps instead.
constexpr int64_t SweepPeriod = 60;

// From the place on; the end without one. Most have been in play all the time, and needn't be looked at.
size_t FindDead(size_t place) {
    const std::vector<Unit*>& units = ListUnitsOnMap();
    const bool knowsLeavers = KnowsLeaversOfTick();
    // Where the leavers of the tick are known, the cheap look at them spares the other units the
    // full test. Where they aren't, every unit from the place on is tested.
    auto isDead = [&](const Unit* unit) { return (!knowsLeavers || HasLeftInTick(*unit)) && !IsOperational(*unit); };
    return size_t(std::find_if(units.begin() + ptrdiff_t(place), units.end(), isDead) - units.begin());
}

}  // namespace

// Returns each removed unit that had a group along with that group, since the unit itself no
// longer belongs to it.
std::vector<LostMember> RemoveDeadUnits() {
    WorldState& world = *GetCurrentWorld();
    std::vector<LostMember> members;
    PlayerSet alertOwners;
    auto node = world.units.begin();
    // The place in the array and the node in the list must move together. With dead units at 3 and
    // 7, the node goes 3 on and that unit is taken out; the second now stands at 6, so the node
    // goes 3 on again. The end is reached when FindDead gives the size of the list.
    for (size_t place = 0, dead = 0; (dead = FindDead(place)) < world.units.size(); place = dead) {
        std::advance(node, ptrdiff_t(dead - place));
        Unit& unit = *node->unit;
        // The reference to the unit outlives its node, which only points to it.
        node = TakeUnitFromWorldList(node, dead);
        NoteLeaver(unit);
        // Only players who lose such a unit here need their alert checked afterwards.
        if (unit.Type->CanSetDEFCON) alertOwners.Add(unit.Owner);
        if (unit.Group) {
            // Noted before LeaveGroup, while the unit still names its group.
            members.push_back({&unit, unit.Group});
            LeaveGroup(unit);
        }
        RemoveUnit(unit);
    }
    UnitAhead soon(world.missiles, 16);
    for (node = world.missiles.begin(); node != world.missiles.end(); soon.Follow()) {
        if (const Unit* next = soon.Get()) Fetch(next);
        Unit& missile = *node->unit;
        // A position that is no number would spread into all that is reckoned from it, so such a
        // missile is given a power below zero to end it here.
        if (std::isnan(missile.Position.mapX) || std::isnan(missile.Position.mapY)) missile.power = -1;
        if (IsAlive(missile)) {
            ++node;
            continue;
        }
        node = world.missiles.erase(node);
        RemoveMissile(missile);
    }
    // Ageing the killed lists and dropping alerts is left to the head world.
    if (!world.isHead) return members;
    if (IsWorldTick(SweepPeriod, 0)) {
        constexpr int64_t releaseAge = 20;
        for (UnitList* list : {&world.killedUnits, &world.killedMissiles})
            AgeKilledList(*list, std::numeric_limits<int32_t>::max(), releaseAge);
    }
    if (alertOwners) DropAlerts(alertOwners);
    return members;
}

// ---- Letting go ----

namespace {

// Starts from all the places listed here that may hold pointers to units and marks what they link
// to. Whoever adds another place that keeps such pointers must add it here too, or a killed unit
// could be retired while still named there.
void StampReferencedUnits(int slot, int64_t stamp) {
    WorldState& world = *GetCurrentWorld();
    auto stampAll = [&](const auto& units) {
        for (const auto& entry : units)
            if (entry.unit) StampLinkedUnits(*entry.unit, slot, stamp);
    };
    stampAll(world.units);
    stampAll(world.missiles);
    stampAll(world.fadingUnits);
    for (const QueuedUnits* queued : {&PendingCreatedUnits, &PendingLaunchedMissiles})
        queued->Any([&](Unit& unit) { return StampLinkedUnits(unit, slot, stamp), false; });
    for (const Unit* dummy : DummyUnits.reference) StampLinkedUnits(*dummy, slot, stamp);
    for (int player = 0; player < MaxPlayers; player++) {
        for (const Unit* unit : world.players[player].DisassembledUnits) StampLinkedUnits(*unit, slot, stamp);
        StampStrategyUnits(player, slot, stamp);
        StampScriptUnits(player, slot, stamp);
    }
    StampPlannedUnits(slot, stamp);
    StampDeferredUnits(slot, stamp);
    if (CurrentMap)
        for (const auto& city : CurrentMap->Cities) {
            Unit* unit = city->CityUnit.reference;
            if (!unit) continue;
            TidyLastAttacked(*unit);  // no step of its own does
            StampLinkedUnits(*unit, slot, stamp);
        }
    // Comes last because it builds on the marks made above: a killed unit that is still named
    // keeps its chain of hosts as well.
    for (const UnitList* list : {&world.killedUnits, &world.killedMissiles})
        for (const UnitNode& node : *list)
            if (GetVisitStamp(*node.unit, slot) == stamp) StampUnitAndHostChain(*node.unit, slot, stamp);
}

// What nobody has named for so many sweeps is handed on for destruction.
void RetireUnreferenced(UnitList& killed, UnitList& retired, int64_t maximumAge, const UnitWalk& referenced) {
    for (auto node = killed.begin(); node != killed.end();) {
        // Taken beforehand, since the splice moves the node into the other list and its successor
        // would then be found there.
        auto next = std::next(node);
        node->count = referenced.IsMarked(*node->unit) ? 0 : node->count + 1;
        // The count must exceed the age: with 20 a missile goes when it reaches 21, and a single
        // mark before that sets it back to 0.
        if (node->count > maximumAge) {
            ReleaseContactSchedules(*node->unit);
            // From here on messages can't find the unit by the hash, where Bury had left it.
            if (!node->unit->MissileType) UnhashUnit(*GetCurrentWorld(), node->unit);
            retired.splice(retired.begin(), killed, node);
        }
        node = next;
    }
}

}  // namespace

void SweepUnreferencedObjects() {
    WorldState& world = *GetCurrentWorld();
    static int64_t sweptFrame = -1;  // many ticks may fall into a frame
    // The exchange stores the new frame and returns the old one, so only the first call in a frame
    // clears the faded. They go before the marking, which would otherwise start from them too.
    if (std::exchange(sweptFrame, UITick) != UITick)
        world.fadingUnits.remove_if(
            [](const FadingUnit& fading) { return fading.timeOfDeath + FadingUnit::FadingTime <= UITick; });
    if (!IsWorldTick(SweepPeriod, 0)) return;
    for (const UnitNode& node : world.killedUnits) ResetDerivedState(*node.unit, false);
    UnitWalk referenced;
    StampReferencedUnits(referenced.Slot(), referenced.Stamp());
    constexpr int64_t unitAge = 60, missileAge = 20;
    RetireUnreferenced(world.killedUnits, world.retiredUnits, unitAge, referenced);
    RetireUnreferenced(world.killedMissiles, world.retiredMissiles, missileAge, referenced);
}

// ---- Arriving ----

Unit* ResolveDummyUnit(Unit* unit) {
    // Pointers to the dummy are already in use, so the real unit's contents move into the dummy
    // rather than the other way round. The unit passed in is freed, and the caller must go on with
    // the returned one. Without a matching UID the unit comes back as it is.
    if (!unit) return nullptr;
    std::vector<Unit*>& dummies = DummyUnits[CurrentWorldHalf()];
    auto found = std::ranges::find_if(dummies, [&](const Unit* dummy) { return dummy->UID == unit->UID; });
    if (found == dummies.end()) return unit;
    Unit* dummy = *found;
    dummies.erase(found);
    // The dummy's own schedules must go before the move overwrites them.
    ReleaseContactSchedules(*dummy);
    *dummy = std::move(*unit);
    // The moved contents still refer to the old address: the schedule's subject, and the guests
    // through their Host.
    if (dummy->ContactSchedule) dummy->ContactSchedule->subject->unit = dummy;
    for (const HostedEntry& hosted : dummy->Hosted)
        if (hosted.unit && hosted.unit->Host == unit) hosted.unit->Host = dummy;
    SetHost(*dummy, dummy->Host);  // it may have been named as its own
    // The guests belong to the dummy now, so the list is emptied before the old object is freed.
    unit->Hosted.clear();
    FreeUnit(unit);
    LogWarning("Dummy unit resolved! %d\n", int(dummy->UID));
    return dummy;
}

// The owner isn't changed in place: a new unit of the same type takes over position, course,
// configuration and name. Guests follow by the same way, each with the new unit as its host.
void ChangeOwner(Unit& unit, int owner, Unit* host) {
    if (unit.Owner == owner) return;
    Unit& taken = *NewUnit(unit.Type, owner, host, {.refill = false});
    taken.Position.SetFromMapCoords(unit.Position.mapX, unit.Position.mapY);
    taken.HeadingNormal = unit.HeadingNormal;
    taken.TargetHeadingNormal = unit.TargetHeadingNormal;
    taken.Tilt = unit.Tilt;
    taken.SatelliteTraverseProgress = unit.SatelliteTraverseProgress;
    taken.SatelliteTraverseVector = unit.SatelliteTraverseVector;
    taken.ConfigUsed = unit.ConfigUsed;
    taken.ChosenConfig = unit.ChosenConfig;
    taken.OwnName = unit.OwnName;
    UnloadInto(owner, unit);  // every world arms a new unit from there
    RequestCreate(taken, host, false);
    // The lower value counts: 80 left of a stronger build becomes 60 if the new owner's units have
    // no more, while a damaged 30 stays 30.
    taken.power = std::min(unit.power, taken.power);  // the former owner may have known how to build them stronger
    taken.RangeLeft = unit.RangeLeft;
    if (InHeadWorld()) {
        // The others have made a new one.
        SendHealth(taken);
        Tell(UnitPathAndOrders{&taken});
        // The fall of a city is told to the scripts of all players, that of another unit only to
        // the old and the new owner.
        if (unit.City) {
            PostSiegeEvent(AllScriptPlayers, ScriptEventOccupied, unit, owner);
        } else {
            PostSiegeEvent(unit.Owner, ScriptEventOccupied, unit, owner);
            PostSiegeEvent(owner, ScriptEventOccupied, unit, owner);
        }
    }
    // Goes through a copy, as the unit's own list may change while its guests are taken over.
    for (const HostedEntry& hosted : HostedList(unit.Hosted))
        if (hosted.unit) ChangeOwner(*hosted.unit, owner, &taken);
    // Only the outermost old unit is exploded here. Its guests were called with a host and skip
    // this.
    if (!host) Explode(unit, false, {}, nullptr);
}

void Deselect(Unit& unit) {
    // Must be asked before the flag is cleared, as only a unit that was selected is reported.
    if (unit.Selected && unit.Owner == LocalPlayer) Happened.unitDeselected(unit);
    unit.Selected = false;
}
