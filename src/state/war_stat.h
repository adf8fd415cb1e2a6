#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <vector>

constexpr int WarEventKinds = 11;  // 0 to 4 are hits by the five explosion classes

// How a war of one player against another goes.
struct WarStat {
    std::mutex lock;                  // guards the samples
    std::vector<float> war_progress;  // -1 to 1, oldest first; above 0 the owner is ahead
    int64_t NextSample = -1;          // world tick
    uint32_t eventMask = 0;           // the kinds that were counted in war
    // Events by kind, counted up to 255.
    std::array<uint8_t, WarEventKinds> ev{};   // while at war
    std::array<uint8_t, WarEventKinds> pev{};  // while not
};

void ClearWar(WarStat& stat);
