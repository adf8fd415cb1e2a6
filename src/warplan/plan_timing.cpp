/*
 * Estimates how long planned orders take and turns the differences into waits, so that strikes
 * land together. SyncOrders is the core: it notes a unit's PlannedTime and, on request, writes
 * into each order's compl_ how much time it has to spare. SyncSimultaneousStrike then puts a wait
 * in front of the faster units. InsertWaits builds on both results, so PlannedTime and compl_ must
 * be up to date when it turns spare time into separate wait orders.
 */
#include "warplan/plan_timing.h"

#include <algorithm>
#include <map>
#include <ranges>

#include "rules/missiles/missile_list.h"
#include "rules/missiles/targeting.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "warplan/gathering.h"
#include "warplan/plan_weapons.h"

namespace {

// Aircraft may leave so much too early. They circle until it is time.
constexpr float TimeToSpare = 0.2f;

// A speed of zero gives no time at all instead of a division by zero, so what can't move counts as
// being there already.
float TimeOfWay(float km, float speed) { return speed > 0 ? km / speed : 0; }

float DistanceKmToTarget(const Unit& unit, const UnitOrder& order) {
    return order.target ? DistanceKmToLocation(unit, GetSeenPosition(*order.target, LocalPlayer)) : 0;
}

// A ConfigID of 0 means the weapons that are loaded now.
const MissileList& GetWeaponsFor(const Unit& shooter, const UnitOrder& order) {
    return GetWeapons(shooter, order.ConfigID ? GetWeaponConfigByNumber(*shooter.Type, order.ConfigID) : nullptr);
}

// To take the form in which it fights.
float GetFormChangeTime(const Unit& unit) {
    const OrderKind order = GetStateSwitchOrder(*unit.Type, AttackShift);
    return order == otNone ? 0 : GetStateSwitchTime(*unit.Type, order);
}

// The speed is that of the form in which the unit fights, not of its present one, and the change
// into that form is added.
float EstimateMoveTime(const Unit& unit, const GlobePoint& point) {
    const UnitType& form = *ResolveStateForSituation(*unit.Type, AttackShift);
    return GetFormChangeTime(unit) + TimeOfWay(DistanceKmToLocation(unit, point), GetSpeed(form, unit.Owner));
}

float GetFlightTime(const Unit& unit, const Unit* target, const WeaponInReach& weapon, float km) {
    return TimeOfWay(km, GetValueAgainstTarget(*weapon.Missile(), SpeedProperty, unit, target, false));
}

// Getting ready to fire is part of the order's delay, and so is the form in which alone the unit can.
float EstimateOwnAttackTime(const Unit& unit, const UnitOrder& order) {
    const WeaponInReach weapon = ChooseLongestRangeWeapon(unit, GetWeaponsFor(unit, order), order.target);
    if (!weapon.entry) return 0;
    const float change = GetTimeToAttackForm(unit, order.target) > 0 ? 0 : GetFormChangeTime(unit);
    return change + GetFlightTime(unit, order.target, weapon, DistanceKmToTarget(unit, order));
}

// From its launch: it comes into range, fires, and the missile flies.
float EstimateGuestAttackTime(const Unit& guest, const UnitOrder& order) {
    const WeaponInReach weapon = ChooseLongestRangeWeapon(guest, GetWeaponsFor(guest, order), order.target);
    if (!weapon.entry) return 0;
    const float distance = DistanceKmToTarget(guest, order), speed = GetSpeed(*guest.Type, guest.Owner);
    // With the target 500 km away and a range of 300, the guest flies 200 km and its missile 300.
    // If it is in range from the start, a quarter of the launch time stands for the approach.
    const float approach = distance < weapon.range ? GetLaunchTime(*weapon.entry, &guest, order.target) / 4
                                                   : TimeOfWay(distance - weapon.range, speed);
    const float aiming = HasAttackOnMove(*guest.Type, guest.Owner) ? 0 : GetAttackDelayForUnit(*guest.Type, guest);
    return approach + aiming + GetFlightTime(guest, order.target, weapon, std::min(distance, weapon.range));
}

// Other kinds of orders, and launches without a guest, take no time of their own. Only the delay
// until the unit gets to them counts.
float EstimatePlannedOrderTime(const Unit& unit, const UnitOrder& order) {
    if (order.kind == otGoto) return EstimateMoveTime(unit, order.point);
    if (order.kind == otAttack) return EstimateOwnAttackTime(unit, order);
    return order.kind == otLaunchAircraft && order.subject ? EstimateGuestAttackTime(*order.subject, order) : 0;
}

void SyncOrders(Unit& unit, bool synchronise) {
    UnitWarPlanState& state = *unit.WarPlanState;
    // Lives until the end of the function, so that all the estimates below are made for the unit
    // as it attacks.
    const AssumeAttackState attacks(unit);
    struct Planned {
        UnitOrder& order;
        float delay, time;  // until the unit gets to it, and with the order itself
    };
    // Its entries refer to the orders in the unit's own list, which must not lose any before the
    // last loop is done.
    std::vector<Planned> plan;
    // Holds one entry for each order in the same sequence, which is why the size of the growing
    // plan serves as index.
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
        // An attack that would be over at 3 while the unit needs 5 in all gets 2 to spare. Other
        // orders get the whole time from when the unit reaches them, since a launched guest still
        // has its way ahead.
        order.compl_ = state.PlannedTime - (order.kind == otAttack ? time : delay);
    }
}

// Who is in the air needs fuel for it, and for the way home. Without, it strikes at once.
bool CanWait(const Unit& unit, float time) {
    // Waiting for a time of 2 at a speed of 800 burns fuel for 1600 km, which is 800 km more out
    // and 800 back.
    return !IsInFlight(unit) || CanReachAndReturnWithExtra(unit, time * GetSpeed(unit) / 2);
}

UnitOrder MakeWait(const Unit& unit, float time) {
    UnitOrder wait = InitUnitOrder(otWait, unit.Position);
    wait.compl_ = time;
    return wait;
}

// ---- When orders begin. Times from now on ----

struct TimedOrder {
    UnitOrder order;
    float start;
};

bool IsTimed(const UnitOrder& order) {
    return order.compl_ > 0 && (order.kind == otAttack || (order.kind == otLaunchAircraft && order.subject));
}

// Guests leave their host one after another: who shares launches with others leaves before them.
void SpreadLaunches(const Unit& host, std::vector<TimedOrder>& timed) {
    // The pass below goes from the last launch to the first and needs them in order. Once a launch
    // of a slot stands at 5 and the interval is 1, one before it that would also start at 5 is
    // moved to 4.
    std::ranges::stable_sort(timed, {}, &TimedOrder::start);
    std::map<int, float> next;  // by slot
    for (auto& [order, start] : std::views::reverse(timed)) {
        if (order.kind != otLaunchAircraft) continue;
        const int slot = GetHangarSlotOfType(host, *order.subject->Type);
        // Guests that a slot launches together share its time: 2 for a time of 60 makes 30 each,
        // before the modifier. A launch count of zero is taken as 1.
        const float interval = GlobalAircraftLaunchDelayModifier * host.Type->SlotTime[slot] /
                               float(std::max(host.Type->SlotLaunch[slot], 1));
        const auto later = next.try_emplace(slot, NoWeaponWait).first;
        later->second = start = std::min(start, later->second - interval);
    }
    // Launches were moved ahead, perhaps past attacks or launches from other slots, so the order
    // has to be restored.
    std::ranges::stable_sort(timed, {}, &TimedOrder::start);
}

}  // namespace

// Beyond its own range a unit with guests leaves the strike to them, and no missile of its own
// flies: the result is 0, as without a usable weapon.
float EstimateMissileFlight(const Unit& unit, const UnitOrder& attack) {
    const WeaponInReach weapon = ChooseLongestRangeWeapon(unit, GetWeaponsFor(unit, attack), attack.target);
    const float distance = DistanceKmToLocation(unit, attack.point);
    const bool sendsGuests = distance > weapon.range && !(unit.Hosted.empty() && unit.LaunchedHosted.empty());
    if (!weapon.entry || sendsGuests) return 0;
    return GetFlightTime(unit, attack.target, weapon, std::min(distance, weapon.range));
}

float SyncPlannedOrders(const std::vector<Unit*>& units, bool synchronise) {
    float longest = 0, shortest = 0;
    for (Unit* unit : units) {
        SyncOrders(*unit, synchronise);
        const float time = unit->WarPlanState->PlannedTime;
        longest = std::max(longest, time);
        // Units that need no time are passed over, so 0 means that none has been found yet.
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
        // If the slowest unit needs 10 and this one 4, its weapons have 6 more to get ready.
        // Should that cut its time to 1, it will wait 9 in the end. The real delays are put back
        // afterwards, as this is only an estimate.
        AdvanceWeaponDelays(unit->Delays, firstGuess - unit->WarPlanState->PlannedTime);
        SyncOrders(*unit, true);
        unit->Delays = delays;
        duration = std::max(duration, unit->WarPlanState->PlannedTime);
    }
    for (Unit* unit : units) {
        UnitWarPlanState& state = *unit->WarPlanState;
        const float wait = duration - state.PlannedTime;
        if (wait > 0 && !state.PlannedOrders.empty() && CanWait(*unit, wait))
            state.PlannedOrders.push_front(MakeWait(*unit, wait));
    }
    return duration;
}

void InsertWaits(Unit& unit) {
    OrderList& orders = unit.WarPlanState->PlannedOrders;
    if (std::ranges::none_of(orders, IsTimed)) return;
    const bool waits = orders.front().kind == otWait;
    float waited = waits ? orders.front().compl_ : 0;
    // A leading wait isn't part of PlannedTime, so the sum is the moment at which the strike is to
    // land.
    const float end = waited + unit.WarPlanState->PlannedTime;

    std::vector<TimedOrder> timed;
    float attacked = 0;
    for (const UnitOrder& order : orders)
        if (order.kind == otAttack)  // a wait holds back all orders behind it, later waits too
            timed.push_back({order, attacked = std::max(attacked, waited + order.compl_)});
        else if (IsTimed(order))
            timed.push_back({order, end - EstimateGuestAttackTime(*order.subject, order)});
    SpreadLaunches(unit, timed);

    OrderList held;
    for (auto& [order, start] : timed) {
        const bool launches = order.kind == otLaunchAircraft;
        // Each wait only covers the step from the one before. Launches at 2, 2.1 and 5 get waits
        // of 2, none and 3, because the second is less than TimeToSpare away and leaves `waited`
        // at 2.
        if (start > waited + (launches ? TimeToSpare : 0))
            held.push_back(MakeWait(unit, start - std::exchange(waited, start)));
        // A launch keeps the time that is left until the strike, such as 3 for a start at 5 and an
        // end at 8. An attack has had its wait and keeps nothing.
        order.compl_ = launches ? end - std::max(start, waited) : 0;
        held.push_back(order);
    }
    // Two waits in a row become one. There is an entry in front, since at least one order was
    // timed.
    if (waits && held.front().kind == otWait) {
        orders.front().compl_ += held.front().compl_;
        held.pop_front();
    }
    // `held` has copies of just these orders, so the originals go before the copies are put in.
    // All other orders end up behind them.
    orders.remove_if([](const UnitOrder& order) { return order.kind == otAttack || IsTimed(order); });
    orders.splice(waits ? std::next(orders.begin()) : orders.begin(), held);
}
