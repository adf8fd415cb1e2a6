#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <vector>

#include "ai/map/points.h"
#include "ai/plans/update.h"
#include "core/memory/player_set.h"

struct Region;
struct Unit;

// Choosing among the places that computer players know. No point is given that enemy forces occupy.

// Which points of the player's plans a new one keeps away from.
enum AISpreadBit : uint8_t { SpreadFromTargets = 1, SpreadFromWaits = 2, SpreadFromDeployments = 4 };

struct AIPointQuery {
    int player = -1;
    int category = PlacementAny;
    std::span<const int32_t> extraCategories = {};
    int32_t maxReach = std::numeric_limits<int32_t>::max();
    bool fullCheck = false;  // rather none that a plan uses or that has an own unit nearby
    uint8_t spread = 0;
    bool perOwner = false;  // the points that a side has for itself, not those that the player has against it
};

// With spread the references, when given, stand for the plans' points.
AIPoint* CollectAIPoints(const AIPointQuery& query, PlayerSet sides,
                         const std::vector<GlobePoint>* references = nullptr, const RegionFlags* regions = nullptr);
// Of one of the categories that can stand in for the one that is asked for.
AIPoint* CollectAIPointsWithFallback(const AIPointQuery& query, PlayerSet sides);
// With `preferHeavy` points with a score above 1 come first.
AIPoint* CollectAIPointsInRegion(const AIPointQuery& query, int region, bool preferHeavy);
AIPoint* PickAIPointNear(int player, int category, int32_t maxReach, bool checkClear, const AIPoint& reference,
                         bool avoidPlanPoints);
AIPoint* PickLinkedAIPoint(int player, const AIPoint& point, int category, bool checkClear, bool ownSideOnly);
bool IsAIPointClearOfOwnUnits(float mapX, float mapY, int player, const Unit* ignored);
// The weights are the angles from the reference, ascending.
std::vector<AIPointLink> SortAIPointsByDistance(std::span<AIPoint* const> points, const GlobePoint& reference);
// By the length of the unit's way there; not where one of the others is going.
AIPoint* FindNearestReachableAIPoint(int player, int category, const Unit& unit, std::span<Unit* const> others = {});

// ---- Points from which a region's cities can be reached ----

struct RegionPointQuery {
    int player = -1;
    int region = -1;
    float reachKm = 0;
    bool includeRegion = false;  // beside its neighbours
    bool land = true;
    bool farFromBorder = false;
    bool fullCover = false;  // all cities must be within reach
    bool neutral = false;    // only where the player may build
    const Region* extraRegion = nullptr;
};
AIPoint* PickPointForRegion(const RegionPointQuery& query);

// In km, over the points in the friendly regions around; all 0 without such a region.
struct RegionCoverage {
    float nearestCity = 0;
    float leastToCoverAll = 0;  // from the best point to the city farthest from it
    float mostToCoverAll = 0;
};
RegionCoverage MeasureRegionCoverage(int player, int region, bool land);
