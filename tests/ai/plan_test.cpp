/*
 * Checks how a computer player's plans fill up with units, choose a leader, move, pick targets,
 * attack, rearm and survive being written as text. A test usually forms a plan for Gallia, puts or
 * stocks the units it needs, then either calls one planning function directly or runs rounds of
 * planning until a condition holds. Functions that issue requests or orders take effect as game
 * frames run, so the tests let ticks pass before they look at the result. The first test needs no
 * match, since it works on two tracks on a sphere alone.
 */
#include "ai/groups/defence.h"
#include "ai/map/points.h"
#include "ai/plans/closest_approach.h"
#include "ai/plans/creation.h"
#include "ai/plans/engagement.h"
#include "ai/plans/missile_counts.h"
#include "ai/plans/movement.h"
#include "ai/plans/points.h"
#include "ai/plans/relocation.h"
#include "ai/plans/strikes.h"
#include "ai/plans/supply.h"
#include "ai/plans/targets.h"
#include "ai/plans/text.h"
#include "ai/strategy/steps.h"
#include "core/files/file.h"
#include "net/messages/sieges.h"
#include "net/messages/unit_states.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/states.h"
#include "seams/leaders.h"
#include "staged_forces.h"
#include "units/combat/weapon_choice.h"
#include "units/deferred_commands.h"
#include "units/placement.h"
#include "units/tick/reactions.h"
#include "world/landing.h"

namespace {

TEST(ClosestApproach, FindsWhenTwoTracksAreNearest) {
    // The vector called north is the axis both tracks turn about, so the motion runs in the x-y
    // plane, from east towards ahead, which lies 0.4 radians further on.
    const Vec3d east{1, 0, 0}, north{0, 0, 1}, ahead{std::cos(0.4), std::sin(0.4), 0};
    struct Case {
        const char* what;
        GreatCircleTrack other;
        double window, angle, time;
    };
    // The own track turns at 0.1. Head on, the gap of 0.4 closes at 0.2 and is gone at time 2; a
    // window of 1 stops that at a gap of 0.2. A track running away at 0.2 is nearest at time 0,
    // and a standing one is reached after 0.4 / 0.1 = 4.
    for (const Case& test :
         {Case{"head on", {ahead, north, -0.1}, 10, 0, 2}, Case{"cut short", {ahead, north, -0.1}, 1, 0.2, 1},
          Case{"running away", {ahead, north, 0.2}, 10, 0.4, 0}, Case{"standing", {ahead, north, 0}, 10, 0, 4}}) {
        const ClosestApproach found = ClosestApproachOnSphere({east, north, 0.1}, test.other, test.window);
        EXPECT_NEAR(found.angle, test.angle, 1e-4) << test.what;
        EXPECT_NEAR(found.time, test.time, 1e-3) << test.what;
    }
}

// Computer players are kept from thinking here, so that a plan changes through the calls of the
// test and the game's own ticks and not through decisions made meanwhile.
class Plans : public StagedForces {
  protected:
    Plans() { StopThinking(); }

    // Goes through a real file, because the plan writes to a FileStruct. Each call overwrites
    // plan.txt, so the text is read back before the next call can replace it.
    static std::string TextOf(const AIPlan& plan) {
        FileStruct file;
        file.Open("plan.txt", "wb", true);
        plan.Write(file);
        file.Close();
        std::vector<uint8_t> bytes;
        ReadWholeFile("plan.txt", bytes);
        return {bytes.begin(), bytes.end()};
    }

    // The added END shows where reading stopped: the block must be consumed completely and nothing
    // after it. The keyword Plan is taken here, since AIPlan::Read starts behind it. The result
    // can be null, as it is for an unknown group.
    static std::unique_ptr<AIPlan> Read(const std::string& text, int keyVersion = 0) {
        Parser reader = Parser::FromText(text + " END", "plan");
        reader.ExpectKeyword("Plan");
        std::unique_ptr<AIPlan> plan = AIPlan::Read(Strategy(Gallia), reader, keyVersion);
        EXPECT_TRUE(reader.MatchKeyword("END")) << text;
        return plan;
    }
};

TEST_F(Plans, AGroupAppearsAtItsDeploymentOnlyOnceItIsComplete) {
    Stock(Gallia, "Carrier", 1);
    Stock(Gallia, "Frigate", 2);
    AIPlan& plan = Form(Gallia, "CarrierGroup");
    plan.Region = Town("Marseille").RegionIndex;
    // The carrier is in stock, but the frigate the group also requires is not on the list. The
    // call then makes no unit, drops the list and notes the lack in UnitsLacking.
    plan.PendingTypes = {{&Type("Carrier"), AIGroupMember::Leader}};
    CreatePendingUnits(plan, false);
    EXPECT_TRUE(plan.Members.empty() && plan.PendingTypes.empty());
    EXPECT_TRUE(plan.UnitsLacking);
    EXPECT_FALSE(ReviewAssembly(plan));

    // The reserve holds no supply ship, whatever the plan was told.
    plan.PendingTypes = {{&Type("Carrier"), AIGroupMember::Leader},
                         {&Type("Frigate"), AIGroupMember::Required},
                         {&Type("SupplyShip"), AIGroupMember::Optional}};
    // Carrier and frigate make the group complete, and the optional supply ship, of which there is
    // none, doesn't hold them back. The units join the game some ticks later, hence the wait.
    CreatePendingUnits(plan, false);
    LetPass(50);
    ASSERT_EQ(plan.Members.size(), 2u);
    EXPECT_TRUE(ReviewAssembly(plan));
    // Two frigates were stocked and one was used. The incomplete attempt before must have taken
    // nothing, or fewer would be left.
    EXPECT_EQ(SumUnitTypeCount(referenceWorld->players[Gallia].AvailableUnits, &Type("Frigate")), 1);
    for (const Unit* member : plan.Members) {
        EXPECT_EQ(GetPlan(*member), &plan);
        EXPECT_LE(Km(*member, plan.Deployment->Position()), 2 * CurrentMap->MIN_POSITIONING_DISTANCE);
    }
    ComputeMissingEntries(plan, true);
    EXPECT_TRUE(plan.MissingEntries.empty());
    // The optional place for a supply ship is still open after the required ones are filled.
    // Taking it uses it up, so the second call fails.
    EXPECT_TRUE(TakeOptionalEntry(plan, Type("SupplyShip"), true));
    EXPECT_FALSE(TakeOptionalEntry(plan, Type("SupplyShip"), true));
}

TEST_F(Plans, WhatWasBoughtForAGroupIsNeitherForgottenNorWantedAgain) {
    AIPlan& plan = Form(Gallia, "CarrierGroup");
    plan.PendingTypes = {{&Type("Carrier"), AIGroupMember::Leader}};
    // A carrier already on its way counts as present: it stays in PendingTypes, and the one entry
    // still missing is the frigate's.
    RecomputeNeeds(plan, true);
    EXPECT_EQ(plan.PendingTypes.size(), 1u);
    ASSERT_EQ(plan.MissingEntries.size(), 1u);
    EXPECT_TRUE(plan.MissingEntries.front()->AcceptsType(Type("Frigate")));
}

TEST_F(Plans, ASatelliteStartsInTheOrbitOfItsDeployment) {
    Put(Gallia, "Spaceport", At("Madrid"));
    Stock(Gallia, "SpySatellite", 1);
    AIPlan& plan = Form(Gallia, "SpyInOrbit");
    plan.PendingTypes = {{&Type("SpySatellite"), AIGroupMember::Leader}};
    CreatePendingUnits(plan, false);
    // The satellite needs far more time than a ship before it is operational, so the wait is 500
    // ticks instead of 50.
    LetPass(500);
    ASSERT_EQ(plan.Members.size(), 1u);
    const Unit& satellite = *plan.Members.front();
    EXPECT_TRUE(IsOperational(satellite));
    EXPECT_NEAR(satellite.Position.height, GetMinElevation(*satellite.Type, Gallia), 1);
    // Normal stands at right angles to the plane of the orbit, so a position vector in that plane
    // gives a dot product of 0. The tolerance of 0.02 allows an angle of a little over one degree.
    EXPECT_NEAR(DotVec3(satellite.Position.vector, plan.Deployment->Normal), 0, 0.02);
}

TEST_F(Plans, TheLeaderIsOfTheLeadingTypeAndTheOthersFollowItSoNearThatAllHoldTheCity) {
    // The tank is put first on purpose: the leader must come out as Members[1], the first
    // infantry, which shows that the type decides and not the order of joining.
    AIPlan& plan = Form(Gallia, "InfantryGroup", {"Tank", "Infantry", "Infantry"}, At("Madrid"));
    plan.MissionDestination = {.Region = -1, .City = &Town("Zaragoza")};
    // Each unit is measured by the occupation radius of its own type, so followers have to come
    // close enough themselves and can't rely on the leader's.
    auto holdsCity = [](const Unit* unit) { return Km(*unit, At("Zaragoza")) < unit->Type->OccupationRadius; };
    EXPECT_TRUE(RunPlansUntil(
        Gallia, [&] { return std::ranges::all_of(plan.Members, holdsCity); }, 12000));
    EXPECT_EQ(plan.Leader, plan.Members[1]);
    EXPECT_TRUE(plan.LeaderIsPrimary);
    EXPECT_TRUE(HasOrderOfKind(*plan.Members[0], otFollow, plan.Leader));
}

TEST_F(Plans, AGroupThatCanHoldCitiesGoesWhereItIsSentWhateverItWasMadeFor) {
    for (PlanType type : {DomesticPlan, TransportPlan, DefencePlan}) {
        AIPlan& plan = Form(Gallia, "TankGroup", {"Tank"}, At("Madrid"));
        // Form makes a DefencePlan, so the type is changed afterwards. Each pass forms a further
        // plan, and those of earlier passes stay in the strategy and are run along with it.
        plan.plan_type = type;
        SetSpecificDestination(plan, At("Zaragoza"));
        EXPECT_TRUE(RunPlansUntil(
            Gallia, [&] { return Km(*plan.Leader, At("Zaragoza")) < 50; }, 12000))
            << type;
    }
}

TEST_F(Plans, APatrolGoesOnWithNewPointsWhenRegionsHaveChangedHands) {
    const LandingPair* port = FindNearestLandingPairAround(*CurrentMap, At("Barcelona"), nullptr);
    AIPlan& plan = Form(Gallia, "EscortSquadron", {"Frigate"}, ToGlobePoint(port->water));
    // Clears the points the plans refer to, as happens when regions change hands. The assertion
    // after it makes sure that a Target seen later was chosen anew.
    ResetAIPlanPointReferences();
    ASSERT_FALSE(plan.Target);
    EXPECT_TRUE(RunPlansUntil(
        Gallia, [&] { return plan.Target && plan.Leader->Route; }, 500));
    // The request for new points must be withdrawn once they are found, or the patrol would keep
    // choosing instead of sailing.
    EXPECT_FALSE(plan.NeedNewPoints);
}

TEST_F(Plans, ACityForgetsThoseWhoAttackedItLongAgo) {
    Unit& city = *GetCityUnit(Town("Rome"));
    NoteAttacker(city, Put(Gallia, "Tank", At("Rome")), &city);
    ASSERT_EQ(city.LastAttacked.size(), 1u);
    // Nothing else happens to the city in this time, so the entry has to expire by itself within
    // 4100 ticks.
    LetPass(4100);
    EXPECT_TRUE(city.LastAttacked.empty());
}

TEST_F(Plans, ACityWithTroopsOfItsOwnGetsAirCoverToo) {
    Unit& madrid = *Town("Madrid").CityUnit.reference;
    Put(Gallia, "Tank", madrid.Position);
    LetPass(50);
    // The tank must already be registered with the city, otherwise the case of a city with troops
    // would not be tested at all.
    ASSERT_FALSE(madrid.PotentialBlockers.empty());
    const DefenceCache cover =
        EvaluateDefenceGroup(AIDefenceGroups[FindDefenceGroupByName("AirCover")], Gallia, nullptr);
    // Exactly one asset entry is expected: none would leave the city without cover, and two would
    // count it double.
    EXPECT_EQ(std::ranges::count(cover.assets, &madrid, &DefenceCache::Asset::unit), 1);
}

TEST_F(Plans, ACeaseFireKeepsAGroupOutOfTheOthersLand) {
    AIPlan& plan = Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Lyon"));
    // The cease-fire is kept per player and per opponent, so both directions are set to the same
    // value.
    referenceWorld->players[Gallia].CeaseFire[Adria] = referenceWorld->players[Adria].CeaseFire[Gallia] = 100000;
    EXPECT_EQ(MoveUnitTowards(plan, At("Milan")), MoveResult::Failed);
    // The same tanks may still move within their own land, so the failure towards Milan comes from
    // the cease-fire and not from an inability to move.
    EXPECT_NE(MoveUnitTowards(plan, At("Paris")), MoveResult::Failed);
}

TEST_F(Plans, WhoHasPromisedToLeaveALandReturnsOnlyToInvadeIt) {
    AIPlan& plan = Form(Gallia, "TankGroup", {"Tank"}, At("Lyon"));
    RequestForceWithdraw(Gallia, Adria);
    LetPass(300);
    EXPECT_EQ(MoveUnitTowards(plan, At("Milan")), MoveResult::Failed);
    // Approval for the region of Milan lifts the bar that the promise set up; the same call that
    // just failed then has to succeed.
    ApproveInvasion(Strategy(Gallia), *GetRegionByIndex(Town("Milan").RegionIndex));
    EXPECT_NE(MoveUnitTowards(plan, At("Milan")), MoveResult::Failed);
}

TEST_F(Plans, ATreatyTurnsThoseBackWhoWereSentBeforeIt) {
    StopThinking();
    GoToWar(Gallia, Adria);
    AIPlan& invaders = Form(Gallia, "TankGroup", {"Tank"}, At("Lyon"));
    // The two plans get their goal in different ways, one as a point in a region and the other as
    // a city to take. The treaty has to turn back both.
    invaders.Region = Town("Milan").RegionIndex;
    SetSpecificDestination(invaders, At("Milan"));
    AIPlan& stormers = Form(Gallia, "TankGroup", {"Tank"}, At("Lyon"));
    stormers.MissionDestination = {.Region = -1, .City = &Town("Milan")};
    // Counts the leaders whose present destination lies on Adria's territory. It looks at where
    // they are heading, not where they stand, so it answers as soon as orders change.
    auto countBound = [&] {
        return std::ranges::count_if(std::array{invaders.Leader, stormers.Leader}, [](const Unit* unit) {
            const GlobePoint goal = DestinationOf(*unit);
            return GetTerritoryOwnerAt(goal.mapX, goal.mapY) == Adria;
        });
    };
    // Both must really be bound for Adria before peace is made, or a count of 0 afterwards would
    // prove nothing.
    ASSERT_TRUE(RunPlansUntil(
        Gallia, [&] { return countBound() == 2; }, 500));
    ChangeRelation(Gallia, Adria, RelationPeace, 0);
    EXPECT_TRUE(RunPlansUntil(
        Gallia, [&] { return countBound() == 0; }, 500));
}

TEST_F(Plans, AMissileSubmarineKeepsAwayFromDestroyers) {
    GoToWar(Gallia, Adria);
    const GlobePoint sea = ToGlobePoint(FindNearestLandingPairAround(*CurrentMap, At("Barcelona"), nullptr)->water);
    AIPlan& plan = Form(Gallia, "DeterrentPatrol", {"MissileSubmarine"}, sea);
    // The offset is a fraction of the map's width, which puts the destroyer a short way east of
    // the submarine, close enough to be avoided.
    Put(Adria, "Destroyer", GlobePoint(sea.mapX + 50.0f / 40960, sea.mapY));
    AvoidContacts(plan);
    LetPass(20);
    EXPECT_TRUE(HasOrderOfKind(*plan.Leader, otGoto));
}

TEST_F(Plans, TargetsAreScoredByRuleDistanceAndAttitudeAndThenAttacked) {
    GoToWar(Gallia, Adria);
    AIPlan& plan = Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Madrid"));
    Unit& near = Put(Adria, "Infantry", GlobePoint(At("Madrid").mapX + 0.002f, At("Madrid").mapY));
    Unit& far = Put(Adria, "Infantry", At("Barcelona"));
    Unit& unwanted = Put(Adria, "MissileSilo", At("Valencia"));
    // Gallia is given a position for each enemy, since a target is scored by what the player knows
    // of it. That leaves rule and distance to make the difference.
    for (Unit* enemy : {&near, &far, &unwanted}) enemy->Visibility[Gallia].pos = enemy->Position;
    // Both sets are emptied so that the first scores carry no attitude. With Adria in both of
    // them, the score must rise to 4.5 times that: a score of 2 would become 9.
    PlayerTable[Gallia].PreferredEnemyBitscale = PlayerTable[Gallia].AttackersBitscale = {};
    const AttackChoice choice = ScoreTarget(plan, near);
    ASSERT_TRUE(choice.attacker);
    EXPECT_GT(choice.score, ScoreTarget(plan, far).score);
    EXPECT_GT(ScoreTarget(plan, far).score, 0);  // it can march there
    EXPECT_EQ(ScoreTarget(plan, unwanted).score, 0);
    PlayerTable[Gallia].PreferredEnemyBitscale = PlayerTable[Gallia].AttackersBitscale = PlayerSet(Adria);
    EXPECT_FLOAT_EQ(ScoreTarget(plan, near).score, choice.score * 4.5f);

    auto destroyed = [&] {
        // The condition also feeds the plan. RunPlansUntil asks it before each round, so the
        // candidate is offered again every time, even if the round before has used it up.
        plan.SecondaryCandidates = {
            {.target = &near, .attacker = plan.Leader, .score = 1, .flags = ConventionalAttackKind}};
        return !IsAlive(near);
    };
    EXPECT_TRUE(RunPlansUntil(Gallia, destroyed, 5000, {.hostileMask = PlayerSet(Adria)}));
}

// The place to approach it from is some 20 km ahead then, and whoever is so near counts as arrived.
TEST_F(Plans, ATankAttacksAlsoATargetThatHasMovedOnSinceItWasSeen) {
    GoToWar(Gallia, Adria);
    AIPlan& plan = Form(Gallia, "TankGroup", {"Tank"}, At("Madrid"));
    auto north = [](float km) { return GlobePoint(At("Madrid").mapX, At("Madrid").mapY + km / 20480); };
    // The target stands 222 km north of Madrid, but Gallia is told 182 km, so the tank sets out
    // for a place 40 km short of it.
    Unit& target = Put(Adria, "MobileSam", north(222));
    RequestKnownPosition(target, Gallia, north(182));
    LetPass(20);
    // Offers the target afresh before each round, as above, and is satisfied by an attack order on
    // this very unit; a mere move towards it doesn't count.
    auto attacks = [&] {
        plan.SecondaryCandidates = {
            {.target = &target, .attacker = plan.Leader, .score = 1, .flags = ConventionalAttackKind}};
        return HasOrderOfKind(*plan.Leader, otAttack, &target);
    };
    EXPECT_TRUE(RunPlansUntil(Gallia, attacks, 2000, {.hostileMask = PlayerSet(Adria)}));
}

TEST_F(Plans, BoatsAreHuntedAlsoOnceResearchHasRebuiltThem) {
    GoToWar(Gallia, Adria);
    AIPlan& plan = Form(Gallia, "AirField", {"AirBase"}, At("Barcelona"));
    const GlobePoint offshore(At("Barcelona").mapX + 0.003f, At("Barcelona").mapY);
    for (const char* type : {"MissileBoat", "StealthBoat"}) {
        Unit& boat = Put(Adria, type, offshore);
        boat.Visibility[Gallia].pos = boat.Position;
        EXPECT_GT(ScoreTarget(plan, boat).score, 0) << type;
    }
    // The two types are compared by SupportType.own because that is what they share, although
    // their names and types differ.
    EXPECT_EQ(Type("StealthBoat").SupportType.own, Type("MissileBoat").SupportType.own);
}

TEST_F(Plans, ACityIsWorthAsMuchAsThePeopleWhoStillLiveThere) {
    GoToWar(Gallia, NileLeague);
    // Stock is kept in both worlds, so the missile is entered in each; otherwise they would
    // disagree about what Gallia owns.
    for (WorldState* world : {referenceWorld, headWorld})
        world->players[Gallia].AvailableMissiles = {{FindMissileTypeByName("IntercontinentalMissile", true), 1}};
    AIPlan& plan = Form(Gallia, "Silo", {"MissileSilo"}, At("Madrid"));
    ASSERT_TRUE(HasUsableWeapon(*plan.Leader, true));
    City& cairo = Town("Cairo");
    auto score = [&] { return ChooseAttacker(plan, *GetCityUnit(cairo), nullptr).score; };
    plan.plan_type = NuclearPlan;
    const float full = score();
    ASSERT_GT(full, 0);
    cairo.Population.reference /= 10;
    // A tenth of the people should give about a tenth of the score. The tolerance is wide: with a
    // full score of 100, anything from 5 to 15 passes.
    EXPECT_NEAR(score(), full / 10, full / 20);
    // A small city still counts and an empty one scores exactly 0, whether the plan is a nuclear
    // or a defensive one.
    for (PlanType type : {NuclearPlan, DefencePlan}) {
        plan.plan_type = type;
        cairo.Population.reference = 1000;
        EXPECT_GT(score(), 0);
        cairo.Population.reference = 0;
        EXPECT_EQ(score(), 0);
    }
}

// Submarines have a raster of their own, in which the coast is another.
TEST_F(Plans, ASubmarineLeavesACoastThatIsLandForShips) {
    const GlobePoint sea(At("Barcelona").mapX + 250.0f / 40960, At("Barcelona").mapY);
    const int ships = GetConnectionAreaAtPoint(sea, WaterLayer),
              submarines = GetConnectionAreaAtPoint(sea, SubmergedLayer);
    std::optional<GlobePoint> shore;
    // Searches a grid around the sea point, in steps of 1/4096 of the map, for a place that
    // belongs to the submarines' connected area but not to the ships'. Both loop conditions test
    // shore, so the first hit ends the whole search.
    for (int column = -400; column < 400 && !shore; column++)
        for (int row = -200; row < 200 && !shore; row++) {
            const GlobePoint place(sea.mapX + float(column) / 4096, sea.mapY + float(row) / 4096);
            if (GetConnectionAreaAtPoint(place, WaterLayer) != ships &&
                GetConnectionAreaAtPoint(place, SubmergedLayer) == submarines)
                shore = place;
        }
    ASSERT_TRUE(shore);
    AIPlan& plan = Form(Gallia, "HunterSubmarine", {"AttackSubmarine"}, *shore);
    // A start taken for land would make the move fail. The distance check afterwards shows that
    // the submarine really left and wasn't just given an order.
    EXPECT_EQ(MoveUnitTowards(plan, sea), MoveResult::Ordered);
    LetPass(300);
    EXPECT_GT(Km(*plan.Leader, *shore), 1);
}

// A submarine could have cruise missiles too, but its load names none. A cruiser's does.
TEST_F(Plans, ShipsSailHomeForWhatTheirLoadNamesAndNotForMore) {
    const GlobePoint sea(At("Alexandria").mapX, At("Alexandria").mapY + 250.0f / 20480);
    AIPlan& hunter = Form(Gallia, "HunterSubmarine", {"AttackSubmarine"}, sea);
    AIPlan& cruiser = Form(Gallia, "CruiserGroup", {"Cruiser"}, sea);
    // In a supply area a ship might be rearmed on the spot, and the need to sail home would not
    // show.
    ASSERT_FALSE(IsInSupplyArea(*hunter.Leader));
    // Both plans belong to Gallia and go through the same rounds, so by the time the cruiser wants
    // to recharge, the hunter has had the same chance to ask.
    EXPECT_TRUE(RunPlansUntil(
        Gallia, [&] { return cruiser.NeedRecharge; }, 500));
    EXPECT_FALSE(hunter.NeedRecharge);
}

TEST_F(Plans, MinesAreLaidInTheWaterBesideTheBase) {
    const GlobePoint& port = At("Marseille");
    Put(Gallia, "NavalBase", port);
    Stock(Gallia, "SeaMine", 3);
    AIPlan& plan = Form(Gallia, "Minefield");
    plan.PendingTypes = {{&Type("SeaMine"), AIGroupMember::Leader},
                         {&Type("SeaMine"), AIGroupMember::Required},
                         {&Type("SeaMine"), AIGroupMember::Required}};
    CreatePendingUnits(plan, false);
    LetPass(50);
    ASSERT_FALSE(plan.Members.empty());
    for (const Unit* mine : plan.Members) {
        EXPECT_TRUE(IsWaterAt(mine->Position.mapX, mine->Position.mapY));
        // The bound is the base's placement radius with 50 km to spare, since mines that keep
        // their distance from the first may end up a little outside it.
        EXPECT_LT(Km(*mine, port), Type("NavalBase").ProductionPlacementRadius + 50);  // two keep beside the first
    }
}

TEST_F(Plans, WeaponsThatTheStrategyRefusesAreNotLoadedForAnAttack) {
    GoToWar(Gallia, Adria);
    AIPlan& plan = Form(Gallia, "MissileBattery", {"MissileTruck"}, At("Marseille"));
    for (WorldState* world : {referenceWorld, headWorld})
        world->players[Gallia].AvailableMissiles = {{FindMissileTypeByName("BiologicalMissile", true), 20}};
    Unit& enemy = Put(Adria, "Infantry", At("Milan"));
    enemy.Visibility[Gallia].pos = enemy.Position;
    // Swaps the strategy's definition, orders the same attack and returns the name of the weapon
    // configuration the leader then uses, or an empty name if it has none. The target is entered
    // anew for each call.
    auto attackWith = [&](const AIStrategyDef& definition) {
        Strategy(Gallia).definition = &definition;
        plan.ChosenTargets = {{.target = &enemy, .attacker = plan.Leader, .score = 1, .flags = SpecialAttackKind}};
        EngageChosenTargets(plan);
        LetPass(50);
        return plan.Leader->ConfigUsed ? plan.Leader->ConfigUsed->Name : "";
    };
    const AIStrategyDef& refusing = *Strategy(Gallia).definition;
    AIStrategyDef unscrupulous = refusing;
    unscrupulous.disabledWeaponCategories = 0;
    // The refusing definition goes first, so that no biological configuration from an earlier call
    // can still be in ConfigUsed.
    EXPECT_NE(attackWith(refusing), "Biological");
    EXPECT_EQ(attackWith(unscrupulous), "Biological");
    // The other definition is a local variable, so the strategy must point to its own again before
    // this function ends.
    Strategy(Gallia).definition = &refusing;
}

TEST_F(Plans, AttackersOfAHumanWaitForTheSlowestOfTheirWave) {
    GoToWar(Gallia, Adria);
    // The wave is timed for a human opponent, so Adria is turned into one.
    PlayerTable[Adria].AI = false;
    Unit& target = Put(Adria, "Tank", At("Paris"));
    Unit &first = Put(Gallia, "Tank", At("Barcelona")), &last = Put(Gallia, "Tank", At("Seville"));
    LetPass(50);
    for (Unit* unit : {&first, &last}) unit->CurrentOrder = {InitUnitOrder(otAttack, target.Position, &target)};
    // While commands are deferred they are collected instead of sent, which lets the test read the
    // exact order. Deferring is switched off again before the commands are taken.
    DeferUnitCommands(true);
    SynchroniseStrikes(Gallia);
    DeferUnitCommands(false);
    const std::list<DeferredUnitCommand> commands = TakeDeferredCommands(Gallia);
    // The tank from Seville has the longest way and sets the time, so it gets no new command. The
    // nearer one from Barcelona is the one told to wait.
    ASSERT_EQ(commands.size(), 1u);
    EXPECT_EQ(commands.front().unit, &first);
    const float lead =
        (Km(last, target.Position) - Km(first, target.Position)) / GetMovementSpeed(Type("Tank"), Gallia);
    EXPECT_EQ(commands.front().orders.front().kind, otWait);
    // The wait is the difference in travel time less 2.5. With a lead of 40, the first tank would
    // wait 37.5 before its attack.
    EXPECT_NEAR(commands.front().orders.front().compl_, lead - 2.5f, 0.01f);
}

TEST_F(Plans, AnEmptySiloAsksForMissilesAndTakesThemFromTheStock) {
    BuildAllCompositionWeaponLists(Gallia);
    AIPlan& plan = Form(Gallia, "Silo", {"MissileSilo"}, At("Madrid"));
    MissileList wanted;
    CollectSupplyNeeds(plan, wanted);
    ASSERT_FALSE(wanted.empty());
    MissileType& missile = *GetFirstBuildableMissile(*GetPreferredWeaponConfig(*plan.Leader, nullptr), Gallia);
    for (WorldState* world : {referenceWorld, headWorld}) world->players[Gallia].AvailableMissiles = {{&missile, 20}};
    EXPECT_EQ(CountPlayerMissilesOfType(Gallia, missile), 20);

    // RefillFromStock takes from the list it is given, here a copy. Loaded and remaining missiles
    // must still add up to 20, so 4 in the silo leave 16, and the player's real stock must end at
    // the same number as the copy.
    MissileList stock = referenceWorld->players[Gallia].AvailableMissiles;
    RefillFromStock(plan, stock);
    LetPass(50);
    ASSERT_EQ(plan.Leader->Missiles.size(), 1u);
    EXPECT_EQ(stock.front().Count + plan.Leader->Missiles.front().Count, 20);
    EXPECT_EQ(referenceWorld->players[Gallia].AvailableMissiles.front().Count, stock.front().Count);
}

TEST_F(Plans, ABlockReadsBackAsItWasWritten) {
    AIPlan& plan = Form(Gallia, "DeterrentPatrol");
    // A plan without members, deployment or orders writes just its head, LongID and type. The
    // fields set below don't appear while they hold their defaults.
    EXPECT_EQ(TextOf(plan), "    Plan ID -1  Parent 0  \"DeterrentPatrol\"\n      LongID\n      plan_type 1\n");

    AddMember(plan, Put(Gallia, "Tank", At("Paris")));
    ASSERT_TRUE(plan.Deployment);
    plan.Wait = AIBorderDefenceCopyTable.Lists().begin()->second.front();
    SetRetreatDestination(plan, GlobePoint(0.5f, 0.25f), 3);
    plan.SpecificTarget = &Put(Adria, "Tank", At("Rome"));
    plan.Dynamic = plan.NeedRecharge = plan.Optional = plan.MinRequired = true;
    plan.BuildCount = plan.Region = plan.ForceRedeploymentForAttack = plan.TransportSuggestion = 2;
    plan.TransportCutOffTime = 12.5f;
    const std::unique_ptr<AIPlan> copy = Read(TextOf(plan));
    // Reading leaves units and points as stored references. They have to be resolved into pointers
    // before the copy can be compared or written again.
    EXPECT_TRUE(ResolveReferences(*copy));
    // Comparing the texts covers every field that is written at once; the two checks after it make
    // sure that pointers lead to the same objects.
    EXPECT_EQ(TextOf(*copy), TextOf(plan));
    EXPECT_EQ(copy->Wait, plan.Wait);
    EXPECT_EQ(copy->Members, plan.Members);
}

TEST_F(Plans, OldAndDamagedBlocksAreReadAsFarAsTheyGo) {
    // An unknown group gives no plan, yet the rest of its block must be skipped, which Read checks
    // with its END.
    EXPECT_FALSE(Read("Plan ID -4 \"NoSuchGroup\" u 12"));
    const std::string old = "Plan \"TankGroup\" Deployment 301994531 u 88 attack u 5 u 6 PrimaryTargetsPresent";
    // The number is 0x12001223. Key version 0 takes 2, 2 and 3 from its last three hex digits and
    // 0x2001 from the four before them; version 1 takes 0x12 from the front, then 1, 0x22 and 3.
    EXPECT_EQ(Read(old, 0)->Loaded.deployment.key, MakeAIPointKey({2, 2, 3}, 0x2001));
    const std::unique_ptr<AIPlan> plan = Read(old, 1);
    EXPECT_EQ(plan->Loaded.deployment.key, MakeAIPointKey({0x12, 0x22, 3}, 1));
    // The block has no plan_type, so the type has to come from the older words in it.
    EXPECT_EQ(plan->plan_type, NuclearPlan);
    EXPECT_TRUE(plan->PrimaryTargetsPresent);
    // None of the units and points named there exist in this match. Resolving reports that and
    // leaves the plan without them instead of failing altogether.
    EXPECT_FALSE(ResolveReferences(*plan));
    EXPECT_TRUE(plan->Members.empty() && !plan->Deployment);
}

}  // namespace
