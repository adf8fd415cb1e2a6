/*
 * Copies, sorts and finds regions, answers questions about their cities and occupation, carries
 * their owners through snapshots and groups them into clusters. Lookups by index and snapshots
 * rely on a region's index being its place in the map's list. Clusters come from flooding along
 * the links: BuildRegionClusters sets the starting numbers and the mask of players, and
 * FloodRegionCluster spreads the lower numbers under that mask.
 */
#include "state/map/region.h"

#include <algorithm>
#include <atomic>
#include <limits>
#include <thread>
#include <tuple>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "graph/lazy_image.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/snapshot_version.h"
#include "state/statistics_table.h"
#include "state/unit_type_list.h"
#include "state/world_state.h"

const NamePair* FindRename(const NamePairList& renames, std::string_view from) {
    auto entry = std::ranges::find_if(renames, [&](const NamePair& rename) { return EqualNoCase(rename.From, from); });
    return entry != renames.end() ? &*entry : nullptr;
}

// Cities and Links still lead to the source's cities and regions afterwards. Walk marks, shares
// and the requested change of owner start afresh.
void Region::Copy(const Region& source, bool keepBorders) {
    *this = source;
    if (!keepBorders) Borders = nullptr;
    AutoOwner = -1;
    AutoOwnerUiTick = AutoOwnerTick = -1;
    ProductionShare = GdpShare = 0;
    SharedLandOwnerMask = {};
    TraversalStamps = {};
}

void Region::LoadImages() {
    SizeImages = {};
    if (Name.empty()) return;
    LazyImage* own = nullptr;  // the last of its own pictures serves for lower populations too
    // With own pictures for levels 0 and 1 only, levels 2 and 3 show that of level 1. Levels
    // before the first own picture get the default of their number.
    for (int level = 0; level < 4; level++) {
        std::string number = level ? std::to_string(level) : "";
        std::string file = "Units/Images/Region/" + Name + number + ".png";
        if (FileExists(file.c_str())) own = GetLazyImage(file);
        SizeImages[level] = own ? own : GetLazyImage("Units/Images/Region/Default" + number + ".png");
    }
}

LazyImage* Region::GetSizeImage(const StatisticsTable& statistics) const {
    double people = static_cast<double>(statistics.population[Index]);
    double initial = static_cast<double>(statistics.initialPopulation[Index]);
    int level = 0;
    // Each limit that the population has fallen to adds a level: 600 of 1000 is within 0.99 and
    // 0.7 but not 0.25, so level 2.
    for (double share : {0.99, 0.7, 0.25}) level += people <= share * initial;
    return SizeImages[level];
}

City* Region::FindNearestCity(const GlobePoint& point) const {
    float best = 2147483648.0f;
    return FindNearerCity(point, best);
}

// Passing the same best through several regions finds the nearest city of them all; null then
// means that the earlier find stands. On a tie the earlier city stays.
City* Region::FindNearerCity(const GlobePoint& point, float& best) const {
    City* nearest = nullptr;
    for (City* city : Cities) {
        float distance = city->Position.DistanceTo(point);
        if (distance >= best) continue;
        best = distance;
        nearest = city;
    }
    return nearest;
}

bool Region::IsProductionSettled() const {
    return OccupiedSince < 0 ||
           (CurrentMap && CurrentWorldTick() - OccupiedSince > CurrentMap->TimeToFullProductionAfterOccupation);
}

// Goes below zero once the time is over: occupied at tick 1000 with 600 to wait gives 400 at tick
// 1200 and -100 at 1700.
int Region::GetOccupationTicksLeft() const {
    if (OccupiedSince <= 0 || !CurrentMap) return 0;
    return static_cast<int>(CurrentMap->TimeToFullProductionAfterOccupation + OccupiedSince - CurrentWorldTick());
}

void Region::ApplyRename(const NamePairList& renames) {
    if (const NamePair* rename = FindRename(renames, Name)) DisplayName = TranslateKeyedText(rename->To.c_str());
}

RegionList CopyRegionList(const RegionList& source, bool keepBorders) {
    RegionList copies;
    for (const auto& region : source) {
        copies.push_back(std::make_unique<Region>());
        copies.back()->Copy(*region, keepBorders);
    }
    return copies;
}

void CopyRegionOwners(RegionList& destination, const RegionList& source) {
    for (const auto& region : source) {
        auto match = std::ranges::find(destination, region->Index, [](const auto& r) { return r->Index; });
        if (match == destination.end()) continue;
        (*match)->Owner = region->Owner;
        (*match)->OriginalOwner = region->OriginalOwner;
    }
}

// Regions that nobody owns come last. Regions of one owner with one name keep the order of their indexes.
void SortRegionsByOwnerAndName(RegionList& regions) {
    std::ranges::stable_sort(regions, [](const auto& a, const auto& b) {
        auto key = [](const Region& region) {
            int owner = region.Owner == -1 ? std::numeric_limits<int>::max() : region.Owner;
            return std::tuple(owner, std::string_view(region.DisplayName), region.Index);
        };
        return key(*a) < key(*b);
    });
}

// Takes the index as a position, so the map's list has to stay in index order and not be sorted by
// owner.
Region* GetRegionByIndex(int index) {
    bool exists = CurrentMap && index >= 0 && index < static_cast<int>(CurrentMap->Regions.size());
    return exists ? CurrentMap->Regions[index].get() : nullptr;
}

Region* FindRegionByName(const char* name) {
    if (CurrentMap)
        for (auto& region : CurrentMap->Regions)
            if (EqualNoCase(region->Name, name)) return region.get();
    return nullptr;
}

// ---- Marks for walks ----

namespace {
std::atomic<uint8_t> stampLocks[4];
std::atomic<int32_t> stampCounter{11};
}  // namespace

// Tries the four slots in turn and yields after each full round. A fifth walk waits until one
// ends, so a thread must not nest five.
int LockRegionTimestamp() {
    for (int slot = 0;; slot = (slot + 1) % 4) {
        uint8_t free = 0;
        if (stampLocks[slot].compare_exchange_strong(free, 1)) return slot;
        if (slot == 3) std::this_thread::yield();
    }
}

void UnLockRegionTimestamp(int slot) { stampLocks[slot].store(0); }
int NextRegionStamp() { return ++stampCounter; }

// ---- Owners in a snapshot ----

void WriteRegionOwners(BitStream& stream, const RegionList& regions) {
    stream.WriteUInt32(static_cast<uint32_t>(regions.size()));
    for (const auto& region : regions) {
        stream.WriteUInt16(static_cast<uint16_t>(region->Index));
        stream.WriteByte(static_cast<uint8_t>(region->Owner));
    }
}

bool ReadRegionOwners(BitStream& stream, RegionList& regions) {
    uint32_t count;
    bool oldForm = AbsentSnapshotFields[SnapshotWideRegionIndexes];
    // An entry takes 24 bits, 16 for the index and 8 for the owner; in the old form the index has
    // 8.
    if (!stream.ReadCount(count, oldForm ? 16 : 24)) return false;
    bool changed = regions.size() != count;
    for (uint32_t i = 0; i < count; i++) {
        uint16_t index = 0;
        uint8_t shortIndex = 0, owner = 0;
        if (oldForm ? !stream.ReadByte(shortIndex) : !stream.ReadUInt16(index)) break;
        if (!stream.ReadByte(owner)) break;
        if (i >= regions.size()) continue;
        Region& region = *regions[i];
        // Nobody, -1, travels as 255 and becomes -1 again through the signed byte.
        int newOwner = static_cast<int8_t>(owner);
        // The list is in the order of the indexes on every peer.
        changed |= region.Index != (oldForm ? shortIndex : index) || region.Owner != newOwner;
        region.Owner = newOwner;
    }
    return changed;
}

// ---- Clusters ----

RegionClusterCache SharedRegionClusters;

void BuildRegionClusters(RegionClusterCache& cache, int player) {
    const WorldState* world = GetCurrentWorld();
    // Only the tick decides whether the cache is current; a second call in it keeps the first
    // result, even for another player.
    if (!CurrentMap || !world || cache.tick == world->tick) return;
    RegionList& regions = CurrentMap->Regions;
    cache.tick = world->tick;
    const PlayerSet mask = player == -1 ? PlayerSet() : GetSideMask(player) | GetEnemyMask(player);
    int unassigned = static_cast<int>(regions.size());
    // The list's size is above every index, so any flood may claim an unowned region.
    for (auto& region : regions) cache.cluster[region->Index] = region->IsOwned() ? region->Index : unassigned;

    auto floodOwn = [&](auto&& concerned, bool resetUnowned) {
        for (auto& region : regions)
            if (cache.cluster[region->Index] == region->Index && concerned(*region))
                FloodRegionCluster(*region, cache, resetUnowned);
    };
    // First the players in the mask flood as one group; then, with the mask empty, each owner
    // floods together with its allies.
    cache.mask = mask;
    if (mask) floodOwn([&](const Region& region) { return mask.Has(region.Owner); }, false);
    cache.mask = {};
    // For player -1 unowned land links but isn't claimed: if regions 3 and 7 of one player meet
    // only through unowned 5, both become cluster 3, while 5 is put back and ends as cluster 5.
    floodOwn([](const Region&) { return true; }, player == -1);
    for (auto& region : regions) {
        if (cache.cluster[region->Index] != unassigned) continue;
        cache.cluster[region->Index] = region->Index;
        FloodRegionCluster(*region, cache, false);
    }
    cache.mask = mask;
}

void FloodRegionCluster(Region& start, RegionClusterCache& cache, bool resetUnowned) {
    int cluster = cache.cluster[start.Index];
    PlayerSet passable = cache.mask;
    if (start.IsOwned() && !passable.Has(start.Owner)) {
        passable.Add(start.Owner);
        if (!cache.mask) passable |= GetAllyMask(start.Owner);
    }
    std::vector<Region*> reached{&start};
    // By position, since the list grows while it is walked. Only a higher number is replaced, so a
    // region isn't added twice and the walk ends.
    for (size_t i = 0; i < reached.size(); i++)
        for (const RegionLink& link : reached[i]->Links) {
            Region& next = *link.Region;
            if (cluster >= cache.cluster[next.Index]) continue;
            if (next.IsOwned() && !passable.Has(next.Owner)) continue;
            cache.cluster[next.Index] = cluster;
            reached.push_back(&next);
        }
    if (!resetUnowned) return;
    for (size_t i = 1; i < reached.size(); i++)
        if (!reached[i]->IsOwned()) cache.cluster[reached[i]->Index] = static_cast<int>(CurrentMap->Regions.size());
}
