#pragma once

#include <cstdint>

// Whether the current world's tick is due for what happens once in `period` ticks.
bool IsTickPhase(int64_t period, int64_t phase);
// Between two ticks: the one that has just ended was a multiple of the period.
inline bool HasEndedTickOf(int64_t period) { return IsTickPhase(period, 1); }

// One tick of the current world.
void StepWorld();
// In the head world, every so many ticks: the reference worlds may follow, and who drifted off is brought back.
void AllowFurtherTicks();
// One tick of the reference world, with the computer players and the messages that are due. Main thread.
void StepReferenceTick();
// What the players' land yields is spent, after every twentieth tick.
void StepPlayerEconomy();
