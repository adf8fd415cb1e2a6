#pragma once

#include <cstdint>
#include <vector>

#include "ai/missions/mission_set.h"

struct AISupportRow;

// Which regions to invade now, but for those marked in `skipped`. False when the player had better not begin anything.
// `lowSupport` gains the support types for lack of which missions must wait.
bool ChooseInvasionTargets(const AIMissionSet& set, bool mayBegin, AIStrategy& strategy, RegionFlags skipped,
                           std::vector<AIRegionMission*>& chosen, uint32_t& lowSupport);
bool CanInvadeNow(const AIRegionMission& mission, AIStrategy& strategy);
// Frees the plans in and around the region for its invasion.
void ForceRedeployForInvasion(const AIRegionMission& mission);
// On the owners of invaded regions in which main forces stand.
void DeclareWarOnInvasionTargets(const AIMissionSet& set, const AIStrategy& strategy);
// The share of its support that a mission needs: less for one that is far stronger. 0.25 to 1.
float GetKeepFactor(const AIRegionMission& mission);
// The enemy's strength in a support type, and in those that the row answers with it.
float GetOpposingStrength(const AIRegionMission& mission, int supportType, const AISupportRow& row);
bool MayUseNuclearEdge(const AIMissionSet& set, const AIStrategy& strategy, int against);
