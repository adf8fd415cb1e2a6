#include "core/clock.h"
#include "net/messages/pause.h"
#include "script/scripted_game.h"
#include "units/orders/new_orders.h"

namespace {

int OwnerOf(const char* region) { return FindRegionByName(region)->Owner; }

bool RunUntil(const std::function<bool()>& done) {
    for (int frame = 0; frame < 300 && !done(); frame++) HeadlessGame::Frame();
    return done();
}

// A pause sets the head world back, perhaps behind an announcement that it has made.
TEST(OwnershipJobs, RegionsChangeHandsWheneverAPauseBegins) {
    ScriptedGame game;
    game.Load("FOR BOTH CREATE_UNIT(\"Tank\", @(0.49, 0.277)) END");
    game.Run(5);
    Unit& tank = *game.UnitsOf(ScriptedGame::Gallia, "Tank").at(0);
    for (int delay = -3; delay < 12; delay++) {
        SCOPED_TRACE(delay);
        game.Run(20);
        const int first = (OwnerOf("Italy") + 1) % PlayerCount, second = (OwnerOf("Anatolia") + 1) % PlayerCount;
        auto frames = [](int count) {
            while (count-- > 0) HeadlessGame::Frame();
        };
        if (delay < 0) RequestPause(false);
        frames(-delay - 1);
        QueueRegionOwnerChange(FindRegionByName("Italy")->Index, first);
        QueueRegionOwnerChanges({{FindRegionByName("Anatolia")->Index, second}}, false);
        frames(delay);
        if (delay >= 0) RequestPause(false);
        ASSERT_TRUE(RunUntil([] { return IsPlayerPausing(-1); }));
        for (int order = 0; order < 3; order++) {
            frames(2);
            GiveOrder(tank, InitMoveOrder({0.491f, 0.277f}), true);
        }
        RequestResume(false);
        ASSERT_TRUE(RunUntil([&] { return OwnerOf("Italy") == first && OwnerOf("Anatolia") == second; }));
    }
}

TEST(OwnershipJobs, RegionsWithoutPeopleAreLostInAGameThatIsPausedAllTheTime) {
    ScriptedGame game;
    game.map->RegionDestructionThreshold = 0.1f;
    int pauses = 0;
    for (const char* name : {"Italy", "Maghreb", "Anatolia"}) {
        for (City* city : FindRegionByName(name)->Cities) city->Population.fill(1);
        for (const int last = pauses + 200; OwnerOf(name) != -1; pauses++) {
            ASSERT_LT(pauses, last) << name;
            RequestPause(false);
            for (int frame = 0; frame < pauses % 4; frame++) HeadlessGame::Frame();
            RequestResume(false);
            game.RunTo(referenceWorld->tick + 1 + pauses % 7);
        }
    }
}

TEST(OwnershipJobs, TwoProcessesSwitchTogether) {
    ScriptedGame game;
    game.Load("FOR BOTH ON TICK 5 IF true TRANSFER_REGION(0, \"Italy\") DESTROY_REGION(\"Anatolia\") END END");
    auto play = [] {
        const int64_t deadline = SteadyClockNow() + 60'000'000'000;
        int64_t end = INT64_MAX;
        while (referenceWorld->tick < end && SteadyClockNow() < deadline) {
            HeadlessGame::Frame();
            if (end == INT64_MAX && OwnerOf("Anatolia") == -1) end = referenceWorld->tick + (headWorld ? 5 : 0);
        }
        EXPECT_EQ(OwnerOf("Italy"), ScriptedGame::Gallia);
        EXPECT_EQ(OwnerOf("Anatolia"), -1);
        const GlobePoint& rome = FindCityByName("Rome", true)->Position;
        EXPECT_EQ(GetTerritoryOwnerAt(rome.mapX, rome.mapY), ScriptedGame::Gallia);
    };
    // The client stays as long as the host may speak to it.
    int farewell[2];
    ASSERT_EQ(pipe(farewell), 0);
    char word = 0;
    auto host = [&] {
        play();
        EXPECT_EQ(write(farewell[1], &word, 1), 1);
    };
    auto client = [&] {
        play();
        EXPECT_EQ(read(farewell[0], &word, 1), 1);
    };
    EXPECT_TRUE(PlayTogether(host, client, ScriptedGame::Adria));
    for (int end : farewell) close(end);
}

}  // namespace
