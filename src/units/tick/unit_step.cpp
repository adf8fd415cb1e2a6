#include "units/tick/unit_step.h"

#include <algorithm>
#include <utility>

#include "net/messages/events.h"
#include "net/messages/unit_supply.h"
#include "rules/units/states.h"
#include "state/player_kind.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/contacts.h"
#include "units/contacts/schedule.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/movement/motion.h"
#include "units/orders/new_orders.h"
#include "units/orders/steps.h"
#include "units/placement.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/tick/unit_tick.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

// Only the first change of a unit's readiness to attack counts in a step.
class ReadinessOfStep {
  public:
    explicit ReadinessOfStep(Unit& unit) : m_unit(unit) { unit.AttackReadinessBase = unit.AttackReadiness; }
    void AfterOrder() {
        if (m_changed)
            m_unit.AttackReadiness = m_first;
        else if (m_unit.AttackReadiness != m_unit.AttackReadinessBase) {
            m_changed = true;
            m_first = m_unit.AttackReadiness;
        }
    }

  private:
    Unit& m_unit;
    bool m_changed = false;
    float m_first = 0;
};

// What stays in the air burns fuel even where it doesn't move.
class FuelOfStep {
  public:
    FuelOfStep(Unit& unit, float dt) : m_unit(unit), m_before(unit.RangeLeft) {
        const UnitType& type = *unit.Type;
        m_hovers = type.CanHangInTheAir && type.Range > 0 && IsFlyingClass(type.UnitClass);
        if (m_hovers) m_least = GetSpeed(type, unit.Owner) * dt;
    }
    void Settle() {
        float used = m_before - m_unit.RangeLeft;
        if (m_hovers && used >= 0 && used < m_least) m_unit.RangeLeft = m_before - m_least;
    }

  private:
    Unit& m_unit;
    float m_before;
    bool m_hovers = false;
    float m_least = 0;
};

constexpr int32_t FormRequests = NotifyStateDown | NotifyStateUp;

void RequestStateOrder(Unit& unit, OrderKind change) {
    if (change == otStateDown) unit.NotifyFlags |= NotifyStateDown;
    if (change == otStateUp) unit.NotifyFlags |= NotifyStateUp;
}

// Changes of form needn't wait until the unit has arrived.
bool HasNearlyReached(const Unit& unit, const Unit* target) {
    return target &&
           DistanceKmToUnit(unit, target) <= 0.6f * (unit.Type->OccupationRadius + target->Type->OccupationRadius);
}

// A person is told when the next attack goes to a city that the unit has no weapon for.
void WarnOfNextTarget(Unit& unit, OrderPosition finished) {
    constexpr int outOfReachNotice = 2156;
    const auto next = std::next(finished);
    if (next == unit.CurrentOrder.end() || next->kind != otAttack || !next->target || !next->target->City) return;
    if (IsHuman(unit.Owner) && EvaluateWeaponRange(unit, next->target, AllWeapons) < 0)
        SendEventNotify(unit.Owner, outOfReachNotice, unit.Position.mapX, unit.Position.mapY, &unit, next->target, 0);
}

// The orders of a unit in one tick. Each Run tells whether its order is finished; only the head world takes it out.
class OrderWalk {
  public:
    OrderWalk(Unit& unit, float dt, ReadinessOfStep& readiness, OrdersOutcome& outcome)
        : unit(unit), dt(dt), m_readiness(readiness), outcome(outcome) {}
    void RunOrders();

  private:
    bool RunOrder(OrderPosition order);
    bool LoadsInPort(const UnitOrder& order) const;
    bool RunGoto(UnitOrder& order);
    bool RunAttack(OrderPosition order);
    bool WouldDrawAway(const UnitOrder& order) const;
    bool TryConfigSwitch(UnitOrder& order);
    void HoldBackDuringAttack(const UnitOrder& order, bool withinRange);
    bool RunLaunch(OrderPosition order);
    bool RunStateSwitch(UnitOrder& order);
    bool RunDisassemble(UnitOrder& order);
    bool RunChangeAttackState(UnitOrder& order);

    void HoldBackAllBut(OrderKind kind) {
        for (int other = 0; other < otNone; other++)
            if (other != kind) heldBack[other] = true;
    }
    void HoldBackStateOrders() { heldBack[otStateUp] = heldBack[otStateDown] = true; }
    bool LeadsWithAttack() const { return unit.CurrentOrder.front().kind == otAttack; }

    Unit& unit;
    const float dt;
    const bool decides = InHeadWorld();
    ReadinessOfStep& m_readiness;
    OrdersOutcome& outcome;
    HeldBackOrders heldBack{};
    bool ledLanding = false;
};

void OrderWalk::RunOrders() {
    OrderList& orders = unit.CurrentOrder;
    for (auto order = orders.begin(); order != orders.end() && !orders.HoldsOnly(heldBack) && IsOperational(unit);) {
        if (heldBack[order->kind]) {
            ++order;
            continue;
        }
        const UnitOrder* running = &*order;
        order->end = CarriedOut;
        const bool done = RunOrder(order) && decides;
        m_readiness.AfterOrder();
        // What an order does may end the others too: the unit dies, or goes aboard another one.
        if (std::ranges::none_of(orders, [&](const UnitOrder& other) { return &other == running; })) {
            outcome.changed = true;
            break;
        }
        if (done) outcome.end = order->end;
        order = done ? FinishOrder(unit, order) : std::next(order);
        outcome.changed |= done;
    }
}

bool OrderWalk::RunOrder(OrderPosition order) {
    bool isMissile = unit.MissileType != nullptr;
    if (order->kind == otAttack && !isMissile) return RunAttack(order);
    bool done = false;
    bool wasUnderway = IsUnderway(unit);
    auto holdBackMoves = [&] {
        heldBack[otGoto] = heldBack[otAttack] = heldBack[otFollow] = wasUnderway || IsUnderway(unit);
    };
    switch (order->kind) {
        case otGoto:
            done = !LoadsInPort(*order) && RunGoto(*order);
            holdBackMoves();
            if (!LoadsInPort(*order)) break;
            done = !(unit.State & (WaitsForGuests | WaitsForMissiles));
            heldBack[otFollow] = true;
            break;
        case otAttack:
            done = StepMissileFlight(unit, *order, dt);
            heldBack[otGoto] = true;
            break;
        case otFollow:
            done = !unit.Group || StepFollow(unit, *order, dt);
            holdBackMoves();
            break;
        case otLaunchAircraft:
            done = RunLaunch(order);
            break;
        case otStateUp:
        case otStateDown:
            done = RunStateSwitch(*order);
            break;
        case otDisassemble:
            done = RunDisassemble(*order);
            break;
        case otPatrolPoint:
            if (heldBack[otGoto]) break;
            done = StepPatrol(unit, *order, dt);
            heldBack[otGoto] = true;
            break;
        case otLaunchAircraftModDestination:
            done = !order->opt.awaitsLaunch;
            break;
        case otWait:
            done = StepWait(unit, *order, dt);
            HoldBackAllBut(otNone);
            break;
        case otBoard:
            done = StepBoard(unit, *order, dt, heldBack);
            break;
        case otChangeAttackState:
            done = RunChangeAttackState(*order);
            break;
        case otSelfDestruct:
            done = StepSelfDestruct(unit, *order, dt);
            break;
        case otTraverse:
        case otNone:
            break;
    }
    HoldBackStateOrders();
    return done;
}

// Who has left his fleet for supplies goes back to it when the head world has ended this order.
bool OrderWalk::LoadsInPort(const UnitOrder& order) const {
    return order.opt.toBase && !order.target && !IsUnderway(unit) && HasOrderOfKind(unit, otFollow) &&
           IsInSupplyArea(unit);
}

bool OrderWalk::RunGoto(UnitOrder& order) {
    constexpr int64_t computerPeriod = 360;
    if (decides &&
        ((unit.State & WaitsForMissiles) || (IsComputerPlayer(unit.Owner) && IsWorldTick(computerPeriod, 1))))
        RequestStateOrder(unit, GetStateSwitchOrder(*unit.Type, RetreatShift));
    bool arrived = StepMove(unit, order, dt);
    Unit* other = order.target;
    if (!other || !decides) return arrived;
    bool takesIn = CanHostUnit(unit, *other), enters = CanHostUnit(*other, unit);
    if (!takesIn && !enters) return GiveUp(order, other->Owner == unit.Owner ? NoRoomAboard : HostLost);
    if (DistanceKmToUnit(unit, other) > GetMapSettings().HOST_TOLERANCE) return arrived;
    if (takesIn && arrived) EnterHost(unit, *other, true, -1);
    if (!enters || (!arrived && unit.RangeLeft > 0)) return arrived;
    EnterHost(*other, unit, true, 1);
    return true;
}

// True when the order asks for weapons that the unit can't get here.
bool OrderWalk::TryConfigSwitch(UnitOrder& order) {
    UnitType& type = *unit.Type;
    size_t number = std::exchange(order.ConfigID, uint8_t(0));
    if (!decides || number > type.WeaponConfigs.size()) return false;
    WeaponConfig* config = &type.WeaponConfigs[number - 1];
    if (config == unit.ConfigUsed) return false;
    if (!CanReachWeaponStockpile(unit) || !StaysArmedAgainst(order.target, unit, config)) return true;
    SetWeaponConfig(unit, config, true, false);
    RequestUnitWeaponConfig(unit, nullptr, config);
    return false;
}

void OrderWalk::HoldBackDuringAttack(const UnitOrder& order, bool withinRange) {
    heldBack[otDisassemble] = true;
    if (!IsUnderway(unit)) {
        heldBack[otGoto] = heldBack[otAttack] = heldBack[otPatrolPoint] = false;
        heldBack[otFollow] = withinRange;
        return;
    }
    heldBack[otGoto] = heldBack[otAttack] = heldBack[otFollow] = heldBack[otPatrolPoint] = true;
    if (!HasNearlyReached(unit, order.target)) HoldBackStateOrders();
}

// Who stands before his first target fires at others that are in reach. He would go to and fro between them.
bool OrderWalk::WouldDrawAway(const UnitOrder& order) const {
    return outcome.attacked && !IsUnderway(unit) && MustGoNearer(unit, order);
}

bool OrderWalk::RunAttack(OrderPosition order) {
    if (WouldDrawAway(*order)) return false;
    bool done = false, withinRange = false;
    if (order->ConfigID && !order->HostedTypeID) {
        if (outcome.attacked) return false;
        done = TryConfigSwitch(*order) && GiveUp(*order, OutOfAmmunition);
    } else {
        const bool isUnit = order->target && !order->target->City;
        const bool isFirst = !outcome.attacked;
        const int32_t asked = unit.NotifyFlags & FormRequests;
        done =
            isUnit ? StepAttackOnUnit(unit, *order, dt, withinRange) : StepAttackOnPlace(unit, *order, dt, withinRange);
        // The first target alone says whether a launcher packs up or gets ready, else it does both in turn for ever.
        if (!isFirst) unit.NotifyFlags = (unit.NotifyFlags & ~FormRequests) | asked;
        outcome.attackedUnit = isUnit ? order->target : nullptr;
    }
    outcome.attacked = true;
    outcome.retreatsAfter = order->opt.retreatsAfter;
    if (!done) {
        HoldBackDuringAttack(*order, withinRange);
    } else if (decides) {
        StopWhereItIs(unit);
        WarnOfNextTarget(unit, order);
    }
    return done;
}

bool OrderWalk::RunLaunch(OrderPosition order) {
    Unit* guest = order->subject;
    if (!guest || !IsAlive(*guest) || guest->OnMap || guest->Host != &unit) return true;
    if (order->opt.landingPoint) return !ledLanding;
    if (order->opt.leadsLanding) ledLanding = true;
    Unit* target = order->target;
    int guestClass = guest->Type->UnitClass;
    bool strikes = order->opt.keepsStriking &&
                   (guestClass == AirborneClass || guestClass == MissileClass || guestClass == HighMissileClass);
    GlobePoint point = order->point;
    UnitType* type = guest->Type;
    if (!StepLaunch(unit, order, dt, heldBack)) return false;
    if (strikes && guest->OnMap && target && IsOperational(*target)) {
        bool seen = unit.Owner < 0 || target->Visibility[unit.Owner].vis;
        outcome.strike = {seen ? target->Position : point, target, type};
    }
    return true;
}

bool OrderWalk::RunStateSwitch(UnitOrder& order) {
    UnitType* next = order.kind == otStateUp ? unit.Type->HighState : unit.Type->LowState;
    if (!unit.Type->SpecialState && (!next || !MovesByItself(*next)) && HasOrderOfKind(unit, otBoard)) return true;
    order.compl_ -= dt;
    if (order.compl_ < 0) {
        order.compl_ = 0;
        if (next && decides) ChangeType(unit, next);
        // Its next target may have set it on its way already, and whoever is under way doesn't fire.
        if (!MovesByItself(*unit.Type)) StopWhereItIs(unit);
        return true;
    }
    bool moves = MovesByItself(*unit.Type) && HasAttackOnMove(*unit.Type, unit.Owner);
    HoldBackAllBut(moves ? otGoto : otNone);
    return false;
}

bool OrderWalk::RunDisassemble(UnitOrder& order) {
    if (!LeadsWithAttack()) {
        unit.AttackReadiness -= dt;
        if (unit.AttackReadiness <= 0) {
            unit.AttackReadiness = 0;
            order.compl_ -= dt;
        }
    }
    if (order.compl_ > 0) {
        heldBack[otDisassemble] = true;
        return false;
    }
    order.compl_ = 0;
    if (decides && !MayHaveBeenPlacedAt(*unit.Type, order.point, unit.Owner)) return GiveUp(order, NewPlaceLost);
    ForgetCoverageEntries(unit);
    if (!decides) return true;
    unit.HeadingNormal = unit.TargetHeadingNormal = PerpendicularAxis(unit.Position.vector, order.point.vector);
    unit.Tilt = unit.SatelliteTraverseProgress = 0;
    float height = unit.Position.height;
    unit.Position = order.point;
    unit.Position.height = height;
    ResetPlaceCache(unit);
    StopWhereItIs(unit);
    ResetContacts(unit);
    for (const UnitRefNode& launched : UnitRefList(unit.LaunchedHosted))
        if (launched.unit && IsAlive(*launched.unit)) ChooseHome(*launched.unit);
    return true;
}

bool OrderWalk::RunChangeAttackState(UnitOrder& order) {
    bool done;
    if (!order.opt.standsDown) {
        done = StepAttackReadiness(unit, dt, nullptr, true);
    } else {
        if (!LeadsWithAttack()) unit.AttackReadiness = std::max(0.0f, unit.AttackReadiness - dt);
        done = unit.AttackReadiness <= 0;
    }
    if (!HasAttackOnMove(*unit.Type, unit.Owner)) HoldBackAllBut(otAttack);
    return done;
}

}  // namespace

void StepUpkeep(Unit& unit, float dt) {
    // Whoever follows misses a unit that has died earlier in this tick only at its end.
    if (!unit.CurrentOrder.empty() && DropInvalidOrders(unit) && InHeadWorld()) unit.NotifyFlags |= NotifyOrders;
    if (!unit.Delays.empty()) AdvanceWeaponDelays(unit.Delays, dt);
    if (!unit.AffectedByExplosion.list.empty()) ApplyLastingExplosionEffects(unit, dt);
    StepHeadingTurn(unit, dt);
    // Who was lost since the last tick takes his guests with him.
    if (IsAlive(unit) && !(unit.Hosted.empty() && unit.LaunchedHosted.empty())) TidyHostedLists(unit);
    if (const float time = unit.Type->DecayTimer; time != 0) {
        const float full = GetFullPower(unit), decay = time > 0 ? full / time : time;
        if (InHeadWorld() || decay < unit.power) unit.power -= decay;
        unit.power = std::min(unit.power, full);
    }
}

OrdersOutcome StepOrders(Unit& unit, float dt) {
    OrdersOutcome outcome;
    FuelOfStep fuel(unit, dt);
    ReadinessOfStep readiness(unit);
    const bool mayAct = unit.BesiegedSince < 0 || unit.Type->ExecuteOrdersWhenBesieged;
    if (mayAct && !unit.CurrentOrder.empty()) OrderWalk(unit, dt, readiness, outcome).RunOrders();
    outcome.changed |= unit.CurrentOrder.EndFreshness();
    fuel.Settle();
    if (!IsOperational(unit))
        ResetPlaceCache(unit);
    else if (unit.Type->UnitClass == SatelliteClass)
        StepOrbit(unit, dt);
    return outcome;
}

bool IsSettled(const Unit& unit) {
    if (unit.CurrentOrder.empty()) return true;
    constexpr float nearby = 100 * RadiansPerKm;
    auto isNearlyThere = [&](const Unit& other) { return !IsUnderway(other) || other.Route->total <= nearby; };
    return unit.CurrentOrder.front().kind == otFollow && unit.Route && isNearlyThere(unit) && unit.Group &&
           unit.Group->leader && isNearlyThere(*unit.Group->leader);
}

bool StepRest(Unit& unit, bool wasSettled, float dt) {
    const bool rests = wasSettled && IsSettled(unit);
    unit.InactiveTime = rests ? unit.InactiveTime + dt : 0;
    return rests;
}
