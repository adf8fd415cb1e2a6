#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

struct MapStruct;
struct MissileType;
struct RadarType;
struct RangeDisplay;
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

struct RangeRing {
    int32_t id = 0;  // grows by one for each ring made
    bool disabled = false;
    bool shown = false;        // in this frame
    bool forCoverage = false;  // shown because of the coverage setting
    std::shared_ptr<RangeDisplay> ring;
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

void RebuildWeaponRangeDisplay(Unit& unit);
void RebuildRangeDisplays(Unit& unit);  // all but the weapons'
void RebuildRadarRings(Unit& unit);     // when its radar changed
void RefreshWeaponRanges(Unit& unit);   // when a weapon's range changed

// Rings of one colour are drawn together, so that they melt into one outline.
struct PlacedRing {
    std::shared_ptr<RangeDisplay> ring;
    float mapX = 0, mapY = 0;
};
using RingsOfAFrame = std::vector<std::vector<PlacedRing>>;
const RingsOfAFrame& CollectMapRangeRings();  // once a frame
void CollectRangeRings(Unit& unit, RingsOfAFrame& rings);
void CollectPlannerRings(Unit& unit, float radiusLimit, RingsOfAFrame& rings);
