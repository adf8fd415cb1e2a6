#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "ai/diplomacy/offer_outcomes.h"
#include "ai/groups/defence.h"
#include "ai/map/blocked_zones.h"
#include "ai/missions/approval.h"
#include "ai/missions/unit_trees.h"
#include "ai/plans/plan.h"
#include "ai/transport/job.h"
#include "ai/transport/order.h"
#include "ai/transport/reach.h"
#include "core/memory/by_player.h"
#include "core/threads/relaxed.h"
#include "state/player.h"

class FileStruct;
struct AIMissionSet;
struct AIStrategyDef;

// An attack that one of the plans could make.
struct TargetCandidate : AITargetEntry {
    bool isExplicit = false;  // the target was named, has attacked, or stands in the way
    uint8_t timesTargeted = 0;
};

// One thought of a computer player, handed from thread to thread. Its phase tells who has it.
struct AIStrategyJob {
    enum Phase : int32_t {
        Idle,
        Planning,  // these two: the planning thread
        Waiting,
        Deciding,      // main thread
        Preselection,  // strategy thread
        Selection,
        Selecting,  // main thread
        PlanUpdate,
        UpdatingPlans,  // strategy thread
        Production,     // main thread
    };
    Relaxed<Phase> phase = Idle;
    Relaxed<int32_t> countdown = 0;  // ticks until the next decision

    // What was decided.
    PlayerSet attackers;  // who may be attacked
    PlayerSet cityAttackMask;
    PlayerSet globalAttackMask;
    PlayerSet priorityTargetOwners;
    bool globalAttack = false;
    bool nuclearForcesReady = false;
    bool warStart = false;
    bool invasionGo = false;
    bool forcedInvasion = false;
    std::vector<Unit*> priorityTargets;
    std::vector<TargetCandidate> candidates;
    PlayerSet spared;  // have made peace or become partners since the missions were made: what speaks of them is void

    // One of the threads has begun with the plans, and may be paused in the middle.
    bool IsUnderWay() const { return phase == Planning || phase == UpdatingPlans; }
};

enum class PlanningState { Fresh, Idle, BuildingTrees, SetWanted, BuildingSet, SetBuilt, PlanningOnSet, Planned };

struct PriorityTarget {
    uint32_t uid = 0;
    int64_t tick = 0;  // when it was named
};

// A limited attack on a player with whom there is no war.
struct AttackInfo {
    bool active = false;
    int64_t Start = 0, Finish = 0;
    float EP = 0, MP = 0;  // the scores of the enemy and of the player at the start
};

// Help for a war economy. Nothing begins one any more: old saves bring it, and it ends with the next decisions.
struct WartimeEconomy {
    bool active = false;
    int64_t Start = 0;
    PlayerSet WhoHelps;
    int32_t Region = -1;
    int32_t Against = -1;
    int64_t LTT = 0;  // the tick of the last help with research
};

// What has happened to regions since the strategy last looked.
struct RegionNews {
    std::vector<int32_t> invaded;  // own ones that troops of others have entered
    std::vector<int32_t> gained;
    bool lostRegions = false;
    PlayerSet playersAtPeace;  // their regions are no targets any more
};

// A computer player's memory between its turns. Only one thread thinks at a time, and never while the reference world
// is stepped; what scripts change from beside is atomic or behind a lock.
struct AIStrategy {
    int32_t player = -1;
    const AIStrategyDef* definition = nullptr;
    std::vector<std::unique_ptr<AIPlan>> Plans;

    // What others ask for stands in the player.
    PlayerSet ForceGlobalAttackBitscale;
    PlayerSet LimitedAttackBitscale;
    uint32_t DisabledWeaponCategoriesBitscale = 0;
    PlayerSet BlockedInvasionBitscale;

    std::vector<int32_t> ForcedInvasionRegion;
    std::vector<int32_t> ForcedDefenceRegion;
    std::vector<InvasionApproval> ApprovedForInvasion;  // by region
    ByPlayer<::AttackInfo> AttackInfo;
    bool WasGlobalAttack = false;
    ::WartimeEconomy WartimeEconomy;

    BlockedZoneList airDefenceZones, missileDefenceZones;
    bool zonesChanged = false;
    Relaxed<uint32_t> obsoleteZoneTypes = 0;  // that the zones are to forget
    std::vector<DefenceCache> defenceCaches;  // by defence group

    AIStrategyJob job;
    PlanningState planningState = PlanningState::Fresh;
    Relaxed<int64_t> nextPlanningTick = 0;
    Relaxed<bool> replanRequested = true;
    Relaxed<bool> weaponListsStale = true;
    bool reassignReserve = false;  // the next allocation offers the whole reserve to the plans
    std::vector<UnitTreeNode> UnitTrees;

    // The previous set lives on for one cycle, for those who still hold it.
    std::shared_ptr<AIMissionSet> CurrentMissionSet, WorkingMissionSet, PreviousMissionSet;
    mutable std::mutex missionSetLock;
    AIMissionSet& GetMissionSet() const;
    std::mutex missionWorkLock;  // only tried, by the passes that move units between plans and missions

    std::list<TransportOrder> TransportQ;
    mutable std::recursive_mutex transportLock;  // also of the plans' lists of orders
    ::TransportJob TransportJob;
    ::CarrierReachTable CarrierReachTable;
    AICompositionList wantedCarriers;
    std::map<int32_t, int64_t> givenUpInvasions;  // when the region may be tried again

    // Production is shared between two stages: conventional forces, and nuclear ones.
    int32_t CurrentBuildStage = 0;
    std::array<float, 2> buildStagePoints{};
    bool InitialPointsDistributed = false;
    std::vector<UnitType*> wantedUnitTypes;
    uint32_t PrioritizeDefenceBuildBitscale = 0;  // support types
    uint32_t PrioritizeNuclearBuildBitscale = 0;  // nuclear types

    std::vector<int32_t> activeConditions;  // into StrategyConditions, ascending

    // What any thread may tell the strategy.
    mutable std::mutex newsLock;
    std::vector<Technology*> attackedWithQueue, enemyHasQueue;
    std::vector<PriorityTarget> PriorityTargets;
    RegionNews news;

    AIDiplomacy diplomacy;

    // With a name the definition of that name, if it exists; else one is drawn.
    void Init(int ofPlayer, const std::string& definitionName);
};

inline Player& NationOf(const AIStrategy& strategy) { return PlayerTable[strategy.player]; }

// Plans are made anew, and the next thought begins, at once.
void RequestPlanning(AIStrategy& strategy);  // the next pass plans anew
void RequestReplan(AIStrategy& strategy);    // and the next decision won't wait either

// Null for a player without one.
AIStrategy* GetStrategy(int player);
inline const AIStrategy& StrategyOf(int player) {  // a fresh one for players without any
    static const AIStrategy none;
    const AIStrategy* strategy = GetStrategy(player);
    return strategy ? *strategy : none;
}

// What the strategy's definition says.
struct StrategyTraits {
    bool WantShareNuclear = false;
    bool BlockShareNuclear = false;
};
StrategyTraits GetStrategyTraits(int player);
float GetReadiness(int player);                              // for the last means, 0 to 1
uint32_t GetHeldBackCategories(const AIStrategy& strategy);  // of weapons: for now, and on principle
// Technologies that it names, with their priorities; 0 or less: better without.
std::vector<TechnologyLink> GetTechnologyPriorities(int player);
// How much the player's forces rest on a missile type, or with a number below 0 on the weapons of a category.
struct WeaponDependence {
    float own = 0, shared = 0;
};
WeaponDependence GetWeaponDependence(int player, int32_t missilesOrCategory);
// Production cost of the units on missions against the other player.
float GetMissionCost(int player, int other);
// Of the strategies that apply to a human player, the highest readiness against it.
float GetReadinessAgainst(int human);
