/*
 * Rebuilds, for units of the local player whose type has coverage checks, the list of checks that
 * no serving radar meets at the unit's present distance. UpdateCoverageRequirements fills that
 * list and GetMissingCoverageWarning only reads it, so a warning is as old as the last update.
 * Radars are gathered from the whole current world, then measured against one unit after the
 * other.
 */
#include <algorithm>
#include <map>

#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/contacts/contacts.h"
#include "units/unit_queries.h"

// Some weapons are of use only under the eyes of certain radars. The local player is warned when there is none.

// A check that the unit fails.
struct CoverageEntry {
    const CoverageCheck* check = nullptr;
};

namespace {

struct Radar {
    const Unit* unit;
    float range;
};

// Zero means that the unit has none of the wanted radars, and the caller drops it. A radar whose
// technology the owner hasn't researched counts as absent.
float GetRangeAmong(const Unit& unit, const RadarReferenceList& wanted) {
    float range = 0;
    if (const RadarReferenceList* own = GetRadarTypeForUnit(&unit))
        for (const RadarReference& reference : *own) {
            const RadarType& radar = *reference.radar;
            if (std::ranges::count(wanted, &radar, &RadarReference::radar) &&
                (!radar.Tech || IsTechnologyResearched(*radar.Tech, unit.Owner)))
                range = std::max(range, GetProjectedValue(radar, RangeProperty, &unit));
        }
    return range;
}

std::vector<Radar> ListServingRadars(const CoverageCheck& check) {
    std::vector<Radar> radars;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& unit = *node.unit;
        if (unit.Owner < 0 || !IsOperational(unit) || !SeesRadarOf(unit.Owner, LocalPlayer)) continue;
        if (const float range = GetRangeAmong(unit, check.Radars); range > 0) radars.push_back({&unit, range});
    }
    return radars;
}

}  // namespace

void UpdateCoverageRequirements() {
    // Keyed by the address of the check inside the unit type, so units of one type share a list
    // and the world is searched once per check and update.
    std::map<const CoverageCheck*, std::vector<Radar>> radars;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        Unit& unit = *node.unit;
        if (unit.Owner != LocalPlayer || unit.Type->CheckCoverage.empty()) continue;
        if (unit.Coverage)
            unit.Coverage->clear();
        else
            unit.Coverage = MakeDeep<std::vector<CoverageEntry>>();
        auto covers = [&](const Radar& radar) { return DistanceKmToUnit(unit, radar.unit) <= radar.range; };
        for (const CoverageCheck& check : unit.Type->CheckCoverage) {
            if (!check.MissileType || !IsMissileTypeAvailable(*check.MissileType, LocalPlayer)) continue;
            if (!radars.contains(&check)) radars[&check] = ListServingRadars(check);
            if (std::ranges::none_of(radars[&check], covers)) unit.Coverage->push_back({&check});
        }
    }
}

int GetMissingCoverageWarning(const Unit& unit) {
    // Only the first failed check speaks, so the order of checks in the type sets their priority.
    return unit.Coverage && !unit.Coverage->empty() ? unit.Coverage->front().check->Message : -1;
}
