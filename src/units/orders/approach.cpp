/*
 * Plans how a unit comes near its target and answers whether it may fire, split or follow.
 * PlanApproachRoute lays a straight line into unit.Route and cuts it short of the target; for
 * ground units and ships PlanOnSurface then replaces it with searched paths, taking the cut line's
 * end as one of its goals. Angles are used for lengths along routes. Requests to change form are
 * raised as notify flags, and in the head world alone.
 */
#include "units/orders/approach.h"

#include <algorithm>
#include <cmath>

#include "nav/path_search.h"
#include "rules/missiles/values.h"
#include "rules/models/unit_model.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/damage/unit_damage.h"
#include "units/movement/motion.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"

static bool SearchPath(const Unit& unit, const GlobePoint& to, Route& route) {
    return CurrentMap && FindPathForUnit(route, *CurrentMap, unit.Position, to, &unit, true, true);
}

// Ground and ships: the way to the order's point, cut before it. True when there is none.
static bool PlanOnSurface(Unit& unit, const UnitOrder& order, const ApproachPlan& plan, float travel, bool notify) {
    Route& route = *unit.Route;
    Route near;
    // A copy, because the search for the order's point below writes into the same route.
    const GlobePoint stop = route.end;
    if (!SearchPath(unit, stop, near)) {
        // The start may lie on land, from where no path leads. Moving the ship onto water changes
        // unit.Position, so the search has to run again.
        SnapToWater(unit);
        SearchPath(unit, stop, near);
    }
    SearchPath(unit, order.point, route);
    float kept = route.total - plan.stopMargin;
    // What is left after the margin is less than one step of travel, so the unit stays where it
    // is.
    if (kept < travel)
        route.ResetToPoint(unit.Position);
    else
        route.TruncateToLength(kept);
    if (notify) unit.NotifyFlags |= NotifyRouteAlone;
    bool noWayNear = near.steps.empty();
    // Two ways compete: one to the order's point, cut by the margin, and one to the stop on the
    // straight line. The shorter wins, and an empty one loses to one with steps.
    if (!noWayNear && (route.steps.empty() || route.total > near.total)) route = near;
    // No way at all ends the order only if the caller asked for that and the unit is still too far
    // off. UnitAttackStep passes its distance and its weapon range here, so a unit within range
    // keeps its order.
    return plan.stopWhenUnchanged && noWayNear && route.steps.empty() && plan.tolerance > plan.toleranceLimit;
}

bool PlanApproachRoute(Unit& unit, UnitOrder& order, const ApproachPlan& plan, float dt, bool notify) {
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    Route& route = *unit.Route;
    route.SetStraight(unit.Position, order.point);
    float travel = GetDistancePerTime(unit, dt);
    bool flies = IsFlyingClass(unit.Type->UnitClass);
    if (flies && order.kind == otAttack && travel > route.total) {
        // It flies over the target rather than stop short of it.
        GlobePoint beyond(RotateVec3Copy(unit.Position.vector, unit.HeadingNormal, travel));
        beyond.height = order.point.height;
        route.SetStraight(unit.Position, beyond);
    }
    // Cutting 0.95 of the margin puts the end slightly inside it: a total of 0.10 and a margin of
    // 0.04 leave 0.062. The route is asked to keep at least one step of travel.
    route.TruncateToLength(std::max(travel, route.total - 0.95f * plan.stopMargin));
    return !flies && PlanOnSurface(unit, order, plan, travel, notify);
}

bool PlanWayRoundLand(Unit& unit, const GlobePoint& point, float stopMargin) {
    Route& route = *unit.Route;
    if (!SearchPath(unit, point, route) || route.steps.empty()) return false;
    // The cut stays within the last leg, the one that runs straight to the point. With a last leg
    // of 0.02 and a margin of 0.05, 0.019 is cut. Cutting more would end the route before the last
    // corner, with land possibly in between.
    const float straightToPoint = route.steps.back().arc.angle;
    route.TruncateToLength(route.total - std::min(stopMargin, 0.95f * straightToPoint));
    return true;
}

bool AimBeforeFiring(Unit& unit, float dt, const UnitOrder& order) {
    const UnitType& type = *unit.Type;
    if (HasAttackOnMove(type, unit.Owner) || GetAttackDelayForUnit(type, unit) <= 0) return true;
    const UnitModel* model = GetModelForUnit(type, unit);
    if (model && HasTurningPart(*model)) return true;
    // Only the first order may turn the unit; otherwise several attack orders would pull its
    // heading to and fro.
    if (unit.CurrentOrder.empty() || &order != &unit.CurrentOrder.front()) return false;
    const GlobePoint& target =
        order.target && unit.Owner >= 0 ? GetSeenPosition(*order.target, unit.Owner) : order.point;
    Vec3 wanted = PerpendicularAxis(unit.Position.vector, target.vector);
    constexpr float aimed = 0.01f;
    if (IsWithinManhattanDistance(wanted, unit.HeadingNormal, aimed)) {
        unit.TargetHeadingNormal = wanted;
        return true;
    }
    // The readiness gained for the last target runs down before the turn begins: from 0.5 with
    // steps of 0.2 the new heading is set in the third step.
    unit.AttackReadiness -= dt;
    if (unit.AttackReadiness <= 0) {
        unit.AttackReadiness = 0;
        unit.TargetHeadingNormal = wanted;
    }
    return false;
}

bool RequestMoveStateSwitch(Unit& unit) {
    if (MovesByItself(*unit.Type) || !InHeadWorld()) return false;
    const OrderKind change = GetAutoOnMoveOrder(*unit.Type);
    if (change == otNone) return false;
    unit.NotifyFlags |= change == otStateUp ? NotifyStateUp : NotifyStateDown;
    return true;
}

bool IsStraightMoveConnected(const Unit& unit, const GlobePoint& destination, const MissileType& missile) {
    if (!missile.CheckSubwaterRoute) return true;
    if (!CurrentMap) return false;
    constexpr int noArea = 0xFFFF;
    const PublishedRaster* published = nullptr;
    CurrentMap->SelectWaterRasterForUnit(&unit, published);
    RasterReader raster = published->Read();
    if (!raster) return false;
    int area = DecodeCellConnectionArea(raster->SampleAt(unit.Position.mapX, unit.Position.mapY));
    // Comparing the areas at both ends comes first; the line itself is tested only when they
    // match.
    if (area == noArea || area != DecodeCellConnectionArea(raster->SampleAt(destination.mapX, destination.mapY)))
        return false;
    GreatCircleArc way(unit.Position.vector, destination.vector);
    return !FindBlockingSegmentForUnit(*CurrentMap, way, &unit);
}

bool TryMissileSplit(Unit& missile, float travel) {
    if (!missile.MissileType || !missile.Route) return false;
    const MissileType& type = *missile.MissileType;
    if (GetProjectedValue(type, HeadsProperty, &missile) <= 0) return false;
    Route& route = *missile.Route;
    // Adds to the way flown at each call, so it must be called once per step.
    route.processed += travel;
    float split = route.total * type.SplitPathPercent;
    // Splits no later than SplitMinDist before the end: a total of 1.0, a share of 0.8 and a
    // minimum of 0.3 give 0.7. If the minimum exceeds the total, the point is clamped to 0 and the
    // missile splits at the first call.
    if (type.SplitMinDist > 0) split = std::min(split, route.total - type.SplitMinDist);
    if (route.processed < std::max(split, 0.0f)) return false;
    if (InHeadWorld()) {
        SeparateWarheads(missile);
        Explode(missile, false, {}, nullptr);  // its charge has left with the warheads
    }
    return true;
}

bool CanFollow(const Unit& unit, const Unit& other) {
    return &other != unit.Host && CanFollowType(*unit.Type, *other.Type);
}

bool IsImmobileSurfaceType(const UnitType& type) {
    return IsMobile(type) && type.UnitClass <= SubwaterClass && type.Range <= 0;
}

bool HasProducer(const UnitType& type) {
    if (!type.ProducedByAnotherUnit) return true;
    auto produces = [&](const UnitType& producer) {
        // A producer with a positive placement radius doesn't count. Products are matched by the
        // address of the type, not by its contents.
        return producer.ProductionPlacementRadius <= 0 &&
               std::ranges::any_of(producer.ProducesUnits,
                                   [&](const UnitTypeCountNode& product) { return product.type == &type; });
    };
    return std::ranges::any_of(UnitTypes(), [&](const UnitType* producer) { return produces(*producer); }) ||
           (CityUnitType && produces(*CityUnitType));
}
