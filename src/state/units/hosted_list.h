#pragma once

#include <cstdint>

#include "core/memory/slim_vector.h"

struct Unit;

struct HostedEntry {
    Unit* unit = nullptr;
    int32_t priority = 0;
    uint32_t uid = 0;  // names the unit while a world is being read
};
using HostedList = SlimVector<HostedEntry>;
