#include "warplan/plan_timing.h"

#include <algorithm>

#include "rules/missiles/targeting.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"
#include "warplan/gathering.h"
#include "warplan/plan_weapons.h"

namespace {

float TimeOfWay(float km, float speed) { return speed > 0 ? km / speed : 0; }

float DistanceKmToTarget(const Unit& unit, const UnitOrder& order) {
    return order.target ? DistanceKmToLocation(unit, GetKnownPlace(*order.target)) : 0;
}

const MissileList& GetWeaponsFor(const Unit& shooter, const UnitOrder& order) {
    return GetWeapons(shooter, order.ConfigID ? GetWeaponConfigByNumber(*shooter.Type, order.ConfigID) : nullptr);
}

// To take the form in which it fights.
float GetFormChangeTime(const Unit& unit) {
    const OrderKind order = GetStateSwitchOrder(*unit.Type, AttackShift);
    return order == otNone ? 0 : GetStateSwitchTime(*unit.Type, order);
}

float EstimateMoveTime(const Unit& unit, const GlobePoint& point) {
    const UnitType& form = *ResolveStateForSituation(*unit.Type, AttackShift);
    return GetFormChangeTime(unit) + TimeOfWay(DistanceKmToLocation(unit, point), GetSpeed(form, unit.Owner));
}

float GetFlightTime(const Unit& unit, const Unit* target, const WeaponInReach& weapon, float km) {
    return TimeOfWay(km, GetValueAgainstTarget(*weapon.Missile(), SpeedProperty, unit, target, false));
}

// Getting ready to fire is part of the order's delay.
float EstimateOwnAttackTime(const Unit& unit, const UnitOrder& order) {
    const WeaponInReach weapon = ChooseLongestRangeWeapon(unit, GetWeaponsFor(unit, order), order.target);
    if (!weapon.entry) return 0;
    return GetFormChangeTime(unit) + GetFlightTime(unit, order.target, weapon, DistanceKmToTarget(unit, order));
}

// From its launch: it comes into range, fires, and the missile flies.
float EstimateGuestAttackTime(const Unit& guest, const UnitOrder& order) {
    const WeaponInReach weapon = ChooseLongestRangeWeapon(guest, GetWeaponsFor(guest, order), order.target);
    if (!weapon.entry) return 0;
    const float distance = DistanceKmToTarget(guest, order), speed = GetSpeed(*guest.Type, guest.Owner);
    const float approach = distance < weapon.range ? GetLaunchTime(*weapon.entry, &guest, order.target) / 4
                                                   : TimeOfWay(distance - weapon.range, speed);
    const float aiming = HasAttackOnMove(*guest.Type, guest.Owner) ? 0 : GetAttackDelayForUnit(*guest.Type, guest);
    return approach + aiming + GetFlightTime(guest, order.target, weapon, std::min(distance, weapon.range));
}

float EstimatePlannedOrderTime(const Unit& unit, const UnitOrder& order) {
    if (order.kind == otGoto) return EstimateMoveTime(unit, order.point);
    if (order.kind == otAttack) return EstimateOwnAttackTime(unit, order);
    return order.kind == otLaunchAircraft && order.subject ? EstimateGuestAttackTime(*order.subject, order) : 0;
}

void SyncOrders(Unit& unit, bool synchronise) {
    UnitWarPlanState& state = *unit.WarPlanState;
    const AssumeAttackState attacks(unit);
    struct Planned {
        UnitOrder& order;
        float delay, time;  // until the unit gets to it, and with the order itself
    };
    std::vector<Planned> plan;
    const std::vector<int64_t> ticks = EstimateOrderTimes(unit, state.PlannedOrders);
    state.PlannedTime = 0;
    for (UnitOrder& order : state.PlannedOrders) {
        const float delay = float(ticks[plan.size()]) * TickTime;
        plan.push_back({order, delay, delay + EstimatePlannedOrderTime(unit, order)});
        state.PlannedTime = std::max(state.PlannedTime, plan.back().time);
    }
    if (!synchronise) return;
    for (auto& [order, delay, time] : plan) {
        if (order.kind == otStateUp || order.kind == otStateDown || order.kind == otDisassemble) continue;
        order.compl_ = state.PlannedTime - (order.kind == otAttack ? time : delay);
    }
}

UnitOrder MakeWait(const Unit& unit, float time) {
    UnitOrder wait = InitUnitOrder(otWait, unit.Position);
    wait.compl_ = time;
    return wait;
}

}  // namespace

float SyncPlannedOrders(const std::vector<Unit*>& units, bool synchronise) {
    float longest = 0, shortest = 0;
    for (Unit* unit : units) {
        SyncOrders(*unit, synchronise);
        const float time = unit->WarPlanState->PlannedTime;
        longest = std::max(longest, time);
        if (time > 0 && (shortest == 0 || time < shortest)) shortest = time;
    }
    return synchronise ? longest : shortest;
}

float SyncSimultaneousStrike(const std::vector<Unit*>& units) {
    const float firstGuess = SyncPlannedOrders(units, true);
    float duration = 0;
    for (Unit* unit : units) {
        // Its weapons get ready while it waits.
        const WeaponDelayList delays = unit->Delays;
        AdvanceWeaponDelays(unit->Delays, firstGuess - unit->WarPlanState->PlannedTime);
        SyncOrders(*unit, true);
        unit->Delays = delays;
        duration = std::max(duration, unit->WarPlanState->PlannedTime);
    }
    for (Unit* unit : units) {
        UnitWarPlanState& state = *unit->WarPlanState;
        if (duration > state.PlannedTime && !state.PlannedOrders.empty())
            state.PlannedOrders.push_front(MakeWait(*unit, duration - state.PlannedTime));
    }
    return duration;
}

void InsertAttackWaits(Unit& unit) {
    OrderList& orders = unit.WarPlanState->PlannedOrders;
    float waited = 0;  // a wait holds back all orders behind it, later waits too
    for (auto order = orders.begin(); order != orders.end(); ++order) {
        if (order->kind != otAttack) continue;
        const float wait = std::exchange(order->compl_, 0) - waited;
        if (wait <= 0) continue;
        waited += wait;
        if (order != orders.begin() && std::prev(order)->kind == otWait)
            std::prev(order)->compl_ += wait;
        else
            orders.insert(order, MakeWait(unit, wait));
    }
}
