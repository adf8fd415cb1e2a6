/*
 * Keeps the list of dimmed places on a map and reports each change through Happened once the list
 * is up to date.
 */
#include "state/map/ground_lights.h"

#include <algorithm>
#include <cmath>

#include "state/map/map_struct.h"
#include "state/world_events.h"

bool GroundLights::Has(const GlobePoint& point, float radius) const {
    return std::ranges::any_of(AffectedAreas, [&](const LightDamageArea& area) {
        return ArePointsNearlyEqual(area.point, point) && std::fabs(area.radius - radius) < 1;
    });
}

void DimLightsAround(MapStruct& map, const GlobePoint& point, float radius) {
    // Written as a negation so that NaN is turned away too.
    if (!(radius > 0)) return;
    // Pi radians already reaches the far side of the globe, so a radius of 4 is stored as Pi.
    map.Lights.AffectedAreas.push_back({point, std::min(radius, Pi)});
    Happened.lightsWentOut(map, map.Lights.AffectedAreas.back());
}

void RestoreLights(MapStruct& map) {
    if (map.Lights.AffectedAreas.empty()) return;
    map.Lights.AffectedAreas.clear();
    Happened.lightsCameBack(map);
}
