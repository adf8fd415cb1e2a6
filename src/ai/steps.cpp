/*
 * Hands the strategies of active players their share of work, by tick, batch, planning step and
 * job. The field job.phase ties these together: it decides which job runs, bars planning once the
 * job has gone beyond it, and keeps transport planning away from a job under way. Steps that ask
 * for the shared gate do nothing when they don't get it.
 */
#include "ai/steps.h"

#include "ai/strategy/definition.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/steps.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/strategy/votes.h"
#include "ai/threads.h"
#include "ai/transport/queue.h"
#include "ai/unit_roles.h"
#include "seams/leaders.h"
#include "seams/turns.h"
#include "state/gate.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"

namespace {

AIStrategy* GetActiveStrategy(int player) { return PlayerTable[player].Active ? GetStrategy(player) : nullptr; }
AIStrategy* GetComputerStrategy(int player) { return PlayerTable[player].AI ? GetActiveStrategy(player) : nullptr; }

void RunTargetPreselection(AIStrategy& strategy) {
    // Must stay in scope until PreselectTargets is done, as it holds the categories back for its
    // lifetime.
    const WithoutCategories heldBack(GetHeldBackCategories(strategy));
    strategy.job.candidates = PreselectTargets(strategy);
    strategy.job.phase = AIStrategyJob::Selection;
}

void TickStrategy(AIStrategy& strategy) {
    ReactToRegionNews(strategy);
    if (!PlayerTable[strategy.player].AI) {
        // Nobody thinks for this player, so a waiting job would wait for good.
        if (strategy.job.phase == AIStrategyJob::Waiting) strategy.job.phase = AIStrategyJob::Idle;
        return;
    }
    CreateInitialPlans(strategy);
    Think(strategy);
}

}  // namespace

void RunAITick() {
    if (!TutorialLetsComputerAct() || !CurrentMap || CurrentMap->AIDisabled) return;
    SharedAIGate gate;
    if (!gate) return;
    CountDownVotingTimers();
    RunAIAllianceDecisions();
    for (int player = 0; player < PlayerCount; player++)
        if (AIStrategy* strategy = GetActiveStrategy(player)) TickStrategy(*strategy);
}

void RunAIBatchStep() {
    AIHold hold(AIHold::IfIdle);
    SharedAIGate gate;
    if (!hold || !gate) return;
    for (int player = 0; player < PlayerCount; player++) {
        AIStrategy* strategy = GetComputerStrategy(player);
        if (strategy && !strategy->job.IsUnderWay()) RunTransportPlanning(*strategy);
    }
}

bool RunAIPlanningStep(int player, bool planningPass) {
    AIStrategy* strategy = GetActiveStrategy(player);
    // Relies on the order of the phases in the enum: a new phase must be placed with this
    // comparison in mind.
    if (!strategy || strategy->job.phase > AIStrategyJob::Planning) return false;
    SharedAIGate gate;
    return gate && RunPlanningCycle(*strategy, planningPass);
}

bool RunAIStrategyJob(int player) {
    AIStrategy* strategy = GetComputerStrategy(player);
    if (!strategy) return false;
    // Kept from before the work: it stops a second job from starting in the same call and shows
    // whether the phase has moved on.
    AIStrategyJob::Phase phase = strategy->job.phase;
    if (phase == AIStrategyJob::Preselection) RunTargetPreselection(*strategy);
    if (phase == AIStrategyJob::PlanUpdate) RunPlanJob(*strategy);
    return strategy->job.phase != phase;
}

bool HasProductionBonus(int player) {
    const AIStrategy* strategy = GetStrategy(player);
    return strategy && strategy->WartimeEconomy.active;
}
