/*
 * Tries three searches for points on the globe: a place to approach a target, a place to unload
 * along a path, and the pair of points where a land route crosses a border. Each test builds a
 * game, takes cities as ends and checks distances with a tolerance, or compares owners and
 * regions.
 */
#include "script/scripted_game.h"
#include "units/unit_place.h"
#include "world/landing.h"

// Where transports set their units down, and where armies cross a border.

namespace {

const GlobePoint& PlaceOf(const char* city) { return FindCityByName(city, true)->Position; }

TEST(WayPoints, AFlightEndsAtTheFirstGoodPlaceWithinReach) {
    HeadlessGame game;
    const UnitType* tank = FindUnitTypeByName("Tank", true);
    const GlobePoint &start = PlaceOf("Barcelona"), &target = PlaceOf("Madrid");
    GlobePoint point;
    ASSERT_TRUE(FindApproachPoint(*game.map, tank, 0, target, tank, 200, start, point));
    // 190 with a tolerance of 11 accepts 179 to 201, so with a reach of 200 the point has to lie
    // near the outer limit, not close to the target.
    EXPECT_NEAR(GetGlobeDistanceInRangeUnits(point, target), 190, 11);

    // Over the gulf nothing can be set down.
    const GlobePoint& marseille = PlaceOf("Marseille");
    ASSERT_TRUE(FindApproachPoint(*game.map, tank, 0, start, tank, 150, marseille, point));
    EXPECT_EQ(GetTerritoryOwnerAt(point.mapX, point.mapY), GetTerritoryOwnerAt(start.mapX, start.mapY));
    EXPECT_GT(GetGlobeDistanceInRangeUnits(point, start), 20);
}

TEST(WayPoints, UnitsAreUnloadedAsFarAlongTheirWayAsTheTransportGets) {
    HeadlessGame game;
    const UnitType* tank = FindUnitTypeByName("Tank", true);
    const GlobePoint &start = PlaceOf("Barcelona"), &target = PlaceOf("Madrid");
    GlobePoint point;
    float left = 0;
    ASSERT_TRUE(FindUnloadPointAlongPath(*game.map, tank, GetTerritoryOwnerAt(target.mapX, target.mapY), start, tank,
                                         300, target, point, left));
    // Accepts 199 to 301 from the start, for a range of 300.
    EXPECT_NEAR(GetGlobeDistanceInRangeUnits(start, point), 250, 51);
    EXPECT_NEAR(left, GetGlobeDistanceInRangeUnits(point, target), 20);
}

TEST(WayPoints, AnArmyEntersARegionAtItsBorder) {
    ScriptedGame game;
    game.Load("FOR BOTH CREATE_UNIT(\"Tank\", \"Marseille\") END");
    game.Run(5);
    const LandCrossingPair* found = nullptr;
    LandCrossingPair made;
    FindLandRouteCrossing(*game.UnitsOf(0, "Tank").at(0), PlaceOf("Madrid"), -1, -1, nullptr, found, &made);
    // The search either points `found` at a pair or leaves it null and fills `made`.
    const LandCrossingPair& crossing = found ? *found : made;
    EXPECT_EQ(crossing.first.region, FindRegionByName("Iberia")->Index);
    EXPECT_EQ(crossing.second.region, FindRegionByName("France")->Index);
    EXPECT_LT(AngularDistance(crossing.first.vector, crossing.second.vector) * KmPerRadian, 200);
}

}  // namespace
