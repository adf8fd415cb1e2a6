#include <algorithm>
#include <atomic>
#include <bit>
#include <cmath>
#include <map>

#include "ai/map/places.h"
#include "ai/map/points.h"
#include "core/memory/scratch_list.h"
#include "core/threads/parallel.h"
#include "seams/places.h"
#include "state/map/map_struct.h"
#include "state/player.h"

// From the map's places by regions to those by players. Most are left out, so that only the others are copied. Hash
// tables here are only asked, never walked.

namespace {

constexpr ptrdiff_t ListLength = 60;
constexpr int LeastPerRegion = 4;

struct Candidate {
    AIPoint* point;  // in the table by regions
    float score;
};
using CandidateList = std::vector<Candidate>;
using Candidates = std::map<AIListId, CandidateList>;

Candidates ListUnderOwners(AIPointTable& regions, const MapStruct& map) {
    Candidates players;
    for (const auto& [id, list] : regions.Lists()) {
        if (id.first >= AISideCount || id.second >= AISideCount) continue;
        if (id.category == PlacementBorderDefence && !map.RegionAdjacency[id.first][id.second]) continue;
        CandidateList& ofOwners =
            players[{map.RegionOwnerTable[id.first], map.RegionOwnerTable[id.second], id.category}];
        for (AIPoint* point : list) ofOwners.push_back({point, point->Score});
    }
    return players;
}

// Side by side: the action changes nothing but the list.
template <class Lists, class Action>
void ForEachList(Lists& lists, Action&& action) {
    std::vector<typename Lists::value_type*> entries;
    for (auto& entry : lists) entries.push_back(&entry);
    constexpr size_t atOnce = 16;
    ParallelFor(0, entries.size(), atOnce, [&](size_t first, size_t end) {
        for (size_t i = first; i < end; i++) action(entries[i]->first, entries[i]->second);
    });
}

AIPointNotes CollectLinkTargets(const Candidates& players) {
    AIPointNotes targets(AIRegionPointTable);
    for (const auto& [id, list] : players)
        for (const Candidate& candidate : list)
            for (const AIPointLink& link : candidate.point->Links) targets[link.Target] = link.Target;
    return targets;
}

// Points at one place become the first of them, with the sum of their scores.
void MergeCoincident(CandidateList& list, AIPointNotes* merged) {
    constexpr float placesPerMap = 10000;
    constexpr uint64_t scatter = 0x9E3779B97F4A7C15;
    struct Seen {
        int64_t place;
        size_t number = SIZE_MAX;  // none
    };
    ScratchList<Seen> table;
    std::vector<Seen>& seen = table.items;
    seen.assign(std::bit_ceil(2 * list.size() + 2), {});
    const int shift = 64 - std::countr_zero(seen.size());
    size_t kept = 0;
    for (const Candidate candidate : list) {
        const AIPoint& point = *candidate.point;
        const int64_t place = std::llround(point.X * placesPerMap) << 32 | std::llround(point.Y * placesPerMap);
        size_t at = uint64_t(place) * scatter >> shift;
        while (seen[at].number != SIZE_MAX && seen[at].place != place) at = (at + 1) % seen.size();
        if (seen[at].number == SIZE_MAX) {
            seen[at] = {place, kept};
            list[kept++] = candidate;
            continue;
        }
        Candidate& first = list[seen[at].number];
        first.score += candidate.score;
        if (merged) (*merged)[&point] = first.point;
    }
    list.resize(kept);
}

// Keeps what is linked to, the best of the rest, and a few more for each region that would go short.
void Thin(CandidateList& list, const AIPointNotes& linked) {
    if (std::ssize(list) <= ListLength) return;
    CandidateList kept, rest;
    rest.reserve(list.size());
    for (const Candidate& candidate : list) (linked[candidate.point] ? kept : rest).push_back(candidate);
    MergeCoincident(rest, nullptr);
    std::ranges::stable_sort(rest, std::greater(), &Candidate::score);

    std::array<int, NoAISide + 1> lyingIn{}, facing{};
    auto keep = [&](Candidate& candidate) {
        lyingIn[candidate.point->Side1]++;
        facing[candidate.point->Side2]++;
        kept.push_back(std::exchange(candidate, {}));
    };
    for (Candidate& candidate : rest)
        if (std::ssize(kept) < ListLength) keep(candidate);
    for (Candidate& candidate : rest)
        if (const AIPoint* point = candidate.point;
            point && (lyingIn[point->Side1] < LeastPerRegion || facing[point->Side2] < LeastPerRegion))
            keep(candidate);
    list = std::move(kept);
}

void Copy(const Candidates& players, const AIPointNotes& merged, const MapStruct& map, AIPointTable& table) {
    table.Clear();
    AIPointNotes copies(AIRegionPointTable);
    // By category, so that a point takes the place of an earlier one with about as many links.
    for (int category = 0; category < AIPointCategoryCount; category++)
        for (const auto& [id, list] : players) {
            if (id.category != category) continue;
            table.Lists()[id].reserve(list.size());
            for (const auto& [point, score] : list) {
                AIPoint& copy = table.Append(id, *point);
                copy.Score = score;
                copies[point] = &copy;
            }
        }
    for (auto& [id, list] : table.Lists())
        for (AIPoint* point : list) {
            for (AIPointLink& link : point->Links) {
                const AIPoint* twin = merged[link.Target];
                link.Target = copies[twin ? twin : link.Target];
                link.Side = map.RegionOwnerTable[link.Side];
            }
            std::erase_if(point->Links, [](const AIPointLink& link) { return !link.Target; });
        }
    table.Renumber();
}

// No submarine can use water where it can't dive.
bool IsOnShallowWater(const AIPoint& point, const EncodedMapRaster& surface, const EncodedMapRaster& depths) {
    return DecodeCellTerrainClass(surface.SampleAt(point.X, point.Y)) == TerrainWater &&
           DecodeCellTerrainClass(depths.SampleAt(point.X, point.Y)) != TerrainWater;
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
    Candidates players = ListUnderOwners(AIRegionPointTable, map);
    auto isSelected = [&](AIListId id) { return player == -1 || id.first == player || id.second == player; };

    AIPointNotes linked = CollectLinkTargets(players);
    ForEachList(players, [&](AIListId id, CandidateList& list) {
        if (isSelected(id) && id.category != PlacementCityControl && id.category != PlacementObjectDefence)
            Thin(list, linked);
    });

    // Defences go with the objects that were thinned out.
    linked = CollectLinkTargets(players);
    AIPointNotes merged(AIRegionPointTable);
    ForEachList(players, [&](AIListId id, CandidateList& list) {
        if (!isSelected(id) || id.category != PlacementObjectDefence) return;
        std::erase_if(list, [&](const Candidate& candidate) { return !linked[candidate.point]; });
        MergeCoincident(list, &merged);
    });
    Copy(players, merged, map, AIPlayerPointTable);
}

void DropAIPointsOnShallowWater(const MapStruct& map) {
    const RasterReader surface = map.GetLayerRaster(WaterLayer).Read(),
                       depths = map.GetLayerRaster(SubmergedLayer).Read();
    if (!surface || !depths) return;
    std::atomic<size_t> dropped = 0;
    ForEachList(AIPlayerPointTable.Lists(), [&](AIListId, AIPointList& list) {
        dropped += std::erase_if(list, [&](AIPoint* point) { return IsOnShallowWater(*point, *surface, *depths); });
    });
    if (dropped) AIPlayerPointTable.DropLinksToUnlistedPoints();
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

void RefreshAIRegionData(const MapStruct& map, int player) {
    if (!map.Regions.empty()) DeriveAIPlayerPointTables(map, player);
    DropAIPointsOnShallowWater(map);
}
