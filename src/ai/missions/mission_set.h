#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "ai/missions/mission.h"
#include "ai/plans/update.h"

struct NuclearBalance;
struct PlayerNuclearBalance;

using MissionList = std::vector<std::unique_ptr<AIRegionMission>>;

// All missions of a computer player, as one planning cycle saw them.
struct AIMissionSet {
    PlayerSet TargetMask;           // threaten the own regions that they enter; their regions are targets
    PlayerSet SecondaryMask;        // their regions count too, but for less
    PlayerSet HostileMask;          // may be invaded
    PlayerSet NuclearEdgeMask;      // have no answer to the player's nuclear forces
    uint32_t FreeSupportTypes = 0;  // that units without a task serve

    MissionList DefendMissions;
    MissionList InvadeMissions;
    MissionList GuardMissions;
    MissionList AttackMissions;
    std::shared_ptr<NuclearBalance> TypeTable;

    // No longer in use, but kept as long as somebody may point at them.
    std::vector<std::unique_ptr<AIPlan>> Plans;
    MissionList PrunedMissions;
};

std::vector<AIRegionMission*> ListMissions(const AIMissionSet& set);  // in the order of the four lists
void PruneAfterOwnerChange(AIMissionSet& set, int player);
RegionFlags MarkMissionRegions(const AIMissionSet& set);  // those that are defended or invaded
// The guarded coast on the same sea that is nearest to the mission's region; the distance is an angle.
AIRegionMission* FindStagingMission(const AIMissionSet& set, const AIRegionMission& mission, float& distance);
// Asks the strategy for new missions when one of them holds a plan that was retired.
void SignalReleasedPlans(const AIMissionSet& set, AIStrategy& strategy);

const PlayerNuclearBalance* FindNuclearBalance(const AIMissionSet& set, int against);  // null when there is none
float GetWantedNuclearShare(const AIStrategy& strategy, int nuclearType);
bool NuclearNeedsMet(const AIMissionSet& set, const AIStrategy& strategy);

// Marks every unit that the missions refer to.
void StampMissionUnits(const AIMissionSet& set, int slot, int64_t stamp);
