#include "session/world_events.h"
#include "units/step_tools.h"
#include "units/unit_queries.h"
#include "units/unit_step.h"
#include "units/unit_tick.h"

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
