#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/color.h"

struct GlobePoint;
struct MissileType;
struct RadarType;
struct Unit;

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

// Units of the head world have no rings.
RangeDisplays MakeRangeDisplays(const Unit& unit);  // as they are before the player switches any
RangeDisplays& GetRangeDisplays(Unit& unit);        // made when first asked for
void RebuildWeaponRangeDisplay(Unit& unit);
void RebuildRangeDisplays(Unit& unit);
void RebuildRadarRings(Unit& unit);    // when its radar changed
void RefreshWeaponRanges(Unit& unit);  // when a weapon's range changed

// Rings of one colour are drawn together, so that they melt into one outline.
struct PlacedRing {
    RangeDisplay ring;
    float mapX = 0, mapY = 0;
};
using RingsOfAFrame = std::vector<std::vector<PlacedRing>>;
void CollectMapRangeRings();  // once a frame
void CollectRangeRings(Unit& unit);
void CollectRing(const RangeDisplay& ring, const GlobePoint& centre);
RingsOfAFrame TakeCollectedRings();
