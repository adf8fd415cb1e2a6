#pragma once

#include <cstdint>

struct Unit;

// Which rings show in this frame.
enum RangeRingChoice : uint32_t {
    ShowWeaponRings = 1,
    ShowRadarRings = 2,
    ShowSafeRange = 4,
    ShowFlightRange = 8,
    ShowSatelliteRings = 16,
    ShowOccupationRing = 64,
    ShowPlacementRing = 128,
};
void EnableRangeCircles(Unit& unit, uint32_t choice);
void ApplyCoverageFilter(Unit& unit);  // those that the map's choice of coverage names
