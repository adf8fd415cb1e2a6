#include <gtest/gtest.h>

#include "ai/map/places.h"
#include "ai/map/points.h"
#include "seams/places.h"
#include "small_map.h"

namespace {

template <class... Values>
std::string Bytes(Values... values) {
    std::string bytes;
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    return bytes;
}

// Everything that a file keeps of a table.
std::string Describe(const AIPointTable& table) {
    std::string text;
    for (const auto& [id, list] : table.Lists())
        for (const AIPoint* point : list) {
            text += Bytes(id, point->Key, point->X, point->Y, point->Score, point->ReachDistance, point->Side1,
                          point->Side2);
            if (id.category == PlacementOrbit) text += Bytes(point->Normal);
            for (const AIPointLink& link : point->Links) text += Bytes(link.Target->Key, link.Category, link.Side);
        }
    return text;
}

void ExpectLinksLeadIntoPlayersLists() {
    for (const auto& [id, list] : AIPlayerPointTable.Lists())
        for (const AIPoint* point : list) {
            ASSERT_EQ(FindAIPointByKey(point->Key), point);
            for (const AIPointLink& link : point->Links) {
                const AIPoint* target = link.Target->InPlayersLists();
                ASSERT_TRUE(target || link.Category != PlacementObjectDefence);
                if (!target) continue;
                ASSERT_EQ(FindAIPointByKey(target->Key), target);
                ASSERT_EQ(target->Category(), link.Category);
                ASSERT_EQ(CurrentMap->RegionOwnerTable[link.Side], GetAIListOfKey(target->Key).first);
            }
        }
}

}  // namespace

TEST(AIMap, IsMadeFromRulesAndReadBackTheSame) {
    SmallMap map("", true, false);
    map.Put("rules.txt", R"(MIN_AI_LAND_POINTS 20 MISSILE_DEFENCE_DIST 4000 MAX DEFAULT 5 MAX Airbase 3
                            dist 20480 for Airbase for CarrierAttack  dist 9000 for MissileSilo)");
    map.Read(SmallMap::Text(R"(AICache "places" generate from "rules.txt")"));
    const std::string made = Describe(AIRegionPointTable);

    constexpr int alpha = 0, beta = 1, red = 0, blue = 1;
    EXPECT_EQ(AIRegionPointTable.List(alpha, beta, PlacementAirbase).size(), 3u);
    EXPECT_EQ(AIRegionPointTable.List(alpha, alpha, PlacementOrbit).size(), 5u);
    EXPECT_TRUE(AIRegionPointTable.List(alpha, alpha, PlacementRadar).empty());  // no distance names it
    for (const AIPoint* silo : AIRegionPointTable.List(alpha, beta, PlacementMissileSilo)) {
        EXPECT_EQ(GetRegionIndexAt(silo->X, silo->Y), alpha);
        EXPECT_EQ(silo->ReachDistance, 9000);
        for (const AIPointLink& link : silo->Links) {
            if (link.Category != PlacementObjectDefence) continue;
            const GlobePoint defence(link.Target->X, link.Target->Y);
            EXPECT_LE(GlobePoint(silo->X, silo->Y).DistanceTo(defence) * KmPerRadian, 2000);
        }
    }
    ASSERT_FALSE(AIRegionPointTable.List(beta, beta, PlacementCarrierAttack).empty());
    for (const AIPoint* carrier : AIRegionPointTable.List(beta, beta, PlacementCarrierAttack))
        EXPECT_EQ(GetRegionIndexAt(carrier->X, carrier->Y), NoRegion);
    // The game goes on by players: Red has two regions that face Blue's.
    EXPECT_EQ(AIPlayerPointTable.List(red, blue, PlacementAirbase).size(), 6u);
    ExpectLinksLeadIntoPlayersLists();

    map.Read(SmallMap::Text(R"(AICache "places")"));
    EXPECT_EQ(Describe(AIRegionPointTable), made);
}

TEST(AIMap, OldFilesAreReadAndDamagedOnesRefused) {
    SmallMapFiles files;
    // One side; a silo with a link to the second of two radars, and one that leads nowhere.
    auto point = [](uint32_t key, int32_t links) { return Bytes(key, 1.5f, int32_t(700), 0.25f, 0.5f, links); };
    auto link = [](uint32_t key) { return Bytes(key, int32_t(PlacementRadar), uint8_t(0)); };
    const std::string lists = Bytes(uint16_t(1)) + point(0, 2) + link(0x1002) + link(0x7002) +
                              Bytes(uint16_t(0), uint16_t(2)) + point(0x0002, 0) + point(0x1002, 0);
    auto emptyLists = [](size_t count) { return std::string(2 * count, '\0'); };

    GuardedLoad guard;
    for (const std::string& file :
         {"AICA\1" + lists + emptyLists(9), "AICB\1" + lists + emptyLists(10), lists + emptyLists(7 * 7 * 12 - 3)}) {
        files.Put("places", file);
        ReadAICache("places");
        const AIPoint* silo = FindAIPointByKey(MakeAIPointKey({0, 0, PlacementMissileSilo}, 0));
        ASSERT_TRUE(silo);
        EXPECT_EQ(silo->ReachDistance, 700);
        ASSERT_EQ(silo->Links.size(), 1u);
        EXPECT_EQ(silo->Links[0].Target, AIPlayerPointTable.List(0, 0, PlacementRadar)[1]);
    }
    for (const std::string& damaged : {"AICA\1" + lists, "AICC" + Bytes(uint16_t(1), uint16_t(40)) + emptyLists(40),
                                       "AICA\1" + Bytes(uint16_t(1)) + point(0, 0x7FFFFFFF)}) {
        files.Put("places", damaged);
        EXPECT_THROW(ReadAICache("places"), DataError);
        EXPECT_EQ(AIPlayerPointTable.List(0, 0, PlacementRadar).size(), 2u);  // what was there stays
    }
}

TEST(AIMap, APlayersListsAreThinnedButKeepEveryRegionAndFollowItsOwner) {
    SmallMap map(SmallMap::Text());
    ClearAIPointTables();
    constexpr int alpha = 0, gamma = 2, red = 0, blue = 1;
    auto add = [](int region, int category, float x, float score) -> AIPoint& {
        AIPoint point;
        point.X = x;
        point.Y = 0.3f;
        point.Score = score;
        point.Side1 = point.Side2 = uint16_t(region);
        return AIPlayerPointTable.Append({region, region, category}, point);
    };
    auto defend = [&](AIPoint& object, float x) {
        object.Links.push_back(
            {&add(object.Side1, PlacementObjectDefence, x, 1), 0, PlacementObjectDefence, object.Side1});
    };
    for (int i = 0; i < 100; i++) {
        const float x = 0.3f + 0.001f * float(i);
        defend(add(alpha, PlacementAirbase, x, 100 + float(i)), i < 50 ? x : 0.45f);  // the best share one place
        add(gamma, PlacementAirbase, x + 0.0005f, 1);
        add(alpha, PlacementCityControl, x, 1);
    }
    MoveAIPointsToRegionTable();
    RefreshAIRegionData(*map);

    auto bases = AIPlayerPointTable.List(red, red, PlacementAirbase);
    EXPECT_EQ(std::ranges::count(bases, alpha, &AIPoint::Side1), 60);
    EXPECT_EQ(std::ranges::count(bases, gamma, &AIPoint::Side1), 4);
    EXPECT_EQ(AIPlayerPointTable.List(red, red, PlacementCityControl).size(), 100u);
    auto defences = AIPlayerPointTable.List(red, red, PlacementObjectDefence);
    ASSERT_EQ(defences.size(), 11u);
    EXPECT_EQ(defences.back()->Score, 50);
    EXPECT_EQ(bases.front()->Links.at(0).Target->InPlayersLists(), defences.back());
    ExpectLinksLeadIntoPlayersLists();

    const std::string before = Describe(AIPlayerPointTable);
    auto giveGammaTo = [&](int player) {
        map->Regions[gamma]->Owner = player;
        map->RebuildRegionOwnerTable();
        RefreshAIRegionData(*map);
    };
    giveGammaTo(blue);
    EXPECT_EQ(AIPlayerPointTable.List(red, red, PlacementAirbase).size(), 60u);
    EXPECT_EQ(AIPlayerPointTable.List(blue, blue, PlacementAirbase).size(), 60u);
    giveGammaTo(red);
    EXPECT_EQ(Describe(AIPlayerPointTable), before);
}
