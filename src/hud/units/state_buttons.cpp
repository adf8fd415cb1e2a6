#include <algorithm>

#include "core/threads/world_slot.h"
#include "hud/units/command_panel.h"
#include "hud/units/selection.h"
#include "net/messages/unit_settings.h"
#include "rules/units/unit_type.h"
#include "session/view/camera_focus.h"
#include "state/player.h"
#include "state/unit_responses.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/input.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

// Commands of the panel that act on everything selected.

static void OrderStateChange(Unit& unit, OrderKind kind) {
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
        for (const UnitNode& node : displayWorld->units)
            if (node.unit != selected && node.unit->Owner == LocalPlayer && node.unit->Type == selected->Type)
                OrderStateChange(*node.unit, kind);
        return;
    }
    for (Unit* unit : GetSelectedUnitList()) {
        const UnitType* next = kind == otStateUp ? unit->Type->HighState : unit->Type->LowState;
        if (unit != selected && next && CanOperateAsType(*unit, *next)) OrderStateChange(*unit, kind);
    }
}

void PressStateUpButton() { PressStateButton(otStateUp); }
void PressStateDownButton() { PressStateButton(otStateDown); }

static void StopUnit(Unit& unit, bool cancel) {
    if (cancel) {
        CancelOrders(unit, true);
        ShowUnitResponse(unit, StopResponse, true);
    }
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
        return std::ranges::all_of(GetLatestOrders(*unit),
                                   [](const UnitOrder& order) { return order.kind == otFollow; });
    };
    bool stopsFollowers = std::ranges::all_of(units, onlyFollows);
    for (Unit* unit : units) StopUnit(*unit, stopsFollowers || !onlyFollows(unit));
}
