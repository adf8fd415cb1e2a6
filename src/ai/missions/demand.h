#pragma once

#include <cstdint>
#include <list>
#include <unordered_set>
#include <vector>

#include "ai/missions/mission_set.h"

// A group that the strategy should have a plan for.
struct DemandEntry {
    const AIGroupComposition* Composition = nullptr;
    bool Required = false;
    bool Spread = false;  // a plan of any own region may meet it, as for a fight abroad
    int32_t Level = 0;    // becomes the plan's BuildCount
    int32_t Region = -1;
};
using DemandList = std::list<DemandEntry>;

// The most pressing wishes of the missions. `byRegion` has a list for each of the own regions.
void CollectCompositionDemand(const AIMissionSet& set, const std::vector<Region*>& ownRegions,
                              std::vector<DemandList>& byRegion, DemandList& global);
void AddTypeTableDemand(AIMissionSet& set, int player, DemandList& demand);  // the nuclear forces

// Never walked, as its order differs from run to run.
using CompositionSet = std::unordered_set<const AIGroupComposition*>;
// Bits of the support types that missions lack badly. `favoured`, if given, gets the compositions that would help most.
uint32_t ChooseLackingSupport(AIMissionSet& set, const AIStrategy& strategy, CompositionSet* favoured);
