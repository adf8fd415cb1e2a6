#include "hud/hud.h"
#include "running_game.h"

TEST(Playing, AGameRunsOnScreenAndAnotherOneAfterIt) {
    RunningGame game;
    for (const char* next : {"Maps/middle_sea.txt", "Maps/earth_8.txt"}) {
        EXPECT_EQ(referenceWorld->tick, 0);
        game.Press("space");
        EXPECT_TRUE(game.RunUntil([] { return referenceWorld->tick > 10; }));
        game.Screenshot("running");
        game.Press("Escape");
        EXPECT_TRUE(GameLoop.exitRequested);
        game.Start(next, 1);
    }
}
