#pragma once

#include <array>

#include "state/units/order.h"

struct Unit;

// One tick of an order, the same in both worlds but for what the head world alone decides: ways that it announces,
// shots, launches and boarding. Each tells whether the order is finished, which counts in the head world only.

// Kinds of orders that have to wait for the rest of a unit's step.
using HeldBackOrders = std::array<bool, otNone>;
using OrderPosition = OrderList::iterator;

// For `return`: the order is finished, but hasn't been carried out.
inline bool GiveUp(UnitOrder& order, OrdersEnd end) {
    order.end = end;
    return true;
}

bool StepAttackReadiness(Unit& unit, float dt, const Unit* target, bool build);  // true when ready to fire
bool StepAttackOnUnit(Unit& unit, UnitOrder& order, float dt, bool& withinRange);
bool StepAttackOnPlace(Unit& unit, UnitOrder& order, float dt, bool& withinRange);
bool MustGoNearer(const Unit& unit, const UnitOrder& attack);  // before its weapons reach
bool StepMissileFlight(Unit& missile, UnitOrder& order, float dt);
// The same for a missile that is further on its way then, and nothing else: else false, and the step isn't complete.
bool FliesOn(Unit& missile, UnitOrder& order, float dt);

bool StepMove(Unit& unit, UnitOrder& order, float dt);
bool StepBoard(Unit& unit, UnitOrder& order, float dt, HeldBackOrders& heldBack);
bool StepFollow(Unit& unit, UnitOrder& order, float dt);
bool StepLaunch(Unit& unit, OrderPosition order, float dt, HeldBackOrders& heldBack);  // looks at the orders behind it
bool StepPatrol(Unit& unit, UnitOrder& order, float dt);
bool StepWait(Unit& unit, UnitOrder& order, float dt);
bool StepSelfDestruct(Unit& unit, UnitOrder& order, float dt);
void StepOrbit(Unit& satellite, float dt);

// Hidden occupiers that keep the unit from landing at the point are shown to its owner.
void RevealOccupiersAt(const Unit& unit, const GlobePoint& point);
