#pragma once

#include <array>
#include <cstdint>

// By these peers, saves and replays tell whether their rules are the same.
enum DataChecksum {
    MapChecksum = 0,
    UnitTypeChecksum = 1,
    MissileTypeChecksum = 2,
    ExplosionTypeChecksum = 3,
    RadarTypeChecksum = 4,
    TechnologyChecksum = 5,
    DataChecksumCount = 6,
};
using DataChecksums = std::array<uint32_t, DataChecksumCount>;

// Of the data that are loaded; the map's is the network session's business.
extern DataChecksums LoadedChecksums;
