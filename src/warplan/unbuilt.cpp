/*
 * Gives the war planner's interface definitions that call UNBUILT() and then return a neutral
 * value, such as false, null, an empty list or -1. None of them reads its arguments or changes a
 * plan. Some of these functions are also defined in unit_plan_state.cpp, and since a program may
 * hold only one definition of each, the two can't be linked together.
 */
#include "core/unbuilt.h"

#include "warplan/automatic_actions.h"
#include "warplan/plan_changes.h"
#include "warplan/plan_editing.h"
#include "warplan/plan_files.h"
#include "warplan/plan_panels.h"
#include "warplan/plan_steps.h"
#include "warplan/unit_plan_links.h"

void StampPlannedUnits(int, int64_t) { UNBUILT(); }

bool PlayerHasAutoProductionUnit(int) {
    UNBUILT();
    return false;
}
bool PlayerHasAutoRefillUnit(int) {
    UNBUILT();
    return false;
}
std::vector<Unit*> GetUnitsOfPlanState(const Unit&) {
    UNBUILT();
    // Empty, as for a unit that no strike refers to, so callers can loop over it without a test.
    return {};
}
void SetPlannedOrders(Unit&, const std::list<UnitOrder>&) { UNBUILT(); }
const std::list<UnitOrder>* GetPlannedOrders(const Unit&) {
    // Null is also the regular answer for a unit without planned orders, so callers have to test
    // for it anyway.
    UNBUILT();
    return nullptr;
}
void StopPlansAgainstPlayer(int) { UNBUILT(); }
// The one object among the functions. It is a real definition, so it must exist just once in the
// program.
QueuingLock WarPlanLock;

void RunAutomaticUnitActions() { UNBUILT(); }
void DispatchPlanRequests() { UNBUILT(); }
void TickPlans(float) { UNBUILT(); }
void UpdatePlans() { UNBUILT(); }

int MarkOpenPlanAttackerTypes(VisitStamps&) {
    UNBUILT();
    // A negative slot means that no plan is shown, so it must not be used as an index.
    return -1;
}
bool IsHighlightedByPlan(const Unit&) {
    UNBUILT();
    return false;
}
void ClearPlanHighlight(Unit&) { UNBUILT(); }
const MissileType* ChooseLongestRangeWeaponForUnit(const Unit&, const Unit*) {
    UNBUILT();
    return nullptr;
}
void FinishPlansAtGameEnd() { UNBUILT(); }
void StartWarPlanThread() { UNBUILT(); }
void StopWarPlanThread() { UNBUILT(); }
void ReadStrategicPlans(Parser&) { UNBUILT(); }
void WriteStrategicPlans(FileStruct&, bool) { UNBUILT(); }
void ClearAllPlans() { UNBUILT(); }
void EndPlanEdit(bool) { UNBUILT(); }
void DrawPlanStrip(float, float) { UNBUILT(); }
void ForgetPlanStripHover() { UNBUILT(); }
bool IsPlanStripHovered() {
    UNBUILT();
    return false;
}
bool IsPlanOpen() {
    UNBUILT();
    return false;
}
bool ForwardScrollToPlan(float, float) {
    UNBUILT();
    return false;
}
bool ForwardZoomToPlan(float) {
    UNBUILT();
    return false;
}
bool DrawOpenPlan() {
    UNBUILT();
    return false;
}
bool HandlePlanStripInput(bool, bool, bool) {
    UNBUILT();
    return false;
}
bool HandleOpenPlanKey(const InputRecord&) {
    UNBUILT();
    return false;
}
bool ForwardWheelToOpenPlan(float) {
    UNBUILT();
    return false;
}
std::vector<PlanBadge> ListPlansUsingType(const UnitType&) {
    UNBUILT();
    return {};
}
void MarkPlansForRecount() { UNBUILT(); }
void RefillFromStockpileIfRequested(Unit*) { UNBUILT(); }
void ReadReconnectPlans() { UNBUILT(); }
