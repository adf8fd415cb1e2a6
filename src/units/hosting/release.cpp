/*
 * Takes a guest out of its host, sets it on the map and gives it its first orders. ReleaseHosted
 * leads through the steps, and their order counts: the way is found while the guest is still
 * aboard, so that a failure leaves the host as it was; PutOnMap then reads the route for the
 * heading, and the orders follow. New orders go to the front of the guest's list, so what is given
 * last is carried out first. ReplaceMoveOrders stands apart and swaps a unit's goto orders for a
 * new one.
 */
#include <algorithm>
#include <cmath>

#include "core/geometry/vector_math.h"
#include "core/threads/world_slot.h"
#include "nav/path_search.h"
#include "net/messages/unit_states.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "seams/scripts.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/units_on_map.h"

namespace {

// Fills the guest's route and tells whether it may leave at all. Flyers get a straight line
// without a search, a guest without speed stays at the host and may leave only if the point is
// close, and the rest need a map and a path.
bool FindWay(const Unit& host, Unit& guest, const Release& release) {
    constexpr float NextToHost = 0.015707963f;  // for what can't move
    Route& route = *guest.Route;
    if (release.deployAtPoint || !release.point) {
        route.ResetToPoint(host.Position);
        return true;
    }
    if (IsFlyingClass(guest.Type->UnitClass)) {
        route.SetStraight(host.Position, *release.point);
        return true;
    }
    if (guest.Type->Speed <= 0) {
        route.ResetToPoint(host.Position);
        return host.Position.DistanceTo(*release.point) <= NextToHost;
    }
    return CurrentMap && FindPathForUnit(route, *CurrentMap, host.Position, *release.point, &guest, false, false);
}

void Equip(Unit& guest, WeaponConfig* config) {
    // Setting a new config takes the place of the refill; with none, or with the one in use
    // already, range and weapons are refilled instead.
    if (config && config != guest.ConfigUsed) {
        SetWeaponConfig(guest, config, true, true);
        return;
    }
    RefillRange(guest, false);
    RefillWeapons(guest, false);
}

// Units that leave one after another fan out to both sides.
float GetFanAngle(Unit& host) {
    constexpr float outermost = Pi / 3;
    int places = 0;
    for (int slot = 0; slot < host.Type->HostingSlotCount; slot++) places += host.Type->SlotLaunch[slot];
    places = std::max(1, places);
    // The index moves on with each call and wraps around: 3 places give 0, 1, 2, 0. So call this
    // just once per release. The minimum of 1 above keeps the modulo from dividing by zero.
    return GetSpreadOffset(host.AircraftLaunchIndex++ % places, places, outermost);
}

void PutOnMap(Unit& host, Unit& guest, const Release& release) {
    guest.Owner = host.Owner;
    guest.OnMap = true;
    guest.Position = host.Position;
    if (release.deployAtPoint) {
        FindSiegeDeployPoint(guest, host.Position, *release.point, guest.Position);
        guest.CurrentOrder.clear();
    }
    ResetPlaceCache(guest);
    // Bounds of 2 and 10 lift a height of 0 to 2 and lower 50 to 10. The upper bound is applied
    // last and wins if the two should cross.
    guest.Position.height = std::min(std::max(guest.Position.height, GetMinElevation(*guest.Type, host.Owner)),
                                     GetElevation(*guest.Type, host.Owner));

    guest.HeadingNormal =
        guest.Route->steps.empty() ? host.HeadingNormal : NormalizeVec3(guest.Route->steps.front().arc.normal);
    // Rotating the normal about the host's place turns the course sideways on the spot, by this
    // unit's share of the fan.
    guest.HeadingNormal = NormalizeVec3(RotateVec3Copy(guest.HeadingNormal, host.Position.vector, GetFanAngle(host)));
    guest.TargetHeadingNormal = guest.HeadingNormal;
    guest.Tilt = 0;
    guest.SatelliteTraverseProgress = host.SatelliteTraverseProgress;
    guest.SatelliteTraverseVector = host.SatelliteTraverseVector;
    StartActivationDelays(guest);
    AddUnitToWorldList(guest);
}

// ---- What the unit does outside ----

// A strike that somebody has ordered is flown with any weapon, one of the host's own accord with conventional ones.
bool IsToAttack(const Unit& host, const Unit& guest, const Release& release) {
    // With attackFirst a weapon that reaches is enough, whoever owns the target. Otherwise allies
    // and units that the guest goes to take are spared; a negative owner counts as nobody's ally.
    if (release.attackFirst) return EvaluateWeaponRange(guest, release.target, OwnWeapons) >= 0;
    if (!release.target) return false;
    const Unit& target = *release.target;
    const bool allied = host.Owner >= 0 && target.Owner >= 0 && IsAlliedWith(host.Owner, target.Owner);
    if (allied || GoesToTake(guest, target)) return false;
    return release.autoOrders ? HasConventionalWeaponAgainst(guest, target)
                              : EvaluateWeaponRange(guest, &target, OwnWeapons) >= 0;
}

void OrderRendezvous(Unit& guest, const GlobePoint& point, Unit* target) {
    auto mustLand = [](const Unit& unit) {
        return unit.Type->UnitClass == AirborneClass && !unit.Type->CanHangInTheAir;
    };
    // The target need not be operational to be boarded: alive and of a type available to its owner
    // will do. If boarding is ruled out, a passenger of the guest, if there is one, becomes the
    // order's target.
    if (target && CanHostUnit(guest, *target, true) && !mustLand(guest) && !mustLand(*target)) {
        UnitOrder board = InitUnitOrder(otBoard, point, target);
        board.opt.unitTravels = board.opt.meeting = true;
        guest.CurrentOrder.push_front(board);
    } else if (Unit* passenger = GetPreferredHosted(guest)) {
        guest.CurrentOrder.push_front(InitTargetOrder(point, passenger, nullptr));
    }
}

void OrderMoves(Unit& guest, const GlobePoint& point, const Release& release, bool boards) {
    Unit* target = release.target;
    UnitOrder move = InitMoveOrder(point);
    if (release.orders && !release.orders->empty()) {
        // The release's own list is cloned and stays as it is. Orders A and B for a guest that has
        // C give move, A, B, C, or just A, B, C when it deploys at the point.
        OrderList moves = CloneOrderChain(*release.orders);
        moves.splice(moves.end(), guest.CurrentOrder);
        guest.CurrentOrder = std::move(moves);
        if (!release.deployAtPoint) guest.CurrentOrder.push_front(move);
    } else if (guest.Type->Speed > 0 && guest.Type->UnitClass != SatelliteClass && !release.deployAtPoint) {
        if (release.rendezvous && target && IsOperational(*target) && MovesByItself(*target->Type))
            move.target = target;
        guest.CurrentOrder.push_front(move);
    }
    if (!boards) return;
    // Boarding implies a target. The first order is redirected to it, whatever it was, so that the
    // guest goes there before anything else.
    UnitOrder first = guest.CurrentOrder.empty() ? InitMoveOrder(target->Position) : guest.CurrentOrder.front();
    first.target = target;
    first.opt.beyondReturnRange = true;  // its way back would lead to the host that it leaves
    if (!guest.CurrentOrder.empty()) guest.CurrentOrder.pop_front();
    guest.CurrentOrder.push_front(first);
}

void OrderPatrol(const Unit& host, Unit& guest, const GlobePoint& point) {
    UnitOrder patrol = InitUnitOrder(otPatrolPoint, point);
    if (PatrolTravelsWith(guest, &host))
        patrol.point.SetFromVector(point.vector - host.Position.vector);  // it travels with the host
    guest.CurrentOrder.push_front(patrol);
}

// An attack is the sole new order. Otherwise orders are given from last to first: the way home
// replaces the old list, the rendezvous goes before it, and the move or patrol before that. A
// guest that boards the target gets neither way home nor rendezvous.
void GiveFirstOrders(Unit& host, Unit& guest, const GlobePoint& point, const Release& release) {
    if (IsToAttack(host, guest, release)) {
        const bool firesFromBeach = release.deployAtPoint && release.target && release.target->City;
        UnitOrder attack = InitUnitOrder(otAttack, firesFromBeach ? release.target->Position : point, release.target);
        attack.opt.rebuildsMissile = release.rebuildsMissile;
        guest.CurrentOrder.push_front(attack);
        return;
    }
    const bool boards = release.target && release.target != &host && CanHostUnit(*release.target, guest);
    if (!boards && guest.Type->AutoReturn) {
        guest.CurrentOrder = {InitUnitOrder(otGoto, host.Position, &host)};
        guest.CurrentOrder.front().automatic = true;
    }
    if (!boards && release.rendezvous) OrderRendezvous(guest, point, release.target);
    if (!guest.Type->CanPatrolPoint || release.rendezvous || boards)
        OrderMoves(guest, point, release, boards);
    else
        OrderPatrol(host, guest, point);
}

void OrderWait(Unit& guest, const Release& release) {
    GlobePoint place;
    // Time for half a turn: a TurnSpeed of Pi / 2 gives 2. Without TurnSpeed it is 0, which means
    // the place where the guest is now.
    const float turnTime = guest.Type->TurnSpeed > 0 ? Pi / guest.Type->TurnSpeed : 0;
    PredictPosition(guest, turnTime, place.vector, place.height);
    place.UpdateMapCoords();
    place.height = GetElevation(*guest.Type, guest.Owner);
    UnitOrder wait = InitUnitOrder(otWait, place, release.target);
    wait.compl_ = release.waitTime;
    guest.CurrentOrder.push_front(wait);
}

void Announce(Unit& host, Unit& guest, WeaponConfig* config) {
    SendUnitLeaveHost(host, guest, config);
    guest.NotifyFlags |= NotifyOrders | NotifyRoute;
    PostUnitPairEvent(host.Owner, ScriptEventLaunchedHosted, guest, &host);
}

}  // namespace

bool ReleaseHosted(Unit& host, Unit& guest, const Release& release) {
    if (!IsAlive(guest)) return false;
    // Only a guest that is listed aboard can be released. Up to the search for a way, nothing but
    // its route is touched.
    if (std::ranges::find(host.Hosted, &guest, &HostedEntry::unit) == host.Hosted.end()) return false;
    if (!guest.Route) guest.Route = std::make_unique<Route>();
    if (!FindWay(host, guest, release)) {
        guest.Route->ResetToPoint(host.Position);
        return false;
    }
    RemoveHosted(host, guest);
    Equip(guest, release.weaponConfig);

    const int slot = GetHangarSlotOfType(host, *guest.Type);
    // A carried unit loses its tie to the host, while one from another slot is recorded as
    // launched and so keeps its place taken.
    if (slot == host.Type->CarrySlot) {
        guest.Host = nullptr;
    } else {
        guest.power = GetPowerForUnit(*guest.Type, guest);
        AddLaunchedHosted(host, guest);
    }
    host.Delays.push_back(
        {WeaponDelay::HostingKey(slot), GlobalAircraftLaunchDelayModifier * host.Type->SlotTime[slot]});
    PutOnMap(host, guest, release);

    const GlobePoint point = release.point ? *release.point : host.Position;
    GiveFirstOrders(host, guest, point, release);
    // This has to come before OrderWait, or the flag would land on the wait instead of the first
    // real order. The removal below may leave the list empty.
    if (!guest.CurrentOrder.empty() && DistanceKmToLocation(host, point) > GetCombatRadius(guest)) {
        guest.CurrentOrder.front().opt.beyondReturnRange = true;
        // From there it looks for who is near enough to land on.
        guest.CurrentOrder.remove_if([&](const UnitOrder& order) { return LeadsHome(guest, order); });
    }
    if (release.waitTime > 0) OrderWait(guest, release);
    if (release.autoOrders)
        for (UnitOrder& order : guest.CurrentOrder) order.automatic = true;
    if (InHeadWorld()) Announce(host, guest, release.weaponConfig);
    return true;
}

// A null destination just clears the goto orders. Flags are raised only if the orders changed, and
// only in the head world.
void ReplaceMoveOrders(Unit& unit, const GlobePoint* destination) {
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    const bool removed = RemoveOrdersOfKind(unit, otGoto);
    if (destination) unit.CurrentOrder.push_front(InitMoveOrder(*destination));
    if ((removed || destination) && InHeadWorld()) unit.NotifyFlags |= NotifyOrders | NotifyRoute;
}
