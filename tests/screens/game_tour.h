#pragma once

#include <allegro5/keycodes.h>
#include <gtest/gtest.h>

#include "ai/threads.h"
#include "headless_steps.h"
#include "hud/units/group_selection.h"
#include "net/messages/unit_creation.h"
#include "own_process.h"
#include "players/votes.h"
#include "render/map_camera.h"
#include "rules/units/unit_type.h"
#include "screen_tour.h"
#include "seams/units.h"
#include "session/game_speed.h"
#include "session/view/camera_focus.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"

class MenuTour : public ScreenTour {
  public:
    using ScreenTour::ScreenTour;

    void Open(const std::string& page) {
        Click(page);
        Wait(12);
        Tell(page);
    }
    void Leave() {
        Press(ALLEGRO_KEY_ESCAPE);
        Wait(12);
    }
    // One after the other, and what each changes.
    void ClickAll(std::initializer_list<const char*> texts, int mostLines = 12) {
        for (const char* text : texts) {
            Click(text);
            Wait(5);
            Tell(text, mostLines);
        }
    }
    void SelectFirst(const std::string& type) {
        Then([type] {
            for (const UnitNode& node : referenceWorld->units)
                if (node.unit->Owner == LocalPlayer && node.unit->Type->Name == type)
                    return SelectUnitAndShow(*node.unit, false, true);
        });
        Wait(15);
    }
    void ClickFirst(const std::string& type, int owner) {
        Then([=, this] {
            for (const UnitNode& node : referenceWorld->units) {
                if (node.unit->Owner != owner || node.unit->Type->Name != type) continue;
                float x = 0, y = 0, depth = 0;
                ProjectRecordToScreen(*CurrentMap, node.unit->Position.mapX, node.unit->Position.mapY, x, y, depth);
                MoveMouse({int(x), int(y)});
                return First({[] {}, [] {}, [this] { PressAndRelease(); }});
            }
        });
    }
    // Time flies in the game, and nobody looks.
    void LetPass(float minutes) {
        Then([minutes] {
            const int64_t ticks = std::llround(minutes * 3600), end = referenceWorld->tick + ticks;
            TheSpeedDial->speeds.fill(SpeedDial::Steps);
            for (int64_t frame = 0; referenceWorld->tick < end && !referenceWorld->gameOver && frame < ticks; frame++) {
                nanoseconds += 1'000'000'000 / 60;
                UpdateVotes();
                RunHeadlessFrame();
                RunAICyclesInTurn();
            }
        });
    }
    // One click below the other, and what each changes.
    void ClickDown(int x, int from, int to, int step) {
        for (int y = from; y <= to; y += step) {
            Click(ScreenPoint{x, y});
            Tell("click at " + std::to_string(x) + "/" + std::to_string(y), 6);
        }
    }
};

// On the Middle Sea, with all that there is to build.
class GameTour : public MenuTour {
  public:
    explicit GameTour(const std::string& name, const char* mode = "Conquest") : MenuTour(name) {
        Wait(30);
        Click("New game");
        Wait(12);
        Click(mode);
        Wait(12);
        Click("Other map");
        Wait(5);
        Click("Middle Sea");
        Wait(5);
        Click("OK");
        Wait(12);
        Click("Start");
        Wait(60);
    }

    // A click on each place of a grid, and what the screen and the world make of it.
    void ClickGrid(ScreenPoint from, ScreenPoint to, int stepX, int stepY) {
        for (int y = from.y; y <= to.y; y += stepY)
            for (int x = from.x; x <= to.x; x += stepX) {
                Click(ScreenPoint{x, y});
                Wait(1);
                Tell("click at " + std::to_string(x) + "/" + std::to_string(y), 5);
                Then([this] { TellWorld(); });
            }
    }
    void Sweep(ScreenPoint from = {0, 0}, ScreenPoint to = {1280, 720}, int step = 48) {
        Then([=, this] { SweepHud(from, to, step); });
    }
    // A click wherever the HUD answers to the mouse.
    void ClickAnswers(ScreenPoint from, ScreenPoint to, unsigned button = 1, int step = 64) {
        Then([this] { MoveMouse({640, 300}); });  // away from what only shows under it
        Wait(2);
        Then([=, this] {
            std::vector<std::function<void()>> steps;
            for (const ScreenPoint place : SweepHud(from, to, step)) {
                steps.push_back([=, this] { MoveMouse(place); });
                steps.push_back([=, this] { PressAndRelease(button); });
                steps.push_back([] {});
                steps.push_back([=, this] {
                    TellNow("click at " + std::to_string(place.x) + "/" + std::to_string(place.y), 5);
                    TellWorld();
                });
            }
            First(std::move(steps));
        });
    }
    void OpenPanel(int key, const std::string& name) {
        Press(key);
        Wait(40);
        Tell(name);
        Sweep();
    }
};

inline void LookAtPlace(float x, float y, float zoom, bool globe = false) {
    MapStruct& map = *CurrentMap;
    map.GlobeView = globe;
    map.MapScale = map.TargetMapScale = zoom;
    UpdateView(map);
    ShiftForMapPoint(map, x, y, map.MapShiftX, map.MapShiftY);
    NormaliseView(map);
}

// Out of nothing. Gives that of the head world.
inline Unit* PutUnit(const char* type, int owner, float x, float y) {
    Unit* unit = NewUnit(FindUnitTypeByName(type, true), owner, nullptr);
    PrepareUnitWithoutReserve(*unit, nullptr, x, y);
    RecentlyCreatedUnits.clear();
    RequestCreate(*unit, nullptr, false);
    FreeUnit(unit);
    return RecentlyCreatedUnits.empty() ? nullptr : RecentlyCreatedUnits.back();
}

// The program leaves much behind that a second start would find: each tour has a process of its own.
#define KNOWN_SCREEN(name)                       \
    void name();                                 \
    TEST(KnownScreens, name) { RunApart(name); } \
    void name()
