#pragma once

#include <vector>

struct PlanAssignment;
struct PlayerAISubPlan;
struct StrikeComputation;

// Of the ranked strikes, those that can really be made go into the Assignments of their shooters, or of the shooters'
// carriers.
void SelectLaunches(PlayerAISubPlan& subPlan, const StrikeComputation& computation);
// Each shooter moves against one target.
void SelectMoveStrikes(const PlayerAISubPlan& subPlan, const std::vector<PlanAssignment>& strikes);
