#include <gmock/gmock.h>

#include "core/memory/bit_stream.h"
#include "players/economy/statistics.h"
#include "players/land/region_links.h"
#include "players/land/region_statistics.h"
#include "session/files/region_files.h"
#include "small_map.h"
#include "state/units/unit.h"

using testing::ElementsAre;

static void Touch(MapStruct& map, int a, int b) { map.RegionAdjacency[a][b] = map.RegionAdjacency[b][a] = 1; }

static std::vector<std::string> Names(const std::vector<Region*>& regions) {
    std::vector<std::string> names;
    for (const Region* region : regions) names.push_back(region->Name);
    return names;
}

TEST(Regions, TheirLinksFollowFromCitiesAndCrossings) {
    SmallMap map;
    Touch(*map.map, 0, 1);
    Touch(*map.map, 0, 2);
    auto crossing = [](int from, int to, float x) {
        LandCrossingPair pair;
        pair.first.region = from;
        pair.second.region = to;
        pair.first.x = x;
        return pair;
    };
    map->LandCrossings = {crossing(0, 2, 0.4f), crossing(0, 1, 0.5f), crossing(0, 1, 0.2f), crossing(0, 3, 0.1f),
                          crossing(99, 1, 0)};
    BuildRegionLinks();

    const Region& alpha = *map->Regions[0];
    ASSERT_EQ(alpha.Cities.size(), 2u);  // Ada and Eve
    EXPECT_THAT(alpha.LandAreas, ElementsAre(1));
    EXPECT_NEAR(alpha.Centre.mapX, 0.375f, 1e-3f);
    ASSERT_EQ(alpha.Links.size(), 2u);
    ASSERT_EQ(alpha.Links[0].Pairs.size(), 2u);
    EXPECT_EQ(alpha.Links[0].Pairs[0].first.x, 0.2f);
    EXPECT_EQ(alpha.SharedLandOwnerMask.bits, 3u);
    const Region& delta = *map->Regions[3];  // without a city
    EXPECT_EQ(delta.Centre.vector, (Vec3{0, 0, 0}));
    EXPECT_EQ(delta.SharedLandOwnerMask.bits, 0u);
    EXPECT_TRUE(map->LandCrossings.empty());

    EXPECT_EQ(GetRegionByIndex(4), nullptr);
    EXPECT_EQ(FindRegionByName("gAMMA"), map->Regions[2].get());
    EXPECT_EQ(alpha.FindNearestCity(GlobePoint(0.44f, 0.3f))->Name, "Eve");
}

TEST(Regions, FrontsAndNeighbours) {
    SmallMap map;
    Touch(*map.map, 0, 1);
    Touch(*map.map, 0, 2);
    Touch(*map.map, 1, 3);
    std::vector<Region*> front;
    map->CollectFrontRegionsOfPlayers(0, 1, front);
    map->CollectFrontRegionsOfPlayers(0, 1, front);
    EXPECT_THAT(Names(front), ElementsAre("Alpha"));
    map->RegionAdjacency = {};
    Touch(*map.map, 0, 1);
    std::vector<Region*> isolated;
    map->CollectIsolatedRegions(0, isolated);
    EXPECT_THAT(Names(isolated), ElementsAre("Gamma"));

    // A new owner of the land: raster, borders and neighbours follow.
    map->Regions[2]->Owner = 1;
    map->RebuildRegionOwnerTable();
    map->ApplyOwnershipRaster(map->BuildOwnershipRaster(*map->RegionRaster.Read(), map->RegionShareRaster.Read().Get(),
                                                        map->RegionOwnerTable));
    EXPECT_EQ(GetTerritoryOwnerAt(0.3f, 0.7f), 1);
    EXPECT_EQ(map->PlayerBorderSets[1]->Lines.size(), 2u);
    EXPECT_EQ(map->PlayerNeighbourMasks[0].bits, 2u);
    PlayerTable[1].Active = false;  // who has given up still has land to be taken
    map->BuildPlayerBorderSets(map->Regions);
    map->ApplyOwnershipRaster(map->OwnershipRaster.Copy());
    EXPECT_EQ(map->PlayerNeighbourMasks[0].bits, 2u);
}

TEST(Regions, OwnersTravelInSnapshots) {
    SmallMap map;
    BitStream stream;
    WriteRegionOwners(stream, map->Regions);
    EXPECT_FALSE(ReadRegionOwners(stream, map->Regions));
    map->Regions[3]->Owner = 1;
    stream.SetReadPosition(0);
    EXPECT_TRUE(ReadRegionOwners(stream, map->Regions));
    EXPECT_EQ(map->Regions[3]->Owner, -1);
    // A stream that ends early changes what it holds and no more.
    BitStream cut(stream.Data(), 4 + 3);
    map->Regions[0]->Owner = 1;
    ReadRegionOwners(cut, map->Regions);
    EXPECT_EQ(map->Regions[1]->Owner, 1);
}

TEST(Regions, VariantsAreKeptInTheirFile) {
    SmallMap map;
    EXPECT_EQ(map->RegionVariants[1].Name, "Blue wins");
    EXPECT_EQ(map->RegionVariants[1].Regions[0]->DisplayName, "Blue Alpha");
    EXPECT_EQ(map->Regions[0]->DisplayName, "Alpha");
    EXPECT_EQ(map->RegionVariants[1].Regions[2]->Owner, -1);
    map->AddRegionVariant("\"Mine\"", map->Regions, {{"Beta", "B"}});
    RegionList regions = CopyRegionList(map->Regions, false);
    NamePairList renames;
    std::vector<RegionVariant> variants;
    ReadRegionRemap("Maps/defaults.txt", regions, renames, variants);
    ASSERT_EQ(variants.size(), 3u);
    EXPECT_EQ(variants[2].Name, "\"Mine\"");
    EXPECT_EQ(variants[2].Renames[0].To, "B");
    EXPECT_EQ(variants[2].Regions[1]->Owner, 1);
    EXPECT_EQ(regions[2]->DisplayName, "New Gamma");
}

TEST(Regions, NamesakesOfOneOwnerCanBeSorted) {
    SmallMap map;
    for (auto& region : map->Regions) region->DisplayName = "Same";
    map->Regions[1]->DisplayName = "Another";
    SortRegionsByOwnerAndName(map->Regions);
    std::vector<int> order;
    for (auto& region : map->Regions) order.push_back(region->Index);
    EXPECT_THAT(order, ElementsAre(0, 2, 1, 3));
}

TEST(Regions, ClustersJoinWhatStandsTogether) {
    SmallMap map;
    Touch(*map.map, 0, 1);
    Touch(*map.map, 0, 2);
    Touch(*map.map, 2, 3);
    BuildRegionLinks();
    RegionClusterCache cache;
    BuildRegionClusters(cache, -1);
    EXPECT_EQ(cache.cluster[0], cache.cluster[2]);
    EXPECT_NE(cache.cluster[0], cache.cluster[1]);
    EXPECT_EQ(cache.cluster[3], 3);  // nobody's land is a cluster of its own
    map->Regions[1]->Owner = 0;
    BuildRegionClusters(cache, -1);  // once a tick
    EXPECT_NE(cache.cluster[0], cache.cluster[1]);
    map.world.tick++;
    BuildRegionClusters(cache, -1);
    EXPECT_EQ(cache.cluster[0], cache.cluster[1]);
}

TEST(Regions, StatisticsHaveNames) {
    StatisticsTable table;
    table.outputs[1][3] = 0.0015f;
    table.population[3] = 7000000000;
    table.ownedRegions[2] = 9;
    EXPECT_EQ(GetRegionStatValue(table, GetRegionStatId("REGION_SCIENCE"), 3), 1);
    EXPECT_EQ(GetRegionStatValue(table, GetRegionStatId("REGION_POPULATION"), 3), 7000000000);
    EXPECT_EQ(GetRegionStatValue(table, GetRegionStatId("NUM_REGIONS"), 2), 9);
    EXPECT_EQ(GetRegionStatValue(table, GetRegionStatId("NUM_REGIONS"), 10), 0);
    EXPECT_EQ(GetRegionStatId("num_regions"), 18);
    EXPECT_EQ(GetRegionStatValue(table, 18, 0), 0);
}
