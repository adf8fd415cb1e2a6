/*
 * Keeps the war plans in step with the game: their sub-plans are ticked and polled, planned again
 * from time to time, and stopped when a player is no longer an enemy. An update first lets an
 * edited plan into its slot, then polls and replans plan by plan. Dispatching follows as a
 * separate pass over the same sub-plans, so that it sees all the commands of that update.
 */
#include "warplan/plan_steps.h"

#include <algorithm>

#include "core/random.h"
#include "core/threads/world_slot.h"
#include "players/economy/statistics.h"
#include "seams/plans.h"
#include "state/player.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "warplan/strategic_plan.h"

namespace {

constexpr int ReplanPeriod = 120;  // steps; up to twice as many, so that the plans take turns

template <class Visit>
void ForEachSubPlan(Visit visit) {
    for (const auto& plan : ThePlans.Slots)
        if (plan)
            for (const auto& subPlan : plan->SubPlans) visit(*subPlan);
}

// Plans at rest may share units, whose planned orders are to be those of the plan that the player looks at. They are
// planned one after another.
bool MustWait(const StrategicPlan& plan) {
    // With a plan shown, all others at rest wait. The shown one, or each if none is shown, still
    // waits until no other plan at rest has a sub-plan computing.
    const StrategicPlan* shown = ThePlans.GetShownPlan();
    if (shown && shown != &plan) return true;
    return std::ranges::any_of(ThePlans.List(), [&](const StrategicPlan* other) {
        return other != &plan && !other->IsRunning() && std::ranges::any_of(other->SubPlans, [](const auto& subPlan) {
                   return subPlan->ComputeState != PlayerAISubPlan::Idle;
               });
    });
}

void KeepUpToDate(StrategicPlan& plan) {
    // While a plan is shown the countdowns run twice as fast, so 120 steps are used up in 60
    // updates.
    plan.ReplanCountdown -= ThePlans.GetShownPlan() ? 2 : 1;
    const bool running = plan.IsRunning();
    // A plan that must wait returns before the countdown is set anew. It stays at or below zero,
    // and the plan tries again at each update.
    if (plan.ReplanCountdown > 0 || (!running && MustWait(plan))) return;
    plan.ReplanCountdown = ReplanPeriod + RandomBelow(ReplanPeriod);
    for (const auto& subPlan : plan.SubPlans) {
        if (!subPlan->Poll()) continue;
        if (!running)
            subPlan->Command(PlayerAISubPlan::Refresh);
        else if (subPlan->Started && subPlan->AutoContinue && !subPlan->InternalSync)
            subPlan->Command(PlayerAISubPlan::Continue);
    }
}

}  // namespace

void TickPlans(float dt) {
    if (LocalPlayer < 0) return;
    ForEachSubPlan([&](PlayerAISubPlan& subPlan) {
        if (subPlan.Poll()) subPlan.Tick(dt);
    });
}

void UpdatePlans() {
    if (GetCurrentWorld()->tick != GetCurrentWorld()->lastStatisticsTick) UpdatePlayerStatistics();
    if (LocalPlayer < 0) return;
    // This may swap the plan in a slot, so it comes before List() collects the pointers.
    ThePlans.EditInSlotAtRest();
    for (StrategicPlan* plan : ThePlans.List()) {
        for (const auto& subPlan : plan->SubPlans) subPlan->Poll();
        KeepUpToDate(*plan);
    }
}

void DispatchPlanRequests() {
    ForEachSubPlan([](PlayerAISubPlan& subPlan) { subPlan.DispatchPlanning(); });
}

void FinishPlansAtGameEnd() {
    ForEachSubPlan([](PlayerAISubPlan& subPlan) {
        subPlan.ResetRun();
        subPlan.Elapsed = subPlan.Duration;
    });
}

void StopPlansAgainstPlayer(int player) {
    // Whoever was an enemy until now: the relation has changed already.
    auto aimsAtPlayer = [&](const auto& subPlan) {
        return subPlan->IncludeEnemies || subPlan->EnemyBitscale.Has(player);
    };
    for (StrategicPlan* plan : ThePlans.List()) {
        // One sub-plan aimed at the player is enough to stop the whole plan.
        if (!std::ranges::any_of(plan->SubPlans, aimsAtPlayer)) continue;
        if (plan->IsRunning()) Happened.peaceStopsPlan(plan->GetDisplayName(), player);
        plan->StopAll(true);
    }
}
