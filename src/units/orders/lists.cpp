/*
 * Creates, copies, searches, compares and prunes the lists of orders that units carry. Orders
 * point directly at their target and subject, so DropInvalidOrders clears or removes those that
 * name dead units. FinishOrder takes an order off the current list and, in the head world,
 * remembers it in DoneOrders by unit UID and finishing tick. DropDoneOrders and DropEndedOrders
 * use such records, or two states of a list, to strike from a wanted list what has been dealt
 * with, matching orders through IsSameTask.
 */
#include <algorithm>
#include <array>

#include "core/threads/world_slot.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/relations.h"
#include "state/unit_type_list.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

UnitOrder InitUnitOrder(OrderKind kind, const GlobePoint& point, Unit* target) {
    UnitOrder order;
    order.kind = kind;
    order.point = point;
    order.target = target;
    order.fresh = true;
    order.created = CurrentWorldTick();
    return order;
}

UnitOrder InitMoveOrder(const GlobePoint& point) { return InitUnitOrder(otGoto, point); }

UnitOrder InitMoveOrderAtMapCoords(float mapX, float mapY) { return InitMoveOrder(GlobePoint(mapX, mapY)); }

// The subject is the unit to be launched and the target is what it is sent against; point is kept
// separately, so the order has a place even without a target.
UnitOrder InitTargetOrder(const GlobePoint& point, Unit* subject, Unit* target) {
    UnitOrder order = InitUnitOrder(otLaunchAircraft, point, target);
    order.subject = subject;
    return order;
}

UnitOrder InitOrderCopy(const UnitOrder& source) {
    UnitOrder copy = source;
    // The copy counts as newly given: its marks are cleared and its creation tick is now, while
    // target and subject still point to the same units as in the source.
    copy.automatic = copy.wp = false;
    copy.fresh = true;
    copy.created = CurrentWorldTick();
    return copy;
}

OrderList CloneOrderChain(const OrderList& source) {
    OrderList copy;
    for (const UnitOrder& order : source) copy.push_back(InitOrderCopy(order));
    return copy;
}

const UnitOrder* FindOrderOfKind(const Unit& unit, OrderKind kind) {
    // A false answer from MayHold settles the matter; after a true one the list still has to be
    // searched.
    if (!unit.CurrentOrder.MayHold(kind)) return nullptr;
    auto found = std::ranges::find(unit.CurrentOrder, kind, &UnitOrder::kind);
    return found == unit.CurrentOrder.end() ? nullptr : &*found;
}

UnitOrder* FindOrderOfKind(Unit& unit, OrderKind kind) {
    // std::as_const selects the const overload, without which this function would call itself
    // forever. Casting const away is allowed because the caller passed a unit that may be changed.
    return const_cast<UnitOrder*>(FindOrderOfKind(std::as_const(unit), kind));
}

const UnitOrder* FindOrderOfKindAnyList(const Unit& unit, OrderKind kind) {
    const OrderList& orders = GetLatestOrders(unit);
    if (!orders.MayHold(kind)) return nullptr;
    auto found = std::ranges::find(orders, kind, &UnitOrder::kind);
    return found == orders.end() ? nullptr : &*found;
}

// A null target matches an order of this kind whatever its target.
bool HasOrderOfKind(const OrderList& orders, OrderKind kind, const Unit* target) {
    return orders.MayHold(kind) && std::ranges::any_of(orders, [&](const UnitOrder& order) {
               return order.kind == kind && (!target || order.target == target);
           });
}

bool HasOrderOfKind(const Unit& unit, OrderKind kind, const Unit* target) {
    return HasOrderOfKind(unit.CurrentOrder, kind, target);
}

bool HasOrderOfKindWithSubject(const Unit& unit, OrderKind kind, const Unit* subject) {
    return std::ranges::any_of(unit.CurrentOrder, [&](const UnitOrder& order) {
        return order.kind == kind && (!subject || order.subject == subject);
    });
}

// Plays the state orders through in sequence, each starting from the form the previous one left.
// If A has the high state B, and B has A as its low state but no high state, then up, up, down
// gives B, B, A: a change that a form lacks is skipped.
UnitType* GetTypeAfterStateOrders(UnitType& type, const OrderList& orders) {
    UnitType* form = &type;
    if (!orders.MayHold(otStateUp) && !orders.MayHold(otStateDown)) return form;
    for (const UnitOrder& order : orders) {
        if (order.kind == otStateUp && form->HighState) form = form->HighState;
        if (order.kind == otStateDown && form->LowState) form = form->LowState;
    }
    return form;
}
UnitType* GetTypeAfterStateOrders(const Unit& unit) {
    return GetTypeAfterStateOrders(*unit.Type, GetLatestOrders(unit));
}

// Both lists must have the same length and sequence. Creation ticks and the fresh mark are not
// compared, so a chain can equal its own later clone.
bool AreOrderChainsEqual(const OrderList& a, const OrderList& b) {
    return std::ranges::equal(a, b, [](const UnitOrder& x, const UnitOrder& y) {
        return x.kind == y.kind && x.target == y.target && x.subject == y.subject && x.opt == y.opt &&
               x.FormationSlot == y.FormationSlot && x.ConfigID == y.ConfigID && x.HostedTypeID == y.HostedTypeID &&
               ArePointsNearlyEqual(x.point, y.point);
    });
}

int FindOrderKindByName(std::string_view name) {
    // The position of a name is the value returned as its kind, so the names must follow the
    // sequence of the enumeration: "otGoto" gives 0 and "otFollow" gives 2. The assertion below
    // checks only their number, not their sequence.
    static constexpr std::string_view names[] = {"otGoto",
                                                 "otAttack",
                                                 "otFollow",
                                                 "otLaunchAircraft",
                                                 "otStateUp",
                                                 "otStateDown",
                                                 "otTraverse",
                                                 "otDisassemble",
                                                 "otPatrolPoint",
                                                 "otLaunchAircraftModDestination",
                                                 "otWait",
                                                 "otBoard",
                                                 "otChangeAttackState",
                                                 "otSelfDestruct",
                                                 "otNone"};
    static_assert(std::size(names) == otNone + 1, "a kind of order has no name");
    auto found = std::ranges::find(names, name);
    return found == std::end(names) ? -1 : int(found - names);
}

uint32_t CountAttackOrdersOn(const Unit& unit, const Unit& target) {
    return uint32_t(std::ranges::count_if(
        unit.CurrentOrder, [&](const UnitOrder& order) { return order.kind == otAttack && order.target == &target; }));
}

bool HasAttackOrderOnAllyOf(const Unit& unit, int player) {
    return unit.CurrentOrder.MayHold(otAttack) && std::ranges::any_of(unit.CurrentOrder, [&](const UnitOrder& order) {
               return order.kind == otAttack && order.target && IsAlliedWith(player, order.target->Owner);
           });
}

bool LeadsHome(const Unit& unit, const UnitOrder& order) {
    // The target must be set, or a move to a bare point would match a unit without a host, as both
    // pointers are null.
    return order.kind == otGoto && order.target && order.target == unit.Host;
}

static bool CanTravel(const Unit& unit) {
    const UnitType& type = *unit.Type;
    return IsShipClass(type.UnitClass) || GetVirtualSpeed(type, unit.Owner) > 0 ||
           (type.UnitClass == GroundClass && IsMobile(type));
}

Unit* GetLeaderToFollow(const Unit& unit) {
    const UnitOrder* follow = FindOrderOfKindAnyList(unit, otFollow);
    Unit* followed = follow ? follow->target : nullptr;
    // Following a member of a group means following the group's leader. If that turns out to be
    // the unit itself, the result is null, so that it doesn't follow itself.
    Unit* leader = followed && followed->Group ? followed->Group->leader : followed;
    return leader == &unit ? nullptr : leader;
}

bool HasPendingMove(const Unit& unit) {
    if (!CanTravel(unit)) return false;
    constexpr float samePlace = 1e-8f;
    // Current orders are looked at first, then the latest ones. An empty list is passed over, but
    // a list with any order besides otGoto and otDisassemble ends the search with false.
    for (const OrderList* orders : {&unit.CurrentOrder, &GetLatestOrders(unit)}) {
        if (orders->empty()) continue;
        bool movesAlone = std::ranges::all_of(
            *orders, [](const UnitOrder& order) { return order.kind == otGoto || order.kind == otDisassemble; });
        if (!movesAlone) return false;
        // Only the last point counts, so a round trip ending where the unit stands is not a
        // pending move in this list.
        if (!IsWithinManhattanDistance(orders->back().point.vector, unit.Position.vector, samePlace)) return true;
    }
    return false;
}

bool ValidateOrderUnits(UnitOrder& order) {
    // The group of a leader that died in this tick chooses another one at the tick's end.
    if (order.kind == otFollow && order.target && !IsAlive(*order.target) && order.target->Group) return true;
    bool valid = true;
    if (order.target && !IsAlive(*order.target)) {
        order.target = nullptr;
        // Aircraft that are to attack first stay aboard; others go to the place.
        const bool isStrike = order.kind == otLaunchAircraft && order.opt.beyondReturnRange;
        // These kinds make no sense without their target. Others, such as otGoto, go on with the
        // point and a null target.
        valid = !isStrike && order.kind != otAttack && order.kind != otFollow && order.kind != otWait &&
                order.kind != otBoard;
    }
    if (order.subject && !IsAlive(*order.subject)) {
        order.subject = nullptr;
        // A launch or its further destination is void without the unit it concerns; other kinds
        // just lose the subject.
        if (order.kind == otLaunchAircraft || order.kind == otLaunchAircraftModDestination) valid = false;
    }
    return valid;
}

// Without its host such a way is over. Others still lead to the place.
static bool LeadsToLanding(const Unit& unit, const UnitOrder& order) {
    return unit.Type->AutoReturn && order.kind == otGoto && order.target &&
           (order.target == unit.Host || order.opt.beyondReturnRange);
}

bool DropInvalidOrders(Unit& unit) {
    auto namesTheLiving = [](const UnitOrder& order) {
        return (!order.target || IsAlive(*order.target)) && (!order.subject || IsAlive(*order.subject));
    };
    if (unit.MissileType || !unit.CurrentOrder.MayNameUnits()) return false;
    // Nothing is touched when all named units live, so the work below is done only after a loss.
    if (std::ranges::all_of(unit.CurrentOrder, namesTheLiving)) return false;
    bool changed = false;
    unit.CurrentOrder.remove_if([&](UnitOrder& order) {
        const Unit *target = order.target, *subject = order.subject;
        // This must be asked before ValidateOrderUnits, which sets a dead target to null and would
        // hide that the order led to a landing.
        const bool lands = LeadsToLanding(unit, order);
        const bool valid = ValidateOrderUnits(order) && (order.target || !lands);
        // Clearing a pointer counts as a change even if the order stays in the list.
        changed |= !valid || order.target != target || order.subject != subject;
        return !valid;
    });
    return changed;
}

// Patrol points are stored relative to a reference unit, or as plain positions on the globe if
// there is none. When the reference changes from before to after, the points are converted so that
// the patrol stays where it is.
bool KeepPatrolInPlace(Unit& unit, const Unit* before, const Unit* after) {
    if (before == after) return false;
    bool changed = false;
    for (UnitOrder& order : unit.CurrentOrder) {
        if (order.kind != otPatrolPoint) continue;
        Vec3 point = order.point.vector;
        // Adding the old reference gives a vector that must be scaled back to the unit sphere:
        // (1,0,0) plus the offset (0,1,0) becomes about (0.71,0.71,0). With a new reference at
        // (0,1,0) the stored offset is then about (0.71,-0.29,0).
        if (before) point = NormalizeVec3(before->Position.vector + point);
        order.point.SetFromVector(after ? point - after->Position.vector : point);
        changed = true;
    }
    return changed;
}

OrderList::iterator FinishOrder(Unit& unit, OrderList::iterator order) {
    constexpr size_t mostRemembered = 16;
    // Taken before the order leaves the list, as afterwards its successor would be lost or be
    // looked up in DoneOrders.
    const auto next = std::next(order);
    if (!InHeadWorld() || unit.MissileType) {
        unit.CurrentOrder.erase(order);
        return next;
    }
    // From here on created holds the tick of finishing, which DropDoneOrders compares with
    // askedAt.
    order->created = CurrentWorldTick();
    // Remembered orders keep UIDs instead of pointers, so they can outlast the units they name.
    order->targetUID = GetUnitUIDOrZero(std::exchange(order->target, nullptr));
    order->subjectUID = GetUnitUIDOrZero(std::exchange(order->subject, nullptr));
    unit.DoneOrders.splice(unit.DoneOrders.end(), unit.CurrentOrder, order);
    // The oldest entry goes when a seventeenth is added.
    if (unit.DoneOrders.size() > mostRemembered) unit.DoneOrders.pop_front();
    return next;
}

static bool IsSameTask(const UnitOrder& a, const UnitOrder& b) {
    constexpr float samePlace = RadiansPerKm / 2;
    // A live order names its units by pointer and a finished one by stored UID; reducing both to a
    // UID makes them comparable.
    auto name = [](const Unit* unit, uint32_t uid) { return unit ? unit->UID : uid; };
    const uint32_t target = name(a.target, a.targetUID);
    return a.kind == b.kind && target == name(b.target, b.targetUID) &&
           name(a.subject, a.subjectUID) == name(b.subject, b.subjectUID) &&
           (target || a.point.DistanceTo(b.point) < samePlace);
}

static void DropTask(OrderList& wanted, const UnitOrder& over) {
    // Only the first match is removed, so if a task is wanted twice and was done once, one
    // remains.
    const auto again = std::ranges::find_if(wanted, [&](const UnitOrder& order) { return IsSameTask(order, over); });
    if (again != wanted.end()) wanted.erase(again);
}

void DropDoneOrders(const Unit& unit, OrderList& wanted, int64_t askedAt) {
    for (const UnitOrder& done : unit.DoneOrders)
        if (done.created >= askedAt) DropTask(wanted, done);
}

// The list now is taken by value because it is used up while matching. With A, A, B before and A
// now, the first A uses up the one left, so the second A and B count as ended; a wanted list of A,
// A, B, C becomes A, C.
void DropEndedOrders(OrderList& wanted, const OrderList& before, OrderList now) {
    for (const UnitOrder& order : before) {
        const size_t count = now.size();
        DropTask(now, order);
        // An unchanged size means that the order found no partner in now and has therefore ended.
        if (now.size() == count) DropTask(wanted, order);
    }
}
