#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

struct MapStruct;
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
};

// The range rings of one unit on the map.
struct RangeDisplays {
    std::array<std::vector<RangeRing>, RangeRingGroupCount> rings;
};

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
