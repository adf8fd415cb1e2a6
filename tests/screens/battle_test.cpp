// A war among nations that have everything, and what the player is told and shown of it.

#include "game_tour.h"
#include "net/messages/diplomacy.h"
#include "rules/units/values.h"
#include "session/event_monitor.h"
#include "session/head_world.h"
#include "session/replay.h"
#include "unit_commander.h"

namespace {

void ArmAll() {
    for (int player = 0; player < PlayerCount; player++) UnitCommander::GiveForces(player);
    RebuildHeadWorld();
    NoteStartOfReplay();
    AutoPauseOff.fill(true);
    for (int player = 0; player + 1 < PlayerCount; player++) ChangeRelation(player, player + 1, RelationWar, 0);
}

KNOWN_SCREEN(AWarTakesItsCourse) {
    GameTour tour("battle", "Blitz");
    tour.Then([] { ArmAll(); });
    tour.Press(ALLEGRO_KEY_SPACE);
    tour.Press(ALLEGRO_KEY_F4);
    tour.Wait(5);
    tour.LetPass(1.5f);
    tour.Wait(20);
    tour.Tell("a while later", 60);
    for (int part = 1; part <= 3; part++) {
        tour.Wait(40);
        tour.Tell("under way", 30);
        tour.Then([&tour] { tour.TellWorld(); });
    }
    tour.Press(ALLEGRO_KEY_SPACE);
    tour.Press(ALLEGRO_KEY_J);
    tour.Wait(30);
    tour.Tell("the journal", 40);
    tour.ClickAnswers({0, 0}, {300, 130}, 2);
    for (const int y : {45, 64, 83}) {  // each leads to where it happened
        tour.Click(ScreenPoint{200, y});
        tour.Wait(40);
        tour.Tell("what the journal tells of", 20);
        tour.Press(ALLEGRO_KEY_J);
        tour.Wait(30);
    }
    tour.Press(ALLEGRO_KEY_J);
    tour.Wait(30);
    tour.Press(ALLEGRO_KEY_P);
    tour.Wait(40);
    tour.ClickAll({"BUILDINGS", "MISSILES AND BOMBS"}, 30);
    tour.Then([&tour] { tour.TurnWheel({850, 400}, -3); });
    tour.Wait(10);
    tour.Tell("further down", 30);
    tour.Press(ALLEGRO_KEY_O);
    tour.Wait(40);
    tour.ClickAll({"Gallia", "Adria"}, 30);
    tour.Then([] { referenceWorld->gameOver = true; });
    tour.Wait(30);
    tour.Tell("the end", 60);
    tour.Sweep({100, 60}, {1200, 660}, 20);  // along the curves
    tour.ClickGrid({340, 676}, {950, 676}, 66, 50);
    tour.Click(ScreenPoint{1100, 55});  // the order of the cities
    tour.Wait(3);
    tour.Tell("the orders", 12);
    tour.Click(ScreenPoint{1100, 100});
    tour.Wait(3);
    tour.Tell("in another order", 12);
    tour.Sweep({100, 60}, {1200, 660}, 110);
    tour.Run();
}

}  // namespace
