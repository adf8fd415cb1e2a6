// How a sub-plan goes from wave to wave.
#include <algorithm>

#include "net/messages/unit_settings.h"
#include "net/messages/unit_supply.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "units/combat/weapon_choice.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/unit_queries.h"
#include "warplan/plan_orders.h"
#include "warplan/plan_thread.h"
#include "warplan/strike_computation.h"
#include "warplan/world_lock.h"

namespace {

// The next wave is planned from the units' orders, which come back from the head world within this time.
constexpr float ShortestWave = 25 * TickTime;
constexpr uint8_t RoamingPatrolBit = 0x80;

bool IsOwnAndOperational(const Unit& unit) { return unit.Owner == LocalPlayer && IsOperational(unit); }

void Release(Unit& unit) {
    RequestStopKeepingFollow(unit);
    if (!(unit.PatrolEnabledBitscale & RoamingPatrolBit)) return;
    unit.RequestedPatrolBitscale &= ~RoamingPatrolBit;
    RequestPatrolEnabled(unit, unit.PatrolEnabledBitscale & ~RoamingPatrolBit);
}

void Reload(Unit& unit) {
    if (unit.ConfigUsed && IsOutOfWeapons(unit, true) && HasMissilesForWeaponConfig(unit, *unit.ConfigUsed, nullptr))
        RequestUnitWeaponConfig(unit, nullptr, unit.ConfigUsed);
}

bool IsAllOccupied(const PlayerAISubPlan& subPlan) {
    const uint32_t friends = GetAllyMask(LocalPlayer) | 1u << LocalPlayer;
    auto isTaken = [&](const Unit* unit) {
        return GetOccupierMask(*unit, false) & friends || IsOwnedByOneOf(*unit, friends);
    };
    return std::ranges::all_of(subPlan.Target, isTaken) &&
           std::ranges::all_of(subPlan.GatherTargetPreview(), isTaken, &GatheredUnit::unit);
}

void EndWave(SubPlanWave& wave) {
    wave.Started = false;
    wave.StartTick = 0;
    wave.Elapsed = 0;
}

}  // namespace

void PlayerAISubPlan::Command(Order command) {
    if (command == NoCommand) return;
    if (ComputeState != Idle) {
        PendingCommand = command;
    } else if (command == Start) {
        if (!Started) StartTick = CurrentWorldTick();
        Started = true;
        Elapsed = 0;
        SendPlannedOrders(*this);
        PendingCommand = NoCommand;
    } else {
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
    if (ComputeState == Computed || (ComputeState == Queued && Computation->done)) {
        ApplyComputation(*this);
        ComputeState = Idle;
        Command(PendingCommand);
    }
    return ComputeState == Idle;
}

void PlayerAISubPlan::Tick(float dt) {
    if (!Started) return;
    if (PlanType == OccupationPlan && IsAllOccupied(*this)) return Stop(false);
    if (IsTickOfPhase(0))
        for (Unit* unit : Attacker)
            if (IsOwnAndOperational(*unit)) Reload(*unit);
    Elapsed += dt;
    if (Elapsed < std::max(Duration, ShortestWave)) return;
    if (AutoContinue) {
        Elapsed = 0;
        InternalSync = SimultaneousDestruction = false;  // later waves have nobody to surprise
        Command(Continue);
    } else {
        EndWave(*this);
        Command(Replan);
    }
}

void PlayerAISubPlan::Stop(bool replan) {
    if (Started)  // else their orders are the player's own
        for (Unit* unit : Attacker)
            if (IsOwnAndOperational(*unit)) Release(*unit);
    EndWave(*this);
    PendingCommand = NoCommand;
    if (replan) Command(Replan);
}

void PlayerAISubPlan::ResetRun() {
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
