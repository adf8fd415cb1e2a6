/*
 * Puts units on hand-made routes, moves them in small steps of time and checks where they end up,
 * what fuel is left and what their orders say. The fixture writes straight legs into a unit's
 * Route, then turns and moves the unit until no leg is left or a limit of steps is reached.
 * Borders, readiness to fire and fuel are set directly on the world, the unit or its type before
 * the steps begin.
 */
#include "rules/units/ground.h"
#include "rules/units/values.h"
#include "session/view/refusals.h"
#include "unit_world.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

class Movement : public UnitWorld {
  protected:
    // Time per step, in the unit that GetSpeed counts in, so that distance / speed / Dt is a
    // number of steps.
    static constexpr float Dt = 0.0025f;

    static void Send(Unit& unit, float x, float y) {
        unit.Route->SetStraight(unit.Position, GlobePoint(x, y));
        // The heading starts equal to its target, so StepHeadingTurn finds nothing to turn at the
        // outset and the count of steps measures the way alone.
        unit.HeadingNormal = unit.TargetHeadingNormal = NormalizeVec3(unit.Route->steps.front().arc.normal);
    }
    // Joins two straight legs into one route. Only the step is appended, so total and end have to
    // be brought up to date by hand; otherwise the route would seem to end at the first goal. One
    // step is taken from the second leg, which must therefore consist of just that one.
    static void GoThereAndOn(Unit& unit, const GlobePoint& there, const GlobePoint& on) {
        Send(unit, there.mapX, there.mapY);
        Route second;
        second.SetStraight(there, on);
        unit.Route->steps.push_back(second.steps.front());
        unit.Route->total += second.total;
        unit.Route->end = on;
    }
    // Returns the steps taken. A result equal to most usually means that the unit was held on its
    // way, so callers that expect a stop use it as a time limit.
    static int StepsUntilArrival(Unit& unit, int most) {
        int steps = 0;
        while (!unit.Route->steps.empty() && steps < most) {
            StepHeadingTurn(unit, Dt);
            StepAlongRoute(unit, Dt, false);
            steps++;
        }
        return steps;
    }
};

TEST_F(Movement, UnitsArriveAfterTheTimeThatTheirSpeedTells) {
    for (const char* name : {"Tank", "Frigate", "Fighter"}) {
        bool ship = Type(name).UnitClass == NavalClass;
        float y = ship ? 0.9f : 0.3f;
        Unit& unit = Add(name, 0, 0.3f, y);
        const GlobePoint goal(0.31f, y);
        const float distance = DistanceKmToLocation(unit, goal);
        // With 100 km to go at a speed of 40 this is 100 / 40 / 0.0025 = 1000 steps. The check
        // below then allows 12 either way, and the loop gives up after 3000.
        const int expected = int(distance / GetSpeed(unit) / Dt);
        // Read before the first step, because moving uses it up.
        const float range = unit.RangeLeft;
        Send(unit, goal.mapX, goal.mapY);
        EXPECT_NEAR(StepsUntilArrival(unit, 3 * expected), expected, 2 + expected / 100) << name;
        // A unit may stop short by about one step's way, but no more.
        EXPECT_LT(DistanceKmToLocation(unit, goal), 1.1f * GetSpeed(unit) * Dt) << name;
        // Types without a Range have no fuel to count. For the others the loss must match the way
        // within two percent.
        if (Type(name).Range > 0) {
            EXPECT_NEAR(unit.RangeLeft, range - distance, distance / 50) << name;
        }
        EXPECT_TRUE(unit.Visibility[0].vis) << name;
    }
}

TEST_F(Movement, AWayOfWhichNothingIsLeftIsOver) {
    // The lengths differ slightly from ship to ship, so that the rounding in the step falls out
    // differently.
    for (int i = 1; i < 200; i++) {
        Unit& ship = Add("Frigate", 0, 0.3f, 0.9f);
        Send(ship, 0.3f + 1e-5f * float(i), 0.9f + 7e-6f * float(i));
        // Turns a way in radians into the time it takes, for the largest float below the whole
        // way. Rounding decides whether a tiny rest remains. Either result is accepted, as long as
        // the steps are gone exactly when the total is zero: a leg without length must not linger,
        // nor a length without a leg.
        StepAlongRoute(ship, std::nextafter(ship.Route->total, 0.0f) * KmPerRadian / GetSpeed(ship), false);
        EXPECT_EQ(ship.Route->steps.empty(), ship.Route->total == 0) << i;
    }
}

TEST_F(Movement, WhoAimsStandsStillUntilItHasLoweredItsWeapons) {
    Unit& artillery = Add("Artillery", 0, 0.3f, 0.3f);
    artillery.Type->AttackOnMove = 0;
    // The type has been changed after the world was set up, so the values derived from it are
    // computed anew.
    RecomputeProjectedValues(-1);
    Send(artillery, 0.31f, 0.3f);
    const Vec3 start = artillery.Position.vector;
    // Ten steps use up 10 of the 10.5, so the unit still stands. The eleventh takes the remaining
    // half and moves the unit in the same step. The half keeps rounding from shifting the result
    // by one step.
    artillery.AttackReadiness = 10.5f * Dt;
    for (int i = 0; i < 10; i++) StepAlongRoute(artillery, Dt, false);
    EXPECT_EQ(artillery.Position.vector, start);
    StepAlongRoute(artillery, Dt, false);
    EXPECT_NE(artillery.Position.vector, start);
    EXPECT_EQ(artillery.AttackReadiness, 0);
}

TEST_F(Movement, TheBorderOfACeaseFireHoldsUnitsThatKeepThePeace) {
    Unit& tank = Add("Tank", 0, 0.499f, 0.3f);
    // The route alone would move the tank, but wayBlocked is kept in its front order, so there has
    // to be one.
    tank.CurrentOrder = {InitMoveOrder(GlobePoint(0.6f, 0.3f))};
    PlayerTable[0].AI = false;
    // Each side stores its own entry for the other, so both are set, and both are cleared below.
    world.players[0].CeaseFire[1] = world.players[1].CeaseFire[0] = 1000;
    Send(tank, 0.6f, 0.3f);
    // The tank is held at the border with its route intact, so this runs through all 20000 steps.
    StepsUntilArrival(tank, 20000);
    EXPECT_NE(GetTerritoryOwner(tank), 1);
    EXPECT_TRUE(tank.CurrentOrder.front().opt.wayBlocked);
    world.players[0].CeaseFire[1] = world.players[1].CeaseFire[0] = 0;
    // One long step, worth 400 of the usual ones, carries the tank over the border on the route
    // that it kept. The mark on its order must go as well.
    StepAlongRoute(tank, 1, false);
    EXPECT_EQ(GetTerritoryOwner(tank), 1);
    EXPECT_FALSE(tank.CurrentOrder.front().opt.wayBlocked);
}

TEST_F(Movement, WhoOnlyTouchesAClosedBorderOnHisWayGoesOn) {
    Unit& tank = Add("Tank", 0, 0.5077f, 0.3f);
    PlayerTable[0].AI = false;
    world.players[0].CeaseFire[1] = world.players[1].CeaseFire[0] = 1000;
    // The way leads to a point just over the border and back to the tank's own side.
    const GlobePoint start = tank.Position, beyond(0.5079f, 0.301f), goal(0.5077f, 0.302f);
    GoThereAndOn(tank, beyond, goal);
    StepsUntilArrival(tank, 20000);
    EXPECT_LT(DistanceKmToLocation(tank, goal), 1);

    // From here on the general peace closes the border too. The tank is stopped in the middle of
    // its detour, as soon as it stands on foreign ground.
    world.peaceTimer = 1'000'000;
    GoThereAndOn(tank, beyond, start);
    for (int i = 0; i < 20000 && GetTerritoryOwner(tank) != 1; i++) StepAlongRoute(tank, Dt, false);
    EXPECT_EQ(GetTerritoryOwner(tank), 1);
    Unit& loaded = Add("Tank", 0, tank.Position.mapX, tank.Position.mapY);  // a save tells no more of him
    // The second tank has the same place but no past, like one just loaded. Both must be kept from
    // going deeper, so the rule can't rest on how a unit got there.
    for (Unit* unit : {&tank, &loaded}) {
        Send(*unit, 0.6f, 0.3f);
        StepsUntilArrival(*unit, 2000);
        EXPECT_LT(DistanceKmToLocation(*unit, beyond), 30) << "nor does he get in there";
    }
}

TEST_F(Movement, WhoWaitsAtAClosedBorderSaysWhy) {
    PlayerTable[0].AI = false;
    world.players[0].CeaseFire[1] = world.players[1].CeaseFire[0] = 1000;
    int held = 0;
    for (int i = 0; i < 40; i++) {  // some ways just touch the land beyond, others lead too deep into it
        Unit& tank = Add("Tank", 0, 0.5065f, 0.3f);
        const float south = 4e-6f * float(i);
        // Odd tanks turn back at 0.5081 and even ones at 0.51, each a little further south than
        // the one before. This mixes ways that are let through with ways that are held.
        const GlobePoint beyond(i % 2 ? 0.5081f : 0.51f, 0.3001f + south), goal(0.5065f, 0.3002f + 2 * south);
        tank.CurrentOrder = {InitMoveOrder(goal)};
        GoThereAndOn(tank, beyond, goal);
        StepsUntilArrival(tank, 600);
        const bool isHeld = tank.CurrentOrder.front().opt.wayBlocked;
        // The flag and the explanation must agree both ways: no silent wait, and no reason given
        // to a tank that isn't held.
        EXPECT_EQ(isHeld, !ExplainWait(tank).empty()) << i;
        held += isHeld;
    }
    // Without a single held tank the comparison above would prove little.
    EXPECT_GT(held, 0);
}

TEST_F(Movement, PredictionsAgreeWithTheSteps) {
    for (const char* name : {"Tank", "Fighter"}) {
        Unit& unit = Add(name, 0, 0.3f, 0.3f);
        Send(unit, 0.35f, 0.35f);
        Vec3 predicted;
        // Has to come before the steps, as it reckons from where the unit is now.
        PredictPositionVector(unit, 40 * Dt, predicted);
        for (int i = 0; i < 40; i++) StepAlongRoute(unit, Dt, false);
        EXPECT_LT(AngularDistance(predicted, unit.Position.vector), 1e-5f) << name;
    }
}

TEST_F(Movement, TurnsTakeTheShortWay) {
    Unit& fighter = Add("Fighter", 0, 0.3f, 0.3f);
    Send(fighter, 0.4f, 0.3f);
    const float turn = GetTurnSpeedForUnit(*fighter.Type, fighter) * Dt;
    for (float side : {-1.0f, 1.0f}) {
        const Vec3 heading = fighter.HeadingNormal;
        // 1.5 radians is less than half a turn, so the short way leads to the side given. A turn
        // to the wrong side would leave 1.5 + turn instead of 1.5 - turn. The second round starts
        // from the heading that the first one left.
        fighter.TargetHeadingNormal = RotateVec3Copy(heading, fighter.Position.vector, side * 1.5f);
        StepHeadingTurn(fighter, Dt);
        EXPECT_NEAR(AngularDistance(heading, fighter.HeadingNormal), turn, 1e-3f);
        EXPECT_NEAR(AngularDistance(fighter.TargetHeadingNormal, fighter.HeadingNormal), 1.5f - turn, 1e-3f);
    }
}

TEST_F(Movement, AircraftKeepEnoughFuelForTheWayHome) {
    Unit& base = Add("AirBase", 0, 0.3f, 0.3f);
    Unit& fighter = Add("Fighter", 0, 0.31f, 0.3f);
    EXPECT_TRUE(CanReachAndReturnWithExtra(fighter, 1e6f));  // it has no home
    fighter.Host = &base;
    fighter.RangeLeft = GetFullRange(fighter);
    EXPECT_TRUE(CanReachAndReturnWithExtra(fighter, 0));
    // The fighter is already away from its base, so going a full combat radius further and coming
    // back asks too much even of a full tank, while half of it fits.
    const float radius = GetCombatRadius(fighter);
    EXPECT_FALSE(CanReachAndReturnWithExtra(fighter, radius));
    EXPECT_TRUE(CanReachAndReturnWithExtra(fighter, radius / 2));
    // Now the fuel doesn't even last for the way back, so no extra way is needed to fail.
    fighter.RangeLeft = 1;
    EXPECT_FALSE(CanReachAndReturnWithExtra(fighter, 0));
}

TEST_F(Movement, AShipThatLeavesItsPortMakesNoLandOfTheSea) {
    Unit& frigate = Add("Frigate", 1, 0.7495f, 0.3f);
    // In port the ship counts as part of area 0, and once out it must count to area 1. The change
    // has to come from its position alone, without an entry in the map's Modifications.
    ASSERT_EQ(GetConnectionAreaId(frigate), 0);
    Send(frigate, 0.76f, 0.3f);
    StepsUntilArrival(frigate, 20000);
    EXPECT_EQ(GetConnectionAreaId(frigate), 1);
    EXPECT_TRUE(CurrentMap->Modifications.empty());
}
