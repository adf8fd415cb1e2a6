/*
 * Turns presses of the state and stop buttons into orders for the selection. A state press goes to
 * the selected unit first, then, with Shift held, to the local player's other units of its type,
 * or otherwise to the rest of the selection. Units are tested one by one, so those that can't
 * change are passed over. A stop press cancels orders and gives up patrol routes, but spares the
 * orders of units that only follow while others have something else to stop.
 */
#include <algorithm>
#include <array>

#include "core/threads/world_slot.h"
#include "hud/units/command_panel.h"
#include "hud/units/selection.h"
#include "net/messages/unit_settings.h"
#include "rules/units/unit_type.h"
#include "session/view/camera_focus.h"
#include "session/view/order_warnings.h"
#include "state/player.h"
#include "state/unit_responses.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/input.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

// Commands of the panel that act on everything selected.

// Who has begun to change is asked as both: it may turn back.
static bool MayChange(const Unit& unit, OrderKind kind) {
    return std::ranges::any_of(std::array{unit.Type, GetTypeAfterStateOrders(unit)}, [&](const UnitType* type) {
        const UnitType* next = kind == otStateUp ? type->HighState : type->LowState;
        return next && CanOperateAsType(unit, *next);
    });
}

static void OrderStateChange(Unit& unit, OrderKind kind) {
    if (!MayChange(unit, kind)) return;
    UnitOrder order = InitUnitOrder(kind, unit.Position);
    if (IsCtrlDown()) order.opt.queued = true;
    GiveOrder(unit, order, true);
    ShowUnitResponse(unit, kind == otStateUp ? StateUpResponse : StateDownResponse, true);
}

static void PressStateButton(OrderKind kind) {
    Unit* selected = GetSelectedUnit();
    if (!selected) return;
    OrderStateChange(*selected, kind);
    if (IsShiftDown()) {
        // The selected unit had its order above and is left out here, or it would be ordered
        // twice. Selected units of other types get nothing in this case.
        for (const UnitNode& node : displayWorld->units)
            if (node.unit != selected && node.unit->Owner == LocalPlayer && node.unit->Type == selected->Type)
                OrderStateChange(*node.unit, kind);
        return;
    }
    for (Unit* unit : GetSelectedUnitList())
        if (unit != selected) OrderStateChange(*unit, kind);
}

void PressStateUpButton() { PressStateButton(otStateUp); }
void PressStateDownButton() { PressStateButton(otStateDown); }

static void StopUnit(Unit& unit, bool cancel) {
    if (cancel) {
        CancelOrders(unit, true);
        ShowUnitResponse(unit, StopResponse, true);
        if (const std::string words = ExplainReturnToPlan(unit); !words.empty()) CommentClick(words);
    }
    // Runs without cancel too, so a follower that keeps its orders still gives up its patrol
    // points.
    if (!unit.PatrolPoints.empty() && IsOnPatrolRoute(unit)) RequestPatrolPoints(unit, nullptr);
}

void StopSelectedUnits() {
    std::vector<Unit*> units = GetSelectedUnitList();
    if (units.empty()) {
        if (Unit* unit = GetSelectedUnit()) StopUnit(*unit, true);
        return;
    }
    // Followers go on following as long as others have something to stop.
    auto onlyFollows = [](const Unit* unit) {
        // This also holds for a unit without orders. Of an attacker, a follower and an idle unit,
        // just the attacker is cancelled; without the attacker, the other two are.
        return std::ranges::all_of(GetLatestOrders(*unit),
                                   [](const UnitOrder& order) { return order.kind == otFollow; });
    };
    // Settled before the loop, because cancelling changes the orders it is judged by.
    bool stopsFollowers = std::ranges::all_of(units, onlyFollows);
    for (Unit* unit : units) StopUnit(*unit, stopsFollowers || !onlyFollows(unit));
}
