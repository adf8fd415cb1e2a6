#pragma once

#include <cstdint>
#include <vector>

#include "ai/plans/plan.h"
#include "core/memory/player_set.h"

struct AIMissionSet;
struct TargetCandidate;

// The large steps of a computer player's thought, in the order in which they run.

// ---- Planning thread ----
// The planning pass begins a cycle when one is due, and gives true then; the others move the mission sets on.
bool RunPlanningCycle(AIStrategy& strategy, bool planningPass);
void PrepareMissionSet(AIStrategy& strategy);
// Makes the plans that the definition and the missions ask for, and retires those that nobody wants.
void PlanGroups(AIStrategy& strategy, AIMissionSet& set);

// ---- Main thread, once a tick ----
void Think(AIStrategy& strategy);
// What the world has told the strategy from other threads.
void ReactToRegionNews(AIStrategy& strategy);
struct PlanReadiness {
    bool invasion = true, nuclear = true, defence = true;
};
PlanReadiness ReviewPlans(AIStrategy& strategy);
void UpdateApprovedInvasions(AIStrategy& strategy, bool mayBegin);

// ---- Strategy thread, then main thread ----
std::vector<TargetCandidate> PreselectTargets(AIStrategy& strategy);
void SelectTargets(AIStrategy& strategy, std::vector<TargetCandidate>& candidates);

// ---- Strategy thread ----
void RunPlanJob(AIStrategy& strategy);
// Hands idle units and the reserve to plans and missions.
void AllocateForces(AIStrategy& strategy);

// A plan's lists of needs: 0 what is missing, 1 and 2 guests that it lacks more and more badly.
constexpr int PlanNeedLevels = 3;
PlanNeeds& NeedsOfLevel(AIPlan& plan, int level);
void RecomputeNeeds(AIPlan& plan, bool availableOnly);
struct PlanNeedEntry {
    AIPlan* plan = nullptr;
    int level = 0;
};
using PlanBuckets = std::vector<std::vector<PlanNeedEntry>>;  // by priority
// Works out the needs and priorities of the plans that can be built for.
PlanBuckets CollectPlansByPriority(AIStrategy& strategy, bool nuclearStage);

// ---- Main thread ----
void ChooseProduction(AIStrategy& strategy);
// The first plan that lacks spare missiles, required ones before optional ones; null for none.
const AIPlan* FindPlanNeed(const AIStrategy& strategy, bool warStart);
