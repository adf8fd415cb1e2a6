#include "core/world_slot.h"

#include <atomic>

#include "core/thread_settings.h"

namespace {

std::atomic<WorldState*> WorldTable[WorldSlotCount];

}  // namespace

void SetThreadWorldSlot(WorldSlot slot) { ThreadSettings().worldSlot = slot; }

WorldState* GetCurrentWorld() { return GetWorldOfSlot(static_cast<WorldSlot>(ThreadSettings().worldSlot)); }

WorldState* GetWorldOfSlot(WorldSlot slot) { return WorldTable[slot].load(std::memory_order_acquire); }

void SetThreadWorldState(WorldState* world) {
    WorldTable[ThreadSettings().worldSlot].store(world, std::memory_order_release);
    if (!world) return;
    for (auto& slot : WorldTable) {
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
