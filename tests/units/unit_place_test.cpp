/*
 * Checks what a unit's place means for it: territory, region, supply, and whether hostile
 * occupiers bar its way. Answers have to follow both the unit's movement and changes of the land
 * beneath it.
 */
#include "units/unit_place.h"

#include "unit_world.h"
#include "units/movement/motion.h"

class UnitPlace : public UnitWorld {};

TEST_F(UnitPlace, AnswersFollowTheUnit) {
    Unit& tank = Add("Tank", 0, 0.3f, 0.3f);
    EXPECT_EQ(GetTerritoryOwner(tank), 0);
    EXPECT_EQ(GetRegion(tank), GetRegionByIndex(0));
    EXPECT_TRUE(IsInOwnTerritory(tank));
    EXPECT_TRUE(IsInSupplyArea(tank));
    SetPositionFromVector(tank, MapCoordsToVector(0.7f, 0.3f));
    EXPECT_EQ(GetTerritoryOwner(tank), 1);
    EXPECT_EQ(GetRegionIndex(tank), 1);
    EXPECT_FALSE(IsInSupplyArea(tank));
    // The tank stands on foreign land, so this circle of live coverage around it is what puts it
    // in supply.
    world.resupplyCoverage[0].live = {{tank.Position, 0.01f}};
    EXPECT_TRUE(IsInSupplyArea(tank));

    // The land changes hands under it, and it goes on within the same cell of the map.
    map->Regions[1]->Owner = 0;
    // The owner table comes first because the ownership raster is built from it.
    map->RebuildRegionOwnerTable();
    map->ApplyOwnershipRaster(map->BuildOwnershipRaster(*map->RegionRaster.Read(), map->RegionShareRaster.Read().Get(),
                                                        map->RegionOwnerTable));
    // Sets the same position again; the new owner must show although the tank has not moved.
    SetPosition(tank, tank.Position);
    EXPECT_EQ(GetTerritoryOwner(tank), 0);
}

TEST_F(UnitPlace, HostileOccupiersKeepOthersAway) {
    Unit& tank = Add("Tank", 0, 0.49f, 0.3f);
    Unit& enemy = Add("Tank", 1, 0.48f, 0.3f);
    ASSERT_GT(tank.Type->OccupationRadius, 0);
    world.players[0].Relations[1] = world.players[1].Relations[0] = RelationWar;
    const GlobePoint nearer(0.485f, 0.3f), away(0.495f, 0.3f);
    tank.Type->OccupationRadius = 400;
    EXPECT_FALSE(IsMoveBlocked(tank, tank.Position, nearer));
    // With this list empty the same move was free, so a nearby enemy has to be listed before it
    // can block.
    tank.PotentialBlockers = {{&enemy}};
    EXPECT_TRUE(IsMoveBlocked(tank, tank.Position, nearer));
    // The enemy is at 0.48 and the tank at 0.49. Going to 0.485 closes in and is barred; going to
    // 0.495 leads away and is allowed.
    EXPECT_FALSE(IsMoveBlocked(tank, tank.Position, away));
    enemy.OnMap = false;
    EXPECT_FALSE(IsMoveBlocked(tank, tank.Position, nearer));
}
