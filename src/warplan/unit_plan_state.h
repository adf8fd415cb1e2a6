#pragma once

#include <cstdint>
#include <vector>

#include "state/missile_list.h"
#include "state/units/order.h"

class VisitStamps;
struct MissileType;
struct Unit;
struct PlayerAISubPlan;
struct WeaponConfig;

// Guests of one type that can leave their host at once.
struct WaveEntry {
    Unit* unit = nullptr;
    MissileList weapons;  // as they were loaded when the wave was made
};
struct LaunchWave {
    float launchTime = 0;  // game time after the first wave of its type
    float reach = 0;       // km, less what it would have flown meanwhile
    std::vector<WaveEntry> entries;
};

// A strike that a plan could make.
struct PlanAssignment {
    Unit* shooter = nullptr;
    Unit* target = nullptr;
    WeaponConfig* config = nullptr;  // null: the loaded weapons
    // Of a guest: its wave, and the end of its host's waves. Good while the computation is kept.
    const LaunchWave* wave = nullptr;
    const LaunchWave* wavesEnd = nullptr;
    float distance = 0;  // km
    float rank = 0;      // the highest is made first
    uint32_t use = 0;    // the same for the strikes of one shooter with one configuration on one type of target
    uint8_t priority = 0;
    bool skipped = false;      // its target had been struck in that pass
    int16_t strikeNumber = 0;  // how many strikes its city had when it was ranked
};

// What the plan that last prepared a unit has in store for it.
struct UnitWarPlanState {
    MissileList ReservedMissiles;
    std::vector<PlanAssignment> Assignments;  // its own and those of its guests
    OrderList PlannedOrders;
    float PlannedTime = 0;                     // game time until the last of them has struck
    const PlayerAISubPlan* Planner = nullptr;  // that prepared it; only compared, for it may be gone
    bool Highlight = false;
};

void JoinWarPlan(Unit& unit, const PlayerAISubPlan& planner);  // with a fresh state

// For the map. Marks the attacking types of the plan that is open or under the mouse and gives its slot, -1 for none.
int MarkOpenPlanAttackerTypes(VisitStamps& stamps);
// The editor highlights the units of its plan in every frame; the map shows their targets and clears the mark.
bool IsHighlightedByPlan(const Unit& unit);
void ClearPlanHighlight(Unit& unit);
const MissileType* ChooseLongestRangeWeaponForUnit(const Unit& unit, const Unit* target);
