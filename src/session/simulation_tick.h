#pragma once

#include <cstdint>

constexpr float TickTime = 0.0025f;  // game time of one tick

// Whether the current world's tick is due for what happens once in `period` ticks.
bool IsTickPhase(int64_t period, int64_t phase);

// One tick of the current world.
void StepWorld();
// One tick of the reference world, with the computer players and the messages that are due. Main thread.
void StepReferenceTick();
// What the players' land yields is spent, on every twentieth tick.
void StepPlayerEconomy();
