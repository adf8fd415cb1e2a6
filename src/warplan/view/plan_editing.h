#pragma once

struct StrategicPlan;

// What the player changes of a plan that runs counts after the OK.
StrategicPlan* OpenNewPlan();  // null when all slots are taken
void OpenPlanForEdit(StrategicPlan& plan);
void CommitPlanEdit();
void CancelPlanEdit();  // a new plan goes

// The plan that the player has open, as the game screen meets it.
bool IsPlanOpen();
void EndPlanEdit(bool commit);
// True when its map takes the movement in place of the game's. Pixels by which the map is to move.
bool ForwardScrollToPlan(float dx, float dy);
bool ForwardZoomToPlan(float factor);
