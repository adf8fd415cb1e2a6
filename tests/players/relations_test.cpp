/*
 * Exercises changes of relation between players, the alliances that grow out of them and break up,
 * and how the trend of a war is judged. The Diplomacy tests keep two worlds: ChangeRelation shows
 * in head first and reaches map.world with Follow, so what is read from map.world has to wait for
 * that call. Relations gives one row for each player, with 0 for war, 1 for peace, 2 for
 * partnership and 3 for alliance. In the masks player n is bit n, so 5 means players 0 and 2.
 */
#include "state/relations.h"

#include "ai/diplomacy/war_course.h"
#include "diplomacy_fixture.h"
#include "net/messages/diplomacy.h"
#include "players/alliance_members.h"
#include "players/relation_changes.h"
#include "state/war_stat.h"
#include "state/world_state.h"

TEST_F(Diplomacy, AChangeHappensOnceInEachWorld) {
    AddWarStatEvent(0, 1, KeyUnitLost);
    ChangeRelation(0, 1, RelationWar, 0);
    EXPECT_TRUE(head.players[0].Relations[1] == RelationWar && map.world.players[0].Relations[1] == RelationPeace);
    Follow();
    EXPECT_EQ(Relations(2), "-0 0-");
    // The war begins with what happened before it, and with one sample.
    const WarStat& stat = PlayerTable[0].WarStats[1];
    EXPECT_TRUE(stat.ev[KeyUnitLost] == 1 && stat.pev[KeyUnitLost] == 0 && stat.war_progress.size() == 1);
    // While no tick has passed since the war began, the duration reads -1 and not 0.
    EXPECT_EQ(GetWarDuration(0, 1), -1);
    map.world.tick += 500;
    EXPECT_EQ(GetWarDuration(0, 1), 500);

    map->CeasefireTimeout = 1000;
    // Asking for 0 gives the map's own 1000 ticks, while 2000 stands as asked. Each round returns
    // to war first, so that there is one for the peace to end.
    for (auto [asked, lasts] : {std::pair(0, 1000), {2000, 2000}}) {
        Relate(0, 1, RelationWar);
        SetRelation(0, 1, RelationPeace, asked, false);
        EXPECT_EQ(map.world.players[1].CeaseFire[0], map.world.tick + lasts);
    }
    // Changes that wait: the later one for the same pair counts.
    Relate(0, 1, RelationPeace);
    QueueRelationChange(0, 1, 4, 200000);
    // The pair counts as the same in either order, so these 300000 ticks replace the 200000 above.
    QueueRelationChange(1, 0, 4, 300000);
    ApplyQueuedRelationChanges();
    EXPECT_EQ(head.players[0].CeaseFire[1], head.tick + 300000);
    ChangeRelation(0, 1, 4, 100000);  // a shorter one takes nothing from it
    EXPECT_EQ(head.players[0].CeaseFire[1], head.tick + 300000);

    Relate(0, 1, RelationAlliance);
    Relate(0, 1, RelationWar);
    EXPECT_EQ(Relations(2), "-3 3-");  // for good
}

TEST_F(Diplomacy, AlliesOfAlliesAreAlliesAndPartWhenOneLeaves) {
    Relate(0, 1, RelationPartnership);
    Relate(1, 2, RelationPartnership);
    EXPECT_EQ(Relations(3), "-22 2-2 22-");
    EXPECT_EQ(GetAllianceMemberMask(GetAllianceIndex(0)).bits, 7u);

    // Player 2 is as close to both: without a tie it follows the higher number.
    Relate(0, 1, RelationPeace);
    EXPECT_EQ(Relations(3), "-11 1-2 12-");
    EXPECT_TRUE(GetAllianceIndex(0) == -1 && GetAllianceIndex(1) == GetAllianceIndex(2));

    Relate(0, 1, RelationPartnership);
    ChangeRelation(1, -1, RelationPeace, 0);  // who leaves goes alone
    Follow();
    EXPECT_EQ(Relations(3), "-12 1-1 21-");
    // But a closer friend comes along.
    Relate(0, 1, RelationPartnership);
    // Alliance ranks above the partnership with player 0, so player 2 leaves together with player
    // 1.
    Relate(1, 2, RelationAlliance);
    ChangeRelation(1, -1, RelationPeace, 0);
    Follow();
    EXPECT_EQ(Relations(3), "-11 1-3 13-");
}

TEST_F(Diplomacy, MutualDefenceDrawsAlliesIntoWar) {
    Relate(0, 1, RelationPartnership);
    Relate(0, 2, RelationPartnership);
    RequestAllianceUpdate(GetAllianceIndex(0), 1 << PolicyMutualDefence | 1 << PolicyRadarData, nullptr);
    Follow();
    EXPECT_TRUE(SharesRadarWith(1, 2) && SeesRadarOf(2, 0) && !SharesIntelligenceWith(1, 2));
    // A direct write reaches only the world it is made in, so the cease-fire is entered in both.
    for (WorldState* world : {&head, &map.world}) world->players[2].CeaseFire[3] = 5000;
    ChangeRelation(3, 0, RelationWar, 0);
    Follow();
    EXPECT_EQ(GetEnemyMask(3).bits, 3u);  // player 2 has a cease-fire
    // Player 2 is not at war itself; bit 3 comes from the enemies of its partners.
    EXPECT_EQ(GetCombinedEnemyMask(2).bits, 8u);

    Surrender(3);
    EXPECT_TRUE(!GetEnemyMask(0) && !PlayerTable[3].Active && PlayerTable[3].Score == -2000);
    EXPECT_TRUE(PlayerTable[0].WarStats[3].war_progress.empty());

    // What the fall of its last city had led to comes too late.
    QueueRelationChange(3, 0, RelationWar, 0);
    ApplyQueuedRelationChanges();
    Follow();
    EXPECT_EQ(GetEnemyMask(0).bits, 0u);

    // Whoever has lost the last partner may look for another one.
    const int alliance = GetAllianceIndex(0);
    // Mask 5 leaves players 0 and 2. The next surrender leaves player 0 alone, which ends the
    // alliance, so its index had to be kept beforehand.
    Surrender(1);
    EXPECT_EQ(GetAllianceMemberMask(alliance).bits, 5u);
    Surrender(2);
    EXPECT_TRUE(GetAllianceIndex(0) == -1 && !IsAllianceActive(alliance));
}

TEST_F(Diplomacy, WhenAlliancesMergeTheGreaterOneStays) {
    Relate(0, 1, RelationPartnership);
    Relate(0, 2, RelationPartnership);
    Relate(3, 4, RelationPartnership);
    int greater = GetAllianceIndex(0), smaller = GetAllianceIndex(3);
    RequestAllianceUpdate(greater, 1 << PolicyConstruction, nullptr);
    RequestAllianceUpdate(smaller, 1 << PolicyScience, nullptr);
    RequestAllianceUpdate(smaller, 0, "The \"best\"\n of all");
    Follow();
    // Each quote and the line break turn into one space: two stand before "best", and three after
    // it.
    EXPECT_EQ(map.world.alliances[smaller].name, "The  best   of all");
    Relate(4, 1, RelationPartnership);
    EXPECT_EQ(GetAllianceMemberMask(greater).bits, 31u);
    // Player 4 gains the trade agreement with player 0, but research stays between 3 and 4.
    EXPECT_TRUE(map.world.alliances[smaller].Policies == 0 && HasAgreementWith(4, 0, TradeAgreementKind));
    EXPECT_TRUE(HasAgreementWith(3, 4, ResearchAgreementKind) && !HasAgreementWith(3, 0, ResearchAgreementKind));

    // Both sides of a break go on as alliances; the founder keeps the old one.
    for (WorldState* world : {&head, &map.world}) {
        WorldScope scope(world);
        world->alliances[greater].founder = 3;
        RegroupAlliancesAfterSplit(PlayerSet::FromBits(0b00011), PlayerSet::FromBits(0b11100), 0, 3);
    }
    EXPECT_TRUE(GetAllianceIndex(3) == greater && GetAllianceIndex(2) == greater);
    EXPECT_EQ(map.world.alliances[GetAllianceIndex(0)].founder, 0);
}

TEST(WarStatistics, TheTrendIsReadFromTheSamples) {
    struct {
        int count;
        float slope, recentSlope;  // of the last ten
        WarTrend trend;
    } cases[] = {{1, 0.1f, 0.1f, WarTrendUnknown},     {13, 0.02f, 0.02f, WarTurnsFor},
                 {13, 0.005f, 0.005f, WarIsSteady},    {5, -0.05f, -0.05f, WarTurnsAgainst},
                 {30, 0.01f, -0.08f, WarTurnsAgainst}, {30, -0.02f, 0.01f, WarIsSteady}};
    for (const auto& entry : cases) {
        WarStat stat;
        float value = 0;
        for (int i = 0; i < entry.count; i++) {
            stat.war_progress.push_back(value);
            // The value grows after it is stored, so the last step is never seen. For 30 samples
            // at 0.01 and then -0.08, sample 20 is 0.2 and sample 29 is -0.52: the recent fall
            // outweighs the long rise.
            value += i >= entry.count - 10 ? entry.recentSlope : entry.slope;
        }
        EXPECT_EQ(AssessTrend(stat), entry.trend) << entry.count << " " << entry.slope;
    }
}
