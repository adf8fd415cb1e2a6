/*
 * Checks in a single world whom units fire at, how attacks are noted and how long orders take. The
 * fixture puts players 0 and 1 at war, neither run by the computer, with all technology
 * researched. Some tests let ticks pass and look at damage, missiles or beams, while others call
 * one function directly on units arranged by hand. Weapons are loaded from a type's first
 * configuration, and distances in kilometres are turned into map coordinates.
 */
#include <functional>
#include <set>

#include "moving_units.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/values.h"
#include "state/technology.h"
#include "state/units/unit_group.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/schedule.h"
#include "units/damage/unit_damage.h"
#include "units/deferred_commands.h"
#include "units/hosting/hosting.h"
#include "units/tick/reactions.h"
#include "units/traversal.h"
#include "units/unit_group.h"

class Engagement : public MovingUnits {
  protected:
    Engagement() {
        world.tick = 1000;
        PlayerTable[0].AI = PlayerTable[1].AI = false;
        SetRelation(RelationWar);
        for (Technology* technology : Technologies.all)
            for (auto& half : technology->progress) half.fill(technology->points);
        // Comes after the technologies are completed, so that the projected values take them into
        // account.
        RecomputeProjectedValues(-1);
    }
    // Each player keeps his own view of the other, so both have to be set alike.
    void SetRelation(int relation) { world.players[0].Relations[1] = world.players[1].Relations[0] = relation; }
    // The configuration has to be chosen before the missiles, which are derived from it.
    Unit& AddArmed(const char* type, int owner, float x, float y) {
        Unit& unit = Add(type, owner, x, y);
        unit.ConfigUsed = &unit.Type->WeaponConfigs.front();
        unit.Missiles = GetMissilesForUnit(*unit.ConfigUsed, unit);
        return unit;
    }
    // The map is 1 wide and stands for 40,960 km, so 15 km is about 0.00037.
    static float MapX(float km) { return km / 40960; }
};

// The same two tanks first stand side by side as partners without harm, then fight once they are
// at war, which shows that the relation decides it.
TEST_F(Engagement, UnitsFightEnemiesInRangeWithoutOrders) {
    Unit& tank = AddArmed("Tank", 0, 0.3f, 0.35f);
    Unit& enemy = Add("Tank", 1, 0.3f + MapX(15), 0.35f);
    const float unhurt = enemy.power;
    SetRelation(RelationPartnership);
    Tick(400);
    EXPECT_EQ(enemy.power, unhurt);
    SetRelation(RelationWar);
    // The relation was changed between ticks, so the enemy's contacts are reset for the new one to
    // take effect.
    ResetContacts(enemy);
    for (int i = 0; i < 8000 && enemy.power > 0; i++) Tick();
    EXPECT_LE(enemy.power, 0);
    EXPECT_EQ(enemy.DestroyedByThisUnit, &tank);
    // The tank must have fought by itself, without an attack order being written for it.
    EXPECT_TRUE(tank.CurrentOrder.empty());
}

TEST_F(Engagement, AShipFiresAtMissilesThatComeForIt) {
    Unit& boat = AddArmed("MissileBoat", 1, 0.1f, 0.5f);
    Unit& frigate = AddArmed("Frigate", 0, 0.1f + MapX(90), 0.5f);
    const MissileType* sam = FindMissileTypeByName("ShortSam", true);
    // Looks for a flying missile of the short-range type, or returns the end of the list. It is
    // asked anew each tick because the frigate fires only after the boat has.
    auto findInterceptor = [&] {
        return std::ranges::find(world.missiles, sam, [](const UnitNode& node) { return node.unit->MissileType; });
    };
    for (int i = 0; i < 4000 && findInterceptor() == world.missiles.end(); i++) Tick();
    ASSERT_NE(findInterceptor(), world.missiles.end());
    const Unit& interceptor = *findInterceptor()->unit;
    EXPECT_EQ(interceptor.Owner, frigate.Owner);
    const Unit* threat = GetAttackTarget(interceptor);
    // The target must itself be a missile: a frigate that fired at the boat would not pass.
    ASSERT_TRUE(threat && threat->MissileType);
    EXPECT_EQ(threat->Owner, boat.Owner);
}

// The same shot is tried to the east, west, south and north, so that a turn to either side and
// straight back is covered.
TEST_F(Engagement, ACruiseMissileComesRoundToWhateverSideItsTargetIsOn) {
    constexpr float Near = 70;
    for (const Vec2& side : {Vec2{Near, 0}, Vec2{-Near, 0}, Vec2{0, Near}, Vec2{0, -Near}}) {
        Unit& cruiser = AddArmed("Cruiser", 0, 0.1f, 0.5f);
        // With the other weapons gone, only a cruise missile can do the damage that is measured.
        std::erase_if(cruiser.Missiles,
                      [](const MissileLoadEntry& entry) { return entry.type->Name != "CruiseMissile"; });
        // The map is as high as it is wide in coordinates but covers half the distance, hence the
        // factor 2: 70 km are about 0.0017 across and 0.0034 down.
        Unit& target = Add("SupplyShip", 1, 0.1f + MapX(side.x), 0.5f + 2 * MapX(side.y));
        const float unhurt = target.power;
        GiveOrder(cruiser, InitUnitOrder(otAttack, target.Position, &target), false);
        for (int i = 0; i < 1000 && target.power == unhurt; i++) Tick();
        EXPECT_LT(target.power, unhurt) << side.x << " km east, " << side.y << " south";
        // Removes both ships, so that the next round, which uses the same spot for its cruiser,
        // isn't disturbed by them.
        cruiser.power = target.power = -1;
        Tick(10);
    }
}

TEST_F(Engagement, AWeaponFiresByItselfOnlyWhenNothingSpeaksAgainstIt) {
    struct Case {
        const char* name;
        std::function<void(Unit& tank, Unit& enemy)> arrange;
        bool fires = false;
    };
    // Each case departs from one arrangement in which the tank would fire. Cases that don't say
    // otherwise expect no shot.
    const Case cases[] = {
        {"in range", [](Unit&, Unit&) {}, true},
        {"unseen", [](Unit&, Unit& enemy) { enemy.Visibility[0].vis = 0; }},
        {"too far", [](Unit&, Unit& enemy) { enemy.Position.SetFromMapCoords(0.3f + MapX(200), 0.35f); }},
        {"empty", [](Unit& tank, Unit&) { tank.Missiles[0].Count = 0; }},
        {"needed for an order", [&](Unit& tank, Unit&) { tank.Missiles[0].ReservedTick = int32_t(world.tick); }},
        {"only in answer",
         [](Unit& tank, Unit&) { tank.Missiles[0].AutoEngage = MissileLoadEntry::EngageWhenAttacked; }},
        {"in answer",
         [](Unit& tank, Unit& enemy) {
             tank.Missiles[0].AutoEngage = MissileLoadEntry::EngageWhenAttacked;
             NoteAttacker(tank, enemy, &tank);
         },
         true},
        {"not yet active",
         [](Unit& tank, Unit&) {
             tank.Delays = {{WeaponDelay::WeaponKey(0), 1, WeaponDelay::Activation}};
         }},
    };
    for (const Case& c : cases) {
        Unit& tank = AddArmed("Tank", 0, 0.3f, 0.35f);
        Unit& enemy = Add("Tank", 1, 0.3f + MapX(15), 0.35f);
        enemy.Visibility[0].vis = 1;
        enemy.Visibility[0].precise = true;
        // Runs after the enemy has been made visible, so that a case can take that back.
        c.arrange(tank, enemy);
        const int loaded = tank.Missiles[0].Count;
        EXPECT_EQ(FireAt(tank, enemy, true, false), c.fires) << c.name;
        // The truth value counts as 0 or 1: a shot uses up one round, a refusal none.
        EXPECT_EQ(tank.Missiles[0].Count, loaded - c.fires) << c.name;
        if (!c.fires) continue;
        // No tick passes between the calls, so the second shot completes the salvo and the third
        // is refused.
        EXPECT_TRUE(FireAt(tank, enemy, true, false));
        EXPECT_FALSE(FireAt(tank, enemy, true, false)) << "a salvo is two shots";
    }
}

// The two satellites are 300 km apart at the same height, so only the flag differs between the two
// checks.
TEST_F(Engagement, ALaserIsSparedForMissilesWhenItsSatelliteIsToldToLeaveOthersAlone) {
    Unit& killer = AddArmed("KillerSatellite", 0, 0.3f, 0.35f);
    Unit& spy = Add("SpySatellite", 1, 0.3f + MapX(300), 0.35f);
    killer.Position.height = spy.Position.height = 800;
    auto fires = [&] {
        for (int i = 0; i < 400 && world.beams.empty(); i++) Tick();
        return !world.beams.empty();
    };
    // The forbidden case has to come first: a beam already in world.beams would make fires return
    // true at once.
    killer.AutoFlags = AllAutoFlags & ~AutoAttackSatellites;
    EXPECT_FALSE(fires());
    killer.AutoFlags = AllAutoFlags;
    EXPECT_TRUE(fires());
}

// One order of the leader against one target must count for both groups, but a human player learns
// only of attackers he knows.
TEST_F(Engagement, AnAttackOnOneOfAGroupIsAnAttackOnAllByAllWhoAreKnown) {
    auto addGroup = [&](int owner, float x) {
        Unit& leader = Add("Tank", owner, x, 0.35f);
        Unit& follower = Add("Tank", owner, x, 0.36f);
        follower.CurrentOrder = {InitUnitOrder(otFollow, leader.Position, &leader)};
        // The group arises from the follower's order, so it can be built only after that order is
        // set.
        RebuildUnitGroups(owner);
        return std::pair(&leader, &follower);
    };
    auto [leader, follower] = addGroup(0, 0.3f);
    auto [target, escort] = addGroup(1, 0.4f);
    auto attackersOf = [&](const Unit* unit) {
        RegisterAttacks(*leader, UnitWalk());
        std::set<const Unit*> attackers;
        // The attack is registered anew at each call, and the insertion checks that nobody is
        // listed twice because of that.
        for (const UnitRefNode& node : unit->LastAttacked) EXPECT_TRUE(attackers.insert(node.unit).second);
        return attackers;
    };
    leader->CurrentOrder = {InitUnitOrder(otAttack, target->Position, target)};
    // Player 1 knows neither attacker yet. Then he knows the follower alone, and at last the
    // computer plays for him and both are listed, though the leader is still unknown.
    EXPECT_TRUE(attackersOf(escort).empty());
    follower->Visibility[1].ghost = true;
    EXPECT_EQ(attackersOf(escort), std::set<const Unit*>{follower});
    PlayerTable[1].AI = true;
    EXPECT_EQ(attackersOf(target), (std::set<const Unit*>{leader, follower}));
}

TEST_F(Engagement, AttackersAreRememberedOnlyWhileTheyAreInPlay) {
    Unit& tank = Add("Tank", 0, 0.3f, 0.35f);
    Unit& enemy = Add("Tank", 1, 0.4f, 0.35f);
    // Lets a tick pass before looking, since that is when attackers no longer in play are dropped.
    // Asking twice shows that one tick alone doesn't erase the memory.
    auto isRemembered = [&] {
        Tick();
        return !tank.LastAttacked.empty();
    };
    Tick(3);
    NoteAttacker(tank, enemy, &tank);
    EXPECT_TRUE(isRemembered());
    EXPECT_TRUE(isRemembered());
    Explode(enemy, false, {}, nullptr);
    EXPECT_FALSE(isRemembered());
    Tick(3);
    NoteAttacker(tank, enemy, &tank);  // its last shot hits after its end
    EXPECT_FALSE(isRemembered());
}

TEST_F(Engagement, AnAttackIsExpectedWhenTheWeaponHasReloaded) {
    Unit& tank = AddArmed("Tank", 0, 0.3f, 0.35f);
    Unit& enemy = Add("Tank", 1, 0.3f + MapX(15), 0.35f);
    enemy.Visibility[0].vis = 1;
    enemy.Visibility[0].precise = true;
    const UnitOrder attack = InitUnitOrder(otAttack, enemy.Position, &enemy);
    OrderList orders{attack, attack, attack};
    orders.push_back(InitUnitOrder(otWait, tank.Position));
    orders.back().compl_ = 0.501f;
    const int64_t reload = TimeToTicks(GetLaunchTime(tank.Missiles[0], &tank, &enemy));
    // The first two attacks form a salvo and need no waiting, the third has to wait for the
    // reload. The 200 ticks of the last order are its own and don't include the reload.
    EXPECT_EQ(EstimateOrderTimes(tank, orders), (std::vector<int64_t>{0, 0, reload, 200}));

    const GlobePoint goal(0.31f, 0.35f);
    tank.Route->SetStraight(tank.Position, goal);
    const int64_t way = EstimateOrderTimes(tank, {InitMoveOrder(goal)}).front();
    // Distance divided by speed gives the time, and TickTime turns it into ticks. Two ticks of
    // difference are allowed for rounding.
    EXPECT_NEAR(way, DistanceKmToLocation(tank, goal) / GetSpeed(tank) / TickTime, 2);
    // In a pause the unit has no way yet, but the map shows one.
    tank.QueuedRoutes.push_back(*tank.Route);
    // The queued copy was made before the unit's own route is reduced to nothing, so the same
    // estimate can now come only from the queue.
    tank.Route->SetStraight(tank.Position, tank.Position);
    EXPECT_EQ(EstimateOrderTimes(tank, {InitMoveOrder(goal)}).front(), way);
}

// The leader takes one place himself. If room were 4, there would be 6 members, of whom 3 may be
// told to board with him.
TEST_F(Engagement, AGroupFollowsItsLeaderAboardAsFarAsThereIsRoom) {
    Unit& ship = Add("LandingShip", 0, 0.25f, 0.35f);
    ship.Hosted.clear();
    Unit& leader = Add("Tank", 0, 0.25f + MapX(5), 0.35f);
    const int room = ship.Type->HangarMaxLoad / leader.Type->HangarSpaceRequired;
    std::vector<Unit*> members;
    for (int i = 0; i < room + 2; i++) {
        members.push_back(&Add("Tank", 0, leader.Position.mapX, 0.35f));
        members.back()->CurrentOrder = {InitUnitOrder(otFollow, leader.Position, &leader)};
    }
    Unit& other = Add("LandingShip", 0, 0.25f, 0.35f);
    Unit& boundElsewhere = Add("Tank", 0, leader.Position.mapX, 0.35f);
    boundElsewhere.CurrentOrder = {InitUnitOrder(otBoard, other.Position, &other),
                                   InitUnitOrder(otFollow, leader.Position, &leader)};
    RebuildUnitGroups(0);
    // Without this the last tank's being left out would prove nothing: it must belong to the group
    // and be passed over only for its earlier order to board another ship.
    ASSERT_EQ(boundElsewhere.Group, leader.Group);
    ship.CurrentOrder = {InitUnitOrder(otBoard, ship.Position, &leader)};
    HandOverGroupBoarding(leader, ship);
    // The members' orders are queued as commands and can't be seen in their lists until these are
    // applied.
    ApplyQueuedUnitCommands();
    EXPECT_FALSE(HasOrderOfKind(boundElsewhere, otBoard, &ship));
    EXPECT_EQ(std::ranges::count_if(members, [&](Unit* unit) { return HasOrderOfKind(*unit, otBoard, &ship); }),
              room - 1);
}
