#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>

// The simulation thread steps the head world while the main thread draws; then the main thread steps the reference
// world (session/reference_step.h). They take turns: Free, HeadBatch, MainTurn, MainSteps, Free.
// session/side_by_side.h tells of the exception.
enum StepTurn : int32_t { Free = 0, HeadBatch = 1, MainSteps = 2, MainTurn = 3 };
extern std::atomic<int32_t> StepHandoff;
void FreeWorlds();  // for the next batch
void AwaitFreeWorlds(std::chrono::steady_clock::time_point deadline);

void StartSimulationThread();
void StopSimulationThread();  // waits
extern std::atomic<bool> SimulationThreadRunning;

// Without the thread this and StepReferenceWorld can be called in turn, which always gives the same game.
void RunHeadWorldBatch();  // steps the head world while it may run ahead
