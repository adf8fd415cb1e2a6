#pragma once

#include <array>
#include <cstdint>

#include "ai/plans/plan.h"
#include "state/map/region.h"

using RegionFlags = std::array<uint8_t, MaxRegions>;  // by region index

// What the strategy's last think step found.
struct PlanSituation {
    bool attack = false;      // an attack has been launched
    bool inPosition = false;  // the nuclear forces stand ready
    bool regroup = false;     // an invasion is about to begin: stray attacks are called off
    PlayerSet hostileMask;    // players whose units may be engaged
    RegionFlags fronts{};     // regions that are defended or invaded
};

// A plan's own behaviour, once in each think cycle. Only for plans with members.
void UpdateAIPlan(AIPlan& plan, const PlanSituation& situation);
