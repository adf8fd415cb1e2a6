#include "online/lobby_layer.h"
#include "remote_player.h"

namespace {

using Players = std::initializer_list<RemotePlayer*>;

// Anna hosts and leads side 0, Ben leads side 1.
class NetworkGame : public testing::Test {
  protected:
    void MeetInTheRoom(const char* join = "join", const char* host = "host") {
        anna.Ask(host);
        anna.Ask("side 0");
        ben.Ask(join);
        ASSERT_TRUE(ben.Comes("sides", "0:Anna+"));
        ben.Ask("side 1");
        ASSERT_TRUE(ben.Comes("own", "1"));
        ben.Ask("ready");
        ASSERT_TRUE(anna.Comes("sides", "0:Anna+ 1:Ben+"));
    }

    void Start(Players players, bool withComputers) {
        anna.Ask(withComputers ? "start 1" : "start 0");
        for (RemotePlayer* player : players) {
            ASSERT_TRUE(player->Comes("starting", "1"));
            player->Tell("enter");
        }
        for (RemotePlayer* player : players) ASSERT_EQ(player->Answer(), "playing");
    }

    // Each builds a tank; after some hundred ticks the first one pauses, and all must see the same.
    void PlayAndCompare(Players players) {
        SCOPED_TRACE(testing::Message() << "round " << m_round);
        RemotePlayer& first = **players.begin();
        const int64_t tick = first.Number("tick");
        std::vector<std::pair<RemotePlayer*, int64_t>> newest;
        for (RemotePlayer* player : players) {
            if (player->Ask("own") == "-1") continue;
            newest.emplace_back(player, player->Number("newest"));
            for (const char* command : {"resume", "speed 4"}) player->Ask(command);
            EXPECT_EQ(player->Ask("build " + std::to_string(m_round)), "");
        }
        m_round++;
        for (auto [player, before] : newest)
            EXPECT_TRUE(Eventually([&] { return player->Number("newest") > before; })) << "no tank came";
        ASSERT_TRUE(Eventually([&] { return first.Number("tick") > tick + 300; })) << first.Ask("tick");
        first.Ask("pause");
        ASSERT_TRUE(first.Comes("still", "1"));
        for (RemotePlayer* player : players) {
            ASSERT_TRUE(player->Comes("tick", first.Ask("tick")));
            // A snapshot rounds the routes of moving units.
            ASSERT_THAT(player->Numbers("world"),
                        testing::Pointwise(testing::DoubleNear(1e-4), first.Numbers("world")));
        }
    }

    RemotePlayer anna{"Anna"}, ben{"Ben"};

  private:
    int m_round = 0;
};

TEST_F(NetworkGame, PlayersMeetPlayDropOutComeBackAndKeepTheirRatings) {
    ASSERT_NO_FATAL_FAILURE(MeetInTheRoom());
    ben.Ask("side 0");    // Anna's
    ben.Ask("colour 0");  // in her name
    ben.Ask("colour 1");
    EXPECT_TRUE(ben.Comes("colours", "0 3"));
    ben.Ask("say 0 0 Hello");
    EXPECT_TRUE(anna.Comes("chat", "Game: Ben has joined|[Ben] Hello|"));
    anna.Ask("say 3 0 Spectators");
    anna.Ask("say 4 1 Psst");
    EXPECT_TRUE(ben.Comes("chat", "[Ben] Hello|[Anna] Psst|"));

    ASSERT_NO_FATAL_FAILURE(Start({&anna, &ben}, true));
    EXPECT_EQ(ben.Ask("sides"), "0:Anna 1:Ben");
    EXPECT_EQ(ben.Ask("colours"), "0 3");
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&anna, &ben}));

    anna.Ask("rate 1");
    EXPECT_TRUE(ben.Comes("rating", "25 after 1"));
    EXPECT_EQ(anna.Ask("rating"), "1 after 1");

    anna.Ask("resume");
    for (RemotePlayer* player : {&anna, &ben}) {
        const int64_t tick = player->Number("tick");
        EXPECT_GT(player->Number("dialog"), tick + 100) << "the game waits for somebody's dialog";
    }
    ben.Ask("order");
    for (RemotePlayer* player : {&anna, &ben}) EXPECT_TRUE(player->Comes("still", "1")) << "what Ben has built";
    for (const char* command : {"ignore_events", "resume"}) ben.Ask(command);

    // Into the running game after a crash, into the paused one with the world still loaded.
    anna.Ask("defeat 3");
    EXPECT_TRUE(ben.Comes("nations", "3"));
    ben.Restart();
    EXPECT_TRUE(anna.Comes("sides", "0:Anna 1:Ben-"));
    EXPECT_EQ(ben.Ask("rating"), "25 after 1");
    ASSERT_EQ(ben.Ask("rejoin"), "playing");
    EXPECT_EQ(ben.Ask("own"), "1");
    EXPECT_EQ(ben.Ask("nations"), "3");
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&anna, &ben}));
    ben.Ask("leave");
    ASSERT_EQ(ben.Ask("rejoin"), "playing");
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&ben, &anna}));

    // The saved game is hosted again by the other.
    ben.Ask("plan");
    ASSERT_EQ(ben.Ask("save"), "1");
    const std::string saved = ben.Ask("world");
    for (RemotePlayer* player : {&ben, &anna}) player->Ask("leave");
    ASSERT_EQ(ben.Ask("rehost"), "playing");
    EXPECT_EQ(ben.Ask("plans"), "1");
    EXPECT_EQ(ben.Ask("sides"), "0:Anna- 1:Ben");
    ben.Ask("status " + std::to_string(LobbyInGame));  // he hasn't waited for her
    ASSERT_EQ(anna.Ask("return"), "playing");
    EXPECT_EQ(anna.Ask("own"), "0");
    EXPECT_EQ(anna.Ask("world"), saved);
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&anna, &ben}));
}

TEST_F(NetworkGame, ARoomThatItsHostLeavesClosesWithAWord) {
    ASSERT_NO_FATAL_FAILURE(MeetInTheRoom());
    anna.Ask("cut_off 1");
    EXPECT_EQ(ben.Ask("stay"), "The connection to the game is lost.");
    ben.Ask("join");
    ASSERT_TRUE(anna.Comes("peers", "2"));
    anna.Ask("leave");
    EXPECT_EQ(ben.Ask("stay"), "This room is no longer open.");
}

TEST_F(NetworkGame, ATournamentMatchCountsAlsoWhenTheLoserIsNeverSeenAgain) {
    const std::string cup = "ID=5;name=Cup;map=Maps/middle_sea.txt;players=2";
    for (RemotePlayer* player : {&anna, &ben}) player->Ask("register " + cup);
    ASSERT_TRUE(anna.Comes("bracket", "Anna Ben"));
    ASSERT_TRUE(ben.Comes("bracket", "Ben Anna"));
    ASSERT_NO_FATAL_FAILURE(MeetInTheRoom("join", "host_match"));
    ASSERT_NO_FATAL_FAILURE(Start({&anna, &ben}, false));
    EXPECT_TRUE(anna.Comes("witnesses", "2"));
    ASSERT_TRUE(Eventually([&] {
        for (RemotePlayer* player : {&anna, &ben}) player->Ask("resume");
        return anna.Number("tick") > 20;
    }));
    ben.Ask("surrender");
    ASSERT_TRUE(anna.Comes("over", "1"));
    ben.Kill();
    RemotePlayer umpire("Umpire");
    umpire.Ask("follow " + cup);
    EXPECT_TRUE(umpire.Comes("bracket", "Anna* Ben-"));
}

TEST_F(NetworkGame, TheGameOutlivesRubbishAndItsHost) {
    ASSERT_NO_FATAL_FAILURE(MeetInTheRoom());
    RemotePlayer eve("Eve");
    eve.Ask("join");
    ASSERT_TRUE(eve.Comes("peers", "3"));
    eve.Ask("rubbish 1");
    eve.Ask("leave");
    ASSERT_TRUE(anna.Comes("peers", "2"));
    EXPECT_EQ(anna.Ask("sides"), "0:Anna+ 1:Ben+");

    ASSERT_NO_FATAL_FAILURE(Start({&anna, &ben}, false));
    ASSERT_EQ(eve.Ask("watch"), "playing");
    EXPECT_EQ(eve.Ask("own"), "-1");
    for (const char* command : {"rubbish 2", "rubbish 3", "end"}) eve.Ask(command);
    ben.Ask("end");  // he isn't the last
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&anna, &ben, &eve}));
    EXPECT_EQ(anna.Ask("over"), "0");

    anna.Ask("resume");
    anna.Restart();
    ASSERT_TRUE(ben.Comes("hosting", "1"));
    EXPECT_TRUE(eve.Comes("sides", "0:Anna- 1:Ben"));
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&ben, &eve}));
    ASSERT_EQ(anna.Ask("rejoin"), "playing");
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&anna, &ben, &eve}));

    anna.Ask("resume");
    anna.Ask("surrender");
    EXPECT_TRUE(anna.Comes("own", "-1"));
    for (RemotePlayer* player : {&anna, &ben, &eve}) EXPECT_TRUE(player->Comes("over", "1"));
    ben.Ask("leave");  // the others still see him among the results
    ASSERT_TRUE(eve.Comes("peers", "2"));
    EXPECT_TRUE(eve.Ask("sides").ends_with("1:Ben"));
}

TEST_F(NetworkGame, NobodyWhoPlaysHoldsItUp) {
    ASSERT_NO_FATAL_FAILURE(MeetInTheRoom());
    RemotePlayer eve("Eve");
    eve.Ask("join");
    ASSERT_TRUE(eve.Comes("peers", "3"));
    eve.Ask("side 2");
    ASSERT_TRUE(eve.Comes("own", "2"));
    eve.Ask("ready");
    ASSERT_TRUE(anna.Comes("sides", "0:Anna+ 1:Ben+ 2:Eve+"));
    anna.Ask("patience 2");
    ASSERT_NO_FATAL_FAILURE(Start({&anna, &ben}, false)) << "without Eve, who takes her time";
    anna.Ask("patience 15");
    ASSERT_EQ(eve.Ask("enter"), "playing");

    for (RemotePlayer* player : {&anna, &ben, &eve}) player->Ask("resume");
    for (const char* kind : {"name", "shares", "offer", "chat", "world"}) {
        SCOPED_TRACE(kind);
        eve.Ask(std::string("flood ") + kind + " 5");
        const int64_t tick = anna.Number("tick");
        EXPECT_TRUE(Eventually([&] { return anna.Number("tick") > tick + 100; }));
    }
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&anna, &ben}));
}

TEST_F(NetworkGame, ItGoesOnWithoutThoseWhoAreCutOffOrCrashInAPauseOfTheirs) {
    auto goesOnFor = [](RemotePlayer& player) {
        const int64_t tick = player.Number("tick");
        return Eventually([&] { return player.Number("tick") > tick + 100; });
    };
    for (RemotePlayer* player : {&anna, &ben}) player->Ask("patience 5");
    ASSERT_NO_FATAL_FAILURE(MeetInTheRoom("join_by_cable"));
    ASSERT_NO_FATAL_FAILURE(Start({&anna, &ben}, true));
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&anna, &ben}));

    anna.Ask("resume");
    ben.Ask("cable 0");
    EXPECT_TRUE(anna.Comes("sides", "0:Anna 1:Ben-"));
    EXPECT_TRUE(goesOnFor(anna));
    ben.Ask("cable 1");
    EXPECT_TRUE(ben.Comes("connected", "0"));
    ASSERT_EQ(ben.Ask("rejoin"), "playing");

    // The host first, then the guest that she is from then on.
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&anna, &ben}));
    anna.Restart();
    EXPECT_TRUE(ben.Comes("hosting", "1"));
    EXPECT_TRUE(goesOnFor(ben));
    ASSERT_EQ(anna.Ask("rejoin"), "playing");
    ASSERT_NO_FATAL_FAILURE(PlayAndCompare({&anna, &ben}));
    anna.Kill();
    EXPECT_TRUE(goesOnFor(ben));

    ben.Ask("leave");
    EXPECT_TRUE(ben.Ask("continue").starts_with("This room can't be entered"));
}

}  // namespace
