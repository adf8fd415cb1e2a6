#include "warplan/view/plan_editing.h"

#include <algorithm>

#include "state/map/map_struct.h"
#include "warplan/plan_files.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_state.h"

namespace {

void Open(StrategicPlan& plan) {
    ThePlans.OpenPlan = &plan;
    ThePlans.HoveredPlan = nullptr;
    CurrentMap->FilterDialog = false;
    plan.UpdateDetailedView();
}

// The settings come back, but a wave that runs goes on, and what has stopped meanwhile stays stopped.
void Restore(StrategicPlan& plan, const StrategicPlan& before) {
    auto now = std::move(plan.SubPlans);
    plan.CopyFrom(before);
    for (const auto& subPlan : plan.SubPlans)
        if (subPlan->Started) subPlan->ForgetWave();
    for (auto& running : now) {
        if (!running->Started || running->PlaceInBackup < 0) continue;
        const auto place = size_t(running->PlaceInBackup);
        static_cast<SubPlanSettings&>(*running) = *before.SubPlans[place];
        plan.SubPlans[place] = std::move(running);
    }
}

void Close() {
    ThePlans.OpenPlan = nullptr;
    ThePlans.PlanBackup.reset();
    WriteReconnectPlans();
}

}  // namespace

StrategicPlan* OpenNewPlan() {
    const auto slot = std::ranges::find(ThePlans.Slots, nullptr, &std::unique_ptr<StrategicPlan>::get);
    if (slot == ThePlans.Slots.end()) return nullptr;
    *slot = std::make_unique<StrategicPlan>();
    Open(**slot);
    return slot->get();
}

void OpenPlanForEdit(StrategicPlan& plan) {
    Open(plan);
    ThePlans.PlanBackup = std::make_unique<StrategicPlan>();
    ThePlans.PlanBackup->CopyFrom(plan);
    for (size_t i = 0; i < plan.SubPlans.size(); i++) plan.SubPlans[i]->PlaceInBackup = int(i);
}

void CommitPlanEdit() {
    StrategicPlan* plan = ThePlans.OpenPlan;
    if (!plan) return;
    const bool running = plan->IsRunning();
    if (!running) plan->CommandAll(PlayerAISubPlan::Refresh);
    for (const auto& subPlan : plan->SubPlans)
        if (ThePlans.PlanBackup && subPlan->PlaceInBackup >= 0)
            subPlan->ReleaseUnwanted(*ThePlans.PlanBackup->SubPlans[size_t(subPlan->PlaceInBackup)]);
        else if (running && !subPlan->InternalSync)
            subPlan->Command(PlayerAISubPlan::Continue);  // a new part, which goes along with the others
    if (const auto nameBox = std::move(GetPanelState(*plan).nameBox)) plan->Rename(nameBox->text);
    GetPanelState(*plan).hover = {};
    Close();
}

void CancelPlanEdit() {
    StrategicPlan* plan = ThePlans.OpenPlan;
    if (!plan) return;
    if (ThePlans.PlanBackup)
        Restore(*plan, *ThePlans.PlanBackup);
    else
        DeletePlanSlot(*plan);
    Close();
}

bool IsPlanOpen() { return ThePlans.OpenPlan; }

void EndPlanEdit(bool commit) { commit ? CommitPlanEdit() : CancelPlanEdit(); }
