#include "world/landing.h"

#include "small_map.h"
#include "state/units/unit.h"

namespace {

LandingPair MakePair(float x, float y, int waterArea = 1, int landArea = 1) {
    LandingPair pair;
    pair.water.x = pair.land.x = x;
    pair.water.y = pair.land.y = y;
    pair.water.vector = pair.land.vector = MapCoordsToVector(x, y);
    pair.water.area = waterArea;
    pair.land.area = landArea;
    return pair;
}

void Add(MapStruct& map, const LandingPair& pair) {
    map.LandingGrid.At(int(pair.water.x * 128), int(pair.water.y * 128)).push_back(pair);
}

}  // namespace

TEST(Landing, TheFileKeepsEverything) {
    SmallMap map;
    Add(*map.map, MakePair(0.3f, 0.3f, 4, 5));
    map->LandingGrid.At(38, 38)[0].land.region = 2;
    map->LandingGrid.At(38, 38)[0].land.ReachableCityMask = 0x80000001;
    LandCrossingPair crossing;
    crossing.second.region = 3;
    FileStruct file;
    file.Open("landing", "wb", true);
    WriteLandingPairs(file, map->LandingGrid, {crossing}, {{}, {7, 8}});
    file.Close();
    map->LandingGrid = {};
    ReadLandingPairs(*map.map, "landing");
    const LandingPair* pair = GetLandingPairById(*map.map, 38 | 38 << 7);
    ASSERT_TRUE(pair);
    EXPECT_EQ(pair->land.region, 2);
    EXPECT_EQ(pair->land.ReachableCityMask, 0x80000001u);
    EXPECT_EQ(pair->water.area, 4);
    EXPECT_EQ(map->LandCrossings[0].second.region, 3);
    EXPECT_EQ(GetLandingPairById(*map.map, 38 | 38 << 7 | 1 << 14), nullptr);

    // The oldest form has no head and no regions; a file that ends early is an error.
    std::vector<int32_t> old(128 * 128);
    old[0] = 1;
    float point[2] = {0.5f, 0.5f};
    std::vector<int32_t> data{1};
    for (int i = 0; i < 2; i++) {
        data.insert(data.end(), reinterpret_cast<int32_t*>(point), reinterpret_cast<int32_t*>(point) + 2);
        data.push_back(9);
    }
    data.resize(data.size() + 128 * 128 - 1);
    file.Open("landing", "wb", true);
    file.Write(data.data(), data.size() * 4);
    file.Close();
    ReadLandingPairs(*map.map, "landing");
    EXPECT_EQ(map->LandingGrid.At(0, 0)[0].land.region, -1);
    file.Open("landing", "wb", true);
    file.Write(data.data(), 100);
    file.Close();
    GuardedLoad guard;
    EXPECT_THROW(ReadLandingPairs(*map.map, "landing"), DataError);
}

TEST(Landing, SearchesWidenOnAllSides) {
    SmallMap map;
    Unit ship;
    ship.Position.SetFromMapCoords(0.2f, 0.3f);
    GlobePoint shore(0.3f, 0.3f);
    const LandingPair* found;
    EXPECT_EQ(map->FindLandingPair(ship, shore, found, false, false), -1);
    Add(*map.map, MakePair(0.3f, 0.36f));  // straight below the centre
    EXPECT_NE(map->FindLandingPair(ship, shore, found, false, false), -1);
    Add(*map.map, MakePair(0.3f, 0.9f));  // far behind it
    Add(*map.map, MakePair(0.328f, 0.3f));
    Add(*map.map, MakePair(0.301f, 0.301f, 2));  // another sea
    map->FindLandingPair(ship, shore, found, false, false);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->water.x, 0.328f);
    Add(*map.map, MakePair(0.302f, 0.302f));
    Add(*map.map, MakePair(0.295f, 0.3f));  // better, in the next column
    int id = map->FindLandingPair(ship, shore, found, false, false);
    EXPECT_EQ(found->water.x, 0.295f);
    EXPECT_EQ(GetLandingPairById(*map.map, id), found);
    EXPECT_EQ(FindLandingPairByLandPoint(*map.map, GlobePoint(0.302f, 0.302f))->water.x, 0.302f);

    // Blue's shore is no place to land for who wants to reach Red's.
    map->LandingGrid = {};
    Add(*map.map, MakePair(0.55f, 0.3f));
    EXPECT_EQ(map->FindLandingPair(ship, GlobePoint(0.45f, 0.3f), found, true, false), -1);
    EXPECT_NE(map->FindLandingPair(ship, GlobePoint(0.6f, 0.3f), found, true, false), -1);
}
