#pragma once

#include <optional>
#include <vector>

#include "ai/missions/mission_set.h"

// ---- Ways between regions ----
// Without a region the player's own; with one its friendly neighbours that are not being defended.
RegionFlags MarkRegionsForRelocation(int player, const Region* region);
// The leader is far off, and others of its side stand next to the region.
bool SkipRedeploymentToRegion(const Unit* leader, const Region* region);
// `blocks` are the player's.
bool IsRegionReachableWithoutTransport(int player, const Region* from, const Region* to,
                                       const RegionClusterCache& blocks);

struct TravelEstimate {
    float time = NoEstimate;
    Unit* carrier = nullptr;  // that would bring the unit
};
TravelEstimate EstimateTimeToRegion(const Region& region, const Unit& unit, const RegionClusterCache& blocks);

// ---- Ways within a region ----
// The straight way is free, and leads past no enemy but the ignored ones. With `checkEnd` none can fire at its end.
bool IsPathSafe(const AIRegionMission& mission, const Unit& unit, const GlobePoint& to,
                const std::vector<Unit*>& ignored, bool checkEnd);
bool CanReachMissionCity(const AIRegionMission& mission, const Unit& unit, int city);
bool IsCityOverwhelmed(const AIRegionMission& mission, int city);
int FindSafeCityForUnit(const AIRegionMission& mission, const Unit& unit);  // the nearest; -1 for none

struct RetreatPoint {
    GlobePoint point;
    int region = -1;
};
// On the border to a friendly neighbour, away from the nearest enemy: just before it, or `across`.
std::optional<RetreatPoint> FindRetreatLanding(const AIRegionMission& mission, const Unit& unit, bool across);
// The mission's forces leave for those of the kept regions that are its neighbours.
void WithdrawFromMission(const AIRegionMission& mission, const std::vector<Region*>& kept);
