#include "units/unit_queries.h"

#include <algorithm>
#include <mutex>

#include "rules/unit_states.h"
#include "units/unit.h"

bool IsOperational(const Unit& unit) { return unit.power > 0 && !unit.Withdrawn && unit.OnMap; }

static const Unit& TopCarrier(const Unit& unit) {
    const Unit* top = &unit;
    while (!top->OnMap && top->Host) top = top->Host;
    return *top;
}

float AngleToLocation(const Unit& unit, const GlobePoint& point) {
    return TopCarrier(unit).Position.DistanceTo(point.vector);
}
float DistanceKmToPoint(const Unit& unit, const Vec3& vector) {
    return TopCarrier(unit).Position.DistanceTo(vector) * KmPerRadian;
}
float DistanceKmToLocation(const Unit& unit, const GlobePoint& point) { return DistanceKmToPoint(unit, point.vector); }

bool HasOrderOfKind(const Unit& unit, int kind, const Unit* target) {
    return std::any_of(unit.CurrentOrder.begin(), unit.CurrentOrder.end(), [&](const UnitOrder& order) {
        return order.kind == kind && (!target || order.target == target);
    });
}

bool IsAffectedByExplosion(const Unit& unit, const ExplosionType* type) {
    std::lock_guard hold(unit.AffectedByExplosion.lock);
    return std::any_of(unit.AffectedByExplosion.list.begin(), unit.AffectedByExplosion.list.end(),
                       [&](const LastingExplosionEffect& effect) { return effect.type == type; });
}

const UnitType* GetEffectiveType(const Unit& unit) {
    return unit.State & 1 ? ResolveStateForSituation(*unit.Type, AttackShift) : unit.Type;
}

int GetEffectiveClass(const Unit& unit) { return GetEffectiveType(unit)->UnitClass; }
