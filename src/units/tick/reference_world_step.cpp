#include "rules/units/ground.h"
#include "state/world_events.h"
#include "units/tick/step_tools.h"
#include "units/tick/unit_step.h"
#include "units/tick/unit_tick.h"
#include "units/unit_queries.h"

// One tick of a unit in the world that follows. What is finished, fired or destroyed comes with messages.
void ReferenceWorldStep(Unit& unit, float dt) {
    Happened.unitStepped(unit);
    StepUpkeep(unit, dt);
    const bool wasSettled = IsSettled(unit);
    StepOrders(unit, dt);
    if (IsOperational(unit)) {
        TidyLastAttacked(unit);
        StepRest(unit, wasSettled, dt);
        UpdateCachedHeightCell(unit);
    }
    TidyBlockers(unit);
}
