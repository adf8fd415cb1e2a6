#include "battle.h"
#include "core/version.h"
#include "net/messages/map.h"
#include "online/lobby_layer.h"
#include "online/user_management.h"
#include "own_loopback.h"
#include "players/land/region_control.h"
#include "session/journal/log.h"
#include "state/map/region.h"
#include "ui/message_popup.h"
#include "units/sieges/siege.h"

namespace {

bool IsOver() { return referenceWorld->gameOver; }

int CountReplays(const RunningGame& game) {
    const std::filesystem::directory_iterator files(game.folders.User() + "Replays");
    return int(std::distance(begin(files), end(files)));
}

void LeaveResults(RunningGame& game) {
    game.Frames(30);
    game.Screenshot("results");
    game.Press("Escape");
    EXPECT_TRUE(GameLoop.exitRequested);
    game.screen.reset();
    EXPECT_FALSE(SimulationThreadRunning);
}

// One has troops in each city of the region, the other more and weaker ones beside them. Nobody can shoot.
void HoldCities(Battle& game, int region, int holder, int bystander) {
    MaxTimeToOccupyCity = 200;
    for (const auto& city : CurrentMap->Cities)
        if (city->RegionIndex == region) {
            game.Add("Infantry", holder, city->Position);
            for (float east : {10, 12}) game.Add("Infantry", bystander, Near(city->Name.c_str(), east));
        }
    for (const WorldState* world : {referenceWorld, headWorld})
        for (const UnitNode& node : world->units) {
            node.unit->Missiles.clear();
            if (node.unit->Owner == bystander) node.unit->power = 1;
        }
    game.SetSpeed(4);
}

}  // namespace

TEST(Ending, PollutionStartsACountdownAfterWhichTheBestScoreWins) {
    Battle game;
    CurrentMap->TimeToFinish.Value = 300;
    game.RunTicks(100);
    EXPECT_EQ(referenceWorld->EndGameCountdown, -1);
    CurrentMap->GlobalPollution = CurrentMap->CountdownTrigger + 0.01f;
    PlayerTable[0].Score = 1000;
    ASSERT_TRUE(game.RunUntil([] { return referenceWorld->EndGameCountdown != -1; }, 100));
    auto isNearEnd = [] { return referenceWorld->tick >= referenceWorld->EndGameCountdown - 20; };
    ASSERT_TRUE(game.RunUntil(isNearEnd, 100));
    game.SetSpeed(1);
    auto scoresToTheLast = [] { return IsOver() || PlayerTable[0].Score++ < 0; };
    ASSERT_TRUE(game.RunUntil(scoresToTheLast, 100));
    EXPECT_GE(referenceWorld->tick, referenceWorld->EndGameCountdown);
    EXPECT_EQ(PlayerTable[0].History[1].back().value, std::lround(PlayerTable[0].Score + PlayerTable[0].ScoreExtra));
    EXPECT_EQ(CountReplays(game), 1);
    LeaveResults(game);
    DecideGameOutcome();
    EXPECT_EQ(GameEndState, GameWon);
}

TEST(Ending, ANationWithoutCitiesIsDefeatedAlsoInTheNextGame) {
    Battle game;
    for (int player : {0, 2}) {
        CurrentMap->RegionDestructionThreshold.Value = 0.1f;
        for (const auto& city : CurrentMap->Cities)
            if (city->Owner == player) city->Population.fill(0);
        game.SetSpeed(4);
        ASSERT_TRUE(game.RunUntil(IsOver, 300));
        EXPECT_FALSE(PlayerTable[player].Active);
        LeaveResults(game);
        DecideGameOutcome();
        EXPECT_EQ(GameEndState, GameLost);
        game.Start(MiddleSea, 2);
    }
}

TEST(Ending, WhoIsLeftAloneBeforeHeAnswersHearsThatHeWouldEndTheGameForAll) {
    Battle game;
    Session.layer = std::make_unique<SocketLayer>(-1, 1, 2);
    GameLoop.networkGameAtStart = true;
    PlayerTable[1].AI = false;
    game.Press("Escape");
    const std::string question = MessagePopupState.text;
    PlayerTable[1].AI = true;
    ASSERT_TRUE(game.RunUntil([] { return UITick >= MessagePopupState.blockUntil; }, 100));
    game.Press("Return");
    EXPECT_FALSE(GameLoop.exitRequested || IsOver());
    ASSERT_TRUE(IsMessagePopupOpen());
    EXPECT_NE(MessagePopupState.text, question);
    Session.layer.reset();
}

TEST(Ending, ALobbyThatIsGoneEndsNoLaterGame) {
    UseOwnLoopback();
    Battle game;
    std::vector<LobbyListing> found;
    {
        const LanLobby lobby(Identity::Generate());
        ASSERT_TRUE(Eventually([&] { return !(found = SearchLanLobbies()).empty(); }));
    }
    AcceptedVersions = {VersionText};
    EXPECT_FALSE(JoinLobby(found.front(), ""));
    game.Start(MiddleSea, 2);
    EXPECT_EQ(GameEndState, GameInProgress);
}

TEST(Ending, ARegionWhoseCitiesAreHeldGoesToTheEnemyNotToAFriendWhoStandsBy) {
    Battle game;
    {
        HeadWorldScope scope;
        ChangeRelation(0, 2, RelationPartnership, 0);
    }
    const City& madrid = *FindCityByName("Madrid", true);
    const int region = madrid.RegionIndex;
    ASSERT_TRUE(GetRegionByIndex(region));
    HoldCities(game, region, 1, 2);
    const GlobePoint& place = madrid.Position;
    game.LookAt(place.mapX, place.mapY, 10);
    ASSERT_TRUE(game.RunUntil([&] { return GetTerritoryOwnerAt(place.mapX, place.mapY) == 1; }, 400));
    game.Frames(10);
    game.Screenshot("conquered");
    EXPECT_EQ(GetRegionByIndex(region)->Owner, 1);
    EXPECT_EQ(madrid.Owner, 1);
}

TEST(Ending, ARegionGoesToWhoHasTakenItsCitiesNotToWhoStandsNear) {
    Battle game;  // 0 and 1 are at war
    {
        HeadWorldScope scope;
        ChangeRelation(0, 2, RelationWar, 0);
    }
    ASSERT_TRUE(game.RunUntil([] { return IsAtWarWith(0, 2); }, 20));
    const Region& region = *GetRegionByIndex(FindCityByName("Madrid", true)->RegionIndex);
    HoldCities(game, region.Index, 2, 1);
    ASSERT_TRUE(game.RunUntil([&] { return FindConquest(region.Cities, GetBesiegerMask).winner >= 0; }, 100));
    EXPECT_EQ(FindConquest(region.Cities, GetBesiegerMask).winner, 2);
    ASSERT_TRUE(game.RunUntil([&] { return region.Owner != 0; }, 400));
    EXPECT_EQ(region.Owner, 2);
}
