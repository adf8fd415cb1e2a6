#include "warplan/view/plan_editing.h"

#include <algorithm>

#include "warplan/plan_files.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_state.h"
#include "world/map_struct.h"

namespace {

void Open(StrategicPlan& plan) {
    ThePlans.OpenPlan = &plan;
    ThePlans.HoveredPlan = nullptr;
    CurrentMap->FilterDialog = false;
    plan.UpdateDetailedView();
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
}

void CommitPlanEdit() {
    StrategicPlan* plan = ThePlans.OpenPlan;
    if (!plan) return;
    if (!plan->IsRunning()) plan->CommandAll(PlayerAISubPlan::Refresh);
    if (const auto nameBox = std::move(GetPanelState(*plan).nameBox)) plan->Rename(nameBox->text);
    GetPanelState(*plan).hover = {};
    Close();
}

void CancelPlanEdit() {
    StrategicPlan* plan = ThePlans.OpenPlan;
    if (!plan) return;
    if (ThePlans.PlanBackup)
        plan->CopyFrom(*ThePlans.PlanBackup);
    else
        ThePlans.Slots[GetPlanSlotIndex(*plan)].reset();
    Close();
}

bool IsPlanOpen() { return ThePlans.OpenPlan; }

void EndPlanEdit(bool commit) { commit ? CommitPlanEdit() : CancelPlanEdit(); }
