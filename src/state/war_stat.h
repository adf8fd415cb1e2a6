#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <vector>

// What one player does to another. Files keep the numbers.
enum WarEvent : uint8_t {
    TacticalHit,  // by a missile of this category, like the next four
    StrategicHit,
    ChemicalHit,
    BiologicalHit,
    ConventionalHit,
    StrategicHitOnCity,    // that it was aimed at
    KeyUnitLost,           // of a type with AttackIfDestroyed
    KeyUnitTargeted,       // by a tactical or strategic missile
    StrategicMissileSeen,  // on its way to the player's land
    RegionLost,
    Provocation,  // read, but so far nothing counts as one
    WarEventKinds
};

// How a war of one player against another goes.
struct WarStat {
    std::mutex lock;                  // guards the samples
    std::vector<float> war_progress;  // -1 to 1, oldest first; above 0 the owner is ahead
    int64_t NextSample = -1;          // world tick
    uint32_t eventMask = 0;           // the kinds that were counted in war
    // By kind, counted up to 255.
    std::array<uint8_t, WarEventKinds> ev{};   // while at war
    std::array<uint8_t, WarEventKinds> pev{};  // while not
};

void ClearWar(WarStat& stat);
