/*
 * Manages what the war planner keeps on a unit, and answers the map's questions about plans.
 * JoinWarPlan replaces the unit's state with a fresh one, and the other functions then fill or
 * read it. A unit that never joined has no state, which they take as nothing planned.
 */
#include "warplan/unit_plan_state.h"

#include "core/threads/world_slot.h"
#include "seams/plans.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_copy.h"
#include "warplan/plan_weapons.h"
#include "warplan/strategic_plan.h"

void ResetWarPlanState(Unit& unit, bool attach) {
    // Without attach, only a state that already exists is renewed; a unit without one stays
    // without.
    if (attach || unit.WarPlanState) unit.WarPlanState = MakeDeep<UnitWarPlanState>();
}

void JoinWarPlan(Unit& unit, const PlayerAISubPlan& planner) {
    ResetWarPlanState(unit, true);
    unit.WarPlanState->Planner = &planner;
}

std::vector<Unit*> GetUnitsOfPlanState(const Unit& unit) {
    std::vector<Unit*> units;
    if (unit.WarPlanState)
        for (const PlanAssignment& strike : unit.WarPlanState->Assignments)
            units.insert(units.end(), {strike.shooter, strike.target});
    return units;
}

const OrderList* GetPlannedOrders(const Unit& unit) {
    // An empty list is reported as null, so callers have one case to test.
    return unit.WarPlanState && !unit.WarPlanState->PlannedOrders.empty() ? &unit.WarPlanState->PlannedOrders : nullptr;
}

void SetPlannedOrders(Unit& unit, const OrderList& orders) {
    // Orders for a unit that hasn't joined a plan are dropped.
    if (unit.WarPlanState) unit.WarPlanState->PlannedOrders = orders;
}

void StampPlannedUnits(int slot, int64_t stamp) {
    if (InHeadWorld()) return;  // plans know the reference world alone
    for (const StrategicPlan* plan : ThePlans.ListWithAside())
        for (const auto& subPlan : plan->SubPlans) subPlan->StampUnits(slot, stamp);
}

int MarkOpenPlanAttackerTypes(VisitStamps& stamps) {
    const StrategicPlan* plan = ThePlans.GetShownPlan();
    if (!plan) return -1;
    for (const auto& subPlan : plan->SubPlans)
        for (const UnitTypeCountNode& entry : subPlan->Attackers.AllowedTypes) stamps.MarkUnitTypeFamily(entry.type);
    return ThePlans.OpenPlan ? ThePlans.OpenSlot : GetPlanSlotIndex(*plan);
}

bool IsHighlightedByPlan(const Unit& unit) { return unit.WarPlanState && unit.WarPlanState->Highlight; }

void ClearPlanHighlight(Unit& unit) {
    if (unit.WarPlanState) unit.WarPlanState->Highlight = false;
}

const MissileType* ChooseLongestRangeWeaponForUnit(const Unit& unit, const Unit* target) {
    return ChooseLongestRangeWeapon(unit, unit.Missiles, target).Missile();
}
