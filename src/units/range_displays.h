#pragma once

#include <array>
#include <cstdint>
#include <vector>

struct RangeDisplay;

enum RangeRingGroup {
    RadarRings,
    OccupationRing,
    PlacementRing,
    WeaponRings,
    FlightRangeRing,
    SafeRangeRing,
    SatelliteRings,
    PlannerRing,
    RangeRingGroupCount,
};

struct RangeRing {
    int32_t id = 0;  // grows by one for each ring made
    bool disabled = false;
    RangeDisplay* ring = nullptr;  // shared: counts its users
};

// The range rings of one unit on the map.
struct RangeDisplays {
    std::array<std::vector<RangeRing>, RangeRingGroupCount> rings;
};
