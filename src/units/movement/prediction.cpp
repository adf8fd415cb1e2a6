/*
 * Carries headings, heights and positions forward in time. One turning routine serves both the
 * real step, which writes to the unit, and the forecasts, which write to the caller's variables. A
 * position forecast is a single big step: speed times time becomes an angle on the globe, and the
 * unit's route, orbit, launch or free flight decides how that angle is spent. A heading here is an
 * axis, not a direction: the unit moves by rotating its position vector around it. Wanted heights
 * follow from the first order, and StepElevation approaches them at a limited rate.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "units/movement/launch_animation.h"
#include "units/movement/motion.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

// Turning, climbing, and where they lead.

static float GetTurnRate(const Unit& unit) {
    constexpr float quickestTurn = 15;
    float rate = GetTurnSpeedForUnit(*unit.Type, unit);
    if (!unit.Host || unit.CurrentOrder.empty()) return rate;
    const UnitOrder& order = unit.CurrentOrder.front();
    // The boost is capped at 15 radians per unit of time: a rate of 2 becomes 8, but a rate of 5
    // becomes 15 rather than 20.
    bool lands = (order.kind == otGoto || order.kind == otPatrolPoint) && order.opt.toBase;
    return lands ? std::min(quickestTurn, 4 * rate) : rate;
}

// heading and tilt may be the unit's own fields, as in StepHeadingTurn, or copies. dt must not be
// negative, since the clamp of the tilt needs -turn <= turn.
static void TurnHeading(const Unit& unit, float dt, Vec3& heading, float& tilt) {
    const Vec3& target = unit.TargetHeadingNormal;
    float cosine = DotVec3(heading, target);
    // Within about 0.8 degrees the heading snaps to its target, and the tilt stays as it is.
    if (cosine >= 0.9999f) {
        heading = target;
        return;
    }
    // Rounding can push the cosine of opposite headings just below -1, where acos gives NaN. The
    // upper end needs no guard after the early return above.
    float angle = std::acos(std::max(cosine, -1.0f));
    float turn = GetTurnRate(unit) * dt;
    // The turn ends within this step, so it must not overshoot. The tilt fades by 5% per call,
    // whatever dt is.
    if (turn > angle) {
        heading = target;
        tilt *= 0.95f;
        return;
    }
    const Vec3& up = unit.Position.vector;
    // The sign tells which way round is shorter. Exactly opposite headings give zero and turn the
    // positive way.
    float side = DotVec3(CrossVec3(heading, target), up) < 0 ? -1.0f : 1.0f;
    heading = RotateVec3Copy(heading, up, side * turn);
    int unitClass = unit.Type->UnitClass;
    if ((unitClass >= NavalClass && unitClass <= HighMissileClass) || unitClass == SatelliteClass) {
        // The tilt aims at a share of the angle still to turn, so it eases off as the turn nears
        // its end. It changes by no more than the heading did in this step.
        float wanted = side * angle / unit.Type->MaxTiltDivider;
        tilt += std::clamp(wanted - tilt, -turn, turn);
    }
    // Takes out what points along the position vector, so that the heading stays perpendicular to
    // it. Otherwise errors would add up and bend the unit off its great circle.
    heading = NormalizeVec3(heading - up * DotVec3(heading, up));
}

void StepHeadingTurn(Unit& unit, float dt) { TurnHeading(unit, dt, unit.HeadingNormal, unit.Tilt); }

void PredictHeading(const Unit& unit, float time, Vec3& heading, float& tilt) {
    heading = unit.HeadingNormal;
    tilt = unit.Tilt;
    TurnHeading(unit, time, heading, tilt);
}

// Writes the new height to its parameter and leaves the unit alone. The result is false only for a
// missile that isn't ballistic and has a route.
bool StepElevation(const Unit& unit, float dt, float speed, float& height) {
    float now = unit.Position.height;
    height = now;
    bool moving = unit.Route && !unit.Route->steps.empty();
    if (unit.MissileType && !unit.MissileType->Ballistic && unit.Route) {
        float travel = dt * speed * RadiansPerKm, end = unit.Route->end.height;
        // Covers the same share of the height left as of the way left: from 10 down to 0 with a
        // quarter of the way travelled gives 7.5. A way no longer than the step ends at the final
        // height, which also avoids dividing by zero.
        height = unit.Route->total > travel ? now + (end - now) * travel / unit.Route->total : end;
        return false;
    }
    float wanted = GetDesiredElevation(unit);
    if (wanted == now || speed <= 0 || !moving) return true;
    float rate = speed * 0.1f;
    if (wanted > now) {
        height = std::min(now + rate * dt, wanted);
        return true;
    }
    // It goes down only as late as it must.
    float drop = now - wanted;
    // The way that a descent at the normal rate takes. The rate is a tenth of the speed, so a drop
    // of 2 needs 20 km.
    float needed = drop / rate * speed * RadiansPerKm;
    float left = unit.Route->steps.front().arc.angle;
    // Too late for the normal rate, so the drop is spread over what is left of the first step: a
    // drop of 2 with 10 km left doubles the rate. Without the test for zero this would divide by
    // zero.
    if (left < needed && left > 0) rate = drop / (left * KmPerRadian / speed);
    if (left <= needed) height = now - rate * dt;
    height = std::max(height, wanted);
    return true;
}

void PredictPosition(const Unit& unit, float time, Vec3& vector, float& height) {
    PredictPositionAtSpeed(unit, GetSpeed(unit), time, vector, height);
}

void PredictPositionAtSpeed(const Unit& unit, float speed, float time, Vec3& vector, float& height) {
    vector = unit.Position.vector;
    height = unit.Position.height;
    if (!IsOperational(unit)) return;
    const UnitType& type = *unit.Type;
    float travel = speed * time * RadiansPerKm;
    if (unit.Route && !unit.Route->steps.empty()) {
        const Route& route = *unit.Route;
        if (unit.MissileType && unit.MissileType->Ballistic) {
            float along = 0;
            // Progress counts from the start of the flight, so what was already processed is
            // added. The cap keeps a long forecast at the target.
            float fraction = std::min((travel + route.processed) / route.total, 1.0f);
            GetFlightProgress(*unit.MissileType, fraction, unit.BBez.get(), along, height);
            vector = route.steps.front().arc.PointAt(along);
            return;
        }
        // A ground unit that is readying an attack and can't attack on the move stands still,
        // though it has a route.
        bool aims = type.UnitClass == GroundClass && unit.AttackReadiness > 0 && !HasAttackOnMove(type, unit.Owner);
        if (aims) return;
        if (!IsFlyingClass(type.UnitClass)) {
            route.PointAtLength(travel, vector);
            return;
        }
        // Copies, because the forecast must not turn the unit. Only a missile with a target turns,
        // and it does so in full before it moves; the others fly straight on.
        Vec3 heading = unit.HeadingNormal;
        float tilt = unit.Tilt;
        if (unit.MissileType && !unit.CurrentOrder.empty() && unit.CurrentOrder.front().target)
            TurnHeading(unit, time, heading, tilt);
        vector = RotateVec3Copy(vector, heading, travel);
        StepElevation(unit, time, speed, height);
        return;
    }
    if (type.UnitClass == SatelliteClass && !IsGeostationary(unit)) {
        // Counted from the start vector of the orbit, not from the present position, so the
        // progress made so far must be included.
        float angle = std::fmod(travel + unit.SatelliteTraverseProgress, 2 * Pi);
        vector = RotateVec3Copy(unit.SatelliteTraverseVector, unit.HeadingNormal, angle);
    } else if (const MissileAnimationData* launch = unit.MissileAnimationData.get()) {
        // A launch without a duration counts as finished. The cube below makes the start slow:
        // halfway through the time, an eighth of the way is done.
        const float fraction = launch->LaunchTime > 0 ? (launch->CurrentTime + time) / launch->LaunchTime : 1;
        const GlobePoint place = launch->GetMapPositionAt(std::pow(std::min(fraction, 1.0f), 3.0f));
        vector = place.vector;
        height = place.height;
    } else if (IsFlyingClass(type.UnitClass) && type.UnitClass != SatelliteClass && !unit.MissileType &&
               !type.CanHangInTheAir) {
        vector = RotateVec3Copy(vector, unit.HeadingNormal, travel);
    }
}

void PredictPositionVector(const Unit& unit, float time, Vec3& vector) {
    float height;
    PredictPosition(unit, time, vector, height);
}

// Gives back the unit itself unless its first order is to follow in a formation slot. Any other
// result therefore proves that CurrentOrder isn't empty, which PredictMarch relies on.
const Unit& GetPathfinder(const Unit& unit) {
    const Unit* leader = unit.Group ? unit.Group->leader : nullptr;
    if (!leader || unit.CurrentOrder.empty()) return unit;
    const UnitOrder& order = unit.CurrentOrder.front();
    return order.kind == otFollow && order.FormationSlot ? *leader : unit;
}

Vec3 PredictMarch(const Unit& unit, float time) {
    Vec3 place;
    float height;
    PredictPositionAtSpeed(unit, GetMarchSpeed(unit), time, place, height);
    const Unit& leader = GetPathfinder(unit);
    const float reach = GetSpeed(unit) * time * RadiansPerKm;
    // A route longer than the unit can travel in this time decides alone. Otherwise the unit would
    // arrive early, and from then on the leader's march matters.
    const bool comesAfter = unit.Route && unit.Route->total > reach;
    if (&leader == &unit || comesAfter || !IsOperational(unit)) return place;

    // Its place in the formation moves along with the leader.
    const GreatCircleArc led(leader.Position.vector, PredictMarch(leader, time));
    // The leader's march is a rotation of the globe. Applied to the slot, it keeps the slot's
    // place relative to the leader.
    const Vec3 slot = RotateVec3Copy(unit.CurrentOrder.front().point.vector, led.normal, led.angle);
    const GreatCircleArc way(unit.Position.vector, slot);
    // The unit can't outrun its own speed: with the slot 0.02 radians off and a reach of 0.01, it
    // gets halfway.
    return way.angle > reach ? way.PointAt(reach / way.angle) : slot;
}

// distanceAhead is in radians, like route.total, and isn't capped to the way left.
float GetElevationAhead(const Unit& unit, float distanceAhead) {
    float now = unit.Position.height;
    if (!unit.Route) return now;
    const Route& route = *unit.Route;
    if (unit.MissileType && unit.MissileType->Ballistic && route.total > 0 &&
        GetProjectedValue(*unit.MissileType, MaxElevationProperty, unit.Owner) > 0) {
        float along = 0;
        GetFlightProgress(*unit.MissileType, (distanceAhead + route.processed) / route.total, unit.BBez.get(), along,
                          now);
        return now;
    }
    if (route.total <= 0) return route.end.height;
    return now + (route.end.height - now) * distanceAhead / route.total;
}

// Called only when the other unit is lower than the usual height. The middle course between
// heights 10 and 2 is 6.
static float GetElevationToward(const Unit& unit, const UnitOrder& order, const Unit& other, float usual) {
    float height = other.Position.height, between = (usual + height) / 2;
    switch (order.kind) {
        case otAttack:
            return unit.Type->UnitClass == AirborneClass && !IsFlyingClass(other.Type->UnitClass) ? usual : between;
        case otWait:
            return usual;
        case otBoard:
            return between;
        case otGoto: {
            if (&other != unit.Host) return between;
            float tolerance = CurrentMap ? float(CurrentMap->BOARD_TOLERANCE) : MapSettings().BOARD_TOLERANCE;
            // What can't hover needs a longer approach, so it starts down at twice the distance.
            if (!unit.Type->CanHangInTheAir) tolerance *= 2;
            return DistanceKmToLocation(unit, order.point) < tolerance ? height : usual;
        }
        default:
            return height;
    }
}

float GetDesiredElevation(const Unit& unit) {
    float usual = GetElevation(*unit.Type, unit.Owner);
    if (unit.CurrentOrder.empty()) return usual;
    const UnitOrder& order = unit.CurrentOrder.front();
    const Unit* host = unit.Host && IsOperational(*unit.Host) ? unit.Host : nullptr;
    const Unit* other = order.kind == otPatrolPoint && order.opt.toBase ? host : order.target;
    if (other && usual > other->Position.height) return GetElevationToward(unit, order, *other, usual);
    if (order.kind != otPatrolPoint || !unit.Type->CanHangInTheAir) return usual;

    // Helicopters stay low over the point that they guard.
    GlobePoint point = order.point;
    // For a patrol that travels with its host, the order's point is an offset from the host, not a
    // place on the globe.
    if (PatrolTravelsWith(unit, host)) point.SetFromVector(NormalizeVec3(host->Position.vector + order.point.vector));
    float tolerance = CurrentMap ? float(CurrentMap->BOARD_TOLERANCE) : MapSettings().BOARD_TOLERANCE;
    float distance = DistanceKmToLocation(unit, point);
    // Half the usual height right over the point, three quarters at half the tolerance, and the
    // full height at its edge, so there is no jump.
    return distance < tolerance ? usual * (0.5f + 0.5f * distance / tolerance) : usual;
}
