#include <algorithm>
#include <cmath>

#include "nav/path_search.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"
#include "units/contacts/visibility_records.h"
#include "units/hosting/hosting.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/orders/approach.h"
#include "units/orders/steps.h"
#include "units/owners.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// Going somewhere, going aboard, and following a leader.

// Ground units of a computer player that isn't at war where it goes keep to land that is open to them, unless they are
// of the first supporting kind.
static bool MayCrossEnemyLand(const Unit& unit, const GlobePoint& destination) {
    constexpr uint32_t firstRole = 1;
    if (unit.Type->UnitClass != GroundClass || !IsComputerPlayer(unit.Owner) ||
        (unit.Type->SupportType.own & firstRole))
        return true;
    auto isAtWarWith = [&](int other) { return IsPlayer(other) && IsAtWarWith(unit.Owner, other); };
    return isAtWarWith(GetTerritoryOwner(unit)) || isAtWarWith(GetTerritoryOwnerAt(destination.mapX, destination.mapY));
}

static bool FindWay(Unit& unit, const GlobePoint& destination, bool includeEnemies) {
    if (IsFlyingClass(unit.Type->UnitClass)) {
        unit.Route->SetStraight(unit.Position, destination);
        return true;
    }
    GlobePoint end = destination;  // it may be the route's own
    return CurrentMap && FindPathForUnit(*unit.Route, *CurrentMap, unit.Position, end, &unit, true, includeEnemies);
}

static bool CanGoNoFurther(const Unit& unit, const UnitOrder& order) {
    if (unit.Type->AutoReturn && order.kind != otLaunchAircraft && !CanReachAndReturnWithExtra(unit, 0)) return true;
    if (!order.automatic || !unit.Host) return false;
    int landlord = GetTerritoryOwner(unit);
    return IsPlayer(landlord) && !IsAlliedWith(landlord, unit.Owner) && landlord != GetTerritoryOwner(*unit.Host);
}

// True when the unit that the order leads to has moved. Both worlds see that, and look for the new way themselves.
static bool FollowTarget(const Unit& unit, UnitOrder& order) {
    if (!order.target) return false;
    const bool isOwn = order.target->Owner == unit.Owner;  // and moves with its carrier once it is aboard
    const GlobePoint& place =
        isOwn ? GetTopCarrier(*order.target).Position : GetSeenPosition(*order.target, unit.Owner);
    if (ArePointsNearlyEqual(place, order.point)) return false;
    order.point = place;
    return true;
}

static bool MustKeepOut(const Unit& unit) {
    if (!IsFlyingClass(unit.Type->UnitClass) || unit.Type->CanCrossBorderDuringPeaceTime) return false;
    const bool headsHome = unit.Host && !unit.CurrentOrder.empty() && unit.CurrentOrder.front().target == unit.Host;
    return !headsHome && IsMoveBlocked(unit, unit.Position, unit.Position);
}

bool StepMove(Unit& unit, UnitOrder& order, float dt) {
    const bool decides = InHeadWorld();
    Route& route = UseRoute(unit);
    auto stop = [&] {
        StopWhereItIs(unit);
        return true;
    };
    if (!MovesByItself(*unit.Type)) return stop() && !RequestMoveStateSwitch(unit);
    if (decides && MustKeepOut(unit)) return stop() && GiveUp(order, NoWayThere);

    const bool wasUnderway = IsUnderway(unit), targetMoved = FollowTarget(unit, order);
    if (targetMoved)
        route.ResetToPoint(unit.Position);
    else if (decides && !LeadsTo(route, order.point))
        stop();
    if (decides && !order.opt.beyondReturnRange && !order.target && CanGoNoFurther(unit, order)) return stop();
    if (targetMoved || (decides && !IsUnderway(unit))) {
        const bool isThere = ArePointsNearlyEqual(unit.Position, order.point);
        if (!FindWay(unit, order.point, MayCrossEnemyLand(unit, order.point)) && !isThere) order.end = NoWayThere;
        // Elsewhere the target goes aboard a moment later.
        if (!wasUnderway || (targetMoved && !order.target->OnMap)) AnnounceRoute(unit);
    }
    StepAlongRoute(unit, dt, false);
    if (IsUnderway(unit)) return false;
    const bool exactly = order.opt.exactly || order.opt.keepsStriking;  // the carrier of a launch comes here too
    return !exactly || ArePointsNearlyEqual(unit.Position, order.point);
}

// ---- Going aboard ----

// The guest enters once it has stood beside its host for long enough.
static bool StepBoarding(UnitOrder& order, Unit& host, Unit& guest, float dt, int reason) {
    order.compl_ += dt;
    if (order.compl_ < host.Type->TimeToBoard) return false;
    if (InHeadWorld()) {
        HandOverGroupBoarding(guest, host);
        EnterHost(host, guest, true, reason);
    }
    return true;
}

bool StepBoard(Unit& unit, UnitOrder& order, float dt, HeldBackOrders& heldBack) {
    Unit* other = order.target;
    if (!other || !IsOperational(unit)) return true;
    if (!IsOperational(*other)) return &GetTopCarrier(*other) == &unit || GiveUp(order, PartnerMissing);
    // Who was to come may have been sent elsewhere. A helicopter fetches those who know nothing of it.
    const bool comes = HasOrderOfKind(*other, otBoard, &unit);
    const bool isAwaited = order.opt.otherTravels || (order.opt.unitTravels && !order.opt.meeting);
    if (DistanceKmToUnit(unit, other) <= GetBoardTolerance(unit, *other)) {
        heldBack[otGoto] = heldBack[otFollow] = true;  // it would be too far away before anybody is aboard
        constexpr int enters = 1, takesIn = -1;
        bool finished = true;
        if (CanHostUnit(*other, unit))
            finished = StepBoarding(order, *other, unit, dt, enters);
        else if (isAwaited && !comes)
            order.end = PartnerMissing;
        else if (CanHostUnit(unit, *other))
            finished = StepBoarding(order, unit, *other, dt, takesIn);
        else
            order.end = NoRoomAboard;
        if (finished) StopWhereItIs(unit);
        return finished;
    }

    if (!order.opt.unitTravels && !order.opt.otherTravels) return GiveUp(order, PartnerMissing);
    const bool goesAnyway = order.opt.meeting && order.opt.unitTravels;
    if (!goesAnyway && !comes) return GiveUp(order, PartnerMissing);
    if (heldBack[otGoto]) return false;

    bool noWay = false;
    if (InHeadWorld() && !LeadsTo(UseRoute(unit), order.point)) {
        int landlord = GetTerritoryOwner(unit);
        noWay = !FindWay(unit, order.point, IsPlayer(landlord) && IsAtWarWith(unit.Owner, landlord));
        AnnounceRoute(unit);
    }
    StepAlongRoute(unit, dt, false);
    bool underway = IsUnderway(unit);
    heldBack[otGoto] = heldBack[otFollow] = true;  // also while it waits there
    heldBack[otAttack] = heldBack[otPatrolPoint] = underway;
    heldBack[otBoard] = IsMobile(*unit.Type);
    if (underway) RequestMoveStateSwitch(unit);
    return !underway && noWay && GiveUp(order, NoWayThere);
}

// ---- Following ----

static bool MustFlyHome(const Unit& unit) {
    if (unit.Type->UnitClass != AirborneClass) return false;
    float extra = 0;
    float turnSpeed = GetTurnSpeedForUnit(*unit.Type, unit);
    if (unit.Host && turnSpeed > 0 && IsInTurnCircle(unit, unit.Host->Position.vector, 0))
        extra = 2 * GetSpeedForUnit(*unit.Type, unit) * Pi / turnSpeed;
    return !CanReachAndReturnWithExtra(unit, extra);
}

// A search that found no way leaves a route without steps, or one that has ended far from the place.
static bool IsWayBlocked(const Unit& unit, const GlobePoint& place) {
    constexpr float farKm = 100;
    return !ArePointsNearlyEqual(unit.Position, unit.Route->end) || DistanceKmToLocation(unit, place) > farKm;
}

static void PlanFollowRoute(Unit& unit, UnitOrder& order) {
    order.TimeToRecalc = GetCurrentWorld()->tick;
    Route& route = *unit.Route;
    if (!InHeadWorld()) return route.SetStraight(unit.Position, order.point);
    FindWay(unit, order.point, true);
    // The reference world tries the straight way by itself.
    if (route.steps.size() != 1) unit.NotifyFlags |= NotifyRoute;
}

// Its place lies beyond the ring of the group. A launcher that has fired near by stays ready.
static bool IsLeftBehind(const Unit& unit, const GlobePoint& place) {
    return AngleToLocation(unit, place) > 2 * unit.Group->formationRadius;
}

bool StepFollow(Unit& unit, UnitOrder& order, float dt) {
    Unit* leader = unit.Group ? unit.Group->leader : nullptr;
    if (leader && leader != &unit) order.target = leader;
    Unit* followed = order.target;
    if (!followed) return true;
    if (!IsOperational(*followed)) {
        AnnounceRoute(unit);  // where its leader lives until the end of the tick it has gone on
        return IsAlive(*followed) || !followed->Group;  // else a new leader comes
    }
    if (unit.Owner >= 0 && !followed->Visibility[unit.Owner].ghost) {
        AddFollower(followed->Visibility[unit.Owner], &unit, CurrentWorldTick() + TicksToResume);
        Unsettle(*followed);
        return true;
    }
    if (InHeadWorld()) {
        if (MustFlyHome(unit)) return true;
        // In a form that can't drive it would never get there.
        constexpr float thereKm = 1;
        if (GetStateSwitchOrderTo(*unit.Type, *followed->Type) == otStateUp &&
            (MovesByItself(*followed->Type) || DistanceKmToLocation(unit, order.point) < thereKm))
            unit.NotifyFlags |= NotifyStateUp;
    }
    UseRoute(unit);
    if (!MovesByItself(*unit.Type) && (IsUnderway(*followed) || IsLeftBehind(unit, order.point)))
        RequestMoveStateSwitch(unit);
    if (ArePointsNearlyEqual(order.point, unit.Position)) return false;

    constexpr int64_t planningPeriod = 360, retryPeriod = 14;
    bool retries = GetCurrentWorld()->tick - order.TimeToRecalc >= retryPeriod;
    if ((!IsUnderway(unit) && (retries || !IsWayBlocked(unit, order.point))) || IsWorldTick(planningPeriod, 1))
        PlanFollowRoute(unit, order);
    constexpr float nearlyThere = 0.0075f;  // game time
    float speed = GetSpeedForUnit(*unit.Type, unit);
    bool hold = speed > 0 && DistanceKmToLocation(unit, order.point) / speed < nearlyThere;
    StepAlongRoute(unit, dt, hold);
    return false;
}
