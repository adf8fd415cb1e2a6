// A war among nations that have everything, and what the player is told and shown of it.

#include "game_tour.h"
#include "hud/game_hud.h"
#include "net/messages/diplomacy.h"
#include "rules/units/values.h"
#include "session/game_end.h"
#include "session/head_world.h"
#include "session/journal/log.h"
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

void WatchIt(GameTour& tour) {
    tour.Press(ALLEGRO_KEY_ESCAPE);
    tour.Wait(60);
    tour.Tell("after the war", 20);
    tour.Open("Replays");
    tour.Click(ScreenPoint{500, 116});
    tour.Wait(60);
    tour.Tell("the recording", 40);
    tour.Sweep({0, 0}, {1280, 720}, 120);
    const ScreenPoint beginning{8, 703};  // on the line of time
    tour.Then([&tour, beginning] { tour.MoveMouse(beginning); });
    tour.Then([] { EXPECT_EQ(TheHud().hoveredSnapshot, 0) << "the line of time lies elsewhere"; });
    tour.Click(beginning);
    tour.Wait(30);
    tour.Tell("from the beginning", 20);
    tour.Then([&tour] { tour.TellWorld(); });
    for (const int key : {ALLEGRO_KEY_F4, ALLEGRO_KEY_O, ALLEGRO_KEY_O, ALLEGRO_KEY_SPACE}) {
        tour.Press(key);
        tour.Wait(30);
        tour.Tell("key " + std::to_string(key), 30);
    }
    tour.Then([&tour] { tour.TellWorld(); });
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
    for (const bool globe : {false, true}) {
        tour.Then([=] { LookAtPlace(0.1f, 0.3f, 1, globe); });  // the flat map begins anew at its edge
        tour.Wait(20);
        tour.Tell(globe ? "from space" : "over the date line", 20);
    }
    tour.Then([] { LookAtPlace(0.5f, 0.3f, 4); });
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
    constexpr ScreenPoint CruiseMissile{892, 318}, AntiSatelliteMissile{1021, 305};
    for (const ScreenPoint weapon : {CruiseMissile, AntiSatelliteMissile, CruiseMissile})
        for (int count = 0; count < 2; count++) tour.Click(weapon);
    tour.Hold(ALLEGRO_KEY_ALT);  // orders five at a time, and takes up to five of a kind back
    tour.Click(AntiSatelliteMissile);
    tour.Wait(5);
    tour.Tell("ordered missiles", 20);
    tour.ClickAnswers({230, 100}, {430, 640}, 1, 30);
    tour.Hold(ALLEGRO_KEY_ALT, false);
    tour.Then([&tour] { tour.TurnWheel({850, 400}, -3); });
    tour.Wait(10);
    tour.Tell("further down", 30);
    tour.Press(ALLEGRO_KEY_O);
    tour.Wait(40);
    tour.ClickAll({"Gallia", "Adria"}, 30);
    tour.Then([] { EndGameAndSaveReplay(); });
    tour.Wait(30);
    tour.Tell("the end", 60);
    tour.Sweep({300, 120}, {1000, 520}, 25);  // along the curves
    tour.ClickGrid({340, 676}, {950, 676}, 66, 50);
    tour.Click(ScreenPoint{1100, 55});  // the order of the cities
    tour.Wait(3);
    tour.Tell("the orders", 12);
    tour.Click(ScreenPoint{1100, 100});
    tour.Wait(3);
    tour.Tell("in another order", 12);
    tour.Sweep({100, 60}, {1200, 660}, 110);
    WatchIt(tour);
    tour.Run();
}

}  // namespace
