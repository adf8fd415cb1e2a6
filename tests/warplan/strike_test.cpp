#include <array>
#include <map>
#include <ranges>
#include <set>

#include "core/text/language.h"
#include "net/messages/reserve.h"
#include "net/messages/unit_supply.h"
#include "planning_game.h"
#include "players/economy/research_effects.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "rules/weapons/weapon_config.h"
#include "seams/plans.h"
#include "seams/units.h"
#include "state/units/unit_lookup.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "warplan/automatic_actions.h"
#include "warplan/plan_weapons.h"
#include "warplan/view/plan_panels.h"
#include "warplan/world_lock.h"

namespace {

const Unit& FindLauncher(const Unit& missile) {
    return missile.MissileType && missile.Host ? FindLauncher(*missile.Host) : missile;
}

class Strikes : public PlanningGame {
  protected:
    // Its first part, as it is edited.
    static PlayerAISubPlan& OpenFirstPlan() {
        OpenPlanForEdit(*ThePlans.Slots[0]);
        return *ThePlans.OpenPlan->SubPlans[0];
    }
    // With cruise missiles.
    static Unit& LaunchBomber(const GlobePoint& home, const GlobePoint& goal) {
        Unit& base = Add("AirBase", LocalPlayer, home);
        Stock(LocalPlayer, "CruiseMissile", 100);
        UnitType& type = *Type("Bomber");
        RequestUnitWeaponConfig(base, &type, FindWeaponConfig(type, "Cruise missiles"));
        Frames(5);
        Unit& bomber = *FindHostedUnitOfType(base, type, true);
        GiveOrder(base, InitTargetOrder(goal, &bomber, nullptr), true);
        EXPECT_TRUE(RunUntil([&] { return bomber.OnMap; }, 3000));
        return bomber;
    }
    // Of the wave that begins now, the last one.
    static void ExpectHitsTogether(const PlayerAISubPlan& plan, size_t launchers) {
        const int64_t flight = TimeToTicks(plan.Duration), promised = referenceWorld->tick + flight;
        std::map<uint32_t, int64_t> lastInFlight;  // by launcher
        RunUntil(
            [&] {
                for (const UnitNode& node : referenceWorld->missiles)
                    lastInFlight[FindLauncher(*node.unit).UID] = referenceWorld->tick;
                return !plan.Started && referenceWorld->missiles.empty();
            },
            100000);
        ASSERT_EQ(lastInFlight.size(), launchers);
        for (const auto& [launcher, tick] : lastInFlight) {
            // A plan doesn't count the time in which a missile slides out of its launcher.
            const UnitType& type = *FindUnitByUID(launcher)->Type;
            EXPECT_NEAR(tick, promised, flight / 10 + TimeToTicks(type.ModelLaunchTime)) << type.Name;
        }
        EXPECT_FALSE(plan.Started);
    }
};
using enum PlayerAISubPlan::Order;

std::vector<Unit*> PlannedTargets(const Unit& unit) {
    std::vector<Unit*> targets;
    if (const OrderList* orders = GetPlannedOrders(unit))
        for (const UnitOrder& order : *orders)
            if (order.target) targets.push_back(order.target);
    return targets;
}

void Reveal(Unit& unit) {
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        VisibilityRecord& record = FindUnitByUID(unit.UID)->Visibility[LocalPlayer];
        record.ghost = true;
        record.pos = unit.Position;
    }
}

}  // namespace

TEST_F(Strikes, MissilesFromNearAndFarArriveTogether) {
    Stock(LocalPlayer, "TacticalMissile", 2);
    const std::vector<Unit*> attackers{&Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0)),
                                       &Add("MissileSubmarine", LocalPlayer, Near("Madrid", -3000, 0)),
                                       &Add("MissileSubmarine", LocalPlayer, Near("Madrid", -1200, 0)),
                                       &Add("MissileTruck", LocalPlayer, Near("Warsaw", -300, 0))};
    PlayerAISubPlan& plan = MakePlan({"MissileSilo", "MissileSubmarine", "MissileTruck"}, {"VirtualCity"});
    plan.AutoContinue = false;
    Frames(2000);
    for (const Unit* unit : attackers) {
        EXPECT_EQ(PlannedTargets(*unit).size(), 1u);
        EXPECT_FALSE(HasOrderOfKind(*unit, otAttack)) << "a preview gives no orders";
        EXPECT_FALSE(unit->State & InAttackState);
    }

    Run(plan, Continue);
    ASSERT_TRUE(plan.Started);
    ExpectHitsTogether(plan, attackers.size());
}

TEST_F(Strikes, WhoeverIsHeldBackStrikesTogetherOnceHeMay) {
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    Add("MissileSubmarine", LocalPlayer, Near("Madrid", -3000, 0));
    auto isOrdered = [&] { return HasOrderOfKind(silo, otAttack); };
    SetRelationInBothWorlds(enemy, RelationPeace);
    auto ban = [](WorldState& world, int64_t end) { world.noNukesTimer = end; };
    struct {
        std::function<void(WorldState&, int64_t)> holdBack;
        bool furtherWaves, bestWeapons;
    } const obstacles[] = {{[&](WorldState& world, int64_t end) {
                                world.players[LocalPlayer].CeaseFire[enemy] =
                                    world.players[enemy].CeaseFire[LocalPlayer] = end;
                            },
                            true, false},
                           {[](WorldState& world, int64_t end) { world.peaceTimer = end; }, false, false},
                           {ban, false, false},
                           {ban, false, true}};
    for (const auto& [holdBack, furtherWaves, bestWeapons] : obstacles) {
        const int64_t end = referenceWorld->tick + 6000;
        for (WorldState* world : {referenceWorld, headWorld}) holdBack(*world, end);
        PlayerAISubPlan& plan = MakePlan({"MissileSilo", "MissileSubmarine"}, {"VirtualCity"});
        plan.AutoContinue = furtherWaves;
        plan.SelectBestConfig = bestWeapons;
        Run(plan, Continue);
        EXPECT_FALSE(RunUntil([&] { return isOrdered() || referenceWorld->tick >= end; }, 10000) && isOrdered());
        ASSERT_TRUE(RunUntil(isOrdered, 60));
        plan.AutoContinue = false;
        ExpectHitsTogether(plan, 2);
    }
}

// Till then only the conventional ones can be chosen.
TEST_F(Strikes, InTheFirstPeaceAPlanOfTheBestWeaponsWaitsAndThenStrikesWithAll) {
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    const Unit& base = Add("AirBase", LocalPlayer, Near("Warsaw", 0, 0));
    const int64_t end = referenceWorld->tick + 1000;
    for (WorldState* world : {referenceWorld, headWorld}) world->peaceTimer = world->noNukesTimer = end;
    PlayerAISubPlan& plan = MakePlan({"MissileSilo", "AirBase"}, {"VirtualCity"});
    plan.SelectBestConfig = true;
    Run(plan, Refresh);
    EXPECT_TRUE(GetPlannedOrders(base));
    EXPECT_FALSE(GetPlannedOrders(silo));
    Run(plan, Continue);
    EXPECT_TRUE(RunUntil([&] { return HasOrderOfKind(silo, otAttack); }, 1200));
    EXPECT_GE(referenceWorld->tick, end);
}

TEST_F(Strikes, AVoteThatEndsTheBanFreesThePlanThatWaitsForIt) {
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    auto isOrdered = [&] { return HasOrderOfKind(silo, otAttack); };
    for (WorldState* world : {referenceWorld, headWorld}) world->noNukesTimer = 100000;
    Run(MakePlan({"MissileSilo"}, {"VirtualCity"}), Continue);
    EXPECT_FALSE(RunUntil(isOrdered, 60));
    for (WorldState* world : {referenceWorld, headWorld}) world->noNukesTimer = 0;
    EXPECT_TRUE(RunUntil(isOrdered, 60));
}

TEST_F(Strikes, WithoutFurtherWavesEverybodyStrikesOnce) {
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    const MissileList& stock = referenceWorld->players[LocalPlayer].AvailableMissiles;
    auto countMissiles = [&] { return stock.front().Count + silo.Missiles.front().Count; };
    ASSERT_EQ(stock.front().type, silo.Missiles.front().type);
    const int before = countMissiles();
    PlayerAISubPlan& plan = MakePlan({"MissileSilo"}, {"VirtualCity"});
    plan.AutoContinue = false;
    plan.StrikeAtOnce();
    Run(plan, Continue);
    EXPECT_TRUE(RunUntil([&] { return !plan.Started; }, 4000));
    EXPECT_EQ(countMissiles(), before - 1);
}

// Each time that the plan is brought up to date its orders lead to another place.
TEST_F(Strikes, LaunchersFireAtTargetsThatDrive) {
    Stock(LocalPlayer, "TacticalMissile", 2);
    const Unit& truck = Add("MissileTruck", LocalPlayer, Near("Warsaw", -300, 0));
    Unit& tank = Add("Tank", enemy, Near("Warsaw", 0, 0));
    Reveal(tank);
    PlayerAISubPlan& plan = MakePlan({"MissileTruck"}, {"Tank"});
    plan.StrikeAtOnce();
    Run(plan, Continue);
    ASSERT_TRUE(RunUntil([&] { return HasOrderOfKind(truck, otStateUp); }));
    GiveOrder(tank, InitMoveOrder(Near("Warsaw", 0, 300)), true);
    int frames = 0;
    auto hasFired = [&] {
        if (frames++ % 100 == 0) Reveal(tank);
        return !referenceWorld->missiles.empty();
    };
    EXPECT_TRUE(RunUntil(hasFired, 1500));
}

TEST_F(Strikes, WhoIsSentElsewhereGoesAtOnceAndAlsoWhenThePlanEnds) {
    Add("MissileSubmarine", LocalPlayer, Near("Madrid", -3000, 0));
    Unit& submarine = Add("MissileSubmarine", LocalPlayer, Near("Madrid", -1200, 0));
    Unit& carrier = Add("Carrier", LocalPlayer, Near("Madrid", -1200, 100));
    Unit& base = Add("AirBase", LocalPlayer, Near("Berlin", 0, 50));
    Reveal(Add("RadarStation", enemy, Near("Lisbon", 100, 0)));
    Reveal(Add("RadarStation", enemy, Near("Warsaw", 0, 0)));
    PlayerAISubPlan& plan = MakePlan({"MissileSubmarine", "Carrier", "AirBase"}, {"VirtualCity", "RadarStation"});
    Run(plan, Continue);
    ASSERT_TRUE(RunUntil([&] {
        return HasOrderOfKind(submarine, otWait) && HasOrderOfKind(carrier, otLaunchAircraft) &&
               HasOrderOfKind(base, otLaunchAircraft);
    }));
    UnitOrder relocation = MakeRedeployOrder(base, base.Position, PatrolPoint{Near("Madrid", 0, 300)});
    relocation.opt.queued = true;
    GiveOrder(base, relocation, true);
    auto areUnderway = [&] {
        return std::ranges::all_of(std::array{&submarine, &carrier}, [](const Unit* ship) {
            return !ship->CurrentOrder.empty() && ship->CurrentOrder.front().kind == otGoto;
        });
    };
    for (Unit* ship : {&submarine, &carrier}) GiveOrder(*ship, InitMoveOrder(Near("Madrid", -2500, -300)), true);
    Frames(30);
    EXPECT_TRUE(areUnderway());
    plan.Stop(true);
    Frames(30);
    EXPECT_TRUE(areUnderway());
    EXPECT_TRUE(HasOrderOfKind(base, otDisassemble));
    for (const Unit* host : {&carrier, &base}) EXPECT_FALSE(HasOrderOfKind(*host, otLaunchAircraft));
}

TEST_F(Strikes, AShipThatHasFiredItsFarthestMissilesSailsThereWithTheOthers) {
    Stock(LocalPlayer, "CruiseMissile", 12);
    Unit& cruiser = Add("Cruiser", LocalPlayer, Near("Lisbon", -2800, 0));
    Unit& target = Add("SupplyShip", enemy, Near("Lisbon", -3300, 0));
    Reveal(target);
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        Unit& ship = *FindUnitByUID(cruiser.UID);
        ship.StoredMissiles.clear();
        for (MissileLoadEntry& entry : ship.Missiles)
            if (entry.type->Name == "CruiseMissile") entry.Count = 0;
    }
    PlayerAISubPlan& plan = MakePlan({"Cruiser"}, {"SupplyShip"});
    Run(plan, Restart);
    EXPECT_EQ(plan.Obstacle, StrikeObstacle::None);
    const float before = DistanceKmToUnit(cruiser, &target);
    EXPECT_TRUE(RunUntil([&] { return DistanceKmToUnit(cruiser, &target) < before - 5; }, 1000));
}

TEST_F(Strikes, PrioritiesRangeAndWeaponRulesChooseTheTargets) {
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    Unit& radar = Add("RadarStation", enemy, Near("Moscow", 0, 100));
    Unit& post = Add("CommandPost", enemy, Near("Moscow", 100, 0));
    Add("CommandPost", enemy, Near("Moscow", 0, 200));  // nearer, but never seen
    Reveal(radar);
    Reveal(post);
    PlayerAISubPlan& plan = MakePlan({"MissileSilo"}, {"RadarStation", "CommandPost"});
    Run(plan, Refresh);
    EXPECT_EQ(PlannedTargets(silo), std::vector{&radar}) << "the nearest";

    plan.Targets.ToggleUnitType(Type("RadarStation"), true);
    Run(plan, Refresh);
    EXPECT_EQ(PlannedTargets(silo), std::vector{&post}) << "the first priority";

    EXPECT_EQ(plan.Obstacle, StrikeObstacle::None);

    const std::pair<StrikeObstacle, std::function<void()>> obstacles[] = {
        {StrikeObstacle::OutOfReach, [&] { plan.MaxPlanRange = 500; }},
        {StrikeObstacle::NoWeapons, [&] { plan.AllowNuclear = false; }},
        {StrikeObstacle::NoTargets, [&] { plan.EnemyBitscale = {}, plan.IncludeEnemies = false; }},
        {StrikeObstacle::NoTargets,
         [&] {
             plan.Targets.Areas = {{.Circle = {Near("Madrid", 0, 0), 0.01f}}};
         }},
        {StrikeObstacle::NoMissiles, [&] { silo.Missiles.front().Count = 0, EmptyStockpile(); }},
        {StrikeObstacle::NoMissiles, [&] { plan.SelectBestConfig = true; }},
        {StrikeObstacle::NoWeapons, [&] { silo.Missiles.clear(); }},
    };
    const SubPlanSettings usual = plan;
    for (const auto& [obstacle, raise] : obstacles) {
        raise();
        Run(plan, Refresh);
        EXPECT_TRUE(PlannedTargets(silo).empty()) << int(obstacle);
        EXPECT_EQ(plan.Obstacle, obstacle);
        static_cast<SubPlanSettings&>(plan) = usual;
    }
}

TEST_F(Strikes, WhereTheTargetIsTooNearForTheBestWeaponsOthersStrike) {
    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        CompleteResearch(*FindMissileTypeByName("GlideVehicle", true)->Tech, LocalPlayer, false, false);
    }
    Stock(LocalPlayer, "GlideVehicle", 1);
    const City& city = CityNamed("Algiers");
    SetRelationInBothWorlds(city.Owner, RelationWar);
    Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    PlayerAISubPlan& plan = MakePlan({"MissileSilo"}, {});
    plan.Targets.Units = {city.CityUnit.reference};
    plan.EnemyBitscale = PlayerSet(city.Owner);
    Run(plan, Refresh);
    EXPECT_EQ(plan.Obstacle, StrikeObstacle::TooNear);
    plan.SelectBestConfig = true;
    Run(plan, Restart);
    EXPECT_TRUE(RunUntil([] { return !referenceWorld->missiles.empty(); }, 2000));
}

TEST_F(Strikes, APlanTellsThatShellsHarmNoCity) {
    Stock(LocalPlayer, "CruiseMissile", 12);
    const City& city = CityNamed("Algiers");
    SetRelationInBothWorlds(city.Owner, RelationWar);
    for (const char* type : {"MissileBoat", "Cruiser"}) {
        const Unit& ship = Add(type, LocalPlayer, Near("Algiers", 0, -100));
        PlayerAISubPlan& plan = MakePlan({type}, {});
        plan.Targets.Units = {city.CityUnit.reference};
        plan.EnemyBitscale = PlayerSet(city.Owner);
        Run(plan, Refresh);
        EXPECT_FALSE(PlannedTargets(ship).empty()) << type;
        EXPECT_EQ(plan.Obstacle == StrikeObstacle::HarmlessShells, ship.Type == Type("MissileBoat")) << type;
    }
}

TEST_F(Strikes, APlanTellsWhoHasItsAttackers) {
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    PlayerAISubPlan& first = MakePlan({"MissileSilo"}, {"VirtualCity"});
    PlayerAISubPlan& second = MakePlan({"MissileSilo"}, {"VirtualCity"});
    ThePlans.Slots[0]->Name = "Dawn";
    Run(first, Continue);
    Run(second, Refresh);
    EXPECT_EQ(second.Obstacle, StrikeObstacle::AttackersTaken);
    EXPECT_EQ(second.HolderName, "Dawn");
    first.Stop(false);
    silo.ExcludedFromStrikePlan = 2;
    Run(second, Refresh);
    EXPECT_EQ(second.Obstacle, StrikeObstacle::AttackersLeftOut);
    silo.ExcludedFromStrikePlan = 0;
    referenceWorld->noNukesTimer = 1000000;
    Run(second, Refresh);
    EXPECT_EQ(second.Obstacle, StrikeObstacle::WeaponsBanned);
    second.SelectBestConfig = true;
    Run(second, Refresh);
    EXPECT_EQ(second.Obstacle, StrikeObstacle::WeaponsBanned);
    second.PlanType = OccupationPlan;
    second.ResetRun();
    Run(second, Refresh);
    EXPECT_EQ(second.Obstacle, StrikeObstacle::NoRegion);
}

TEST_F(Strikes, WhoServesAPlanStaysWithIt) {
    const Unit& submarine = Add("MissileSubmarine", LocalPlayer, Near("Madrid", -1200, 0));
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 0, 60));
    PlayerAISubPlan& first = MakePlan({"MissileSubmarine"}, {"VirtualCity"});
    PlayerAISubPlan& second = MakePlan({"MissileSubmarine", "MissileSilo"}, {"VirtualCity"});
    Run(first, Continue);
    Run(second, Continue);
    EXPECT_TRUE(RunUntil([&] { return HasOrderOfKind(silo, otAttack); }));
    EXPECT_EQ(std::ranges::count(second.Attacker, &submarine), 0);
}

TEST_F(Strikes, ShipsThatResearchRebuildsStayInThePlan) {
    Unit& boat = Add("MissileBoat", LocalPlayer, Near("Algiers", 0, -100));
    Technology& rebuilding = *boat.Type->ChangeTypeOnTech;
    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        SetTechnologyProgress(rebuilding, LocalPlayer, 0);
    }
    PlayerAISubPlan& plan = MakePlan({"MissileBoat"}, {"VirtualCity"});
    {
        const WorldScope scope(headWorld);
        CompleteResearch(rebuilding, LocalPlayer, false, false);
    }
    ASSERT_TRUE(RunUntil([&] { return boat.Type == Type("StealthBoat"); }));
    Run(plan, Refresh);
    EXPECT_EQ(plan.Attacker, std::vector{&boat});
}

TEST_F(Strikes, WhatIsTakenOutOfARunningPlanIsReleasedAtOnce) {
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    Unit& submarine = Add("MissileSubmarine", LocalPlayer, Near("Madrid", -3000, 0));
    Unit& spared = Add("MissileSubmarine", LocalPlayer, Near("Madrid", -3000, 100));
    PlayerAISubPlan& subPlan = MakePlan({"MissileSilo", "MissileSubmarine"}, {"VirtualCity"});
    StrategicPlan& plan = *ThePlans.Slots[0];
    auto strikes = [](const Unit& unit) { return HasOrderOfKind(unit, otAttack); };
    Run(subPlan, Continue);
    ASSERT_TRUE(RunUntil([&] { return strikes(silo) && strikes(submarine) && strikes(spared); }));

    spared.ExcludedFromStrikePlan = 1;
    ApplyPlanExclusions();
    Frames(30);
    EXPECT_FALSE(strikes(spared));
    EXPECT_TRUE(strikes(submarine));

    auto toggle = [&](const char* type, PlayerAIGroupCollection SubPlanSettings::*side) {
        (OpenFirstPlan().*side).ToggleUnitType(Type(type), false);
        CommitPlanEdit();
        Frames(30);
    };
    toggle("MissileSubmarine", &SubPlanSettings::Attackers);
    EXPECT_FALSE(strikes(submarine));
    EXPECT_TRUE(strikes(silo));
    toggle("VirtualCity", &SubPlanSettings::Targets);
    EXPECT_TRUE(plan.IsRunning());
    EXPECT_FALSE(strikes(silo));
}

TEST_F(Strikes, WhoeverStillWaitsFiresAtOnceWhenAllNeedNoLongerHitTogether) {
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    const Unit& submarine = Add("MissileSubmarine", LocalPlayer, Near("Madrid", -1200, 0));
    PlayerAISubPlan& subPlan = MakePlan({"MissileSilo", "MissileSubmarine"}, {"VirtualCity"});
    subPlan.AutoContinue = false;
    Run(subPlan, Continue);
    ASSERT_TRUE(RunUntil([&] { return HasOrderOfKind(silo, otAttack) && HasOrderOfKind(submarine, otAttack); }));
    const Unit& waiting = HasOrderOfKind(silo, otWait) ? silo : submarine;
    ASSERT_TRUE(HasOrderOfKind(waiting, otWait));

    OpenFirstPlan().SimultaneousDestruction = false;
    CommitPlanEdit();
    EXPECT_TRUE(RunUntil([&] { return !HasOrderOfKind(waiting, otWait) && HasOrderOfKind(waiting, otAttack); }));
}

TEST_F(Strikes, WhatIsEditedCountsOnlyAfterTheOk) {
    const int neutral = CityNamed("Cairo").Owner;
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    Unit& submarine = Add("MissileSubmarine", LocalPlayer, Near("Madrid", -3000, 0));
    PlayerAISubPlan& subPlan = MakePlan({"MissileSilo"}, {"VirtualCity"});
    StrategicPlan& plan = *ThePlans.Slots[0];
    subPlan.StrikeAtOnce();
    Run(subPlan, Continue);
    auto findVictim = [&] {
        const UnitOrder* attack = FindOrderOfKind(silo, otAttack);
        return attack ? attack->target->City->Owner : -1;
    };
    ASSERT_TRUE(RunUntil([&] { return findVictim() == enemy; }));

    auto addPart = [&] {
        PlayerAISubPlan& added = *ThePlans.OpenPlan->SubPlans.emplace_back(std::make_unique<PlayerAISubPlan>());
        added.Attackers.ToggleUnitType(submarine.Type, false);
        added.Targets.ToggleUnitType(CityUnitType, false);
        added.InternalSync = false;
    };
    OpenFirstPlan().EnemyBitscale = PlayerSet(neutral);
    addPart();
    Frames(300);
    EXPECT_EQ(findVictim(), enemy);
    EXPECT_TRUE(submarine.CurrentOrder.empty());
    CancelPlanEdit();
    EXPECT_FALSE(subPlan.InternalSync);
    EXPECT_FALSE(subPlan.EnemyBitscale.Has(neutral));

    OpenFirstPlan().AllowNuclear = false;
    CommitPlanEdit();
    Frames(30);
    EXPECT_TRUE(plan.IsRunning());
    EXPECT_EQ(findVictim(), -1);

    OpenPlanForEdit(plan);
    addPart();
    CommitPlanEdit();
    EXPECT_TRUE(RunUntil([&] { return HasOrderOfKind(submarine, otAttack); }));
    OpenPlanForEdit(plan);
    ThePlans.OpenPlan->SubPlans.pop_back();
    CommitPlanEdit();
    EXPECT_TRUE(RunUntil([&] { return !HasOrderOfKind(submarine, otAttack); }));
    EXPECT_TRUE(plan.IsRunning());

    OpenFirstPlan().AllowNuclear = true;
    plan.StopAll(true);
    EXPECT_TRUE(RunUntil([&] { return GetPlannedOrders(silo); })) << "at rest it is planned as it is edited";
    CommitPlanEdit();
    EXPECT_TRUE(ThePlans.Slots[0]->SubPlans[0]->AllowNuclear);
}

TEST_F(Strikes, AnOkThatChangesNothingDisturbsNobody) {
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    PlayerAISubPlan& subPlan = MakePlan({"MissileSilo"}, {"VirtualCity"});
    Run(subPlan, Continue);
    ASSERT_TRUE(RunUntil([&] { return HasOrderOfKind(silo, otAttack); }));
    OpenFirstPlan().SuicideAttack = true;  // which is for aircraft
    CommitPlanEdit();
    Frames(40);
    EXPECT_TRUE(HasOrderOfKind(silo, otAttack));
    OpenPlanForEdit(*ThePlans.Slots[0]);
    ASSERT_TRUE(RunUntil([&] { return !subPlan.InternalSync && subPlan.ComputeState == PlayerAISubPlan::Idle; }, 40000))
        << "the second wave";
    CommitPlanEdit();
    EXPECT_EQ(subPlan.ComputeState, PlayerAISubPlan::Idle);
    EXPECT_FALSE(subPlan.InternalSync);
}

TEST_F(Strikes, TargetsAreStruckOnceUnlessSwampedAndCitiesShareTheWarheads) {
    std::vector<Unit*> silos;
    for (int i = 0; i < 6; i++) silos.push_back(&Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 30.f * float(i))));
    Reveal(Add("RadarStation", enemy, Near("Moscow", 0, 100)));
    PlayerAISubPlan& plan = MakePlan({"MissileSilo"}, {"RadarStation"});
    auto planned = [&] {
        Run(plan, Refresh);
        std::multiset<const Unit*> targets;
        for (const Unit* silo : silos)
            for (const Unit* target : PlannedTargets(*silo)) targets.insert(target);
        return targets;
    };
    EXPECT_EQ(planned().size(), 1u);
    plan.SaturateAttack = true;
    EXPECT_EQ(planned().size(), 6u);
    silos[0]->ExcludedFromStrikePlan = 1;
    silos[0]->WarPlanState.reset();
    EXPECT_EQ(planned().size(), 5u);

    plan.SaturateAttack = false;
    plan.Targets.AllowedTypes = {MakeUnitTypeCount(CityUnitType, 0)};
    plan.Attackers.ToggleUnitType(Type("MissileSubmarine"), false);
    for (float submarines : {0, 1, 2}) {
        const auto cities = planned();
        EXPECT_EQ(cities.size(), 5u);
        EXPECT_EQ(std::set(cities.begin(), cities.end()).size(), 5u) << "beside submarines: " << submarines;
        Add("MissileSubmarine", LocalPlayer, Near("London", 200, -500 + 50 * submarines));
    }
}

TEST_F(Strikes, ABaseLaunchesItsAircraftInWaves) {
    Unit& base = Add("AirBase", LocalPlayer, Near("Moscow", -700, 300));
    const auto waves = BuildLaunchWaves(base, [](const Unit& guest) { return guest.Type == Type("AttackPlane"); });
    ASSERT_EQ(waves.size(), 3u) << "six of them, two at a time";
    for (size_t i = 0; i < 3; i++) {
        EXPECT_EQ(waves[i].entries.size(), 2u);
        EXPECT_FLOAT_EQ(waves[i].launchTime, float(2 - i) * GlobalAircraftLaunchDelayModifier * base.Type->SlotTime[0]);
    }

    std::set<const Unit*> targets;
    for (int i = 0; i < 3; i++) {
        Unit& radar = Add("RadarStation", enemy, Near("Moscow", -300, 300 + 30.f * float(i)));
        Reveal(radar);
        targets.insert(&radar);
    }
    PlayerAISubPlan& planes = MakePlan({"AttackPlane"}, {"RadarStation"});
    Run(planes, Refresh);
    EXPECT_EQ(planes.Obstacle, StrikeObstacle::AttackersAboard);

    PlayerAISubPlan& plan = MakePlan({"AirBase"}, {"RadarStation"});
    Run(plan, Restart);
    std::set<const Unit*> attacked;
    auto allUnderAttack = [&] {
        for (const UnitRefNode& aircraft : base.LaunchedHosted)
            if (const UnitOrder* attack = FindOrderOfKind(*aircraft.unit, otAttack)) attacked.insert(attack->target);
        return attacked == targets;
    };
    EXPECT_TRUE(RunUntil(allUnderAttack, 20000));
}

TEST_F(Strikes, APlanTellsWhyItStrikesNothing) {
    LoadLanguageTables();
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    Add("AirBase", LocalPlayer, Near("Madrid", 0, 60));
    PlayerAISubPlan& plan = MakePlan({"MissileSilo", "Bomber"}, {"VirtualCity"});
    auto describe = [&] {
        Run(plan, Refresh);
        return DescribePlan(*ThePlans.Slots[0]);
    };
    EXPECT_EQ(describe(), "");
    EXPECT_FALSE(PlannedTargets(silo).empty());
    plan.MaxPlanRange = 500;
    EXPECT_EQ(describe(), "No strike: no target is within reach");
    plan.Command(Refresh);
    EXPECT_EQ(DescribePlan(*ThePlans.Slots[0]), "No strike: no target is within reach") << "while it is planned anew";
    plan.MaxPlanRange = UnlimitedPlanRange;
    plan.Attackers.AllowedTypes = {{Type("Bomber")}};
    EXPECT_EQ(describe(), "No strike: choose the base or the ship that carries them");
}

TEST_F(Strikes, AttackersLeaveTheirGroupForThePlan) {
    Unit& leader = Add("Frigate", LocalPlayer, Near("Madrid", -1250, 0));
    Unit& submarine = Add("MissileSubmarine", LocalPlayer, Near("Madrid", -1200, 0));
    GiveOrder(submarine, InitUnitOrder(otFollow, leader.Position, &leader), true);
    PlayerAISubPlan& plan = MakePlan({"MissileSubmarine"}, {"VirtualCity"});
    Run(plan, Refresh);
    Run(plan, Continue);
    EXPECT_TRUE(RunUntil([&] { return HasOrderOfKind(submarine, otAttack); }));
    EXPECT_FALSE(HasOrderOfKind(submarine, otFollow));
}

// Those of short range too, while others fly for long.
TEST_F(Strikes, AircraftWaitAboardUntilTheirHitsComeTogether) {
    Stock(LocalPlayer, "NuclearCruiseMissile", 30);
    Unit& base = Add("AirBase", LocalPlayer, Near("Berlin", 0, 50));
    const size_t guests = base.Hosted.size();
    PlayerAISubPlan& plan = MakePlan({"AirBase"}, {"VirtualCity"});
    plan.SelectBestConfig = true;
    plan.AutoContinue = false;
    Run(plan, Continue);
    ASSERT_TRUE(RunUntil([&] { return HasOrderOfKind(base, otLaunchAircraft); }));
    const auto launches = std::ranges::count(base.CurrentOrder, otLaunchAircraft, &UnitOrder::kind);
    std::set<uint32_t> shooters;
    auto allHaveFired = [&] {
        for (const UnitNode& node : referenceWorld->missiles)
            if (node.unit->Owner == LocalPlayer) shooters.insert(FindLauncher(*node.unit).UID);
        return shooters.size() == size_t(launches);
    };
    EXPECT_TRUE(RunUntil([&] { return allHaveFired() || !plan.Started; }, 40000) && RunUntil(allHaveFired, 200))
        << shooters.size() << " of " << launches;
    EXPECT_EQ(base.Hosted.size() + base.LaunchedHosted.size(), guests);
}

// Each loads four. Those for whom none are left fly in the next wave, with what is there then.
TEST_F(Strikes, NoBomberIsToldToFlyWithMissilesThatOthersTake) {
    const Unit& base = Add("AirBase", LocalPlayer, Near("Berlin", 0, 50));
    Stock(LocalPlayer, "NuclearCruiseMissile", 8);
    PlayerAISubPlan& plan = MakePlan({"AirBase", "Bomber"}, {"VirtualCity"});
    plan.SelectBestConfig = true;
    Run(plan, Continue);
    ASSERT_TRUE(RunUntil([&] { return HasOrderOfKind(base, otLaunchAircraft); }));
    EXPECT_EQ(std::ranges::count_if(
                  base.CurrentOrder,
                  [](const UnitOrder& order) { return order.subject && order.subject->Type == Type("Bomber"); }),
              2);
    std::map<uint32_t, std::string> left;  // with which weapons
    auto haveAllLeft = [&] {
        for (const UnitRefNode& aircraft : base.LaunchedHosted)
            if (aircraft.unit->Type == Type("Bomber")) left[aircraft.unit->UID] = aircraft.unit->ConfigUsed->Name;
        return left.size() == 4;
    };
    EXPECT_TRUE(RunUntil(haveAllLeft, 40000)) << left.size();
    EXPECT_EQ(std::ranges::count(std::views::values(left), "Nuclear"), 2);
    EXPECT_FALSE(plan.InternalSync || plan.SimultaneousDestruction) << "further waves wait for nobody";
}

TEST_F(Strikes, WhatArrivesOneSoonAfterAnotherLoadsEveryEmptyLauncher) {
    Stock(LocalPlayer, "AbmInterceptor", 40);
    std::vector<const Unit*> sites;
    for (const float east : {0.f, 150.f, 300.f})
        sites.push_back(&Add("InterceptorSite", LocalPlayer, Near("Berlin", -east, 50)));
    EmptyStockpile();
    const int room = sites[0]->Missiles.front().Count;
    ASSERT_GT(room, 0);
    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        for (const Unit* site : sites) FindUnitByUID(site->UID)->Missiles.front().Count = 0;
    }
    for (int i = 0; i < 3 * room; i++) {
        {
            const WorldScope scope(headWorld);
            ChangeMissileReserve(LocalPlayer, *FindMissileTypeByName("AbmInterceptor", true), 1);
        }
        Frames(2);
        if (i % 4 == 3) RefillFromStockpileIfRequested(nullptr);  // as each frame on the screen does
    }
    EXPECT_TRUE(RunUntil([&] {
        RefillFromStockpileIfRequested(nullptr);
        return std::ranges::all_of(sites, [&](const Unit* site) { return site->Missiles.front().Count == room; });
    })) << sites[0]->Missiles.front().Count
        << ' ' << sites[1]->Missiles.front().Count << ' ' << sites[2]->Missiles.front().Count << " of " << room;
}

TEST_F(Strikes, TheMissileInStockIsForTheLauncherThatHasATarget) {
    const Unit& near = Add("MissileSilo", LocalPlayer, Near("Berlin", 0, 50));
    const Unit& far = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    auto spend = [&] {
        for (WorldState* world : {referenceWorld, headWorld}) {
            const WorldScope scope(world);
            for (const Unit* silo : {&near, &far}) FindUnitByUID(silo->UID)->Missiles.front().Count = 0;
        }
    };
    auto isOneLoaded = [&] {
        RefillFromStockpileIfRequested(nullptr);  // as each frame on the screen does
        return !IsOutOfWeapons(near, true) || !IsOutOfWeapons(far, true);
    };
    spend();
    EmptyStockpile();
    Stock(LocalPlayer, "IntercontinentalMissile", 1);
    PlayerAISubPlan& plan = MakePlan({"MissileSilo"}, {"VirtualCity"});
    plan.MaxPlanRange = 2000;
    Run(plan, Continue);
    EXPECT_TRUE(RunUntil(isOneLoaded));
    EXPECT_TRUE(HasOrderOfKind(near, otAttack));
    EXPECT_FALSE(IsOutOfWeapons(near, true)) << "of a plan";

    plan.Stop(false);
    Frames(40);
    spend();
    Unit& city = *CityNamed("Moscow").CityUnit.reference;
    GiveOrder(*FindUnitByUID(far.UID), InitUnitOrder(otAttack, city.Position, &city), true);
    Frames(40);
    {
        const WorldScope scope(headWorld);
        ChangeMissileReserve(LocalPlayer, *FindMissileTypeByName("IntercontinentalMissile", true), 1);
    }
    EXPECT_TRUE(RunUntil(isOneLoaded));
    EXPECT_TRUE(HasOrderOfKind(far, otAttack));
    EXPECT_FALSE(IsOutOfWeapons(far, true)) << "by hand";
}

// It waits for a launcher that is farther away.
TEST_F(Strikes, AnEmptyLauncherLoadsAtOnceWhatItsStrikeAsksFor) {
    Add("MissileSilo", LocalPlayer, Near("Berlin", -250, 0));
    const Unit& near = Add("MissileSilo", LocalPlayer, Near("Berlin", 0, 50));
    const Unit& far = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    {
        const WorldScope scope(headWorld);
        CompleteResearch(*FindMissileTypeByName("GlideVehicle", true)->Tech, LocalPlayer, false, false);
    }
    Frames(40);
    EmptyStockpile();
    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        SetWeaponConfig(*FindUnitByUID(near.UID), FindWeaponConfig(*near.Type, "Glider"), true, false);
        world->players[LocalPlayer].AvailableMissiles.clear();
        FindUnitByUID(far.UID)->Missiles.front().Count = 0;
    }
    Stock(LocalPlayer, "IntercontinentalMissile", 1);
    PlayerAISubPlan& plan = MakePlan({"MissileSilo"}, {"VirtualCity"});
    plan.SelectBestConfig = true;
    plan.MaxPlanRange = 2000;
    Run(plan, Continue);
    ASSERT_TRUE(RunUntil([&] { return HasOrderOfKind(near, otWait); }));
    Frames(40);
    EXPECT_FALSE(IsOutOfWeapons(near, true));
    EXPECT_TRUE(IsOutOfWeapons(far, true));
}

TEST_F(Strikes, WhoIsInFlightAndShortOfFuelStrikesAtOnce) {
    Stock(LocalPlayer, "NuclearCruiseMissile", 30);
    const Unit& bomber = LaunchBomber(Near("Berlin", -60, 0), Near("Warsaw", 0, 0));
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        FindUnitByUID(bomber.UID)->RangeLeft = 600;
    }
    PlayerAISubPlan& plan = MakePlan({"Bomber", "AirBase"}, {"VirtualCity"});
    plan.SelectBestConfig = true;  // others fly far
    Run(plan, Continue);
    ASSERT_TRUE(RunUntil([&] { return HasOrderOfKind(bomber, otAttack); }));
    EXPECT_FALSE(HasOrderOfKind(bomber, otWait));
}

TEST_F(Strikes, AircraftOfAPlanLoadAtHomeNotInFlight) {
    Unit& bomber = LaunchBomber(Near("Madrid", -60, 0), Near("Moscow", -1500, 0));
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        FindUnitByUID(bomber.UID)->Missiles.front().Count = 4;  // a salvo
    }
    PlayerAISubPlan& plan = MakePlan({"Bomber"}, {"VirtualCity"});
    Run(plan, Continue);
    ASSERT_TRUE(RunUntil([&] { return bomber.Missiles.front().Count == 0; }, 6000));
    EXPECT_TRUE(plan.Started);
    Frames(100);
    EXPECT_TRUE(bomber.OnMap);
    EXPECT_EQ(bomber.Missiles.front().Count, 0);
}

TEST_F(Strikes, AircraftComeHomeFromStrikesThatAreCalledOffAlone) {
    const Unit& base = Add("AirBase", LocalPlayer, Near("Moscow", -700, 300));
    PlayerAISubPlan& subPlan = MakePlan({"AirBase", "AttackPlane", "Bomber", "Helicopter"}, {"VirtualCity"});
    StrategicPlan& plan = *ThePlans.Slots[0];
    auto listStrikes = [&] {
        std::set<std::pair<uint32_t, const Unit*>> strikes;
        for (const UnitRefNode& aircraft : base.LaunchedHosted)
            if (const UnitOrder* attack = FindOrderOfKind(*aircraft.unit, otAttack))
                strikes.emplace(aircraft.unit->UID, attack->target);
        return strikes;
    };
    const std::function<void()> endings[] = {[&] { plan.StopAll(true); },
                                             [&] {
                                                 OpenFirstPlan().EnemyBitscale = {};
                                                 CommitPlanEdit();
                                             }};
    for (const auto& callOff : endings) {
        subPlan.EnemyBitscale = PlayerSet(enemy);
        Run(subPlan, Restart);
        ASSERT_TRUE(RunUntil([&] { return listStrikes().size() >= 2; }, 5000));
        Run(subPlan, Continue);  // those in flight are attackers of their own now
        const auto underWay = listStrikes();
        OpenFirstPlan().RebuildWarhead ^= true;
        CommitPlanEdit();
        Frames(30);
        EXPECT_TRUE(std::ranges::includes(listStrikes(), underWay)) << "whoever is on his way flies on";
        callOff();
        Frames(30);
        EXPECT_TRUE(listStrikes().empty());
    }
}

TEST_F(Strikes, AUnitServesOneRunningPlanWhichPeaceEnds) {
    Unit& submarine = Add("MissileSubmarine", LocalPlayer, Near("Madrid", -3000, 0));
    PlayerAISubPlan& first = MakePlan({"MissileSubmarine"}, {"VirtualCity"});
    PlayerAISubPlan& second = MakePlan({"MissileSubmarine"}, {"VirtualCity"});
    first.EnemyBitscale = {};
    first.IncludeEnemies = true;  // whoever they are
    Frames(5);
    Run(first, Continue);
    Run(second, Continue);
    EXPECT_EQ(first.Attacker, std::vector{&submarine});
    EXPECT_TRUE(second.Attacker.empty());
    ASSERT_TRUE(RunUntil([&] { return HasOrderOfKind(submarine, otAttack); }));

    StrategicPlan& plan = *ThePlans.Slots[0];
    OpenPlanForEdit(plan);
    CancelPlanEdit();
    ASSERT_TRUE(plan.IsRunning());
    OpenPlanForEdit(plan);
    SetRelationInBothWorlds(enemy, RelationPeace);
    Frames(60);
    CancelPlanEdit();
    EXPECT_FALSE(plan.IsRunning());
    EXPECT_FALSE(HasOrderOfKind(submarine, otAttack));
}

TEST_F(Strikes, APlanThatStartsStrikesNothingOfAnother) {
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    PlayerAISubPlan& first = MakePlan({"MissileSilo"}, {"VirtualCity"});
    PlayerAISubPlan& second = MakePlan({"MissileSilo"}, {"VirtualCity"});
    const int other = CityNamed("Cairo").Owner;
    SetRelationInBothWorlds(other, RelationWar);
    second.EnemyBitscale = PlayerSet(other);
    Run(first, Refresh);
    Run(second, Refresh);
    first.Command(Refresh);
    second.Command(Continue);
    ASSERT_TRUE(RunUntil([&] { return HasOrderOfKind(silo, otAttack); }));
    for (const UnitOrder& order : silo.CurrentOrder) EXPECT_TRUE(!order.target || order.target->Owner == other);
    EXPECT_TRUE(first.Attacker.empty());
}

TEST_F(Strikes, PlansMayGoWhileTheyAreComputed) {
    for (int i = 0; i < 10; i++) Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 30.f * float(i)));
    for (int round = 0; round < 50; round++) {
        PlayerAISubPlan& plan = MakePlan({"MissileSilo"}, {"VirtualCity"});
        plan.EnemyBitscale = PlayerSet::Everybody;
        plan.ResetRun();
        plan.Command(Refresh);
        DispatchPlanRequests();
        const auto computation = plan.Computation;
        DeletePlanSlot(*ThePlans.Slots[0]);
        if (round % 10 == 9) StopWarPlanThread();
        while (!computation->done) SleepForMilliseconds(1);
        StartWarPlanThread();
    }
    PlayerAISubPlan& plan = MakePlan({"MissileSilo"}, {"VirtualCity"});
    Run(plan, Refresh);
    plan.Command(Continue);
    {
        const PlanWorldHold hold;
        DispatchPlanRequests();
        StopWarPlanThread();  // as when the player looks into the menu
    }
    StartWarPlanThread();
    EXPECT_TRUE(RunUntil([&] { return plan.Started; }));
    EXPECT_FALSE(plan.CurrentTarget.empty());
}

TEST_F(Strikes, AnOccupationSendsTanksToTheCitiesAndEndsWithThem) {
    Unit& tank = Add("Tank", LocalPlayer, Near("Moscow", 0, 90));
    PlayerAISubPlan& plan = MakePlan({}, {});
    plan.PlanType = OccupationPlan;
    plan.ApplyPlanType(false);
    plan.Targets.Areas = {{.Circle = {Near("Moscow", 0, 0), 50 * RadiansPerKm}}};
    PlayerAISubPlan& strike = *ThePlans.Slots[0]->SubPlans.emplace_back(std::make_unique<PlayerAISubPlan>());
    plan.ResetRun();
    Run(plan, Refresh);
    EXPECT_TRUE(GetPlannedOrders(tank));
    Frames(40);
    EXPECT_TRUE(tank.CurrentOrder.empty());

    const GlobePoint home = tank.Position;
    plan.Attackers.Areas = {{.Circle = {home, 10 * RadiansPerKm}}};
    Run(plan, Continue);
    TheSpeedDial->speeds.fill(4);
    ASSERT_TRUE(RunUntil([&] { return DistanceKmToLocation(tank, home) > 15; }, 20000));
    OpenFirstPlan().AllowNuclear = false;
    CommitPlanEdit();
    EXPECT_TRUE(RunUntil([&] { return !plan.Started; }, 20000));
    EXPECT_LT(DistanceKmToLocation(tank, CityNamed("Moscow").Position), tank.Type->OccupationRadius);

    Run(strike, Continue);
    plan.InternalSync = false;
    GiveOrder(tank, InitMoveOrder(Near("Moscow", 0, 600)), true);
    Frames(1000);
    EXPECT_GT(DistanceKmToLocation(tank, CityNamed("Moscow").Position), 300)
        << "this part is over, though another one of the plan runs";
}

// It lists every tank, also those that can't drive there.
TEST_F(Strikes, AnOccupationThatEndsLeavesTheOrdersOfThePlayer) {
    Unit& taker = Add("Tank", LocalPlayer, Near("Moscow", 0, 500));
    Unit& recalled = Add("Tank", LocalPlayer, Near("Moscow", 40, 500));
    Unit& onIsland = Add("Tank", LocalPlayer, Near("London", 0, -30));
    PlayerAISubPlan& plan = MakePlan({}, {});
    plan.PlanType = OccupationPlan;
    plan.ApplyPlanType(false);
    plan.Targets.Areas = {{.Circle = {Near("Moscow", 0, 0), 50 * RadiansPerKm}}};
    plan.ResetRun();
    auto goes = [](const Unit& unit) { return HasOrderOfKind(unit, otGoto); };
    GiveOrder(onIsland, InitMoveOrder(CityNamed("Glasgow").Position), true);
    Run(plan, Continue);
    ASSERT_TRUE(RunUntil([&] { return goes(taker) && goes(recalled) && goes(onIsland); }));

    GiveOrder(recalled, InitMoveOrder(Near("Moscow", 0, 900)), true);
    Frames(10);
    recalled.ExcludedFromStrikePlan = 1;
    ApplyPlanExclusions();
    Frames(30);
    EXPECT_TRUE(goes(recalled) && goes(taker));
    plan.Stop(false);
    Frames(30);
    EXPECT_FALSE(goes(taker));
    EXPECT_TRUE(goes(onIsland));
}

// What holds it back may end while it runs.
TEST_F(Strikes, APlanThatWaitsTellsWithWhomItBeginsAWar) {
    LoadLanguageTables();
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    SetRelationInBothWorlds(enemy, RelationPeace);
    PlayerAISubPlan& plan = MakePlan({"MissileSilo"}, {"VirtualCity"});
    const std::string war = "May begin a war with " + PlayerTable[enemy].ResolvedName;
    auto inBothWorlds = [](const std::function<void(WorldState&)>& change) {
        for (WorldState* world : {referenceWorld, headWorld}) {
            const WorldScope scope(world);
            change(*world);
        }
    };
    auto setTreaty = [&](int64_t end) {
        inBothWorlds([&](WorldState& world) {
            world.players[LocalPlayer].CeaseFire[enemy] = world.players[enemy].CeaseFire[LocalPlayer] = end;
        });
    };

    setTreaty(0);
    inBothWorlds([](WorldState& world) { world.noNukesTimer = 36000; });
    Run(plan, Refresh);
    EXPECT_EQ(DescribePlan(*ThePlans.Slots[0]), "Holds its fire until its weapons are allowed. " + war);

    inBothWorlds([](WorldState& world) { world.noNukesTimer = 0; });
    EXPECT_EQ(DescribePlan(*ThePlans.Slots[0]), war) << "also before it is planned anew";
    setTreaty(36000);
    Run(plan, Refresh);
    EXPECT_EQ(DescribePlan(*ThePlans.Slots[0]), "A treaty still protects the chosen nations. " + war);

    Run(plan, Continue);
    Frames(60);
    EXPECT_FALSE(HasOrderOfKind(silo, otAttack));
    EXPECT_EQ(DescribePlan(*ThePlans.Slots[0]), "A treaty still protects the chosen nations");
    setTreaty(0);
    EXPECT_TRUE(RunUntil([&] { return HasOrderOfKind(silo, otAttack); }));
    EXPECT_TRUE(RunUntil([&] { return IsAtWarWith(LocalPlayer, enemy); }, 5000));
}

TEST_F(Strikes, APlanBeginsNoWarBeyondItsRegions) {
    LoadLanguageTables();
    Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    PlayerAISubPlan& plan = MakePlan({"MissileSilo"}, {"VirtualCity", "RadarStation"});
    plan.EnemyBitscale = PlayerSet::Everybody;
    const City& city = CityNamed("Cairo");
    plan.Targets.ToggleRegion(city.RegionIndex);
    Run(plan, Refresh);
    const std::string owner = PlayerTable[city.Owner].ResolvedName;
    EXPECT_EQ(DescribePlan(*ThePlans.Slots[0]), "May begin a war with " + owner);
    const int guest = CityNamed("New York").Owner;
    ASSERT_NE(guest, city.Owner);
    Reveal(Add("RadarStation", guest, Near("Cairo", 0, 60)));
    EXPECT_THAT(DescribePlan(*ThePlans.Slots[0]),
                testing::AllOf(testing::HasSubstr(owner), testing::HasSubstr(PlayerTable[guest].ResolvedName)));
}

TEST_F(Strikes, APlanTellsWhatItsTroopsWontTake) {
    LoadLanguageTables();
    const City& city = CityNamed("Algiers");
    Add("Tank", LocalPlayer, Near("Algiers", 0, 90));
    PlayerAISubPlan& plan = MakePlan({}, {});
    plan.PlanType = OccupationPlan;
    plan.ApplyPlanType(true);
    plan.Targets.ToggleRegion(city.RegionIndex);
    const StrategicPlan& whole = *ThePlans.Slots[0];
    for (PlayerAISubPlan::Order command : {Refresh, Continue}) {
        Run(plan, command);
        EXPECT_EQ(DescribePlan(whole),
                  "To take land there, declare war on " + PlayerTable[city.Owner].ResolvedName + " first");
    }
    SetRelationInBothWorlds(city.Owner, RelationWar);
    EXPECT_EQ(DescribePlan(whole), "") << "all others are at peace, and it leaves them alone";
    Reveal(Add("AirBase", city.Owner, Near("Algiers", 0, 60)));
    plan.Targets.AllowedTypes = {{Type("AirBase")}};
    plan.Stop(false);
    Run(plan, Refresh);
    EXPECT_EQ(DescribePlan(whole), "Troops are only sent to cities: choose these too");
}

// ---- Upkeep ----

TEST_F(Strikes, WaitingUnitsOrderWhatTheyLackOnceAndTakeItWhenItIsBuilt) {
    Unit& boat = Add("MissileSubmarine", LocalPlayer, Near("Lisbon", -60, 0));
    Add("NavalBase", LocalPlayer, Near("Lisbon", 0, 0));
    Unit& base = Add("AirBase", LocalPlayer, Near("Madrid", -60, 0));
    const size_t guests = base.Hosted.size();
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        Unit &ownBoat = *FindUnitByUID(boat.UID), &ownBase = *FindUnitByUID(base.UID);
        ownBoat.Missiles.front().Count--;
        ownBoat.State |= WaitsForMissiles;
        ownBase.State |= WaitsForGuests;
        world->players[LocalPlayer].AvailableUnits.clear();
    }
    LoseGuest(base);
    EmptyStockpile();
    const PlayerWorldState& own = referenceWorld->players[LocalPlayer];
    EXPECT_TRUE(RunUntil([&] { return !own.Construction.empty(); }));

    TheSpeedDial->speeds.fill(4);
    EXPECT_TRUE(RunUntil([&] { return !boat.State && !base.State; }, 20000));
    EXPECT_TRUE(IsFullyLoaded(boat, true));
    EXPECT_EQ(base.Hosted.size() + base.LaunchedHosted.size(), guests);
    Frames(20);
    EXPECT_TRUE(own.Construction.empty());
    EXPECT_TRUE(own.AvailableMissiles.empty());
    EXPECT_EQ(SumUnitTypeCount(own.AvailableUnits, base.Hosted.back().unit->Type), 0);
}

TEST_F(Strikes, WhoWaitsForWhatIsNotThereLeavesTheRestToTheOthers) {
    Add("NavalBase", LocalPlayer, Near("Lisbon", 0, 0));
    Unit& boat = Add("MissileSubmarine", LocalPlayer, Near("Lisbon", -60, 0));
    Unit& cruiser = Add("Cruiser", LocalPlayer, Near("Lisbon", -60, 20));
    EmptyStockpile();
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        for (const Unit* unit : {&boat, &cruiser}) {
            Unit& own = *FindUnitByUID(unit->UID);
            own.Missiles.front().Count--;
            own.State |= WaitsForMissiles;
        }
    }
    Stock(LocalPlayer, "CruiseMissile", 40);
    EXPECT_TRUE(RunUntil([&] { return !(cruiser.State & WaitsForMissiles); }, 600));
    EXPECT_TRUE(boat.State & WaitsForMissiles);
}

TEST_F(Strikes, AHostThatIsFilledTwiceTakesNobodyTwice) {
    Unit& base = Add("AirBase", LocalPlayer, Near("Madrid", -60, 0));
    UnitType* type = base.Hosted.back().unit->Type;
    const size_t guests = base.Hosted.size();
    LoseGuest(base);
    for (WorldState* world : {referenceWorld, headWorld}) {
        UnitTypeCountList& reserve = world->players[LocalPlayer].AvailableUnits;
        reserve.clear();
        AddUnitTypeCount(reserve, type, 3);
    }
    for (int clicks = 0; clicks < 2; clicks++) FillHostedUnits(base, {.order = true});
    Frames(60);
    EXPECT_EQ(base.Hosted.size(), guests);
    EXPECT_EQ(SumUnitTypeCount(referenceWorld->players[LocalPlayer].AvailableUnits, type), 2);
    EXPECT_TRUE(base.PendingHostedRequests.empty());
}

TEST_F(Strikes, LostRequestsHoldTheUpkeepBackOnlyForAWhile) {
    PendingRequestCounters& counters = PlayerTable[LocalPlayer].WarPlanCounters;
    for (int32_t* counter : {&counters.PendingCreates, &counters.PendingWeaponRequests}) {
        *counter = 1;
        Frames(140);
        EXPECT_EQ(*counter, 1);
        Frames(20);
        EXPECT_EQ(*counter, 0);
    }
}
