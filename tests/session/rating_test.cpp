#include "headless_game.h"
#include "net/messages/kinds.h"
#include "net/messages/ratings.h"
#include "net/own_account.h"
#include "remote_wire.h"
#include "session/peers.h"

namespace {

struct Contestant {
    int rating, games;
    float score;
};

// They lead the first sides; the computer players are out of the game.
void Seat(const std::vector<Contestant>& contestants) {
    Session.connectedPeers.clear();
    for (int i = 0; i < PlayerCount; i++) PlayerTable[i].Active = i < std::ssize(contestants);
    for (int slot = 0; const Contestant& contestant : contestants) {
        NetPeer& peer = Session.connectedPeers.emplace_back();
        peer.baseRating = contestant.rating;
        peer.gamesCount = contestant.games;
        PlayerTable[slot].AI = false;
        PlayerTable[slot].Score = contestant.score;
        peer.slot = slot++;
    }
}

TEST(Rating, FollowsTheScoresAndProtectsBeginners) {
    HeadlessGame game;
    const struct {
        const char* what;
        std::vector<Contestant> field;
        bool provisional;
        int rating;
    } cases[] = {
        {"a clear win", {{100, 5, 500}, {100, 5, 0}}, false, 150},
        {"a narrow win", {{100, 30, 250}, {100, 5, 0}}, false, 113},
        {"a draw", {{100, 5, 7}, {100, 5, 7}}, false, 100},
        {"a beginner's loss", {{100, 5, 0}, {100, 5, 900}}, false, 87},
        {"early in the game all have lost", {{400, 60, 900}, {400, 5, 0}}, true, 387},
        {"a master's win", {{1000, 300, 900}, {1400, 5, 0}}, false, 1009},
        {"never below the games played", {{150, 150, 0}, {150, 5, 900}}, false, 150},
        {"the unrated count half and are no opponents", {{100, 5, 900}, {100, 5, 0}, {-1, 0, 0}}, false, 133},
        {"alone", {{100, 5, 900}}, false, 100},
    };
    for (const auto& one : cases) {
        Seat(one.field);
        EXPECT_EQ(ComputeRating(0, one.provisional), one.rating) << one.what;
    }
}

TEST(Rating, ALonePlayerGainsMoreAgainstATeam) {
    HeadlessGame game;
    Seat({{100, 60, 900}, {100, 60, 0}, {100, 60, 0}});
    referenceWorld->players[1].Relations[2] = referenceWorld->players[2].Relations[1] = RelationPartnership;
    GetSessionSetup().PredefinedTeams = true;
    EXPECT_EQ(ComputeRating(0, false), 150);
    EXPECT_EQ(ComputeRating(1, false), 75);
    GetSessionSetup().RatedMatch = false;
    EXPECT_EQ(ComputeRating(0, false), 100);
}

// Its result is signed into the own account at once.
TEST(Rating, AHostChangesItNoFurtherThanARatedGameCan) {
    HeadlessGame game;
    const std::vector<std::string>& told = ConnectWire(0, 1, true).sent;
    Session.arrival.self.baseRating = 400;
    Session.arrival.self.gamesCount = 20;
    const struct {
        bool rated;
        SessionState state;
        int rating, games;
        bool counts;
    } cases[] = {
        {true, InGame, 440, 21, true},  {true, InGame, 375, 20, true},      {true, InGame, 460, 21, false},
        {true, InGame, 360, 20, false}, {true, InGame, 0, 0, false},        {true, InGame, 440, 22, false},
        {true, InGame, 440, 19, false}, {true, InGameRoom, 440, 21, false}, {false, InGame, 440, 21, false},
    };
    for (const auto& one : cases) {
        const size_t before = told.size();
        GetSessionSetup().RatedMatch = one.rated;
        Session.sessionState = one.state;
        Receive(Encode(RatingResult{WirePeer, one.rating, one.games}), WireHost);
        EXPECT_EQ(told.size(), before + one.counts) << one.rating << " after " << one.games;
    }
}

TEST(Rating, AHostChangesItNoFurtherByCuttingThePlayerOff) {
    HeadlessGame game;
    GetSessionSetup().RatedMatch = true;
    ThisAccount.rating = 400;
    ThisAccount.games = 20;
    const std::string own = PeerIdToText(WirePeer);
    for (const char* reconnectName : {static_cast<const char*>(nullptr), own.c_str(), own.c_str()}) {
        LeaveNetworkSession();
        ConnectWire(0, 1, true);
        Session.lobbyId = 7;
        JoinSession(WireHost, reconnectName);
        NetPeer self = Session.arrival.self;
        self.peerId = WirePeer;
        self.slot = 1;
        Session.connectedPeers.push_back(self);
        Session.joinPhase = JoinedNormally;
        Session.sessionState = InGame;
        const int worse = ThisAccount.rating - 25;
        Receive(Encode(RatingResult{WirePeer, worse, 21}), WireHost);
        if (FindConnectedPeer(WirePeer)->rating == worse) ThisAccount.rating = worse;
    }
    EXPECT_EQ(ThisAccount.rating, 375);
    ThisAccount.rating = ThisAccount.games = 0;
}

TEST(Rating, WhoIsLeftAtTheEndLosesNothingToOneWhoRanAway) {
    HeadlessGame game;
    ConnectWire(0, 1);
    GetSessionSetup().RatedMatch = true;
    for (NetPeer& peer : Session.connectedPeers) peer.baseRating = 100;
    PlayerTable[1].Score = 5000;
    HandlePeerDeparture(WirePeer, false);
    for (float pollution : {0.2f, 1.0f}) {
        CurrentMap->GlobalPollution = pollution;
        for (int frame = 0; frame < 20; frame++) HeadlessGame::Frame();
        EXPECT_EQ(FindPeerById(WirePeer)->rating, 94) << "a defeat";
    }
    EXPECT_TRUE(Session.RatingResultsSent);
    EXPECT_EQ(FindConnectedPeer(WireHost)->rating, 100);
}

}  // namespace
