#pragma once

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <future>
#include <string>
#include <vector>

#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "graph/gpu_queue.h"
#include "graph/text.h"
#include "hands.h"
#include "test_display.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/hud_skin.h"
#include "ui/input.h"

// A window with the whole input road: what the test does with mouse and keyboard comes in through the window system.
class TestWindow : public TestDisplay {
  public:
    explicit TestWindow(int width = 1280, int height = 720) : TestDisplay(width, height) {
        VirtualCoordinates = false;
        Input = {};
        Input.clipX2 = width;
        Input.clipY2 = height;
        InitInput();
        LoadHudSkin("UI/UI.txt");
        CustomFrameRate = 60;
        AddKeysFor(U"КиївΑθήναßд");
        Move(5, 5);
        RunFrames(5);
    }

    // One xdotool command; the next frame finds its events.
    static void Do(const std::string& command) { UseHands(command); }
    // Places are those of the window.
    static std::string MoveCommand(int x, int y) {
        return "mousemove --window " + GetWindowName() + " " + std::to_string(x) + " " + std::to_string(y) + " ";
    }
    static void Move(int x, int y) { Do(MoveCommand(x, y)); }
    static void Click(int x, int y, int button = 1) { Do(MoveCommand(x, y) + "click " + std::to_string(button)); }

    // Runs a dialog that has a loop of its own. Each step is done in one of its frames, once the step before it has
    // been answered and drawn.
    static void Operate(const std::function<void()>& dialog, const std::vector<std::function<void()>>& steps) {
        size_t done = 0;
        int64_t busyFrame = FrameCounter;
        bool open = true;
        auto stepWhenIdle = [&] {
            if (Input.ring.HoldsAction() || !al_is_event_queue_empty(GetEventQueue())) busyFrame = FrameCounter;
            if (!open || FrameCounter < busyFrame + 3) return;
            steps[done++]();
            busyFrame = FrameCounter;
        };
        auto player = std::async(std::launch::async, [&] {
            for (bool goOn = true; goOn;) RunOnMainThread([&] { stepWhenIdle(), goOn = open && done < steps.size(); });
        });
        dialog();
        open = false;
        while (player.wait_for(std::chrono::seconds(0)) != std::future_status::ready) RunGpuQueue();
        EXPECT_EQ(done, steps.size()) << "The dialog ended early";
        RunFrames(4);  // the release of what ended it
    }

    // A picture of the window while a dialog runs its own loop; only for people to look at.
    static void Photograph(const std::string& name) {
        const char* folder = getenv("PICTURES");
        if (!folder) return;
        std::string window = GetWindowName();
        EXPECT_EQ(std::system(("import -window " + window + " " + folder + "/" + name + ".png").c_str()), 0);
    }

    // A pass of a screen's loop.
    static void Frame(const std::function<void(InputRecord*)>& screen = {}) {
        SetMouseCursor(CursorStandard);
        al_clear_to_color(al_map_rgb(10, 18, 24));
        InputRecord* record = RunEventLoopStep();
        if (screen) screen(record);
        FlushAllTextLayers();
        RefreshMousePosition();
        DrawCursorAndOverlays();
        PresentFrame();
    }
    static void RunFrames(int count, const std::function<void(InputRecord*)>& screen = {}) {
        for (int i = 0; i < count; i++) Frame(screen);
    }
};
