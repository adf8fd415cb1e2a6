#pragma once

#include <filesystem>
#include <functional>
#include <optional>

#include <allegro5/allegro.h>
#include <gtest/gtest.h>

#include "build_folders.h"
#include "core/clock.h"
#include "core/files/folders.h"
#include "core/files/settings.h"
#include "core/random.h"
#include "core_folders.h"
#include "hands.h"
#include "menus/single_player.h"
#include "net/messages/unit_creation.h"
#include "net/network_session.h"
#include "players/player_names.h"
#include "render/map_camera.h"
#include "rules/units/unit_type.h"
#include "seams/loading.h"
#include "seams/units.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/journal/log.h"
#include "session/loading.h"
#include "session/simulation_thread.h"
#include "session/view/game_loop.h"
#include "start_up_steps.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "test_display.h"
#include "ui/game_input.h"
#include "ui/input.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"

// The whole program but for its menu, in a window, with a game that runs frame by frame on its real threads. Between
// two calls the worlds stand still and may be looked at and changed. The game begins paused.
class RunningGame {
  public:
    explicit RunningGame(const char* mapFile = "Maps/earth_8.txt", int side = 0,
                         const std::function<void(GameParameters&)>& setUp = {}) {
        SetDataFolder(BuiltDataFolder);
        TestFolders::Put(folders.User() + "VARN.CFG",
                         "ScreenSize " + ScreenSizeText() + "\nAvailableVideoMem 1024\nKeepFPS false\n");
        EXPECT_TRUE(al_init());
        StartSteps(Steps());
        AutoSavePeriod = 0;
        UseHands("windowfocus --sync " + GetWindowName());
        MoveMouse({640, 360}, false);
        Start(mapFile, side, setUp);
    }

    ~RunningGame() {
        screen.reset();
        CloseGame();
        ClearEventMonitor();
        StopSteps(Steps());
        InitNetworkSession();
        LocalPlayer = -1;
    }

    // A new game in place of the running one.
    void Start(const char* mapFile, int side, const std::function<void(GameParameters&)>& setUp = {}) {
        screen.reset();
        GameParameters setup;
        setup.MapPath = mapFile;
        setup.SelectedSide = side;
        if (setUp) setUp(setup);
        ASSERT_TRUE(StartNewGameWorld(setup)) << folders.Log();
        Enter();
    }

    // Into the game that is loaded.
    void Enter() {
        AutoPauseOff.fill(true);  // nobody would go on
        GameEndState = GameInProgress;
        screen.emplace();
        Frames(2);
    }

    void Frames(int count = 1) {
        while (count > 0 && !GameLoop.exitRequested) {
            count -= screen->Pass();
            while (SimulationThreadRunning && StepHandoff != MainTurn) SleepForMilliseconds(1);
        }
    }

    bool RunUntil(const std::function<bool()>& done, int mostFrames = 600) {
        for (int frame = 0; frame < mostFrames && !done(); frame++) Frames();
        return done();
    }

    // 1 to 4; 0 pauses.
    void SetSpeed(int level) { TheSpeedDial->speeds.fill(level); }

    void RunTicks(int64_t ticks) {
        const int64_t end = referenceWorld->tick + ticks;
        SetSpeed(4);
        EXPECT_TRUE(RunUntil([&] { return referenceWorld->tick >= end; }, int(ticks) + 100));
    }

    // Out of nothing, at a map point. Gives the displayed world's.
    Unit* AddUnit(const char* type, int owner, float x, float y) {
        Unit* unit = NewUnit(FindUnitTypeByName(type, true), owner, nullptr);
        PrepareUnitWithoutReserve(*unit, nullptr, x, y);
        RecentlyCreatedUnits.clear();
        RequestCreate(*unit, nullptr, false);
        FreeUnit(unit);  // the worlds get copies
        Unit* made = RecentlyCreatedUnits.empty() ? nullptr : RecentlyCreatedUnits.back();
        auto arrived = [&] { return std::ranges::count(referenceWorld->units, made, &UnitNode::unit) > 0; };
        EXPECT_TRUE(RunUntil(arrived, 100)) << type;
        return made;
    }

    void LookAt(float x, float y, float zoom) {
        MapStruct& map = *CurrentMap;
        map.MapScale = map.TargetMapScale = zoom;
        UpdateView(map);
        ShiftForMapPoint(map, x, y, map.MapShiftX, map.MapShiftY);
        NormaliseView(map);
        Frames(2);
    }

    static ScreenPoint OnScreen(float x, float y) {
        float screenX = 0, screenY = 0, depth = 0;
        ProjectRecordToScreen(*CurrentMap, x, y, screenX, screenY, depth);
        return {int(std::lround(screenX)), int(std::lround(screenY))};
    }
    static ScreenPoint OnScreen(const Unit& unit) { return OnScreen(unit.Position.mapX, unit.Position.mapY); }

    // ---- The player's hands ----
    enum Button { Left = 1, Middle = 2, Right = 3 };

    void MoveMouse(ScreenPoint to, bool wait = true) {
        UseHands("mousemove --window " + GetWindowName() + " " + std::to_string(to.x) + " " + std::to_string(to.y));
        if (!wait) return;
        EXPECT_TRUE(RunUntil([&] { return Input.mouse == to; }, 50));
        Frames(2);
    }
    void Click(ScreenPoint at, Button button = Left) {
        MoveMouse(at);
        Do("click " + std::to_string(button));
    }
    void Drag(ScreenPoint from, ScreenPoint to, Button button = Left) {
        MoveMouse(from);
        Do("mousedown " + std::to_string(button));
        MoveMouse(to);
        Do("mouseup " + std::to_string(button));
    }
    void Press(const std::string& key) { Do("key " + key); }  // by xdotool's names: "space", "Escape", "ctrl+1"

    // Any command of xdotool; returns when the game has answered it.
    void Do(const std::string& command) {
        UseHands(command);
        Frames(2);
        RunUntil([] { return !Input.ring.HoldsAction() && !GameInputPending; }, 50);
        Frames(2);
    }

    // With the environment's PICTURES a folder, it is kept there under the name.
    static Pixels Screenshot(const char* name = nullptr) { return TestDisplay::Screen(name); }

    TestFolders folders;
    std::optional<GameScreen> screen;

  private:
    // Allegro stays from test to test, and the menu is left out.
    static std::span<const StartUpStep> Steps() { return StartUpSteps().subspan(1, StartUpSteps().size() - 2); }
    // For pictures in another size: SCREEN="1920 1080".
    static std::string ScreenSizeText() { return getenv("SCREEN") ? getenv("SCREEN") : "1280 720"; }
};
