// Games that are left, kept, taken up again and watched.

#include "game_tour.h"
#include "session/view/order_input.h"

namespace {

KNOWN_SCREEN(GamesAreKept) {
    GameTour tour("kept");
    const auto look = [&](const char* what) {
        tour.Wait(30);
        tour.Tell(what, 20);
        tour.Then([&tour] { tour.TellWorld(); });
    };
    const auto toMenu = [&] {
        tour.Then([] { ClearUnitSelection(); });
        tour.Press(ALLEGRO_KEY_ESCAPE);
        tour.Wait(30);
    };
    tour.Then([] { PutUnit("Tank", LocalPlayer, 0.49f, 0.272f); });
    tour.LetPass(0.2f);
    tour.Press(ALLEGRO_KEY_F5);
    tour.Press(ALLEGRO_KEY_SPACE);
    look("some time later");
    for (const char* place : {"New save", "ab"}) {  // a free one, and the same again
        toMenu();
        tour.Click("Save game");
        tour.Wait(12);
        tour.Click(place);
        tour.Type("ab");
        tour.Press(ALLEGRO_KEY_ENTER);
        look("saved");
    }
    tour.LetPass(0.2f);
    look("later still");
    toMenu();
    tour.Open("Load game");
    tour.Click("abab");
    look("loaded");
    tour.LetPass(0.2f);
    look("the same time again");

    // The reserve of a loaded game, and who comes with it.
    tour.Then([] { LookAtPlace(0.490f, 0.272f, 14); });
    tour.Click(ScreenPoint{140, 91});
    tour.Click(ScreenPoint{760, 330});
    look("an air base of the reserve");
    tour.SelectFirst("AirBase");
    tour.Hold(ALLEGRO_KEY_Q);
    tour.Click(ScreenPoint{640, 500});
    tour.Hold(ALLEGRO_KEY_Q, false);
    tour.LetPass(0.1f);
    look("its aircraft");

    toMenu();
    tour.Open("Load game");
    constexpr ScreenPoint TrashOfSecond{892, 162};
    tour.Click(TrashOfSecond);
    tour.Wait(5);
    tour.Tell("is it to be deleted?", 20);
    tour.Click("Yes");
    tour.Wait(5);
    tour.Tell("deleted", 20);
    tour.Click("Cancel");
    tour.Wait(12);
    tour.Open("Load game");
    tour.Click("Cancel");
    tour.Click("Continue");
    tour.Wait(30);

    toMenu();
    tour.Click("Tutorial");
    tour.Wait(12);
    tour.Click("Taking a city");
    look("a lesson");
    toMenu();
    tour.Click("Leave");
    tour.Wait(30);
    tour.Tell("after the lesson", 20);
    tour.Click("Exit");
    tour.Run();
}

}  // namespace
