/*
 * Sets which of a unit's range rings are shown, either by the groups asked for or by the map's
 * coverage setting. Both ways change flags in the set that GetRangeDisplays returns, and weapon
 * and radar rings have to pass IsInUse to be switched on.
 */
#include "units/ranges/choice.h"

#include "rules/missiles/missile_type.h"
#include "rules/radars/radar_type.h"
#include "rules/technologies/research.h"
#include "rules/units/states.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "units/ranges/rings.h"
#include "units/unit_queries.h"

// Rings of neither a radar nor a missile count as in use.
static bool IsInUse(const RangeRing& ring, const Unit& unit) {
    if (ring.radar) return !ring.radar->Tech || IsTechnologyResearched(*ring.radar->Tech, unit.Owner);
    return !ring.missile || IsMissileTypeAvailable(*ring.missile, unit.Owner);
}

void EnableRangeCircles(Unit& unit, uint32_t choice) {
    RangeDisplays& ranges = GetRangeDisplays(unit);
    auto show = [&](RangeRingChoice chosen, RangeRingGroup group) {
        // Groups that weren't asked for keep their flags as they are.
        if (!(choice & chosen)) return;
        for (RangeRing& ring : ranges.rings[group]) ring.shown = IsInUse(ring, unit);
    };
    show(ShowRadarRings, RadarRings);
    show(ShowOccupationRing, OccupationRing);
    show(ShowPlacementRing, PlacementRing);
    show(ShowWeaponRings, WeaponRings);
    show(ShowFlightRange, FlightRangeRing);
    show(ShowSafeRange, SafeRangeRing);
    show(ShowSatelliteRings, SatelliteRings);
    // A submarine fires few of its weapons from under water.
    if (!(choice & ShowWeaponRings) || GetEffectiveClass(unit) != SubwaterClass || unit.DrawSubmergedRangesEnabled)
        return;
    // Has to come after show, which would switch these rings on again.
    for (RangeRing& ring : ranges.rings[WeaponRings])
        if (ring.missile && !ring.missile->SubwaterLaunch) ring.shown = false;
}

void ApplyCoverageFilter(Unit& unit) {
    const uint32_t chosen = CurrentMap ? uint32_t(CurrentMap->CoverageBitScale) : 0;
    constexpr uint32_t satellites = 64;
    RangeDisplays& ranges = GetRangeDisplays(unit);
    // A radar ring that fails this test keeps its flag, while weapon rings below are set afresh
    // either way. Without a map no coverage bits are chosen.
    for (RangeRing& ring : ranges.rings[RadarRings])
        if (ring.radar && ring.radar->shown && IsInUse(ring, unit)) ring.shown = chosen & ring.radar->GlobalShowType;
    if (chosen & satellites)
        for (RangeRing& ring : ranges.rings[SatelliteRings]) ring.shown = true;
    for (RangeRing& ring : ranges.rings[WeaponRings])
        ring.shown = ring.forCoverage = ring.missile && IsInUse(ring, unit) && (chosen & ring.missile->GlobalShowType);
}
