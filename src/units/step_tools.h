#pragma once

#include <cstdint>
#include <memory>

#include "nav/route.h"
#include "rules/unit_class.h"
#include "rules/unit_type.h"
#include "rules/unit_values.h"
#include "units/unit.h"
#include "world/map_struct.h"

// What the steps of units share.

bool InHeadWorld();
bool IsWorldTick(int64_t period, int64_t phase);  // once in `period` ticks of the current world

inline const MapSettings& GetMapSettings() {
    static const MapSettings usual;
    return CurrentMap ? *CurrentMap : usual;
}

inline bool IsUnderway(const Unit& unit) { return unit.Route && !unit.Route->steps.empty(); }

inline Route& UseRoute(Unit& unit) {
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    return *unit.Route;
}

// The head world announces changes of a route; the reference world makes those alone that it can work out itself.
inline void AnnounceRoute(Unit& unit) {
    if (InHeadWorld()) unit.NotifyFlags |= NotifyRoute;
}
inline void StopWhereItIs(Unit& unit) {
    UseRoute(unit).ResetToPoint(unit.Position);
    AnnounceRoute(unit);
}

// Where a unit's owner believes another one to be.
inline const GlobePoint& GetKnownPosition(const Unit& unit, const Unit& other) {
    return unit.Owner >= 0 ? other.Visibility[unit.Owner].pos : other.Position;
}

inline bool LeadsTo(const Route& route, const GlobePoint& point) { return ArePointsNearlyEqual(route.end, point); }

// Only the first change of a unit's readiness to attack counts in a step.
class ReadinessOfStep {
  public:
    explicit ReadinessOfStep(Unit& unit) : m_unit(unit) { unit.AttackReadinessBase = unit.AttackReadiness; }
    void AfterOrder() {
        if (m_changed)
            m_unit.AttackReadiness = m_first;
        else if (m_unit.AttackReadiness != m_unit.AttackReadinessBase) {
            m_changed = true;
            m_first = m_unit.AttackReadiness;
        }
    }

  private:
    Unit& m_unit;
    bool m_changed = false;
    float m_first = 0;
};

// What stays in the air burns fuel even where it doesn't move.
class FuelOfStep {
  public:
    FuelOfStep(Unit& unit, float dt) : m_unit(unit), m_before(unit.RangeLeft) {
        const UnitType& type = *unit.Type;
        m_hovers = type.CanHangInTheAir && type.Range > 0 && IsFlyingClass(type.UnitClass);
        if (m_hovers) m_least = GetSpeed(type, unit.Owner) * dt;
    }
    void Settle() {
        float used = m_before - m_unit.RangeLeft;
        if (m_hovers && used >= 0 && used < m_least) m_unit.RangeLeft = m_before - m_least;
    }

  private:
    Unit& m_unit;
    float m_before;
    bool m_hovers = false;
    float m_least = 0;
};

// Near enough to a target for taking it: changes of form needn't wait until the unit has arrived.
bool IsWithinReachOfSiege(const Unit& unit, const Unit* target);

// The lists that a unit keeps of others lose those that are gone.
void TidyHostedLists(Unit& unit);
void TidyLastAttacked(Unit& unit);
void TidyBlockers(Unit& unit);
