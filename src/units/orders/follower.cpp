#include <utility>

#include "core/threads/world_slot.h"
#include "net/messages/unit_orders.h"
#include "net/messages/unit_states.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

// Ends the attacks of units that followed another one's example.

static void StopAttacks(Unit& unit, bool request) {
    auto isOfAttack = [](const UnitOrder& order) {
        return order.kind == otAttack || order.kind == otWait || order.kind == otChangeAttackState;
    };
    if (request) {
        OrderList left = GetLatestOrders(unit);
        if (left.remove_if(isOfAttack))
            RequestUnitOrder(unit, left, true);
        else if (!unit.LastAttacked.empty())
            RequestForgettingAttackers(unit);
        return;
    }
    const bool hadAttackers = !std::exchange(unit.LastAttacked, {}).empty();
    const int32_t change = unit.CurrentOrder.remove_if(isOfAttack) ? int(NotifyOrders)
                           : hadAttackers                          ? int(NotifyLastAttacked)
                                                                   : 0;
    if (InHeadWorld()) unit.NotifyFlags |= change;
}

void StopFollowerAttacks(Unit& unit, bool request) {
    if (!unit.Group || unit.Group->leader != &unit) return;
    for (const UnitGroupMember& member : unit.Group->members) {
        if (!member.unit || (request && !GetLeaderToFollow(*member.unit))) continue;
        StopAttacks(*member.unit, request);
        StopLaunchedAttacks(*member.unit, request);
    }
    if (unit.Owner < 0 || !PlayerTable[unit.Owner].AI) StopLaunchedAttacks(unit, request);
}

void StopLaunchedAttacks(Unit& unit, bool request) {
    for (const UnitRefNode& launched : unit.LaunchedHosted)
        if (launched.unit) StopAttacks(*launched.unit, request);
}
