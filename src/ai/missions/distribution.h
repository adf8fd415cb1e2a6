#pragma once

#include <vector>

struct Unit;

// A city or unit that is to be held.
struct GuardedPosition {
    Unit* unit = nullptr;
    float value = 0;
    float need = 0;  // the strength against it; twice as much is sent
};

struct DistributionRules {
    int region = -1;          // only its cities count as covered; -1 any
    bool warPlanner = false;  // the orders go into the units' war plans
    bool anyArea = false;     // units may be sent over the sea
};

// Spreads the forces over the positions, the most valuable first, and sends those that must move: the plans that they
// lead, or with the war planner themselves.
void DistributeForces(const std::vector<GuardedPosition>& positions, const std::vector<Unit*>& forces,
                      const DistributionRules& rules);
