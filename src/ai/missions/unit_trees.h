#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "core/geometry/globe.h"

struct AIPlan;
struct Region;
struct Unit;

// What every mission wants to know of a unit and of those that it carries, worked out once for a planning cycle.
struct UnitTreeNode {
    ::Unit* Unit = nullptr;
    AIPlan* Plan = nullptr;
    const Region* RegionAt = nullptr;
    uint32_t SupportCaps = 0;                 // bits of the support types that it serves
    const Region* HomeRegion = nullptr;       // where it belongs; on friendly ground where it is really going
    const Region* PlainHomeRegion = nullptr;  // where it belongs
    const Region* CarrierRegion = nullptr;    // where it stands, or whatever carries it
    GlobePoint Destination;
    // In km.
    float SurfaceRange = 0;
    float AntiAirRange = 0;
    float AntiMissileRange = 0;
    float RadarRange = 0;
    float CombatRadius = 0;
    std::vector<UnitTreeNode> Children;
    const Region* OrderRegion = nullptr;  // where it is going to launch them
};
// None for a unit that only counts as part of its host.
std::optional<UnitTreeNode> BuildUnitTreeNode(Unit& unit);
