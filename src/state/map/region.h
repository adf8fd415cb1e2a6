#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/color.h"
#include "core/geometry/globe.h"
#include "core/memory/player_set.h"
#include "core/threads/relaxed.h"
#include "state/map/landing.h"
#include "state/map/renames.h"

class BitStream;
struct BorderSet;
struct City;
struct GreatCircleArc;
struct LazyImage;
struct Region;
struct StatisticsTable;
struct Unit;

constexpr int MaxRegions = 256;

// A neighbour over land, with the places where units cross into it.
struct RegionLink {
    ::Region* Region = nullptr;
    std::vector<LandCrossingPair> Pairs;  // by the sum of the first point's map coordinates

    // Each gives the number of a pair, or -1, and lowers `best`, an angle. Area -1: the point's own.
    int FindCrossingNearArc(const GreatCircleArc& arc, int area, bool ignoreBlocking, float& best) const;
    int FindNearestReachableCrossing(const GlobePoint& point, int area, float& best) const;
};

// A country or province: what players own.
struct Region {
    std::string Name;         // the key, unique on a map
    std::string DisplayName;  // as players see it
    int32_t Index = 0;        // its position in the map's list
    int32_t Owner = -1;       // a player, -1 for nobody
    int32_t OriginalOwner = -1;
    int64_t OccupiedSince = -1;  // world tick; -1 when it isn't occupied
    bool Highlighted = false;
    Color HighlightColor{0, 0, 0, 0};
    // The last change of owner that CheckRegionControl has asked for; -1 for none.
    int32_t AutoOwner = -1;
    int64_t AutoOwnerUiTick = -1;
    int64_t AutoOwnerTick = -1;
    Relaxed<PlayerSet> OccupationBitscale;             // players with units in the region; planning reads it
    float Production = 0, Science = 0, Espionage = 0;  // economy weights
    float ProductionShare = 0, GdpShare = 0;           // of the owner's totals, by the statistics pass
    std::array<LazyImage*, 4> SizeImages{};
    std::shared_ptr<BorderSet> Borders;  // shared with copies that keep the borders

    // Derived by BuildRegionLinks.
    std::vector<City*> Cities;
    std::vector<RegionLink> Links;
    GlobePoint Centre;
    std::vector<int32_t> LandAreas;          // connection areas with a city of the region, ascending
    std::vector<int32_t> CoastalWaterAreas;  // connection areas off its ports, ascending
    PlayerSet SharedLandOwnerMask;           // players with a city on one of its land areas

    std::array<int32_t, 4> TraversalStamps{};

    void Init(int index, const char* name);
    void Copy(const Region& source, bool keepBorders);
    bool IsOwned() const { return Owner >= 0 && Owner < 10; }
    bool HasUnitsOf(int player) const { return PlayerSet(OccupationBitscale).Has(player); }
    float GetEconomy() const { return (Production + Science) / 2; }

    void LoadImages();
    // By what is left of its population.
    LazyImage* GetSizeImage(const StatisticsTable& statistics) const;
    City* FindNearestCity(const GlobePoint& point) const;
    // Null when none is nearer than `best`, an angle, which it lowers.
    City* FindNearerCity(const GlobePoint& point, float& best) const;
    bool HasConnectionAreaOf(const Unit& unit) const;
    bool IsCityReachableFrom(const LandingStructLand& point, const GlobePoint& city) const;
    bool IsProductionSettled() const;
    int GetOccupationTicksLeft() const;
    void GetBounds(float& minX, float& minY, float& maxX, float& maxY) const;
    // Land area -1: any.
    std::vector<GlobePoint> PickPlacementPoints(int count, bool avoidGroundUnits, int landArea) const;
    void ApplyRename(const NamePairList& renames);
    int32_t& GetTimestampRef(int slot) { return TraversalStamps[slot]; }
};

using RegionList = std::vector<std::unique_ptr<Region>>;

RegionList CopyRegionList(const RegionList& source, bool keepBorders);
void CopyRegionOwners(RegionList& destination, const RegionList& source);
void SortRegionsByOwnerAndName(RegionList& regions);

// Null without a map or without such a region.
Region* GetRegionByIndex(int index);
Region* FindRegionByName(const char* name);

// Marks for walks over regions: four at once, none needs clearing.
int LockRegionTimestamp();
void UnLockRegionTimestamp(int slot);
int NextRegionStamp();
class RegionWalk {
  public:
    RegionWalk() : slot(LockRegionTimestamp()), stamp(NextRegionStamp()) {}
    ~RegionWalk() { UnLockRegionTimestamp(slot); }
    RegionWalk(const RegionWalk&) = delete;
    RegionWalk& operator=(const RegionWalk&) = delete;
    // True the first time that this walk meets the region.
    bool Visit(Region& region) {
        int32_t& mark = region.GetTimestampRef(slot);
        return mark == stamp ? false : (mark = stamp, true);
    }

  private:
    int slot;
    int stamp;
};

void WriteRegionOwners(BitStream& stream, const RegionList& regions);
// True when an owner changed.
bool ReadRegionOwners(BitStream& stream, RegionList& regions);

// Neighbouring regions whose owners stand together, as the computer players see them. Computed once a tick.
struct RegionClusterCache {
    PlayerSet mask;
    int64_t tick = -1;
    int32_t cluster[MaxRegions] = {};
};
extern RegionClusterCache SharedRegionClusters;
void BuildRegionClusters(RegionClusterCache& cache, int player);
void FloodRegionCluster(Region& start, RegionClusterCache& cache, bool resetUnowned);

// Another layout of owners that the map offers.
struct RegionVariant {
    std::string Name;
    RegionList Regions;
    NamePairList Renames;
};
