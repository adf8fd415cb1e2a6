/*
 * Decides which rings the units show and gathers them in groups for drawing. For each unit of the
 * displayed world, CollectMapRangeRings clears the marks of the last pass, sets new ones by owner,
 * selection and coverage, and copies the marked rings into the shared Collected; cities and the
 * open war plan follow. TakeCollectedRings hands the list over and leaves it empty. Nothing else
 * here empties it, so a second pass without a take would add the rings again.
 */
#include "render/range_collection.h"
// Which range rings the map shows in this frame.
#include <algorithm>
#include <optional>
#include <utility>

#include "core/files/settings.h"
#include "hud/hud.h"
#include "hud/units/selection.h"
#include "render/unit_marks.h"
#include "render/unit_view.h"
#include "rules/technologies/research.h"
#include "rules/units/hosting.h"
#include "state/alliance.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/contacts.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/ranges/choice.h"
#include "units/ranges/rings.h"

namespace {

RingsOfAFrame Collected;

void AddAlone(const RangeDisplay& ring, const GlobePoint& centre) {
    Collected.push_back({{ring, centre.mapX, centre.mapY}});
}

// The first ring speaks for its group, as those that join it have the same colour. Alpha is not
// compared, so rings that differ only in it end up together.
void AddToItsColor(const RangeDisplay& ring, const GlobePoint& centre) {
    auto group = std::ranges::find_if(Collected, [&](const std::vector<PlacedRing>& rings) {
        const Color& color = rings.front().ring.color;
        return color.r == ring.color.r && color.g == ring.color.g && color.b == ring.color.b;
    });
    if (group == Collected.end()) return AddAlone(ring, centre);
    group->push_back({ring, centre.mapX, centre.mapY});
}

// What the player switched off for a unit still counts for the coverage of all.
bool IsWanted(const RangeRing& ring, const Unit& unit) {
    return ring.shown && (!ring.disabled || (!unit.Selected && CurrentMap && CurrentMap->DrawRadarCoverage));
}

bool IsLoaded(const Unit& unit, const MissileType* type) {
    return std::ranges::any_of(unit.Missiles,
                               [&](const MissileLoadEntry& weapon) { return weapon.type == type && weapon.Count > 0; });
}

// Whose circles the unit in hand must stand in; null when it may stand anywhere.
const UnitType* FindTypeThatNeedsProducer() {
    const Unit* placed = GetPlacementUnit();
    if (!placed || !placed->Type->ProducedByAnotherUnit) return nullptr;
    // A radius of zero or less means that the producer sets no limit. One such type, the city's or
    // another, is enough for null, whether or not the player has a unit of it.
    auto producesAnywhere = [&](const UnitType* type) {
        return type && type->ProductionPlacementRadius <= 0 && ProducesUnitType(*type, *placed->Type);
    };
    return producesAnywhere(CityUnitType) || std::ranges::any_of(UnitTypes(), producesAnywhere) ? nullptr
                                                                                                : placed->Type;
}

// False for a null type, so no circles appear while nothing in hand needs them. Negative players
// are ruled out before territory is asked about.
bool ProducesForLocalPlayer(const Unit& unit, const UnitType* produced) {
    return produced && LocalPlayer >= 0 && unit.Owner >= 0 && ProducesUnitType(*unit.Type, *produced) &&
           CanBuildOnTerritoryOf(LocalPlayer, unit.Owner);
}

void ChooseRings(Unit& unit, const MapStruct& map, const Unit* selected) {
    // Units in a group of markers are not drawn by themselves, but they were placed.
    if (unit.DrawState.width <= 0) return;
    // A unit of another owner gets the coverage filter at most, even when selected, and only if it
    // is detected and its owner's radar is shared with the local player.
    if (unit.Owner != LocalPlayer) {
        if (map.DrawRadarCoverageForAllies && IsDetected(unit) && LocalPlayer >= 0 && unit.Owner >= 0 &&
            SeesRadarOf(unit.Owner, LocalPlayer))
            ApplyCoverageFilter(unit);
    } else if (ShowRangesForAllSelectedUnits ? unit.Selected : &unit == selected) {
        EnableRangeCircles(unit, ShowWeaponRings | ShowRadarRings | ShowSatelliteRings |
                                     (unit.DrawFlightRange ? uint32_t(ShowFlightRange) : 0));
    } else if (map.DrawRadarCoverage) {
        ApplyCoverageFilter(unit);
    }
}

void HideRings(Unit& unit) {
    if (!unit.RangeDisplays) return;
    for (std::vector<RangeRing>& rings : unit.RangeDisplays->rings)
        for (RangeRing& ring : rings) ring.shown = false;
}

void CollectPlannerRings(const WorldState& world) {
    ShownPlan plan;
    if (plan.slot < 0) return;
    for (const UnitNode& node : world.units) {
        Unit& unit = *node.unit;
        // Each plan has a bit in the mask: 5, binary 101, leaves the unit out of slots 0 and 2 but
        // not 1. A negative slot must not get this far, since a shift by it is undefined.
        if (unit.Owner != LocalPlayer || !plan.Uses(unit) || unit.ExcludedFromStrikePlan >> plan.slot & 1) continue;
        for (RangeRing& ring : GetRangeDisplays(unit).rings[PlannerRing]) {
            ring.ring.radius = std::min(GetConfiguredStrikeRange(unit), LongestPlannerRing);
            AddToItsColor(ring.ring, unit.Position);
        }
    }
}

}  // namespace

void CollectRangeRings(Unit& unit) {
    if (!unit.RangeDisplays) return;
    auto& rings = unit.RangeDisplays->rings;
    const bool inHand = &unit == GetPlacementUnit();  // it stays at the mouse, and is loaded only once it stands
    std::optional<GlobePoint> place;
    // Worked out for the first ring that needs it and then kept, so a unit with nothing to show
    // costs no position.
    auto centre = [&]() -> const GlobePoint& {
        return place ? *place : place.emplace(inHand ? unit.Position : GetPositionInFrame(unit));
    };

    for (RangeRing& ring : rings[RadarRings]) {
        if (!IsWanted(ring, unit)) continue;
        ring.ring.radius = GetProjectedValue(*ring.radar, RangeProperty, &unit);
        AddToItsColor(ring.ring, centre());
    }
    for (RangeRing& ring : rings[FlightRangeRing])
        if (ring.shown) AddAlone({unit.RangeLeft, 0, ring.ring.color}, centre());
    for (RangeRing& ring : rings[SafeRangeRing])
        if (ring.shown) AddAlone({GetCombatRadius(unit), 0, ring.ring.color}, centre());
    for (RangeRing& ring : rings[WeaponRings]) {
        if (!IsWanted(ring, unit) || (!inHand && !IsLoaded(unit, ring.missile))) continue;
        // A coverage ring of an unselected unit is filled to the centre: with radii of 100 and 20
        // the hole becomes 0, and is 20 again once the unit is selected.
        float hole = ring.forCoverage && !unit.Selected ? 0 : ring.ring.innerRadius;
        AddToItsColor({GetWeaponRingRadius(unit, *ring.missile), hole, ring.ring.color}, centre());
    }
    // The centre is the heading normal, not the satellite: circles around the normal of a great
    // circle run alongside it, so one band can follow the whole orbit.
    for (RangeRing& ring : rings[SatelliteRings])
        if (ring.shown && !ring.disabled && !IsGeostationary(unit))
            AddAlone(GetOrbitBand(GetProjectedValue(*ring.radar, RangeProperty, &unit), ring.ring.color),
                     GlobePoint(unit.HeadingNormal));
    for (RangeRing& ring : rings[PlacementRing])
        if (ring.shown) AddAlone(ring.ring, unit.Position);
}

void CollectRing(const RangeDisplay& ring, const GlobePoint& centre) { AddToItsColor(ring, centre); }

void CollectMapRangeRings() {
    if (!CurrentMap || !displayWorld) return;
    const MapStruct& map = *CurrentMap;
    const UnitType* produced = FindTypeThatNeedsProducer();
    const Unit* selected = GetSelectedUnit();
    for (const UnitNode& node : displayWorld->units) {
        Unit& unit = *node.unit;
        HideRings(unit);
        ChooseRings(unit, map, selected);
        // This must stand between the hiding and the collecting, or the ring would be cleared or
        // missed.
        if (ProducesForLocalPlayer(unit, produced)) EnableRangeCircles(unit, ShowPlacementRing);
        CollectRangeRings(unit);
    }
    for (const auto& city : map.Cities) {
        Unit* unit = city->CityUnit.reference;
        // Nothing is hidden first: a city that fails this test is not collected here at all, so a
        // mark left on its unit shows nothing.
        if (!unit || !ProducesForLocalPlayer(*unit, produced) || city->IsInUnownedRegion()) continue;
        EnableRangeCircles(*unit, ShowPlacementRing);
        CollectRangeRings(*unit);
    }
    CollectPlannerRings(*displayWorld);
    if (LocalPlayer >= 0) UpdateCoverageRequirements();
}

RingsOfAFrame TakeCollectedRings() { return std::exchange(Collected, {}); }
