/*
 * Gives a large set of planning, plan and transport functions bodies that only call UNBUILT().
 * Where a result is due, a value-initialised one follows: false, 0, null or an empty container. No
 * body reads its arguments, which is why they are unnamed, and none writes to them, so output
 * parameters keep what the caller put there. The signatures must match the included headers
 * exactly, or a new overload arises and the declared function stays undefined.
 */
#include "ai/mission_demand.h"
#include "ai/mission_distribution.h"
#include "ai/mission_invasion.h"
#include "ai/mission_planning.h"
#include "ai/mission_priority.h"
#include "ai/mission_record.h"
#include "ai/mission_set.h"
#include "ai/mission_support_names.h"
#include "ai/plan_creation.h"
#include "ai/plan_members.h"
#include "ai/plan_missile_counts.h"
#include "ai/plan_points.h"
#include "ai/plan_strikes.h"
#include "ai/plan_supply.h"
#include "ai/plan_targets.h"
#include "ai/plan_text.h"
#include "ai/plan_update.h"
#include "ai/transport_options.h"
#include "ai/transport_order.h"
#include "ai/transport_reach.h"
#include "ai/transport_requests.h"
#include "core/unbuilt.h"

void CollectCompositionDemand(const AIMissionSet&, const std::vector<Region*>&, std::vector<DemandList>&, DemandList&) {
    UNBUILT();
}
void AddTypeTableDemand(AIMissionSet&, int, DemandList&) { UNBUILT(); }
// An empty mask: no support type has its bit set, and the composition set isn't filled.
uint32_t ChooseLackingSupport(AIMissionSet&, const AIStrategy&, CompositionSet*) {
    UNBUILT();
    return {};
}
void DistributeForces(const std::vector<GuardedPosition>&, const std::vector<Unit*>&, const DistributionRules&) {
    UNBUILT();
}
// The result is false, and neither the list of missions nor the mask passed by reference is
// changed.
bool ChooseInvasionTargets(const AIMissionSet&, bool, AIStrategy&, RegionFlags, std::vector<AIRegionMission*>&,
                           uint32_t&) {
    UNBUILT();
    return {};
}
bool CanInvadeNow(const AIRegionMission&, AIStrategy&) {
    UNBUILT();
    return {};
}
void ForceRedeployForInvasion(const AIRegionMission&) { UNBUILT(); }
void DeclareWarOnInvasionTargets(const AIMissionSet&, int) { UNBUILT(); }
// The result is 0, not a neutral 1, so a caller that multiplies by it gets 0.
float GetKeepFactor(const AIRegionMission&) {
    UNBUILT();
    return {};
}
// unit_trees.cpp defines this function and FreeUnitTrees with the same signatures. A program can
// link only one definition of each.
void BuildUnitTrees(AIStrategy&) { UNBUILT(); }
void EnumerateRegionMissions(AIMissionSet&, AIStrategy&) { UNBUILT(); }
void FreeUnitTrees(AIStrategy&) { UNBUILT(); }
// The list is empty, so a caller that goes through the returned stock has nothing to hand out.
UnitTypeCountList AllocateMissionForces(AIMissionSet&, AIStrategy&) {
    UNBUILT();
    return {};
}
void AssignPlansToMissions(AIMissionSet&, AIStrategy&, UnitTypeCountList&, std::vector<Unit*>&) { UNBUILT(); }
void TakeOptionalsFromExisting(AIMissionSet&, AIStrategy&) { UNBUILT(); }
void MergePlansWithSameDestination(AIMissionSet&, AIStrategy&) { UNBUILT(); }
void SpreadLeadersOverCities(AIMissionSet&, AIStrategy&) { UNBUILT(); }
float GetMissionNeed(const AIRegionMission&, int) {
    UNBUILT();
    return {};
}
float GetAttackNeed(const AIRegionMission&, int) {
    UNBUILT();
    return {};
}
// A comparison that is false for every pair is still a valid order for sorting: all missions count
// as equal, and a stable sort leaves them as they were.
bool CompareMissionsByNeed(const AIRegionMission&, int, const AIRegionMission&) {
    UNBUILT();
    return {};
}
bool CompareAttackMissions(const AIRegionMission&, int, const AIRegionMission&) {
    UNBUILT();
    return {};
}
// The matching in supply.cpp calls a function of this name and signature. With false as the answer
// no lender outranks a mission, and a loan that serves any support type is refused to missions
// other than defence and invasion.
bool CompareMissionPriority(const AIRegionMission&, int, const AIRegionMission&) {
    UNBUILT();
    return {};
}
int GetMissionCoverState(const AIRegionMission&) {
    UNBUILT();
    return {};
}
bool IsAuxiliaryMerged() {
    UNBUILT();
    return {};
}
bool CannotBeKept(const AIRegionMission&) {
    UNBUILT();
    return {};
}
int CountUnits(const MissionSide&, int, bool, int) {
    UNBUILT();
    return {};
}
int CountSideUnitsInRegion(const AIRegionMission&, const MissionSide&) {
    UNBUILT();
    return {};
}
// Value-initialised, so plain members without an initialiser of their own are zero.
ForceTotals GetForceTotals(const AIRegionMission&) {
    UNBUILT();
    return {};
}
bool IsPointNearNeedyCity(const AIRegionMission&, const GlobePoint&, const UnitType*) {
    UNBUILT();
    return {};
}
void MarkUnits(const MissionSide&, int, int64_t) { UNBUILT(); }
// An empty list makes loops over the missions, such as the one in MatchMissionSupplies, run zero
// times.
std::vector<AIRegionMission*> ListMissions(const AIMissionSet&) {
    UNBUILT();
    return {};
}
void PruneAfterOwnerChange(AIMissionSet&, int) { UNBUILT(); }
RegionFlags MarkMissionRegions(const AIMissionSet&) {
    UNBUILT();
    return {};
}
bool IsRegionOwnerInMask(int, uint32_t) {
    UNBUILT();
    return {};
}
// The result is null and the float passed by reference isn't set, so a caller must test the
// pointer before it uses either.
AIRegionMission* FindStagingMission(const AIMissionSet&, const AIRegionMission&, float&) {
    UNBUILT();
    return {};
}
void SignalReleasedPlans(const AIMissionSet&, AIStrategy&) { UNBUILT(); }
bool NuclearNeedsMet(const AIMissionSet&, const AIStrategy&) {
    UNBUILT();
    return {};
}
void StampMissionUnits(const AIMissionSet&, int, int64_t) { UNBUILT(); }
// This and CheckCompositionSupportTypes also have definitions in support_names.cpp; the rule of
// one definition per program holds for them as well.
void RegisterAITypeConstants(Parser&) { UNBUILT(); }
void CheckCompositionSupportTypes() { UNBUILT(); }
void CreatePendingUnits(AIPlan&, bool) { UNBUILT(); }
// By the header, false tells the caller that the plan has no place to deploy.
bool CreateUnitAtDeployment(AIPlan&, UnitType&, bool) {
    UNBUILT();
    return {};
}
void AddMember(AIPlan&, Unit&) { UNBUILT(); }
void RemoveMember(AIPlan&, Unit&) { UNBUILT(); }
bool HasMember(const AIPlan&, const Unit*) {
    UNBUILT();
    return {};
}
void PruneDeadMembers(AIPlan&) { UNBUILT(); }
void PruneMembers(AIPlan&) { UNBUILT(); }
void ChooseLeader(AIPlan&) { UNBUILT(); }
void ReleaseNodeLists(AIPlan&) { UNBUILT(); }
void StampPlanUnits(const AIPlan&, int, int64_t) { UNBUILT(); }
void ClearBuildRequests(AIPlan&) { UNBUILT(); }
void ReleaseLists(AIPlan&) { UNBUILT(); }
void ComputeMissingEntries(AIPlan&, bool) { UNBUILT(); }
// No entries means no gaps: a caller such as CollectDemands then gets demands from the wanted
// groups only.
PlanNeeds ListMissingRequiredEntries(const AIPlan&, bool) {
    UNBUILT();
    return {};
}
void CollectHostingNeeds(AIPlan&) { UNBUILT(); }
int GetHostingNeedLevel(const AIPlan&) {
    UNBUILT();
    return {};
}
bool TakeOptionalEntry(AIPlan&, const UnitType&, bool) {
    UNBUILT();
    return {};
}
// Both lists stay as long as they were, and false is returned.
bool ConsumeCoveredEntries(UnitTypeCountList&, PlanNeeds&) {
    UNBUILT();
    return {};
}
EntryMatches CountEntryMatches(const AIPlan&, const UnitTypeCountList&) {
    UNBUILT();
    return {};
}
bool IsAssembled(AIPlan&) {
    UNBUILT();
    return {};
}
void ComputePriority(AIPlan&, bool, bool) { UNBUILT(); }
int32_t CountPlayerMissilesSelected(int) {
    UNBUILT();
    return {};
}
int32_t CountPlayerMissilesOfClass(int, int) {
    UNBUILT();
    return {};
}
int32_t CountPlayerMissilesOfType(int, const MissileType&) {
    UNBUILT();
    return {};
}
// An empty tally, in line with the counts of 0 that the neighbouring functions return.
MissileList TallyPlayerMissilesSelected(int) {
    UNBUILT();
    return {};
}
int32_t CountPlansMissingMissileClass(int, int) {
    UNBUILT();
    return {};
}
int32_t CountPlansMissingMissileType(int, const MissileType&) {
    UNBUILT();
    return {};
}
void ChoosePoints(AIPlan&) { UNBUILT(); }
// Null stands for no point. The plan isn't touched, so a point that it already has stays.
const AIPoint* ChooseDeploymentPoint(AIPlan&, int) {
    UNBUILT();
    return {};
}
void ClearPoints(AIPlan&) { UNBUILT(); }
// The point isn't written, so its content after the call is whatever the caller gave it.
bool PlacePointNear(const AIPlan&, const UnitType&, const GlobePoint&, int, GlobePoint&) {
    UNBUILT();
    return {};
}
const AIPoint* CollectAIPointsWithFallback(int, int, uint32_t, bool, bool) {
    UNBUILT();
    return {};
}
void SynchroniseStrikes(int) { UNBUILT(); }
void RefillFromStock(AIPlan&, MissileList&) { UNBUILT(); }
void CollectMissileNeeds(const AIPlan&, MissileList&, bool) { UNBUILT(); }
void CollectSupplyNeeds(const AIPlan&, MissileList&) { UNBUILT(); }
void CollectLeaderSupply(const AIPlan&, MissileList&) { UNBUILT(); }
// Neither the stock nor the requests shrink, so calling it again changes nothing.
bool SubtractStockFromRequests(MissileList&, MissileList&) {
    UNBUILT();
    return {};
}
void SubtractLoadedFromRequests(const Unit&, MissileList&) { UNBUILT(); }
// A null configuration, which has to be tested before it is dereferenced.
WeaponConfig* ChooseWeaponConfigForPlayer(UnitType&, int) {
    UNBUILT();
    return {};
}
AttackChoice ChooseAttacker(const AIPlan&, const Unit&, Unit*) {
    UNBUILT();
    return {};
}
AttackChoice ScoreTarget(const AIPlan&, const Unit&) {
    UNBUILT();
    return {};
}
float WeightAttackScore(float, float, float, int, int) {
    UNBUILT();
    return {};
}
void CollectAttackTargets(AIPlan&) { UNBUILT(); }
float DistanceFromUnit(const AIPlan&, const Unit&) {
    UNBUILT();
    return {};
}
bool IsAtTarget(const AIPlan&, const Unit*) {
    UNBUILT();
    return {};
}
bool MayAttack(const AIPlan&, const Unit&, const Unit*) {
    UNBUILT();
    return {};
}
bool HasAttackers(const Unit*) {
    UNBUILT();
    return {};
}
void WritePlan(const AIPlan&, FileStruct&) { UNBUILT(); }
// Null is also the header's answer for an unknown composition. The parser isn't moved on, so the
// text of the plan is still ahead of it.
std::unique_ptr<AIPlan> ReadPlan(AIStrategy&, Parser&, int) {
    UNBUILT();
    return {};
}
// By the header, false means that one of the plan's places is gone.
bool ResolveReferences(AIPlan&) {
    UNBUILT();
    return {};
}
void UpdateAIPlan(AIPlan&, const PlanSituation&) { UNBUILT(); }
// The optional is empty, which differs from an option whose values are all zero: has_value() is
// false and there is nothing to read.
std::optional<TransportOption> EstimateTransportOption(AIPlan&, AIPlan&) {
    UNBUILT();
    return {};
}
float EstimateAircraftWait(float, const AIPlan&, UnitType&, float) {
    UNBUILT();
    return {};
}
void UpdateAirOptionWait(TransportOption&) { UNBUILT(); }
bool CheckTransportOption(const TransportOption&) {
    UNBUILT();
    return {};
}
void CommitTransportOption(const TransportOption&) { UNBUILT(); }
// False for any carrier and any list of plans, an empty list included.
bool CheckCarrierCapacityForPlans(const AIPlan*, const std::vector<AIPlan*>&) {
    UNBUILT();
    return {};
}
bool IsTransportOrderPending(const TransportOrder&) {
    UNBUILT();
    return {};
}
void UpdateTransportOrderAreas(TransportOrder&) { UNBUILT(); }
void DetachTransportOrder(TransportOrder&) { UNBUILT(); }
bool IsCargoAtBoardingPoint(const TransportOrder&) {
    UNBUILT();
    return {};
}
bool IsCarrierAtBoardingPoint(const TransportOrder&) {
    UNBUILT();
    return {};
}
bool RequestTransport(AIPlan&, const GlobePoint&, bool) {
    UNBUILT();
    return {};
}
void CancelCargoTransport(AIPlan&) { UNBUILT(); }
// Null, as for a plan that nothing carries.
AIPlan* GetCarrierPlan(const AIPlan&) {
    UNBUILT();
    return {};
}
void WriteTransportQueue(const AIStrategy&, FileStruct&) { UNBUILT(); }
// Nothing is read, so the strategy's queue and the parser's position stay as they are.
void ReadTransportQueue(AIStrategy&, Parser&) { UNBUILT(); }
void UpdateCarrierReachTable(CarrierReachTable&, int) { UNBUILT(); }
void FillTransportRequest(TransportRequest&, const AIStrategy&, const RegionFlags&) { UNBUILT(); }
void BuildTransportTasks(const std::vector<TransportRequest>&, TransportJob&) { UNBUILT(); }
// Since no job is ever due by this answer, a caller that waits for it to turn true would wait
// without end.
bool IsTransportJobDue(const TransportJob&) {
    UNBUILT();
    return {};
}
void ArmTransportJob(TransportJob&) { UNBUILT(); }
// The job is taken by reference and left unchanged, so it remains the caller's.
void QueueTransportJob(int, TransportJob&) { UNBUILT(); }
