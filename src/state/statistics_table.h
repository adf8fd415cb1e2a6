#pragma once

#include <array>
#include <cstdint>

#include "core/memory/by_player.h"

// What the statistics pass worked out for one of the worlds. The three outputs are production, science and espionage.
struct StatisticsTable {
    static constexpr int Regions = 256;
    template <class T>
    using ByRegion = std::array<T, Regions>;

    // By region
    std::array<ByRegion<float>, 3> outputs{};
    ByRegion<int64_t> population{};
    std::array<ByRegion<float>, 3> initialOutputs{};  // per head, were all its people alive
    ByRegion<int64_t> initialPopulation{};
    // By the regions' owner
    std::array<ByPlayer<float>, 3> ownerOutputs{};
    ByPlayer<int64_t> ownerInitialPopulation{};
    ByPlayer<int64_t> ownerPopulation{};
    // By the player who had them first
    ByPlayer<int64_t> originInitialPopulation{};
    ByPlayer<int64_t> originPopulation{};
    ByPlayer<float> homeBaseline{};
    std::array<ByPlayer<float>, 3> homeOutputs{};

    ByPlayer<int32_t> ownedRegions{};
    int64_t tick = -1;
};
