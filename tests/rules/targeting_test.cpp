/*
 * Tests which targets a missile may be used against and how far it reaches, and how the forms and
 * hosts of units are resolved. The fixture builds one missile and three unit types with round
 * numbers, all tied to a technology that costs nothing, so they are available without research.
 * Within a test the types are changed step by step, and each expectation rests on the changes made
 * before it. Where a missile can't be used, the range functions give -1 rather than 0.
 */
#include "rules/missiles/targeting.h"

#include <cmath>

#include "rules/explosions/explosion_type.h"
#include "rules/missiles/values.h"
#include "rules/rule_fixture.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "state/units/unit.h"

// Types made by hand, so that the numbers can be worked out by hand.
class Targeting : public RuleFixture {
  protected:
    Targeting() {
        LoadTech(TechText("Known", 0));
        // Chosen so that a turn of Pi / 2 at a speed of Pi takes 0.5, in which the missile covers
        // 25 of its range of 100.
        missile.Range = 100;
        missile.Speed = 50;
        missile.AttackAngle = Pi / 2;
        missile.TurnSpeed = Pi;
        missile.Tech = &Tech("Known");
        ListMissileType(missile);
        for (auto [type, unitClass] : {std::pair(&tank, GroundClass), {&ship, NavalClass}, {&plane, AirborneClass}}) {
            type->UnitClass = unitClass;
            type->Speed = 10;
            type->Tech = &Tech("Known");
            ListUnitType(*type);
        }
    }
    static void Place(Unit& unit, UnitType& type, float height = 0) {
        unit.Type = &type;
        unit.Owner = 0;
        unit.Position.height = height;
    }

    TestWorld world;
    // References to types that the rules own; the base fixture frees them after each test.
    MissileType& missile = NewMissileType("Missile");
    UnitType& tank = NewUnitType("Tank");
    UnitType& ship = NewUnitType("Ship");
    UnitType& plane = NewUnitType("Plane");
};

TEST_F(Targeting, AMovingLauncherPaysForTheTurn) {
    missile.CanBeUsedAgainst = ClassBit(AbstractPositionClass);
    // The turn takes 0.5 * 50 = 25, and a margin of 5 percent makes it 26.25, so 73.75 of 100
    // remain. The ship pays this and the tank does not. Without a launcher type the cautious value
    // is used, as the next check but one shows.
    EXPECT_FLOAT_EQ(GetEngagementRangeForUnitType(missile, 0, ship, nullptr, false), 100 - 0.5f * 50 * 1.05f);
    EXPECT_FLOAT_EQ(GetEngagementRangeForUnitType(missile, 0, tank, nullptr, false), 100);
    EXPECT_FLOAT_EQ(GetEffectiveRange(missile, nullptr), 73.75f);
    // A laser has no turn to fly, so the ship gets the full range.
    missile.DrawStyle = MissileType::DrawLaser;
    EXPECT_FLOAT_EQ(GetEngagementRangeForUnitType(missile, 0, ship, nullptr, false), 100);
    // With no class left to be used against there is no range at all.
    missile.CanBeUsedAgainst = 0;
    EXPECT_FLOAT_EQ(GetEngagementRangeForUnitType(missile, 0, ship, nullptr, false), -1);

    plane.Range = 100;
    plane.TurnSpeed = 1;
    EXPECT_NEAR(GetEffectiveAttackRadius(plane, 0), 29.84f, 0.01f);
    // The tank was given neither a range nor a turning speed and gets this fixed radius instead of
    // a computed one.
    EXPECT_FLOAT_EQ(GetEffectiveAttackRadius(tank, 0), 20000);
}

TEST_F(Targeting, ChoosesByClassAndHeight) {
    missile.CanBeUsedAgainst = ClassBit(AbstractPositionClass);  // whatever stands on the surface
    missile.MaxElevation = 5;
    // Permits the plane alone, whose class is not in CanBeUsedAgainst. The height limit still
    // applies to it: 5 is hit and 6 is not.
    missile.SpecificTargetBits.set(GetGlobalTypeIndex(plane));
    Unit launcher, target;
    Place(launcher, tank);
    UnitType& submarine = NewUnitType("Submarine");
    submarine.UnitClass = SubwaterClass;
    const struct {
        UnitType* type;
        float height;
        bool hits;
    } cases[] = {{&tank, 0, true}, {&ship, 0, true}, {&submarine, 0, false}, {&plane, 5, true}, {&plane, 6, false}};
    for (const auto& c : cases) {
        Place(target, *c.type, c.height);
        EXPECT_EQ(CanBeUsedAgainstUnit(missile, launcher, &target), c.hits) << c.type->Name << " " << c.height;
    }
    {
        // The target is still the plane at height 6 from the last case. It can be hit only while
        // this object lives, so its scope has to enclose the check.
        AnyElevation any;
        EXPECT_TRUE(CanBeUsedAgainstUnit(missile, launcher, &target));
    }
    Place(target, tank);
    Place(launcher, submarine);
    // The target would be fine, but the launcher is under water, and the missile needs
    // SubwaterLaunch for that.
    EXPECT_FLOAT_EQ(GetValueAgainstTarget(missile, RangeProperty, launcher, &target, false), -1);
    missile.SubwaterLaunch = true;
    EXPECT_FLOAT_EQ(GetValueAgainstTarget(missile, RangeProperty, launcher, &target, true), 100);
}

TEST_F(Targeting, BallisticFlightsRiseAndFall) {
    missile.Ballistic = true;
    missile.MaxElevation = 100;
    FlightCurve profile;
    // The points run from (0, 0) over (1/3, 1) and (2/3, 4) to (1, 9), so at the end of the flight
    // the last one must come out.
    for (int i = 0; i < 4; i++) profile.heights[i] = {float(i) / 3, float(i * i)};
    // progress has no value yet, so the call has to set it.
    float progress, share = 1;
    GetFlightProgress(missile, 1, &profile, progress, share);
    EXPECT_FLOAT_EQ(progress, 1);
    EXPECT_FLOAT_EQ(share, 9);
}

TEST_F(Targeting, WarheadsMultiplyTheYield) {
    ExplosionType nuclear, conventional;
    nuclear.Kilotons = 10;
    nuclear.Damage = 7;
    nuclear.Type = ExplosionNuclear;
    nuclear.TriggerResponse = true;
    conventional.Type = ExplosionConventional;
    conventional.Range = 3;
    missile.Explosions = {&nuclear, &conventional};
    EXPECT_EQ(GetTotalKilotons(missile, 0), 10);
    missile.Heads = 3;
    EXPECT_EQ(GetTotalKilotons(missile, 0), 30);
    // The three heads multiply the yield, 3 * 10 = 30, but neither the damage nor the affected
    // range.
    EXPECT_FLOAT_EQ(GetBaseValue(missile, DamageProperty), 8);
    EXPECT_FLOAT_EQ(GetBaseValue(missile, AffectedRangeProperty), 3);
    uint64_t flags = 0;
    AddExplosionKindFlags(missile, flags);
    EXPECT_EQ(flags, 0x44u);

    // A banned weapon is still there; it may only not be used.
    missile.ChosenInWorld.fill(true);
    EXPECT_TRUE(IsMissileTypeAvailable(missile, 0) && !IsMissileTypeAllowed(missile));
}

TEST_F(Targeting, FormsOfAUnitFollowTheirChains) {
    UnitType &surfaced = NewUnitType("Surfaced"), &deep = NewUnitType("Deep");
    surfaced.UnitClass = NavalClass;
    ship.HighState = nullptr;
    ship.LowState = &surfaced;  // a boat that dives in two steps
    surfaced.LowState = &deep;
    deep.UnitClass = SubwaterClass;
    deep.SpecialState = true;
    deep.HighState = &surfaced;
    // A form is left as long as it lists the shift. Ship and surfaced do, so the way leads through
    // both to deep, which doesn't and is therefore the end.
    ship.SituationShifts = surfaced.SituationShifts = 1u << UnderIceShift;
    EXPECT_EQ(ResolveStateForSituation(ship, UnderIceShift), &deep);
    EXPECT_EQ(GetStateSwitchOrderTo(ship, deep), otStateDown);
    EXPECT_EQ(GetStateSwitchOrder(ship, AttackShift), otNone);
    // The search goes up from the special form and stops at the first one that isn't special, so
    // it does not go on to ship.
    EXPECT_EQ(GetBaseStateType(deep), &surfaced);
    EXPECT_EQ(GetTerrainDomain(ship), 2);
    deep.Speed = 0;
    surfaced.Speed = 30;
    // A form without a speed of its own moves as fast as the one it belongs to.
    EXPECT_FLOAT_EQ(GetMovementSpeed(deep, 0), 30);
    EXPECT_TRUE(CanFollowType(ship, ship));
    EXPECT_FALSE(CanFollowType(tank, ship));

    // The carrier's plane carries the tank: some host on the way must fly.
    ship.HostingSlotCount = plane.HostingSlotCount = 1;
    ship.HostingLists[0] = {{&plane, 2, -1}};
    plane.HostingLists[0] = {{&tank, 1, -1}};
    EXPECT_TRUE(CanHostThroughChain(ship, &tank, 0, AirborneHost | ShipHost));
    // The plane stands directly on the ship, so no flying host lies between them. For the tank
    // there is one, the plane, which is also what FindHostFor returns.
    EXPECT_FALSE(CanHostThroughChain(ship, &plane, 0, AirborneHost));
    EXPECT_EQ(FindHostFor(ship, 0, tank), &plane);
    tank.ProductionCost = 5;
    plane.ProductionCost = 10;
    // The cost runs down the whole chain: each of the two planes costs 10 and brings a tank for 5,
    // which makes 30. The ship itself was given no cost.
    EXPECT_FLOAT_EQ(GetTotalProductionCost(ship, 0), 2 * (10 + 5));
}
