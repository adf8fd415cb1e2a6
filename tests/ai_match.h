#pragma once

#include <functional>

#include "ai/strategy/definition.h"
#include "ai/strategy/strategy_record.h"
#include "ai/threads.h"
#include "headless_game.h"
#include "seams/loading.h"
#include "session/game_end.h"
#include "session/loading.h"

// The game's rules with the computer players' files.
class AIRuleData : public RuleData {
  public:
    ~AIRuleData() { FreeAI(); }

    // The error that ended the load, empty when there was none.
    std::string LoadWithAI() {
        FreeAI();
        if (std::string error = Load(); !error.empty()) return error;
        try {
            GuardedLoad guard;
            LoadAIDefinitions();
            LoadAIStrategyConfig();
        } catch (const DataError& error) {
            return error.what();
        }
        return {};
    }

  private:
    static void FreeAI() {
        FreeAIStrategyDefs();
        FreeAIDefinitions();
    }
};

// A match of computer players without a screen. They think in turns on the one thread, so a seed always gives the same
// match.
class AIMatch {
  public:
    explicit AIMatch(const char* mapFile = "Maps/middle_sea.txt", unsigned seed = 1,
                     const std::function<void(GameParameters&)>& setUp = {}) {
        EXPECT_EQ(rules.LoadWithAI(), "");
        GetRandomEngine().seed(seed);
        KeepFPS = false;
        AutoSavePeriod = 0;
        ReadSpeedConfig();
        GameParameters setup;
        setup.MapPath = mapFile;
        if (setUp) setUp(setup);
        Begin(setup, {.applySetup = true});
    }
    ~AIMatch() {
        CloseGame();
        TheSpeedDial.reset();
        PlayerCount = 0;
        InitNetworkSession();
    }

    // In place of the running match.
    void LoadSave(const std::string& worldText) {
        GameParameters setup;
        setup.MapPath = worldText;
        Begin(setup, {});
    }

    static void Frame() {
        HeadlessGame::Frame();
        RunAICyclesInTurn();
    }
    // False when it hasn't happened by the tick, or the game is over.
    static bool RunUntil(const std::function<bool()>& done, int64_t lastTick) {
        for (int64_t frames = 0; frames < lastTick && referenceWorld->tick < lastTick && !done(); frames++) Frame();
        return done();
    }
    static void RunTo(int64_t tick) {
        EXPECT_TRUE(RunUntil([&] { return referenceWorld->tick >= tick; }, tick));
    }

    AIRuleData rules;

  private:
    void Begin(GameParameters& setup, const WorldLoad& how) {
        constexpr int Fastest = 4;
        ASSERT_TRUE(LoadGameWorld(setup, how)) << rules.Warnings();
        LocalPlayer = -1;
        CurrentMap->NoPlayerGameSpeed = Fastest;
        TheSpeedDial = std::make_unique<SpeedDial>();
        TheSpeedDial->speeds.fill(Fastest);
        Session.sessionState = InGame;
        GameEndState = GameInProgress;
        ResetSimulationPacing();
    }
};
