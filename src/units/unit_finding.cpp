#include <algorithm>

#include "core/threads/world_slot.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

static bool IsNearPatrolLoop(const Unit& unit) {
    constexpr float near = 0.0017453293f;
    const PatrolPointList& points = unit.PatrolPoints;
    for (size_t i = 0; i < points.size(); i++) {
        const GreatCircleArc side(points[i].point.vector, points[(i + 1) % points.size()].point.vector);
        if (side.DistanceToPoint(unit.Position.vector) < near) return true;
    }
    return false;
}

bool IsOnPatrolRoute(const Unit& unit) {
    if (unit.PatrolPoints.empty()) return false;
    if (IsNearPatrolLoop(unit)) return true;
    constexpr float same = 0.00087266462f;
    for (const UnitOrder& order : unit.CurrentOrder) {
        if (order.kind != otGoto && order.kind != otDisassemble) return false;
        for (size_t i = 1; i < unit.PatrolPoints.size(); i++)
            if (order.point.DistanceTo(unit.PatrolPoints[i].point) < same) return true;
    }
    return false;
}

Unit* FindUnitAtMapPoint(float mapX, float mapY) {
    const WorldState& world = *GetCurrentWorld();
    const Vec3 place = MapCoordsToVector(mapX, mapY);
    float nearest = RadiansPerKm;
    Unit* found = nullptr;
    auto consider = [&](Unit* unit) {
        float distance = unit ? unit->Position.DistanceTo(place) : nearest;
        if (distance >= nearest) return;
        nearest = distance;
        found = unit;
    };
    for (const UnitNode& node : world.units) consider(node.unit);
    for (const UnitNode& node : world.missiles) consider(node.unit);
    if (CurrentMap)
        for (const auto& city : CurrentMap->Cities) consider(city->CityUnit[world.Half()]);
    return found;
}
