#pragma once

#include <vector>

#include "ai/missions/mission_set.h"
#include "state/unit_type_list.h"

// ---- The planning cycle, on the working set, in this order ----
// Lets the world go on in between when it is wanted.
void BuildUnitTrees(AIStrategy& strategy);
void EnumerateRegionMissions(AIMissionSet& set, AIStrategy& strategy);
void FreeUnitTrees(AIStrategy& strategy);
// Gives the types that would have to be built first, because they produce what the missions want.
UnitTypeCountList AllocateMissionForces(AIMissionSet& set, AIStrategy& strategy);

// ---- The plan step, on the current set. Each is skipped while another one runs ----
// Serves the missions' requests; what they take leaves both lists.
void AssignPlansToMissions(AIMissionSet& set, AIStrategy& strategy, UnitTypeCountList& reserve,
                           std::vector<Unit*>& freeUnits);
void TakeOptionalsFromExisting(AIMissionSet& set, AIStrategy& strategy);
void MergePlansWithSameDestination(AIMissionSet& set, AIStrategy& strategy);

// ---- The think step ----
void SpreadLeadersOverCities(AIMissionSet& set, AIStrategy& strategy);
