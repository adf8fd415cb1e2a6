#include <filesystem>
#include <fstream>
#include <map>
#include <thread>

#include "core/clock.h"
#include "headless_game.h"
#include "net/messages/heartbeat.h"
#include "net/messages/pause.h"
#include "net/messages/unit_settings.h"
#include "seams/turns.h"
#include "session/head_world.h"
#include "session/host_change.h"
#include "session/network_frame.h"
#include "state/map/city.h"
#include "units/unit_queries.h"

namespace {

Unit* CityUnit(int city, bool head) { return CurrentMap->Cities[city]->CityUnit[WorldHalf{head}]; }

void Rename(Unit& unit, const char* name) {
    PooledString old = unit.OwnName;
    unit.OwnName = name;
    RequestSetName(unit);
    unit.OwnName = old;
}

TEST(TwoWorlds, TheReferenceWorldRepeatsTheHeadWorldAndTheGameItself) {
    uint32_t results[2];
    for (uint32_t& result : results) {
        HeadlessGame game;
        std::map<int64_t, uint32_t> head;
        int compared = 0;
        while (referenceWorld->tick < 400 && !testing::Test::HasFailure()) {
            HeadlessGame::Frame();
            head[headWorld->tick] = HeadlessGame::Fingerprint(*headWorld);
            EXPECT_LE(headWorld->tick, referenceWorld->tick + 20);
            auto then = head.find(referenceWorld->tick);
            if (then == head.end()) continue;
            EXPECT_EQ(HeadlessGame::Fingerprint(*referenceWorld), then->second) << "tick " << referenceWorld->tick;
            compared++;
        }
        EXPECT_GT(compared, 20);
        result = HeadlessGame::Fingerprint(*referenceWorld);
    }
    EXPECT_EQ(results[0], results[1]);
}

TEST(TwoWorlds, ARequestChangesTheHeadWorldAtOnceAndTheReferenceWorldAtItsTick) {
    HeadlessGame game;
    HeadlessGame::RunTo(50);
    Unit& city = *CityUnit(0, false);
    Rename(city, "Newtown");
    int64_t tick = headWorld->tick;
    EXPECT_EQ(CityUnit(0, true)->OwnName, "Newtown");
    HeadlessGame::RunTo(tick - 1);
    EXPECT_NE(city.OwnName, "Newtown");
    HeadlessGame::RunTo(tick + 1);
    EXPECT_EQ(city.OwnName, "Newtown");
}

TEST(TwoWorlds, WhilePausedRequestsTakeEffectAtThePauseTick) {
    HeadlessGame game;
    HeadlessGame::RunTo(60);
    RequestPause(true);
    for (int i = 0; i < 40; i++) HeadlessGame::Frame();
    int64_t paused = referenceWorld->tick;
    EXPECT_TRUE(IsPlayerPausing(0));
    EXPECT_LE(paused, 61);
    Rename(*CityUnit(1, false), "Quiet");
    EXPECT_EQ(headWorld->tick, paused);
    RequestResume(true);
    HeadlessGame::RunTo(paused + 2);
    EXPECT_EQ(CityUnit(1, false)->OwnName, "Quiet");
    HeadlessGame::RunTo(paused + 60);
}

TEST(TwoWorlds, WhoWaitsForAPauseGoesOnWithTheOthersWhenTheHostIsGone) {
    HeadlessGame game;
    HeadlessGame::RunTo(60);
    delete std::exchange(headWorld, nullptr);  // as a guest has it
    Session.isHost = false;
    const int64_t allowedToAll = Session.AllowedTick + 12;
    Heartbeat{.tick = allowedToAll}.Receive({});
    RequestPause(false);
    EXPECT_FALSE(CanAdvanceReferenceWorld());
    constexpr uint64_t NewHost = 0x0110000100000007;
    ChangeHost(NewHost);
    EXPECT_EQ(Session.AllowedTick, allowedToAll);
}

class TwoWorldsAt : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Speeds, TwoWorldsAt, testing::Values(1, SpeedDial::Steps));

// The fastest steps them side by side.
TEST_P(TwoWorldsAt, ThreadsShareThemAndRequestsOfOthersWait) {
    HeadlessGame game;
    TheSpeedDial->speeds.fill(GetParam());
    for (Player& player : PlayerTable) player.AI = false;  // their data isn't loaded here
    StartSimulationThread();
    std::atomic<bool> asked = false;
    std::thread thinker([&] {
        SetThreadWorldSlot(AIStrategyWorldSlot);
        UnparkAIThread();
        SendPlayerGameSpeed(0, GetParam(), true);
        while (!ParkAIThread()) SleepForMilliseconds(1);  // the main thread's next step wants the turn
        asked = true;
    });
    const int64_t end = GetParam() * 200;
    for (int frame = 0; frame < 20000 && (referenceWorld->tick < end || !asked); frame++) {
        UITick++;
        ProcessNetworkFrame();
        if (frame == 20) Rename(*CityUnit(0, false), "Newtown");
        FollowHeadWorld();
        StepReferenceWorld();
        SleepForMilliseconds(1);
    }
    thinker.join();
    StopSimulationThread();
    EXPECT_GE(referenceWorld->tick, end);
    EXPECT_TRUE(asked);
    const uint32_t head = HeadlessGame::Fingerprint(*headWorld);
    HeadlessGame::RunTo(headWorld->tick);
    EXPECT_EQ(HeadlessGame::Fingerprint(*referenceWorld), head);
    EXPECT_EQ(CityUnit(0, false)->OwnName, "Newtown");
}

TEST(TwoWorlds, TwoProcessesPlayTheSameGame) {
    HeadlessGame game;
    const std::string file = testing::TempDir() + "host_" + std::to_string(getpid());
    // Neither may be done before the other has heard of it.
    auto playUntil = [](auto&& isReached) {
        constexpr int Patience = 10000;
        for (int frame = 0; frame < Patience && !isReached(); frame++) {
            HeadlessGame::Frame();
            SleepForMilliseconds(1);
        }
    };
    auto host = [&] {
        playUntil([] { return CityUnit(2, false)->OwnName == "From afar"; });
        HeadlessGame::RunTo(300);
        while (CanAdvanceReferenceWorld()) {
            UITick++;
            StepHandoff = MainTurn;
            StepReferenceWorld();
        }
        EXPECT_EQ(CityUnit(2, false)->OwnName, "From afar");
        EXPECT_NE(CityUnit(3, false)->OwnName, "Stolen") << "nobody renames another player's city";
        std::ofstream(file + "~") << referenceWorld->tick << ' ' << HeadlessGame::Fingerprint(*referenceWorld);
        std::filesystem::rename(file + "~", file);
    };
    auto client = [&] {
        Rename(*CityUnit(2, false), "From afar");
        Rename(*CityUnit(3, false), "Stolen");
        playUntil([&] { return std::filesystem::exists(file); });
        int64_t tick = 0;
        uint32_t fingerprint = 0;
        std::ifstream(file) >> tick >> fingerprint;
        playUntil([&] { return referenceWorld->tick >= tick; });
        EXPECT_EQ(referenceWorld->tick, tick);
        EXPECT_EQ(HeadlessGame::Fingerprint(*referenceWorld), fingerprint);
        EXPECT_EQ(CityUnit(2, false)->OwnName, "From afar");
    };
    for (bool head : {false, true}) {
        CityUnit(2, head)->Owner = 1;
        CityUnit(3, head)->Owner = 0;
    }
    EXPECT_TRUE(PlayTogether(host, client, 1));
    std::filesystem::remove(file);
}

}  // namespace
