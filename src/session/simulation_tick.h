#pragma once

#include <cstdint>

// One tick of the current world.
void StepWorld();
// In the head world, every so many ticks: the reference worlds may follow, and who drifted off is brought back.
void AllowFurtherTicks();
// One tick of the reference world, with the computer players and the messages that are due. Main thread. Beside the
// head world computers don't think: they are asked for each of these ticks when that one rests, which is also when
// anything could come of it.
void StepReferenceTick(bool computersThink = true);
void LetComputersThink(int64_t tick);
