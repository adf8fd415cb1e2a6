#pragma once

#include "ai/plan_record.h"

// Units that a plan gets from the player's reserve. These wait until the world is lent to them: on the main thread the
// world must be held already.

// Without `force` only when they complete the plan. The pending types are used up either way.
void CreatePendingUnits(AIPlan& plan, bool force);
// `hosted`: inside a member. False when the plan has no place to deploy.
bool CreateUnitAtDeployment(AIPlan& plan, UnitType& type, bool hosted);
