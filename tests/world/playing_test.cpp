#include <set>

#include <gmock/gmock.h>

#include "menus/save_games.h"
#include "players/land/ownership_jobs.h"
#include "rules/missiles/missile_type.h"
#include "running_game.h"
#include "session/files/saved_games.h"
#include "ui/cursors.h"

namespace {

constexpr char MiddleSea[] = "Maps/middle_sea.txt";

void HandOver(RunningGame& game, const char* region, int owner) {
    QueueRegionOwnerChange(FindRegionByName(region)->Index, owner);
    game.SetSpeed(4);
    const int expected = owner == NoOwner ? -1 : owner;
    ASSERT_TRUE(game.RunUntil([&] { return FindRegionByName(region)->Owner == expected; })) << region;
}

std::vector<std::string> DescribeTheLand() {
    std::vector<std::string> lines;
    for (const auto& region : CurrentMap->Regions) lines.push_back(region->Name + " " + std::to_string(region->Owner));
    for (const auto& city : CurrentMap->Cities)
        lines.push_back(testing::PrintToString(std::tuple(city->Name, city->Owner, city->OriginalOwner,
                                                          city->CityUnit[0]->Owner, city->IsInUnownedRegion())));
    return lines;
}

TEST(PlayedMap, BansAndDestroyedRegionsComeBackFromASave) {
    auto banned = [] { return FindMissileTypeByName("NuclearBomb", true); };
    auto allowed = [] { return FindMissileTypeByName("TankGun", true); };
    RunningGame game(MiddleSea, 0, [&](GameParameters& setup) { setup.DisabledMissiles.emplace_back(banned(), 1); });
    ASSERT_TRUE(banned()->ChosenInWorld[0]);
    HandOver(game, "Italy", NoOwner);
    game.Frames(12);
    game.Screenshot("destroyed_region");
    HandOver(game, "Balkans", (FindRegionByName("Balkans")->Owner + 1) % PlayerCount);
    HandOver(game, "Balkans", NoOwner);
    game.SetSpeed(0);
    game.Frames(20);
    const std::vector<std::string> land = DescribeTheLand();
    ASSERT_TRUE(WriteSave("SAVES/SAVE1/", "Ruins", false));

    allowed()->DisabledForPlayers.fill(SlimPlayerSet(1));
    game.Start(MiddleSea, 0);
    ASSERT_FALSE(banned()->ChosenInWorld[0]);
    EXPECT_FALSE(SlimPlayerSet(allowed()->DisabledForPlayers[0]) | allowed()->DisabledForPlayers[1]);
    game.screen.reset();
    ASSERT_TRUE(LoadSinglePlayerSave("SAVES/SAVE1/")) << game.folders.Log();
    game.Enter();
    EXPECT_THAT(DescribeTheLand(), testing::ElementsAreArray(land));
    EXPECT_TRUE(banned()->ChosenInWorld[0] && banned()->ChosenInWorld[1]);
    EXPECT_FALSE(allowed()->ChosenInWorld[0] || allowed()->ChosenInWorld[1]);
    game.RunTicks(20);
    game.Screenshot("destroyed_regions_loaded");
}

TEST(PlayedMap, TheWheelZoomsByFullNotchesAtTheEdgeOfTheMap) {
    RunningGame game(MiddleSea);
    game.LookAt(CurrentMap->CenterX, CurrentMap->CenterY, CurrentMap->MinScale);
    game.MoveMouse({400, 250});
    game.Do("click 4");
    ASSERT_TRUE(game.RunUntil([] { return CurrentMap->TargetMapScale != CurrentMap->MinScale; }));
    EXPECT_TRUE(game.RunUntil([] { return CurrentMap->MapScale > 1.8f * CurrentMap->MinScale; }, 200))
        << CurrentMap->MapScale;
}

TEST(PlayedMap, TheCursorOverACityMoves) {
    RunningGame game(MiddleSea);
    const Unit& rome = *FindCityByName("Rome", true)->CityUnit[0];
    CurrentMap->CameraFlight = {};  // the view still drifts to where it starts
    game.LookAt(rome.Position.mapX, rome.Position.mapY, 12);
    game.MoveMouse(game.OnScreen(rome));
    ASSERT_TRUE(game.RunUntil([] { return GetMouseCursor() == CursorSelect; }, 50));
    std::set<const AtlasSprite*> pictures;
    EXPECT_TRUE(game.RunUntil(
        [&] {
            pictures.insert(GetShownCursorPicture());
            return pictures.size() > 2;
        },
        100));
}

}  // namespace
