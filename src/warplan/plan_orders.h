#pragma once

struct PlayerAISubPlan;

// A computed sub-plan becomes the planned orders of its attackers, and these become their orders.

void PlanOccupation(const PlayerAISubPlan& subPlan);
void ApplyComputation(PlayerAISubPlan& subPlan);  // also gives it its Duration
void SendPlannedOrders(const PlayerAISubPlan& subPlan);
bool AreStrikesBanned(const PlayerAISubPlan& subPlan);  // all of them, at this moment
