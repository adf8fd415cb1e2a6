// Screens whose words and pictures are known.

#include <sys/wait.h>
#include <unistd.h>

#include <allegro5/keycodes.h>
#include <gtest/gtest.h>

#include "net/messages/unit_creation.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "screen_tour.h"
#include "session/event_monitor.h"
#include "session/unit_placing.h"
#include "session/view/camera_focus.h"
#include "session/world_state.h"
#include "units/unit.h"
#include "units/unit_life.h"

namespace {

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
    explicit GameTour(const std::string& name) : MenuTour(name) {
        Wait(30);
        Click("New game");
        Wait(12);
        Click("Conquest");
        Wait(12);
        Click("Other map");
        Wait(5);
        Click("Middle Sea");
        Wait(5);
        Click("OK");
        Wait(12);
        Click("Start");
        Wait(60);
        Click("OK");  // of the opening words; time stands still
        Wait(5);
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
    void Sweep(ScreenPoint from = {0, 0}, ScreenPoint to = {1280, 720}, int step = 24) {
        Then([=, this] { SweepHud(from, to, step); });
    }
    void OpenPanel(int key, const std::string& name) {
        Press(key);
        Wait(40);
        Tell(name);
        Sweep();
    }
};

// Out of nothing. Gives that of the head world.
Unit* PutUnit(const char* type, int owner, float x, float y) {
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

void RunApart(void (*tour)()) {
    const pid_t process = fork();
    if (process == 0) {
        tour();
        std::cout << std::flush;
        std::fflush(stdout);
        _exit(testing::Test::HasFailure());
    }
    int status = -1;
    waitpid(process, &status, 0);
    EXPECT_EQ(status, 0);
}

KNOWN_SCREEN(TheGameAndItsPanels) {
    GameTour tour("game");
    tour.Tell("the game begins");
    tour.Sweep();
    tour.OpenPanel(ALLEGRO_KEY_P, "production");
    tour.ClickGrid({780, 100}, {1240, 660}, 90, 50);
    tour.ClickGrid({100, 100}, {600, 660}, 120, 80);
    tour.Press(ALLEGRO_KEY_P);
    tour.Wait(40);
    tour.OpenPanel(ALLEGRO_KEY_S, "research");
    tour.ClickGrid({100, 100}, {1240, 660}, 120, 80);
    tour.Press(ALLEGRO_KEY_S);
    tour.Wait(40);
    tour.OpenPanel(ALLEGRO_KEY_O, "diplomacy");
    tour.ClickGrid({40, 60}, {1240, 660}, 100, 60);
    tour.Run();
}

KNOWN_SCREEN(EachKindOfUnit) {
    GameTour tour("units");
    tour.Then([&tour] {
        std::vector<std::function<void()>> steps;
        for (UnitType* type : UnitTypes()) {
            if (type->CompanionMissile || type == CityUnitType || GetBaseStateType(*type) != type) continue;
            const bool atSea = type->UnitClass == NavalClass;
            const float x = atSea ? 0.512f : 0.49f, y = atSea ? 0.285f : 0.272f;
            steps.push_back([=] { PutUnit(type->Name.c_str(), LocalPlayer, x, y); });
            for (int frames = 0; frames < 10; frames++) steps.push_back([] {});
            steps.push_back([=] {
                for (const UnitNode& node : referenceWorld->units)
                    if (node.unit->Owner == LocalPlayer && node.unit->Type == type)
                        return SelectUnitAndShow(*node.unit, false, true);
            });
            for (int frames = 0; frames < 10; frames++) steps.push_back([] {});
            steps.push_back([=, &tour] {
                tour.TellNow(type->Name, 16);
                tour.SweepHud({10, 250}, {450, 720}, 32);
            });
        }
        tour.First(steps);
    });
    tour.Run();
}

KNOWN_SCREEN(TheMenus) {
    MenuTour tour("menus");
    tour.Wait(30);
    tour.Tell("main menu");
    for (const char* page : {"About", "Player", "Tutorial", "Rank: Recruit"}) {
        tour.Open(page);
        tour.Leave();
    }
    tour.Open("Options");
    tour.ClickDown(460, 230, 460, 17);  // language, sliders and boxes
    tour.ClickDown(750, 230, 300, 23);
    for (const char* page : {"Keys", "Auto-pause", "More options"}) {
        tour.Open(page);
        tour.ClickDown(500, 200, 560, 24);
        tour.Leave();
        tour.Tell("after it");
    }
    tour.Run();
}

KNOWN_SCREEN(ANewGameIsSetUp) {
    MenuTour tour("new_game");
    tour.Wait(30);
    tour.Click("New game");
    tour.Wait(12);
    tour.Open("Conquest");
    tour.ClickDown(230, 60, 280, 26);  // the nations
    tour.Open("Rules");
    tour.ClickDown(220, 150, 250, 15);
    tour.ClickDown(220, 275, 600, 15);
    tour.ClickDown(670, 190, 600, 80);
    tour.Open("Banned weapons");
    tour.ClickDown(500, 200, 560, 45);
    tour.Click("OK");
    tour.Wait(5);
    tour.Tell("with banned weapons");
    tour.Click("OK");
    tour.Wait(5);
    tour.Tell("with new rules");
    tour.Open("Forces");
    tour.ClickDown(160, 150, 600, 66);
    tour.ClickDown(400, 150, 600, 66);
    tour.ClickDown(670, 190, 600, 80);
    tour.Click("OK");
    tour.Tell("with new forces");
    tour.Open("Regions");
    tour.ClickDown(300, 590, 590, 26);
    tour.ClickDown(120, 60, 600, 90);
    tour.Click("OK");
    tour.Tell("with new regions");
    tour.Open("Other map");
    tour.ClickDown(400, 100, 300, 40);
    tour.Run();
}

}  // namespace
