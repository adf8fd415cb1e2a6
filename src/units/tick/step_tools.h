#pragma once

#include <cstdint>
#include <memory>

#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/units/route.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "units/unit_queries.h"

// What the steps of units share.

bool IsWorldTick(int64_t period, int64_t phase);  // once in `period` ticks of the current world

inline const MapSettings& GetMapSettings() {
    static const MapSettings usual;
    return CurrentMap ? *CurrentMap : usual;
}

bool IsOnWater(const GlobePoint& point);

inline bool IsUnderway(const Unit& unit) { return unit.Route && !unit.Route->steps.empty(); }

inline Route& UseRoute(Unit& unit) {
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    return *unit.Route;
}

// The head world announces changes of a route; the reference world makes those alone that it can work out itself.
void AnnounceRoute(Unit& unit);
inline void StopWhereItIs(Unit& unit) {
    UseRoute(unit).ResetToPoint(unit.Position);
    AnnounceRoute(unit);
}

// For so long a unit that lost its target or leader takes its order up again when that shows up. Both worlds keep the
// note, since the head world may begin anew from the other one.
constexpr int64_t TicksToResume = 400;

inline bool LeadsTo(const Route& route, const GlobePoint& point) { return ArePointsNearlyEqual(route.end, point); }

// The lists that a unit keeps of others lose those that are gone.
void TidyHostedLists(Unit& unit);
void TidyLastAttacked(Unit& unit);
void TidyBlockers(Unit& unit);
