/*
 * Moves one player's strategy through its planning states and, in a separate job, brings its plans
 * up to date. A planning pass can only start a round; the other passes build a mission set and, on
 * a later call, plan on it and publish it as the current one. The state and the next planning tick
 * in the strategy record carry the progress, so one call does at most one step. The plan job
 * updates the plans before it allocates forces and missiles.
 */
#include "ai/missions/planning.h"
#include "ai/plans/supply.h"
#include "ai/strategy/steps.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/threads.h"
#include "ai/transport/queue.h"
#include "core/random.h"
#include "state/gate.h"

namespace {

bool IsComputer(const AIStrategy& strategy) { return PlayerTable[strategy.player].AI; }

bool BeginPlanning(AIStrategy& strategy) {
    if (CurrentWorldTick() < strategy.nextPlanningTick) {
        if (strategy.planningState == PlanningState::Planned) strategy.job.phase = AIStrategyJob::Waiting;
        return false;
    }
    strategy.job.phase = AIStrategyJob::Planning;
    if (IsComputer(strategy)) PlanGroups(strategy, strategy.GetMissionSet());
    BuildUnitTrees(strategy);
    return true;
}

void BuildMissionSet(AIStrategy& strategy) {
    constexpr int LeastPause = 1200, PauseStep = 60, PauseSteps = 10;
    strategy.planningState = PlanningState::BuildingSet;
    // The pause is 1200 ticks plus a random number of 60-tick steps: a draw of 3 puts the next
    // round 1380 ticks from now. AllocateToMissions may still cut it short.
    strategy.nextPlanningTick = CurrentWorldTick() + LeastPause + PauseStep * RandomBelow(PauseSteps);
    strategy.job.spared = {};
    PrepareMissionSet(strategy);
    // Cleared only after the set is prepared, so requests raised up to here count as met, while
    // one made later by AllocateToMissions survives.
    strategy.replanRequested = false;
    FreeUnitTrees(strategy);
    strategy.planningState = PlanningState::SetBuilt;
}

// A producer that the missions wait for may stand in the reserve already; once it is placed they can do better.
void AllocateToMissions(AIStrategy& strategy, AIMissionSet& set) {
    for (const UnitTypeCountNode& producer : AllocateMissionForces(set, strategy))
        if (HasUnitTypeWithCount(StateOf(strategy.player).AvailableUnits, producer.type)) {
            strategy.replanRequested = true;
            // Zero lifts the tick test in BeginPlanning, so the next round does not sit out the
            // pause.
            strategy.nextPlanningTick = 0;
        }
}

void PlanOnMissionSet(AIStrategy& strategy) {
    strategy.planningState = PlanningState::PlanningOnSet;
    AIMissionSet& set = *strategy.WorkingMissionSet;
    if (IsComputer(strategy)) {
        if (set.TargetMask || set.SecondaryMask) AllocateToMissions(strategy, set);
        strategy.reassignReserve = true;
        PlanGroups(strategy, set);
    }
    {
        // Both pointers change under one lock, so a thread that takes it cannot find the new set
        // current while the old one is not yet the previous one.
        std::lock_guard lock(strategy.missionSetLock);
        strategy.PreviousMissionSet = std::exchange(strategy.CurrentMissionSet, std::move(strategy.WorkingMissionSet));
    }
    strategy.planningState = PlanningState::Planned;
    strategy.job.phase = AIStrategyJob::Waiting;
}

void UpdatePlans(AIStrategy& strategy) {
    const AIStrategyJob& job = strategy.job;
    const PlanSituation situation{.attack = job.globalAttack,
                                  .inPosition = job.nuclearForcesReady,
                                  .regroup = job.invasionGo,
                                  .hostileMask = job.attackers | job.priorityTargetOwners,
                                  .fronts = MarkMissionRegions(strategy.GetMissionSet())};
    // The size is read again on each round, which keeps the index in bounds if the list changes
    // length during an update or a yield.
    for (size_t i = 0; i < strategy.Plans.size(); i++) {
        if (strategy.Plans[i]->Members.empty()) continue;
        UpdateAIPlan(*strategy.Plans[i], situation);
        YieldAIThread();
    }
}

void HandOutMissiles(AIStrategy& strategy) {
    MissileList stock = StateOf(strategy.player).AvailableMissiles;
    for (bool optional : {false, true})
        for (const auto& plan : strategy.Plans)
            if (!stock.empty() && plan->Optional == optional && !plan->Obsolete) RefillFromStock(*plan, stock);
}

}  // namespace

bool RunPlanningCycle(AIStrategy& strategy, bool planningPass) {
    switch (strategy.planningState) {
        case PlanningState::Fresh:
        case PlanningState::Idle:
        case PlanningState::Planned:
            return planningPass && BeginPlanning(strategy);
        case PlanningState::SetWanted:
            if (!planningPass) BuildMissionSet(strategy);
            return false;
        case PlanningState::SetBuilt:
            if (!planningPass) PlanOnMissionSet(strategy);
            return false;
        // A state such as BuildingSet, met at the start of a call, falls back to Idle, from where
        // a planning pass can begin afresh.
        default:
            if (!planningPass) strategy.planningState = PlanningState::Idle;
            return false;
    }
}

void RunPlanJob(AIStrategy& strategy) {
    SharedAIGate gate;
    if (!gate) return;
    strategy.job.phase = AIStrategyJob::UpdatingPlans;
    GroupTransportOrders(strategy);
    UpdatePlans(strategy);
    AllocateForces(strategy);
    HandOutMissiles(strategy);
    if (strategy.weaponListsStale) {
        // Cleared before the rebuild, so a request raised while it runs is not wiped out.
        strategy.weaponListsStale = false;
        BuildAllCompositionWeaponLists(strategy.player);
    }
    strategy.job.phase = AIStrategyJob::Production;
}
