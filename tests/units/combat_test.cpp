#include <array>
#include <optional>
#include <random>

#include "core/memory/bit_stream.h"
#include "effects/effect_steps.h"
#include "effects/live_explosions.h"
#include "moving_units.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/values.h"
#include "rules/technologies/registry.h"
#include "session/files/explosion_sections.h"
#include "state/explosion.h"
#include "state/units/unit_fetch.h"
#include "units/combat/weapon_ranges.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/launch.h"
#include "units/movement/motion.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/tick/missile_steps.h"
#include "units/tick/unit_step.h"
#include "units/units_on_map.h"

class Combat : public MovingUnits {
  protected:
    Combat() {
        world.tick = 1000;
        PlayerTable[0].AI = PlayerTable[1].AI = false;
        world.players[0].Relations[1] = world.players[1].Relations[0] = RelationWar;
        for (Technology* technology : Technologies.all)
            for (auto& half : technology->progress) half.fill(technology->points);
        RecomputeProjectedValues(-1);
    }
    // Armed, and seen by everybody.
    Unit& AddArmed(const char* type, int owner, float x, float y) {
        Unit& unit = Add(type, owner, x, y);
        unit.ConfigUsed = &unit.Type->WeaponConfigs.front();
        unit.Missiles = GetMissilesForUnit(*unit.ConfigUsed, unit);
        for (VisibilityRecord& record : unit.Visibility)
            record = {1, true, true, 1, unit.Position, unit.HeadingNormal, 0, {}, {}};
        return unit;
    }
    static float Distance(const Unit& a, const Unit& b) { return DistanceKmToUnit(a, &b); }
    static float MapX(float km) { return km / 40960; }

    bool Attack(Unit& unit, Unit& target, int ticks) {
        unit.CurrentOrder = {InitUnitOrder(otAttack, target.Position, &target)};
        while (ticks-- > 0 && target.power > 0) {
            Tick();
        }
        return target.power <= 0;
    }
};

TEST_F(Combat, AnAttackerComesIntoRangeAndFightsOn) {
    for (auto [attacker, distance] :
         {std::pair("Tank", 8.0f), {"Tank", 60.0f}, {"Artillery", 60.0f}, {"Fighter", 300.0f}}) {
        const char* victim = attacker == std::string("Fighter") ? "Bomber" : "Tank";
        Unit& unit = AddArmed(attacker, 0, 0.3f, 0.35f);
        Unit& target = AddArmed(victim, 1, 0.3f + MapX(distance), 0.35f);
        target.Missiles.clear();
        EXPECT_TRUE(Attack(unit, target, 40000))
            << attacker << " still has to take " << target.power << " at " << Distance(unit, target) << " km";
        EXPECT_EQ(target.DestroyedByThisUnit, &unit) << attacker;
        target.power = unit.power = 0;
    }
}

// In a network game each word about its way goes to everybody.
TEST_F(Combat, WhoeverChasesAHelicopterNeedsNoWordsForEachTick) {
    Unit &fighter = AddArmed("Fighter", 0, 0.3f, 0.35f), &helicopter = AddArmed("Helicopter", 1, 0.32f, 0.35f);
    fighter.CurrentOrder = {InitUnitOrder(otAttack, helicopter.Position, &helicopter)};
    int told = 0;
    for (int tick = 0; tick < 100; tick++, world.tick++) {
        SetPosition(helicopter, {helicopter.Position.mapX + MapX(GetSpeed(helicopter) * TickTime), 0.35f});
        fighter.NotifyFlags = 0;
        StepOrders(fighter, TickTime);
        told += (fighter.NotifyFlags & NotifyRoute) != 0;
    }
    EXPECT_LT(told, 5);
}

TEST_F(Combat, AnAircraftWithoutHomeAndAmmunitionFliesOn) {
    Unit& plane = AddArmed("AttackPlane", 0, 0.3f, 0.35f);
    AddArmed("Tank", 1, 0.3f + MapX(100), 0.35f).Missiles.clear();
    Tick(20);
    ASSERT_TRUE(HasOrderOfKind(plane, otAttack));
    for (MissileLoadEntry& weapon : plane.Missiles) weapon.Count = 0;
    const GlobePoint before = plane.Position;
    Tick(100);
    EXPECT_GT(DistanceKmToLocation(plane, before), 50 * GetSpeed(plane) * TickTime);
}

TEST_F(Combat, AStrikeOnACityCostsItPeople) {
    City& city = *map->Cities[1];
    ASSERT_TRUE(city.CityUnit.head);
    const int32_t people = city.Population.head;
    Unit& launcher = AddArmed("MissileTruckReady", 0, city.Position.mapX - MapX(150), city.Position.mapY);
    GiveOrder(launcher, InitUnitOrder(otAttack, city.Position, city.CityUnit.head), false);
    const int32_t loaded = launcher.Missiles.front().Count;
    Tick(4000);
    EXPECT_TRUE(launcher.CurrentOrder.empty());
    EXPECT_EQ(launcher.Missiles.front().Count, loaded - 1);
    EXPECT_LT(city.Population.head, people);
    EXPECT_GT(city.Population.head, 0);
}

// But near enough to besiege it themselves.
TEST_F(Combat, TroopsForABesiegedCityAreLandedOutsideTheRing) {
    const Unit& city = *map->Cities[1]->CityUnit.head;
    const Unit& troops = AddArmed("Tank", city.Owner, city.Position.mapX + MapX(200), city.Position.mapY);
    for (const float km : {10.0f, 24.0f}) {
        const Unit& besieger =
            AddArmed("Tank", !city.Owner, city.Position.mapX, city.Position.mapY + km * RadiansPerKm / Pi);
        Tick(60);
        GlobePoint place;
        FindSiegeDeployPoint(troops, troops.Position, city.Position, place);
        EXPECT_GT(DistanceKmToLocation(city, place), Distance(city, besieger));
        EXPECT_LT(DistanceKmToLocation(city, place), troops.Type->OccupationRadius);
    }
}

TEST_F(Combat, ABlastReachesWhoeverIsNear) {
    MissileType& type = *FindMissileTypeByName("IntercontinentalMissile", true);
    const ExplosionType& nuke = *type.Explosions.front();
    Unit& launcher = AddArmed("Tank", 0, 0.3f, 0.35f);
    Unit& near = AddArmed("Tank", 1, 0.3f, 0.35f);
    Unit& far = AddArmed("Tank", 1, 0.3f + MapX(2 * nuke.Range + 20), 0.35f);
    Unit& aircraft = AddArmed("Fighter", 1, 0.3f, 0.35f);
    const float unhurt = far.power;
    Unit* missile = LaunchMissile(&launcher, &type, near.Position, nullptr, nullptr, 1, -1, -1);
    missile->Position = near.Position;
    ResolveExplosionDamage(*missile, nullptr);
    EXPECT_LE(near.power, 0);
    EXPECT_EQ(near.DestroyedByThisUnit, &launcher);
    EXPECT_EQ(near.DestroyedByThisMissileType, &type);
    EXPECT_EQ(far.power, unhurt);
    EXPECT_GT(aircraft.power, 0);
    EXPECT_EQ(missile->power, -1);
    EXPECT_EQ(world.explosions.size() + world.blasts.size(), type.Explosions.size());
    EXPECT_FALSE(world.pollutionClouds.empty());
}

TEST_F(Combat, InterceptorsHitAsOftenAsTheirTargetsLetThem) {
    constexpr int Shots = 200;
    Unit& site = AddArmed("InterceptorSite", 0, 0.3f, 0.35f);
    Unit& silo = AddArmed("MissileSilo", 1, 0.35f, 0.35f);
    for (const char* name : {"IntercontinentalMissile", "NuclearWarhead"}) {
        MissileType& type = *FindMissileTypeByName(name, true);
        auto launch = [&](Unit& from, MissileType& missileType, const GlobePoint& place, Unit* target) {
            const GlobePoint goal = target ? target->Position : GlobePoint(0.3f, 0.35f);
            Unit& missile = *LaunchMissile(&from, &missileType, goal, target, target, 1000, -1, -1);
            missile.MissileAnimationData.reset();
            missile.Position = place;
            for (VisibilityRecord& record : missile.Visibility)
                record = {1, true, true, 1, missile.Position, missile.HeadingNormal, 0, {}, {}};
            return &missile;
        };
        std::vector<Unit*> threats;
        for (int i = 0; i < Shots; i++) {
            const GlobePoint place(0.32f + MapX(30.0f * float(i % 20)), 0.3f + MapX(60.0f * float(i / 20)));
            threats.push_back(launch(silo, type, place, nullptr));
            launch(site, *FindMissileTypeByName("AbmInterceptor", true), place, threats.back());
        }
        auto isOver = [&] {
            return std::ranges::none_of(world.missiles, [&](const UnitNode& node) { return node.unit->Owner == 0; });
        };
        for (int tick = 0; tick < 400 && !isOver(); tick++) Tick();
        EXPECT_TRUE(isOver());
        const auto hit =
            std::ranges::count(threats, &site, [](const Unit* threat) { return threat->DestroyedByThisUnit; });
        EXPECT_NEAR(float(hit) / Shots, type.CanBeIntercepted, 0.1f) << name;
        for (const UnitNode& node : world.missiles) node.unit->power = 0;
        Tick();
    }
}

TEST_F(Combat, AnInterceptorFliesToWhatComesStraightAtIt) {
    Unit& site = AddArmed("MobileSam", 0, 0.3f, 0.35f);
    Unit& silo = AddArmed("MissileSilo", 1, 0.35f, 0.35f);
    site.Missiles.clear();  // it fires when it is told to
    MissileType* glider = FindMissileTypeByName("GlideVehicle", true);
    Unit* threat = LaunchMissile(&silo, glider, site.Position, &site, &site, Distance(silo, site), -1, -1);
    for (int left = 2000; left > 0 && Distance(site, *threat) > 38; left--) Tick();
    for (VisibilityRecord& record : threat->Visibility)
        record = {1, true, true, 1, threat->Position, threat->HeadingNormal, 0, {}, {}};
    const Unit& interceptor =
        *LaunchMissile(&site, FindMissileTypeByName("ShortSam", true), threat->Position, threat, threat, 38, -1, -1);
    float apart = 0;
    for (int left = 100; left > 0 && interceptor.power > 0; left--) {
        apart = Distance(interceptor, *threat);
        Tick();
    }
    EXPECT_LE(interceptor.power, 0);
    EXPECT_LT(apart, 5);  // in one tick they come so much nearer
}

TEST_F(Combat, ABallisticMissileMeetsWhoeverIsOnTheMarch) {
    world.players[0].Relations[1] = world.players[1].Relations[0] = RelationPeace;  // nobody else fires
    Unit& truck = AddArmed("MissileTruckReady", 0, 0.29f, 0.3f);
    Unit& alone = AddArmed("Tank", 1, 0.3f, 0.33f);
    Unit& leader = AddArmed("Tank", 1, 0.3f, 0.3f);
    Unit& follower = AddArmed("Tank", 1, 0.301f, 0.3f);
    Unit& gun = AddArmed("Artillery", 1, 0.302f, 0.3f);
    for (Unit* unit : {&follower, &gun}) GiveOrder(*unit, InitUnitOrder(otFollow, leader.Position, &leader), false);
    Tick(4000);
    for (Unit* unit : {&alone, &leader})
        GiveOrder(*unit, InitMoveOrder({unit->Position.mapX + MapX(600), unit->Position.mapY}), false);
    Tick(600);
    for (Unit* target : {&alone, &leader, &follower}) {
        SetPosition(truck, {target->Position.mapX - MapX(400), target->Position.mapY});
        const float before = target->power = 1000;
        LaunchMissile(&truck, FindMissileTypeByName("TacticalMissile", true), target->Position, target, target,
                      Distance(truck, *target), -1, -1);
        while (!world.missiles.empty()) Tick();
        EXPECT_LT(target->power, before) << (target == &alone ? "alone" : target == &leader ? "leading" : "following");
    }
    EXPECT_FALSE(leader.CurrentOrder.empty() || alone.CurrentOrder.empty());
}

// Nearly every hit is a full one, so what only lets a weapon hit closer would change nothing.
TEST_F(Combat, WhoeverHasBetterGuidanceDoesMoreDamage) {
    world.players[0].Relations[1] = world.players[1].Relations[0] = RelationPeace;  // nobody else fires
    struct Case {
        const char *technology, *weapon, *launcher, *target;
    };
    for (const auto& [name, weapon, launcher, target] : {
             Case{"W_TerminalSeekers", "AirToAirMissile", "Fighter", "Bomber"},
             {"W_TerminalSeekers", "LongSam", "MobileSam", "Bomber"},
             {"W_SatelliteGuidance", "CruiseMissile", "Destroyer", "AirBase"},
             {"W_SatelliteGuidance", "GuidedBomb", "Bomber", "AirBase"},
             {"W_SatelliteGuidance", "RocketSalvo", "Artillery", "AirBase"},
             {"L_FireControl", "Howitzer", "Artillery", "AirBase"},
             {"W_InertialGuidance", "TacticalMissile", "MissileTruckReady", "AirBase"},
         }) {
        Technology& technology = *FindTechnologyByName(name, true);
        auto strike = [&](float progress) {
            for (auto& half : technology.progress) half.fill(progress);
            RecomputeProjectedValues(-1);
            Unit& from = AddArmed(launcher, 0, 0.3f, 0.35f);
            Unit& hit = AddArmed(target, 1, 0.3f + MapX(20), 0.35f);
            hit.Missiles.clear();  // else it defends itself
            const float before = hit.power = 100;
            LaunchMissile(&from, FindMissileTypeByName(weapon, true), hit.Position, &hit, &hit, 20, -1, -1);
            for (int tick = 0; tick < 2000 && !world.missiles.empty(); tick++) Tick();
            const float damage = before - hit.power;
            from.power = hit.power = 0;
            Tick();
            return damage;
        };
        const float without = strike(0), with = strike(technology.points);
        EXPECT_GT(without, 0) << weapon;
        EXPECT_GT(with, 1.1f * without) << weapon << " with " << name;
    }
}

// While units stand still it asks a summary first, which must leave out nobody who is hit or no longer believed in.
TEST_F(Combat, ABlastFindsTheSameUnitsWhileAllStandStill) {
    MissileType& type = *FindMissileTypeByName("IntercontinentalMissile", true);
    const auto affected =
        std::exchange(type.Affects, type.Affects | ClassBit(HighMissileClass) | ClassBit(MissileClass));
    Unit& launcher = AddArmed("Tank", 0, 0.3f, 0.35f);
    std::mt19937 random(3);
    auto fraction = [&] { return float(random() % 1001) / 1000; };
    auto somewhere = [&] { return GlobePoint(0.3f + 0.015f * fraction(), 0.35f + 0.015f * fraction()); };
    auto launch = [&] { return LaunchMissile(&launcher, &type, launcher.Position, nullptr, nullptr, 1, -1, -1); };
    std::vector<std::pair<Unit*, float>> units;  // with their hit points
    for (int i = 0; i < 400; i++) {
        Unit& unit = i % 4 ? AddArmed(i % 3 ? "Tank" : "Destroyer", 1 + i % 2, 0, 0) : *launch();
        unit.Position = somewhere();
        VisibilityRecord& known = unit.Visibility[0];
        known.vis = random() % 2;
        known.ghost = known.vis || random() % 2;
        known.pos = random() % 2 ? unit.Position : somewhere();
        units.emplace_back(&unit, unit.power);
    }
    const auto usual = std::exchange(ManyUnits, 100);
    int hit = 0, shotDown = 0, hidden = 0;
    for (int round = 0; round < 24; round++) {
        PlayerTable[0].AI = round % 2;
        world.players[0].Agreements.ShareRadarData = SlimPlayerSet(round / 2 % 2 ? 2 : -1);
        const GlobePoint place = somewhere();
        auto strike = [&](Unit& missile) {
            std::vector<std::pair<float, uint32_t>> outcome;
            missile.Position = place;
            ResolveExplosionDamage(missile, nullptr);
            for (const auto& [unit, power] : units) {
                outcome.emplace_back(unit->power, unit->ForceHideNextTurn.bits);
                (unit->MissileType ? shotDown : hit) += unit->power < power;
                hidden += bool(unit->ForceHideNextTurn);
                unit->power = power;
                unit->ForceHideNextTurn = PlayerSet();
            }
            return outcome;
        };
        Unit &first = *launch(), &second = *launch();
        std::optional<UnitsStandStill> still(std::in_place);
        for (const UnitNode& node : world.missiles) {
            if (random() % 2) node.unit->Position = somewhere();
            still->NoteStep(*node.unit);
        }
        const auto found = strike(first);
        still.reset();
        EXPECT_EQ(found, strike(second)) << round;
    }
    ManyUnits = usual;
    type.Affects = affected;
    EXPECT_GT(hit, 50);
    EXPECT_GT(shotDown, 50);
    EXPECT_GT(hidden, 100);
}

// Missiles are led to units that move and die, shot down by others and caught in blasts.
TEST(MissilesThatFlyAheadOfTheirTurn, ComeToTheSame) {
    struct Barrage : Combat {
        void TestBody() override {}
        std::vector<float> Play() {
            std::mt19937 random(5);
            auto place = [&] {
                return GlobePoint(0.3f + MapX(float(random() % 300)), 0.35f + MapX(float(random() % 300)));
            };
            auto choose = [&](const UnitList& list) {
                return std::next(list.begin(), ptrdiff_t(random() % std::min<size_t>(list.size(), 20)))->unit;
            };
            MissileType& strike = *FindMissileTypeByName("AntiShipMissile", true);
            const auto affected = std::exchange(strike.Affects, strike.Affects | ClassBit(MissileClass));
            for (int i = 0; i < 150; i++) {
                const GlobePoint from = place();
                Unit& unit = AddArmed("Tank", 1, from.mapX, from.mapY);
                unit.Missiles.clear();
                unit.power = 50;
            }
            std::array launchers{&AddArmed("Tank", 0, 0.3f, 0.35f), &AddArmed("Tank", 0, 0.3f + MapX(150), 0.355f)};
            for (Unit* launcher : launchers) launcher->power = 1e6f;
            auto launch = [&](const char* type, Unit& target) {
                MissileType* missile = FindMissileTypeByName(type, true);
                Unit* launcher = launchers[random() % 2];
                LaunchMissile(launcher, missile, target.Position, &target, &target, 100, -1, -1)->power = 1000;
            };
            std::vector<float> course;
            size_t most = 0;
            for (int tick = 0; tick < 700; tick++) {
                for (int i = 0; i < 50; i++) choose(world.units)->CurrentOrder = {InitMoveOrder(place())};
                if (tick < 600) launch("AntiShipMissile", *choose(world.units));
                if (tick % 10 == 0 && !world.missiles.empty()) launch("LongSam", *choose(world.missiles));
                Tick();
                for (const UnitList* list : {&world.units, &world.missiles})
                    for (const UnitNode& node : *list) {
                        const Vec3& at = node.unit->Position.vector;
                        course.insert(course.end(), {node.unit->power, at.x, at.y, at.z});
                    }
                most = std::max(most, world.missiles.size());
            }
            strike.Affects = affected;
            EXPECT_GT(most, 100u);
            EXPECT_LT(world.units.size(), 130u);
            return course;
        }
    };
    const auto usualUnits = std::exchange(ManyUnits, 100), usualMissiles = std::exchange(ManyMissiles, 1);
    const std::vector<float> ahead = std::make_unique<Barrage>()->Play();
    ManyMissiles = ~size_t(0);
    EXPECT_TRUE(std::make_unique<Barrage>()->Play() == ahead);
    ManyUnits = usualUnits;
    ManyMissiles = usualMissiles;
}

TEST_F(Combat, LastingEffectsWeakenButSpareWhatTheyMust) {
    Unit& tank = AddArmed("Tank", 1, 0.3f, 0.35f);
    const float full = tank.power;
    ExplosionType type;
    LastingExplosionEffect effect{&type, 2, 0, 4, 0, 0};
    struct Case {
        int kind;
        float health, dose, least;
        bool inHeadWorld;
        float left;
    } cases[] = {
        {LastingFixed, 10, 4, 0, true, 6},
        {LastingFixed, 10, 10, 0, true, 0},
        {LastingFixed, 10, 10, 0, false, 10},  // the last hit points are taken in the head world alone
        {LastingPercent, 10, 0.5f, 0, true, 5},
        {LastingFadingFixed, 10, 4, 0, true, 8},
        {LastingFixed, full, full, 0.5f, true, full / 2},
        {LastingFixed, full, full, 0.5f, false, full / 2},  // nobody dies of that
        {LastingFixed, full - 1, -5, 0, true, full},
    };
    world.isHead = false;
    RecomputeProjectedValues(tank.Owner);
    for (const Case& test : cases) {
        type.LastingDamageType = test.kind;
        tank.power = test.health;
        effect.lastingDamage = test.dose;
        effect.minHealth = test.least;
        world.isHead = test.inHeadWorld;
        ApplyLastingDamage(tank, effect, 2);
        EXPECT_FLOAT_EQ(tank.power, test.left) << test.kind << ": " << test.dose << " of " << test.health;
    }
}

TEST_F(Combat, FalloutStaysForGoodAndGoesOnThinning) {
    world.isHead = false;
    CreateExplosion(0, 0.3f, 0.3f, 1, FindExplosionTypeByName("nuke_100"), GroundVariant);
    auto step = [&](int times) {
        constexpr int ticks = 20;
        for (; times > 0; times--, world.tick += ticks) UpdateExplosions(ticks * TickTime);
    };
    step(2000);
    EXPECT_TRUE(world.pollutionClouds.empty());
    ASSERT_EQ(world.settledFallout.size(), 1u);
    std::vector<float> amounts;
    for (int i = 0; i < 2; i++) {
        BitStream stream;
        WriteExplosionsToBitStream(stream);
        ASSERT_TRUE(ReadExplosionsFromBitStream(stream));
        ASSERT_EQ(world.pollutionClouds.size(), 1u);
        amounts.push_back(world.pollutionClouds.front().amount);
        step(100);
    }
    EXPECT_LT(amounts[0], 0);
    EXPECT_NEAR(amounts[0] - amounts[1], 5, 0.1f);
}

TEST_F(Combat, ExplosionsAreSavedAndSent) {
    ExplosionType* type = FindExplosionTypeByName("nuke_100");
    ASSERT_TRUE(type);
    CreateExplosion(8, 0.4f, 0.35f, 1, type, GroundVariant)->doNotDraw = true;
    Explosion* second = CreateExplosion(8, 0.41f, 0.35f, 1, type, GroundVariant);
    second->visibleTo = PlayerSet(1);
    CreateLaunchSmoke(GlobePoint(0.3f, 0.35f), {0, 0, 1}, Add("Tank", 0, 0.3f, 0.35f), *MissileTypes().front());
    auto text = [&] {
        FileStruct file;
        file.Open("effects.txt", "wb", true);
        WriteExplosionSections(file);
        file.Close();
        Parser reader;
        EXPECT_TRUE(reader.OpenFile("effects.txt"));
        std::string words;
        for (std::string word(reader.ReadWord()); !word.empty(); word = reader.ReadWord()) words += word + " ";
        return words;
    };
    const std::string before = text();
    BitStream stream;
    WriteExplosionsToBitStream(stream);
    world.explosions.clear();
    world.blasts.clear();
    world.pollutionClouds.clear();
    EXPECT_TRUE(ReadExplosionsFromBitStream(stream));
    EXPECT_EQ(text(), before);

    world.explosions.clear();
    world.blasts.clear();
    world.pollutionClouds.clear();
    world.launchSmoke.clear();
    Parser reader;
    ASSERT_TRUE(reader.OpenFile("effects.txt"));
    ReadExplosionSections(reader);
    EXPECT_TRUE(reader.AtEnd());
    EXPECT_EQ(world.launchSmoke.size(), 1u);
    EXPECT_EQ(world.pollutionClouds.size(), 2u);
}
