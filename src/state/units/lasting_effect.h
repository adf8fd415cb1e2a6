#pragma once

#include <cstdint>
#include <mutex>

#include "core/memory/slim_vector.h"
#include "core/threads/locks.h"

struct ExplosionType;

// What an explosion goes on doing to a unit or a city that it reached. Times are in game time.
struct LastingExplosionEffect {
    ExplosionType* type = nullptr;
    float value = 0;          // the time it has left
    float lastingDamage = 0;  // the dose of each application
    float lastingEffect = 0;  // the full duration
    float minHealth = 0;      // the fraction of health that it does not go below
    uint8_t by = 255;         // the player who caused it, 255 none
};

// Only the thread whose turn it is with a unit's world changes its list, others read it: hold the lock for both.
struct LastingExplosionEffects {
    LastingExplosionEffects() = default;
    LastingExplosionEffects(const LastingExplosionEffects& other) {
        std::lock_guard hold(other.lock);
        list = other.list;
    }
    LastingExplosionEffects& operator=(LastingExplosionEffects&&) = default;

    mutable SpinLock lock;
    SlimVector<LastingExplosionEffect> list;
};
