#pragma once

#include <cstdint>

// What each thread keeps for itself.
struct ThreadLocalSettings {
    int worldSlot = 0;          // see core/threads/world_slot.h
    int pathSearchContext = 0;  // which copy of the path graphs it searches; -1 hands its searches to the path worker
    uint32_t disabledWeaponCategories = 0;  // the choice of weapons leaves these out
};
extern constinit thread_local ThreadLocalSettings TheThreadSettings;
inline ThreadLocalSettings& ThreadSettings() { return TheThreadSettings; }

// True on the thread that started the program.
bool IsMainThread();
