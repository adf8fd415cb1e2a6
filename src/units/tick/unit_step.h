#pragma once

#include <optional>

#include "core/geometry/globe.h"
#include "state/units/order.h"

struct Unit;
struct UnitType;

// What both worlds do alike in a unit's tick. They move, aim and count down by the same code, so that they agree until
// the next message. What is finished, fired or destroyed the head world alone decides.

// Delays run out, lasting effects hurt, the unit turns and decays.
void StepUpkeep(Unit& unit, float dt);

inline bool IsUnasked(const UnitOrder& order) { return order.automatic || order.wp; }

// What the head world has to answer to once the orders had their turn.
struct OrdersOutcome {
    bool changed = false;        // the list
    OrdersEnd end = CarriedOut;  // of the last one
    bool attacked = false;       // an attack order had its turn
    bool retreatsAfter = false;
    Unit* attackedUnit = nullptr;

    // A strike that the next aircraft of the type follows.
    struct Strike {
        GlobePoint point;
        Unit* target;
        UnitType* type;
    };
    std::optional<Strike> strike;
};
// Runs every order that no earlier one holds back, and moves satellites on their orbits.
OrdersOutcome StepOrders(Unit& unit, float dt);

bool IsSettled(const Unit& unit);  // it has arrived, alone or with its group
// Counts the time for which it has had nothing to do; true while that lasts.
bool StepRest(Unit& unit, bool wasSettled, float dt);
