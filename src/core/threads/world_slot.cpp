#include "core/threads/world_slot.h"

std::atomic<WorldState*> WorldTable[WorldSlotCount];

void SetThreadWorldSlot(WorldSlot slot) { ThreadSettings().worldSlot = slot; }

void SetThreadWorldState(WorldState* world) {
    WorldTable[ThreadSettings().worldSlot].store(world, std::memory_order_release);
    if (!world) return;
    for (auto& slot : WorldTable) {
        if (slot.load(std::memory_order_relaxed)) continue;  // nearly always
        WorldState* none = nullptr;
        slot.compare_exchange_strong(none, world, std::memory_order_acq_rel);
    }
}

void SetWorldOfSlot(WorldSlot slot, WorldState* world) { WorldTable[slot].store(world, std::memory_order_release); }

void ReplaceWorldInSlots(WorldState* old, WorldState* world) {
    if (!old) return;
    for (auto& slot : WorldTable) {
        WorldState* expected = old;
        slot.compare_exchange_strong(expected, world, std::memory_order_acq_rel);
    }
}
