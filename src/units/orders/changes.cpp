#include <algorithm>

#include "players/relations.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "units/orders/new_orders.h"
#include "units/unit.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "world/map_struct.h"

// How single orders enter a unit's list, and what leaves it.

static bool MayLaunchAt(const Unit& unit, const UnitOrder& order) {
    if (!order.subject) return false;
    const GlobePoint& point = order.point;
    const UnitType& subjectType = *order.subject->Type;
    if (!CanEnterTerritoryAt(*order.subject, point.mapX, point.mapY, subjectType)) return false;
    bool byAir = unit.Type->UnitClass == AirborneClass || subjectType.UnitClass == AirborneClass;
    if (byAir || CanEnterTerritoryAt(unit, point.mapX, point.mapY, *unit.Type)) return true;
    return DistanceKmToLocation(unit, point) < GetBoardTolerance(subjectType, *unit.Type);
}

UnitOrder* InsertLaunchOrder(Unit& unit, const UnitOrder& order) {
    OrderList& orders = unit.CurrentOrder;
    if (order.opt & OrderQueued) return &orders.emplace_back(InitOrderCopy(order));
    if (order.kind == otLaunchAircraft && !(order.opt & OrderUnitTravels) && !MayLaunchAt(unit, order)) return nullptr;
    auto place = std::ranges::find_if(orders, [](const UnitOrder& other) {
        return other.kind != otLaunchAircraft && other.kind != otStateUp && other.kind != otStateDown &&
               other.kind != otDisassemble && other.kind != otBoard;
    });
    return &*orders.insert(place, InitOrderCopy(order));
}

namespace {

// A unit's type while the changes of form in its list are carried out in thought.
struct FormWalk {
    UnitType* type;
    int player;

    UnitType* After(int kind) const { return kind == otStateUp ? type->HighState : type->LowState; }
    bool Follow(int kind) {
        UnitType* next = After(kind);
        if (next) type = next;
        return next;
    }
    // Whether the order still makes sense for the type.
    bool Keeps(const UnitOrder& order) {
        switch (order.kind) {
            case otGoto:
                return MovesByItself(*type);
            case otStateUp:
            case otStateDown:
                return Follow(order.kind);
            case otBoard:
                return MovesByItself(*type) || !(order.opt & (OrderUnitTravels | OrderOtherTravels));
            case otChangeAttackState:
                return GetAttackDelay(*type, player) > 0;
            default:
                return true;
        }
    }
};

}  // namespace

UnitOrder* InsertStateChangeOrder(Unit& unit, const UnitOrder& order) {
    OrderList& orders = unit.CurrentOrder;
    FormWalk form{unit.Type, unit.Owner};
    auto insert = [&](OrderList::iterator place) -> UnitOrder* {
        if (!form.After(order.kind)) return nullptr;
        UnitOrder change = InitOrderCopy(order);
        change.compl_ = GetStateSwitchTime(*form.type, order.kind);
        form.Follow(order.kind);
        return &*orders.insert(place, change);
    };
    if (order.opt & OrderQueued) {
        form.type = GetTypeAfterStateOrders(unit);
        return insert(orders.end());
    }

    auto place = orders.begin();
    while (place != orders.end()) {
        bool isSwitch = place->kind == otStateUp || place->kind == otStateDown;
        if (!isSwitch && place->kind != otChangeAttackState) break;
        bool stays = isSwitch ? place->kind == order.kind && form.Follow(place->kind) : place->opt & OrderUnitTravels;
        place = stays ? std::next(place) : orders.erase(place);
    }
    UnitOrder* inserted = insert(place);
    while (place != orders.end()) place = form.Keeps(*place) ? std::next(place) : orders.erase(place);
    return inserted;
}

bool RemoveOrdersOfKindWithOptions(Unit& unit, int kind, uint8_t options) {
    return unit.CurrentOrder.remove_if(
        [&](const UnitOrder& order) { return order.kind == kind && (order.opt & options); });
}

bool RemoveOrdersExceptKind(Unit& unit, int kind) {
    return unit.CurrentOrder.remove_if([&](const UnitOrder& order) { return order.kind != kind; });
}

bool RemoveOrdersAgainstPlayer(Unit& unit, int player) {
    return unit.CurrentOrder.remove_if([&](const UnitOrder& order) {
        if (order.kind != otAttack && order.kind != otLaunchAircraft) return false;
        if (order.target) return order.target->Owner == player;
        return CurrentMap && GetTerritoryOwnerAt(order.point.mapX, order.point.mapY) == player;
    });
}
