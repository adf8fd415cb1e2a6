/*
 * Keeps a unit's order list consistent when single orders enter it or a whole list is asked for.
 * The insert functions choose the place of a launch or a change of form, and FormWalk tracks which
 * type the unit will have at each point, so that later orders can be judged by it. HoldToRules
 * goes through an asked list, sets the times of timed orders anew and erases what is impossible.
 * The last functions find the player an order strikes, for treaties and for clearing orders
 * against that player.
 */
#include <algorithm>

#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// How single orders enter a unit's list, and what leaves it.

static bool MayLaunchAt(const Unit& unit, const UnitOrder& order) {
    if (!order.subject) return false;
    const GlobePoint& point = order.point;
    const UnitType& subjectType = *order.subject->Type;
    if (!CanEnterTerritoryAt(*order.subject, point, subjectType)) return false;
    // If either of the two is airborne, only the subject's own right to enter counts. Otherwise
    // the carrier must be allowed there too, or already be within boarding distance of the point.
    bool byAir = unit.Type->UnitClass == AirborneClass || subjectType.UnitClass == AirborneClass;
    if (byAir || CanEnterTerritoryAt(unit, point, *unit.Type)) return true;
    return DistanceKmToLocation(unit, point) < GetBoardTolerance(subjectType, *unit.Type);
}

// Returns the order's place in the list, or null if the launch is not allowed. A queued order goes
// before the first one that leads home, or to the end if none does.
UnitOrder* InsertLaunchOrder(const Unit& unit, OrderList& orders, const UnitOrder& order) {
    if (order.opt.queued) {
        auto leadsHome = [&](const UnitOrder& other) { return LeadsHome(unit, other); };
        return &*orders.insert(std::ranges::find_if(orders, leadsHome), InitOrderCopy(order));
    }
    if (order.kind == otLaunchAircraft && !order.opt.leadsLanding && !MayLaunchAt(unit, order)) return nullptr;
    // Goes behind the launches, changes of form, redeployments and boardings at the front: in
    // launch, board, goto the new order comes third, before the goto.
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

    UnitType* After(OrderKind kind) const { return kind == otStateUp ? type->HighState : type->LowState; }
    // Without a next form the type stays as it is and the result is false.
    bool Follow(OrderKind kind) {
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
                // Something that can't move may still board where nobody has to travel.
                return MovesByItself(*type) || !(order.opt.unitTravels || order.opt.otherTravels);
            case otChangeAttackState:
                return GetAttackDelay(*type, player) > 0;
            default:
                return true;
        }
    }
};

}  // namespace

UnitOrder* InsertStateChangeOrder(const Unit& unit, OrderList& orders, const UnitOrder& order) {
    FormWalk form{unit.Type, unit.Owner};
    auto insert = [&](OrderList::iterator place) -> UnitOrder* {
        if (!form.After(order.kind)) return nullptr;
        UnitOrder change = InitOrderCopy(order);
        // The time belongs to the form the unit changes from, so it is read before Follow moves
        // the type on.
        change.compl_ = GetStateSwitchTime(*form.type, order.kind);
        form.Follow(order.kind);
        return &*orders.insert(place, change);
    };
    if (order.opt.queued) {
        // A queued change starts from the form that all changes already in the list lead to.
        form.type = GetTypeAfterStateOrders(*unit.Type, orders);
        return insert(orders.end());
    }

    // Of the changes at the front those in the same direction stay and opposite ones go. With up,
    // down, goto and a new up, the first up stays, the down is erased and the new up is timed from
    // the second form.
    auto place = orders.begin();
    while (place != orders.end()) {
        bool isSwitch = place->kind == otStateUp || place->kind == otStateDown;
        if (!isSwitch && place->kind != otChangeAttackState) break;
        bool stays = isSwitch ? place->kind == order.kind && form.Follow(place->kind) : place->opt.standsDown;
        place = stays ? std::next(place) : orders.erase(place);
    }
    // This may give null when there is no further form, yet opposite changes are already erased: a
    // down against a waiting up then simply cancels it. The loop below needs the place to stay
    // valid after the insertion.
    UnitOrder* inserted = insert(place);
    while (place != orders.end()) place = form.Keeps(*place) ? std::next(place) : orders.erase(place);
    return inserted;
}

// Of those of a kind that are about the same unit the first one runs, and the others wait.
static const UnitOrder* FindBegun(const Unit& unit, const OrderList& asked, const UnitOrder& order) {
    // The order must be an element of the asked list, since its address is compared with that of
    // the first one alike.
    auto isAlike = [&](const UnitOrder& other) { return other.kind == order.kind && other.target == order.target; };
    const auto begun = std::ranges::find_if(unit.CurrentOrder, isAlike);
    if (begun == unit.CurrentOrder.end() || &*std::ranges::find_if(asked, isAlike) != &order) return nullptr;
    // A redeployment counts as begun only if it also leads to the same point; to another point it
    // starts afresh.
    return order.kind != otDisassemble || ArePointsNearlyEqual(begun->point, order.point) ? &*begun : nullptr;
}

// Elsewhere the unit would leave the globe. Patrols that travel with a carrier are told from there.
static bool LeadsToPlace(const Unit& unit, const UnitOrder& order) {
    const Unit* base = order.kind == otPatrolPoint ? GetPatrolBase(unit, unit.Host) : nullptr;
    // Such a patrol point is an offset from the carrier, so the carrier's position is added before
    // the length is checked.
    return IsUnitVector(base ? NormalizeVec3(base->Position.vector + order.point.vector) : order.point.vector);
}

void HoldToRules(const Unit& unit, OrderList& asked) {
    FormWalk form{unit.Type, unit.Owner};
    const GlobePoint* start = &unit.Position;
    for (auto order = asked.begin(); order != asked.end();) {
        const UnitOrder* begun = FindBegun(unit, asked, *order);
        // An order already begun keeps its time, so asking for it again doesn't restart it.
        // Otherwise the time is computed here, whatever the asked order carried.
        auto runsFrom = [&](float time) { order->compl_ = begun ? begun->compl_ : time; };
        bool possible = LeadsToPlace(unit, *order);
        switch (order->kind) {
            case otStateUp:
            case otStateDown:
                runsFrom(GetStateSwitchTime(*form.type, order->kind));
                form.Follow(order->kind);
                break;
            case otDisassemble:
                possible &= begun || GetDisassembleTime(*unit.Type, unit.Owner) > 0;
                if (!possible) break;
                // Each redeployment is timed from the end of the one before. The start moves on
                // only for an order that stays, so it never points into an erased one.
                runsFrom(MakeRedeployOrder(unit, *start, {order->point}).compl_);
                start = &order->point;
                break;
            case otSelfDestruct:
                possible &= begun || MayBeDestroyedByOwner(unit);
                // The options come from the running order or are the defaults; asked ones are
                // dropped.
                order->opt = begun ? begun->opt : OrderOptions{};
                runsFrom(unit.Type->SelfDestructTime);
                break;
            case otBoard:
                runsFrom(0);
                break;
            case otLaunchAircraft:
                possible &= !order->subject || order->subject->Owner == unit.Owner;
                break;
            case otGoto:
            case otAttack:
            case otFollow:
            case otTraverse:
            case otPatrolPoint:
            case otLaunchAircraftModDestination:
            case otWait:
            case otChangeAttackState:
            case otNone:
                break;
        }
        order = possible ? std::next(order) : asked.erase(order);
    }
}

// Without a target the owner of the territory at the point counts; without a map the result is -1.
int GetStruckPlayer(const UnitOrder& order) {
    if (order.target) return order.target->Owner;
    return CurrentMap ? GetTerritoryOwnerAt(order.point.mapX, order.point.mapY) : -1;
}

bool IsForbiddenByTreaty(const Unit& unit, const UnitOrder& order) {
    return IsCeaseFireActive(unit.Owner, GetStruckPlayer(order));
}

// Returns whether something was removed. Launches count by their target or their point, just like
// attacks.
bool RemoveOrdersAgainstPlayer(Unit& unit, int player) {
    return unit.CurrentOrder.remove_if([&](const UnitOrder& order) {
        return (order.kind == otAttack || order.kind == otLaunchAircraft) && GetStruckPlayer(order) == player;
    });
}
