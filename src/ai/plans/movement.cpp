/*
 * Turns what a plan wants into orders, mostly for its leader: going to a point by its own route or
 * by transport, following the mission's destination, patrolling, bringing a loaded ship to a
 * shore, evading dangerous units and changing form. The functions are made to be called again and
 * again, so many of them first look at the orders in progress and leave a fitting one alone. Apart
 * from HasLandPathTo and UpdateMemberModes, the public ones dereference plan.Leader, so a leader
 * must have been chosen beforehand.
 */
#include "ai/plans/movement.h"

#include <optional>

#include "ai/groups/composition.h"
#include "ai/map/points.h"
#include "ai/plans/closest_approach.h"
#include "ai/plans/relocation.h"
#include "ai/plans/tools.h"
#include "ai/transport/order.h"
#include "core/geometry/near_places.h"
#include "core/random.h"
#include "core/threads/world_slot.h"
#include "nav/path_search.h"
#include "rules/units/ground.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/combat/weapon_ranges.h"
#include "units/placement.h"
#include "units/unit_queries.h"
#include "world/access.h"
#include "world/landing.h"

namespace {

// ---- To a point ----

bool IsBusy(const AIPlan& plan, const Unit& leader) {
    if (!plan.TransportOrders.empty() || leader.AISuspended) return true;
    // An attack holds the leader back only while the plan is not retreating, so a retreat can
    // break off a fight.
    if (plan.RetreatingToRegion == -1 && HasOrderOfKind(leader, otAttack)) return true;
    const UnitOrder* move = FindOrderOfKind(leader, otGoto);
    // AvoidContacts gives its moves with this flag set. Without the test, a group that shuns
    // contact would be called back to its old course in the middle of an escape.
    return plan.Composition->AvoidContact && move && move->opt.exactly;
}

// Judges by where the unit is bound, not by where it stands. A destination close to the point but
// across a region's border does not count, unless the two nearly coincide.
bool IsHeadingFor(const Unit& unit, const GlobePoint& point) {
    const GlobePoint destination = DestinationOf(unit);
    return GetGlobeDistanceInRangeUnits(destination, point) < CurrentMap->HOST_TOLERANCE &&
           (ArePointsNearlyEqual(destination, point) || RegionIndexAt(destination) == RegionIndexAt(point));
}

// A lift must save a fifth of the time, and a short way is never worth one.
void SetTransportCutOff(AIPlan& plan, const GlobePoint& point) {
    constexpr float ShortWayKm = 200;
    const float speed = GetMovementSpeed(*plan.Leader->Type, plan.Player);
    const float km = DistanceKmToLocation(*plan.Leader, point);
    // For 500 km at a speed of 50 the own way takes 10, so the cut-off is 500 * 0.8 / 50 = 8. At
    // speed 0 the old value stays, which also avoids a division by zero.
    if (speed > 0) plan.TransportCutOffTime = km >= ShortWayKm ? km * 0.8f / speed : 0;
}

// ---- What the force allocation wants ----

void GoToCity(AIPlan& plan, Unit& leader, const City& city) {
    // A reference into the plan: assigning to it below changes the mission's destination itself.
    GlobePoint& point = plan.MissionDestination.Point;
    auto placeAtCity = [&] { return PlaceInOccupationRangeOfRegion(*leader.Type, city.Position, plan.Region); };
    const GlobePoint destination = DestinationOf(leader);
    // The leader cannot get there by itself, because it is on other land or not operational. The
    // place is then recorded as a specific destination instead of being ordered as a move.
    if (!IsOperational(leader) || GetConnectionAreaId(leader) != city.LandArea) {
        const GlobePoint& goal = plan.SpecificDestination ? plan.SpecificPoint : destination;
        // Where it is bound already lies on the city's land, so the running arrangement is left as
        // it is.
        if (GetConnectionAreaAtPoint(goal, LandLayer) == city.LandArea) return;
        // The region has to be set before placeAtCity is called, since the lambda reads it from
        // the plan.
        plan.Region = city.RegionIndex;
        point = placeAtCity();
        return SetSpecificDestination(plan, point);
    }

    CancelCargoTransport(plan);
    plan.Region = city.RegionIndex;
    plan.SpecificDestination = false;
    // A destination within the occupation radius and on the city owner's ground will do, and is
    // kept without a new order. Otherwise each call could send the leader to another spot around
    // the same city.
    if (city.GetRangeDistanceTo(destination) < leader.Type->OccupationRadius &&
        GetTerritoryOwnerAt(destination.mapX, destination.mapY) == city.Owner) {
        point = destination;
    } else {
        point = placeAtCity();
        OrderMove(leader, point);
    }
    plan.SpecificPoint = point;
}

void GoForUnit(AIPlan& plan, Unit& leader, uint32_t uid) {
    CancelCargoTransport(plan);
    plan.SpecificDestination = false;
    plan.SecondaryCandidates.clear();
    plan.PrimaryCandidates.clear();
    plan.ChosenTargets.clear();
    Unit* target = plan.SpecificTarget = FindUnitByUID(uid);
    if (!target || !IsOperational(*target)) {
        // Replaces the whole destination, so that the UID of a target that is gone does not stay
        // behind; the fields not named here return to their defaults.
        plan.MissionDestination = {.Region = RegionIndexOf(leader)};
        return;
    }
    if (HasOrderOfKind(leader, otAttack, target)) return;
    plan.Region = RegionIndexOf(leader);
    // A leader that must change form to attack gets only that order now. The attack itself is
    // ordered by a later call that finds no switch left to make.
    if (const OrderKind stateSwitch = GetStateSwitchOrder(*leader.Type, AttackShift); stateSwitch != otNone)
        OrderStateSwitch(leader, stateSwitch);
    else
        GiveOrder(leader, InitUnitOrder(otAttack, target->Position, target), true);
}

void GoToPoint(AIPlan& plan, Unit& leader, const GlobePoint& point) {
    plan.Region = RegionIndexOf(leader);
    plan.SpecificDestination = false;
    plan.SpecificPoint = point;
    // A destination that is near enough already is not ordered again.
    if (GetGlobeDistanceInRangeUnits(DestinationOf(leader), point) >= CurrentMap->HOST_TOLERANCE)
        OrderMove(leader, point);
}

// ---- Idle ships ----

const LandingPair* FindHomeShore(const AIPlan& plan, const Unit& ship) {
    const PlayerSet owners = GetBaseOwners(plan.Player);
    std::vector<Unit*> cities;
    for (const auto& city : CurrentMap->Cities)
        if (owners.Has(city->Owner)) cities.push_back(GetCityUnit(*city));
    // The result is null when the base owners have no city or no landing leads to the nearest one,
    // so the caller has to check it.
    const Unit* nearest = FindLeast(cities, [&](const Unit& city) { return AngleToLocation(ship, city.Position); });
    const LandingPair* pair = nullptr;
    if (nearest) CurrentMap->FindLandingPair(ship, nearest->Position, pair, true, false);
    return pair;
}

// ---- Keeping away ----

struct Danger {
    const Unit* unit = nullptr;
    float km = 100;  // how near it may come
};

Danger FindDanger(const AIPlan& plan, const Unit& leader) {
    const bool seesAll = GetGameDifficulty() >= HardDifficulty;
    Danger danger;
    // Wider than any angle on the globe, so the first candidate is limited only by its own avoided
    // angle. After that the bound shrinks to the nearest danger so far, and the loop ends with the
    // closest one.
    float nearest = 2 * Pi;
    const Vec3& place = GetTopCarrier(leader).Position.vector;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& unit = *node.unit;
        const float avoided = plan.Composition->AvoidContactAngle(*unit.Type);
        // A rough distance test sorts out the far units before the costlier checks of sight, exact
        // angle and weapon range.
        if (avoided <= 0 || !MayBeWithinKm(place, unit.Position.vector, std::min(nearest, avoided) * KmPerRadian) ||
            IsAlliedWith(plan.Player, unit.Owner))
            continue;
        // Units of computer players count whether seen or not. Those of others must be seen,
        // except from the hard level on.
        if (!PlayerTable[unit.Owner].AI && !seesAll && !IsSeenBy(plan.Player, unit)) continue;
        const float angle = AngleToLocation(leader, unit.Position);
        if (angle >= std::min(nearest, avoided)) continue;
        // A unit that cannot hit the leader is no danger, however near it is.
        const float range = EvaluateWeaponRange(unit, &leader, {.withLaunched = true});
        if (range <= 0) continue;
        // The distance to keep is never below the weapon range. For the first danger found, a
        // detection range of 250 km and a weapon range of 40 km give 100 km, while a weapon range
        // of 150 km gives 150.
        danger = {&unit, std::max(std::min(danger.km, GetDetectionRangeAgainst(unit, leader, false)), range)};
        nearest = angle;
    }
    return danger;
}

std::optional<GlobePoint> TryEscapeRotation(const Unit& unit, const Vec3& normal, float km) {
    // For 50 km this tries 60, 30 and 15 km in turn. A unit that does not fly needs a point in the
    // area it is in now, so near a coast a shorter step may work where the long one fails.
    for (float factor : {1.2f, 0.6f, 0.3f}) {
        const GlobePoint point(RotateVec3Copy(unit.Position.vector, normal, factor * km * RadiansPerKm));
        if (IsFlyingClass(unit.Type->UnitClass) || GetAreaFor(*unit.Type, point) == GetConnectionAreaId(unit))
            return point;
    }
    return {};
}

void OrderAutomaticMove(Unit& unit, const GlobePoint& point, bool exactly) {
    UnitOrder move = InitMoveOrder(point);
    move.opt.exactly = exactly;
    move.automatic = true;
    GiveOrder(unit, move, true);
}

// ---- Forms ----

bool ExpectsFight(const Unit& unit, const RegionFlags& fronts) {
    const int region = RegionIndexOf(unit), ground = GetTerritoryOwner(unit);
    // A region of -1 means none and must not be used as an index.
    if ((region != -1 && fronts[region]) || !unit.LastAttacked.empty() || HasOrderOfKind(unit, otAttack)) return true;
    const UnitOrder* first = unit.CurrentOrder.empty() ? nullptr : &unit.CurrentOrder.front();
    if (first && first->kind == otGoto && first->opt.wayBlocked) return true;
    // Ground whose owner is not below PlayerCount belongs to no player and does not count as
    // hostile here.
    if (ground < PlayerCount && !IsAlliedWith(unit.Owner, ground)) return true;
    return CurrentMap->IsNonAlliedRegionAt(unit.Position.mapX, unit.Position.mapY, unit.Owner);
}

// What counts is the rest of the route, not its full length: a unit close to its goal no longer
// travels. Route lengths are angles, hence the conversion to kilometres.
bool IsTravelling(const Unit& unit) {
    constexpr float LongWayKm = 100;
    return (HasOrderOfKind(unit, otFollow) || HasOrderOfKind(unit, otGoto) || HasOrderOfKind(unit, otBoard)) &&
           unit.Route && (unit.Route->total - unit.Route->processed) * KmPerRadian > LongWayKm;
}

// Nobody carries ships. Those near a coast stand on cells that the raster of another layer takes for land.
bool HasWayTo(const Unit& unit, const GlobePoint& point) {
    const UnitType& type = *unit.Type;
    if (IsFlyingClass(type.UnitClass)) return true;
    Route way;
    if (IsShip(type)) return FindPathForUnit(way, *CurrentMap, unit.Position, point, &unit, true, true);
    // The comparison of areas is cheap and spares the path search for points on other land.
    return GetAreaFor(type, point) == GetConnectionAreaId(unit) && HasLandPathTo(unit, point);
}

}  // namespace

MoveResult MoveUnitTowards(AIPlan& plan, const GlobePoint& point) {
    Unit& leader = *plan.Leader;
    // The order of the checks matters. A busy leader is not disturbed even when the point is out
    // of bounds, and one already heading there gets no second order or transport request.
    if (IsBusy(plan, leader)) return MoveResult::UnderWay;
    if (!MaySendTo(point, plan.Player, *leader.Type)) return MoveResult::Failed;
    if (IsHeadingFor(leader, point))
        return DistanceKmToLocation(leader, point) < CurrentMap->HOST_TOLERANCE ? MoveResult::Arrived
                                                                                : MoveResult::UnderWay;

    if (!HasWayTo(leader, point))
        return RequestTransport(plan, point, true) ? MoveResult::UnderWay : MoveResult::Failed;
    // Nobody would come for an incomplete group.
    if (plan.TransportSuggestion > 0 && plan.Assembled) {
        // A refused lift clears the suggestion, so the leader goes by itself now and later calls
        // do not ask again while it stays at 0. The cut-off time is set only once a request has
        // been accepted.
        if (RequestTransport(plan, point, true)) {
            SetTransportCutOff(plan, point);
            return MoveResult::UnderWay;
        }
        plan.TransportSuggestion = 0;
    }
    // Tested after both transport requests, because a leader that cannot move may still be
    // carried.
    if (!IsMobile(*leader.Type)) return MoveResult::Failed;
    OrderMove(leader, point);
    return MoveResult::Ordered;
}

bool MoveLeaderToPoint(AIPlan& plan, const AIPoint& point) {
    return MoveUnitTowards(plan, point.Position()) == MoveResult::Arrived;
}

bool HasLandPathTo(const Unit& unit, const GlobePoint& point) {
    if (!IsGround(unit) || RegionIndexAt(point) == RegionIndexOf(unit)) return true;
    // A unit that stands outside allied ground already may cross any territory, as holding it to
    // allied land could leave it without a way out.
    const bool anyTerritory = !IsAlliedOwner(unit.Owner, GetTerritoryOwner(unit));
    Route way;
    return FindPathForUnit(way, *CurrentMap, unit.Position, point, &unit, anyTerritory, true);
}

void UpdateMissionDestination(AIPlan& plan) {
    Unit& leader = *plan.Leader;
    const PlanDestination& destination = plan.MissionDestination;
    if (!plan.SpecificDestination || !IsMobile(*leader.Type)) plan.RetreatingToRegion = -1;
    // A city goes before a target, and a target before a point. The city comes ahead of the
    // operational check because GoToCity also handles a leader that is still aboard a carrier.
    if (destination.City) return GoToCity(plan, leader, *destination.City);
    if (!IsOperational(leader)) return;  // it must be set ashore first
    if (destination.TargetUID)
        GoForUnit(plan, leader, destination.TargetUID);
    else if (destination.PointSet)
        GoToPoint(plan, leader, destination.Point);
}

void UpdatePatrolPlan(AIPlan& plan, PlayerSet enemies) {
    constexpr float FirstSearchKm = 300, WidestSearchKm = 8192;
    Unit& leader = *plan.Leader;
    const float radius = leader.Type->OccupationRadius;
    // Enemies within reach of where it is bound are reason enough to stay with that destination.
    if (!enemies || !CurrentMap->CollectUnitsNear(DestinationOf(leader), radius, enemies).empty()) return;
    // The search widens by half each time, 300, 450, 675 and so on up to about 7689 km beyond the
    // radius, and stops at the first ring with something on the leader's own connected land.
    for (float beyond = FirstSearchKm; beyond < WidestSearchKm; beyond *= 1.5f) {
        std::vector<Unit*> cities = CurrentMap->CollectUnitsNear(leader.Position, radius + beyond, enemies);
        std::erase_if(cities,
                      [&](const Unit* city) { return GetConnectionAreaId(*city) != GetConnectionAreaId(leader); });
        if (cities.empty()) continue;
        const Unit& city = *cities[RandomBelow(static_cast<int>(cities.size()))];
        return OrderMove(leader, PlaceInOccupationRange(*leader.Type, city.Position, city.Owner));
    }
}

void ReturnCarrierToBase(AIPlan& plan) {
    Unit& ship = *plan.Leader;
    if (!plan.TransportOrders.empty() || HasOrderOfKind(ship, otAttack) || ship.AISuspended) return;
    if (ship.Hosted.empty() || HasOrderOfKind(ship, otLaunchAircraft)) return;

    const GlobePoint destination = DestinationOf(ship);
    // A ship bound for a landing keeps to it. Only without one is a shore sought near its own
    // cities, so repeated calls do not change the goal on the way.
    const LandingPair* shore = FindLandingPairByWaterPoint(*CurrentMap, destination);
    if (!shore) shore = FindHomeShore(plan, ship);
    if (!shore) return;
    const GlobePoint water = ToGlobePoint(shore->water), land = ToGlobePoint(shore->land);
    // Being near the land or at the landing's water point is enough to unload; otherwise the ship
    // sails there first, and is left alone if it is under way already.
    if (DistanceKmToLocation(ship, land) > CurrentMap->BOARD_TOLERANCE && !ArePointsNearlyEqual(ship.Position, water)) {
        if (ArePointsNearlyEqual(destination, water)) return;
        CancelOrders(ship, true);
        return OrderMove(ship, water);
    }
    // Each guest gets an unload order of its own, aimed at the land side of the landing.
    for (Unit* guest : ListHosted(ship)) {
        if (!CanCarryType(*ship.Type, *guest->Type)) continue;
        UnitOrder unload = InitTargetOrder(land, guest, nullptr);
        unload.opt.nested = true;
        GiveOrder(ship, unload, true);
    }
}

void AvoidContacts(AIPlan& plan) {
    constexpr float LookAheadKm = 1000, EscapeTime = 8;
    Unit& leader = *plan.Leader;
    if (GetGameDifficulty() < NormalDifficulty || !IsMobile(*leader.Type)) return;
    const Danger danger = FindDanger(plan, leader);
    // With a distance to keep of 100 km the leader reacts once the expected closest approach falls
    // below 110 km.
    if (!danger.unit || EstimateUnitClosestApproach(leader, *danger.unit, LookAheadKm) >= 1.1f * danger.km) return;

    const Vec3& here = leader.Position.vector;
    const Vec3 towards = PerpendicularAxis(here, danger.unit->Position.vector);
    // Turning the axis that leads to the danger by 120 degrees either way gives two courses that
    // both point away from it at a slant.
    Vec3 first = RotateVec3Copy(towards, here, 2 * Pi / 3), second = RotateVec3Copy(towards, here, -2 * Pi / 3);
    const Vec3& course = danger.unit->HeadingNormal;
    // The axis farther from that of the danger's own course comes first; the other is used only if
    // no point along the first can be reached.
    if (AngularDistance(second, course) > AngularDistance(first, course)) std::swap(first, second);
    // No farther than the leader gets in the escape time: at speed 10 that is 80 km even if 100
    // are wanted, and the first try then goes 96 km.
    const float km = std::min(danger.km, EscapeTime * GetMovementSpeed(*leader.Type, leader.Owner));
    for (const Vec3& normal : {first, second})
        if (const auto point = TryEscapeRotation(leader, normal, km)) return OrderAutomaticMove(leader, *point, true);
}

void SettleMembers(AIPlan& plan) {
    Unit& leader = *plan.Leader;
    for (Unit* member : plan.Members)
        if (member->CurrentOrder.empty() && !member->AISuspended)
            OrderStateSwitch(*member, GetStateSwitchOrder(*member->Type, RetreatShift));

    // Evaluated after the loop, which may just have given the leader an order to change form. Only
    // an idle leader with no such switch to make is moved to another place nearby.
    const bool standsExposed =
        leader.CurrentOrder.empty() && !leader.AISuspended && GetStateSwitchOrder(*leader.Type, RetreatShift) == otNone;
    if (!standsExposed || GetGameDifficulty() <= EasyDifficulty || plan.SpecificDestination ||
        !MovesByItself(*leader.Type))
        return;
    const float inner = CurrentMap->BOARD_TOLERANCE, width = inner + CurrentMap->MIN_POSITIONING_DISTANCE;
    OrderAutomaticMove(leader, PlaceInRing(leader.Position, inner, width, *leader.Type, -1, RegionIndexOf(leader)),
                       false);
}

void UpdateMemberModes(AIPlan& plan, const RegionFlags& fronts) {
    for (Unit* member : plan.Members) {
        if (!member->Type->SituationShifts || !IsOperational(*member) || member->AISuspended) continue;
        // The fight is tested before the journey, so a unit that expects one does not take its
        // form for fast moves even on a long way.
        if (ExpectsFight(*member, fronts)) {
            // Only a switch to otStateDown is ordered here; if the attack form needs another
            // order, the unit stays as it is.
            if (GetStateSwitchOrder(*member->Type, AttackShift) == otStateDown) OrderStateSwitch(*member, otStateDown);
        } else if (IsTravelling(*member)) {
            OrderStateSwitch(*member, GetStateSwitchOrder(*member->Type, FastMoveShift));
        }
    }
}
