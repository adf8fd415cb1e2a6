#pragma once

// How the war planner follows the game.

void DispatchPlanRequests();  // simulation thread, after a batch
void TickPlans(float dt);     // after each tick of the reference world
void FinishPlansAtGameEnd();  // each time that the game loop returns
void UpdatePlans();           // once in each frame

// With the game loop.
void StartWarPlanThread();
void StopWarPlanThread();
