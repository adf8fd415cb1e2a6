#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/color.h"

struct MissileType;
struct RadarType;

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

// A range as the map shows it, in km.
struct RangeDisplay {
    float radius = 0;
    float innerRadius = 0;  // of a hole
    Color color;
    float alpha = 1;
    bool fadeOutward = false;  // from the centre to nothing at the radius
    bool fadeEdge = false;     // the outline is soft
    bool simple = false;       // of few triangles
    int blinkPeriod = 0;       // UI ticks; 0 for a steady colour
    Color blinkColor{};
};

struct RangeRing {
    int32_t id = 0;  // grows by one for each ring made
    bool disabled = false;
    bool shown = false;        // in this frame
    bool forCoverage = false;  // shown because of the coverage setting
    RangeDisplay ring;
    // What it shows the range of; null for the others.
    const RadarType* radar = nullptr;
    const ::MissileType* missile = nullptr;
};

// The range rings of one unit on the map.
struct RangeDisplays {
    std::array<std::vector<RangeRing>, RangeRingGroupCount> rings;
};
