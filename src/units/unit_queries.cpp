#include "units/unit_queries.h"

#include <algorithm>
#include <cmath>
#include <mutex>

#include "graph/color.h"
#include "players/player.h"
#include "players/relations.h"
#include "rules/unit_states.h"
#include "session/world_state.h"
#include "ui/ui_clock.h"
#include "units/siege.h"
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

UnitType* GetEffectiveType(const Unit& unit) {
    return unit.State & 1 ? ResolveStateForSituation(*unit.Type, AttackShift) : unit.Type;
}

int GetEffectiveClass(const Unit& unit) { return GetEffectiveType(unit)->UnitClass; }

bool HidesOwnershipFrom(const Unit& unit, int player) {
    if (!unit.Type || !unit.Type->HideOwnership || player < 0 || player == unit.Owner || unit.power <= 0) return false;
    if (IsPermanentAllyOf(player, unit.Owner)) return false;
    return unit.Type->HiddenFromAllies || !IsAlliedWith(player, unit.Owner);
}

Color GetDrawColor(const Unit& unit) {
    constexpr Color neutral{0.75f, 0.75f, 0.75f, 1}, besiegedByNobody = Rgb(149, 149, 149);
    if (unit.Owner < 0 || HidesOwnershipFrom(unit, LocalPlayer)) return neutral;
    const Color& own = PlayerTable[unit.Owner].CurrentColor;
    if (unit.OccupiedSince < 0) return own;
    int besieger = FirstPlayerOfMask(uint32_t(GetBesiegerMask(unit, false)));
    const WorldState* world = GetCurrentWorld();
    if (unit.City && world && unit.OccupiedSince + GetOccupationTime(unit) <= world->tick)
        return besieger < 0 ? neutral : PlayerTable[besieger].CurrentColor;
    float turn = float(UITick % 360) / 360;
    return LerpColor(own, besieger < 0 ? besiegedByNobody : PlayerTable[besieger].CurrentColor,
                     std::fabs(std::sin(turn * turn * turn * turn * Pi)));
}
