#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "ai/groups/composition.h"
#include "core/geometry/globe.h"
#include "core/memory/player_set.h"

class UnitWalk;
struct AIPlan;
struct AIRegionMission;
struct AIStrategy;
struct AIStrategyDef;
struct Region;
struct Unit;

// A strategy's bookkeeping of its plans and of the regions that it invades.

AIPlan* FindPlanById(AIStrategy& strategy, int64_t id);
int64_t GetNextPlanId(const AIStrategy& strategy);  // the next free one; they count down from -1
AIPlan& AppendPlan(AIStrategy& strategy, const AIGroupComposition& composition, int planType);
void CreateInitialPlans(AIStrategy& strategy);  // unless it has plans
void LinkParentPlans(AIStrategy& strategy);
// Every unit is in one plan at most, and knows which.
void CheckPlanMembership(AIStrategy& strategy);
// After the points of the map were made anew.
void MarkPlansForRedeployment(AIStrategy& strategy);

// False when the type has to be built first. A plan takes it from the reserve.
bool RequestUnitType(AIStrategy& strategy, UnitType& type, AIPlan* plan);
// Appends the plans that these units, or units aboard them, lead with a type of the role.
void CollectLedPlans(int supportType, std::span<Unit* const> units, std::vector<AIPlan*>& plans);
void CollectLedNuclearPlans(int nuclearType, std::span<Unit* const> units, std::vector<AIPlan*>& plans);
// Where the plans of a composition stand, or are going to.
std::vector<GlobePoint> CollectCompositionPoints(const AIStrategy& strategy, const AIGroupComposition& composition);
// What the player has in reserve of the types that the definition's support tables name.
UnitTypeCountList CollectSupportProduction(const AIStrategyDef& definition, int player, bool defence);

// Frees one plan that travels to the mission's region although it could walk there.
void ReleaseDestinationPlan(AIStrategy& strategy, const AIRegionMission& mission);
// Plans of one composition swap their destinations where that shortens the ways. Leaders that the walk has marked are
// those with a new destination. The first gives the plan that took this one's, or null.
AIPlan* HandOverDestination(AIStrategy& strategy, const UnitWalk& walk, AIPlan& plan);
void ExchangeDestinations(AIStrategy& strategy, const UnitWalk& walk);

// Region -1: the one under the launch. A geostationary type keeps the axis that it is given.
void ChooseSatelliteOrbit(AIStrategy& strategy, int region, const UnitType& type, const GlobePoint& launch, Vec3& axis,
                          float& elevation);

// Approved or forced.
bool IsRegionApproved(const AIStrategy& strategy, int region);
void ApproveInvasion(AIStrategy& strategy, const Region& region);
// An approval is looked at again after some passes of the allocation.
bool IsInvasionApprovalDue(const AIStrategy& strategy, int region);
void CountDownInvasionApproval(AIStrategy& strategy, int region);
void EndRedeploymentFor(AIStrategy& strategy, int region);
void ForgetApprovedRegion(AIStrategy& strategy, int region);
void GiveUpInvasion(AIStrategy& strategy, int region);  // and don't try it again for a while

bool IsPriorityTarget(const AIStrategy& strategy, const Unit* unit);
void SetPriorityTarget(AIStrategy& strategy, uint32_t uid, int64_t tick);
// The players against whom points are chosen.
PlayerSet GetAttackMask(AIStrategy& strategy, bool ownOnly);
