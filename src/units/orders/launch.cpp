/*
 * Moves a carrier to where a unit aboard it can be released, and releases it there. StepLaunch
 * passes the unit's current orders to StepLaunchOf, which asks StepLanding or StepSettingDown
 * where the launch stands; both may move the carrier. Only a Ready answer in the head world goes
 * on to ReleaseHosted, with the guest's further moves gathered from the orders behind the launch.
 * Flags set in heldBack on the way make other kinds of orders wait. StepLaunchOf answers true when
 * the order is over, which includes cases where nothing was launched.
 */
#include <algorithm>

#include "nav/path_search.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/motion.h"
#include "units/orders/new_orders.h"
#include "units/orders/steps.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// A carrier goes to where a guest can be launched, and launches it.

namespace {

// The end of the list is tested first, so callers may pass the position behind the last order.
bool IsWaypoint(const OrderList& orders, OrderPosition order) {
    return order != orders.end() && order->kind == otLaunchAircraft && order->opt.landingPoint;
}

// Further orders that would move it wait meanwhile.
void HoldBackMoves(const Unit& unit, HeldBackOrders& heldBack) {
    // This flag is overwritten either way and so cleared for a unit that is not underway, while
    // the two below are set but not cleared here.
    heldBack[otAttack] = IsUnderway(unit);
    if (IsUnderway(unit)) heldBack[otGoto] = heldBack[otFollow] = true;
}

// A landing: the ship goes to the water off a beach, the guest from the beach to its goal.
struct Landing {
    Landing(const OrderList& orders, OrderPosition launch) {
        OrderPosition next = std::next(launch);
        // The second test runs only if the first waypoint exists, so std::next is not applied to
        // the end. Without both waypoints valid stays false and the points must not be used.
        if (!IsWaypoint(orders, next) || !IsWaypoint(orders, std::next(next))) return;
        valid = true;
        water = launch->point;
        beach = next->point;
        goal = std::next(next)->point;
    }
    bool valid = false;
    GlobePoint water, beach, goal;
};

bool CanStandAt(const Unit& unit, const GlobePoint& point) { return CanEnterTerritoryAt(unit, point, *unit.Type); }

bool IsMuchFaster(const Unit& unit, const Unit& guest) {
    // The comparison is strict: against a guest of speed 20 a carrier needs more than 30.
    return GetSpeed(*unit.Type, unit.Owner) > 1.5f * GetSpeed(*guest.Type, guest.Owner);
}

// Where a launch stands once its carrier has done its part.
struct LaunchPlace {
    // NotYet keeps the order for a later step, Ready lets the release go on, and Impossible gives
    // the order up with obstacle as its reason.
    enum State { NotYet, Ready, Impossible } state = NotYet;
    GlobePoint point;
    bool setDownThere = false;
    OrdersEnd obstacle = NoLandingThere;
};

LaunchPlace StepLanding(Unit& unit, const Unit& guest, const Landing& landing, float dt, HeldBackOrders& heldBack) {
    LaunchPlace place;
    if (!landing.valid) {
        place.state = LaunchPlace::Impossible;
        return place;
    }
    float tolerance = GetMapSettings().BOARD_TOLERANCE;
    // The goal comes before the beach: a ship within tolerance of both sets the guest down at the
    // goal, and MakeGuestOrders then adds no further move.
    bool atGoal = DistanceKmToLocation(unit, landing.goal) <= tolerance;
    if (atGoal || DistanceKmToLocation(unit, landing.beach) <= tolerance) {
        place.point = atGoal ? landing.goal : landing.beach;
        place.setDownThere = true;  // there is no way for it from the ship to the shore
        place.state = CanStandAt(guest, place.point) ? LaunchPlace::Ready : LaunchPlace::Impossible;
        if (place.state == LaunchPlace::Impossible) RevealOccupiersAt(unit, place.point);
        return place;
    }
    // If moves are already held back, the ship is not moved here, but the launch still waits.
    if (!heldBack[otGoto]) {
        Route& route = UseRoute(unit);
        // A route that already leads to the goal is kept from step to step instead of being built
        // anew.
        if (InHeadWorld() && !LeadsTo(route, landing.goal) && CurrentMap) {
            BuildLandingRouteWithPoints(route, *CurrentMap, unit.Position, landing.water, landing.beach, landing.goal);
            AnnounceRoute(unit);
        }
        StepAlongRoute(unit, dt, false);
        HoldBackMoves(unit, heldBack);
    }
    heldBack[otLaunchAircraft] = true;
    return place;
}

LaunchPlace StepSettingDown(Unit& unit, Unit& guest, UnitOrder& order, float dt, HeldBackOrders& heldBack) {
    LaunchPlace place{LaunchPlace::Ready, order.point};
    // For an airborne guest the carrier needs no approach; the launch is ready wherever it is.
    if (guest.Type->UnitClass == AirborneClass) return place;
    if (!order.opt.beyondReturnRange && DistanceKmToLocation(unit, order.point) <= GetBoardTolerance(unit, guest)) {
        if (!CanStandAt(guest, order.point)) {
            RevealOccupiersAt(unit, order.point);
            place.state = LaunchPlace::Impossible;
            return place;
        }
        place.setDownThere = true;
        return place;
    }
    // A guest that can stand at the carrier's position gets off there and covers the rest itself,
    // unless the carrier is so much faster that riding on pays.
    if (!IsMuchFaster(unit, guest) && CanStandAt(guest, unit.Position)) return place;
    place.state = LaunchPlace::NotYet;
    if (heldBack[otGoto]) return place;
    bool arrived = StepMove(unit, order, dt);
    HoldBackMoves(unit, heldBack);
    if (!arrived) return place;
    // Arrival alone doesn't prove that the point was reached, so the distance is measured again.
    // Too far away gives TooFarToLand; near, but with no footing for the guest, leaves
    // NoLandingThere. Outside the head world a failure stays NotYet, so the order is not given up
    // there.
    const bool isNear = DistanceKmToLocation(unit, order.point) <= GetMapSettings().HOST_TOLERANCE;
    if (!isNear) place.obstacle = TooFarToLand;
    if (isNear && CanStandAt(guest, unit.Position))
        place.state = LaunchPlace::Ready;
    else if (InHeadWorld())
        place.state = LaunchPlace::Impossible;  // it gets no nearer
    return place;
}

OrderList MakeGuestOrders(const OrderList& orders, OrderPosition launch, const LaunchPlace& place) {
    OrderList moves;
    if (launch->opt.leadsLanding) {
        const GlobePoint goal = Landing(orders, launch).goal;
        if (!ArePointsNearlyEqual(place.point, goal)) moves.push_back(InitMoveOrder(goal));
        return moves;
    }
    // Collects destinations up to the next launch, skipping other kinds. With launch A,
    // destinations p and q, launch B, destination r, guest A gets p and q, and r is left to B.
    for (auto next = std::next(launch); next != orders.end() && next->kind != otLaunchAircraft; ++next)
        if (next->kind == otLaunchAircraftModDestination) moves.push_back(InitMoveOrder(next->point));
    return moves;
}

// The waypoints of a launch that has happened are free.
void ReleaseWaypoints(OrderList& orders, OrderPosition launch) {
    auto next = std::next(launch);
    for (; next != orders.end() && next->kind != otLaunchAircraft; ++next)
        if (next->kind == otLaunchAircraftModDestination) next->opt.awaitsLaunch = false;
    // Waypoints are launch orders too. Without a subject StepLaunchOf reports them as over, so
    // they end without launching anything.
    for (int i = 0; i < 2 && IsWaypoint(orders, next); i++, ++next) next->subject = nullptr;
}

// Declared ahead because this function and LaunchFromGuest call each other.
bool StepLaunchOf(Unit& unit, OrderList& orders, OrderPosition order, float dt, HeldBackOrders& heldBack);

// The guest launches at once what it carries itself.
bool LaunchFromGuest(Unit& unit, Unit& guest, UnitOrder& order, const GlobePoint& point, float dt,
                     HeldBackOrders& heldBack) {
    float reach = std::max(unit.Type->ProductionPlacementRadius, GetMapSettings().BOARD_TOLERANCE);
    if (DistanceKmToLocation(unit, point) > reach) return false;
    Unit* inner = GetPreferredHosted(guest);
    if (!inner || inner->Type->UnitClass == AirborneClass || !CanCarryType(*guest.Type, *inner->Type)) return false;
    // The inner launch gets a list of its own with one order, so the carrier's orders stay
    // untouched.
    OrderList launch{InitTargetOrder(point, inner, order.target)};
    GlobePoint place = guest.Position;
    // The guest is still aboard, so it is put at the carrier's position for the distance and
    // terrain checks of the inner launch. The cached place must be reset after both changes, or it
    // would belong to the wrong position.
    guest.Position = unit.Position;
    ResetPlaceCache(guest);
    bool launched = StepLaunchOf(guest, launch, launch.begin(), dt, heldBack);
    guest.Position = place;
    ResetPlaceCache(guest);
    // The inner order vanishes with its list, so its outcome is copied to the order that remains.
    order.end = launch.front().end;
    return launched;
}

bool StepLaunchOf(Unit& unit, OrderList& orders, OrderPosition order, float dt, HeldBackOrders& heldBack) {
    Unit* guest = order->subject;
    if (!guest) return true;
    LaunchPlace place = order->opt.leadsLanding ? StepLanding(unit, *guest, Landing(orders, order), dt, heldBack)
                                                : StepSettingDown(unit, *guest, *order, dt, heldBack);
    if (place.state != LaunchPlace::Ready)
        return place.state == LaunchPlace::Impossible && GiveUp(*order, place.obstacle);
    // Troops leave one after another, and a ship that went on meanwhile would be too far from the shore for the rest.
    if (IsShip(unit) && guest->Host == &unit && guest->Type->UnitClass == GroundClass)
        heldBack[otGoto] = heldBack[otFollow] = heldBack[otAttack] = true;
    // Approaching happens in other worlds too, but units are released only in the head world.
    if (!InHeadWorld()) return false;
    if (IsOperational(unit) && IsSlotBusy(unit, GetHangarSlotOfType(unit, *guest->Type))) return false;
    // If the inner launch ends the order, the guest itself stays aboard; otherwise it is released
    // below.
    if (order->opt.nested && LaunchFromGuest(unit, *guest, *order, place.point, dt, heldBack)) return true;

    OrderList moves = MakeGuestOrders(orders, order, place);
    Release release;
    release.waitTime = order->compl_;
    std::vector<WeaponConfig>& configs = guest->Type->WeaponConfigs;
    // ConfigID counts from 1, and 0 means no choice. With three configurations, 3 picks
    // configs[2], while 4 leaves weaponConfig unset.
    if (order->ConfigID > 0 && order->ConfigID <= configs.size()) release.weaponConfig = &configs[order->ConfigID - 1];
    release.point = &place.point;
    release.target = order->target;
    release.attackFirst = order->opt.beyondReturnRange;
    const Unit* target = order->target;
    // A city taken since the order was created is no longer struck: the order ends quietly,
    // without GiveUp and with the guest still aboard.
    if (target && target->City && HasBeenTakenSince(*target, order->created, unit.Owner) &&
        (release.attackFirst ||
         (guest->Type->UnitClass == AirborneClass && EvaluateWeaponRange(*guest, target, OwnWeapons) >= 0)))
        return true;
    if (release.attackFirst && !StaysArmedAgainst(order->target, *guest, release.weaponConfig))
        return GiveUp(*order, OutOfAmmunition);
    // The release holds pointers to moves and place, so both locals must outlive the ReleaseHosted
    // call.
    release.orders = &moves;
    release.rebuildsMissile = order->opt.rebuildsMissile;
    release.deployAtPoint = place.setDownThere;
    release.rendezvous = order->opt.nested || order->opt.meeting;
    // Without a way to the place the guest stays aboard and the order ends.
    if (!ReleaseHosted(unit, *guest, release))
        return guest->Host == &unit && !guest->OnMap && GiveUp(*order, NoLandingThere);
    order->ConfigID = 0;
    ReleaseWaypoints(orders, order);
    return true;
}

}  // namespace

bool StepLaunch(Unit& unit, OrderPosition order, float dt, HeldBackOrders& heldBack) {
    return StepLaunchOf(unit, unit.CurrentOrder, order, dt, heldBack);
}

void RevealOccupiersAt(const Unit& unit, const GlobePoint& point) {
    // The owner serves as an index into Visibility below, so a negative one must leave here.
    if (unit.Owner < 0 || !InHeadWorld()) return;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        Unit& occupier = *node.unit;
        float radius = occupier.Type->OccupationRadius;
        if (radius > 0 && IsNotAlliedWith(occupier.Owner, unit.Owner) && !occupier.Visibility[unit.Owner].ghost &&
            DistanceKmToLocation(occupier, point) < radius)
            occupier.ForceRevealNextTurn.Add(unit.Owner);
    }
}
