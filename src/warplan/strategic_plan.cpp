/*
 * Holds the player's strategic plans and the table of slots they live in. A plan mostly passes
 * commands and questions on to its sub-plans, while the table also knows the copy that is being
 * edited and a plan set aside. Slot numbers have a meaning outside the table, because units keep
 * their exclusions as one bit for each slot, so deleting a plan has to renumber those bits.
 * Changes to attackers or slots are followed by WriteReconnectPlans.
 */
#include "warplan/strategic_plan.h"

#include <algorithm>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "warplan/plan_files.h"
#include "warplan/unit_plan_state.h"

StrategicPlanTable ThePlans;

namespace {

constexpr int FirstIconNameText = 2636;
// A new plan tries icon 2 first, then 1, then 3, and takes the first that is free.
constexpr int IconsByPreference[PlanIconCount] = {2, 1, 3, 6, 4, 5, 0, 7, 8, 9, 10, 11, 12};

void CloseUpExclusions(Unit& unit, int deletedSlot) {
    const unsigned bits = unit.ExcludedFromStrikePlan, before = (1u << deletedSlot) - 1;
    // Bits below the deleted slot stay, those above move down by one and its own is dropped.
    // Deleting slot 1 turns slots 0, 2 and 3 (binary 1101) into 0, 1 and 2 (binary 111).
    unit.ExcludedFromStrikePlan = uint8_t((bits & before) | (bits >> 1 & ~before));
    for (const HostedEntry& guest : unit.Hosted)
        if (guest.unit) CloseUpExclusions(*guest.unit, deletedSlot);
}

std::vector<PlayerAIGroupCollection*> ListAllAttackers() {
    // The plan set aside is included, so that changes to groups and research reach it as well.
    std::vector<PlayerAIGroupCollection*> all;
    for (const StrategicPlan* plan : ThePlans.ListWithAside())
        for (const auto& subPlan : plan->SubPlans) all.push_back(&subPlan->Attackers);
    return all;
}

}  // namespace

StrategicPlan::StrategicPlan() {
    const auto isFree = MarkFreeIcons();
    const auto icon = std::ranges::find_if(IconsByPreference, [&](int candidate) { return isFree[candidate]; });
    // If every icon is taken, Icon keeps its initial value.
    if (icon != std::end(IconsByPreference)) Icon = *icon;
    SubPlans.push_back(std::make_unique<PlayerAISubPlan>());
}

StrategicPlan::~StrategicPlan() = default;

void StrategicPlan::CopyFrom(const StrategicPlan& other) {
    Name = other.Name;
    Icon = other.Icon;
    // The copy is due for planning at the next update instead of taking over the other's
    // countdown.
    ReplanCountdown = 0;
    SubPlans.clear();
    for (const auto& subPlan : other.SubPlans) SubPlans.push_back(std::make_unique<PlayerAISubPlan>(*subPlan));
    PanelState.reset();  // it pointed into the old ones
}

std::string StrategicPlan::GetDisplayName() const {
    // Without a name the plan is called after its icon: icon 2 has text 2638. A negative icon is
    // treated as 0.
    return Name.empty() ? GetUIString(FirstIconNameText + std::max(Icon, 0)) : Name;
}

void StrategicPlan::Rename(const std::string& typed) {
    // Confirming the name on display stores nothing, so a plan without a name goes on being called
    // after its icon.
    if (typed != GetDisplayName()) Name = CutText(typed, MaxNameLength);
}

bool StrategicPlan::NeedsDetailedView() const { return SubPlans.size() != 1 || SubPlans.front()->IsComplex(); }

bool StrategicPlan::Has(const PlayerAISubPlan* subPlan) const {
    return std::ranges::count(SubPlans, subPlan, &std::unique_ptr<PlayerAISubPlan>::get) > 0;
}

bool StrategicPlan::IsRunning() const {
    return std::ranges::any_of(SubPlans, [](const auto& subPlan) { return subPlan->Started; });
}

// Not the opposite of IsRunning: here each sub-plan has to agree, and each judges for itself
// whether it is at rest.
bool StrategicPlan::IsAtRest() const {
    return std::ranges::all_of(SubPlans, [](const auto& subPlan) { return subPlan->IsAtRest(); });
}

float StrategicPlan::GetTimeLeft() const {
    // Stays at -1 if no sub-plan has a duration. Otherwise the one with most left counts: 4 of 10
    // and 1 of 8 elapsed give 7.
    float left = -1;
    for (const auto& subPlan : SubPlans)
        if (subPlan->Duration > 0) left = std::max(left, subPlan->Duration - subPlan->Elapsed);
    return left;
}

void StrategicPlan::CommandAll(PlayerAISubPlan::Order command) {
    for (const auto& subPlan : SubPlans) subPlan->Command(command);
}

void StrategicPlan::StopAll(bool replan) {
    for (const auto& subPlan : SubPlans) subPlan->Stop(replan);
    for (StrategicPlan* plan : ThePlans.List()) plan->ReplanCountdown = 0;  // with those whom this one held
}

bool StrategicPlan::HasPrepared(const Unit& unit) const { return unit.WarPlanState && Has(unit.WarPlanState->Planner); }

void StrategicPlan::HighlightAttackers() {
    if (std::ranges::any_of(SubPlans, [](const auto& subPlan) { return subPlan->Started && !subPlan->IsHeldBack(); }))
        return;
    for (const auto& subPlan : SubPlans)
        for (Unit* unit : subPlan->Attacker) {
            if (!unit->WarPlanState) continue;
            unit->WarPlanState->Highlight = HasPrepared(*unit);
            // The unit's orders were prepared by another plan, so this one is due at once to plan
            // it again.
            if (!unit->WarPlanState->Highlight) ReplanCountdown = 0;
        }
}

// ---- The table ----

std::vector<StrategicPlan*> StrategicPlanTable::List() const {
    std::vector<StrategicPlan*> plans;
    for (const auto& plan : Slots)
        if (plan) plans.push_back(plan.get());
    return plans;
}

std::vector<StrategicPlan*> StrategicPlanTable::ListWithAside() const {
    std::vector<StrategicPlan*> plans = List();
    if (Aside) plans.push_back(Aside.get());
    return plans;
}

PlayerAISubPlan* StrategicPlanTable::FindEditedCopy(const PlayerAISubPlan& part) const {
    if (!EditsCopy()) return nullptr;
    const auto copy = std::ranges::find(OpenPlan->SubPlans, &part, &PlayerAISubPlan::Original);
    return copy == OpenPlan->SubPlans.end() ? nullptr : copy->get();
}

void StrategicPlanTable::EditInSlotAtRest() {
    // The swap only exchanges ownership, so pointers to either plan stay good. The slot waits
    // until its plan is at rest, which keeps a running one in List() and so in the updates.
    if (EditsCopy() && Slots[OpenSlot]->IsAtRest()) Slots[OpenSlot].swap(Aside);
}

int GetPlanSlotIndex(const StrategicPlan& plan) {
    for (int slot = 0; slot < PlanSlotCount; slot++)
        if (ThePlans.Slots[slot].get() == &plan) return slot;
    // Also the answer for a plan that is in no slot. Who acts on the result has to compare the
    // slot with the plan, as DeletePlanSlot does.
    return 0;
}

const StrategicPlan* FindPlanWithWaveFor(const Unit& unit) {
    auto goesOnWithIt = [&](const auto& subPlan) {
        // All three are needed: the sub-plan has started, goes on by itself and has the unit among
        // its attackers.
        return subPlan->Started && subPlan->AutoContinue && std::ranges::count(subPlan->Attacker, &unit) > 0;
    };
    for (const StrategicPlan* plan : ThePlans.List())
        if (std::ranges::any_of(plan->SubPlans, goesOnWithIt)) return plan;
    return nullptr;
}

bool IsSelectionGroupInPlan(int number) {
    return std::ranges::any_of(ListAllAttackers(), [&](const auto* each) { return each->HasSelectionGroup(number); });
}

void RenumberSelectionGroupInPlans(int before, int now) {
    for (PlayerAIGroupCollection* attackers : ListAllAttackers()) attackers->RenumberSelectionGroup(before, now);
    WriteReconnectPlans();
}

void FollowResearchInPlans(const Technology& done) {
    for (PlayerAIGroupCollection* attackers : ListAllAttackers()) attackers->FollowResearch(done);
    WriteReconnectPlans();
}

std::array<bool, PlanIconCount> MarkFreeIcons() {
    std::array<bool, PlanIconCount> isFree;
    isFree.fill(true);
    std::vector<StrategicPlan*> plans = ThePlans.List();
    // The copy stands in for its original here, so an icon given up while editing is free at once.
    if (ThePlans.EditsCopy()) std::ranges::replace(plans, ThePlans.Slots[ThePlans.OpenSlot].get(), ThePlans.OpenPlan);
    // NoPlanIcon is no index into the array and has to be left out.
    for (const StrategicPlan* plan : plans)
        if (plan->Icon != NoPlanIcon) isFree[plan->Icon] = false;
    return isFree;
}

void DeletePlanSlot(StrategicPlan& plan) {
    auto& slots = ThePlans.Slots;
    const int slot = GetPlanSlotIndex(plan);
    if (slots[slot].get() != &plan) return;
    // Must happen before the reset, which destroys the plan. `plan` can't be used after it either.
    if (ThePlans.HoveredPlan == &plan) ThePlans.HoveredPlan = nullptr;
    slots[slot].reset();
    // Closes the gap and keeps the order: of A, B and C without B, A and C remain in slots 0 and
    // 1, and the empty slot goes to the end.
    std::rotate(slots.begin() + slot, slots.begin() + slot + 1, slots.end());
    // Later plans have moved down a slot, and without this units would be excluded from the wrong
    // ones.
    for (const UnitNode& node : GetCurrentWorld()->units) CloseUpExclusions(*node.unit, slot);
    WriteReconnectPlans();
}

void ClearAllPlans() { ThePlans = {}; }
