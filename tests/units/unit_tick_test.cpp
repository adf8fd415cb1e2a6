/*
 * Runs the simulation tick by tick and checks what comes of it: queued moves, supply, groups with
 * their leaders, patrols and aircraft that return to a moving ship. Orders go in through
 * GiveOrder, Tick moves the world on, and the tests read positions, groups and remaining orders
 * afterwards. Loops that wait for an arrival carry a limit, so a unit that gets stuck fails an
 * expectation instead of hanging the test.
 */
#include "core/memory/bit_stream.h"
#include "moving_units.h"
#include "rules/units/values.h"
#include "session/files/sections.h"
#include "state/units/unit_fetch.h"
#include "state/units/unit_group.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"

using testing::ElementsAre;

using UnitTick = MovingUnits;

TEST_F(UnitTick, MovesFollowOneAnother) {
    Unit& tank = Add("Tank", 0, 0.3f, 0.3f);
    GlobePoint first(0.31f, 0.3f), second(0.31f, 0.31f);
    GiveOrder(tank, InitMoveOrder(first), false);
    UnitOrder next = InitMoveOrder(second);
    // Queued, the second move waits behind the first; the path must therefore bend at the first
    // point.
    next.opt.queued = true;
    GiveOrder(tank, next, false);

    float way = first.DistanceTo(tank.Position) + second.DistanceTo(first);
    // Distances are in radians, so they become kilometres first, then time through the speed, then
    // ticks.
    float ticks = way * KmPerRadian / GetSpeed(tank) / TickTime;
    float passed = 1;
    int taken = 0;
    for (; !tank.CurrentOrder.empty() && taken < 2 * ticks; taken++) {
        Tick();
        // Keeps the closest approach to the first point. Below one kilometre it proves that the
        // tank did not cut the corner.
        passed = std::min(passed, tank.Position.DistanceTo(first));
    }
    EXPECT_LT(passed * KmPerRadian, 1);
    EXPECT_TRUE(ArePointsNearlyEqual(tank.Position, second)) << tank.Position.mapX << " " << tank.Position.mapY;
    EXPECT_NEAR(taken, ticks, 5);
}

TEST_F(UnitTick, ASupplyColumnServesWhereItStands) {
    // At 0.7 the land belongs to player 1, so the tank's supply can come only from the column.
    Unit &column = Add("SupplyColumn", 0, 0.7f, 0.3f), &tank = Add("Tank", 0, 0.701f, 0.3f);
    Tick(2);
    EXPECT_TRUE(IsInSupplyArea(tank));
    column.Position.SetFromMapCoords(0.6f, 0.3f);
    Tick(2);
    EXPECT_FALSE(IsInSupplyArea(tank));
}

TEST_F(UnitTick, FollowersKeepTheirPlacesAndGetANewLeader) {
    Unit& leader = Add("Tank", 0, 0.3f, 0.3f);
    Unit& second = Add("Tank", 0, 0.301f, 0.3f);
    Unit& third = Add("Tank", 0, 0.302f, 0.3f);
    GiveOrder(second, InitUnitOrder(otFollow, leader.Position, &leader), false);
    // The third follows the second, not the leader, and still has to join the leader's group with
    // a slot of its own.
    GiveOrder(third, InitUnitOrder(otFollow, second.Position, &second), false);
    Tick();
    ASSERT_TRUE(leader.Group);
    EXPECT_EQ(leader.Group->leader, &leader);
    EXPECT_EQ(third.Group, leader.Group);
    EXPECT_NE(second.CurrentOrder.front().FormationSlot, third.CurrentOrder.front().FormationSlot);

    // Gives the followers time to take their places before the leader sets off, and the same again
    // after it arrives.
    Tick(4000);
    GiveOrder(leader, InitMoveOrder(GlobePoint(0.31f, 0.32f)), false);
    for (int i = 0; i < 100000 && !leader.CurrentOrder.empty(); i++) Tick();
    Tick(4000);
    for (Unit* follower : {&second, &third})
        EXPECT_NEAR(DistanceKmToUnit(*follower, &leader), leader.Group->formationRadius * KmPerRadian, 1);

    leader.power = -1;
    RemoveDeadUnits();
    Tick();
    // Exactly one of the two has lost its follow order. That one is the new leader, and the other
    // keeps following.
    EXPECT_EQ(second.CurrentOrder.empty() + third.CurrentOrder.empty(), 1);
    EXPECT_EQ(third.Group->leader, second.CurrentOrder.empty() ? &second : &third);
}

TEST_F(UnitTick, WhoseLeaderFallsAsTheSnapshotIsWrittenGetAnotherOne) {
    Unit& leader = Add("Tank", 0, 0.3f, 0.3f);
    for (float x : {0.301f, 0.302f})
        GiveOrder(Add("Tank", 0, x, 0.3f), InitUnitOrder(otFollow, leader.Position, &leader), false);
    Tick();
    // Killed but not yet removed, so the snapshot is written while the followers still name a dead
    // leader.
    leader.power = -1;
    BitStream stream;
    WriteUnitListsStream(stream);
    for (const UnitNode& node : world.units) FreeUnit(node.unit);
    world.units.clear();
    ASSERT_TRUE(ReadUnitListsStream(stream));
    Tick(2);
    // Two ticks after loading the fallen leader is gone, and the two followers must share a group
    // led by one of themselves.
    ASSERT_EQ(world.units.size(), 2u);
    const Unit &first = *world.units.front().unit, &second = *world.units.back().unit;
    ASSERT_TRUE(first.Group);
    EXPECT_EQ(first.Group, second.Group);
    EXPECT_TRUE(first.Group->leader == &first || first.Group->leader == &second);
}

// In the other worlds it has no way, since a message tells of none without a length.
TEST_F(UnitTick, AHelicopterThatPatrolsWhereItIsStaysThere) {
    Unit& helicopter = Add("Helicopter", 0, 0.3f, 0.3f);
    helicopter.Position.height = GetElevation(*helicopter.Type, 0);
    helicopter.Route->SetStraight(helicopter.Position, GlobePoint(0.4f, 0.3f));
    // The patrol point is the helicopter's own position, a leg of zero length, while its route
    // points elsewhere. Its height must come out exactly unchanged.
    GiveOrder(helicopter, InitUnitOrder(otPatrolPoint, helicopter.Position), false);
    const float height = helicopter.Position.height;
    Tick(2);
    EXPECT_EQ(helicopter.Position.height, height);
}

TEST_F(UnitTick, AircraftTurnHomeInTimeForAShipThatSailsAway) {
    struct Case {
        const char *aircraft, *ship;
        bool follows;
    };
    for (const auto& [name, shipName, follows] : {Case{"Helicopter", "Destroyer", false},
                                                  {"AttackPlane", "Carrier", false},
                                                  {"AttackPlane", "Carrier", true}}) {
        Unit& ship = Add(shipName, 0, 0.8f, 0.25f);
        Unit& frigate = Add("Frigate", 0, 0.801f, 0.25f);
        // In this case the frigate gets the move order and the ship merely follows it, so the
        // ship's own order does not tell where it is going.
        if (follows) GiveOrder(ship, InitUnitOrder(otFollow, frigate.Position, &frigate), false);
        Tick(4000);
        GiveOrder(follows ? frigate : ship, InitMoveOrder(GlobePoint(0.99f, 0.25f)), false);
        Tick(100);
        Unit& aircraft = Add(name, 0, ship.Position.mapX, 0.25f);
        // Host and LaunchedHosted together make the ship the aircraft's home, as if it had been
        // launched from there.
        aircraft.Host = &ship;
        ship.LaunchedHosted.push_back({&aircraft});
        aircraft.RangeLeft = GetRangeForUnit(*aircraft.Type, aircraft);
        // The aircraft heads for 0.72 while the ship makes for 0.99, so the way home grows from
        // both ends.
        GiveOrder(aircraft, InitMoveOrder(GlobePoint(0.72f, 0.25f)), false);
        // Ends when the aircraft has landed, is lost, or 20000 ticks have passed.
        for (int left = 20000; left > 0 && aircraft.power > 0 && aircraft.OnMap; left--) Tick();
        EXPECT_GT(aircraft.power, 0) << name << (follows ? " of a ship that follows" : "");
        EXPECT_FALSE(aircraft.OnMap) << name << " has " << aircraft.RangeLeft;
        // The ship's move must still be under way, or the aircraft would merely have met a ship at
        // rest.
        EXPECT_FALSE((follows ? frigate : ship).CurrentOrder.empty());
        // Clears the world of this case's units before the next one adds its own at the same
        // place.
        ship.power = frigate.power = aircraft.power = -1;
        Tick();
    }
}

TEST_F(UnitTick, WhoStandsTwiceInTheListHasOneStep) {
    Unit& tank = Add("Tank", 0, 0.3f, 0.3f);
    Unit& other = Add("Tank", 0, 0.301f, 0.3f);
    // Both tanks are now listed twice, in the opposite order; one tick has to leave each of them
    // once.
    for (Unit* unit : {&other, &tank}) world.units.push_back({unit, 0});
    Tick();
    std::vector<Unit*> left = ListUnits(world.units);
    // Sorted by address, because which of the two comes first in the list does not matter here.
    std::ranges::sort(left);
    EXPECT_THAT(left, ElementsAre(std::min(&tank, &other), std::max(&tank, &other)));
}
