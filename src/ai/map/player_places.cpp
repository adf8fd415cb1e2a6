/*
 * Turns the map's lists by pairs of regions into lists by pairs of owners, and redoes only those
 * of sides whose land has changed. MoveAIPointsToRegionTable must run once the map's places are in
 * the player table; after that, each RefreshAIRegionData gathers the points, thins the lists out,
 * keeps the defences of what is left and gives new keys. The lists share their points with the
 * region table, so a refresh overwrites Score, StandIn and Key in place. OwnScore holds the value
 * from which each refresh starts.
 */
#include <algorithm>
#include <bit>
#include <bitset>
#include <cmath>
#include <map>
#include <optional>

#include "ai/map/places.h"
#include "ai/map/points.h"
#include "core/memory/scratch_list.h"
#include "core/threads/parallel.h"
#include "seams/places.h"
#include "state/map/map_struct.h"
#include "state/player.h"

// From the map's places by regions to those by players: the same points, most of them in no list.

namespace {

// A target rather than a limit: linked points and the least number per region can take a list
// beyond it.
constexpr ptrdiff_t ListLength = 60;
constexpr int LeastPerRegion = 4;

// The owners of the regions for whom the players' lists are made; nothing before the first time on a map.
std::optional<OwnerTable> ListedOwners;

using Sides = std::bitset<MaxRegions>;
using RelistedPoints = std::vector<std::pair<const AIListId, AIPointList>*>;

Sides FindSidesWithOtherLand(const OwnerTable& owners) {
    Sides sides;
    if (!ListedOwners) return sides.set();
    // Both owners are affected: if region 4 passes from side 2 to side 5, the lists of 2 and of 5
    // are redone.
    for (size_t region = 0; region < owners.size(); region++)
        if (const int before = (*ListedOwners)[region]; before != owners[region]) sides.set(before).set(owners[region]);
    return sides;
}

// All points of those sides' regions. The others' lists stay as they are.
RelistedPoints ListUnderOwners(const MapStruct& map, const OwnerTable& owners, const Sides& sides) {
    std::map<AIListId, AIPointList>& lists = AIPlayerPointTable.Lists();
    // One changed side is enough. Clearing and refilling must use this same test, or points would
    // be listed twice or get lost.
    auto isOfSides = [&](AIListId id) { return sides[id.first] || sides[id.second]; };
    for (auto& [id, list] : lists)
        if (isOfSides(id)) list.clear();
    for (const auto& [id, list] : AIRegionPointTable.Lists()) {
        if (id.first >= AISideCount || id.second >= AISideCount) continue;
        if (id.category == PlacementBorderDefence && !map.RegionAdjacency[id.first][id.second]) continue;
        // Lists flow together here: if side 2 owns regions 1 and 3 and side 5 owns region 4, the
        // lists {1, 4} and {3, 4} both end up in {2, 5}.
        const AIListId ofOwners{owners[id.first], owners[id.second], id.category};
        if (!isOfSides(ofOwners)) continue;
        AIPointList& all = lists[ofOwners];
        all.insert(all.end(), list.begin(), list.end());
    }
    RelistedPoints relisted;
    for (auto& entry : lists)
        if (isOfSides(entry.first)) relisted.push_back(&entry);
    return relisted;
}

// Side by side: the action changes nothing but the list and its points.
template <class Action>
void ForEachList(const RelistedPoints& lists, Action&& action) {
    constexpr size_t atOnce = 16;
    ParallelFor(0, lists.size(), atOnce, [&](size_t first, size_t end) {
        for (size_t i = first; i < end; i++) action(lists[i]->first, lists[i]->second);
    });
}

// Points at one place become the first of them, with the sum of their scores.
void MergeCoincident(AIPointList& list) {
    // Places are compared after rounding to a ten-thousandth of the map: 0.50001 and 0.50004 both
    // become 5000, 0.50006 becomes 5001.
    constexpr float placesPerMap = 10000;
    constexpr uint64_t scatter = 0x9E3779B97F4A7C15;
    struct Seen {
        int64_t place;
        AIPoint* point = nullptr;
    };
    ScratchList<Seen> table;
    std::vector<Seen>& seen = table.items;
    // At most half of the slots are ever used, so the search below always meets a free one. 60
    // points need 122, which makes 128 slots and a shift of 57. The 2 added keeps the shift below
    // 64 for an empty list.
    seen.assign(std::bit_ceil(2 * list.size() + 2), {});
    const int shift = 64 - std::countr_zero(seen.size());
    std::erase_if(list, [&](AIPoint* point) {
        const int64_t place = std::llround(point->X * placesPerMap) << 32 | std::llround(point->Y * placesPerMap);
        // The multiplication spreads the place over the high bits, and the shift keeps just enough
        // of them for an index.
        size_t at = uint64_t(place) * scatter >> shift;
        while (seen[at].point && seen[at].place != place) at = (at + 1) % seen.size();
        if (!seen[at].point) {
            seen[at] = {place, point};
            return false;
        }
        seen[at].point->Score += point->Score;
        point->StandIn = seen[at].point;
        return true;
    });
}

// Keeps what is linked to, the best of the rest, and a few more for each region that would go short.
void KeepBest(AIPointList& list) {
    // Short lists stay as they are, even with several points at one place.
    if (std::ssize(list) <= ListLength) return;
    AIPointList kept, rest;
    rest.reserve(list.size());
    // Link targets are neither merged nor dropped here, as other points refer to them.
    for (AIPoint* point : list) (point->IsLinkTarget ? kept : rest).push_back(point);
    MergeCoincident(rest);
    std::ranges::stable_sort(rest, std::greater(), &AIPoint::Score);

    // How many of the rest were kept by the region they lie in and the region they face. Link
    // targets aren't counted.
    std::array<int, NoAISide + 1> lyingIn{}, facing{};
    auto keep = [&](AIPoint*& point) {
        lyingIn[point->Side1]++;
        facing[point->Side2]++;
        // The null left behind tells the second pass that this point is taken.
        kept.push_back(std::exchange(point, nullptr));
    };
    // With 10 link targets, the 50 best of the rest are kept. If a region has only one among
    // those, the next loop adds up to three more from it.
    for (AIPoint*& point : rest)
        if (std::ssize(kept) < ListLength) keep(point);
    for (AIPoint*& point : rest)
        if (point && (lyingIn[point->Side1] < LeastPerRegion || facing[point->Side2] < LeastPerRegion)) keep(point);
    list = std::move(kept);
}

// Defences go with the objects that were thinned out, which are filed under the same sides.
void KeepDefencesOfListed(const RelistedPoints& lists) {
    // StandIn serves as a mark here: it was null for all relisted points that weren't merged, and
    // now each defence linked from a listed object points to itself. This runs on one thread
    // because it writes to points of other lists.
    for (const auto* entry : lists)
        if (entry->first.category != PlacementObjectDefence)
            for (const AIPoint* object : entry->second)
                for (const AIPointLink& link : object->Links)
                    if (link.Category == PlacementObjectDefence) link.Target->StandIn = link.Target;
    ForEachList(lists, [](AIListId id, AIPointList& list) {
        if (id.category != PlacementObjectDefence) return;
        std::erase_if(list, [](const AIPoint* point) { return !point->StandIn; });
        MergeCoincident(list);
    });
}

// No submarine can use water where it can't dive.
bool IsOnShallowWater(const AIPoint& point, const EncodedMapRaster& surface, const EncodedMapRaster& depths) {
    return DecodeCellTerrainClass(surface.SampleAt(point.X, point.Y)) == TerrainWater &&
           DecodeCellTerrainClass(depths.SampleAt(point.X, point.Y)) != TerrainWater;
}

void FinishLists(const MapStruct& map, const RelistedPoints& lists) {
    const RasterReader surface = map.GetLayerRaster(WaterLayer).Read(),
                       depths = map.GetLayerRaster(SubmergedLayer).Read();
    ForEachList(lists, [&](AIListId id, AIPointList& list) {
        for (size_t i = 0; i < list.size(); i++) {
            // Numbers are given before unusable points go, so they can have gaps: if the second of
            // three is removed, 0 and 2 remain.
            list[i]->Key = MakeAIPointKey(id, i);
            // If either layer is missing, every point counts as usable.
            const bool isUsable = !surface || !depths || !IsOnShallowWater(*list[i], *surface, *depths);
            list[i]->StandIn = isUsable ? list[i] : nullptr;
        }
        std::erase_if(list, [](const AIPoint* point) { return !point->StandIn; });
    });
}

}  // namespace

void MoveAIPointsToRegionTable() {
    AIRegionPointTable = std::exchange(AIPlayerPointTable, {});
    AIBorderDefenceCopyTable = {};
    // Makes the next refresh redo the lists of all sides.
    ListedOwners.reset();
    for (const auto& [id, list] : AIRegionPointTable.Lists())
        for (AIPoint* point : list) {
            point->OwnScore = point->Score;
            for (const AIPointLink& link : point->Links) link.Target->IsLinkTarget = true;
            if (id.category == PlacementBorderDefence) AIBorderDefenceCopyTable.Append(id, *point).IsCopy = true;
        }
}

void RefreshAIRegionData(const MapStruct& map) {
    if (map.Regions.empty()) return;
    const OwnerTable owners = map.RegionOwnerTable;
    const RelistedPoints lists = ListUnderOwners(map, owners, FindSidesWithOtherLand(owners));
    // Only now, since the comparison above needs the owners of the previous refresh.
    ListedOwners = owners;
    ForEachList(lists, [](AIListId id, AIPointList& list) {
        for (AIPoint* point : list) {
            // Merging adds scores together; without this reset they would grow with each refresh.
            point->Score = point->OwnScore;
            point->StandIn = nullptr;
        }
        // Object defences wait for KeepDefencesOfListed, which needs to know the objects that are
        // left.
        if (id.category != PlacementCityControl && id.category != PlacementObjectDefence) KeepBest(list);
    });
    KeepDefencesOfListed(lists);
    FinishLists(map, lists);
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
    // Uses the region table, so bases that were thinned out of the players' lists count too. Areas
    // already in the caller's list aren't added again.
    for (const AIPoint* base : AIRegionPointTable.List(region, region, PlacementNavalBase)) {
        int32_t cell = 0;
        map.SampleRaster(base->X, base->Y, WaterLayer, cell);
        int32_t area = DecodeCellConnectionArea(cell);
        if (std::ranges::find(areas, area) == areas.end()) areas.push_back(area);
    }
}
