/*
 * Opens a plan for editing and then commits or cancels the changes, with ThePlans holding the
 * state between these calls. A plan at rest is edited in its slot, with Aside as the backup. For a
 * running plan Aside is itself the edited copy, and TakeOver merges it part by part on commit. A
 * new plan has no Aside, by which CancelPlanEdit knows to delete its slot. Both ways out finish
 * with Close, which drops Aside, so nothing may use the edited copy after that.
 */
#include "warplan/view/plan_editing.h"

#include <algorithm>

#include "state/map/map_struct.h"
#include "warplan/plan_files.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_state.h"

namespace {

void Open(int slot) {
    ThePlans.OpenSlot = slot;
    ThePlans.OpenPlan = ThePlans.Slots[slot].get();
    ThePlans.OpenPlan->UpdateDetailedView();
    ThePlans.HoveredPlan = nullptr;
    CurrentMap->FilterDialog = false;
}

// Parts of a plan that runs whose settings haven't been changed go on undisturbed.
void TakeOver(const StrategicPlan& edited, StrategicPlan& plan) {
    plan.Name = edited.Name;
    plan.Icon = edited.Icon;
    plan.PanelState.reset();  // it may point to a part that goes
    std::erase_if(plan.SubPlans, [](const auto& part) {
        if (ThePlans.FindEditedCopy(*part)) return false;
        part->Stop(false);
        return true;
    });
    // Asked after the removed parts are gone and before new ones are added, so it tells whether
    // the remaining parts still run.
    const bool goesOn = !plan.IsAtRest();
    for (const auto& part : edited.SubPlans) {
        const auto original = std::ranges::find(plan.SubPlans, part->Original, &std::unique_ptr<PlayerAISubPlan>::get);
        if (original != plan.SubPlans.end()) {
            (*original)->ChangeTo(*part);
        } else {
            PlayerAISubPlan& added = *plan.SubPlans.emplace_back(std::make_unique<PlayerAISubPlan>(*part));
            if (goesOn && !added.InternalSync) added.Command(PlayerAISubPlan::Continue);  // along with the others
        }
    }
    if (!goesOn) plan.CommandAll(PlayerAISubPlan::Refresh);
}

void Close() {
    ThePlans.OpenPlan = nullptr;
    ThePlans.Aside.reset();
    WriteReconnectPlans();
}

}  // namespace

StrategicPlan* OpenNewPlan() {
    const auto slot = std::ranges::find(ThePlans.Slots, nullptr, &std::unique_ptr<StrategicPlan>::get);
    if (slot == ThePlans.Slots.end()) return nullptr;
    *slot = std::make_unique<StrategicPlan>();
    Open(int(slot - ThePlans.Slots.begin()));
    return ThePlans.OpenPlan;
}

void OpenPlanForEdit(StrategicPlan& plan) {
    Open(GetPlanSlotIndex(plan));
    ThePlans.Aside = std::make_unique<StrategicPlan>();
    ThePlans.Aside->CopyFrom(plan);
    if (plan.IsAtRest()) return;
    ThePlans.OpenPlan = ThePlans.Aside.get();
    // Links the parts by position, so it relies on the copy having them in the same order.
    // TakeOver later finds the running part through this link.
    for (size_t i = 0; i < plan.SubPlans.size(); i++) ThePlans.Aside->SubPlans[i]->Original = plan.SubPlans[i].get();
}

void CommitPlanEdit() {
    StrategicPlan* plan = ThePlans.OpenPlan;
    if (!plan) return;
    // A name still being typed is taken over too. This must come before TakeOver, which copies the
    // name.
    if (const auto nameBox = std::move(GetPanelState(*plan).nameBox)) plan->Rename(nameBox->text);
    GetPanelState(*plan).hover = {};
    if (ThePlans.EditsCopy())
        TakeOver(*plan, *ThePlans.Slots[ThePlans.OpenSlot]);
    else
        plan->CommandAll(PlayerAISubPlan::Refresh);
    Close();
}

void CancelPlanEdit() {
    if (!ThePlans.OpenPlan) return;
    auto& slot = ThePlans.Slots[ThePlans.OpenSlot];
    if (!ThePlans.Aside)
        DeletePlanSlot(*slot);
    else if (!ThePlans.EditsCopy())
        slot = std::move(ThePlans.Aside);
    Close();
}

bool IsPlanOpen() { return ThePlans.OpenPlan; }

void EndPlanEdit(bool commit) { commit ? CommitPlanEdit() : CancelPlanEdit(); }
