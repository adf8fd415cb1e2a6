/*
 * Plays whole tournaments without a real game: the test logs in as one player after another, fills
 * session and player table with a finished match, and checks the bracket that each derives from
 * the accounts in the shared folder. As must come before anything done in a player's name, since
 * it logs him in, notes his id and reads the description again. Play runs both programs' parts of
 * a match in turn. The first test covers only the reading of descriptions.
 */
#include "online/tournament.h"

#include "core_folders.h"
#include "net/network_session.h"
#include "online/online_login.h"
#include "online/online_service.h"
#include "online/tournament_games.h"
#include "online/tournament_state.h"
#include "session/peers.h"
#include "state/game_parameters.h"

namespace {

TEST(TournamentDescription, GivesItsRoundsOrIsRefused) {
    TestFolders folders;
    // The number is that of the rounds, -1 a refusal. Eight in pairs go 8, 4, 2, so three rounds;
    // sixteen in fours with two winners go 16, 8, 4, also three; six who each meet all others need
    // five. Two winners in a match of two would put nobody out.
    const std::pair<const char*, int> cases[] = {
        {"players=8", 3},
        {"PLAYERS=\"10\"", 3},
        {"players=16;players_per_round=4;winners=2", 3},
        {"type=Round robin;players=6", 5},
        {"players=8;players_per_round=0", -1},
        {"players=8;winners=2", -1},
        {"players=3", 1},
        {"players=20;players_per_round=11", -1},
        {"players=150;players_per_round=10", 3},  // fifteen are too many for a last match
        {"name=Cup;broken;players=8", -1},
    };
    for (const auto& [text, rounds] : cases) {
        auto tournament = ParseTournamentDescription(text);
        EXPECT_EQ(tournament ? tournament->rounds : -1, rounds) << text;
    }
}

// The players take turns at one computer, so each knows the others' accounts.
class TournamentPlay : public testing::Test {
  protected:
    // Tournament, login, session and player table are globals, which would otherwise reach into
    // the next test.
    ~TournamentPlay() override {
        ReleaseTournament();
        LogOutOfOnlineService();
        InitNetworkSession();
        for (Player& player : PlayerTable) ResetPlayer(player);
    }

    // Returns the current tournament as this player sees it now, including what others have
    // written since. Later calls read it anew, so take the reference again after changing player.
    // An entry of ids is empty until its player has been here once.
    Tournament& As(int player) {
        EXPECT_TRUE(LoginToOnlineService({identities[player], std::to_string(player)}).loggedIn);
        ids[player] = GetOnlinePlayerId();
        ReadTournamentDescription(description);
        return *CurrentTournament;
    }

    void Register(int count) {
        for (int player = 0; player < count; player++) {
            RegisterForTournament(As(player));
            // Two milliseconds keep the times apart, so player n gets slot n, on which the tests
            // rely.
            usleep(2000);  // slots go by the time of registration
        }
    }

    // Leaves a match as it stands at its end, with the loser on side 0 and the winner on side 1.
    // An even loser has 10 points against 900. An odd one has 950 but surrendered at tick 100, so
    // giving up must count for more than points.
    void SetUpGame(int winner, int loser) {
        InitNetworkSession();
        GetSessionSetup().TournamentId = ids[loser];
        for (int side = 0; int player : {loser, winner}) {
            NetPeer& peer = Session.connectedPeers.emplace_back();
            peer.accountId = ids[player];
            PlayerTable[side].AI = false;
            const bool givesUp = player == loser && player % 2;  // however well he stands
            PlayerTable[side].Score = player == winner ? 900 : givesUp ? 950 : 10;
            PlayerTable[side].SurrenderTick = givesUp ? 100 : -1;
            PlayerTable[side].Active = !givesUp;
            peer.slot = side++;
        }
    }

    std::string AccountFile(int player) const { return GetAccountFolder() + "/" + ids[player] + ".account"; }

    // Only the winner's program lives to see the end.
    void Play(int winner, int loser) {
        SetUpGame(winner, loser);
        // Both programs run in this one process. The winner's view is copied before the loser
        // begins, and put back after the login, so that he starts the match without having seen
        // the loser's entry. The result is then recorded by him alone.
        Tournament beforeTheGame = As(winner);
        As(loser);
        StartTournamentMatch();
        As(winner) = beforeTheGame;
        StartTournamentMatch();
        RecordTournamentResult();
    }

    const char* description = "ID=7;players=4;inactivity_timeout=10";
    TestFolders folders;
    std::vector<Identity> identities{Identity::Generate(), Identity::Generate(), Identity::Generate(),
                                     Identity::Generate()};
    std::string ids[4];
};

TEST_F(TournamentPlay, IsDecidedByItsGamesAndNotByRegistering) {
    Register(1);
    EXPECT_TRUE(As(0).slots[0].matches.empty());
    // Player 0 registers a second time here and must keep slot 0.
    Register(4);
    Play(1, 0);
    EXPECT_FALSE(IsSlotStillInTournament(As(0), 0));
    EXPECT_EQ(As(0).slots[0].matches.at(0).entries.at(0).value, 900) << "the loser learns the result from the winner";
    EXPECT_EQ(As(1).slots[1].MatchCount(), 1) << "no bye while others may still come";
    Play(2, 3);
    // Both first matches are over, but their winners 1 and 2 haven't met.
    EXPECT_EQ(FindTournamentChampion(As(3)), -1);
    // Player 1 is odd, so he gives up while ahead by 950 to 900.
    Play(2, 1);
    EXPECT_EQ(GetOnlineRanking(TournamentWinnersStatistic).at(0).id, ids[2]);
    EXPECT_EQ(FindTournamentChampion(As(0)), 2);
}

TEST_F(TournamentPlay, TheLastMatchOfAnOddFieldTakesAllWhoAreLeft) {
    description = "ID=7;players=3";
    Register(3);
    EXPECT_EQ(CountExpectedTournamentPlayers(As(0)), 3);
    // Three players make a single round with one match for all, yet only two of them took part.
    Play(1, 0);  // by programs that didn't wait for the third
    EXPECT_EQ(FindTournamentChampion(As(2)), 1) << "nobody wins without a game";
}

TEST_F(TournamentPlay, EachMeetsAllAndWhoWinsMostWins) {
    description = "ID=7;players=4;type=round-robin";
    Register(4);
    Play(0, 1);
    Play(2, 0);
    for (int player = 0; player < 4; player++)
        EXPECT_EQ(As(player).slots[2].MatchCount(), 1) << "as seen by " << player;
    EXPECT_EQ(As(3).slots[3].MatchCount(), 0) << "no match against nobody";
    // These two have met, whereas 0 and 3 haven't.
    EXPECT_FALSE(MayMeet(As(0), 0, 1));
    EXPECT_TRUE(MayMeet(As(0), 0, 3));
    Play(2, 3);
    Play(2, 1);
    // He has met all three others, so nothing is left for him to play, though he leads.
    EXPECT_FALSE(IsSlotStillInTournament(As(2), 2));
    Play(3, 1);
    // Five of the six pairs have played; that of 0 and 3 is still open.
    EXPECT_EQ(FindTournamentChampion(As(1)), -1);
    Play(0, 3);
    EXPECT_EQ(FindTournamentChampion(As(1)), 2) << "who has won three of three, though others played last";
    // The ranking is read after the winner himself has logged in and seen his victory.
    As(2);
    EXPECT_EQ(GetOnlineRanking(TournamentWinnersStatistic).at(0).id, ids[2]);
}

TEST_F(TournamentPlay, AMatchStandsWhileOnlyOneOfItsPlayersIsHeardFrom) {
    Register(4);
    // Putting these older files back plays the case that the news of one player hasn't arrived.
    const std::string loserBefore = TestFolders::Text(AccountFile(0)), winnerBefore = TestFolders::Text(AccountFile(1));
    Play(1, 0);
    const std::string winnerAfter = TestFolders::Text(AccountFile(1));

    // Now only the loser's account knows of the match.
    TestFolders::Put(AccountFile(1), winnerBefore);
    EXPECT_FALSE(IsSlotStillInTournament(As(0), 0)) << "the loser mustn't play again";
    InitNetworkSession();
    GetSessionSetup().TournamentId = ids[0];
    LocalPlayer = 0;
    RecordTournamentResult();
    LocalPlayer = -1;
    EXPECT_TRUE(As(0).slots[0].inProgress) << "a game alone doesn't decide it";

    TestFolders::Put(AccountFile(1), winnerAfter);
    const std::string loserAfter = TestFolders::Text(AccountFile(0));
    // The reverse: the winner claims a result against one whose account shows no such match, and
    // that mustn't put him out.
    TestFolders::Put(AccountFile(0), loserBefore);
    EXPECT_FALSE(LostNewestMatch(As(2), 0)) << "the winner alone says so";
    TestFolders::Put(AccountFile(0), loserAfter);
    EXPECT_TRUE(LostNewestMatch(As(2), 0)) << "it is enough that the loser has begun it";
}

TEST_F(TournamentPlay, NobodyWinsByWhatHeAloneWrites) {
    Register(4);
    Play(1, 0);
    const std::string& eve = ids[3];
    // Gives a match as it is stored: its name with the number of entries, then each player's id
    // with his points, Eve's 900 against 10.
    auto match = [&](const std::string& name, int loser) { return name + "=2;" + eve + "=900;" + ids[loser] + "=10;"; };
    const std::string claims[] = {
        "=2;in_progress=0;" + match(eve + "_2", 1) + match(eve + "_1", 2),     // against those who know nothing of it
        "=2;in_progress=0;" + match(eve + "_2", 1) + match(ids[0] + "_1", 0),  // in the place of one who was there
        "=2;in_progress=0;" + eve + "_2=1;" + eve + "=0;" + eve + "_1=1;" + eve + "=0;",  // against nobody
    };
    for (const std::string& claim : claims) {
        SCOPED_TRACE(claim);
        As(3);
        // The claim begins with "=2", so this becomes "7=2", two matches in tournament 7. The date
        // is far ahead, so being newest mustn't help either.
        SetTournamentState("7" + claim + "updated=2030/01/02 03:04");
        for (int player : {0, 2}) {
            const Tournament& seen = As(player);
            EXPECT_EQ(FindTournamentChampion(seen), -1);
            EXPECT_EQ(seen.slots[3].MatchCount(), 0);
            EXPECT_FALSE(LostNewestMatch(seen, 1));
            EXPECT_FALSE(LostNewestMatch(seen, 2));
        }
    }
}

TEST_F(TournamentPlay, NobodyIsThrownOutByWhatAnotherWrites) {
    Register(2);
    As(0);
    // With two places the field is full before the third one appears.
    ReadTournamentDescription("ID=7;players=2");
    // A third one dates himself before all others, and has beaten the first.
    AccountStore(GetAccountFolder(), identities[2]).ChangeOwnAccount([&](Account& third) {
        third.statistics[TournamentStatistic] = {7, 0};
        third.data[TournamentStateKey] = "7=1;in_progress=0;x_1=2;third=900;" + ids[0] + "=10;updated=2030/01/02 03:04";
    });
    // As reads the description with four places, so there is room for the third, and still his
    // claim doesn't count. Read with two places again, his early date mustn't push out either of
    // the others.
    As(0);
    EXPECT_FALSE(LostNewestMatch(*CurrentTournament, 0)) << "his own program takes part in it";
    ReadTournamentDescription("ID=7;players=2");
    EXPECT_EQ(CurrentTournament->slots[0].playerId, ids[0]);
    EXPECT_EQ(CurrentTournament->slots[1].playerId, ids[1]);
}

TEST_F(TournamentPlay, WhoIsAheadAndLeavesAMatchLosesIt) {
    Register(4);
    SetUpGame(1, 0);
    Tournament beforeTheGame = As(1);
    As(0);
    StartTournamentMatch();
    As(1) = beforeTheGame;
    StartTournamentMatch();
    PlayerTable[0].Score = 950;
    Session.sessionState = InGame;
    // The first peer is the loser, as SetUpGame adds him first. He is even and so hasn't
    // surrendered; only his leaving can cost him the match that he leads by 950 to 900.
    HandlePeerDeparture(Session.connectedPeers.front().peerId, false);
    RecordTournamentResult();
    EXPECT_TRUE(IsSlotStillInTournament(As(1), 1));
    EXPECT_FALSE(IsSlotStillInTournament(As(0), 0));
}

TEST_F(TournamentPlay, AMatchIsForgottenWhenTheOpponentHasGoneOnWithoutIt) {
    Register(4);
    SetUpGame(1, 0);
    As(0);
    StartTournamentMatch();
    As(1);
    // Player 1 shows no match, in a state dated two minutes ahead and so later than the one that
    // player 0 has begun. That frees player 0, whereas an older state leaves him bound.
    SetTournamentState("7=0;in_progress=0;updated=" + FormatTournamentDate(std::time(nullptr) + 120, false));
    EXPECT_TRUE(IsSlotStillInTournament(As(0), 0));
}

TEST_F(TournamentPlay, WhoWinsTheLastRoundWinsAlsoWhenHisAccountLacksAnEarlierOne) {
    Register(4);
    Play(1, 0);
    // Player 2 never met 3, so his account holds just this one match.
    Play(2, 1);  // he got through the first round without a game, and his program hadn't heard of it
    EXPECT_EQ(FindTournamentChampion(As(0)), 2);
    EXPECT_TRUE(LostNewestMatch(As(0), 1));
    EXPECT_FALSE(IsSlotStillInTournament(As(2), 2));
}

TEST_F(TournamentPlay, IdlePlayersAreDroppedAndWhoIsLeftGoesOn) {
    Register(4);
    Play(1, 0);
    Tournament& tournament = As(3);
    // The time is passed in, eleven hours ahead, which exceeds the timeout of 10 in the
    // description.
    RefreshTournament(tournament, false, std::time(nullptr) + 11 * 3600);
    EXPECT_FALSE(tournament.slots[2].IsActive());
    EXPECT_EQ(FindTournamentChampion(tournament), 1);
}

TEST_F(TournamentPlay, AStrangerInAMatchCountsForNobody) {
    Register(2);
    Tournament& tournament = As(1);
    ReadTournamentState(tournament, 1, "7=1;in_progress=0;x_1=2;stranger=5;" + ids[1] + "=3;updated=2030/01/02 03:04");
    // The unknown id mustn't be taken for the other registered player, in slot 0.
    EXPECT_EQ(tournament.slots[1].matches.at(0).PositionOf(0), -1);
    EXPECT_THAT(WriteTournamentState(tournament, 1), testing::StartsWith("7=1;in_progress=0;x_1=2;??"
                                                                         "?=5;" +
                                                                         ids[1] + "=3;registered="));
    // Reading and writing keep the stored date rather than setting the present one.
    EXPECT_THAT(WriteTournamentState(tournament, 1), testing::EndsWith(";updated=2030/01/02 03:04;"));
}

}  // namespace
