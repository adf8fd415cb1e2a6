/*
 * Runs a war over a patch of the Maghreb until the occupation areas of one nation appear, draws
 * them flat and on the globe, and checks that a fresh start of the map clears them.
 */
#include "net/messages/diplomacy.h"
#include "render/map_camera.h"
#include "render/occupation_areas.h"
#include "running_game.h"

TEST(Occupation, InvadersHoldGroundUntilTheGameEnds) {
    RunningGame game("Maps/middle_sea.txt");
    constexpr int gallia = 0, nile = 3;
    constexpr float x = 0.51f, y = 0.335f;  // in the Maghreb
    for (const char* type : {"Tank", "Infantry"}) FindUnitTypeByName(type, true)->OccupationRadius = 150;
    game.AddUnit("Tank", gallia, 0.507f, 0.24f);  // at home
    game.AddUnit("Tank", gallia, x, y);
    game.AddUnit("Infantry", gallia, x, y + 0.008f);
    game.AddUnit("Tank", nile, x + 0.005f, y + 0.003f);
    game.LookAt(x, y, 24);
    ChangeRelation(gallia, nile, RelationWar, 0);
    game.SetSpeed(4);
    // Four units were added but three sources are awaited, as the tank at y 0.24 stands on its own
    // nation's land.
    ASSERT_TRUE(game.RunUntil([] { return CollectOccupationSources(*referenceWorld).size() == 3; }));
    game.RunTicks(20);
    EXPECT_TRUE(game.RunUntil([] { return HasOccupationAreas(nile); }));
    EXPECT_FALSE(HasOccupationAreas(gallia));
    game.Screenshot("occupation");
    ToggleGlobeView(*CurrentMap);
    game.LookAt(x, y, 24);
    game.Screenshot("occupation_globe");

    game.Start("Maps/middle_sea.txt", gallia);
    EXPECT_FALSE(HasOccupationAreas(nile));
}
