#include "headless_game.h"
#include "remote_wire.h"
#include "rules/missiles/missile_type.h"
#include "units/unit_queries.h"

namespace {

TEST(Pacing, AClientThatLagsCatchesUp) {
    HeadlessGame game;
    delete std::exchange(headWorld, nullptr);
    const struct {
        int level, gap, ticks;
    } frames[] = {{2, 2, 2}, {2, 100, 3}, {2, 150, 10}, {2, 1000, 200}, {1, 150, 8}};
    for (const auto& [level, gap, ticks] : frames) {
        const int64_t before = referenceWorld->tick;
        TheSpeedDial->speeds.fill(level);
        Session.AllowedTick = before + gap;
        HeadlessGame::Frame();
        EXPECT_EQ(referenceWorld->tick - before, ticks) << gap << " behind at level " << level;
    }

    GameSpeeds.dividers[1] = 4;
    const int64_t before = referenceWorld->tick;
    Session.AllowedTick = before + 20;
    for (int frame = 0; frame < 12; frame++) HeadlessGame::Frame();
    EXPECT_EQ(referenceWorld->tick - before, 3);
    EXPECT_FLOAT_EQ(FrameTimeFraction, 0.75f * TickTime);
}

TEST(Pacing, AGuestKeepsNoMoreInHandThanAnUnevenLineNeeds) {
    HeadlessGame game;
    delete std::exchange(headWorld, nullptr);
    ConnectWire(0, 1, true);
    TheSpeedDial->speeds.fill(SpeedDial::Steps);
    constexpr int Planned = 20, Second = 60 * Planned;
    Session.AllowedTick = referenceWorld->tick + Second;
    for (int frame = 0; frame < 120; frame++) {
        Session.AllowedTick = Session.AllowedTick + Planned;
        HeadlessGame::Frame();
    }
    EXPECT_LT(Session.AllowedTick - referenceWorld->tick, Second / 2);
}

class PacingBy : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(Frames, PacingBy, testing::Bool());

TEST_P(PacingBy, AMissileOfThePlayerSlowsTheGameDownAndItRecoversGradually) {
    HeadlessGame game;
    TheSpeedDial->speeds.fill(SpeedDial::Steps);
    CurrentMap->AutoSlowDownAllowed = true;
    KeepFPS = GetParam();
    auto ticksOfAFrame = [] { return Session.SpeedMultiplier * float(GameSpeeds.ticks[SpeedDial::Steps]); };
    headWorld->gameOver = true;  // batches take no time

    MissileType type;
    type.AutoSlowDown = true;
    Unit missile;
    missile.Owner = LocalPlayer;
    missile.MissileType = &type;
    HeadlessGame::Frame();
    referenceWorld->missiles.push_back({&missile});
    RunHeadWorldBatch();
    referenceWorld->missiles.clear();
    EXPECT_LE(ticksOfAFrame(), 3.2f);

    // A batch that a busy machine holds up may only lower it.
    float fastest = 0;
    for (int frame = 0; frame < 150; frame++) HeadlessGame::Frame(), fastest = std::max(fastest, ticksOfAFrame());
    EXPECT_NEAR(fastest, 11.5f, 1);
    for (int frame = 0; frame < 1000 && Session.SpeedMultiplier != 1; frame++) HeadlessGame::Frame();
    EXPECT_EQ(Session.SpeedMultiplier, 1);
}

TEST(Pacing, WhoNoLongerSlowsDownForTheFramesPlaysAtFullSpeedAgain) {
    HeadlessGame game;
    TheSpeedDial->speeds.fill(SpeedDial::Steps);
    Session.SpeedMultiplier = 0.15f;  // while the option was on
    HeadlessGame::Frame();
    EXPECT_EQ(Session.SpeedMultiplier, 1);
}

TEST(Pacing, SpeedsAtWhichTheGameWouldStandStillAreAMistake) {
    const TestFolders folders;
    const GuardedLoad guard;
    for (const char* speeds : {"Speed 0 0 0 0 Divider 1 1 1 1", "Speed 1 1 1 1 Divider 0 0 0 0"}) {
        folders.Put(folders.Data() + "speed.txt", std::string(speeds) + " ReplaySpeed 1 5 20 2000 Divider 1 1 1 1");
        EXPECT_THROW(ReadSpeedConfig(), DataError) << speeds;
    }
}

}  // namespace
