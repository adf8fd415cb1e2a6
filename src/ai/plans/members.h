#pragma once

#include "ai/plans/plan.h"
#include "state/unit_type_list.h"

// ---- Who belongs to a plan ----
void AddMember(AIPlan& plan, Unit& unit);  // chooses the plan's places if it has none; the unit's link is left alone
void RemoveMember(AIPlan& plan, Unit& unit);
bool HasMember(const AIPlan& plan, const Unit* unit);
void PruneDeadMembers(AIPlan& plan);  // also those that are off the map
void PruneMembers(AIPlan& plan);      // a plan that loses its last member forgets its places and targets
void ChooseLeader(AIPlan& plan);
// For a plan that leaves its strategy's list while missions may still point at it.
void ReleaseNodeLists(AIPlan& plan);
// Marks every unit that the plan refers to.
void StampPlanUnits(const AIPlan& plan, int slot, int64_t stamp);

// ---- What it lacks ----
void ClearBuildRequests(AIPlan& plan);
void ReleaseLists(AIPlan& plan);  // also the pending types and the attack targets
void ComputeMissingEntries(AIPlan& plan, bool skipUnavailable);
PlanNeeds ListMissingRequiredEntries(const AIPlan& plan, bool skipUnavailable);
void CollectHostingNeeds(AIPlan& plan);
bool LacksRequiredHosted(const Unit& unit);
// Whether the type would fill one of the missing optional members.
bool TakeOptionalEntry(AIPlan& plan, const UnitType& type, bool erase);
// Takes from both lists what the types cover; true when there was something.
bool ConsumeCoveredEntries(UnitTypeCountList& types, PlanNeeds& needs);

// How the required members that no unit fills would fare with one unit for each entry of a list.
struct EntryMatches {
    int matched = 0;
    int unmatched = 0;
    bool leaderCovered = false;
};
EntryMatches CountEntryMatches(const AIPlan& plan, const UnitTypeCountList& types);

bool ReviewAssembly(AIPlan& plan);  // keeps Assembled up to date, and finds the plan obsolete
// `favoured`: its composition closes a gap in the player's support.
void ComputePriority(AIPlan& plan, bool urgent, bool favoured);
