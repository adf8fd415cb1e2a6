/*
 * Turns a command at the cursor into orders for one unit, with a route for it, or into a reason
 * why there are none. BuildOrderAtCursor sets up a Command, whose methods check the rules and fill
 * the route; an empty list means no order, and the first reason noted is kept. Moving onto another
 * unit first tries BuildRendezvousOrder, which decides who travels to whom. GiveOrderToUnitOrHost
 * later issues the list and gives the partner in a boarding its mirrored half. The rest works out
 * landings, redeployments and patrol loops.
 */
#include "units/orders/cursor.h"

#include "nav/path_search.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/route.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/unit_group.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "world/access.h"
#include "world/landing.h"

namespace {

// EstimateLandingTime counts steps tagged 0 as sea and those with another tag as land.
constexpr int LandingStepTag = 1;

bool Flies(const Unit& unit) { return IsFlyingClass(unit.Type->UnitClass); }
bool MustKeepFlying(const Unit& unit) { return Flies(unit) && !unit.Type->CanHangInTheAir; }
bool IsPlane(const Unit& unit) { return unit.Type->UnitClass == AirborneClass && !unit.Type->CanHangInTheAir; }
bool IsOnLand(const Unit& unit) { return unit.Type->UnitClass == GroundClass; }
// Something that must keep flying can't stop and wait at a meeting.
bool CanGoAndMeet(const Unit& unit) { return IsMobile(*unit.Type) && !MustKeepFlying(unit); }
// Home it flies as far as it gets.
bool HasFuelToMeet(const Unit& unit, const Unit& host) {
    return GetOperationalHost(unit) == &host || CanFlyTo(unit, host);
}

bool IsFriendOfLocalPlayer(const Unit& unit) {
    // Measured by the local player, not by the owner of the unit that gets the order.
    return LocalPlayer >= 0 && unit.Owner >= 0 && IsPermanentAllyOf(LocalPlayer, unit.Owner);
}

bool PlanRoute(Route& route, const Unit& unit, const GlobePoint& from, const GlobePoint& to) {
    // Flyers always have a way, straight to the point; for the others the path search may fail.
    if (!Flies(unit)) return FindPathForUnit(route, *CurrentMap, from, to, &unit, true, true);
    route.SetStraight(from, to);
    return true;
}

// The first reason stays: a unit that finds no room aboard another one has no way over the water either.
OrderList Refuse(OrderRefusal& why, OrderRefusal reason) {
    if (why == OrderRefusal::None) why = reason;
    return {};
}

// One command at the cursor for one unit.
struct Command {
    Unit& unit;
    GlobePoint cursor;
    Unit* other;  // under the cursor
    Route& route;
    CursorManner manner;
    OrderRefusal& why;

    OrderList Refuse(OrderRefusal reason) const { return ::Refuse(why, reason); }

    OrderList Move() {
        // The leader's order covers this unit, so the list is empty and no reason is noted.
        if (GoesWithChosenLeader(unit, other)) return {};
        // With a combat radius of 250 and a flight range of 500, a point 300 away is too far for a
        // unit with a home, but not if it can land there.
        if (manner.rangeLimited && GetReach() < DistanceKmToLocation(unit, cursor)) return Refuse(OrderRefusal::TooFar);
        // A click on the unit itself means the ground below it, unless it can't move and has no
        // move to change.
        if (other == &unit && !IsMobile(*unit.Type) && !HasPendingMove(unit)) return Refuse(OrderRefusal::StandsThere);
        if (other == &unit) other = nullptr;
        OrderList meeting = other ? BuildRendezvousOrder(unit, *other, route, &why) : OrderList();
        // Too little fuel ends it here. Lack of room or of a way doesn't: a plain move is still
        // tried, and if that fails too, the earlier reason is the one reported.
        if (!meeting.empty() || why == OrderRefusal::TooFar) return meeting;

        GlobePoint destination = GetDestination();
        // What can't move by itself is taken down and set up again at the destination.
        if (!IsMobile(*unit.Type)) return Redeploy(destination);
        if (!PlanRoute(route, unit, GetStart(), destination)) return Refuse(FindLackOfWay());
        if (Flies(unit) && unit.Type->CanPatrolPoint) return {MakePatrolOrder(destination)};

        UnitOrder order = InitMoveOrder(destination);
        // Reached when no meeting came about. The other unit is still kept as the target if one of
        // the two can take the other aboard.
        if (other && !IsPlane(unit) && !IsPlane(*other)) {
            order.opt.toBase = CanHostUnit(*other, unit);
            if (order.opt.toBase || CanHostUnit(unit, *other)) order.target = other;
        }
        order.opt.wayBlocked = IsFirstStepBlocked(destination);
        return {order};
    }

    OrderList AttackAtCursor() {
        // Without a target the shot goes to the cursor, so a submarine that can't be aimed at
        // doesn't make the range check fail.
        if (other && NeedsBlindAttack(*other)) other = nullptr;
        if (EvaluateWeaponRange(unit, other, {.withHosted = true}) <= 0) return Refuse(OrderRefusal::CantStrike);
        // Dropped only after the range check: the attack then goes to the place and not to the
        // friend.
        if (other && IsFriendOfLocalPlayer(*other)) other = nullptr;
        return Attack(other ? GetSeenPosition(*other, unit.Owner) : cursor, other);
    }

    OrderList AttackUnit() {
        // These cases give no order and no reason; the ones below tell the player why.
        if (!other || other == &unit || other->Owner < 0 || other->Owner >= PlayerCount) return {};
        if (!IsNotAlliedWith(unit.Owner, other->Owner)) return {};
        if (other->City && other->City->IsInUnownedRegion()) return Refuse(OrderRefusal::Nobodys);
        if (IsCeaseFireActive(unit.Owner, other->Owner)) return Refuse(OrderRefusal::Peace);
        // A blind attack goes to the place where the owner sees the target and carries no target
        // itself.
        const bool blind = NeedsBlindAttack(*other);
        if (!blind && !CanAttackUnit(unit, *other, false)) return Refuse(OrderRefusal::CantStrike);

        const GlobePoint& place = GetSeenPosition(*other, unit.Owner);
        OrderList orders = Attack(place, blind ? nullptr : other);
        // Concerns only units that return by themselves and have a range. It is set if they can't
        // get there and back, but also whenever HasUsableWeapon holds for them.
        if (!orders.empty() && unit.Type->AutoReturn && GetFullRange(unit) > 0 &&
            (!CanReachAndReturnToHost(unit, place.vector) || HasUsableWeapon(unit, false)))
            orders.front().opt.beyondReturnRange = true;
        return orders;
    }

    OrderList Follow() const {
        if (!other || other == &unit || other->Owner != LocalPlayer) return Refuse(OrderRefusal::NobodyToFollow);
        if (other == unit.Host || !CanFollowType(*unit.Type, *other->Type)) return Refuse(OrderRefusal::CantFollow);
        // The point is just the unit's own position; the target tells whom to follow.
        return {InitUnitOrder(otFollow, unit.Position, other)};
    }

    OrderList SwitchState(OrderKind kind) const {
        // Counts from the form that pending changes lead to, so a second command asks for the step
        // after the first.
        const UnitType& type = *GetTypeAfterStateOrders(unit);
        if (!(kind == otStateUp ? type.HighState : type.LowState)) return Refuse(OrderRefusal::NoOtherForm);
        UnitOrder order = InitUnitOrder(kind, unit.Position);
        order.compl_ = GetStateSwitchTime(type, kind);
        return {order};
    }

    OrderList Launch(size_t slot) {
        // The slot is an index into this list, which must be built the same way as for
        // FindLackOfGuests, or the reason would concern another type.
        const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(unit);
        Unit* subject = slot < types.size() ? FindHostedUnitOfType(unit, *types[slot].type, true) : nullptr;
        if (!subject) return Refuse(FindLackOfGuests(unit, slot));
        // Troops may land when the peace is over; aircraft would turn back at once.
        if (other && IsFlyingClass(subject->Type->UnitClass) && IsCeaseFireActive(unit.Owner, other->Owner) &&
            CanAttackUnit(*subject, *other, false))
            return Refuse(OrderRefusal::Peace);
        UnitOrder order = InitTargetOrder(cursor, subject, other);
        // Appending to a launch of something that can itself carry units marks the order as
        // nested.
        order.opt.nested = manner.append && subject->Type->HostingSlotCount > 0;
        // Troops from a ship need a shore; everything else is launched straight to the cursor.
        if (IsShip(unit) && IsOnLand(*subject)) return Land(order);
        route.SetStraight(unit.Position, cursor);
        order.opt.keepsStriking = manner.exact && other && !IsFriendOfLocalPlayer(*other);
        return {order};
    }

  private:
    // Who lands there needs no fuel for a way back, nor does an aircraft that has lost its home.
    float GetReach() const {
        const Unit* home = GetOperationalHost(unit);
        // A plane lands only at its own home, other units also wherever they can be taken in.
        const bool lands = other && (other == home || (!IsPlane(unit) && CanHostUnit(*other, unit)));
        return home && !lands ? GetCombatRadius(unit) : GetUsableFlightRange(unit);
    }

    // A click near an earlier waypoint means that waypoint.
    GlobePoint GetDestination() const {
        // Only while a way is being continued; otherwise a click close to an old waypoint is taken
        // as it is.
        const UnitOrder* waypoint = ContinuesWay() && HasPendingMove(unit) ? FindNearbyWaypoint(unit, cursor) : nullptr;
        GlobePoint destination = waypoint ? waypoint->point : cursor;
        destination.height = GetElevation(*unit.Type, unit.Owner);
        return destination;
    }

    bool ContinuesWay() const { return manner.append && !manner.rangeLimited; }

    bool IsWaypoint(const UnitOrder& order) const {
        // For a unit that can't move, redeployments are the waypoints. For the others moves count,
        // and launches only if they lead a ship to a landing; moves to a base and automatic orders
        // don't.
        if (!IsMobile(*unit.Type)) return order.kind == otDisassemble && !order.automatic;
        if (order.kind == otLaunchAircraft) return order.opt.leadsLanding;
        return order.kind == otGoto && !order.opt.toBase && !order.automatic;
    }

    GlobePoint GetStart() const {
        GlobePoint start = unit.Position;
        for (const UnitOrder& order : GetLatestOrders(unit))
            if (ContinuesWay() && IsWaypoint(order)) start = order.point;
        return start;
    }

    OrderRefusal FindLackOfWay() const {
        // If the terrain at the cursor suits the unit, the way there is what is lacking; otherwise
        // the kind of terrain is named.
        if (SuitsTerrainAt(cursor.mapX, cursor.mapY, *unit.Type)) return OrderRefusal::NoWay;
        return IsOnLand(unit) ? OrderRefusal::NeedsLand : OrderRefusal::NeedsWater;
    }

    OrderList Redeploy(const GlobePoint& destination) {
        if (GetDisassembleTime(*unit.Type, unit.Owner) <= 0) return Refuse(OrderRefusal::CantMove);
        if (!CanPlaceUnitAt(unit, cursor.mapX, cursor.mapY, unit.Owner, &unit))
            return Refuse(OrderRefusal::CantStandThere);
        // Sets the start that the next line reads for the travel time.
        route.SetStraight(GetStart(), destination);
        return {MakeRedeployOrder(unit, route.start, {destination})};
    }

    // What has been switched just now counts before the order does.
    bool WillTravelWithHost() const {
        return (unit.RequestedAutoFlags & PatrolFollowsCarrier) && unit.Host && MovesByItself(*unit.Host->Type);
    }

    // A patrol that follows its carrier keeps the way from there.
    UnitOrder MakePatrolOrder(const GlobePoint& destination) const {
        UnitOrder order = InitUnitOrder(otPatrolPoint, destination);
        // The point becomes an offset from the carrier. With the carrier at (1,0,0) and the
        // destination (0,1,0) it is (-1,1,0), and adding the carrier's position gives the
        // destination again. Such a vector isn't a point on the globe by itself.
        if (WillTravelWithHost()) order.point.vector = destination.vector - unit.Host->Position.vector;
        return order;
    }

    bool IsFirstStepBlocked(const GlobePoint& destination) const {
        if (!MayBeStopped(unit)) return false;
        // Looks one tick ahead on the straight line, not on the planned route.
        Route straight;
        straight.SetStraight(unit.Position, destination);
        Vec3 reached;
        straight.PointAtLength(GetDistancePerTime(unit, TickTime), reached);
        return IsMoveBlocked(unit, unit.Position, GlobePoint(reached));
    }

    // A submarine that can't be aimed at is attacked by shooting at its place.
    bool NeedsBlindAttack(const Unit& target) const {
        return target.Type->UnitClass == SubwaterClass && !CanAttackUnit(unit, target, false) &&
               HasRangedWeapon(unit) && HasUsableWeapon(unit, true);
    }

    OrderList Attack(const GlobePoint& place, Unit* target) const {
        const UnitOrder order = InitUnitOrder(otAttack, place, target);
        // The treaty comes first, so peace is the reason given even if the unit couldn't strike
        // anyway. For an attack without a target the owner of the territory counts.
        if (IsForbiddenByTreaty(unit, order)) return Refuse(OrderRefusal::Peace);
        if (!FindStrikeCapableTypeWithApproach(unit, target, place)) return Refuse(OrderRefusal::CantStrike);
        return {order};
    }

    // Over the water to the shore, onto the land, and on to the point.
    OrderList Land(const UnitOrder& order) {
        // Close enough to the shore for the troops to go straight there, so the whole route is
        // tagged as land and one order will do.
        if (DistanceKmToLocation(unit, cursor) <= CurrentMap->BOARD_TOLERANCE) {
            route.SetStraight(unit.Position, cursor);
            route.SetStepTags(LandingStepTag);
            return {order};
        }
        const LandingPair* landing = LandingChoice(unit, cursor, *order.subject, route);
        if (!landing)
            return Refuse(IsWaterAt(cursor.mapX, cursor.mapY) ? OrderRefusal::NeedsLand : OrderRefusal::NoLanding);
        auto via = [&](const LandingStructWater& place) {
            return InitTargetOrder(GlobePoint(place.x, place.y), order.subject, order.target);
        };
        // All three orders carry the same subject and target. The first takes the ship to the
        // water side, and its mark spares it the check whether the troops may enter there; the
        // other two take the troops to the beach and on to the goal.
        UnitOrder water = via(landing->water), beach = via(landing->land), goal = order;
        water.opt.leadsLanding = beach.opt.landingPoint = goal.opt.landingPoint = true;
        return {water, beach, goal};
    }
};

// Expects one ship and one land unit, in either order. The route is the ship's, and the ship is
// the one that travels. The order holds the land point for now; MirrorMeeting finds the water
// point from it, so it must be the landing's exact point.
OrderList MeetAtShore(Unit& unit, Unit& other, Route& route, OrderRefusal& why) {
    const Unit &ship = IsShip(unit) ? unit : other, &troops = IsShip(unit) ? other : unit;
    const LandingPair* landing =
        FindRouteViaLandingNearTarget(route, *CurrentMap, ship.Position, troops.Position, ship);
    if (!landing) return Refuse(why, OrderRefusal::NoWay);
    UnitOrder board = InitUnitOrder(otBoard, GlobePoint(landing->land.x, landing->land.y), &other);
    board.opt.unitTravels = IsShip(unit);
    board.opt.otherTravels = !IsShip(unit);
    return {board};
}

// Adds the time at sea at the ship's speed and the time ashore at the troops' speed. These are
// angles divided by speeds, good for comparing routes: 0.2 at speed 2 and 0.1 at speed 0.5 give
// 0.1 + 0.2 = 0.3.
float EstimateLandingTime(const Unit& host, const Unit& subject, const Route& route) {
    float atSea = 0, ashore = 0;
    for (const RouteStep& step : route.steps) (step.tag == 0 ? atSea : ashore) += step.arc.angle;
    return atSea / GetMovementSpeed(*host.Type, host.Owner) + ashore / GetMovementSpeed(*subject.Type, subject.Owner);
}

// The partner's half of an order to board. At a shore the ship's half leads to the water there.
std::optional<UnitOrder> MirrorMeeting(Unit& unit, UnitOrder& order) {
    const bool travels = order.opt.unitTravels;
    // If nobody has to travel, the two are already together and the partner needs no order.
    if (!travels && !order.opt.otherTravels) return std::nullopt;
    UnitOrder mirror = InitUnitOrder(otBoard, order.point, &unit);
    // Who travels is told from each side, so the two flags change places.
    mirror.opt = {.meeting = order.opt.meeting, .unitTravels = !travels, .otherTravels = travels};
    if (order.opt.meeting) return mirror;
    // Both halves hold the land point here. The one who travels gets the water point, which may
    // change the given order itself, so this must run before that order is issued.
    const LandingPair* landing = FindLandingPairByLandPoint(*CurrentMap, order.point);
    if (!landing) return std::nullopt;
    (travels ? order : mirror).point.SetFromMapCoords(landing->water.x, landing->water.y);
    return mirror;
}

}  // namespace

std::vector<HostedTypeCount> ListCommandedHostedTypes(const Unit& unit) {
    // The limit is the number of launch commands: codes from 10 up to a CommandStateUp of 18 would
    // leave 8 slots.
    return ListHostedUnitTypes(unit, CommandStateUp - CommandLaunchFirst, true, false);
}

OrderRefusal FindLackOfGuests(const Unit& host, size_t slot) {
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(host);
    if (slot >= types.size()) return OrderRefusal::NobodyAboard;
    // A type may be listed with a count of 0. If units of it are still aboard, they all have
    // orders already; otherwise nobody of that type is there.
    if (types[slot].count > 0) return OrderRefusal::None;
    const bool anyLeaves = std::ranges::any_of(
        host.Hosted, [&](const HostedEntry& guest) { return guest.unit->Type == types[slot].type; });
    return anyLeaves ? OrderRefusal::AllAreOrdered : OrderRefusal::NobodyAboard;
}

static OrderList BuildCommand(Command& given, int command) {
    switch (command) {
        case CommandAttackUnit:
            return given.AttackUnit();
        case CommandMove:
            return given.Move();
        case CommandAttack:
            return given.AttackAtCursor();
        case CommandFollow:
            return given.Follow();
        case CommandStateUp:
            return given.SwitchState(otStateUp);
        case CommandStateDown:
            return given.SwitchState(otStateDown);
    }
    // Launch commands are a range of codes, with the slot as the distance from the first. An
    // unknown command gives an empty list.
    return command >= CommandLaunchFirst && command < CommandStateUp ? given.Launch(command - CommandLaunchFirst)
                                                                     : OrderList();
}

OrderList BuildOrderAtCursor(Unit& unit, const GlobePoint& cursor, int command, Unit* unitUnderCursor, Route& route,
                             const CursorManner& manner, OrderRefusal* why) {
    route.Clear();
    OrderRefusal reason = OrderRefusal::None;
    Command given{unit, cursor, unitUnderCursor, route, manner, reason};
    const bool takesOrders = !unit.MissileType && !unit.City;
    // Missiles and cities take no orders. They get a reason only for commands from CommandMove on;
    // for lower ones the list is empty without one.
    OrderList orders = takesOrders              ? BuildCommand(given, command)
                       : command >= CommandMove ? given.Refuse(OrderRefusal::CantMove)
                                                : OrderList();
    // A reason left by a failed first try, such as no room aboard, must not be shown when an order
    // came out after all.
    if (why) *why = orders.empty() ? reason : OrderRefusal::None;
    return orders;
}

// True if the unit gets no order of its own because its selected leader's order covers it. If only
// a part of the group is selected and points at another unit, those who fit aboard are ordered
// singly.
bool GoesWithChosenLeader(const Unit& unit, const Unit* other) {
    Unit* leader = GetLeaderToFollow(unit);
    if (!leader || !leader->Selected) return false;
    if (!other || !unit.Group || AllSelected(*unit.Group)) return true;
    // Counts the leader and the selected members before this one as aboard. With room for two, the
    // first member finds a place and gets its own order; the second doesn't and stays with the
    // leader.
    PlannedBoarders before{{leader, 1}};
    for (const UnitGroupMember& member : unit.Group->members) {
        if (member.unit == &unit) break;
        if (member.unit->Selected) before.emplace_back(member.unit, 1);
    }
    return !CanHostUnit(*other, unit, false, &before);
}

OrderList BuildRendezvousOrder(Unit& unit, Unit& other, Route& route, OrderRefusal* why) {
    OrderRefusal unread = OrderRefusal::None, &reason = why ? *why : unread;
    if (&unit == &other || IsPlane(unit) || IsPlane(other)) return {};
    // If each could take the other, the commanded unit is the host.
    const bool isHost = CanHostUnit(unit, other);
    if (!isHost && !CanHostUnit(other, unit))
        return CouldHost(unit, other) || CouldHost(other, unit) ? Refuse(reason, OrderRefusal::NoRoom) : OrderList();
    Unit &host = isHost ? unit : other, &guest = isHost ? other : unit;

    const float distance = DistanceKmToUnit(unit, &other);
    const bool overLand = IsOnLand(unit) && IsOnLand(other);
    // Near enough to board at once: no route and no travelling.
    if (distance <= (overLand ? CurrentMap->GROUND_BOARD_TOLERANCE : CurrentMap->BOARD_TOLERANCE))
        return {InitUnitOrder(otBoard, other.Position, &other)};

    // A carried unit of the host may fetch the guest, if the guest is within its combat radius.
    // The order is a launch with the guest as target, which GiveOrderToUnitOrHost passes to the
    // host when the guest was the one commanded.
    Unit* ferry = FindHostFor(host, guest, nullptr);
    if (ferry && !IsPlane(*ferry) && distance < GetCombatRadius(*ferry)) {
        route.SetStraight(host.Position, guest.Position);
        UnitOrder fetch = InitTargetOrder(guest.Position, ferry, &guest);
        fetch.opt.meeting = true;
        return {fetch};
    }
    if ((IsShip(unit) && IsOnLand(other)) || (IsOnLand(unit) && IsShip(other)))
        return MeetAtShore(unit, other, route, reason);
    auto meet = [&](const GlobePoint& place, OrderOptions options) {
        UnitOrder board = InitUnitOrder(otBoard, place, &other);
        board.opt = options;
        return board;
    };
    // The faster one travels, if it can stop and wait. At 40 against 30 this unit goes; at equal
    // speeds the other one comes.
    if (CanGoAndMeet(unit) && (!CanGoAndMeet(other) || GetSpeed(other) < GetSpeed(unit))) {
        if (!HasFuelToMeet(unit, other)) return Refuse(reason, OrderRefusal::TooFar);
        if (!PlanRoute(route, unit, unit.Position, other.Position)) return Refuse(reason, OrderRefusal::NoWay);
        return {meet(other.Position, {.meeting = true, .unitTravels = true})};
    }
    if (!CanGoAndMeet(other)) return {};
    // The same checks from the other side: the route is now the partner's, though the order is
    // still this unit's.
    if (!HasFuelToMeet(other, unit)) return Refuse(reason, OrderRefusal::TooFar);
    if (!PlanRoute(route, other, other.Position, unit.Position)) return Refuse(reason, OrderRefusal::NoWay);
    return {meet(unit.Position, {.meeting = true, .otherTravels = true})};
}

UnitOrder MakeRedeployOrder(const Unit& unit, const GlobePoint& start, const PatrolPoint& destination) {
    UnitOrder order = InitUnitOrder(otDisassemble, destination.point);
    order.compl_ = GetDisassembleTime(*unit.Type, unit.Owner);
    // The time to take down and set up plus the way: 4 and a distance of 100 at speed 50 make 6.
    // Without a speed only the first part counts.
    if (float speed = GetVirtualSpeedForUnit(*unit.Type, unit); speed > 0)
        order.compl_ += GetGlobeDistanceInRangeUnits(start, destination.point) / speed;
    return order;
}

// Compares two landings by time and leaves the route of the chosen one. Without a second or
// different landing the first is returned, which is null if there is none.
const LandingPair* LandingChoice(const Unit& host, const GlobePoint& destination, const Unit& subject, Route& route) {
    Route nearHost;
    const LandingPair* first = FindRouteViaLanding(route, *CurrentMap, host.Position, destination, host, false);
    const LandingPair* second = FindRouteViaLanding(nearHost, *CurrentMap, host.Position, destination, host, true);
    if (!second || second == first) return first;
    // On a tie the first stays. With a first landing lacking, the second is taken without
    // comparing.
    if (first && EstimateLandingTime(host, subject, route) <= EstimateLandingTime(host, subject, nearHost))
        return first;
    route.TakeOver(&nearHost);
    return second;
}

// Starts where the list ends, so calls for successive orders join into one way.
void ExpandOrderToPatrolPoints(const UnitOrder& order, const Unit& unit, PatrolPointList& points) {
    const GlobePoint from = points.empty() ? unit.Position : points.back().point;
    Route leg;
    if (order.kind == otDisassemble)
        leg.SetStraight(from, order.point);
    else
        PlanRoute(leg, unit, from, order.point);
    for (const RouteStep& step : leg.steps)
        if (step.arc.angle > 0) points.push_back({GlobePoint(step.arc.end)});
    // Without a route the order's own point keeps the loop connected.
    if (leg.steps.empty()) points.push_back({order.point});
}

// Makes a loop from the waypoint near the start. With waypoints A, B and C and a start at B it
// runs B, C, B: A, which lies before the start, is left out. With no waypoint near, the list stays
// empty.
void SetPatrolPointsFromOrders(Unit& unit, const Vec3& start) {
    unit.PatrolPoints.clear();
    const UnitOrder* first = FindNearbyWaypoint(unit, GlobePoint(start));
    if (!first) return;
    unit.PatrolPoints.push_back({GlobePoint(start)});
    bool inLoop = false;
    for (const UnitOrder& order : GetLatestOrders(unit)) {
        if (inLoop) ExpandOrderToPatrolPoints(order, unit, unit.PatrolPoints);
        // Set after the check, so the first waypoint isn't expanded here but closes the loop
        // below. Its address is compared, so it must come from this same list.
        inLoop |= &order == first;
    }
    ExpandOrderToPatrolPoints(*first, unit, unit.PatrolPoints);
}

void GiveOrderToUnitOrHost(Unit& unit, OrderList orders, bool request) {
    if (orders.empty()) return;
    UnitOrder& order = orders.front();
    if (order.kind == otBoard && order.target)
        if (std::optional<UnitOrder> mirror = MirrorMeeting(unit, order)) GiveOrder(*order.target, *mirror, request);
    // A launch aimed at the unit itself means that it is to be fetched, so the order belongs to
    // the host of the one who fetches. If that one isn't aboard anything, no order is given.
    if (order.kind != otLaunchAircraft || order.target != &unit)
        GiveOrder(unit, orders, request);
    else if (order.subject && order.subject->Host)
        GiveOrder(*order.subject->Host, orders, request);
}
