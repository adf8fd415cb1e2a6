#include <algorithm>

#include "rules/units/unit_type.h"
#include "seams/leaders.h"
#include "seams/plans.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "units/placement.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"

// Where units are going.

static const UnitOrder* FollowOrders(const Unit& unit, const OrderList& orders, bool firstMoveCounts,
                                     GlobePoint& point) {
    for (const UnitOrder& order : orders) {
        if (order.kind == otGoto) {
            point = order.point;
            if (firstMoveCounts) return &order;
        }
        const Unit* leader = unit.Group ? unit.Group->leader : nullptr;
        if (order.kind == otFollow && leader && leader != &unit)
            return FollowOrders(*leader, leader->CurrentOrder, firstMoveCounts, point);
    }
    return nullptr;
}

const UnitOrder* GetDestination(const Unit& unit, GlobePoint& point) {
    point = IsUnderway(unit) ? unit.Route->end : unit.Position;
    bool goesOnInland = UseIntermediatePointForInvasion && Besieges(unit);
    return FollowOrders(unit, unit.CurrentOrder, !goesOnInland, point);
}

const UnitOrder* GetPlannedDestination(const Unit& unit, GlobePoint& point) {
    if (unit.AIGroup && GetForceGroupDestination(unit, point)) return nullptr;
    return GetDestination(unit, point);
}

const UnitOrder* GetNextWaypoint(const Unit& unit, GlobePoint& point) {
    point = IsUnderway(unit) ? unit.Route->end : unit.Position;
    const OrderList* planned = GetPlannedOrders(unit);
    return FollowOrders(unit, planned ? *planned : unit.CurrentOrder, true, point);
}

int GetDestinationTerritoryOwner(const Unit& unit) {
    GlobePoint point;
    GetDestination(unit, point);
    return GetTerritoryOwnerAt(point.mapX, point.mapY);
}

Region* GetDestinationRegion(const Unit& unit) {
    GlobePoint point = IsUnderway(unit) ? unit.Route->end : unit.Position;
    FollowOrders(unit, unit.CurrentOrder, true, point);
    return GetRegionAtPoint(point);
}

Region* GetLaunchTargetRegion(const Unit& unit) {
    const UnitOrder* launch = FindOrderOfKind(unit, otLaunchAircraft);
    return launch ? GetRegionAtPoint(launch->point) : GetRegion(unit);
}

Unit* GetAttackTarget(const Unit& unit) {
    const UnitOrder* attack = FindOrderOfKind(unit, otAttack);
    return attack ? attack->target : nullptr;
}

const PatrolPoint* FindNearestPatrolPoint(const Unit& unit) {
    auto nearest = std::ranges::min_element(
        unit.PatrolPoints, {}, [&](const PatrolPoint& patrol) { return AngleToLocation(unit, patrol.point); });
    return nearest == unit.PatrolPoints.end() ? nullptr : &*nearest;
}

const PatrolPoint* GetNextPatrolPoint(const Unit& unit) {
    const PatrolPoint* nearest = FindNearestPatrolPoint(unit);
    if (!nearest) return nullptr;
    return nearest == &unit.PatrolPoints.back() ? &unit.PatrolPoints.front() : nearest + 1;
}
