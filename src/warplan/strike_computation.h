#pragma once

#include <atomic>
#include <stop_token>
#include <vector>

#include "warplan/sub_plan.h"
#include "warplan/unit_plan_state.h"

// An attacker as it was when the sub-plan was prepared.
struct WaveHandle {
    Unit* unit = nullptr;
    MissileList weapons;
    std::vector<LaunchWave> waves;
    bool mayMove = false;  // towards a target that is out of range
};

// Which attacker could strike which target. The planner's thread works on this record alone, so the player may go on
// editing the sub-plan, or delete it.
struct StrikeComputation {
    // Given by the main thread.
    SubPlanSettings settings;
    std::vector<Unit*> targets;
    std::vector<WaveHandle> ArmedSnapshots;    // can fire at some target themselves
    std::vector<WaveHandle> CarrierSnapshots;  // only their guests can
    bool otherWeaponsWouldDo = false;          // when nobody can: with others than those that are loaded
    bool sparesBesieged = false;               // some that would else be targets
    bool CancelRequested = false;              // under a PlanWorldHold; no unit is looked at afterwards

    // The result, the best first; the main thread's once it is done.
    std::vector<PlanAssignment> FirstAssignments;   // from where the attackers stand
    std::vector<PlanAssignment> SecondAssignments;  // of those that must move for it
    uint32_t useCount = 0;                          // of the first ones
    bool lacksMissiles = false;                     // for a target in reach; looked for until there is a strike
    bool weaponsBanned = false;                     // likewise: nothing else would do
    bool tooNear = false;                           // some target, for some weapon
    bool interrupted = false;                       // without a result, for the thread was stopped
    std::atomic<bool> done = false;

    std::vector<const Unit*> ListGuests() const;
};

// On the planner's thread. When it is cancelled or stopped it is done without a result.
void ComputeStrikes(StrikeComputation& computation, std::stop_token stop);

// Near targets and many victims rank high. `population` is what the target has, if it is a city.
float RankAssignment(const PlanAssignment& strike, int population);
