/*
 * Derives from a map's cities, adjacency and landing pairs what its regions need: their cities,
 * land areas, centres, links to neighbours and coastal waters. BuildRegionLinks runs the steps in
 * order, since the owner masks need the land areas that CollectCities gathers. The table
 * landAreaOwners is shared by all calls and refilled by each UpdateSharedLandOwnerMasks.
 * Region::PickPlacementPoints chooses places for units and falls back on the cities collected
 * here.
 */
#include "players/land/region_links.h"

#include <algorithm>
#include <limits>
#include <mutex>

#include "core/random.h"
#include "core/threads/world_slot.h"
#include "rules/units/unit_type.h"
#include "seams/places.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/dummy_units.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/placement.h"
#include "units/unit_queries.h"

// What follows from where the regions' cities stand, and the places for units that it gives.

namespace {

// By land connection area, the players who own a region with a city on it.
std::vector<PlayerSet> landAreaOwners;

void AddOnce(std::vector<int32_t>& values, int32_t value) {
    if (std::ranges::find(values, value) == values.end()) values.push_back(value);
}

void CollectCities(MapStruct& map) {
    for (auto& region : map.Regions) {
        region->Cities.clear();
        region->LandAreas.clear();
        region->Centre = GlobePoint();
        region->Centre.vector = {0, 0, 0};
    }
    for (auto& city : map.Cities) {
        if (city->RegionIndex < 0 || city->RegionIndex >= static_cast<int>(map.Regions.size())) continue;
        Region& region = *map.Regions[city->RegionIndex];
        region.Cities.push_back(city.get());
        region.Centre.vector = region.Centre.vector + city->Position.vector;
        if (city->LandArea >= 0) AddOnce(region.LandAreas, city->LandArea);
    }
    for (auto& region : map.Regions) {
        std::ranges::sort(region->LandAreas);
        // Without cities the centre stays the zero vector, which has no direction to normalize.
        if (region->Cities.empty()) continue;
        // The sum of the cities' directions, brought back to the globe: (1, 0, 0) and (0, 1, 0)
        // give about (0.71, 0.71, 0).
        region->Centre.vector = NormalizeVec3(region->Centre.vector);
        region->Centre.UpdateMapCoords();
    }
}

void LinkNeighbours(MapStruct& map) {
    for (auto& region : map.Regions) {
        region->Links.clear();
        for (auto& other : map.Regions)
            if (other != region && map.RegionAdjacency[region->Index][other->Index])
                region->Links.push_back({other.get(), {}});
    }
    // A pair goes only to the link from its first region to its second. If the two aren't adjacent
    // there is no such link, and the pair is dropped.
    for (const LandCrossingPair& crossing : map.LandCrossings) {
        Region* region = GetRegionByIndex(crossing.first.region);
        if (!region) continue;
        for (RegionLink& link : region->Links)
            if (link.Region->Index == crossing.second.region) link.Pairs.push_back(crossing);
    }
    for (auto& region : map.Regions)
        for (RegionLink& link : region->Links)
            std::ranges::stable_sort(link.Pairs, {},
                                     [](const LandCrossingPair& pair) { return pair.first.x + pair.first.y; });
}

}  // namespace

void UpdateSharedLandOwnerMasks(MapStruct& map) {
    // Two passes, because a region's mask needs the owners of all the regions that share its land.
    std::ranges::fill(landAreaOwners, PlayerSet());
    auto ownersOf = [](int32_t area) -> PlayerSet& {
        // Grows to the highest area asked for. Growing may move the entries, so a returned
        // reference mustn't be kept across another call.
        if (area >= static_cast<int32_t>(landAreaOwners.size())) landAreaOwners.resize(area + 1);
        return landAreaOwners[area];
    };
    for (const auto& region : map.Regions)
        if (region->IsOwned())
            for (int32_t area : region->LandAreas) ownersOf(area).Add(region->Owner);
    for (auto& region : map.Regions) {
        region->SharedLandOwnerMask = {};
        for (int32_t area : region->LandAreas) region->SharedLandOwnerMask |= ownersOf(area);
    }
}

void BuildRegionLinks() {
    SharedRegionClusters.tick = -1;
    if (!CurrentMap) return;
    MapStruct& map = *CurrentMap;
    CollectCities(map);
    LinkNeighbours(map);
    UpdateSharedLandOwnerMasks(map);
    for (auto& region : map.Regions) {
        region->CoastalWaterAreas.clear();
        CollectNavalBaseWaterAreas(map, region->Index, region->CoastalWaterAreas);
        std::ranges::sort(region->CoastalWaterAreas);
    }
    // The links hold copies by now. A second run without new crossings would leave the links
    // without pairs.
    map.LandCrossings = {};
}

std::vector<GlobePoint> Region::PickPlacementPoints(int count, bool avoidGroundUnits, int landArea) const {
    std::vector<GlobePoint> points;
    const WorldState* world = GetCurrentWorld();
    if (!CurrentMap || count <= 0) return points;

    std::vector<const Unit*> others;
    auto gather = [&](Unit* unit) {
        if (unit->Type && unit->Type->UnitClass == GroundClass && ::GetRegionIndex(*unit) == Index)
            others.push_back(unit);
    };
    if (avoidGroundUnits && world) {
        for (const UnitNode& node : world->units) gather(node.unit);
        std::ranges::for_each(DummyUnits[world->Half()], gather);
    }
    auto distanceToOthers = [&](const GlobePoint& point) {
        // Without units to avoid, this stays the largest float, and every point counts as far.
        float distance = std::numeric_limits<float>::max();
        for (const Unit* unit : others) distance = std::min(distance, unit->Position.DistanceTo(point));
        return distance;
    };
    float spacing = CurrentMap->MIN_POSITIONING_DISTANCE;

    // What lies beyond the spacing from the units to avoid goes to `far` and is used up first;
    // `near` is the reserve.
    std::vector<GlobePoint> far, near;
    for (int player = 0; player < PlayerCount; player++)
        for (const Vec2& place : CollectAILandPoints(Index, player, IsOwned() ? Owner : player)) {
            GlobePoint point(place.x, place.y);
            if (landArea != -1 && GetConnectionAreaAtPoint(point, LandLayer) != landArea) continue;
            (distanceToOthers(point) > spacing * RadiansPerKm ? far : near).push_back(point);
        }

    // No prepared points: scatter some round the cities, content with half the spacing. This may
    // give fewer than `count`, or none.
    if (far.empty() && near.empty()) {
        constexpr float ringWidth = 0.01220703125f;
        for (const City* city : Cities) {
            if (landArea != -1 && city->LandArea != landArea) continue;
            for (const Vec2& place : ScatterPlacementPoints(city->Position, spacing / MapWidthKm, ringWidth,
                                                            TerrainLand, Index, Owner, count)) {
                GlobePoint point(place.x, place.y);
                if (distanceToOthers(point) > spacing / 2 * RadiansPerKm) points.push_back(point);
            }
        }
        // Shuffled before the cut, or the first cities could get all the places.
        std::ranges::shuffle(points, GetRandomEngine());
        if (points.size() > static_cast<size_t>(count)) points.resize(count);
        return points;
    }

    // Every turn adds one point and the two lists together never shrink, so exactly `count` come
    // back, with places reused if need be. With far {A, B}, near {C} and a count of 4, A and B go
    // first, then two out of {C, A, B}.
    while (static_cast<int>(points.size()) < count) {
        if (far.empty()) far.swap(near);
        size_t pick = RandomBelow(static_cast<int>(far.size()));
        GlobePoint point = far[pick];
        std::vector<Vec2> around =
            ScatterPlacementPoints(point, 0, 4 * spacing / MapWidthKm, TerrainLand, Index, Owner, 1);
        if (!around.empty()) {
            GlobePoint beside(around[0].x, around[0].y);
            if (distanceToOthers(beside) >= spacing / 2 * RadiansPerKm) point = beside;
        }
        points.push_back(point);
        // The prepared point goes to the reserve, not the shifted one; this must come before its
        // slot is overwritten.
        near.push_back(far[pick]);
        far[pick] = far.back();
        far.pop_back();
    }
    return points;
}
