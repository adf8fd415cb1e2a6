#pragma once

#include <cstdint>
#include <vector>

struct MissileType;

// So many missiles of a type: loaded, stored, in stock, asked for, or as a rule lists them.
struct MissileLoadEntry {
    enum AutoEngageMode {
        EngageOff,
        EngageAlways,
        EngageWhenAttacked,
        EngageWhenAttackedAI,
        EngageByNuke,
        EngageByNukeAI
    };

    MissileLoadEntry() = default;
    MissileLoadEntry(MissileType* type, int32_t count);  // switched on unless the type starts switched off

    // In an order that leaves no gaps: a unit's entries are read again and again.
    MissileType* type = nullptr;
    int32_t Count = 0;
    int32_t Launch = 1;  // at once
    float Time = 1;      // between launches
    int32_t AutoEngage = EngageOff;
    int32_t ReservedTick = 0;  // of the world, when the unit last chose the entry for an order
    bool Enabled = true;
    bool Principal = false;
    bool DefaultOff = false;
    uint8_t LaunchPoint = 0;  // of the launcher's model
};
using MissileList = std::vector<MissileLoadEntry>;
