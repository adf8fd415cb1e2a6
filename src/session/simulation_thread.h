#pragma once

#include <atomic>
#include <cstdint>

#include "core/threads/relaxed.h"

struct Unit;

// The simulation thread steps the head world while the main thread draws; then the main thread steps the reference
// world. They take turns: Free, HeadBatch, MainTurn, MainSteps, Free. session/side_by_side.h tells of the exception.
enum StepTurn : int32_t { Free = 0, HeadBatch = 1, MainSteps = 2, MainTurn = 3 };
extern std::atomic<int32_t> StepHandoff;

void StartSimulationThread();
void StopSimulationThread();  // waits
extern std::atomic<bool> SimulationThreadRunning;

// Without the thread both halves can be called in turn, which always gives the same game:
void RunHeadWorldBatch();   // steps the head world while it may run ahead
void StepReferenceWorld();  // main thread, once in each frame of a game; does nothing while it isn't its turn

// Main thread, while the head world rests: then the reference world has the player's last orders too.
void CatchUpWithHeadWorld();

// Main thread, when it comes while a batch is going on: in a fast game the reference world follows the head world.
void FollowHeadWorld();
bool MayFollowBatch();
class Follower;
void FollowBatch(Follower& follower);  // as far as the batch comes and the frame may go

// Before the first frame of a game.
void ResetSimulationPacing();
// Minutes of the game until the head world is copied anew, and until the next automatic save.
extern float AutoFlushCountdown, AutoSaveCountdown;
const Unit* FindSlowingMissile();  // which the player is to see, or null while none slows the game
// Part of a tick that has passed since the last one, in game time, when the game is slower than the frames.
extern float FrameTimeFraction;
