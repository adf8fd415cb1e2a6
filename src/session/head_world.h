#pragma once

#include <cstdint>

struct PlayerWorldState;
struct WorldState;

// The head world is never repaired: it is thrown away and copied anew from the reference world.

// A copy of the world with all that belongs to it. As a head world it takes over the values that rules and cities keep
// for each of the two worlds.
WorldState* CloneWorldState(const WorldState& source, bool isHead);
void CopyPlayerWorldState(PlayerWorldState& target, const PlayerWorldState& source);
void PublishCoverageTables(WorldState& world);

// When the head world is beyond the tick it starts anew from the reference world, and what it sent is forgotten. Also
// makes one where there is none.
void RollbackHeadWorld(int64_t tick);
// Before a request is answered: while a player pauses, it takes effect at the tick of the pause.
void RewindHeadWorldIfPaused();

// Only one thread at a time works on the head world: the simulation thread, or the main thread between its batches.
bool MayUseHeadWorld();

// Puts the calling thread into the head world. A thread that was there already stays, also when the world is replaced.
class HeadWorldScope {
  public:
    HeadWorldScope();
    ~HeadWorldScope();
    HeadWorldScope(const HeadWorldScope&) = delete;
    HeadWorldScope& operator=(const HeadWorldScope&) = delete;

  private:
    WorldState* m_outer;  // null: it was the head world
};
