#pragma once

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>

#include "core/settings.h"
#include "graph/text.h"
#include "hud/hud_skin.h"
#include "test_display.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/input.h"
#include "ui/ui_clock.h"

// Declared here because its header brings the window system's macros along.
extern "C" unsigned long al_get_x_window_id(ALLEGRO_DISPLAY* display);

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
        RunFrames(5);  // the window appears
        Move(5, 5);
        RunFrames(2);
    }

    // One xdotool command that ends before the test goes on.
    static void Do(const std::string& command) { EXPECT_EQ(std::system(("xdotool " + command).c_str()), 0) << command; }
    // Places are those of the window.
    static std::string MoveCommand(int x, int y) {
        return "mousemove --window " + std::to_string(al_get_x_window_id(GetDisplay())) + " " + std::to_string(x) +
               " " + std::to_string(y) + " ";
    }
    static void Move(int x, int y) { Do(MoveCommand(x, y)); }
    static void Click(int x, int y, int button = 1) { Do(MoveCommand(x, y) + "click " + std::to_string(button)); }

    // A picture of the window from any thread, while a dialog runs its own loop; only for people to look at.
    static void Photograph(const std::string& name) {
        const char* folder = getenv("PICTURES");
        if (!folder) return;
        std::string window = std::to_string(al_get_x_window_id(GetDisplay()));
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
