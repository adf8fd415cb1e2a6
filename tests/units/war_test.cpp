/*
 * Plays scenes of war on the world map and checks what comes of orders, weapons, hosting, treaties
 * and news. A typical test places units, gives orders, lets Play run until a condition holds or a
 * limit is reached, and then judges the state. There are two worlds: headWorld, which is ahead and
 * decides, and referenceWorld, which follows and which most conditions read. A test that changes
 * state by hand therefore often does so in both, while one that changes only the deciding copy has
 * to play on until the other has caught up.
 */
#include "core/text/parser.h"
#include "effects/live_explosions.h"
#include "hud/hud_drawing.h"
#include "net/messages/events.h"
#include "net/messages/scripts.h"
#include "net/messages/sieges.h"
#include "net/messages/unit_orders.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "net/messages/unit_supply.h"
#include "players/economy/research_effects.h"
#include "players/land/ownership_jobs.h"
#include "players/offer_items.h"
#include "players/offers.h"
#include "players/vote_results.h"
#include "players/votes.h"
#include "rules/missiles/targeting.h"
#include "rules/technologies/registry.h"
#include "rules/units/hosting.h"
#include "seams/turns.h"
#include "session/head_world.h"
#include "session/journal/log.h"
#include "session/view/refusals.h"
#include "state/units/schedule.h"
#include "state/units/unit_group.h"
#include "state/units/unit_lookup.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/reach.h"
#include "units/orders/cursor.h"
#include "units/orders/forms.h"
#include "units/placement.h"
#include "units/sieges/siege.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/watched_war.h"
#include "warplan/plan_timing.h"

namespace {

class War : public WatchedWar {
  protected:
    static bool IsSaid(const std::string& words) {
        // The log keeps its older entries, so news from an earlier step matches too. A test that
        // waits for the same words twice has to clear the log in between.
        return std::ranges::any_of(
            EventLog, [&](const EventLogEntry& entry) { return entry.text.find(words) != std::string::npos; });
    }
    // It ends with the first shot.
    void AttackInTheTimeThatIsTold(Unit& unit, const char* name) {
        Unit& city = *CityNamed(name).CityUnit.reference;
        // The estimate is made before the order is given, from the place where the unit stands
        // now. Asked later it would cover only the rest of the way.
        const int told = TimeToTicks(EstimateOrderTime(unit, InitUnitOrder(otAttack, city.Position, &city)));
        const int64_t start = referenceWorld->tick;
        Attack(unit, city);
        // A missile of whatever owner ends the wait, so nothing may be in flight when this is
        // called.
        EXPECT_TRUE(Play([&] { return !referenceWorld->missiles.empty(); }, 8000));
        // A tenth either way is allowed: if 3000 ticks are told, the shot may come after 2700 to
        // 3300.
        EXPECT_NEAR(double(referenceWorld->tick - start), told, 0.1 * told);
    }
};

bool LeadsOverLandOf(int owner, const Unit& unit) {
    // The unit is looked up again by its UID, because callers pass the copy of the reference world
    // while the route is read from the head world. That copy must have a route, as it is
    // dereferenced at once.
    const WorldScope scope(headWorld);
    const Route& way = *FindUnitByUID(unit.UID)->Route;
    EXPECT_FALSE(way.steps.empty());
    // The route is sampled at every 10 km from its start: one of 25 km is asked at 0, 10 and 20
    // km. PointAtLength takes radians along the globe, hence the conversions.
    for (float km = 0; km < way.total * KmPerRadian; km += 10) {
        Vec3 place;
        way.PointAtLength(km * RadiansPerKm, place);
        const GlobePoint point(place);
        if (GetTerritoryOwnerAt(point.mapX, point.mapY) == owner) return true;
    }
    return false;
}

// Looks only at what is in flight at this moment, so a test has to ask in each step of Play or it
// misses a shot that has already landed. The host is read only once the missile's name matches,
// and it must then be there.
bool Fires(const char* shooter, const char* missile) {
    return std::ranges::any_of(referenceWorld->missiles, [&](const UnitNode& node) {
        return node.unit->MissileType->Name == missile && node.unit->Host->Type->Name == shooter;
    });
}
int32_t PeopleOf(const char* city) { return CityNamed(city).Population.reference; }
// The list holds for the moment of the call: a warhead that has not yet separated from its missile
// isn't in it, nor is one that has fallen.
std::vector<const Unit*> ListWarheadsInFlight() {
    std::vector<const Unit*> found;
    for (const UnitNode& node : referenceWorld->missiles)
        if (node.unit->MissileType->Name == "NuclearWarhead") found.push_back(node.unit);
    return found;
}

TEST_F(War, ABaseSendsFightersAgainstADistantBomberAtHomeAndAtAnAlly) {
    // The partnership is made before the loop, so the second round tests the same defence at a
    // city that belongs to somebody else.
    SetRelationInBothWorlds(CityNamed("Cairo").Owner, RelationPartnership);
    Stock(enemy, "CruiseMissile", 32);
    for (const char* city : {"Madrid", "Cairo"}) {
        SCOPED_TRACE(city);
        Unit& bomber = Add("Bomber", enemy, Near(city, -40, 260));
        // The bomber flies 1960 km due west and so away from the base, which stands 200 km north
        // of where it starts.
        Move(bomber, Near(city, -2000, 260));
        Unit& base = AddReadyBase(Near(city, -40, 60));
        ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 100));
        // The two were 200 km apart at first. More than 190 km at the first launch shows that the
        // base did not wait for the bomber to come near.
        EXPECT_GT(DistanceKmToUnit(base, &bomber), 190);
        size_t most = 0;
        EXPECT_TRUE(Play(
            [&] {
                // Keeps the greatest number that was out at the same time. The size at the end
                // wouldn't tell, since the fighters may have begun to land.
                most = std::max(most, base.LaunchedHosted.size());
                for (const UnitRefNode& node : base.LaunchedHosted) EXPECT_EQ(node.unit->Type, Type("Fighter"));
                return !IsAlive(bomber);
            },
            3000));
        EXPECT_EQ(most, 2u);
        EXPECT_TRUE(Play([&] { return base.LaunchedHosted.empty(); }, 3000)) << "they come home";
        // A fighter that was lost would leave its place in the hangar free, so a full hangar shows
        // that both are back.
        EXPECT_FALSE(HasFreeHangarSpace(base));
    }
}

TEST_F(War, TheBombersOfAStrikePlanDropWhatTheyCarry) {
    Stock(LocalPlayer, "NuclearCruiseMissile", 16);
    Add("AirBase", LocalPlayer, Near("Moscow", -700, 100));
    // Sums over the cities that the enemy owns at the time of the call, so it has to be asked
    // again for the comparison and not kept.
    auto people = [&] {
        int64_t sum = 0;
        for (const auto& city : CurrentMap->Cities) sum += city->Owner == enemy ? city->Population.reference : 0;
        return sum;
    };
    const int64_t before = people();
    PlayerAISubPlan& plan = MakePlan({"AirBase"}, {"VirtualCity"});
    plan.SelectBestConfig = true;
    // The base lies about 707 km from Moscow (700 west and 100 south), just within this range.
    plan.MaxPlanRange = 800;
    Run(plan, PlayerAISubPlan::Restart);
    bool bombs = false, nuclear = false;
    Play(
        [&] {
            // The two kinds of weapon need not be in the air together, so each flag stays set once
            // its shot was seen. The result of Play isn't used: the three expectations below tell
            // which part was missing.
            bombs |= Fires("StealthBomber", "GuidedBomb");
            nuclear |= Fires("Bomber", "NuclearCruiseMissile");
            return bombs && nuclear && people() < before;
        },
        20000);
    EXPECT_TRUE(bombs);
    EXPECT_TRUE(nuclear);
    EXPECT_LT(people(), before);
}

TEST_F(War, NobodyGivesUpItsWeaponsForAStrikeWithMissilesThatOthersTook) {
    EmptyStockpile();
    Stock(LocalPlayer, "NuclearCruiseMissile", 4);  // a single bomber's load
    Unit& base = AddReadyBase(Near("Moscow", -2300, 100));
    PlayerAISubPlan& plan = MakePlan({"AirBase"}, {});
    // The target is set by hand to the one city, which is why the plan was made with an empty list
    // of target types.
    plan.Targets.Units = {CityNamed("Moscow").CityUnit.reference};
    plan.SelectBestConfig = true;
    Run(plan, PlayerAISubPlan::Restart);
    bool nuclear = false, unarmed = false;
    Play(
        [&] {
            nuclear |= Fires("Bomber", "NuclearCruiseMissile");
            // An aircraft that was sent out with nothing to drop shows up here as a bomber outside
            // the base without missiles. Play stops at the first one; when there is none it runs
            // to its limit, which is the outcome that the test wants.
            unarmed |= std::ranges::any_of(base.LaunchedHosted, [&](const UnitRefNode& out) {
                return out.unit->Type == Type("Bomber") && out.unit->Missiles.empty();
            });
            return unarmed;
        },
        12000);
    EXPECT_TRUE(nuclear);
    EXPECT_FALSE(unarmed);

    // The second half asks the same of vehicles. The trucks are placed while only tactical
    // missiles are in stock, and the chemical ones come afterwards, so the trucks have a load that
    // they could give up.
    EmptyStockpile();
    Stock(LocalPlayer, "TacticalMissile", 4);
    Unit* trucks[] = {&Add("MissileTruck", LocalPlayer, Near("Madrid", 20, 0)),
                      &Add("MissileTruck", LocalPlayer, Near("Madrid", -20, 0))};
    Stock(LocalPlayer, "ChemicalMissile", 2);
    Unit& target = Add("Infantry", enemy, Near("Madrid", 0, 150));
    for (Unit* truck : trucks) {
        ASSERT_FALSE(IsOutOfWeapons(*truck, true));
        UnitOrder order = InitUnitOrder(otAttack, target.Position, &target);
        // An order names the weapons by their number within the unit's type, not by a pointer, so
        // the config is found by name first and then turned into its number.
        order.ConfigID = uint8_t(GetWeaponConfigNumber(*truck->Type, FindWeaponConfig(*truck->Type, "Chemical")));
        GiveOrder(*truck, order, true);
    }
    Play(40);
    // Whatever the two chemical missiles are enough for, a truck that gets none of them must have
    // kept its former load.
    for (Unit* truck : trucks) EXPECT_FALSE(IsOutOfWeapons(*truck, true)) << truck->ConfigUsed->Name;
}

TEST_F(War, ABaseThatIsToldToAttackStrikesWithWhatItsBombersCarry) {
    Stock(LocalPlayer, "NuclearCruiseMissile", 16);
    Unit& base = AddReadyBase(Near("Moscow", -1500, 100));
    Unit& city = *CityNamed("Moscow").CityUnit.reference;
    WeaponConfig* nuclear = FindWeaponConfig(*Type("Bomber"), "Nuclear");
    RequestUnitWeaponConfig(base, Type("Bomber"), nuclear);
    // Gives the request time to take effect before the base is told to attack.
    Play(30);
    // The first round aims at the city itself. The second has no target unit, only a place 300 km
    // east of Moscow, and must be flown with the same weapons.
    for (Unit* target : {&city, static_cast<Unit*>(nullptr)}) {
        UnitOrder order = InitUnitOrder(otAttack, target ? city.Position : Near("Moscow", 300, 0), target);
        order.opt.once = true;
        order.ConfigID = uint8_t(GetWeaponConfigNumber(*Type("Bomber"), nuclear));
        // The work is done in the condition: the index goes up until it names the Bomber among the
        // types that the base hosts. The base's type must host Bombers, or there is no index to
        // stop at.
        while (GetNthHostedType(*base.Type, ++order.HostedTypeID) != Type("Bomber")) {
        }
        GiveOrder(base, order, true);
        ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 1000));
        EXPECT_TRUE(Play([] { return Fires("Bomber", "NuclearCruiseMissile"); }, 5000));
        // Everything must be back and nothing in the air before the next round. Otherwise what is
        // left of the first strike would satisfy the second round's conditions at once.
        ASSERT_TRUE(Play([&] { return base.LaunchedHosted.empty() && referenceWorld->missiles.empty(); }, 10000));
    }
}

TEST_F(War, ABaseAnswersItsAttackerWithoutItsNuclearBombers) {
    Stock(LocalPlayer, "NuclearBomb", 16);
    Unit& base = AddReadyBase(Near("Lisbon", 0, 60));
    RequestUnitWeaponConfig(base, Type("Bomber"), FindWeaponConfig(*Type("Bomber"), "Nuclear bombs"));
    Add("SupplyShip", LocalPlayer, Near("Lisbon", -110, 60));  // it sees the attacker
    // The cruiser is 200 km from the base but only 90 km from the supply ship.
    Unit& cruiser = Add("Cruiser", enemy, Near("Lisbon", -200, 60));
    Play(30);
    Attack(cruiser, base);
    EXPECT_TRUE(Play(
        [&] {
            // The check runs in each step, because a bomber might be out for a short time only.
            // HasFailure ends the wait at the first one, so the same failure isn't reported again
            // step after step.
            for (const UnitRefNode& node : base.LaunchedHosted) EXPECT_NE(node.unit->Type, Type("Bomber"));
            return HasFailure() || !IsAlive(cruiser);
        },
        3000));
}

TEST_F(War, ABomberThatHasLostItsBaseStrikesWhatItIsToldToBeforeWhatItAttacksByItself) {
    Stock(LocalPlayer, "NuclearBomb", 16);
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    RequestUnitWeaponConfig(base, Type("Bomber"), FindWeaponConfig(*Type("Bomber"), "Nuclear bombs"));
    Add("SupplyShip", LocalPlayer, AtSea(0));  // it sees the other one
    Add("SupplyShip", enemy, AtSea(-90));
    Play(30);
    Unit& bomber = *FindHostedUnitOfType(base, *Type("Bomber"), true);
    // The order names this one bomber and a place at sea but no target unit, so what the bomber
    // attacks on the way is its own choice.
    GiveOrder(base, InitTargetOrder(AtSea(900), &bomber, nullptr), true);
    // The bomber has to be outside before its base is destroyed.
    ASSERT_TRUE(Play([&] { return bomber.OnMap; }, 1000));
    RequestDestroy(base);
    // Here the bomber has found something to attack without being told. The orders that follow
    // must come before that attack in its list.
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(bomber, otAttack); }, 3000));

    std::vector<Unit*> told, targets;
    for (const char* name : {"Moscow", "Kyiv"}) {
        told.push_back(CityNamed(name).CityUnit.reference);
        Attack(bomber, *told.back());
        Play(30);
    }
    // Leaves out what the bomber took up by itself, so the list holds what it was told, in the
    // order in which it will strike. It must be Moscow and then Kyiv.
    for (const UnitOrder& order : bomber.CurrentOrder)
        if (!order.automatic) targets.push_back(order.target);
    EXPECT_EQ(targets, told);
    // The check above ignores the automatic orders. This one makes sure that none of them stands
    // before the first city.
    EXPECT_EQ(bomber.CurrentOrder.front().target, told.front());
}

TEST_F(War, ANewTypeOfAircraftTakesTheBestWeaponsOfItsDayInOldBasesToo) {
    // The order matters: the same array is used below to complete the research, so the bomb is
    // known by the time that the aircraft appears.
    Technology* order[] = {FindTechnologyByName("M_GuidedBomb", true), FindTechnologyByName("U_StealthBomber", true)};
    for (WorldState* world : {headWorld, referenceWorld}) {
        WorldScope scope(world);
        // Takes both technologies away again in both worlds, before the base is built. That makes
        // it a base from the time before the aircraft.
        for (Technology* technology : order) SetTechnologyProgress(*technology, LocalPlayer, 0);
    }
    const Unit& base = AddReadyBase(Near("Madrid", 130, 130));
    for (Technology* technology : order) {
        // The research is completed in the head world alone. The base is read from the reference
        // world, which gets the time to follow in Play(60).
        HeadWorldScope scope;
        CompleteResearch(*technology, LocalPlayer, false, false);
    }
    Play(60);
    EXPECT_EQ(GetHostedTypeConfig(base, *Type("StealthBomber"), false)->Name, "Guided bombs");
}

TEST_F(War, BombersWhoseBombsAreBannedStayAtTheirBaseUnlessTheyAreLaunched) {
    Unit& base = AddReadyBase(Near("Madrid", 130, 130));  // too far away for its other aircraft
    Unit& city = *CityNamed("Moscow").CityUnit.reference;
    for (const char* type : {"Bomber", "StealthBomber"}) {
        WeaponConfig* nuclear = FindWeaponConfig(*Type(type), "Nuclear");
        // The stock is filled with whatever missile the nuclear config names first, so the test
        // holds for both aircraft without naming their bombs.
        Stock(LocalPlayer, nuclear->Missiles.front().type->Name.c_str(), 16);
        RequestUnitWeaponConfig(base, Type(type), nuclear);
    }
    Play(30);
    // The result of the vote is applied directly and not through a vote, so it has to be done in
    // both worlds.
    auto ban = [](int ticks) {
        for (WorldState* world : {headWorld, referenceWorld}) {
            WorldScope scope(world);
            ApplyVoteResult(VoteLengthenNoNukes, ticks);
        }
    };
    ban(1500);
    Attack(base, city);
    // The ban lasts 1500 ticks and the wait stops at 1400, shortly before its end. The next wait,
    // of 1000, then reaches well past it.
    EXPECT_FALSE(Play([&] { return !base.LaunchedHosted.empty(); }, 1400));
    // While the attack is held back the base must be able to say why.
    EXPECT_NE(ExplainWait(base), "");
    EXPECT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 1000));
    // The player may have them there when the ban ends.
    ban(1500);
    Unit& bomber = *FindHostedUnitOfType(base, *Type("Bomber"), true);
    // This order names one bomber and is thus a launch, unlike the attack above, which left the
    // choice to the base. It must be in the air within 500, long before the new ban of 1500 ends.
    GiveOrder(base, InitTargetOrder(city.Position, &bomber, &city), true);
    EXPECT_TRUE(Play([&] { return bool(bomber.OnMap); }, 500));
}

// At sea a computer player's carrier can't change what all its fighters carry.
TEST_F(War, ACarrierArmsTheAircraftThatItSendsAsItIsTold) {
    Unit& carrier = Add("Carrier", LocalPlayer, Near("Madrid", -700, 0));
    Unit& tank = Add("Tank", enemy, Near("Madrid", -100, 0));
    UnitOrder order = InitUnitOrder(otAttack, tank.Position, &tank);
    order.opt.once = true;
    order.ConfigID = uint8_t(GetWeaponConfigNumber(*Type("Fighter"), FindWeaponConfig(*Type("Fighter"), "Strike")));
    // Together with the config this says which of the carrier's types is to fly and with what, so
    // the carrier's own setting for its fighters needn't change.
    order.HostedTypeID = GetHostedTypeOrdinal(*carrier.Type, Type("Fighter"));
    GiveOrder(carrier, order, true);
    EXPECT_TRUE(Play([&] { return Fires("Fighter", "AirToGroundMissile"); }, 3000));
    // A fighter that is still aboard must have kept its patrol weapons: the order arms those that
    // it sends and not the whole type.
    EXPECT_EQ(FindHostedUnitOfType(carrier, *Type("Fighter"), true)->ConfigUsed->Name, "Patrol") << "the others";
}

// Anti-ship missiles are as old as bombs.
TEST_F(War, AttackPlanesWithoutGuidedMissilesBombTroops) {
    for (WorldState* world : {headWorld, referenceWorld}) {
        WorldScope scope(world);
        // Done in both worlds and before the base exists, so that its planes are armed without the
        // guided missile from the start.
        SetTechnologyProgress(*FindTechnologyByName("M_AirToGroundMissile", true), LocalPlayer, 0);
    }
    Unit& base = AddReadyBase(Near("Moscow", -900, 100));
    const Unit& tank = Add("Tank", enemy, Near("Moscow", -600, 100));
    Unit& plane = *FindHostedUnitOfType(base, *Type("AttackPlane"), true);
    // The tank is held as const because the test only reads it, but an order takes a target that
    // can be changed.
    GiveOrder(base, InitTargetOrder(tank.Position, &plane, const_cast<Unit*>(&tank)), true);
    EXPECT_TRUE(Play([] { return Fires("AttackPlane", "Bombs"); }, 3000));
}

// A strike plan has them wait aboard until all its weapons hit together.
TEST_F(War, AircraftOfAStrikeStayAboardWhenTheirTargetIsGoneBeforeTheyLeave) {
    for (const bool isGone : {false, true}) {
        SCOPED_TRACE(isGone);
        // The two rounds are played 400 km apart, so what is left of the first doesn't mix with
        // the second.
        Unit& base = AddReadyBase(Near("Moscow", -900, isGone ? 100 : -300));
        Unit& tank = Add("Tank", enemy, Near("Moscow", -600, isGone ? 100 : -300));
        Unit& plane = *FindHostedUnitOfType(base, *Type("AttackPlane"), true);
        UnitOrder wait = InitUnitOrder(otWait, base.Position);
        // The length of a wait is given in time and not in ticks, so 200 ticks are converted.
        wait.compl_ = 200 * TickTime;
        UnitOrder strike = InitTargetOrder(tank.Position, &plane, &tank);
        strike.opt.beyondReturnRange = true;
        RequestUnitOrder(base, {wait, strike}, true);
        // The tank may only vanish once the wait has begun, or the strike would be called off
        // before the case that is tested here.
        ASSERT_TRUE(Play([&] { return HasOrderOfKind(base, otWait); }, 30));
        // Only the deciding copy is marked. The reference world learns of the tank's end while
        // Play runs.
        if (isGone) Deciding(tank).KillFlags |= EndsByOrder;
        // Reads as two cases: with its target there the plane must take off, and with the target
        // gone it must still be aboard after 1000. The tank's own state is checked next to make
        // sure that the right case was played.
        EXPECT_NE(Play([&] { return bool(plane.OnMap); }, 1000), isGone);
        EXPECT_NE(IsAlive(tank), isGone);
    }
}

// Silos and bases wait for who has farther to go.
TEST_F(War, AStrikeThatWaitsIsOverWhenItsOwnSideHasTakenTheCity) {
    City& city = CityNamed("Moscow");
    Unit& target = *city.CityUnit.reference;
    Unit& gun = Add("RocketArtillery", LocalPlayer, Near("Moscow", 60, 0));
    Unit& base = AddReadyBase(Near("Moscow", -900, 100));
    Unit& plane = *FindHostedUnitOfType(base, *Type("AttackPlane"), true);
    Add("Tank", LocalPlayer, Near("Moscow", 10, 0));
    // A negative value means that no siege is going on. The time of the fall, which is needed
    // below, can be asked only once there is one.
    ASSERT_TRUE(Play([&] { return target.BesiegedSince >= 0; }, 500));

    UnitOrder wait = InitUnitOrder(otWait, gun.Position);
    // Makes the wait end 600 ticks after the city falls. If it falls at tick 5000 and it is now
    // tick 500, the wait is 5100 ticks and ends at 5600.
    wait.compl_ = float(GetTickOfFall(target) - CurrentWorldTick() + 600) * TickTime;
    UnitOrder strike = InitUnitOrder(otAttack, city.Position, &target);
    UnitOrder launch = InitTargetOrder(city.Position, &plane, &target);
    // Sets one flag in each of two orders: wp in the gun's strike and beyondReturnRange in the
    // plane's launch.
    strike.wp = launch.opt.beyondReturnRange = true;
    RequestUnitOrder(gun, {wait, strike}, true);
    UnitOrder byHand = InitTargetOrder(city.Position, FindHostedUnitOfType(base, *Type("Bomber"), true), &target);
    byHand.opt.keepsStriking = true;
    // The base gets one wait followed by two launches, the second of them marked to keep striking.
    // Neither may be flown once the city is taken.
    RequestUnitOrder(base, {wait, launch, byHand}, true);
    ASSERT_TRUE(Play([&] { return city.ToldAsTaken.reference; }, 7000));
    // The city counts as taken although its owner on the map is still the enemy. A strike that
    // looked at the owner alone would go ahead, and that is the case that this test needs.
    ASSERT_EQ(city.Owner, enemy);  // the region stands
    // Both must still be waiting, so that the end of the strike is decided after the city was
    // taken and not before.
    ASSERT_TRUE(HasOrderOfKind(gun, otWait) && HasOrderOfKind(base, otWait));
    auto isStruckFrom = [&](const UnitRefNode& away) { return HasOrderOfKind(*away.unit, otAttack, &target); };
    // The limit of 2000 reaches far beyond the 600 ticks that the waits still have to run, so a
    // strike that was merely late would be seen.
    EXPECT_FALSE(Play(
        [&] {
            return Fires("RocketArtillery", "RocketSalvo") || std::ranges::any_of(base.LaunchedHosted, isStruckFrom);
        },
        2000));
    EXPECT_TRUE(gun.CurrentOrder.empty() && base.CurrentOrder.empty());

    Attack(gun, target);  // who asks for it now means it
    EXPECT_TRUE(Play([&] { return Fires("RocketArtillery", "RocketSalvo"); }, 1500));
}

TEST_F(War, AnAircraftWaitsNoLongerThanItIsTold) {
    Unit& fighter = Add("Fighter", LocalPlayer, Near("Madrid", 100, 0));
    UnitOrder wait = InitUnitOrder(otWait, fighter.Position);
    wait.compl_ = 100 * TickTime;
    GiveOrder(fighter, wait, true);
    // Counting starts when the wait is in force and not when it was ordered, so the time that the
    // order takes to arrive isn't counted as waiting.
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(fighter, otWait); }, 30));
    const int64_t begin = referenceWorld->tick;
    ASSERT_TRUE(Play([&] { return !HasOrderOfKind(fighter, otWait); }, 300));
    EXPECT_NEAR(referenceWorld->tick - begin, 100, 3);
}

// The ship finds the place empty where it last saw its target, which then comes back into sight.
TEST_F(War, AShipThatLostItsTargetAttacksAgainWhenItShowsUpSoon) {
    const int neutral = CityNamed("Cairo").Owner;
    SetRelationInBothWorlds(neutral, RelationPeace);
    const struct {
        // How long the target stays away. It also serves as the name of the case and places it on
        // the sea, three km for each unit, so the values must differ: 200 and 210 are played 30 km
        // apart.
        int hidden;
        float goesKm;  // when it is sent away
        bool resumes;
        int owner = -1;
        const char *ship = "Frigate", *target = "SupplyShip";
    } cases[] = {{200, 0, true, enemy},
                 {210, 500, false, enemy},
                 {240, 10, false, enemy},  // and has arrived
                 {450, 0, false, enemy},
                 {220, 0, true, enemy, "Destroyer", "MissileSubmarine"},  // ships spare it unless told to attack
                 {230, 0, false, neutral}};                               // nor does one begin a war by itself
    // With the ship staying where it is, 200 and 220 are short enough to resume and 450 is too
    // long. The cases that move the ship show that a new order ends its interest even within that
    // time.
    for (const auto& [hidden, goesKm, resumes, owner, shipType, targetType] : cases) {
        SCOPED_TRACE(hidden);
        Unit& ship = Add(shipType, LocalPlayer, AtSea(0, float(hidden) * 3));
        Unit& target = Add(targetType, owner, AtSea(120, float(hidden) * 3));
        // The cases in which the ship is sent away have a second ship that follows it. The group
        // must neither take up the old attack nor send its other member.
        Unit* escort = goesKm > 0 ? &Add(shipType, LocalPlayer, ship.Position) : nullptr;
        if (escort) GiveOrder(*escort, InitUnitOrder(otFollow, ship.Position, &ship), true);
        ASSERT_TRUE(Play([&] { return target.Visibility[LocalPlayer].vis && (!escort || escort->Group); }, 200));
        Attack(ship, target);
        ASSERT_TRUE(Play([&] { return HasOrderOfKind(escort ? *escort : ship, otAttack); }, 30));
        // Moves the target by hand in both worlds. The head world is first rolled back to the tick
        // of the reference world, so both copies are changed at the same moment. The old place is
        // remembered and the sight of it cleared, as if it had slipped away. The watch starts
        // afresh, since the jump is none of the game's own doing.
        auto putAt = [&](const GlobePoint& place) {
            RollbackHeadWorld(referenceWorld->tick);
            for (Unit* unit : {&target, &Deciding(target)}) {
                RememberPlace(unit->Visibility[LocalPlayer], *unit);
                unit->Visibility[LocalPlayer].vis = 0;
                unit->Position = place;
            }
            watch = {};
        };
        // This has to be a copy: putAt changes the target's position, and the old place is needed
        // to bring it back.
        const GlobePoint seenAt = target.Position;
        putAt(AtSea(-1000, float(hidden) * 3));
        // The ship has given up by itself. The attack that may follow is then a new one and not
        // the rest of the old.
        ASSERT_TRUE(Play([&] { return ship.CurrentOrder.empty(); }, 100));
        EXPECT_FALSE(target.Visibility[LocalPlayer].ghost);
        auto tellsOfEscape = [](const EventLogEntry& entry) {
            return entry.code == OrdersDoneEvent && entry.about.value == TargetEscaped;
        };
        EXPECT_TRUE(Play([&] { return std::ranges::any_of(EventLog, tellsOfEscape); }, 30));
        // At 500 km the ship is still under way when the target comes back, and at 10 km it has no
        // order left. In neither case may it turn round.
        if (goesKm > 0) Move(ship, AtSea(-goesKm, float(hidden) * 3));
        Play(hidden);
        putAt(seenAt);
        ASSERT_TRUE(Play([&] { return target.Visibility[LocalPlayer].vis; }, 100));
        Play(2);
        EXPECT_EQ(HasOrderOfKind(ship, otAttack, &target), resumes);
        EXPECT_TRUE(!escort || !HasOrderOfKind(*escort, otAttack)) << "it goes along";
        EXPECT_TRUE(target.Visibility[LocalPlayer].rattack.empty());
        // The fight is played to its end only where it is resumed; in the other cases the left
        // side already decides.
        EXPECT_TRUE(!resumes || Play([&] { return !IsAlive(target); }, 4000));
        EXPECT_FALSE(IsAtWarWith(neutral, LocalPlayer));
    }
}

// When more of the enemy's ships come into sight the fleet shares them out.
TEST_F(War, WhatOneOfAFleetIsToldHoldsWhateverTheOthersAttack) {
    auto follow = [](Unit& unit, Unit& leader) {
        GiveOrder(unit, InitUnitOrder(otFollow, leader.Position, &leader), true);
    };
    Unit &flagship = Add("Destroyer", LocalPlayer, AtSea(0)), &first = Add("Frigate", LocalPlayer, AtSea(0, 30)),
         &second = Add("Frigate", LocalPlayer, AtSea(0, -30)), &supplies = Add("SupplyShip", LocalPlayer, AtSea(30));
    for (Unit* unit : {&first, &second, &supplies}) follow(*unit, flagship);
    Add("SupplyShip", LocalPlayer, AtSea(-1000));  // on the lookout
    Unit &target = Add("SupplyShip", enemy, AtSea(-1100)), &loner = Add("SupplyShip", enemy, AtSea(-1150));
    Unit* others[] = {&Add("SupplyShip", enemy, AtSea(-1100, -430)), &Add("SupplyShip", enemy, AtSea(-1100, 430))};
    ASSERT_TRUE(Play([&] { return supplies.Group && target.Visibility[LocalPlayer].vis; }, 200));
    // Brings one more enemy into sight by letting it follow the target that is already seen. An
    // ASSERT in here leaves only this lambda and not the test, so the checks after the call still
    // run.
    auto seeNext = [&](Unit& other) {
        ASSERT_FALSE(other.Visibility[LocalPlayer].vis);
        follow(other, target);
        ASSERT_TRUE(Play([&] { return other.Visibility[LocalPlayer].vis; }, 1000));
        Play(5);
    };
    auto listAttackers = [&] {
        // The places stand for the flagship, the first and the second frigate and the supply ship,
        // in this order. {false, true, false, false} means that only the first frigate attacks.
        std::vector<bool> attack;
        for (const Unit* unit : {&flagship, &first, &second, &supplies})
            attack.push_back(HasOrderOfKind(*unit, otAttack));
        return attack;
    };
    ClearEventLog();
    Attack(first, target);
    seeNext(*others[0]);
    EXPECT_EQ(listAttackers(), (std::vector{false, true, false, false})) << "nobody else was sent";

    Attack(flagship, target);
    Play(30);
    // What the flagship is told goes for the frigates that follow it as well, but not for the
    // supply ship.
    EXPECT_EQ(listAttackers(), (std::vector{true, true, true, false}));
    // From here on the two frigates have orders of their own, one to attack another ship and one
    // to sail away. The next sighting makes the fleet share out its targets again and must leave
    // both orders alone.
    Attack(first, loner);
    Move(second, AtSea(400));
    seeNext(*others[1]);
    EXPECT_EQ(listAttackers(), (std::vector{true, true, false, false}));
    EXPECT_TRUE(HasOrderOfKind(first, otAttack, &loner));
    EXPECT_TRUE(HasOrderOfKind(second, otGoto));
    for (const EventLogEntry& entry : EventLog)
        EXPECT_NE(entry.about.unit, &supplies) << "it has no weapons to run out of";
}

// Where the raster, which is coarser than the ways, takes a cell on the way for land.
TEST_F(War, AShipComesRoundTheWestEndOfCuba) {
    // Turns degrees into map coordinates, where 0.5 is the equator or the prime meridian. 20.6
    // north and 83.3 west become about 0.269 across and 0.386 down.
    auto at = [](float north, float west) { return GlobePoint(0.5f - west / 360, 0.5f - north / 180); };
    Unit& ship = Add("Frigate", LocalPlayer, at(20.6f, 83.3f));
    const GlobePoint havana = at(23.35f, 82.4f);
    Move(ship, havana);
    EXPECT_TRUE(Play([&] { return DistanceKmToLocation(ship, havana) < 1; }, 12000));
}

TEST_F(War, TroopsLandOnIslandsFromAllSides) {
    for (const char* city : {"Port Louis", "Zamboanga", "Nicosia"}) {
        const int owner = CityNamed(city).Owner;
        for (const auto& [east, south] : {std::pair(0, -250), {250, 0}, {0, 250}, {-250, 0}}) {
            const GlobePoint place = Near(city, float(east), float(south));
            // A side on which there is land 250 km from the city can't hold the ship and is left
            // out.
            if (!IsWaterAt(place.mapX, place.mapY)) continue;
            Unit& ship = Add("LandingShip", owner, place);
            Unit* tank = NewUnit(Type("Tank"), owner, nullptr);
            // The tank is only a pattern for the request and is freed right after it. The one that
            // arrives in the hold is another unit, so the test waits for the ship's guest and
            // doesn't use this pointer again.
            PrepareUnitWithoutReserve(*tank, nullptr, place.mapX, place.mapY);
            RequestCreate(*tank, &ship, false);
            FreeUnit(tank);
            ASSERT_TRUE(Play([&] { return !ship.Hosted.empty(); }, 100));
            Route way;
            EXPECT_FALSE(
                BuildOrderAtCursor(ship, CityNamed(city).Position, CommandLaunchFirst, nullptr, way, {}).empty())
                << city << " from " << east << ", " << south;
        }
    }
}

TEST_F(War, APersonsNationDeclaresNoWarByItself) {
    const int visitor = CityNamed("Cairo").Owner;
    SetRelationInBothWorlds(visitor, RelationPeace);
    Add("Tank", LocalPlayer, Near("Madrid", 100, 100));
    Add("SupplyColumn", visitor, Near("Madrid", 110, 100));
    // Speeds the game up, so that 6000 ticks pass in fewer steps than the limit allows. The two
    // units stand 10 km apart all that time and have every occasion to start a war.
    TheSpeedDial->speeds.fill(4);
    Play([] { return referenceWorld->tick > 6000; }, 6000);
    EXPECT_FALSE(IsAtWarWith(LocalPlayer, visitor));
}

TEST_F(War, TheNewsOfALossNamesAnAttackerWhoFellBeforeHisShotHit) {
    const Unit& column = Add("SupplyColumn", LocalPlayer, Near("Madrid", 100, 100));
    const Unit& tank = Add("Tank", enemy, Near("Madrid", 130, 100));
    // Waits until the column is nearly destroyed and another shot is under way. That shot must be
    // the one that kills it.
    ASSERT_TRUE(Play([&] { return Deciding(column).power < 4 && !headWorld->missiles.empty(); }, 1000));
    {
        HeadWorldScope scope;
        // The attacker is destroyed in the head world. The reference world has to learn of it
        // before the shot lands, which the next two assertions make sure of.
        Explode(Deciding(tank), false, {}, nullptr);
    }
    ASSERT_TRUE(Play([&] { return !IsAlive(tank); }, 20));
    ASSERT_FALSE(referenceWorld->missiles.empty());
    RebuildHeadWorld();  // as in each pause
    EXPECT_TRUE(RunUntil([&] { return IsSaid("Hit by: " + PlayerTable[enemy].ResolvedName); }, 100));
}

TEST_F(War, TheNewsOfALossNamesTheWeaponWhenNobodySawTheAttacker) {
    Unit& boat = Add("LandingShip", LocalPlayer, AtSea(0));
    Attack(Add("AttackSubmarine", enemy, AtSea(30)), boat);
    EXPECT_TRUE(Play([] { return IsSaid("Hit by: "); }, 3000));
    // The news must say by what the boat was hit but may not give away whose submarine it was.
    EXPECT_FALSE(IsSaid("Hit by: " + PlayerTable[enemy].ResolvedName));
}

TEST_F(War, TheNewsOfALossNameTheWeaponThatHitHoweverTheAttackerIsArmed) {
    struct Case {
        // Without a load the killer keeps the weapons that it comes with. The load also sets the
        // distance below: 300 km for the bombers that have one and 30 km for the helicopter.
        const char *killer, *load, *lost, *weapon;
    };
    Add("Awacs", LocalPlayer, AtSea(0, 150));
    for (const char* weapon : {"NuclearBomb", "NuclearCruiseMissile"}) Stock(enemy, weapon, 16);
    for (const Case& hit : {Case{"Helicopter", nullptr, "AttackSubmarine", "DepthCharge"},
                            {"Bomber", "Nuclear bombs", "SupplyShip", "NuclearBomb"},
                            {"Bomber", "Nuclear", "SupplyShip", "NuclearCruiseMissile"}}) {
        Unit &lost = Add(hit.lost, LocalPlayer, AtSea(0)), &killer = Add(hit.killer, enemy, AtSea(hit.load ? 300 : 30));
        // The config is set directly and not by a request, so it is needed in both worlds, each
        // time on that world's own copy of the unit.
        if (hit.load)
            for (WorldState* world : {referenceWorld, headWorld}) {
                WorldScope scope(world);
                SetWeaponConfig(*FindUnitByUID(killer.UID), FindWeaponConfig(*killer.Type, hit.load), true, false);
            }
        Attack(killer, lost);
        // The killer and its weapon are searched for as one piece of text. Found apart they could
        // come from different news, such as that of the Bomber in the case before.
        const std::string words =
            ", " + hudkit::NameOf(*killer.Type) + ", " + hudkit::NameOf(*FindMissileTypeByName(hit.weapon, true));
        EXPECT_TRUE(Play([&] { return IsSaid(words); }, 3000)) << words;
    }
}

TEST_F(War, TheNewsOfALossSaysWhereAircraftComeFromOnceTheirBaseIsFound) {
    Unit& base = Add("AirBase", enemy, Near("Madrid", -40, 260));
    Add("Awacs", enemy, Near("Madrid", -40, 160));  // it shows the base its targets
    ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(base) == 0; }, 2000));
    // The first round is fought while the base is unknown. The tank that is placed at its end, 15
    // km from the base, finds it, and the second round then expects the news to name the place.
    for (const bool isFound : {false, true}) {
        Unit& column = Add("SupplyColumn", LocalPlayer, Near("Madrid", -40, 60));
        Play(40);
        Attack(base, column);
        // Without this the second round would be satisfied by the news of the first.
        ClearEventLog();
        EXPECT_TRUE(Play([] { return IsSaid("Hit by: "); }, 3000));
        EXPECT_EQ(IsSaid(", from "), isFound);
        Add("Tank", LocalPlayer, Near("Madrid", -40, 245));
        ASSERT_TRUE(Play([&] { return base.Visibility[LocalPlayer].ghost; }, 100));
    }
}

TEST_F(War, WhoseMissileHasDividedHearsWhatOfItWasIntercepted) {
    // Decoys are needed for the first of the two messages, and they must be known before the silos
    // get their missiles.
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        CompleteResearch(*FindTechnologyByName("W_Decoys", true), LocalPlayer, false, false);
    }
    Stock(enemy, "AbmInterceptor", 100);
    for (const float north : {0.f, 10.f, 20.f}) Add("InterceptorSite", enemy, Near("Moscow", 0, 300 - north));
    const Unit& site = Add("InterceptorSite", enemy, Near("Moscow", 0, 310));
    ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(site) == 0; }, 4000));
    // Eight silos fire at the same city, so that enough warheads and decoys arrive for some of
    // both kinds to be intercepted.
    for (const float east : {40.f, 50.f, 60.f, 70.f, 80.f, 90.f, 100.f, 110.f})
        Attack(Add("MissileSilo", LocalPlayer, Near("Madrid", east, 0)), *CityNamed("Moscow").CityUnit.reference);
    // The two messages may come in either order: while the first is awaited, the second stays in
    // the log and is found at once.
    for (const char* words : {"One of our decoys intercepted", "One of our warheads intercepted"})
        EXPECT_TRUE(Play([&] { return IsSaid(words); }, 6000)) << words;
}

TEST_F(War, AFrigateCoversAllThatSailWithHerAgainstBombers) {
    Unit& frigate = Add("Frigate", LocalPlayer, AtSea(0));
    std::vector<const Unit*> fleet;
    for (const UnitType* type : UnitTypes()) {
        // Takes the ships from the list of types and not by name, so a new kind of ship is tested
        // as well. What can't move can't follow and is left out.
        if (!IsShipClass(type->UnitClass) || type->Speed <= 0) continue;
        Unit& ship = Add(type->Name.c_str(), LocalPlayer, AtSea(20));
        GiveOrder(ship, InitUnitOrder(otFollow, frigate.Position, &frigate), true);
        fleet.push_back(&ship);
    }
    Play(2000);
    // The range depends on the target, so a bomber is placed far off just to ask how far the
    // frigate's own weapons reach against it.
    const float reach = EvaluateWeaponRange(frigate, &Add("Bomber", enemy, AtSea(1000)), OwnWeapons);
    for (const Unit* ship : fleet) EXPECT_LT(DistanceKmToUnit(*ship, &frigate), reach) << ship->Type->Name;
}

// The leader stands and fires while the faster member still closes in.
TEST_F(War, AGroupAttacksAlikeInBothWorlds) {
    Unit& leader = Add("Artillery", LocalPlayer, Near("Madrid", 100, 130));
    Unit& member = Add("Tank", LocalPlayer, Near("Madrid", 70, 130));
    Unit& target = Add("AirBase", enemy, Near("Madrid", 130, 130));
    GiveOrder(member, InitUnitOrder(otFollow, member.Position, &leader), true);
    ASSERT_TRUE(Play([&] { return member.Group && target.Visibility[LocalPlayer].vis; }, 200));
    Attack(leader, target);
    // This is the state that the test is about: the leader has stopped to fire, and the member has
    // the same attack but not yet its place.
    ASSERT_TRUE(Play(
        [&] { return HasOrderOfKind(leader, otAttack) && !IsUnderway(leader) && HasOrderOfKind(member, otAttack); },
        1000));
    const GlobePoint start = member.Position;
    Play(300);
    // If the member stood still merely because its leader does, it would not have got more than a
    // km further.
    EXPECT_GT(DistanceKmToLocation(member, start), 1);
}

TEST_F(War, StrikesThatAreAddedWhileTheFirstIsFlownAreFlownOnceEach) {
    Unit& gun = Add("Artillery", LocalPlayer, Near("Madrid", 100, 130));
    auto strike = [&](const GlobePoint& place) {
        UnitOrder order = InitUnitOrder(otAttack, place);
        // The first flag adds the strike to those that are already ordered, and the second lets it
        // be flown a single time.
        order.opt.joinsAttacks = order.opt.once = true;
        GiveOrder(gun, order, true);
    };
    // Remembers by UID where each missile was aimed when it was first seen. Emplace leaves an
    // entry alone that is already there, so a missile that is seen in many steps counts once.
    std::map<uint32_t, GlobePoint> aims;
    auto note = [&] {
        for (const UnitNode& node : headWorld->missiles)
            if (!node.unit->CurrentOrder.empty()) aims.emplace(node.unit->UID, node.unit->CurrentOrder.front().point);
        return !aims.empty();
    };
    const GlobePoint first = Near("Madrid", 120, 130), second = Near("Madrid", 100, 150);
    strike(first);
    ASSERT_TRUE(Play(note, 1000));
    // The number of missiles that were seen at the first shot. The same number must be found at
    // the first place in the end, since more would mean that the strike was flown again.
    const size_t salvo = aims.size();
    ASSERT_TRUE(HasOrderOfKind(gun, otAttack)) << "the screen shows it still";
    strike(second);
    // The comma returns false, so Play runs for its whole length and each step is noted.
    Play([&] { return note(), false; }, 1500);
    auto countAt = [&](const GlobePoint& place) {
        // The distance is in radians, so this counts the aims that lie within 1 km of the place.
        return std::ranges::count_if(aims,
                                     [&](const auto& aim) { return aim.second.DistanceTo(place) < RadiansPerKm; });
    };
    EXPECT_EQ(countAt(first), ssize_t(salvo));
    EXPECT_GT(countAt(second), 0);
}

TEST_F(War, TheLastMissileInStockIsLoadedInBothWorlds) {
    // Leaves nothing in stock in either world, so the one missile added next is the last in both.
    for (WorldState* world : {referenceWorld, headWorld}) world->players[size_t(LocalPlayer)].AvailableMissiles.clear();
    Stock(LocalPlayer, "IntercontinentalMissile", 1);
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    Play(40);
    EXPECT_FALSE(silo.Missiles.empty());
}

TEST_F(War, ASiloReplacesWhatItHasFired) {
    Stock(LocalPlayer, "IntercontinentalMissile", 30);
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    Play(40);
    ASSERT_FALSE(silo.Missiles.empty());
    // What a full load is gets measured and not assumed, after the silo had time to load.
    const int full = silo.Missiles.front().Count;
    Attack(silo, *CityNamed("Moscow").CityUnit.reference);
    ASSERT_TRUE(Play([] { return !referenceWorld->missiles.empty(); }, 3000));
    // The silo has a short time to reload from the stock, which holds plenty. Its load must then
    // be as large as before the shot.
    Play(20);
    EXPECT_EQ(silo.Missiles.front().Count, full);
}

TEST_F(War, WhoIsAskedToWithdrawHasToKeepOut) {
    RequestForceWithdraw(enemy, LocalPlayer);
    Play(40);
    for (const WorldState* world : {referenceWorld, headWorld}) {
        EXPECT_GT(world->players[enemy].ForceWithdrawTick[LocalPlayer], 0);
        // The demand goes one way: who makes it must not be told to leave as well.
        EXPECT_LE(world->players[LocalPlayer].ForceWithdrawTick[enemy], 0);
    }
}

TEST_F(War, WhoExchangesLandLeavesWhatHeGave) {
    SetRelationInBothWorlds(enemy, RelationPeace);
    const int madrid = CityNamed("Madrid").RegionIndex, moscow = CityNamed("Moscow").RegionIndex;
    ApplyOffer(MakeOffer(LocalPlayer, enemy, {{OfferTerritory, madrid}}, {{OfferTerritory, moscow}}));
    ASSERT_TRUE(Play([&] { return GetRegionByIndex(moscow)->Owner == LocalPlayer; }, 300));
    Play(20);
    // In an exchange each side has given something away, so both are told to leave the other's
    // land.
    for (auto [player, other] : {std::pair(enemy, LocalPlayer), {LocalPlayer, enemy}})
        EXPECT_GT(headWorld->players[player].ForceWithdrawTick[other], 0) << player;
}

TEST_F(War, WhoGivesLandInWarLeavesThatLandAlone) {
    const int madrid = CityNamed("Madrid").RegionIndex;
    const Unit& invader = Add("Tank", LocalPlayer, Near("Moscow", 100, 0));
    const Unit& garrison = Add("Tank", LocalPlayer, Near("Madrid", 60, 0));
    Play(30);
    // These two checks fix where the tanks stand before the land changes hands: one in the region
    // that is given away, the other deep in enemy land that isn't part of the offer.
    ASSERT_EQ(GetRegionIndex(garrison), madrid);
    ASSERT_EQ(GetTerritoryOwner(invader), enemy);
    ApplyOffer(MakeOffer(LocalPlayer, enemy, {{OfferTerritory, madrid}}, {}));
    ASSERT_TRUE(Play([&] { return GetRegionByIndex(madrid)->Owner == enemy; }, 300));
    Play(60);
    // The gift ends nothing else in the war. The tank near Moscow gets no order to leave, while
    // the one near Madrid does.
    EXPECT_TRUE(invader.CurrentOrder.empty());
    EXPECT_FALSE(garrison.CurrentOrder.empty());
}

// The way from Vienna follows the Danube, which is the border.
TEST_F(War, TroopsGoRoundTheLandOfATreatyToTheirEnemy) {
    SetRelationInBothWorlds(CityNamed("Budapest").Owner, RelationWar);
    SetRelationInBothWorlds(enemy, RelationPeace);
    // The cease-fire is entered for both sides and in both worlds, since it is set by hand. A
    // million ticks outlast the 10000 that the march may take.
    for (WorldState* world : {referenceWorld, headWorld})
        world->players[LocalPlayer].CeaseFire[enemy] = world->players[enemy].CeaseFire[LocalPlayer] = 1'000'000;
    Unit& tank = Add("Tank", LocalPlayer, CityNamed("Vienna").Position);
    const GlobePoint& goal = CityNamed("Budapest").Position;
    Move(tank, goal);
    EXPECT_TRUE(Play([&] { return DistanceKmToLocation(tank, goal) < 50; }, 10000));
}

TEST_F(War, AnArmyUnderWayGoesRoundTheLandThatPeaceCloses) {
    for (const char* city : {"Belgrade", "Cairo"}) SetRelationInBothWorlds(CityNamed(city).Owner, RelationWar);
    Unit& mover = Add("Tank", LocalPlayer, Near("Berlin", 20, 0));
    Unit& attacker = Add("Tank", LocalPlayer, Near("Berlin", -20, 0));
    Unit& insider = Add("Tank", LocalPlayer, Near("Warsaw", -60, 0));
    GiveOrder(mover, {InitMoveOrder(CityNamed("Belgrade").Position), InitMoveOrder(CityNamed("Sofia").Position)}, true);
    Attack(attacker, *CityNamed("Belgrade").CityUnit.reference);
    Attack(insider, *CityNamed("Cairo").CityUnit.reference);
    Play(20);
    // Makes sure that the routes really cross the enemy's land before peace closes it. Otherwise
    // the checks below would pass with nothing changed.
    for (const Unit* unit : {&mover, &attacker, &insider}) ASSERT_TRUE(LeadsOverLandOf(enemy, *unit));
    ApplyOffer(MakeOffer(LocalPlayer, enemy, {}, {{OfferCeaseFire, 36000}}));
    Play(60);
    ASSERT_FALSE(IsAtWarWith(LocalPlayer, enemy));
    EXPECT_FALSE(LeadsOverLandOf(enemy, mover));
    EXPECT_FALSE(LeadsOverLandOf(enemy, attacker));
    // Only the way may change. Both destinations have to be kept, and the attacker keeps its
    // attack.
    EXPECT_EQ(mover.CurrentOrder.size(), 2u);
    EXPECT_TRUE(HasOrderOfKind(attacker, otAttack));
    // Who is inside goes on, also when the land behind it closes.
    EXPECT_TRUE(HasOrderOfKind(insider, otAttack));
    // The second cease-fire closes land behind the tank that is already inside. It must go on as
    // it did after the first.
    ApplyOffer(MakeOffer(LocalPlayer, CityNamed("Belgrade").Owner, {}, {{OfferCeaseFire, 36000}}));
    Play(60);
    EXPECT_TRUE(HasOrderOfKind(insider, otAttack));
}

TEST_F(War, AnArmyUnderWayGoesRoundLandThatFallsToAPartnerOfATreaty) {
    const int partner = CityNamed("Cairo").Owner, between = CityNamed("Kyiv").RegionIndex;
    // The order in the list matters: war is set first and then peace, so the two end up at peace
    // after a war.
    for (PlayerRelation relation : {RelationWar, RelationPeace}) SetRelationInBothWorlds(partner, relation);
    SetRelationInBothWorlds(CityNamed("Yerevan").Owner, RelationWar);
    Unit& tank = Add("Tank", LocalPlayer, CityNamed("Vienna").Position);
    Move(tank, CityNamed("Yerevan").Position);
    Play(20);
    QueueRegionOwnerChanges({{between, partner}}, false);
    ASSERT_TRUE(Play([&] { return GetRegionByIndex(between)->Owner == partner; }, 300));
    // Right after the region has changed hands the old route still leads through it. Within the
    // next 20 the tank must have found another.
    ASSERT_TRUE(LeadsOverLandOf(partner, tank));
    Play(20);
    EXPECT_FALSE(LeadsOverLandOf(partner, tank));
}

TEST_F(War, AMissileSplitsHarmlesslyAndTheViewGoesOnWithAWarhead) {
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    const int32_t people = PeopleOf("Moscow");
    Attack(silo, *CityNamed("Moscow").CityUnit.reference);
    ASSERT_TRUE(Play([] { return !referenceWorld->missiles.empty(); }, 3000));
    const Unit& carrier = *referenceWorld->missiles.front().unit;
    CurrentMap->CameraFollowMeUnitUID = int32_t(carrier.UID);
    ASSERT_TRUE(Play([&] { return !IsAlive(carrier); }, 5000));
    // Gives the view a moment to pass from the missile to one of the warheads.
    Play(2);
    // A cloud in either world would mean that the missile had exploded when it split.
    EXPECT_TRUE(referenceWorld->pollutionClouds.empty());
    EXPECT_TRUE(headWorld->pollutionClouds.empty());
    const Unit* followed = FindUnitByUID(uint32_t(CurrentMap->CameraFollowMeUnitUID));
    // The host of a warhead is the missile that carried it, and that is how the test knows that
    // the view follows one from this missile.
    EXPECT_TRUE(followed && IsAlive(*followed) && followed->Host == &carrier);
    EXPECT_TRUE(Play([&] { return PeopleOf("Moscow") < people; }, 5000));
}

void ResearchEverything() {
    // Sets the progress to the full number of points in both dimensions of the table. What is
    // derived from the progress is then computed anew, or it would still be that of the old state.
    for (Technology* technology : Technologies.all)
        for (auto& half : technology->progress) half.fill(technology->points);
    RecomputeProjectedValues(-1);
}

TEST_F(War, TheWarheadsOfAMissileStrikeNobodyWhoIsAtPeace) {
    ResearchEverything();
    const int neutral = CityNamed("Cairo").Owner;
    SetRelationInBothWorlds(neutral, RelationPeace);
    Add("RadarTruck", LocalPlayer, Near("Moscow", 0, 300));
    // The neutral columns stand 30 and 60 km to either side of the target, near enough to tempt
    // warheads that look for something to hit.
    for (const float east : {-60.f, -30.f, 30.f, 60.f}) Add("SupplyColumn", neutral, Near("Moscow", east, 380));
    Unit& target = Add("SupplyColumn", enemy, Near("Moscow", 0, 380));
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    ASSERT_TRUE(Play([&] { return target.Visibility[size_t(LocalPlayer)].vis; }, 100));
    Attack(silo, target);
    ASSERT_TRUE(Play([&] { return ListWarheadsInFlight().size() >= 3; }, 8000));
    for (const Unit* warhead : ListWarheadsInFlight()) {
        const Unit* aimed = warhead->CurrentOrder.front().target;
        // A warhead without a target unit falls on a place and is allowed. One that has a target
        // must have an enemy.
        EXPECT_TRUE(!aimed || aimed->Owner == enemy) << aimed->Type->Name;
    }
}

TEST_F(War, WhatIsFiredAtATankHitsItWhereItHasDrivenMeanwhile) {
    Stock(LocalPlayer, "TacticalMissile", 4);
    Stock(LocalPlayer, "GuidedBomb", 4);
    for (const auto& [name, config, away] :
         {std::tuple("MissileTruckReady", "Conventional", 250.f), {"StealthBomber", "Guided bombs", 150.f}}) {
        Unit& tank = Add("Tank", enemy, Near("Madrid", 0, 100));
        Add("Awacs", LocalPlayer, Near("Madrid", 20, 110));
        // The shooter stands north of the tank: the truck 250 km away and the bomber 150 km.
        Unit& shooter = Add(name, LocalPlayer, Near("Madrid", 0, 100 - away));
        RequestUnitWeaponConfig(shooter, nullptr, FindWeaponConfig(*shooter.Type, config));
        Play(30);
        // The tank drives straight away from the shooter, so a missile aimed at where it stood
        // would fall behind it.
        GiveOrder(tank, InitMoveOrder(Near("Madrid", 0, 400)), true);
        const float power = tank.power;
        Attack(shooter, tank);
        EXPECT_TRUE(Play([&] { return !IsAlive(tank) || tank.power < power; }, 1500)) << name;
    }
}

TEST_F(War, InterceptorsLeaveWarheadsAloneThatFallOnOthers) {
    ResearchEverything();
    const int neutral = CityNamed("Cairo").Owner;
    SetRelationInBothWorlds(neutral, RelationPeace);
    // The neutral goes first: it has the same interceptors and sees the same warheads but isn't
    // their target. The enemy then shows that the site does fire when it is.
    for (const int owner : {neutral, enemy}) {
        SCOPED_TRACE(owner);
        Stock(owner, "AbmInterceptor", 16);
        const Unit& site = Add("InterceptorSite", owner, Near("Moscow", 0, 300));
        ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(site) == 0; }, 4000));
        Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, owner == enemy ? 0 : 60));
        const int32_t people = PeopleOf("Moscow");
        bool seen = false, fires = false;
        Attack(silo, *CityNamed("Moscow").CityUnit.reference);
        Play(
            [&] {
                // Whether the owner saw a warhead is noted as well. Without this the neutral might
                // hold its fire merely because it had seen nothing.
                for (const Unit* warhead : ListWarheadsInFlight()) seen |= warhead->Visibility[size_t(owner)].vis != 0;
                // The comma updates the flag before the condition is judged. The round is over
                // when an interceptor flies or when the city is hit, after which none is to be
                // expected.
                return fires |= Fires("InterceptorSite", "AbmInterceptor"), fires || PeopleOf("Moscow") < people;
            },
            9000);
        EXPECT_TRUE(seen);
        EXPECT_EQ(fires, owner == enemy);
    }
}

TEST_F(War, InterceptorsMeetTheWarheadsThatFallTowardsThem) {
    Stock(enemy, "AbmInterceptor", 16);
    const Unit& site = Add("InterceptorSite", enemy, Near("Moscow", 0, 300));
    ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(site) == 0; }, 4000));
    Attack(Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0)), *CityNamed("Moscow").CityUnit.reference);
    // Holds for each interceptor the shortest distance that it has had to its warhead so far.
    std::map<uint32_t, float> nearest;
    float behind = 0;
    Play(
        [&] {
            bool fly = false;
            for (const UnitNode& node : referenceWorld->missiles) {
                const Unit* warhead = GetAttackTarget(*node.unit);
                if (node.unit->Host != &site || !warhead) continue;
                fly = true;
                const float apart = DistanceKm3DToLocation(*node.unit, warhead->Position);
                // try_emplace enters the distance of the first step and afterwards returns the
                // entry that is there. With distances of 80, 12 and 15 km the least is 12, and the
                // warhead has got 3 km away again.
                float& least = nearest.try_emplace(node.unit->UID, apart).first->second;
                least = std::min(least, apart);
                behind = std::max(behind, apart - least);
            }
            // The end needs all three: no interceptor of this site on its way to a warhead, at
            // least one that has flown, and no warhead left in the air.
            return !fly && !nearest.empty() && ListWarheadsInFlight().empty();
        },
        9000);
    // If few had flown, the small distance that is demanded next would prove little.
    EXPECT_GE(nearest.size(), 4u);
    EXPECT_LT(behind, 10) << "km that a warhead has got away from one that it had passed";
}

TEST_F(War, TheWarheadsOfAMissileSeekNobodyBesideAFriendsCity) {
    ResearchEverything();
    const int partner = CityNamed("Cairo").Owner;
    SetRelationInBothWorlds(partner, RelationPartnership);
    City& city = CityNamed("Minsk");
    // The city has to belong to the partner before the enemy's columns are placed there. That
    // makes it a friend's city with enemies around it.
    QueueRegionOwnerChange(city.RegionIndex, partner);
    ASSERT_TRUE(Play([&] { return city.Owner == partner; }, 2000));
    Add("RadarTruck", LocalPlayer, Near("Moscow", -250, 100));
    Add("RadarTruck", LocalPlayer, Near("Minsk", 0, 80));
    Unit& target = Add("SupplyColumn", enemy, Near("Moscow", -250, 0));
    std::vector<Unit*> besiegers;
    // Six columns within 5 km of each other would be the best target far and wide, if it weren't
    // for the city.
    for (const float east : {-3.f, -2.f, -1.f, 0.f, 1.f, 2.f})
        besiegers.push_back(&Add("SupplyColumn", enemy, Near("Minsk", east, 0)));
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    ASSERT_TRUE(Play([&] { return target.Visibility[size_t(LocalPlayer)].vis; }, 100));
    ASSERT_TRUE(besiegers[0]->Visibility[size_t(LocalPlayer)].vis);
    Attack(silo, target);
    ASSERT_TRUE(Play([&] { return ListWarheadsInFlight().size() >= 3; }, 8000));
    // Distances between points are in radians. Over 100 km from Minsk no warhead is meant for the
    // besiegers.
    for (const Unit* warhead : ListWarheadsInFlight())
        EXPECT_GT(warhead->CurrentOrder.front().point.DistanceTo(city.Position) * KmPerRadian, 100);
    {
        HeadWorldScope scope;
        // The besiegers are removed in the head world, so the city isn't lost to them in the time
        // that is still to be played.
        for (const Unit* besieger : besiegers) Explode(Deciding(*besieger), false, {}, nullptr);
    }
    Play(3000);
    // The warheads have had time to fall. Had they hit the partner, the alliance would not have
    // held.
    EXPECT_TRUE(IsAlliedWith(partner, LocalPlayer));
}

TEST_F(War, TheWarheadsOfAMissileSeekNobodyBesideOnesOwnTroops) {
    ResearchEverything();
    const Unit& truck = Add("RadarTruck", LocalPlayer, Near("Moscow", 0, 300));
    // The columns stand about 10 km from the player's own truck, while the target that was ordered
    // is 100 km from it.
    for (const float east : {-3.f, -2.f, -1.f, 0.f, 1.f, 2.f}) Add("SupplyColumn", enemy, Near("Moscow", east, 310));
    Unit& target = Add("SupplyColumn", enemy, Near("Moscow", 0, 400));
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    ASSERT_TRUE(Play([&] { return target.Visibility[size_t(LocalPlayer)].vis; }, 100));
    Attack(silo, target);
    ASSERT_TRUE(Play([&] { return ListWarheadsInFlight().size() >= 3; }, 8000));
    for (const Unit* warhead : ListWarheadsInFlight())
        EXPECT_GT(warhead->CurrentOrder.front().point.DistanceTo(truck.Position) * KmPerRadian, 40);
}

TEST_F(War, AWarheadFliesWhereTheMissileWasSentHoweverManyDecoysFlyBesideIt) {
    ResearchEverything();
    Stock(LocalPlayer, "IntercontinentalMissile", 12);
    Add("RadarTruck", LocalPlayer, Near("Moscow", 100, 100));
    Add("RadarTruck", LocalPlayer, Near("Moscow", -100, 100));
    Unit& target = Add("SupplyColumn", enemy, Near("Moscow", 0, 100));
    // These stand 90 to 150 km to either side of the target and offer the warheads plenty of other
    // places to go.
    for (const float east : {-150.f, -130.f, -110.f, -90.f, 90.f, 110.f, 130.f, 150.f})
        Add("SupplyColumn", enemy, Near("Moscow", east, 180));
    for (int i = 0; i < 12; i++) Attack(Add("MissileSilo", LocalPlayer, Near("Madrid", 60, float(10 * i))), target);
    std::map<const Unit*, float> nearest;
    Play(
        [&] {
            for (const Unit* warhead : ListWarheadsInFlight()) {
                const float km = warhead->CurrentOrder.front().point.DistanceTo(target.Position) * KmPerRadian;
                // The key is the warhead's host, which is the missile that it came from. The map
                // so keeps, for each missile, how near to the target the best aimed of its
                // warheads goes.
                float& least = nearest.try_emplace(warhead->Host, km).first->second;
                least = std::min(least, km);
            }
            return false;
        },
        8000);
    // Most of the twelve missiles must have been seen to split, or the check of each one below
    // would cover too few.
    EXPECT_GT(nearest.size(), 8u);
    // One warhead within 10 km is enough for each missile. The others may go elsewhere.
    for (const auto& [silo, km] : nearest) EXPECT_LT(km, 10);
}

TEST_F(War, AUnitThatAScriptHasAttackedIsRevealed) {
    Unit& hidden = Add("Tank", LocalPlayer, Near("Madrid", 100, 100));
    constexpr int attackUnit = 4;
    {
        HeadWorldScope scope;
        // The script's act is sent from the head world, and the unit is named by its UID, which
        // both worlds share.
        Tell(ScriptActs{.action = attackUnit, .player = enemy, .value = int32_t(hidden.UID)});
    }
    EXPECT_TRUE(Play([&] { return hidden.Visibility[size_t(enemy)].ghost; }, 60));
    // The mark is used up once the unit has been revealed. If it stayed set, the unit would be
    // revealed again.
    EXPECT_FALSE(hidden.ForceRevealNextTurn);
}

TEST_F(War, ALauncherDrivesOnAlikeInBothWorldsOnceItIsPackedUp) {
    Unit& launcher = Add("MissileTruckReady", LocalPlayer, Near("Madrid", 60, 100));
    Move(launcher, Near("Madrid", 160, 130));
    // Packing up changes the type of the same unit, so the reference still holds and the type
    // tells when it is done.
    ASSERT_TRUE(Play([&] { return launcher.Type == Type("MissileTruck"); }, 5000));
    EXPECT_FALSE(HasOrderOfKind(launcher, otStateDown));
    Play(60);
}

TEST_F(War, ALauncherThatIsToldToFireStandsUpFirst) {
    // The three distances make the launcher stand up at once or drive first. The estimate has to
    // be right for both.
    for (const float west : {30.0f, 200.0f, 700.0f}) {
        Stock(LocalPlayer, "TacticalMissile", 2);
        Unit& launcher = Add("MissileTruck", LocalPlayer, Near("Moscow", -west, 0));
        Play(30);
        Unit& city = *CityNamed("Moscow").CityUnit.reference;
        const int told = TimeToTicks(EstimateOrderTime(launcher, InitUnitOrder(otAttack, city.Position, &city)));
        const int64_t start = referenceWorld->tick;
        Attack(launcher, city);
        EXPECT_TRUE(Play([&] { return launcher.LaunchedNuke; }, 20000)) << west;
        EXPECT_EQ(launcher.Type, Type("MissileTruckReady")) << west;
        // Besides the tenth there are 60 ticks of grace, since for a short time the tenth alone is
        // too little: for 2000 ticks it makes 260 either way, for 200 only 80.
        EXPECT_NEAR(double(referenceWorld->tick - start), told, 0.1 * told + 60) << west;
        // The flight is estimated only now, as it starts from where the launcher has come to stand
        // and not from where it was placed.
        const int flight = TimeToTicks(EstimateMissileFlight(launcher, InitUnitOrder(otAttack, city.Position, &city)));
        const int64_t launch = referenceWorld->tick;
        EXPECT_TRUE(Play([&] { return referenceWorld->missiles.empty(); }, 2000)) << west;
        EXPECT_NEAR(double(referenceWorld->tick - launch), flight, 0.1 * flight + 60) << west;
    }
}

TEST_F(War, TheTimeInTheLineOfAnAttackIsToldOnceTheLauncherIsNearEnough) {
    Stock(LocalPlayer, "TacticalMissile", 2);
    Unit& launcher = Add("MissileTruck", LocalPlayer, Near("Moscow", -900, 0));
    auto tellsTime = [&] {
        const UnitOrder& attack = *FindOrderOfKind(std::as_const(launcher), otAttack);
        Color color;
        UnitType* form = launcher.Type;
        // A line that tells the time ends with it in brackets, so the last character is enough to
        // know.
        return DescribeOrder(attack, color, form, launcher, EstimateOrderTimes(launcher, {attack}).front())
            .ends_with(")");
    };
    Play(30);
    Attack(launcher, *CityNamed("Moscow").CityUnit.reference);
    Play(300);
    // At 900 km the launcher is still on its way, and the line leaves the time out. It is told
    // once the launcher begins to stand up.
    EXPECT_FALSE(tellsTime());
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(launcher, otStateUp); }, 5000));
    EXPECT_TRUE(tellsTime());
}

// The city is 240 km off over the water, and three times as far by land.
TEST_F(War, TheTimeThatAnAttackNeedsIsThatOfTheWayRoundTheWater) {
    Unit& tank = Add("Tank", LocalPlayer, Near("Arkhangelsk", -50, -230));
    Play(30);
    AttackInTheTimeThatIsTold(tank, "Arkhangelsk");
}

TEST_F(War, TheTimeThatAnArmyNeedsToAttackIsThatOfItsSlowestMember) {
    Unit& tank = Add("Tank", LocalPlayer, Near("Moscow", -300, 0));
    Unit& guns = Add("Artillery", LocalPlayer, Near("Moscow", -300, 0));
    GiveOrder(guns, InitUnitOrder(otFollow, guns.Position, &tank), true);
    // The estimate is asked of the tank alone, so the guns must have joined its group first or
    // they wouldn't count.
    ASSERT_TRUE(Play([&] { return guns.Group && guns.Group->leader == &tank; }, 100));
    AttackInTheTimeThatIsTold(tank, "Moscow");
}

// Who leads the column waits for a launcher that stands in its place, also when he only goes on as before.
TEST_F(War, ALauncherInPlaceComesToItsLeaderAndGoesOnWithHim) {
    Unit& leader = Add("Tank", LocalPlayer, Near("Madrid", 60, 100));
    Unit& launcher = Add("MissileTruckReady", LocalPlayer, Near("Madrid", 200, 100));
    // The launcher follows another one first and then the tank. It has to come within 30 km each
    // time, although it stands in place when it is told to.
    for (Unit* followed : {&Add("MissileTruckReady", LocalPlayer, Near("Madrid", -80, 100)), &leader}) {
        GiveOrder(launcher, InitUnitOrder(otFollow, launcher.Position, followed), true);
        ASSERT_TRUE(Play([&] { return DistanceKmToUnit(launcher, followed) < 30; }, 6000)) << followed->Type->Name;
    }
    const GlobePoint goal = Near("Madrid", 260, 100);
    Move(leader, goal);
    Play(500);
    // The leader stops on the way. The launcher is then told to stand up, so that it is in place
    // when the march goes on.
    CancelOrders(leader, true);
    Play(1500);
    GiveOrder(launcher, InitUnitOrder(otStateUp, launcher.Position), true);
    ASSERT_TRUE(Play([&] { return launcher.Type == Type("MissileTruckReady"); }, 5000));
    Play(30);
    // This is the same goal as before. The leader must still reach it, which he can't if he waits
    // for a launcher that doesn't pack up.
    Move(leader, goal);
    EXPECT_TRUE(Play([&] { return DistanceKmToLocation(leader, goal) < 1; }, 5000));
}

TEST_F(War, ALauncherThatIsBeingPackedUpComesWhenItIsToldToFollow) {
    Unit& leader = Add("Tank", LocalPlayer, Near("Madrid", 60, 100));
    // There are two ways into the same state: the launcher is told to pack up, or it does so
    // because it is told to follow. Either way the new order comes while it is at it.
    for (const OrderKind before : {otStateDown, otFollow}) {
        Unit& launcher = Add("MissileTruckReady", LocalPlayer, Near("Madrid", 200, 100));
        Play(30);
        GiveOrder(launcher, InitUnitOrder(before, launcher.Position, before == otFollow ? &leader : nullptr), true);
        Play(120);
        // After 120 the packing must still be going on, or the order that follows would meet a
        // launcher that is ready to drive.
        ASSERT_TRUE(HasOrderOfKind(launcher, otStateDown));
        GiveOrder(launcher, InitUnitOrder(otFollow, launcher.Position, &leader), true);
        EXPECT_TRUE(Play([&] { return DistanceKmToUnit(launcher, &leader) < 30; }, 6000)) << before;
    }
}

// Its gas goes on killing for a long time, each time by what is left of the dose.
TEST_F(War, AsManyDieOfGasInBothWorlds) {
    Stock(LocalPlayer, "ChemicalMissile", 4);
    Unit& launcher = Add("MissileTruckReady", LocalPlayer, Near("Moscow", -200, 0));
    RequestUnitWeaponConfig(launcher, nullptr, FindWeaponConfig(*launcher.Type, "Chemical"));
    Play(30);
    const City& city = CityNamed("Moscow");
    const int32_t before = city.Population.reference;
    Attack(launcher, *city.CityUnit.reference);
    ASSERT_TRUE(Play([&] { return city.Population.reference < before; }, 3000));
    std::map<int64_t, int32_t> decided;
    auto differs = [&] {
        // The head world gets to a tick first, and its number is noted there. When the reference
        // world reaches that tick, its own number must be the same. For a tick without a note
        // try_emplace enters the reference world's number, which then equals itself.
        decided[headWorld->tick] = city.Population.head;
        return decided.try_emplace(referenceWorld->tick, city.Population.reference).first->second !=
               city.Population.reference;
    };
    EXPECT_FALSE(Play(differs, 3000));
    // The two worlds would also agree if the gas did nothing more, so at least 100000 must have
    // died.
    EXPECT_LT(city.Population.reference, before - 100000);
}

TEST_F(War, AMineStrikesShipsThatComeNearOnceAMinute) {
    constexpr int Minute = 3600, Slack = 300;
    const Unit& ship = Add("SupplyShip", enemy, AtSea(0));
    Add("SeaMine", LocalPlayer, AtSea(50));
    const float whole = ship.power;
    ASSERT_TRUE(Play([&] { return ship.power < whole; }, Minute + Slack)) << "it is armed within the minute";
    const float left = ship.power;
    // Stops 300 ticks before the minute is over. The next strike is then allowed in the 600 that
    // follow, which is 3300 to 3900 after the first.
    Play(Minute - Slack);
    EXPECT_GE(ship.power, left);  // some of it is mended
    EXPECT_TRUE(Play([&] { return ship.power < left; }, 2 * Slack));
}

// Those with a towed sonar hear it in time. All would shoot at it from afar if they saw it there.
TEST_F(War, WarshipsComeUponMinesUnawares) {
    // Each ship gets a mine of its own, 400 km apart, so the one that strikes the boat can't be
    // the one that hits the cruiser.
    for (const float south : {0.f, 400.f}) Add("SeaMine", LocalPlayer, AtSea(0, south));
    Play(3600);  // until the mines are armed
    Unit &boat = Add("MissileBoat", enemy, AtSea(130)), &cruiser = Add("Cruiser", enemy, AtSea(130, 400));
    const float whole = cruiser.power;
    Move(boat, AtSea(0));
    Move(cruiser, AtSea(0, 400));
    EXPECT_TRUE(Play([&] { return !IsAlive(boat); }, 900));
    // The boat has to be sunk, while for the cruiser a hit is enough.
    EXPECT_TRUE(Play([&] { return cruiser.power < whole; }, 900));
}

TEST_F(War, APatrolStaysWhereItWasWhenItsCarrierIsSunk) {
    Unit& carrier = Add("Carrier", LocalPlayer, AtSea(0));
    Unit& awacs = *FindHostedUnitOfType(carrier, *Type("Awacs"), true);
    const GlobePoint post = AtSea(-150, 100);
    GiveOrder(carrier, InitTargetOrder(post, &awacs, nullptr), true);
    auto isOnPatrol = [&] { return awacs.OnMap && DistanceKmToLocation(awacs, post) < 20; };
    ASSERT_TRUE(Play(isOnPatrol, 3000));
    // The aircraft is on its post for a while before the carrier goes down, so the loss doesn't
    // meet it on arrival.
    Play(200);
    Deciding(carrier).KillFlags = 1;
    // The host changes when the aircraft has noticed the loss. Only then is it worth watching
    // where it goes.
    ASSERT_TRUE(Play([&] { return awacs.Host != &carrier; }, 100));
    Play(1000);
    EXPECT_LT(DistanceKmToLocation(awacs, post), 100);
}

TEST_F(War, AircraftDontFlyToACarrierThatIsSunk) {
    const UnitType& type = *Type("AttackPlane");
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    // Three reasons for a plane to have the carrier as its destination when it sinks: it would
    // return there after a mission, was called back, or was moving its home there.
    enum Way { OnAMission, CalledBackToIt, MovingToIt };
    for (const Way way : {OnAMission, CalledBackToIt, MovingToIt}) {
        SCOPED_TRACE(way);
        Unit& carrier = Add("Carrier", LocalPlayer, AtSea(0));
        const bool moves = way == MovingToIt;
        // When the plane moves, it starts from the base and the carrier is its goal; otherwise it
        // is the other way round. Room is then made at the far end, because a full hangar takes
        // nobody in.
        Unit &start = moves ? base : carrier, &end = moves ? carrier : base;
        while (!CanHostUnitType(end, type, false, true)) LoseGuest(end);
        Unit& plane = *FindHostedUnitOfType(start, type, true);
        GiveOrder(start, InitTargetOrder(AtSea(moves ? 0 : 500), &plane, moves ? &carrier : nullptr), true);
        // More than 400 km from its start the plane is committed to its flight when the carrier is
        // lost.
        ASSERT_TRUE(Play([&] { return plane.OnMap && DistanceKmToUnit(plane, &start) > 400; }, 3000));
        if (way == CalledBackToIt) RecallLaunchedHosted(carrier);
        Play(20);
        for (Unit* both : {&plane, &Deciding(plane)}) both->RangeLeft = 1100;  // to the base, not by way of the wreck
        Deciding(carrier).KillFlags = 1;
        EXPECT_TRUE(Play([&] { return !plane.OnMap; }, 3000));
        EXPECT_EQ(plane.Host, &base);
    }
}

TEST_F(War, AFrigateHuntsASubmarineUntilItIsSunk) {
    Unit& frigate = Add("Frigate", LocalPlayer, AtSea(0));
    Unit& submarine = Add("AttackSubmarine", enemy, AtSea(35));
    Attack(frigate, submarine);
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(frigate, otAttack); }, 60));
    // The hunt may end by the target's death or because the frigate gives up. The check that
    // follows tells the two apart.
    ASSERT_TRUE(Play([&] { return !HasOrderOfKind(frigate, otAttack); }, 3600));
    EXPECT_FALSE(IsAlive(submarine));
}

// Its loss brings a nuclear war nearer.
TEST_F(War, AMissileSubmarineIsSparedUntilItFires) {
    // What is tested depends on how the game is scored, so the test insists on a mode other than
    // conquest.
    ASSERT_NE(CurrentMap->ScoringMode, ScoringConquest);
    float place = 0;
    // The second name is who is expected to shoot back: the submarine does so itself, while the
    // destroyer's answer comes from a helicopter.
    for (const auto& [target, answering] :
         {std::pair{"AttackSubmarine", "AttackSubmarine"}, {"Destroyer", "Helicopter"}}) {
        SCOPED_TRACE(answering);
        Add(target, LocalPlayer, AtSea(place));
        Add("MissileSubmarine", enemy, AtSea(place, 40));
        bool hasFired = false;
        EXPECT_TRUE(Play(
            [&] {
                // The wait ends with the first torpedo of the player's side. The enemy's must have
                // been seen by then, or his submarine was not spared.
                hasFired |= Fires("MissileSubmarine", "Torpedo");
                return Fires(answering, "Torpedo");
            },
            2000));
        EXPECT_TRUE(hasFired);
        // The next pair meets 400 km away, out of reach of what is left of this one.
        place -= 400;
    }
}

TEST_F(War, ASubmarineThatLiesStillFiresTorpedoesToAllSides) {
    float place = 0;
    for (const auto& [east, south] : {std::pair{20.f, 0.f}, {-20.f, 0.f}, {0.f, 20.f}, {0.f, -20.f}}) {
        Unit& submarine = Add("AttackSubmarine", LocalPlayer, AtSea(place));
        // Takes the missiles out of both copies of the submarine, so that it has to use its
        // torpedoes.
        for (Unit* each : {&submarine, &Deciding(submarine)})
            for (MissileLoadEntry& weapon : each->Missiles)
                if (weapon.type->Name == "AntiShipMissile") weapon.Count = 0;
        Unit& target = Add("SupplyShip", enemy, AtSea(place + east, south));
        Attack(submarine, target);
        EXPECT_TRUE(Play([&] { return !IsAlive(target); }, 4000)) << east << " " << south;
        place -= 400;
    }
}

TEST_F(War, ASubmarineGoesRoundTheLandBetweenItsTorpedoesAndAShip) {
    // Like the map coordinates used for ships elsewhere but with degrees east, which are added:
    // 31.35 north and 32.80 east become about 0.326 down and 0.591 across.
    auto at = [](float north, float east) { return GlobePoint(0.5f + east / 360, 0.5f - north / 180); };
    Unit& submarine = Add("MissileSubmarine", LocalPlayer, at(31.35f, 32.80f));
    Unit& target = Add("SupplyShip", enemy, at(31.15f, 32.60f));
    Attack(submarine, target);
    EXPECT_TRUE(Play([&] { return !IsAlive(target); }, 4000));
}

TEST_F(War, FarFromHomeAShipLoadsFromItsHold) {
    Stock(LocalPlayer, "CruiseMissile", 30);
    Unit& ship = Add("Cruiser", LocalPlayer, AtSea(0));
    // The ship was armed from the first stock. That one is removed and a known number put in its
    // place, so that it is plain afterwards whether the ship took from it.
    EmptyStockpile();
    Stock(LocalPlayer, "CruiseMissile", 30);
    ASSERT_FALSE(CanReachWeaponStockpile(ship));
    // These are references and show the later numbers as well, while the counts are copied on the
    // next line for the comparison.
    const MissileLoadEntry &loaded = ship.Missiles.front(), &stored = ship.StoredMissiles.front();
    const int32_t full = loaded.Count, hold = stored.Count;
    GiveOrder(ship, InitUnitOrder(otAttack, AtSea(600)), true);
    ASSERT_TRUE(Play([] { return Fires("Cruiser", "CruiseMissile"); }, 1000));
    // One missile has been fired, yet the launcher is full, the hold has one less and the stock at
    // home is untouched. So the hold has replaced it.
    EXPECT_EQ(loaded.Count, full);
    EXPECT_EQ(stored.Count, hold - 1);
    EXPECT_EQ(StateOf(LocalPlayer).AvailableMissiles.front().Count, 30);
}

}  // namespace
