#pragma once

#include <cstdint>

struct PlayerWorldState;
struct WorldState;

// The head world is never repaired: it is thrown away and copied anew from the reference world.

// A head world: a copy with all that belongs to it, and with the values that rules and cities keep for each world.
WorldState* CloneWorldState(const WorldState& source);
void CopyPlayerWorldState(PlayerWorldState& target, const PlayerWorldState& source);
void PublishCoverageTables(WorldState& world);

// All three on the main thread, between two ticks of the reference world, while no other thread reads it.
// The head world starts anew from the reference world, and what it sent beyond that is forgotten.
void RebuildHeadWorld();
void RollbackHeadWorld(int64_t tick);  // likewise, if there is none or it is beyond the tick
// While a player pauses, what is asked for takes effect at the tick of the pause: the head world goes back to it as
// soon as the reference world is there. What it has answered before that moves the pause instead, so nothing is lost.
void RewindHeadWorldIfPaused();
