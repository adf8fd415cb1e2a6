#pragma once

#include <vector>

#include "ai/missions/mission_set.h"

// The units that missions can draw on.
struct AvailableForces {
    struct Loan {
        Unit* unit = nullptr;
        AIRegionMission* mission = nullptr;  // that has it now
    };
    std::vector<Unit*> free;
    std::vector<Loan> loans;  // from the least important mission on
};

// Measures both sides of every mission and works out which groups each wants.
AvailableForces EvaluateMissionForces(AIMissionSet& set, AIStrategy& strategy);
// Fought whatever the odds: by order, or against a player who has surrendered.
bool IsForcedMission(const AIRegionMission& mission, const AIStrategy& strategy);
