#pragma once

#include <cstdint>

// One tick of the current world.
void StepWorld();
// In the head world, every so many ticks: the reference worlds may follow, and who drifted off is brought back.
void AllowFurtherTicks();
// One tick of the reference world, with the computer players and the messages that are due. Main thread.
void StepReferenceTick();
