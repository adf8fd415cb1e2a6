/*
 * Builds the range rings of a unit and keeps them up to date. GetRangeDisplays makes the set on
 * first use and stores it on the unit; the rebuild functions later replace all of it or one part,
 * using the same makers. HasRings stands before the making, as the makers read the unit's type.
 */
#include "units/ranges/rings.h"
// Which range rings a unit has.
#include <algorithm>
#include <atomic>
#include <cmath>

#include "graph/color.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/values.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "units/unit_queries.h"

namespace {

constexpr Color Grey{0.15f, 0.15f, 0.15f, 0.15f};
constexpr Color FlightColor{0.15f, 0, 0.15f, 0.15f}, SafeColor{0, 0.15f, 0, 0.15f},
    PlannerColor{0.1f, 0.1f, 0.1f, 0.1f};

RangeRing MakeRing(const RangeDisplay& display) {
    // Atomic, so that rings made on several threads still get ids of their own, starting at 1.
    static std::atomic<int32_t> lastId = 0;
    return {.id = ++lastId, .ring = display};
}

float GetHoleRadius(const Unit& unit, const MissileType& weapon) {
    return GetProjectedValue(weapon, MinRangeProperty, &unit);
}

// Only the longest reach is shown at first.
std::vector<RangeRing> MakeWeaponRings(const Unit& unit) {
    std::vector<RangeRing> rings;
    if (!unit.ConfigUsed) return rings;
    float longest = 0;
    for (const MissileLoadEntry& weapon : GetMissilesForUnit(*unit.ConfigUsed, unit)) {
        const MissileType& type = *weapon.type;
        if (type.Hidden) continue;
        // Each weapon has a shade of its own, so that its rings melt with those of its kind alone.
        Color color{0.25f + 0.01f * float(rings.size()), 0, 0, 0.15f};
        RangeRing ring = MakeRing({GetWeaponRingRadius(unit, type), GetHoleRadius(unit, type), color});
        ring.missile = &type;
        ring.disabled = weapon.DefaultOff || type.HideRange;
        // Weapons that are off or not available to the owner don't set the longest reach.
        if (!ring.disabled && IsMissileTypeAvailable(type, unit.Owner)) longest = std::max(longest, ring.ring.radius);
        rings.insert(rings.begin(), ring);
    }
    // With enabled, available weapons of radii 40, 120 and 80 just the 120 stays enabled; several
    // that share the longest radius all stay.
    for (RangeRing& ring : rings) ring.disabled |= ring.ring.radius < longest;
    return rings;
}

void MakeRadarRings(const Unit& unit, RangeDisplays& displays) {
    // Cleared before the early return, so a unit without radars ends with both groups empty.
    displays.rings[RadarRings].clear();
    displays.rings[SatelliteRings].clear();
    const RadarReferenceList* radars = GetRadarTypeForUnit(&unit);
    if (!radars) return;
    for (const auto& [radar, off] : *radars) {
        if (!radar->shown) continue;
        float range = std::round(GetProjectedValue(*radar, RangeProperty, &unit));
        RangeRing& ring = displays.rings[RadarRings].emplace_back(MakeRing({range, 0, radar->RadarColor}));
        ring.radar = radar;
        ring.disabled = off;
        if (unit.Type->UnitClass != SatelliteClass) continue;
        displays.rings[SatelliteRings].emplace_back(MakeRing(GetOrbitBand(range, Grey))).radar = radar;
    }
}

Color GetOccupationColor(int owner) {
    Color color = owner >= 0 ? PlayerTable[size_t(owner)].CurrentColor : PaletteWhite;
    // Scales by 0.925 at luminance 0 and by 0.5 at luminance 1, so bright colours are dimmed more.
    // Alpha is set afterwards, whatever the scaling did to it.
    ScaleColor(color, (1 - GetLuminance(color)) * 0.425f + 0.5f);
    color.a = 1;
    return color;
}

bool HasRings(const Unit& unit) { return !unit.MadeInHeadWorld && unit.Type && !unit.MissileType; }

}  // namespace

float GetWeaponRingRadius(const Unit& unit, const MissileType& weapon) {
    return MovesByItself(*unit.Type) ? GetEngagementRange(weapon, &unit, nullptr, true, false)
                                     : GetProjectedValue(weapon, RangeProperty, &unit);
}

RangeDisplay GetOrbitBand(float radarRange, const Color& color) {
    constexpr float QuarterTurnKm = 10240;
    // The orbit's circle lies a quarter turn from its axis, and the radar widens it to both sides:
    // range 2000 gives radii 12240 and 8240. A range beyond the quarter turn would make the inner
    // radius negative, hence the floor of 0.
    return {QuarterTurnKm + radarRange, std::max(0.0f, QuarterTurnKm - radarRange), color};
}

RangeDisplays MakeRangeDisplays(const Unit& unit) {
    RangeDisplays displays;
    if (!HasRings(unit)) return displays;
    const UnitType& type = *unit.Type;
    auto add = [&](RangeRingGroup group, float radius, const Color& color) {
        if (radius > 0) displays.rings[group].push_back(MakeRing({std::round(radius), 0, color}));
    };
    // A city gets at most this ring, and just when its type produces units.
    if (!unit.City || !type.ProducesUnits.empty()) add(PlacementRing, type.ProductionPlacementRadius, Grey);
    if (unit.City) return displays;
    add(OccupationRing, type.OccupationRadius, GetOccupationColor(unit.Owner));
    add(FlightRangeRing, type.Range, FlightColor);
    add(SafeRangeRing, type.Range, SafeColor);
    if (type.AttackerInPlanner) add(PlannerRing, LongestPlannerRing, PlannerColor);
    MakeRadarRings(unit, displays);
    displays.rings[WeaponRings] = MakeWeaponRings(unit);
    return displays;
}

RangeDisplays& GetRangeDisplays(Unit& unit) {
    // A unit without rings gets an empty set, so the returned reference is valid for it too.
    if (!unit.RangeDisplays) unit.RangeDisplays = std::make_unique<RangeDisplays>(MakeRangeDisplays(unit));
    return *unit.RangeDisplays;
}

// Replaces the whole set, weapon rings included, so references taken from GetRangeDisplays before
// mustn't be used afterwards.
void RebuildRangeDisplays(Unit& unit) {
    if (HasRings(unit)) unit.RangeDisplays = std::make_unique<RangeDisplays>(MakeRangeDisplays(unit));
}

void RebuildWeaponRangeDisplay(Unit& unit) {
    if (HasRings(unit)) GetRangeDisplays(unit).rings[WeaponRings] = MakeWeaponRings(unit);
}

void RebuildRadarRings(Unit& unit) {
    // A set that isn't made yet needs no update, as its first use builds it from the values of
    // that moment.
    if (!HasRings(unit) || !unit.RangeDisplays) return;
    RangeDisplays fresh;
    MakeRadarRings(unit, fresh);
    auto& own = unit.RangeDisplays->rings;
    // While the same radars come in the same order the old rings stay, with their ids and flags;
    // ranges aren't compared.
    if (std::ranges::equal(own[RadarRings], fresh.rings[RadarRings], {}, &RangeRing::radar, &RangeRing::radar)) return;
    for (RangeRingGroup group : {RadarRings, SatelliteRings}) own[group] = fresh.rings[group];
}

void RefreshWeaponRanges(Unit& unit) {
    if (!HasRings(unit) || !unit.RangeDisplays) return;
    // Exact comparison works because the rings got their radii from these same two functions. One
    // stale ring means remaking all, as the longest reach decides which are enabled.
    auto isStale = [&](const RangeRing& ring) {
        return ring.ring.radius != GetWeaponRingRadius(unit, *ring.missile) ||
               ring.ring.innerRadius != GetHoleRadius(unit, *ring.missile);
    };
    if (std::ranges::any_of(unit.RangeDisplays->rings[WeaponRings], isStale)) RebuildWeaponRangeDisplay(unit);
}
