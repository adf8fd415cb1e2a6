#include <utility>

#include "core/threads/world_slot.h"
#include "net/messages/unit_orders.h"
#include "net/messages/unit_states.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"

// Ends the attacks of units that followed another one's example.

static void StopAttacks(Unit& unit, bool request) {
    OrderList orders = unit.CurrentOrder;
    UnitRefList lastAttacked = std::exchange(unit.LastAttacked, {});
    const WorldState* world = GetCurrentWorld();
    int32_t change = 0;
    if (unit.CurrentOrder.remove_if([](const UnitOrder& order) {
            return order.kind == otAttack || order.kind == otWait || order.kind == otChangeAttackState;
        })) {
        if (request) RequestUnitOrder(unit, true);
        change = NotifyOrders;
    } else if (!lastAttacked.empty()) {
        if (request) PublishLastAttacked(unit);
        change = NotifyLastAttacked;
    }
    if (request) {
        // The change comes back to all.
        unit.CurrentOrder = std::move(orders);
        unit.LastAttacked = std::move(lastAttacked);
    } else if (world && world->isHead) {
        unit.NotifyFlags |= change;
    }
}

void StopFollowerAttacks(Unit& unit, bool request) {
    if (!unit.Group || unit.Group->leader != &unit) return;
    for (const UnitGroupMember& member : unit.Group->members) {
        if (!member.unit) continue;
        StopAttacks(*member.unit, request);
        StopLaunchedAttacks(*member.unit, request);
    }
    if (unit.Owner < 0 || !PlayerTable[unit.Owner].AI) StopLaunchedAttacks(unit, request);
}

void StopLaunchedAttacks(Unit& unit, bool request) {
    for (const UnitRefNode& launched : unit.LaunchedHosted)
        if (launched.unit) StopAttacks(*launched.unit, request);
}
