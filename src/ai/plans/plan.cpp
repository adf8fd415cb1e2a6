/*
 * Ties a new plan to its strategy and that strategy's player; SetPlan changes only the unit's
 * pointer, not the plan's Members.
 */
#include "ai/plans/plan.h"

#include "ai/strategy/strategy_record.h"
#include "state/units/unit.h"

AIPlan::AIPlan(AIStrategy& strategy, const AIGroupComposition* composition, int planType)
    : Strategy(&strategy), Player(strategy.player), Composition(composition), plan_type(planType) {}

AIPlan* GetPlan(const Unit& unit) { return unit.AIGroup; }
void SetPlan(Unit& unit, AIPlan* plan) { unit.AIGroup = plan; }
