#pragma once

#include <atomic>

#include "core/threads/thread_settings.h"

struct WorldState;

// Every thread reaches the game's state through its world slot, an index into a table of six worlds. A thread that
// never chose one uses the first.
enum WorldSlot {
    ReferenceWorldSlot = 0,
    SimulationWorldSlot = 1,
    AIStrategyWorldSlot = 2,
    AIDiplomacyWorldSlot = 3,
    TransportWorkerWorldSlot = 4,
    PathWorkerWorldSlot = 5,
    WorldSlotCount
};

// Chooses the calling thread's slot, once, when the thread starts.
void SetThreadWorldSlot(WorldSlot slot);

extern std::atomic<WorldState*> WorldTable[WorldSlotCount];
// The world of any slot, or null.
inline WorldState* GetWorldOfSlot(WorldSlot slot) { return WorldTable[slot].load(std::memory_order_acquire); }
// The world of the calling thread's slot, or null.
inline WorldState* GetCurrentWorld() { return GetWorldOfSlot(static_cast<WorldSlot>(ThreadSettings().worldSlot)); }

// Points the calling thread's slot at a world, and every slot that is still empty too. Null empties this slot alone.
void SetThreadWorldState(WorldState* world);

void SetWorldOfSlot(WorldSlot slot, WorldState* world);
// For every thread that uses the old world.
void ReplaceWorldInSlots(WorldState* old, WorldState* world);

// Works on another world until the end of the scope.
class WorldScope {
  public:
    explicit WorldScope(WorldState* world) : m_outer(GetCurrentWorld()) { SetThreadWorldState(world); }
    ~WorldScope() { SetThreadWorldState(m_outer); }
    WorldScope(const WorldScope&) = delete;
    WorldScope& operator=(const WorldScope&) = delete;

  private:
    WorldState* m_outer;
};
