// A menu that waits, at 60 frames a second, with the mouse at rest and always moving: how much of one core it takes.
#include <atomic>
#include <cstdlib>
#include <ctime>
#include <string>
#include <thread>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_image.h>
#include <allegro5/allegro_primitives.h>
#include <benchmark/benchmark.h>

#include "build_folders.h"
#include "core/files/folders.h"
#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/text.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/music.h"
#include "ui/skin_frame.h"

namespace {

// The clock counts processor time of the calling thread alone, so neither sleeping nor the thread
// that moves the mouse adds to it.
double ThreadSeconds() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

void Open() {
    static const bool ready = [] {
        al_init();
        al_init_image_addon();
        al_init_primitives_addon();
        SetDataFolder(BuiltDataFolder);
        CreateDisplay(640, 360, true);  // small: without a graphics card the painting would be all there is to see
        VirtualCoordinates = false;
        Input.clipX2 = 640;
        Input.clipY2 = 360;
        InitInput();
        LoadHudSkin("UI/UI.txt");
        CustomFrameRate = 60;
        return true;
    }();
    benchmark::DoNotOptimize(ready);
}

// One frame of a menu. What is drawn has to come before PresentFrame, and the queued text reaches
// the picture through FlushAllTextLayers, so that stands ahead of the cursor.
void Pass() {
    SetMouseCursor(CursorStandard);
    al_clear_to_color(al_map_rgb(10, 18, 24));
    UpdateMusic();
    RunEventLoopStep();
    DrawWindowFrame(100, 100, 200, 100);
    SetDrawColor(PaletteText);
    QueueText(110, 110, "New game", 4);
    FlushAllTextLayers();
    RefreshMousePosition();
    DrawCursorAndOverlays();
    PresentFrame();
}

void IdleMenu(benchmark::State& state) {
    Open();
    // Lives until the function returns; its destructor then asks for a stop and joins. The stop is
    // looked at between two commands, so the end can wait for a whole row of 200 moves, a fifth of
    // a second or more.
    std::jthread mouse;
    if (state.range(0)) {
        mouse = std::jthread([](std::stop_token stop) {
            while (!stop.stop_requested()) {
                std::string moves = "xdotool";
                for (int i = 0; i < 200; i++) moves += " mousemove " + std::to_string(700 + i) + " 500 sleep 0.001";
                if (std::system(moves.c_str())) return;
            }
        });
    }
    for (int i = 0; i < 30; i++) Pass();  // pictures and letters are made
    double busy = 0;
    int64_t frames = 0;
    for (auto _ : state) {
        double before = ThreadSeconds();
        int64_t frame = FrameCounter;
        // Sixty passes are meant to last one second at the CustomFrameRate of 60 set in Open. The
        // two numbers belong together, as the percentage below takes an iteration for a second.
        for (int i = 0; i < 60; i++) Pass();
        busy += ThreadSeconds() - before;
        frames += FrameCounter - frame;
    }
    state.counters["frames"] = benchmark::Counter(double(frames), benchmark::Counter::kAvgIterations);
    // Busy seconds over iterations, each taken as a second: 0.15 s in 3 iterations gives 5
    // percent.
    state.counters["main thread, percent of a core"] = 100 * busy / double(state.iterations());
}
BENCHMARK(IdleMenu)
    ->ArgName("mouse moves")
    ->Arg(0)
    ->Arg(1)
    ->Iterations(3)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
}  // namespace
