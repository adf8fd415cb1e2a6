#include <algorithm>
#include <utility>

#include "online/achievement_feeds.h"
#include "units/contacts.h"
#include "units/motion.h"
#include "units/order_steps.h"
#include "units/orders.h"
#include "units/step_tools.h"
#include "units/unit_group.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_tick.h"
#include "units/weapon_choice.h"

// One tick of a unit in the world that follows. It moves, aims and counts down as the head world does, so that both
// agree until the next message. What is finished, fired or destroyed comes with messages.

namespace {

class MirrorStep {
  public:
    MirrorStep(Unit& unit, float dt) : unit(unit), dt(dt), m_readiness(unit) {}
    void Run();

  private:
    void RunOrders();
    void RunOrder(OrderPosition order);
    void RunAttack(OrderPosition order);
    void RunStateSwitch(UnitOrder& order);
    void RunDisassemble(UnitOrder& order);
    void RunChangeAttackState(UnitOrder& order);
    void CoolDown() {
        if (unit.CurrentOrder.front().kind != otAttack)
            unit.AttackReadiness = std::max(0.0f, unit.AttackReadiness - dt);
    }
    void HoldBackAllBut(int kind) {
        for (int other = 0; other < otNone; other++)
            if (other != kind) heldBack[other] = true;
    }
    void HoldBackStateOrders() { heldBack[otStateUp] = heldBack[otStateDown] = true; }

    Unit& unit;
    const float dt;
    ReadinessOfStep m_readiness;
    HeldBackOrders heldBack{};
    bool attacked = false;
};

void MirrorStep::RunOrders() {
    for (auto order = unit.CurrentOrder.begin(); order != unit.CurrentOrder.end();) {
        auto next = std::next(order);
        if (!heldBack[order->kind]) RunOrder(order);
        m_readiness.AfterOrder();
        order = next;
    }
}

void MirrorStep::RunOrder(OrderPosition order) {
    if (order->kind == otAttack && !unit.MissileType) return RunAttack(order);
    bool wasUnderway = IsUnderway(unit);
    auto holdBackMoves = [&] {
        heldBack[otGoto] = heldBack[otAttack] = heldBack[otFollow] = wasUnderway || IsUnderway(unit);
    };
    switch (order->kind) {
        case otGoto:
            MirrorMove(unit, *order, dt);
            holdBackMoves();
            break;
        case otAttack:
            StepMissileFlight(unit, *order, dt);
            heldBack[otGoto] = true;
            break;
        case otFollow:
            if (unit.Group) StepFollow(unit, *order, dt);
            holdBackMoves();
            break;
        case otLaunchAircraft:
            if (!(order->opt & OrderLaunchWaypoint)) MirrorLaunch(unit, order, dt, heldBack);
            break;
        case otStateUp:
        case otStateDown:
            RunStateSwitch(*order);
            break;
        case otDisassemble:
            RunDisassemble(*order);
            break;
        case otPatrolPoint:
            if (heldBack[otGoto]) break;
            StepPatrol(unit, *order, dt);
            heldBack[otGoto] = true;
            break;
        case otWait:
            StepWait(unit, *order, dt);
            HoldBackAllBut(otNone);
            break;
        case otBoard:
            MirrorBoard(unit, *order, dt, heldBack);
            break;
        case otChangeAttackState:
            RunChangeAttackState(*order);
            break;
        case otSelfDestruct:
            StepSelfDestruct(unit, *order, dt);
            break;
        default:
            break;
    }
    HoldBackStateOrders();
}

void MirrorStep::RunAttack(OrderPosition order) {
    bool withinRange = false;
    if (order->ConfigID && !order->HostedTypeID) {
        // The other weapons come with a message.
        if (attacked) return;
        order->ConfigID = 0;
    } else if (order->target && !order->target->City) {
        MirrorAttackOnUnit(unit, *order, dt, withinRange);
    } else {
        MirrorAttackOnPlace(unit, *order, dt, withinRange);
    }
    attacked = true;

    bool underway = IsUnderway(unit);
    if (underway) {
        const Unit* leader = unit.Group ? unit.Group->leader : nullptr;
        StepAlongRoute(unit, dt, leader && HasOrderOfKind(*leader, otAttack));
    }
    heldBack[otDisassemble] = true;
    heldBack[otGoto] = heldBack[otAttack] = heldBack[otPatrolPoint] = underway;
    heldBack[otFollow] = underway || withinRange;
    if (underway && !IsWithinReachOfSiege(unit, order->target)) HoldBackStateOrders();
}

void MirrorStep::RunStateSwitch(UnitOrder& order) {
    order.compl_ -= dt;
    if (order.compl_ < 0) {
        order.compl_ = 0;
        return;
    }
    bool moves = MovesByItself(*unit.Type) && HasAttackOnMove(*unit.Type, unit.Owner);
    HoldBackAllBut(moves ? otGoto : otNone);
}

void MirrorStep::RunDisassemble(UnitOrder& order) {
    CoolDown();
    if (unit.CurrentOrder.front().kind != otAttack && unit.AttackReadiness <= 0) order.compl_ -= dt;
    if (order.compl_ < 0) {
        order.compl_ = 0;
        ForgetCoverageEntries(unit);
    } else {
        heldBack[otDisassemble] = true;
    }
}

void MirrorStep::RunChangeAttackState(UnitOrder& order) {
    if (order.opt & OrderUnitTravels)
        CoolDown();
    else
        StepAttackReadiness(unit, dt, nullptr, true);
    if (!HasAttackOnMove(*unit.Type, unit.Owner)) HoldBackAllBut(otAttack);
}

void MirrorStep::Run() {
    if (!unit.MissileType) DropInvalidOrders(unit);
    AdvanceWeaponDelays(unit.Delays, dt);
    ApplyLastingExplosionEffects(unit, dt, 0);
    StepHeadingTurn(unit, dt);
    TidyHostedLists(unit);
    // The end comes with a message.
    if (float decay = unit.Type->DecayRate; decay != 0) {
        if (decay < unit.power) unit.power -= decay;
        unit.power = std::min(unit.power, GetPowerForUnit(*unit.Type, unit));
    }
    FuelOfStep fuel(unit, dt);
    bool rested = unit.CurrentOrder.empty();
    if (unit.OccupiedSince < 0 || unit.Type->ExecuteOrdersWhenBesieged) RunOrders();
    fuel.Settle();
    if (IsOperational(unit)) {
        if (unit.Type->UnitClass == SatelliteClass) StepOrbit(unit, dt);
        TidyLastAttacked(unit);
        unit.InactiveTime = rested && unit.CurrentOrder.empty() ? unit.InactiveTime + dt : 0;
        UpdateCachedHeightCell(unit);
    } else {
        ResetPlaceCache(unit);
    }
    TidyBlockers(unit);
}

}  // namespace

void ReferenceWorldStep(Unit& unit, float dt) {
    CountUnitStepForAchievements(unit);
    MirrorStep(unit, dt).Run();
}
