#include <algorithm>

#include "core/threads/world_slot.h"
#include "net/messages/unit_orders.h"
#include "net/messages/unit_settings.h"
#include "rules/missiles/targeting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "seams/turns.h"
#include "state/player_kind.h"
#include "state/units/guest_changes.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/deferred_commands.h"
#include "units/hosting/hosting.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/tick/step_tools.h"
#include "units/unit_group.h"
#include "units/unit_queries.h"

namespace {

void Notify(Unit& unit, int32_t flags) {
    if (InHeadWorld()) unit.NotifyFlags |= flags;
}

// A landing, or a meeting that one of the two goes to.
bool Travels(const UnitOrder& order) {
    const OrderOptions& opt = order.opt;
    return opt.unitTravels || opt.otherTravels || opt.leadsLanding || opt.landingPoint;
}

// A host that others come to: its fleet fights on.
bool StaysToTakeIn(const Unit& unit, const UnitOrder& board) {
    return !board.opt.unitTravels && board.target && CanHostUnit(unit, *board.target);
}

// Gives one chain of orders to a unit: into its list, or into the one that a request asks for.
class OrderGiving {
  public:
    OrderGiving(Unit& unit, OrderList& orders, const OrderList& given, bool request)
        : unit(unit), orders(orders), given(given), order(given.front()), request(request) {}

    void Apply() {
        switch (order.kind) {
            case otGoto:
                return GiveMove();
            case otAttack:
                return GiveAttack();
            case otFollow:
                return GiveFollow();
            case otLaunchAircraft:
                return GiveLaunch();
            case otStateUp:
            case otStateDown:
                InsertStateChangeOrder(unit, orders, order);
                return;
            case otDisassemble:
                return GiveRedeployment();
            case otPatrolPoint:
                Remove({otGoto, otAttack, otFollow, otPatrolPoint, otChangeAttackState, otBoard});
                return Insert(orders.begin());
            case otWait:
                Insert(orders.begin());
                orders.front().automatic = true;
                return;
            case otBoard:
                return GiveBoarding();
            case otChangeAttackState:
                return Insert(orders.begin());
            case otSelfDestruct:
                StopFollowerAttacks(unit, request);
                orders = CloneOrderChain(given);
                if (!request) unit.LastAttacked.clear();
                return;
            case otTraverse:
            case otLaunchAircraftModDestination:
            case otNone:
                return;
        }
    }

  private:
    using Place = OrderList::iterator;

    void Remove(std::initializer_list<OrderKind> kinds) {
        auto isOfThem = [&](const UnitOrder& other) { return std::ranges::find(kinds, other.kind) != kinds.end(); };
        if (std::ranges::any_of(orders, [&](const UnitOrder& other) { return other.wp && isOfThem(other); }))
            LeaveStrikePlan();
        // Nor does an aircraft circle any longer until it is time for its strike.
        orders.remove_if(
            [&](const UnitOrder& other) { return isOfThem(other) || (other.kind == otWait && other.target); });
    }
    // What was to come before the strike: to wait for the others, and then to change its form.
    void LeaveStrikePlan() {
        const UnitOrder* begun = &orders.front();
        orders.remove_if([&](const UnitOrder& other) {
            return other.kind == otWait || (&other != begun && (other.kind == otStateUp || other.kind == otStateDown));
        });
    }
    void RemoveTravels(OrderKind kind) {
        orders.remove_if([&](const UnitOrder& other) { return other.kind == kind && Travels(other); });
    }
    void Insert(Place place) { orders.splice(place, CloneOrderChain(given)); }
    Place BeforeAutomatic(bool orFollow) {
        return std::ranges::find_if(orders, [&](const UnitOrder& other) {
            return other.automatic || LeadsHome(unit, other) || (orFollow && other.kind == otFollow);
        });
    }
    void DropPatrol() {
        if (request && !unit.PatrolPoints.empty()) RequestPatrolPoints(unit, nullptr);
    }

    // Changes of form stay only on the way to one that moves, and of the attack state only those asked for.
    void DropNeedlessStateOrders() {
        const UnitType* type = unit.Type;
        orders.remove_if([&](const UnitOrder& other) {
            if (other.kind == otChangeAttackState) return !other.opt.standsDown;
            if (other.kind != otStateUp && other.kind != otStateDown) return false;
            const UnitType* next = other.kind == otStateUp ? type->HighState : type->LowState;
            bool helps = !MovesByItself(*type) || (next && MovesByItself(*next));
            if (helps && next) type = next;
            return !helps;
        });
    }

    // The given orders, behind the change into a form that moves when the unit will be in one that doesn't.
    // True when there was such a change to make.
    bool InsertWithMoveSwitch(Place place) {
        const UnitType& type = *GetTypeAfterStateOrders(*unit.Type, orders);
        const OrderKind change = MovesByItself(type) ? otNone : GetAutoOnMoveOrder(type);
        if (change != otNone) {
            UnitOrder stateOrder = InitUnitOrder(change, unit.Position);
            stateOrder.compl_ = GetStateSwitchTime(type, change);
            orders.insert(place, stateOrder);
        }
        Insert(place);
        return change != otNone;
    }

    void GiveMove() {
        Remove({otDisassemble, otAttack});
        DropNeedlessStateOrders();
        if (order.target) Remove({otPatrolPoint});
        if (order.opt.queued) {
            InsertWithMoveSwitch(order.opt.exactly ? orders.begin() : BeforeAutomatic(true));
        } else {
            Remove({otGoto});
            if (unit.Type->UnitClass == GroundClass) {
                Remove({otBoard, otLaunchAircraft});
            } else {
                RemoveTravels(otBoard);
                RemoveTravels(otLaunchAircraft);
            }
            if (!order.opt.keepsPatrol) DropPatrol();
            const UnitType& type = *GetTypeAfterStateOrders(*unit.Type, orders);
            bool switches = !MovesByItself(type) && GetAutoOnMoveOrder(type) != otNone;
            InsertWithMoveSwitch(&type == unit.Type || switches ? orders.begin() : BeforeAutomatic(true));
        }
        StopFollowerAttacks(unit, request);
        if (!request) unit.LastAttacked.clear();
    }

    void GiveAttack() {
        Remove({otGoto, otDisassemble, otChangeAttackState});
        if (MovesByItself(*unit.Type)) DropPatrol();
        if (order.target) CountAsTarget(*order.target);
        if (KeepsEarlierAttacks(unit, order)) {
            return Insert(std::ranges::find_if(
                orders, [](const UnitOrder& other) { return other.kind != otAttack || other.automatic; }));
        }
        Remove({otAttack});
        const OrderKind change = GetStateSwitchOrder(*unit.Type, AttackShift);
        Place place = orders.begin();
        if (change != otNone) {
            Place switchOrder = std::ranges::find(orders, change, &UnitOrder::kind);
            if (switchOrder != orders.end()) place = std::next(switchOrder);
        }
        Insert(place);
        HandToLaunchedUnits();
        if (order.target && !order.target->City && unit.Group && unit.Group->leader == &unit)
            AttackWithGroup(unit, *order.target, order, request);
    }

    void HandToLaunchedUnits() {
        for (const UnitRefNode& away : UnitRefList(unit.LaunchedHosted)) {
            Unit* launched = away.unit;
            if (!launched || !launched->ConfigUsed) continue;
            bool attacks = std::ranges::any_of(launched->CurrentOrder, [](const UnitOrder& other) {
                return other.kind == otAttack && (!other.target || IsAlive(*other.target));
            });
            const bool movesAway = std::ranges::any_of(GetLatestOrders(*launched), [&](const UnitOrder& other) {
                return other.kind == otGoto && other.target && other.target != &unit && other.opt.beyondReturnRange;
            });
            if (attacks || movesAway || EvaluateWeaponRange(*launched, order.target, ReadyWeapons) < 0 ||
                !CanReachAndReturnWithExtra(*launched, 0))
                continue;
            const UnitType* targetType = order.target ? order.target->Type : nullptr;
            if (SumCounterValueAgainst(*launched->ConfigUsed, unit.Owner, targetType) > 0)
                GiveOrder(*launched, given, request);
        }
    }

    void GiveFollow() {
        Remove({otDisassemble, otGoto, otAttack, otFollow, otChangeAttackState, otBoard});
        RemoveTravels(otLaunchAircraft);
        DropPatrol();
        Insert(orders.begin());
        if (order.target) BreakFollowCycle(*order.target, unit, request);
    }

    void GiveLaunch() {
        if (Travels(order)) {
            Remove({otDisassemble, otGoto, otAttack});
            DropNeedlessStateOrders();
        }
        const UnitOrder* inserted = InsertLaunchOrder(unit, orders, order);
        if (!inserted) return;
        Place place = std::ranges::find_if(orders, [&](const UnitOrder& other) { return &other == inserted; });
        OrderList waypoints = CloneOrderChain(given);
        waypoints.pop_front();
        orders.splice(std::next(place), waypoints);
    }

    void GiveRedeployment() {
        Remove({otAttack, otBoard});
        if (order.opt.queued) return Insert(BeforeAutomatic(false));
        if (!order.opt.keepsPatrol) DropPatrol();
        orders = CloneOrderChain(given);
    }

    void GiveBoarding() {
        // An army comes aboard after its leader, and the way from there waits for it.
        const bool joins = order.opt.queued && !request;
        // Whoever went on would be far away again before anybody is aboard.
        if (!joins && (Travels(order) || MovesByItself(*unit.Type))) {
            Remove({otDisassemble, otGoto, otAttack});
            DropNeedlessStateOrders();
            Remove({otPatrolPoint});
        }
        // Several may come aboard a unit, but it goes aboard only one itself.
        auto enters = [&](const Unit* host) { return host && CouldHost(*host, unit); };
        orders.remove_if([&](const UnitOrder& other) {
            return other.kind == otBoard &&
                   (other.target == order.target || (enters(order.target) && enters(other.target)));
        });
        const Place way = joins ? std::ranges::find(orders, otGoto, &UnitOrder::kind) : orders.end();
        InsertWithMoveSwitch(way != orders.end() ? way : BeforeAutomatic(true));
    }

    Unit& unit;
    OrderList& orders;
    const OrderList& given;
    const UnitOrder& order;
    const bool request;
};

bool IsAutomaticGuestAttack(const Unit& unit, const OrderList& orders) {
    const auto attack = std::ranges::find(orders, otAttack, &UnitOrder::kind);
    return unit.Host && attack != orders.end() && attack->automatic;
}

// A player's command ends waiting for supplies.
bool EndsWaiting(const Unit& unit, const UnitOrder& order) {
    return order.kind == otGoto || order.kind == otFollow || order.kind == otPatrolPoint ||
           order.kind == otSelfDestruct || (order.kind == otAttack && MovesByItself(*unit.Type));
}

void SetState(Unit& unit, uint8_t state) {
    if (unit.State == state) return;
    unit.State = state;
    RequestStateUpdate(unit);
}

// What has been asked for last is what a further request changes.
void RequestGiving(Unit& unit, const OrderList& given) {
    const UnitOrder& order = given.front();
    const AIHold thinkers{AIHold::ForReading};  // they read what is asked for
    OrderList wanted = GetLatestOrders(unit);
    OrderGiving(unit, wanted, given, true).Apply();
    // A player's army comes along, as on a move.
    const bool leaves = order.kind == otFollow || (order.kind == otBoard && !StaysToTakeIn(unit, order));
    if (IsHuman(unit.Owner) && leaves) StopFollowerAttacks(unit, true);

    uint8_t state = unit.State;
    if (IsAutomaticGuestAttack(unit, unit.CurrentOrder) && !IsAutomaticGuestAttack(unit, wanted)) state |= CalledBack;
    if (EndsWaiting(unit, order)) state &= ~(WaitsForGuests | WaitsForMissiles);
    SetState(unit, state);
    RequestUnitOrder(unit, wanted, order.kind == otGoto || order.kind == otSelfDestruct);
}

// What a stop leaves of the list. A unit that does nothing but follow stops following, unless it must keep that.
OrderList OrdersAfterStop(const OrderList& orders, bool keepFollowing) {
    auto isFollow = [](const UnitOrder& order) { return order.kind == otFollow; };
    OrderList left;
    if (std::ranges::any_of(orders, isFollow) && (keepFollowing || !std::ranges::all_of(orders, isFollow))) {
        std::ranges::copy_if(orders, std::back_inserter(left), isFollow);
    } else if (!orders.empty()) {
        const UnitOrder& first = orders.front();
        int subjectClass = first.subject ? first.subject->Type->UnitClass : int(NoClass);
        bool strike = first.kind == otLaunchAircraft && first.target && first.opt.keepsStriking &&
                      subjectClass >= AirborneClass && subjectClass <= HighMissileClass;
        if (strike) left.assign(std::next(orders.begin()), orders.end());
    }
    return left;
}

void RequestStop(Unit& unit, bool keepFollowing) {
    const AIHold thinkers{AIHold::ForReading};  // they read the followers' lists too
    StopFollowerAttacks(unit, true);
    uint8_t state = unit.State & ~(WaitsForGuests | WaitsForMissiles);
    if (IsAutomaticGuestAttack(unit, unit.CurrentOrder)) state |= CalledBack;
    SetState(unit, state);
    RequestUnitOrder(unit, OrdersAfterStop(GetLatestOrders(unit), keepFollowing), true);
}

}  // namespace

bool KeepsEarlierAttacks(const Unit& unit, const UnitOrder& attack) {
    if (attack.opt.joinsAttacks) return true;
    if (attack.opt.replacesAttacks) return false;
    bool any = false;
    for (const MissileLoadEntry& entry : unit.Missiles) {
        if (entry.Count <= 0 || !IsLoadedMissileUsable(entry, unit.Owner) ||
            !CanBeUsedAgainstUnit(*entry.type, unit, attack.target))
            continue;
        if (entry.type->SingleAttack) return false;
        any = true;
    }
    return any;
}

void GiveOrder(Unit& unit, const OrderList& orders, bool request) {
    if (!IsAlive(unit) || orders.empty()) return;
    if (DefersUnitCommands()) {
        DeferredUnitCommand command;
        command.unit = &unit;
        command.orders = CloneOrderChain(orders);
        command.flag = request;
        return AddDeferredCommand(std::move(command));
    }
    if (request) return RequestGiving(unit, orders);
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    OrderGiving(unit, unit.CurrentOrder, orders, false).Apply();
    if (!unit.OnMap) NoteGuestChange();
    Notify(unit, NotifyOrders | NotifyRoute | (orders.front().kind == otGoto ? NotifyLastAttacked : 0));
}

void GiveOrder(Unit& unit, const UnitOrder& order, bool request) { GiveOrder(unit, OrderList{order}, request); }

void AttackUnasked(Unit& unit, Unit& target, OrderOptions options) {
    UnitOrder attack = InitUnitOrder(otAttack, target.Position, &target);
    attack.opt = options;
    GiveOrder(unit, attack, false);
    for (UnitOrder& order : unit.CurrentOrder) order.automatic |= order.target == &target || !IsHuman(unit.Owner);
}

void CancelOrders(Unit& unit, bool request) {
    if (DefersUnitCommands()) {
        DeferredUnitCommand command;
        command.unit = &unit;
        command.code = DeferredUnitCommand::Cancel;
        command.flag = request;
        return AddDeferredCommand(std::move(command));
    }
    if (request) return RequestStop(unit, false);
    StopFollowerAttacks(unit, false);
    unit.CurrentOrder.clear();
    unit.LastAttacked.clear();
    Notify(unit, NotifyOrders);
}

void RequestStopKeepingFollow(Unit& unit) { RequestStop(unit, true); }

void RequestOrderRemoval(Unit& unit, OrderKind kind) {
    if (DefersUnitCommands())
        return AddDeferredCommand(
            {.unit = &unit, .orders = {}, .code = DeferredUnitCommand::RemoveOrders, .kind = kind});
    if (!IsAlive(unit) || !FindOrderOfKindAnyList(unit, kind)) return;
    const AIHold thinkers{AIHold::ForReading};
    OrderList left = GetLatestOrders(unit);
    left.remove_if([=](const UnitOrder& order) { return order.kind == kind; });
    RequestUnitOrder(unit, left, false);
}

bool RemoveOrdersOfKind(Unit& unit, OrderKind kind, const Unit* target) {
    return unit.CurrentOrder.remove_if(
        [&](const UnitOrder& order) { return order.kind == kind && (!target || order.target == target); });
}
