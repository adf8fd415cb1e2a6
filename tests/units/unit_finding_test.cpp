/*
 * Asks questions about single units: which one stands at a map point, whether one is on its patrol
 * loop, whether it has run out of weapons, and which range rings it shows. The tests set the
 * fields that these queries read directly, then ask again after one change, so that a differing
 * answer comes from that change.
 */
#include "state/units/range_rings.h"
#include "unit_world.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/orders/new_orders.h"
#include "units/ranges/choice.h"
#include "units/unit_queries.h"

class UnitFinding : public UnitWorld {};

TEST_F(UnitFinding, APointFindsWhatStandsWithinAKilometre) {
    Unit& tank = Add("Tank", 0, 0.3f, 0.4f);
    const float kilometre = 1.0f / 40960;
    Unit& nearer = Add("Infantry", 0, 0.3f + 0.4f * kilometre, 0.4f);
    EXPECT_EQ(FindUnitAtMapPoint(0.3f, 0.4f), &tank);
    // The point lies 0.5 km from the tank and 0.1 km from the infantry, so the nearer unit wins.
    // At 4 km the infantry is still 3.6 km off and nothing is found.
    EXPECT_EQ(FindUnitAtMapPoint(0.3f + 0.5f * kilometre, 0.4f), &nearer);
    EXPECT_EQ(FindUnitAtMapPoint(0.3f + 4 * kilometre, 0.4f), nullptr);
    const City& city = *CurrentMap->Cities[0];
    EXPECT_EQ(FindUnitAtMapPoint(city.Position.mapX, city.Position.mapY), city.CityUnit.head);
}

TEST_F(UnitFinding, PatrolsStayOnTheirLoop) {
    Unit& tank = Add("Tank", 0, 0.3f, 0.3f);
    EXPECT_FALSE(IsOnPatrolRoute(tank));
    for (auto [x, y] : {std::pair(0.35f, 0.3f), {0.4f, 0.3f}, {0.4f, 0.4f}}) tank.PatrolPoints.push_back({{x, y}});
    EXPECT_FALSE(IsOnPatrolRoute(tank));
    // Patrol points alone are not enough; heading for one of them counts. With a wait order in
    // front, the move behind it no longer does.
    tank.CurrentOrder = {InitMoveOrder(GlobePoint(0.4f, 0.3f))};
    EXPECT_TRUE(IsOnPatrolRoute(tank));
    tank.CurrentOrder.push_front(InitUnitOrder(otWait, tank.Position));
    EXPECT_FALSE(IsOnPatrolRoute(tank));
    // Now the tank stands on the leg between the second and third points, which counts whatever
    // its order is.
    tank.Position.SetFromMapCoords(0.4f, 0.35f);
    EXPECT_TRUE(IsOnPatrolRoute(tank));
    // The tank is midway, so either end of the leg may be the nearest. After index 1 comes 2;
    // after 2, the last, the loop wraps to 0.
    EXPECT_EQ(GetNextPatrolPoint(tank),
              FindNearestPatrolPoint(tank) == &tank.PatrolPoints[1] ? &tank.PatrolPoints[2] : &tank.PatrolPoints[0]);
}

TEST_F(UnitFinding, OutOfWeaponsIsWhoCouldHaveSomeAndHasNone) {
    Unit& truck = Add("MissileTruckReady", 0, 0.3f, 0.3f);
    truck.ConfigUsed = &truck.Type->WeaponConfigs.front();
    const MissileList full = GetMissilesForUnit(*truck.ConfigUsed, truck);
    // An empty truck is out of weapons only if its owner could have some, so the technologies of
    // its missiles are completed first.
    for (const MissileLoadEntry& entry : full)
        if (entry.type->Tech) SetTechnologyProgress(*entry.type->Tech, 0, 1e9f);
    truck.Missiles.clear();
    EXPECT_TRUE(IsOutOfWeapons(truck, true));
    truck.Missiles = full;
    EXPECT_FALSE(IsOutOfWeapons(truck, true));
    Unit& column = Add("SupplyColumn", 0, 0.3f, 0.3f);
    EXPECT_FALSE(IsOutOfWeapons(column, false));
}

TEST_F(UnitFinding, ASubmergedBoatShowsOnlyWhatItFiresFromBelow) {
    Unit& boat = Add("AttackSubmarine", 0, 0.1f, 0.3f);
    MissileType *above = nullptr, *below = nullptr;
    // Keeps the last match of each sort; the assertion below stops the test if the rules lack one
    // of them.
    for (MissileType* type : MissileTypes())
        if (type->Tech && !type->DisablingTech) (type->SubwaterLaunch ? below : above) = type;
    ASSERT_TRUE(above && below);
    for (MissileType* type : {above, below}) SetTechnologyProgress(*type->Tech, 0, 1e9f);
    boat.RangeDisplays = std::make_unique<RangeDisplays>();
    std::vector<RangeRing>& rings = boat.RangeDisplays->rings[WeaponRings];
    rings.resize(2);
    rings[0].missile = above;
    rings[1].missile = below;
    EnableRangeCircles(boat, ShowWeaponRings);
    EXPECT_FALSE(rings[0].shown);
    EXPECT_TRUE(rings[1].shown);
    boat.DrawSubmergedRangesEnabled = true;
    // The shown flag is stored in the ring, so the circles have to be enabled again after the
    // setting changes.
    EnableRangeCircles(boat, ShowWeaponRings);
    EXPECT_TRUE(rings[0].shown);
}
