#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "ai/map/places.h"
#include "ai/map/points.h"
#include "players/player.h"
#include "world/map_struct.h"

// From the map's places by regions to those by players. Hash tables here are only asked, never walked.

namespace {

constexpr ptrdiff_t ListLength = 60;
constexpr int LeastPerRegion = 4;

using PointSet = std::unordered_set<const AIPoint*>;
using Replacements = std::unordered_map<const AIPoint*, AIPoint*>;

void Redirect(AIPointTable& table, const Replacements& replacements) {
    for (auto& [id, list] : table.Lists())
        for (AIPoint* point : list)
            for (AIPointLink& link : point->Links)
                if (auto found = replacements.find(link.Target); found != replacements.end())
                    link.Target = found->second;
}

AIPointTable CopyUnderOwners(const AIPointTable& regions, const MapStruct& map) {
    AIPointTable players;
    Replacements copies;
    for (const auto& [id, list] : regions.Lists()) {
        if (id.first >= AISideCount || id.second >= AISideCount) continue;
        if (id.category == PlacementBorderDefence && !map.RegionAdjacency[id.first][id.second]) continue;
        AIListId owners{map.RegionOwnerTable[id.first], map.RegionOwnerTable[id.second], id.category};
        for (const AIPoint* point : list) copies[point] = &players.Append(owners, *point);
    }
    Redirect(players, copies);
    return players;
}

PointSet CollectLinkTargets(const AIPointTable& table) {
    PointSet targets;
    for (const auto& [id, list] : table.Lists())
        for (const AIPoint* point : list)
            for (const AIPointLink& link : point->Links) targets.insert(link.Target);
    return targets;
}

// Points at one place become the first of them, with the sum of their scores.
void MergeCoincidentAIPoints(AIPointList& list, Replacements& merged) {
    constexpr float placesPerMap = 10000;
    std::unordered_map<int64_t, AIPoint*> atPlace;
    std::erase_if(list, [&](AIPoint* point) {
        int64_t place = std::llround(point->X * placesPerMap) << 32 | std::llround(point->Y * placesPerMap);
        auto [first, isNew] = atPlace.try_emplace(place, point);
        if (isNew) return false;
        first->second->Score += point->Score;
        merged[point] = first->second;
        return true;
    });
}

// Keeps what is linked to, the best of the rest, and a few more for each region that would go short.
void ThinAIPointList(AIPointList& list, const PointSet& linked) {
    if (std::ssize(list) <= ListLength) return;
    AIPointList kept, rest;
    for (AIPoint* point : list) (linked.contains(point) ? kept : rest).push_back(point);
    Replacements unlinkedTwins;
    MergeCoincidentAIPoints(rest, unlinkedTwins);
    std::ranges::stable_sort(rest, std::greater(), &AIPoint::Score);

    std::array<int, NoAISide + 1> lyingIn{}, facing{};
    auto keep = [&](AIPoint*& point) {
        lyingIn[point->Side1]++;
        facing[point->Side2]++;
        kept.push_back(std::exchange(point, nullptr));
    };
    for (AIPoint*& point : rest)
        if (std::ssize(kept) < ListLength) keep(point);
    for (AIPoint*& point : rest)
        if (point && (lyingIn[point->Side1] < LeastPerRegion || facing[point->Side2] < LeastPerRegion)) keep(point);
    list = std::move(kept);
}

}  // namespace

void MoveAIPointsToRegionTable() {
    AIRegionPointTable = std::exchange(AIPlayerPointTable, {});
    AIBorderDefenceCopyTable = {};
    for (const auto& [id, list] : AIRegionPointTable.Lists())
        if (id.category == PlacementBorderDefence)
            for (const AIPoint* point : list) AIBorderDefenceCopyTable.Append(id, *point).IsCopy = true;
}

void DeriveAIPlayerPointTables(const MapStruct& map, int player) {
    AIPointTable table = CopyUnderOwners(AIRegionPointTable, map);
    auto isSelected = [&](AIListId id) { return player == -1 || id.first == player || id.second == player; };

    PointSet linked = CollectLinkTargets(table);
    for (auto& [id, list] : table.Lists())
        if (isSelected(id) && id.category != PlacementCityControl && id.category != PlacementObjectDefence)
            ThinAIPointList(list, linked);

    // Defences go with the objects that were thinned out.
    linked = CollectLinkTargets(table);
    Replacements merged;
    for (auto& [id, list] : table.Lists()) {
        if (!isSelected(id) || id.category != PlacementObjectDefence) continue;
        std::erase_if(list, [&](const AIPoint* point) { return !linked.contains(point); });
        MergeCoincidentAIPoints(list, merged);
    }
    Redirect(table, merged);

    for (auto& [id, list] : table.Lists())
        for (AIPoint* point : list)
            for (AIPointLink& link : point->Links) link.Side = map.RegionOwnerTable[link.Side];
    table.DropLinksToUnlistedPoints();
    table.Renumber();
    AIPlayerPointTable = std::move(table);
}

void RefreshAIPointCells(const MapStruct& map) {
    size_t dropped = 0;
    for (auto& [id, list] : AIPlayerPointTable.Lists())
        dropped += std::erase_if(list, [&](AIPoint* point) { return !point->RefreshCells(map); });
    if (dropped) AIPlayerPointTable.DropLinksToUnlistedPoints();
    for (auto& [id, list] : AIBorderDefenceCopyTable.Lists())
        for (AIPoint* point : list) point->RefreshCells(map);
}

std::vector<Vec2> CollectAILandPoints(int region, int player, int owner) {
    std::vector<Vec2> places;
    for (int category :
         {PlacementMissileSilo, PlacementCityDefence, PlacementRadar, PlacementOverHorizonRadar, PlacementAirbase,
          PlacementMobileMissile, PlacementShore, PlacementCityControl, PlacementBorderDefence})
        for (const AIPoint* point : AIPlayerPointTable.List(player, owner, category))
            if (point->Side1 == region) places.push_back({point->X, point->Y});
    return places;
}

void CollectNavalBaseWaterAreas(const MapStruct& map, int region, std::vector<int32_t>& areas) {
    for (const AIPoint* base : AIRegionPointTable.List(region, region, PlacementNavalBase)) {
        int32_t cell = 0;
        map.SampleRaster(base->X, base->Y, WaterLayer, cell);
        int32_t area = DecodeCellConnectionArea(cell);
        if (std::ranges::find(areas, area) == areas.end()) areas.push_back(area);
    }
}
