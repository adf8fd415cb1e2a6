// How a sub-plan goes from wave to wave.
#include <algorithm>
#include <unordered_set>
#include <utility>

#include "net/messages/unit_orders.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_supply.h"
#include "seams/turns.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/unit_queries.h"
#include "warplan/plan_orders.h"
#include "warplan/plan_thread.h"
#include "warplan/plan_weapons.h"
#include "warplan/strategic_plan.h"
#include "warplan/strike_computation.h"
#include "warplan/world_lock.h"

namespace {

using UnitSet = std::unordered_set<const Unit*>;

// The next wave is planned from the units' orders, which come back from the head world within this time.
constexpr float ShortestWave = 25 * TickTime;
// Clearing it leaves the other patrol bits alone: 0x83 becomes 0x03.
constexpr uint8_t RoamingPatrolBit = 0x80;

bool IsOwnAndOperational(const Unit& unit) { return unit.Owner == LocalPlayer && IsOperational(unit); }

bool IsStrike(const UnitOrder& order) {
    return order.kind == otAttack || order.kind == otLaunchAircraft || order.kind == otWait;
}

// Nobody else sends a player's troops to a place exactly.
bool IsConquest(const UnitOrder& order) { return order.kind == otGoto && order.opt.exactly; }

bool IsOfPlan(const UnitOrder& order, int planType) {
    return planType == StrikePlan ? IsStrike(order) : IsConquest(order) || order.kind == otWait;
}

// Whom the player has sent elsewhere meanwhile obeys that.
void StandDown(Unit& unit, int planType) {
    const AIHold thinkers(AIHold::ForReading);  // they read the list too
    // The list is edited as a copy; the unit's orders change only through the request sent below.
    OrderList own = GetLatestOrders(unit);
    // When no order belongs to the plan, the unit's orders stay untouched. A strike plan takes out
    // every attack here, so an attack can be left over only after an occupation.
    const bool serves = own.remove_if([&](const UnitOrder& order) { return IsOfPlan(order, planType); });
    auto isPlayers = [](const UnitOrder& order) {
        return !order.automatic &&
               (order.kind == otGoto || order.kind == otAttack || order.kind == otBoard || order.kind == otDisassemble);
    };
    // If nothing that the player ordered remains, the unit stops; otherwise the shortened list is
    // sent. An attack followed by the player's own goto leaves just the goto after a strike plan.
    if (serves && std::ranges::none_of(own, isPlayers))
        RequestStopKeepingFollow(unit);
    else if (serves)
        RequestUnitOrder(unit, own, false);
    if (!(unit.PatrolEnabledBitscale & RoamingPatrolBit)) return;
    unit.RequestedPatrolBitscale &= ~RoamingPatrolBit;
    RequestPatrolEnabled(unit, unit.PatrolEnabledBitscale & ~RoamingPatrolBit);
}

// It waits for nobody any more, and comes home when it has no other strikes.
void CallOffStrikes(Unit& aircraft, const std::vector<Unit*>& targets) {
    const AIHold thinkers(AIHold::ForReading);  // they read the list too
    OrderList left = GetLatestOrders(aircraft);
    auto isCalledOff = [&](const UnitOrder& order) {
        // Waits go whatever they are for, strikes only when their target is listed. With A listed,
        // "attack A, wait, attack B" becomes "attack B". When nothing matches, no request is sent.
        return order.kind == otWait || (IsStrike(order) && std::ranges::count(targets, order.target));
    };
    if (left.remove_if(isCalledOff)) RequestUnitOrder(aircraft, left, true);
}

// Who is in flight goes on to other targets than these.
void Release(Unit& unit, int planType, const std::vector<Unit*>& targets) {
    if (!IsOwnAndOperational(unit)) return;
    // A unit on the ground loses its orders of the plan's kind whatever their target; one in
    // flight, and each aircraft it has launched, loses only waits and strikes on the listed
    // targets.
    IsInFlight(unit) ? CallOffStrikes(unit, targets) : StandDown(unit, planType);
    for (const UnitRefNode& out : unit.LaunchedHosted)
        if (out.unit && IsOwnAndOperational(*out.unit)) CallOffStrikes(*out.unit, targets);
}

// Those that its next strike asks for.
WeaponConfig* GetNextWeapons(const Unit& unit) {
    const OrderList& orders = GetLatestOrders(unit);
    const auto strike = std::ranges::find(orders, otAttack, &UnitOrder::kind);
    // Only the first attack counts. If it names a hosted type, its configuration isn't taken for
    // this unit, which then keeps the one in use. That can be null, so the caller must test the
    // result.
    const bool named = strike != orders.end() && strike->ConfigID && !strike->HostedTypeID;
    return named ? GetWeaponConfigByNumber(*unit.Type, strike->ConfigID) : unit.ConfigUsed;
}

void Reload(Unit& unit) {
    if (IsInFlight(unit) || !IsOutOfWeapons(unit, true)) return;
    WeaponConfig* weapons = GetNextWeapons(unit);
    if (weapons && HasMissilesForWeaponConfig(unit, *weapons, nullptr)) RequestUnitWeaponConfig(unit, nullptr, weapons);
}

// The list is taken by value because it is filtered and reordered, while the sub-plan's Attacker
// list must keep its members and order.
void Reload(std::vector<Unit*> units) {
    std::erase_if(units, [](const Unit* unit) { return !IsOwnAndOperational(*unit); });
    // Units that have a target but no missile ask first; within both groups the order stays. The
    // projection returns a reference, so no unit is copied.
    std::ranges::stable_partition(
        units, HasTargetButNoMissile, [](const Unit* unit) -> auto& { return *unit; });
    for (Unit* unit : units) Reload(*unit);
}

bool IsAllOccupied(const PlayerAISubPlan& subPlan) {
    const PlayerSet friends = GetSideMask(LocalPlayer);
    auto isTaken = [&](const Unit* unit) {
        return IsTakenBySideOf(*unit, LocalPlayer) || IsOwnedByOneOf(*unit, friends);
    };
    // Freshly gathered targets count too, so a newly found one keeps the occupation going. With no
    // targets at all both tests hold, and Tick then stops the sub-plan.
    return std::ranges::all_of(subPlan.Target, isTaken) &&
           std::ranges::all_of(subPlan.GatherTargetPreview(), isTaken, &GatheredUnit::unit);
}

UnitSet ToSet(const GatheredUnits& gathered) {
    UnitSet units;
    for (const GatheredUnit& entry : gathered) units.insert(entry.unit);
    return units;
}

// Until peace, or the ban on all that it would fire, is over.
float GetTimeHeldBack(const PlayerAISubPlan& subPlan) {
    const WorldState& world = *GetCurrentWorld();
    const bool banned = subPlan.Obstacle == StrikeObstacle::WeaponsBanned && AreStrikesBanned(subPlan);
    if (subPlan.PlanType != StrikePlan || !(banned || IsPeaceTimerActive())) return 0;
    // A ban waits for the later of both timers. At tick 1000, with peace until 1300 and the ban
    // until 1500, a banned strike is held back for 500 ticks and any other for 300.
    const int64_t end = banned ? std::max(world.peaceTimer, world.noNukesTimer) : world.peaceTimer;
    if (end > world.tick) return float(end - world.tick) * TickTime;
    return std::max(subPlan.Duration, ShortestWave);  // nobody knows when a vote will allow them
}

}  // namespace

void PlayerAISubPlan::Command(Order command) {
    // Poll passes its pending command on even when there is none.
    if (command == NoCommand) return;
    if (ComputeState != Idle) {
        // While planning is under way only the latest command is kept, for Poll to carry out
        // afterwards.
        PendingCommand = command;
    } else if (command == Start) {
        // A further wave keeps the first start tick, and with it the older claim on units in
        // MarkClaimedUnits.
        if (!Started) StartTick = CurrentWorldTick();
        Started = true;
        // Time held back is stored as negative: 90 seconds give -90, which Tick counts up. No
        // orders go out until then, and Tick plans anew at the end of it.
        Elapsed = -GetTimeHeldBack(*this);
        if (!IsHeldBack()) SendPlannedOrders(*this);
        PendingCommand = NoCommand;
    } else {
        // Refresh and Restart begin with empty lists, while Continue and Replan build on the
        // present ones. Restart and Continue leave a Start pending, which Poll issues once the
        // result is there. It is set last because ResetRun clears it.
        if (command == Refresh || command == Restart) ResetRun();
        Prepare();
        PendingCommand = command == Restart || command == Continue ? Start : NoCommand;
    }
}

void PlayerAISubPlan::DispatchPlanning() {
    if (ComputeState != Requested) return;
    ComputeState = Computation ? Queued : Computed;
    if (Computation)
        QueueComputation(Computation);
    else
        PlanOccupation(*this);
}

bool PlayerAISubPlan::Poll() {
    // An interrupted computation is prepared again from new snapshots. Prepare leaves
    // PendingCommand alone, so a waiting Start survives.
    if (ComputeState == Queued && Computation->done && Computation->interrupted) {
        Prepare();
    } else if (ComputeState == Computed || (ComputeState == Queued && Computation->done)) {
        ApplyComputation(*this);
        // This must come before Command, which would otherwise only store the command again
        // instead of carrying it out.
        ComputeState = Idle;
        Command(PendingCommand);
    }
    return ComputeState == Idle;
}

void PlayerAISubPlan::Tick(float dt) {
    if (!Started) return;
    if (PlanType == OccupationPlan && IsAllOccupied(*this)) return Stop(false);
    if (IsTickOfPhase(0)) Reload(Attacker);
    if (IsHeldBack()) {
        // A vote may shorten it. Whoever plans a tick before peace ends finds the best weapons still banned.
        const float left = GetTimeHeldBack(*this);
        // Outside peace the count goes on but never lags behind the time left: from -60 with a
        // step of 1, 20 seconds left give max(-59, -20) = -20, while 100 left give -59.
        Elapsed = IsPeaceTimerActive() ? -left : std::max(Elapsed + dt, -left);
        if (!IsHeldBack()) Command(Continue);
        return;
    }
    Elapsed += dt;
    if (Elapsed < std::max(Duration, ShortestWave)) return;
    if (AutoContinue) {
        // Planning can take several ticks. Without this reset the next tick would ask for Continue
        // again and replace the pending Start, so the wave would be planned over and over.
        Elapsed = 0;
        if (Duration > 0 || PlanType != StrikePlan) {  // after the first strikes nobody is surprised
            StrikeAtOnce();
            // The copy in the editor gets the same change, or ChangeTo would later take the
            // difference for an edit and undo it.
            if (SubPlanSettings* edited = ThePlans.FindEditedCopy(*this)) edited->StrikeAtOnce();
        }
        Command(Continue);
    } else {
        // The sub-plan must count as not started before it plans again, so that it gives way to
        // started ones when units are claimed. The units keep their orders.
        EndWave();
        Command(Replan);
    }
}

void PlayerAISubPlan::Stop(bool replan) {
    if (Started)  // else their orders are the player's own
        for (Unit* unit : Attacker) Release(*unit, PlanType, CurrentTarget);
    EndWave();
    PendingCommand = NoCommand;
    if (replan) Command(Replan);
}

void PlayerAISubPlan::ReleaseLeftOut(int slot) {
    if (!Started) return;
    std::erase_if(Attacker, [&](Unit* unit) {
        if (!(unit->ExcludedFromStrikePlan >> slot & 1)) return false;
        Release(*unit, PlanType, CurrentTarget);
        return true;
    });
}

void PlayerAISubPlan::ChangeTo(const SubPlanSettings& edited) {
    // Copied before the comparison, so that a change of this setting alone doesn't disturb the
    // running wave.
    AutoContinue = edited.AutoContinue;  // which counts when this wave is over
    if (edited == *this) return;
    // Only the settings are swapped; the lists and the state of the run stay. The old ones are
    // still needed for the old attackers and the old plan type.
    const SubPlanSettings before = std::exchange<SubPlanSettings>(*this, edited);
    if (!Started) {
        if (IsAboutToStart()) Command(Restart);
        return;
    }
    const UnitSet attackedBefore = ToSet(before.GatherAttackerPreview()), attack = ToSet(GatherAttackerPreview()),
                  targets = ToSet(GatherTargetPreview());
    const TypePriorities types(Attackers.AllowedTypes);
    // Who has left its area meanwhile, on the plan's errand, is still meant.
    auto goes = [&](const Unit* unit) {
        // A unit stays if the new settings gather it, or if the old ones didn't but its type is
        // still listed. It goes if only the old settings gathered it or its type is listed no
        // more.
        return !attack.contains(unit) &&
               (attackedBefore.contains(unit) || types.Of(*unit->Type) == TypePriorities::NotListed);
    };
    std::vector<Unit*> spared = CurrentTarget;
    std::erase_if(spared, [&](const Unit* target) { return targets.contains(target); });
    // Leaving units drop all current targets, staying ones only those no longer meant. The old
    // plan type applies, for it decides which orders are the plan's.
    for (Unit* unit : Attacker) Release(*unit, before.PlanType, goes(unit) ? CurrentTarget : spared);
    std::erase_if(Attacker, goes);
    // GatherTargets would keep old entries that are still valid enemies, even if the new settings
    // don't mean them.
    Target.clear();
    Command(Continue);
}

void PlayerAISubPlan::EndWave() {
    Started = false;
    StartTick = 0;
    Elapsed = 0;
}

void PlayerAISubPlan::ResetRun() {
    // Moving it out empties the member at once, so Poll can't meet the old result. The local
    // outlives the hold, under which the request to cancel is set.
    if (const auto computation = std::move(Computation)) {
        const PlanWorldHold hold;
        computation->CancelRequested = true;
    }
    ComputeState = Idle;
    PendingCommand = NoCommand;
    CurrentTarget.clear();
    Target.clear();
    Attacker.clear();
}
