// Frames of the world at 1280 x 720: standing still, on a flight over tiles that were never seen, and full of units.
// "own" is the main thread's time on the processor, which holds the driver's share; "all" is that of all threads, which
// draw the picture where there is no graphics card. Times on the clock count on an idle machine only.
#include <algorithm>
#include <ctime>
#include <memory>
#include <random>
#include <thread>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_image.h>
#include <allegro5/allegro_primitives.h>
#include <allegro5/allegro_ttf.h>
#include <benchmark/benchmark.h>

#include "build_folders.h"
#include "core/clock.h"
#include "core/files/folders.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "effects/effect_steps.h"
#include "effects/live_explosions.h"
#include "effects/view/blast_drawing.h"
#include "graph/display.h"
#include "graph/gpu_queue.h"
#include "graph/text.h"
#include "render/big_texture.h"
#include "render/map_camera.h"
#include "render/map_frame.h"
#include "render/path_images.h"
#include "render/tile_streaming.h"
#include "render/water.h"
#include "rules/explosions/explosion_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/pictures.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "session/view/world_listeners.h"
#include "state/explosion.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/hud_skin.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"
#include "world/access.h"

namespace {

double Seconds(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

MapStruct& Open() {
    static GameParameters setup;
    static WorldState world;
    static MapStruct* map = nullptr;
    if (map) return *map;
    al_init();
    al_init_image_addon();
    al_init_font_addon();
    al_init_ttf_addon();
    al_init_primitives_addon();
    SetDataFolder(BuiltDataFolder);
    CreateDisplay(1280, 720, true);
    LoadHudSkin("UI/UI.txt");
    LoadTechnologies();
    LoadUnitTypes();
    LoadPathImages();
    InitWater();
    StartBigTextureStreaming();
    StartExplosionEffectThread();
    ListenToWorld();  // a map that is read opens its pictures
    SetThreadWorldState(&world);
    displayWorld = &world;
    Parser reader;
    reader.OpenFile("Maps/earth_8.txt");
    map = new MapStruct(reader, &setup, true);
    std::atexit([] {
        delete map;
        StopExplosionEffectThread();
        StopBigTextureStreaming();
        DestroyDisplay();
    });
    return *map;
}

void Look(MapStruct& map, bool globe, float scale, float x, float y) {
    map.GlobeView = globe;
    map.MapScale = map.TargetMapScale = scale;
    UpdateView(map);
    ShiftForMapPoint(map, x, y, map.MapShiftX, map.MapShiftY);
    NormaliseView(map);
}

float TimeOfAFrame = 0;  // for explosions

void Frame(MapStruct& map) {
    if (CountWaitingTiles() == 0) UpdateExplosions(TimeOfAFrame);
    FrameCounter++;
    UITick++;
    UITickAdvanced = true;
    LastFrameTime = 1.0 / 60;
    al_clear_to_color(al_map_rgb(10, 18, 24));
    RunGpuQueue();
    DrawWorld(map, false);
    FlushAllTextLayers();
    al_flip_display();
}

void Measure(benchmark::State& state, MapStruct& map, float pixelsAFrame) {
    do {
        Frame(map);
    } while (CountWaitingTiles() > 0);
    for (int i = 0; i < 10; i++) Frame(map);
    double own = Seconds(CLOCK_THREAD_CPUTIME_ID), all = Seconds(CLOCK_PROCESS_CPUTIME_ID);
    for (int frame = 0; auto _ : state) {
        map.MapShiftX += frame++ / 15 % 2 ? -pixelsAFrame : pixelsAFrame;
        Frame(map);
    }
    double frames = double(state.iterations()) / 1000;
    state.counters["own ms"] = (Seconds(CLOCK_THREAD_CPUTIME_ID) - own) / frames;
    state.counters["all ms"] = (Seconds(CLOCK_PROCESS_CPUTIME_ID) - all) / frames;
}

void StandStill(benchmark::State& state) {
    MapStruct& map = Open();
    Look(map, state.range(0), float(state.range(1)), 0.53f, 0.28f);
    Measure(state, map, 0);
}

void EveryView(benchmark::internal::Benchmark* runs) {
    runs->ArgNames({"globe", "zoom"})->ArgsProduct({{0, 1}, {1, 3, 8, 24}});
    runs->Iterations(60)->UseRealTime()->Unit(benchmark::kMillisecond);
}
BENCHMARK(StandStill)->Apply(EveryView);

// Once around the world, through all levels, with no tile on the card.
void Flight(benchmark::State& state) {
    MapStruct& map = Open();
    double slowest = 0, own = 0;
    auto fly = [&](int step) {
        map.Texture = OpenBigTexture("Maps/Earth", false);
        constexpr int Frames = 300;
        for (int i = 0; i < Frames; i += step) {
            float way = float(i) / Frames;
            Look(map, state.range(0), 1.5f + 14 * way, 0.53f + way, 0.28f + 0.3f * way);
            double start = Seconds(CLOCK_MONOTONIC), ownStart = Seconds(CLOCK_THREAD_CPUTIME_ID);
            Frame(map);
            own = std::max(own, Seconds(CLOCK_THREAD_CPUTIME_ID) - ownStart);
            slowest = std::max(slowest, Seconds(CLOCK_MONOTONIC) - start);
        }
    };
    fly(10);  // letters, borders and shaders are made
    slowest = own = 0;
    for (auto _ : state) fly(1);
    state.counters["slowest frame ms"] = slowest * 1000;
    state.counters["slowest own ms"] = own * 1000;
}
BENCHMARK(Flight)->ArgName("globe")->Arg(0)->Arg(1)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

// 2,000 units of ten nations at a hundred places, all in view, with groups and nameplates. Close to the ground they are
// models, which cost ten times as much.
void ShowArmies(benchmark::State& state, float pixelsAFrame) {
    MapStruct& map = Open();
    LocalPlayer = 0;
    RecomputeProjectedValues(-1);
    Look(map, state.range(0), float(state.range(1)), 0.53f, 0.28f);
    Frame(map);  // turns the globe
    displayWorld->units.clear();
    std::mt19937 random(1);
    auto between = [&](float from, float to) { return from + (to - from) * float(random() >> 8) / float(1 << 24); };
    const char* const types[] = {"Tank", "Infantry", "Artillery", "MobileSam", "RadarStation", "Cruiser", "Fighter"};
    float x = 0, y = 0;
    auto isInView = [&](float screenX, float screenY) {
        constexpr float awayFromTheRim = 0.1f;
        float depth = 0;
        if (!ScreenToMap(map, screenX, screenY, false, x, y)) return false;
        WorldToScreen(map, x, y, 0, screenX, screenY, depth);
        return depth >= awayFromTheRim;
    };
    for (int place = 0; place < 100;) {
        const float centreX = between(120, 1160), centreY = between(60, 600);
        if (!isInView(centreX, centreY)) continue;
        for (int count = 0; count < 20;) {
            UnitType* type = FindUnitTypeByName(types[random() % std::size(types)], true);
            const float besideX = between(-50, 50), besideY = between(-50, 50);
            if (!isInView(centreX + besideX, centreY + besideY) || !SuitsTerrainAt(x, y, *type)) continue;
            Unit* unit = NewUnit(type, place % 10, nullptr);
            unit->Position.SetFromMapCoords(x, y);
            unit->HeadingNormal = PerpendicularAxis(unit->Position.vector, {0, 1, 0});
            for (VisibilityRecord& record : unit->Visibility)
                record.vis = 1, record.ghost = true, record.pos = unit->Position;
            displayWorld->units.push_back({unit});
            count++;
        }
        place++;
    }
    Measure(state, map, pixelsAFrame);
}
void Armies(benchmark::State& state) { ShowArmies(state, 0); }
BENCHMARK(Armies)->Apply(EveryView);

// The same while the map is dragged to and fro.
void MovingArmies(benchmark::State& state) { ShowArmies(state, 2); }
BENCHMARK(MovingArmies)->Apply(EveryView);

// 500 nuclear blasts of all ages on cities, as time goes by; then what they leave on the ground. What they cost is what
// they add to StandStill.
void Blasts(benchmark::State& state) {
    MapStruct& map = Open();
    displayWorld->units.clear();
    LocalPlayer = -1;
    Look(map, state.range(0), float(state.range(1)), 0.53f, 0.28f);
    std::mt19937 random(1);
    std::uniform_real_distribution<float> aside(-0.01f, 0.01f);
    for (size_t i = 0; i < 500; i++) {
        const GlobePoint& place = map.Cities[i % map.Cities.size()]->Position;
        CreateExplosion(0, std::clamp(place.mapX + aside(random), 0.f, 0.999f), place.mapY + aside(random), 0,
                        FindExplosionTypeByName("nuke_100"), GroundVariant);
        UpdateExplosions(0.006f);
    }
    UITick += 100;  // the flashes are over
    for (int step = 0; state.range(2) && step < 100; step++) UpdateExplosions(1);
    TimeOfAFrame = TickTime;
    StandStill(state);
    TimeOfAFrame = 0;
    displayWorld->blasts.clear();
    displayWorld->pollutionClouds.clear();
    displayWorld->settledFallout.clear();
}
BENCHMARK(Blasts)
    ->ArgNames({"globe", "zoom", "over"})
    ->ArgsProduct({{0, 1}, {1, 3, 8}, {0, 1}})
    ->Iterations(30)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
