#pragma once

// How the war planner follows the game, on the main thread.

void TickPlans(float dt);     // after each tick of the reference world
void UpdatePlans();           // once in each frame
void DispatchPlanRequests();  // after it: what was prepared is computed, or handed to the planner's thread
void FinishPlansAtGameEnd();  // each time that the loop of a network game returns

// With the game loop.
void StartWarPlanThread();
void StopWarPlanThread();  // waits
