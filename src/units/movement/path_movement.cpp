#include <algorithm>
#include <array>
#include <cmath>

#include "core/threads/world_slot.h"
#include "net/messages/chat.h"
#include "rules/missiles/targeting.h"
#include "rules/units/ground.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"
#include "units/movement/motion.h"
#include "units/orders/approach.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// One step of a unit along its route.

namespace {

Vec3 CourseOf(const RouteStep& step) { return NormalizeVec3(step.arc.normal); }

void Stop(Unit& unit) { unit.Route->ResetToPoint(unit.Position); }

void StepBallisticFlight(Unit& missile, float dt) {
    Route& route = *missile.Route;
    route.processed += GetSpeed(missile) * dt * RadiansPerKm;
    if (TryMissileSplit(missile, 0)) return;
    if (route.steps.empty()) return;
    if (route.processed >= route.total) {
        missile.Position = route.end;
        ResetPlaceCache(missile);
        return Stop(missile);
    }
    PlaceOnFlightCurve(missile);
    missile.HeadingNormal = missile.TargetHeadingNormal = CourseOf(route.steps.front());
}

float GetStepSpeed(const Unit& unit, bool groupHold) {
    return unit.Group && groupHold ? unit.Group->speed : GetMarchSpeed(unit);
}

void StepOnSurface(Unit& unit, float speed, float dt) {
    if (unit.Type->Range > 0) unit.RangeLeft -= speed * dt;
    unit.Route->Advance(speed * dt * RadiansPerKm);
}

// Aircraft can't turn onto a point beside them: they fly on until they can.
bool MayAimAt(const Unit& aircraft, const GreatCircleArc& arc) {
    const UnitOrder* order = aircraft.CurrentOrder.empty() ? nullptr : &aircraft.CurrentOrder.front();
    bool lands = aircraft.Host && order && (order->kind == otGoto || order->kind == otPatrolPoint) && order->opt.toBase;
    if (!lands) return !IsInTurnCircle(aircraft, arc.end, arc.angle);
    constexpr float quickestTurn = 15;
    float turnRate = std::min(quickestTurn, 4 * GetTurnSpeedForUnit(*aircraft.Type, aircraft));
    return !IsInTurnCircleWithRate(aircraft, arc.end, arc.angle, turnRate);
}

void StepInTheAir(Unit& unit, float speed, float dt) {
    Route& route = *unit.Route;
    bool aircraft = unit.Type->UnitClass == AirborneClass;
    float travel = speed * dt * RadiansPerKm;
    if (aircraft) {
        const Unit* leader = unit.Group ? unit.Group->leader : nullptr;
        float left = route.steps.front().arc.angle;
        if (leader && leader != &unit && leader->Type->UnitClass == AirborneClass && left < travel && speed > 0) {
            dt = left * KmPerRadian / speed;
            travel = left;
        }
        float height = unit.Position.height;
        if (StepElevation(unit, dt, speed, height) && height != unit.Position.height) {
            unit.Position.height = height;
            route.end.height = height;
            if (!unit.CurrentOrder.empty()) unit.CurrentOrder.front().point.height = height;
        }
    } else if (!unit.MissileType) {  // whose flight has a height of its own
        StepElevation(unit, dt, speed, unit.Position.height);
    }

    RouteStep& step = route.steps.front();
    Vec3 place = RotateVec3Copy(unit.Position.vector, unit.HeadingNormal, travel);
    step.arc.Set(place, step.arc.end);
    if (!aircraft || MayAimAt(unit, step.arc)) unit.TargetHeadingNormal = CourseOf(step);

    float spent = speed * dt;
    unit.RangeLeft -= unit.Type->UnitClass == SubwaterMissileClass ? spent / 2 : spent;
    if (step.arc.angle <= travel) route.steps.pop_front();
    route.total = 0;
    for (const RouteStep& left : route.steps) route.total += left.arc.angle;
}

GlobePoint GetRoutePlace(const Route& route) {
    const Vec3& place = route.steps.empty() ? route.end.vector : route.steps.front().arc.start;
    return place == route.start.vector ? route.start : GlobePoint(place);
}

void NoteBlockedWay(Unit& unit, bool blocked) {
    if (unit.CurrentOrder.empty()) return;
    UnitOrder& order = unit.CurrentOrder.front();
    if (order.kind == otGoto || order.kind == otPatrolPoint) order.opt.wayBlocked = blocked;
}

// Who has died earlier in this tick still stands in the way in the other worlds.
void TellOfWayBesideTheDead(Unit& unit) {
    const bool freed = std::ranges::any_of(
        unit.PotentialBlockers, [](const UnitRefNode& node) { return node.unit && !IsOperational(*node.unit); });
    if (freed) AnnounceRoute(unit);
}

void FollowMedium(Unit& unit) {
    if (unit.Medium == NeverSubmerged) return;
    const UnitMedium before = unit.Medium;
    unit.Medium = IsOnWater(unit.Position) ? OpenWater : UnderIce;
    if (!InHeadWorld()) return;
    const OrderKind change = unit.Medium == UnderIce ? GetStateSwitchOrder(*unit.Type, UnderIceShift) : otNone;
    if (change != otNone)
        unit.NotifyFlags |= change == otStateDown ? NotifyStateDown : NotifyStateUp;
    else if (before != unit.Medium)
        ResetContacts(unit);
}

bool AreInOneCell(const GlobePoint& a, const GlobePoint& b, const PublishedRaster& published) {
    RasterReader raster = published.Read();
    return raster && raster->NormalisedToCell(a.mapX, a.mapY) == raster->NormalisedToCell(b.mapX, b.mapY);
}

struct AreaCell {
    int column = 0, row = 0;
    int area = 0;
    bool passable = false;
};

AreaCell GetAreaCell(const GlobePoint& point, int layer) {
    AreaCell found;
    int32_t cell = 0;
    CurrentMap->SampleRasterWithCell(point.mapX, point.mapY, layer, cell, found.column, found.row);
    found.area = DecodeCellConnectionArea(cell);
    found.passable = DecodeCellTerrainClass(cell) == (layer == LandLayer ? TerrainLand : TerrainWater);
    return found;
}

// The rasters are coarser than the ways: where a way leads over a cell of another area, the cell joins the unit's.
void JoinConnectionAreas(Unit& unit, const GlobePoint& before) {
    if (!CurrentMap) return;
    const PublishedRaster* published = nullptr;
    const int layer = CurrentMap->SelectWaterRasterForUnit(&unit, published);
    if (AreInOneCell(before, unit.Position, CurrentMap->GetLayerRaster(layer))) return;
    const AreaCell from = GetAreaCell(before, layer), to = GetAreaCell(unit.Position, layer);
    if (from.area == to.area) return;
    MoveToNearestWater(unit, before.mapX, before.mapY);  // from there the next step finds the cell open
    unit.Route->stale = true;
    unit.NotifyFlags |= NotifyRoute;
    if (!from.passable) return;  // who comes from a port makes no land of the sea
    CurrentMap->AddModification(from.column, from.row, to.column, to.row, layer);
    Tell(MapCellArea{from.column, from.row, to.column, to.row, layer});
}

}  // namespace

void PlaceOnFlightCurve(Unit& missile) {
    const Route& route = *missile.Route;
    float along = 0, height = missile.Position.height;
    GetFlightProgress(*missile.MissileType, route.processed / route.total, missile.BBez.get(), along, height);
    SetPositionFromVector(missile, route.steps.front().arc.PointAt(along));
    missile.Position.height = height;
}

void StepAlongRoute(Unit& unit, float dt, bool groupHold) {
    if (!unit.Route) return;
    if (IsUnderway(unit) && !HasAttackOnMove(*unit.Type, unit.Owner)) {
        unit.AttackReadiness -= dt;
        if (unit.AttackReadiness > 0) return;
        unit.AttackReadiness = 0;
    }
    if (unit.MissileType && unit.MissileType->Ballistic) return StepBallisticFlight(unit, dt);

    float speed = GetStepSpeed(unit, groupHold);
    if ((unit.MissileType && TryMissileSplit(unit, speed * dt * RadiansPerKm)) || !IsUnderway(unit)) return;

    int unitClass = unit.Type->UnitClass;
    bool surface = unitClass != AirborneClass && unitClass != MissileClass && unitClass != HighMissileClass &&
                   unitClass != SubwaterMissileClass;
    if (surface) unit.TargetHeadingNormal = CourseOf(unit.Route->steps.front());
    if (MayBeStopped(unit)) {
        // Those who may not cross borders in peace stay where they are, and know it.
        Vec3 ahead;
        unit.Route->PointAtLength(speed * dt * RadiansPerKm, ahead);
        const bool blocked = IsMoveBlocked(unit, unit.Position, GlobePoint(ahead));
        NoteBlockedWay(unit, blocked);
        if (blocked) return;
        TellOfWayBesideTheDead(unit);
    } else {
        NoteBlockedWay(unit, false);
    }
    if (surface)
        StepOnSurface(unit, speed, dt);
    else
        StepInTheAir(unit, speed, dt);

    const GlobePoint left = unit.Position;
    SetPosition(unit, GetRoutePlace(*unit.Route));
    unit.Route->start = unit.Position;
    unit.Route->stale = false;
    if (IsFlyingClass(unitClass)) return;
    FollowMedium(unit);
    if (InHeadWorld()) JoinConnectionAreas(unit, left);
}

bool IsInTurnCircle(const Unit& unit, const Vec3& point, float distance) {
    return IsInTurnCircleWithRate(unit, point, distance, GetTurnSpeedForUnit(*unit.Type, unit));
}

bool IsInTurnCircleWithRate(const Unit& unit, const Vec3& point, float distance, float turnRate) {
    if (turnRate <= 0) return false;
    float radius = GetSpeedForUnit(*unit.Type, unit) / turnRate / (Pi / 2) / 4096;
    if (distance > 2 * radius) return false;
    auto inCircle = [&](float side) {
        Vec3 centre = NormalizeVec3(unit.Position.vector + unit.HeadingNormal * (side * radius));
        return AngularDistance(centre, point) <= radius;
    };
    return inCircle(1) || inCircle(-1);
}

void SetPositionFromVector(Unit& unit, const Vec3& vector) { SetPosition(unit, GlobePoint(vector)); }

void SetPosition(Unit& unit, const GlobePoint& place) {
    const float height = unit.Position.height;
    unit.Position = place;
    unit.Position.height = height;
    MovePlaceCache(unit);
}
