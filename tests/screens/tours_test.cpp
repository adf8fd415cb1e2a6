// Screens whose words and pictures are known.

#include "game_tour.h"
#include "net/messages/diplomacy.h"
#include "rules/units/states.h"
#include "session/event_monitor.h"
#include "session/view/camera_focus.h"

namespace {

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
    tour.Then([] {
        for (const UnitNode& node : referenceWorld->units)
            if (node.unit->Owner == LocalPlayer) Select(*node.unit, false);
    });
    tour.Wait(20);
    tour.Tell("all at once");
    tour.ClickGrid({20, 300}, {440, 700}, 70, 50);
    tour.Run();
}

// Units of all kinds by Madrid and off its coast, and the enemy's beside them.
void PutForces() {
    const struct {
        const char* type;
        float x, y;
    } places[] = {{"Tank", 0.490f, 0.272f},       {"Artillery", 0.491f, 0.274f}, {"AirBase", 0.488f, 0.270f},
                  {"MissileSilo", 0.493f, 0.27f}, {"Destroyer", 0.505f, 0.287f}, {"Carrier", 0.507f, 0.289f},
                  {"RadarTruck", 0.489f, 0.274f}};
    for (const auto& [type, x, y] : places) {
        PutUnit(type, LocalPlayer, x, y);
        PutUnit(type, LocalPlayer, x + 0.0002f, y);  // so that their markers gather
        PutUnit(type, 1, x + 0.003f, y + 0.001f);
    }
}

KNOWN_SCREEN(TheMapAndOrders) {
    GameTour tour("map");
    tour.Then([] { PutForces(); });
    tour.Then([] { ChangeRelation(LocalPlayer, 1, RelationWar, 0); });
    tour.Wait(20);
    constexpr ScreenPoint Middle{640, 360};
    for (const int steps : {0, 3, 4, 5}) {  // of the wheel
        tour.Then([&tour, steps] { tour.TurnWheel(Middle, steps); });
        tour.Wait(40);
        tour.Tell("nearer by " + std::to_string(steps), 40);
    }
    tour.Then([] { LookAtPlace(0.490f, 0.272f, 14); });
    tour.Wait(20);
    tour.Tell("by Madrid", 60);
    for (const int key : {ALLEGRO_KEY_T, ALLEGRO_KEY_R, ALLEGRO_KEY_TAB, ALLEGRO_KEY_G, ALLEGRO_KEY_G, ALLEGRO_KEY_J}) {
        tour.Press(key);
        tour.Wait(20);
        tour.Tell("key " + std::to_string(key), 12);
    }
    tour.Press(ALLEGRO_KEY_J);
    for (const char* type : {"Tank", "AirBase", "MissileSilo", "Destroyer", "Carrier"}) {
        tour.Then([=] {
            for (const UnitNode& node : referenceWorld->units)
                if (node.unit->Owner == LocalPlayer && node.unit->Type->Name == type)
                    return SelectUnitAndShow(*node.unit, false, true);
        });
        tour.Wait(15);
        tour.Tell(type, 12);
        for (const unsigned button : {2u, 1u})
            for (const ScreenPoint place : {ScreenPoint{760, 330}, {600, 420}, {520, 300}}) {
                tour.Click(place, button);
                tour.Wait(3);
                tour.Tell(std::string(type) + ": button " + std::to_string(button), 8);
                tour.Then([&tour] { tour.TellWorld(); });
            }
        tour.ClickGrid({40, 640}, {420, 700}, 100, 32);  // the commands
    }
    tour.Press(ALLEGRO_KEY_SPACE);
    tour.Press(ALLEGRO_KEY_F4);
    for (int part = 1; part <= 4; part++) {
        tour.Wait(60);
        tour.Tell("under way", 20);
        tour.Then([&tour] { tour.TellWorld(); });
    }
    tour.Press(ALLEGRO_KEY_J);
    tour.Wait(20);
    tour.Tell("the journal", 30);
    tour.Then([] { referenceWorld->gameOver = true; });
    tour.Wait(30);
    tour.Tell("the end", 60);
    tour.ClickGrid({200, 676}, {1100, 676}, 100, 50);
    tour.Sweep({100, 60}, {1200, 660}, 90);
    tour.Run();
}

KNOWN_SCREEN(StrikePlans) {
    GameTour tour("plans");
    tour.Then([] { PutForces(); });
    tour.Wait(10);
    tour.Click(ScreenPoint{27, 660});
    tour.Wait(20);
    tour.Tell("a new plan");
    tour.Sweep({0, 0}, {1280, 720}, 40);
    tour.ClickGrid({40, 40}, {1240, 680}, 110, 64);
    tour.Run();
}

KNOWN_SCREEN(TheCampaign) {
    MenuTour tour("campaign");
    tour.Wait(30);
    tour.Click("New game");
    tour.Wait(12);
    tour.Open("Campaign");
    tour.Press(ALLEGRO_KEY_ENTER);
    tour.Wait(60);
    tour.Tell("the briefing");
    tour.Press(ALLEGRO_KEY_ENTER);
    tour.Wait(20);
    tour.Tell("the battle");
    tour.Press(ALLEGRO_KEY_SPACE);
    tour.Press(ALLEGRO_KEY_F4);
    tour.Wait(120);
    tour.Tell("later");
    tour.Press(ALLEGRO_KEY_ESCAPE);
    tour.Wait(30);
    tour.Tell("left", 20);
    tour.Run();
}

KNOWN_SCREEN(TheLessons) {
    MenuTour tour("lessons");
    tour.Wait(30);
    tour.Open("Tutorial");
    tour.Click(ScreenPoint{1060, 225});
    tour.Wait(60);
    for (int page = 1; page <= 12; page++) {
        tour.Tell("page", 40);
        tour.Press(ALLEGRO_KEY_ENTER);
        tour.Wait(20);
    }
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
    tour.Click(ScreenPoint{230, 61});
    tour.Click(ScreenPoint{178, 61});  // the colours
    tour.Tell("colours");
    tour.ClickDown(200, 90, 130, 20);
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
