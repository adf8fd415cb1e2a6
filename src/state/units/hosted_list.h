#pragma once

#include <cstdint>

#include "core/memory/slim_vector.h"

struct Unit;
struct UnitType;
struct WeaponConfig;

struct HostedEntry {
    Unit* unit = nullptr;
    int32_t priority = 0;
    uint32_t uid = 0;  // names the unit while a world is being read
};
using HostedList = SlimVector<HostedEntry>;

// What guests of a type are armed with; null for nothing.
struct GuestConfig {
    UnitType* type = nullptr;
    WeaponConfig* config = nullptr;
    WeaponConfig* asked = nullptr;  // the player's choice until it is confirmed
};
