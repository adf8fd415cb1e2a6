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
#include "warplan/strike_computation.h"
#include "warplan/world_lock.h"

namespace {

// The next wave is planned from the units' orders, which come back from the head world within this time.
constexpr float ShortestWave = 25 * TickTime;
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
    OrderList own = GetLatestOrders(unit);
    const bool serves = own.remove_if([&](const UnitOrder& order) { return IsOfPlan(order, planType); });
    auto isPlayers = [](const UnitOrder& order) {
        return !order.automatic &&
               (order.kind == otGoto || order.kind == otAttack || order.kind == otBoard || order.kind == otDisassemble);
    };
    if (serves && std::ranges::none_of(own, isPlayers))
        RequestStopKeepingFollow(unit);
    else if (serves)
        RequestUnitOrder(unit, own, false);
    if (!(unit.PatrolEnabledBitscale & RoamingPatrolBit)) return;
    unit.RequestedPatrolBitscale &= ~RoamingPatrolBit;
    RequestPatrolEnabled(unit, unit.PatrolEnabledBitscale & ~RoamingPatrolBit);
}

// The aircraft that are out for it come home from the strikes that are over.
template <class IsOver>
void CallBackAircraft(const Unit& carrier, IsOver isOver) {
    const AIHold thinkers(AIHold::ForReading);  // they read the lists too
    for (const UnitRefNode& out : carrier.LaunchedHosted) {
        if (!out.unit || !IsOwnAndOperational(*out.unit)) continue;
        OrderList left = GetLatestOrders(*out.unit);
        auto isStrikeOver = [&](const UnitOrder& order) {
            return IsStrike(order) && order.target && isOver(*out.unit, order);
        };
        if (left.remove_if(isStrikeOver)) RequestUnitOrder(*out.unit, left, true);
    }
}

void Release(Unit& unit, const PlayerAISubPlan& subPlan) {
    StandDown(unit, subPlan.PlanType);
    CallBackAircraft(unit, [&](const Unit&, const UnitOrder& strike) {
        return std::ranges::count(subPlan.CurrentTarget, strike.target) > 0;
    });
}

// Those that its next strike asks for.
WeaponConfig* GetNextWeapons(const Unit& unit) {
    const OrderList& orders = GetLatestOrders(unit);
    const auto strike = std::ranges::find(orders, otAttack, &UnitOrder::kind);
    const bool named = strike != orders.end() && strike->ConfigID && !strike->HostedTypeID;
    return named ? GetWeaponConfigByNumber(*unit.Type, strike->ConfigID) : unit.ConfigUsed;
}

void Reload(Unit& unit) {
    if (IsInFlight(unit) || !IsOutOfWeapons(unit, true)) return;
    WeaponConfig* weapons = GetNextWeapons(unit);
    if (weapons && HasMissilesForWeaponConfig(unit, *weapons, nullptr)) RequestUnitWeaponConfig(unit, nullptr, weapons);
}

void Reload(std::vector<Unit*> units) {
    std::erase_if(units, [](const Unit* unit) { return !IsOwnAndOperational(*unit); });
    std::ranges::stable_partition(
        units, HasTargetButNoMissile, [](const Unit* unit) -> auto& { return *unit; });
    for (Unit* unit : units) Reload(*unit);
}

bool IsAllOccupied(const PlayerAISubPlan& subPlan) {
    const PlayerSet friends = GetSideMask(LocalPlayer);
    auto isTaken = [&](const Unit* unit) {
        return GetTakerMask(*unit, false) & friends || IsOwnedByOneOf(*unit, friends);
    };
    return std::ranges::all_of(subPlan.Target, isTaken) &&
           std::ranges::all_of(subPlan.GatherTargetPreview(), isTaken, &GatheredUnit::unit);
}

// What one side of a sub-plan no longer means since its settings were changed. Who has left its area meanwhile, on the
// plan's errand, is still meant.
class Unwanted {
  public:
    Unwanted(const PlayerAIGroupCollection& before, const PlayerAIGroupCollection& now,
             const GatheredUnits& gatheredBefore, const GatheredUnits& gatheredNow)
        : m_typesBefore(before.AllowedTypes), m_types(now.AllowedTypes) {
        for (const GatheredUnit& entry : gatheredBefore) m_before.insert(entry.unit);
        for (const GatheredUnit& entry : gatheredNow) m_now.insert(entry.unit);
    }

    bool operator()(const Unit* unit) const {
        auto isListed = [&](const TypePriorities& types) { return types.Of(*unit->Type) != TypePriorities::NotListed; };
        return !m_now.contains(unit) && (m_before.contains(unit) || (isListed(m_typesBefore) && !isListed(m_types)));
    }
    bool HasWithin(float km, const GlobePoint& point) const {
        return std::ranges::any_of(m_before, [&](const Unit* unit) {
            return (*this)(unit) && unit->Position.DistanceTo(point) * KmPerRadian < km;
        });
    }

  private:
    TypePriorities m_typesBefore, m_types;
    std::unordered_set<const Unit*> m_before, m_now;
};

// Since the settings were changed the strike would go too far, or be made with weapons that are no longer allowed.
bool IsRuledOut(const SubPlanSettings& before, const SubPlanSettings& now, const Unit& unit, const Unit& shooter,
                const UnitOrder& strike) {
    auto isAllowed = [&](const SubPlanSettings& settings) {
        const WeaponConfig* weapons =
            strike.ConfigID ? GetWeaponConfigByNumber(*shooter.Type, strike.ConfigID) : shooter.ConfigUsed;
        return (!weapons || settings.AllowsWeapons(*weapons)) &&
               settings.IsWithinRange(DistanceKmToLocation(unit, GetKnownPlace(*strike.target)));
    };
    return isAllowed(before) && !isAllowed(now);
}

// What a unit no longer waits for since the settings were changed. Its first wait is for the others, those between its
// strikes let these hit together.
class NeedlessWaits {
  public:
    NeedlessWaits(const SubPlanSettings& before, const SubPlanSettings& now)
        : m_all(before.InternalSync && !now.InternalSync),
          m_first(m_all || (before.SimultaneousDestruction && !now.SimultaneousDestruction)) {}

    bool operator()(const UnitOrder& order) {  // one after another
        return std::exchange(m_first, m_all) && order.kind == otWait;
    }

  private:
    bool m_all, m_first;
};

// The other strikes of the unit stay as they are timed.
template <class IsUnwanted>
void DropOrders(Unit& unit, int planType, IsUnwanted isUnwanted) {
    const AIHold thinkers(AIHold::ForReading);  // they read the list too
    OrderList left = GetLatestOrders(unit);
    if (!left.remove_if(isUnwanted)) return;
    auto leadsSomewhere = [](const UnitOrder& order) { return order.target || order.kind == otGoto; };
    if (std::ranges::none_of(left, leadsSomewhere)) return StandDown(unit, planType);
    RequestUnitOrder(unit, left, false);
}

// Until peace, or the ban on all that it would fire, is over.
float GetTimeHeldBack(const PlayerAISubPlan& subPlan) {
    const WorldState& world = *GetCurrentWorld();
    const bool banned = subPlan.Obstacle == StrikeObstacle::WeaponsBanned && AreStrikesBanned(subPlan);
    if (subPlan.PlanType != StrikePlan || !(banned || IsPeaceTimerActive())) return 0;
    const int64_t end = banned ? std::max(world.peaceTimer, world.noNukesTimer) : world.peaceTimer;
    if (end > world.tick) return float(end - world.tick) * TickTime;
    return std::max(subPlan.Duration, ShortestWave);  // nobody knows when a vote will allow them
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
        Elapsed = -GetTimeHeldBack(*this);
        if (!IsHeldBack()) SendPlannedOrders(*this);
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
    if (ComputeState == Queued && Computation->done && Computation->interrupted) {
        Prepare();
    } else if (ComputeState == Computed || (ComputeState == Queued && Computation->done)) {
        ApplyComputation(*this);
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
        Elapsed = IsPeaceTimerActive() ? -left : std::max(Elapsed + dt, -left);
        if (!IsHeldBack()) Command(Continue);
        return;
    }
    Elapsed += dt;
    if (Elapsed < std::max(Duration, ShortestWave)) return;
    if (AutoContinue) {
        Elapsed = 0;
        if (Duration > 0 || PlanType != StrikePlan) StrikeAtOnce();  // after the first strikes nobody is surprised
        Command(Continue);
    } else {
        EndWave(*this);
        Command(Replan);
    }
}

void PlayerAISubPlan::Stop(bool replan) {
    if (Started)  // else their orders are the player's own
        for (Unit* unit : Attacker)
            if (IsOwnAndOperational(*unit)) Release(*unit, *this);
    EndWave(*this);
    PendingCommand = NoCommand;
    if (replan) Command(Replan);
}

void PlayerAISubPlan::ReleaseLeftOut(int slot) {
    if (!Started) return;
    std::erase_if(Attacker, [&](Unit* unit) {
        if (!(unit->ExcludedFromStrikePlan >> slot & 1)) return false;
        if (IsOwnAndOperational(*unit)) Release(*unit, *this);
        return true;
    });
}

void PlayerAISubPlan::ReleaseUnwanted(const SubPlanSettings& before) {
    if (!Started) return;
    const Unwanted attackers(before.Attackers, Attackers, before.GatherAttackerPreview(), GatherAttackerPreview());
    const Unwanted targets(before.Targets, Targets, before.GatherTargetPreview(), GatherTargetPreview());
    auto isOver = [&](const Unit& unit, const Unit& shooter, const UnitOrder& strike) {
        return targets(strike.target) || IsRuledOut(before, *this, unit, shooter, strike);
    };
    std::erase_if(Attacker, [&](Unit* unit) {
        const bool goes = attackers(unit);
        if (!IsOwnAndOperational(*unit)) return goes;
        if (goes) {
            Release(*unit, *this);
            return true;
        }
        DropOrders(*unit, PlanType, [&, isNeedless = NeedlessWaits(before, *this)](const UnitOrder& order) mutable {
            if (isNeedless(order)) return true;
            if (PlanType != StrikePlan)
                return IsConquest(order) && targets.HasWithin(unit->Type->OccupationRadius, order.point);
            return IsStrike(order) && order.target && isOver(*unit, order.subject ? *order.subject : *unit, order);
        });
        CallBackAircraft(
            *unit, [&](const Unit& aircraft, const UnitOrder& strike) { return isOver(*unit, aircraft, strike); });
        return false;
    });
    for (std::vector<Unit*>* units : {&Target, &CurrentTarget})
        std::erase_if(*units, [&](const Unit* unit) { return targets(unit); });
    if (ComputeState != Idle) Command(Continue);  // what is being planned still counts with them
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
