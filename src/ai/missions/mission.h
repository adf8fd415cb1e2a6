#pragma once

#include <cstdint>
#include <vector>

#include "ai/plans/plan.h"

struct AIGroupEntry;
struct AIRegionMission;
struct AIStrategyDef;
struct Region;

enum MissionKind : int32_t { DefendMission = 0, InvadeMission = 1, GuardMission = 2, AttackMission = 3 };

// The units within reach of a city.
struct CityThreat {
    float Strength = 0;
    std::vector<Unit*> Units;
};

// The forces of one side that count for a region. Lists by support type have the main force first.
struct MissionSide {
    MissionSide();

    std::vector<CityThreat> CityThreats;        // in the order of the region's cities
    std::vector<std::vector<Unit*>> TypeUnits;  // of the main force those that belong to the region and stand in it
    std::vector<Unit*> TransitUnits;            // stand in it, but belong elsewhere
    std::vector<Unit*> AwayUnits;               // belong to it, but stand elsewhere
    std::vector<Unit*> NearbyUnits;             // can reach it from next door
    std::vector<float> TypeStrength;
    float AwayStrength = 0;
    float NearbyStrength = 0;
    std::vector<float> TotalStrength;
    std::vector<int32_t> UnitCount;
    int32_t ProducerCount = 0;  // units in the region that build main forces

    const std::vector<Unit*>& MainForce() const { return TypeUnits[0]; }
    std::vector<Unit*> AllMainForces() const;  // of the four lists
};

// A unit, or a type in the reserve, that could fill a place in one of a mission's groups.
struct MemberRequest {
    UnitType* WantedType = nullptr;
    int32_t Count = 1;
    Unit* Candidate = nullptr;  // null: from the reserve
    AIPlan* Plan = nullptr;     // the candidate's
    Unit* Producer = nullptr;   // who builds the type, or would carry the candidate
    float TravelTime = 0;
    int32_t DefenceRow = -1;  // the defence group and asset that it is to cover
    int32_t DefenceColumn = -1;
    AIRegionMission* SourceMission = nullptr;  // that would lose the candidate
    // Into PresentPlans, and beyond its end into the wanted groups and the wanted support groups.
    int32_t Slot = -1;
    const AIGroupEntry* SlotComposition = nullptr;  // null for a gap in a present plan
    std::vector<MemberRequest> Nested{};            // others that would do
};

struct CityNeed {
    int32_t city = 0;  // position in the region's list
    float need = 0;
};

using WantedGroupList = std::vector<const AIGroupEntry*>;

// What a computer player wants of one region, and what both sides have there.
struct AIRegionMission {
    AIRegionMission();

    int32_t Kind = GuardMission;
    const AIStrategyDef* StrategyDef = nullptr;
    ::Region* Region = nullptr;
    int32_t Opponent = 0;
    MissionSide EnemySide;
    MissionSide OwnSide;
    bool Reachable = false;
    bool Coastal = false;
    bool Isolated = false;  // only to be reached over the sea
    bool Defensive = false;
    AIRegionMission* StagingMission = nullptr;  // the own coast from which it is reached
    float KeepRatio = 0;                        // own strength against the enemy's
    float Weight = 0;
    int32_t Urgent = 0;  // 1 for the first mission to lack strength

    // By support type.
    std::vector<float> AssignedStrength;  // of those that the running pass has sent
    std::vector<float> NeededStrength;
    std::vector<float> WantedStrength;
    std::vector<float> PresentStrength;
    std::vector<float> OwnShare;  // of what is wanted

    bool Dirty = true;  // its leaders must be spread over the cities again
    bool AttackApproved = false;
    WantedGroupList WantedGroups;
    WantedGroupList WantedOptionalGroups;
    WantedGroupList WantedSupportGroups;
    WantedGroupList WantedOptionalSupportGroups;
    std::vector<MemberRequest> PendingRequests;
    std::vector<MemberRequest> ActiveRequests;  // of the support type being served; the last comes first
    std::vector<AIPlan*> PresentPlans;
    std::vector<AIPlan*> SlotPlans;  // for the wanted groups; null until there is one
    std::vector<Unit*> ChosenUnits;
    std::vector<CityNeed> CityNeeds;
};

bool CannotBeKept(const AIRegionMission& mission);
int CountUnits(const MissionSide& side, int supportType, bool withAuxiliary, int player);
int CountSideUnitsInRegion(const AIRegionMission& mission, const MissionSide& side);
struct ForceTotals {
    float own = 0, enemy = 0;
};
ForceTotals GetForceTotals(const AIRegionMission& mission);
bool IsPointNearNeedyCity(const AIRegionMission& mission, const GlobePoint& point, const UnitType* type);
// Each marks units with all that they carry; of a side the main forces.
void MarkHostedUnits(const Unit& unit, int slot, int64_t stamp);
void MarkUnits(const MissionSide& side, int slot, int64_t stamp);
