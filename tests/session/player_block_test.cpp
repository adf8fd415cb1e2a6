#include "session/files/player_block.h"

#include <gmock/gmock.h>

#include "session/files/alliance_forms.h"
#include "small_map.h"

using testing::HasSubstr;

TEST(PlayerBlock, ReadsBackWhatItWrites) {
    TestFolders folders;
    WorldState world;
    SetThreadWorldState(&world);
    PlayerCount = 3;
    Player& player = PlayerTable[1];
    player.SlotIndex = 1;
    Parser map =
        Parser::FromText(R"("GREEN" NoSurrender manual AI false APValue 0.5 0.25 0.25 SpyingOn 3 true false true
        TechLevel 2.5 DEFCONLevel 3 TargetDEFCONLevel 1 TicksLeft 50 Color RGB 0 255 0 Name "The \"green\" ones"
        Relations 0 1 2 3 1 1 1 1 1 1 CeaseFire 5000000000 0 0 0 0 0 0 0 0 0 TradeAgreement 5 ShareRadarData 2
        Reparations 2 1.5 77 stats kills 6000000000 warheads 3 megatons 4 units 5 b_c 2 8
        History 2 stat tick 9 value 7 stat tick 5 value 6
        war_stat 2 war_progress 2 0.5 -0.5 NextSample 900 ev 3 4 pev 1 2 Generate)",
                         "map.txt");
    ReadPlayerBlock(player, map, nullptr, 2398, false, 0);
    EXPECT_TRUE(map.MatchKeyword("Generate"));
    const PlayerWorldState& state = world.players[1];
    EXPECT_EQ(player.Color, (Color{0, 1, 0, 0.5f}));
    EXPECT_EQ(player.NoSurrender, Player::SurrendersByOrder);
    EXPECT_EQ(state.SpyingOn.bits, 5u);
    EXPECT_EQ(state.TicksLeft, 50);
    EXPECT_EQ(state.Relations[3], RelationAlliance);
    EXPECT_EQ(state.CeaseFire[0], 5000000000);
    EXPECT_EQ(state.Agreements.TradeAgreement.bits, 5);
    EXPECT_EQ(state.Agreements.ShareRadarData.bits, 2);
    EXPECT_EQ(player.WarStats[2].ev[3], 4);
    EXPECT_EQ(player.History[2][0].value, 6);

    auto write = [&] {
        FileStruct file;
        file.Open("player.txt", "wt", true);
        WritePlayerBlock(player, file, false);
        file.Close();
        return TestFolders::Text(folders.User() + "player.txt");
    };
    std::string first = write();
    EXPECT_THAT(first, HasSubstr("stat tick 9 value 7\nstat tick 5 value 6\n"));
    world.players[1] = {};
    Parser save = Parser::FromText(first, "save.txt");
    save.ExpectKeyword("Player");
    ReadPlayerBlock(player, save, nullptr, 2398, false, 0);
    EXPECT_TRUE(save.AtEnd());
    EXPECT_EQ(write(), first);
    ResetPlayer(player);
    PlayerCount = 0;
    SetThreadWorldState(nullptr);
}

TEST(PlayerBlock, AlliancesAndTheirPolicies) {
    Alliance alliance;
    Parser reader = Parser::FromText(R"("North" by 2 Policies 0 SET science SET MUTUALDEFENCE Icon 3)", "map.txt");
    ReadAlliance(alliance, reader);
    EXPECT_EQ(alliance.Policies, 0x44);
    EXPECT_EQ(alliance.founder, 2);
    EXPECT_EQ(alliance.Icon, 3);
    GuardedLoad guard;
    Parser wrong = Parser::FromText(R"("North" by 2 Policies 0 SET PEACE)", "map.txt");
    EXPECT_THROW(ReadAlliance(alliance, wrong), DataError);
}
