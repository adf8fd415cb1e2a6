#pragma once

#include <atomic>
#include <cstdint>

// The simulation thread steps the head world while the main thread draws; then the main thread steps the reference
// world. They take turns: Free, HeadBatch, BatchEnded, MainTurn, MainSteps, Free.
enum StepTurn : int32_t { Free = 0, HeadBatch = 1, MainSteps = 2, MainTurn = 3, BatchEnded = 4 };
extern std::atomic<int32_t> StepHandoff;
extern std::atomic<bool> SimulationThreadRunning;
