#include "headless_game.h"
#include "net/messages/ratings.h"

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

}  // namespace
