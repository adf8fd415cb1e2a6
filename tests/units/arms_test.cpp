#include "net/messages/player_settings.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "net/messages/unit_supply.h"
#include "players/economy/statistics.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_list.h"
#include "rules/radars/radar_type.h"
#include "rules/technologies/registry.h"
#include "rules/units/hosting.h"
#include "seams/units.h"
#include "state/explosion.h"
#include "units/combat/weapon_ranges.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/unit_life.h"
#include "units/watched_war.h"

// What the game's own arms do beyond firing, in both worlds alike.

namespace {

using Arms = WatchedWar;

TEST_F(Arms, JammersAndPulsesBlindEnemyRadars) {
    Unit& base = Add("AirBase", enemy, Near("Moscow", -150, 0));
    Unit& own = Add("AirBase", LocalPlayer, Near("Moscow", -200, 200));
    Play(30);
    const float range = GetRadarRange(base), ownRange = GetRadarRange(own);
    Unit& jammer = Add("JammerTruck", LocalPlayer, Near("Moscow", -250, 0));
    EXPECT_TRUE(Play([&] { return GetRadarRange(base) < 0.6f * range; }, 200));
    Move(jammer, Near("Moscow", -700, 0));
    EXPECT_TRUE(Play([&] { return GetRadarRange(base) == range; }, 5000));

    Stock(LocalPlayer, "PulseMissile", 2);
    Unit& launcher = Add("MissileTruckReady", LocalPlayer, Near("Moscow", -500, 0));
    RequestUnitWeaponConfig(launcher, nullptr, FindWeaponConfig(*launcher.Type, "Pulse"));
    Unit& undefended = Add("RadarStation", enemy, Near("Moscow", -150, 150));
    Play(30);
    const float warned = GetRadarRange(undefended);
    Attack(launcher, undefended);
    ASSERT_TRUE(Play([&] { return GetRadarRange(base) < 0.2f * range; }, 3000));
    EXPECT_LT(GetRadarRange(undefended), 0.2f * warned);
    EXPECT_EQ(GetRadarRange(own), ownRange);
    EXPECT_EQ(FindCityByName("Moscow", true)->Population.reference, FindCityByName("Moscow", true)->OriginalPopulation);
    EXPECT_TRUE(Play([&] { return GetRadarRange(base) == range; }, 10000)) << "it passes";
}

// Two that stand still are looked at once for all, unless something changes.
TEST_F(Arms, ARadarLosesFromSightWhatItNoLongerReaches) {
    Add("CommandPost", LocalPlayer, Near("Madrid", -60, 60));
    Unit& radar = Add("NavalBase", LocalPlayer, Near("Madrid", -60, 100));
    Play(30);
    const Unit& near = Add("AirBase", enemy, Near("Madrid", -60, 210));
    const Unit& far = Add("AirBase", enemy, Near("Madrid", -60, 100 + 1.05f * GetRadarRange(radar)));
    auto comesToSee = [&](const Unit& base, bool seen) {
        return Play([&] { return bool(base.Visibility[size_t(LocalPlayer)].vis) == seen; }, 9000);
    };
    ASSERT_TRUE(comesToSee(near, true));
    RequestTargetDefcon(1);
    ASSERT_TRUE(comesToSee(far, true));
    RequestTargetDefcon(0);
    EXPECT_TRUE(comesToSee(far, false));
    {
        const HeadWorldScope scope;
        AddLastingExplosionEffect(Deciding(radar), nullptr, *FindExplosionTypeByName("emp_burst"), enemy);
    }
    EXPECT_TRUE(comesToSee(near, false));
    EXPECT_TRUE(comesToSee(near, true)) << "it passes";
}

TEST_F(Arms, ABlastAtSeaIsAnotherOneAndHurtsAlikeInBothWorlds) {
    Stock(LocalPlayer, "NuclearCruiseMissile", 8);
    Unit& submarine = Add("MissileSubmarineSurfaced", LocalPlayer, AtSea(0));
    RequestUnitWeaponConfig(submarine, nullptr, FindWeaponConfig(*submarine.Type, "Cruise"));
    Unit& target = Add("SupplyShip", enemy, AtSea(-300));
    Unit& witness = Add("SupplyShip", enemy, AtSea(-300, 18));
    Add("Frigate", LocalPlayer, AtSea(-180));  // sees them
    Play(30);
    Attack(submarine, target);
    auto isOver = [&] { return !IsAlive(target); };
    ASSERT_TRUE(Play(isOver, 5000));
    const auto& blasts = referenceWorld->blasts;
    ASSERT_EQ(std::ranges::count(blasts, "nuke_100_1", [](const Explosion& blast) { return blast.type->name; }), 1);
    for (const Unit* unit : {&witness, &Deciding(witness)}) {
        ASSERT_EQ(unit->AffectedByExplosion.list.size(), 1u);
        EXPECT_EQ(unit->AffectedByExplosion.list.front().type->name, "nuke_100_1");
    }
    Play(300);
}

TEST_F(Arms, MedicineAndMasksShortenWhatGasAndGermsDoToWhoeverHasThem) {
    for (const auto& [name, weapon, loadout, cloud] :
         {std::array{"E_Medicine", "BiologicalMissile", "Biological", "biological_cloud"},
          std::array{"E_CivilDefence", "ChemicalMissile", "Chemical", "chemical_cloud"}}) {
        SCOPED_TRACE(name);
        Technology& technology = *FindTechnologyByName(name, true);
        for (auto& progress : technology.progress) {
            progress[size_t(LocalPlayer)] = technology.points;
            progress[size_t(enemy)] = 0;
        }
        Stock(LocalPlayer, weapon, 2);
        Unit& launcher = Add("MissileTruckReady", LocalPlayer, Near("Moscow", -500, 0));
        RequestUnitWeaponConfig(launcher, nullptr, FindWeaponConfig(*launcher.Type, loadout));
        Unit& target = Add("RadarStation", enemy, Near("Moscow", -150, 0));
        const Unit& own = Add("Tank", LocalPlayer, Near("Moscow", -150, 12));
        Play(30);
        Attack(launcher, target);
        const ExplosionType& type = *FindExplosionTypeByName(cloud);
        ASSERT_TRUE(Play([&] { return FindAffectingExplosion(own, type); }, 3000));
        auto lasts = [&](const Unit& unit) {
            const LastingExplosionEffect* effect = FindAffectingExplosion(unit, type);
            return effect ? effect->lastingEffect : 0;
        };
        EXPECT_FLOAT_EQ(lasts(target), type.LastingEffect);
        EXPECT_FLOAT_EQ(lasts(own), type.LastingEffect / 2);
        EXPECT_FLOAT_EQ(lasts(Deciding(target)), type.LastingEffect);
        EXPECT_FLOAT_EQ(lasts(Deciding(own)), type.LastingEffect / 2);
    }
}

TEST_F(Arms, TroopsNearACommandPostFireFaster) {
    const Unit& led = Add("Infantry", LocalPlayer, Near("Madrid", 60, 60));
    auto reload = [&] {
        const HeadWorldScope scope;
        const Unit& unit = Deciding(led);
        const auto gun =
            std::ranges::find(unit.Missiles, FindMissileTypeByName("TankGun", true), &MissileLoadEntry::type);
        return GetLaunchTime(*gun, &unit, nullptr);
    };
    Play(30);
    const float alone = reload();
    Add("CommandPost", LocalPlayer, Near("Madrid", -60, 60));
    EXPECT_TRUE(Play([&] { return reload() < 0.95f * alone; }, 600));
}

TEST_F(Arms, TroopsTakeWhatIsLeftUnguarded) {
    Add("RadarStation", enemy, Near("Moscow", -150, 0));
    for (float south : {-8.f, -3.f, 3.f, 8.f}) Add("Tank", LocalPlayer, Near("Moscow", -160, south));
    // It is a new one in its new owner's hands.
    EXPECT_TRUE(Play(
        [] {
            return std::ranges::any_of(referenceWorld->units, [](const UnitNode& node) {
                return node.unit->Type == Type("RadarStation") && node.unit->Owner == LocalPlayer;
            });
        },
        3000));
}

TEST_F(Arms, AlertCostsWorkAndEndsWithTheLastCommandPost) {
    Unit& post = Add("CommandPost", LocalPlayer, Near("Madrid", -60, 60));
    const int level = int(Technologies.defcon.size()) - 1;
    auto output = [] {
        UpdatePlayerStatistics();
        return CurrentStatistics().ownerOutputs[0][LocalPlayer];
    };
    Play(60);
    const float before = output();
    RequestTargetDefcon(level);
    ASSERT_TRUE(Play([&] { return referenceWorld->players[LocalPlayer].DEFCONLevel == level; }, 2000));
    Play(60);
    EXPECT_NEAR(output() / before, 0.8f, 0.01f);

    RequestDestroy(post);
    ASSERT_TRUE(Play([&] { return referenceWorld->players[LocalPlayer].DEFCONLevel == 0; }, 2000));
    Play(60);
    EXPECT_NEAR(output() / before, 1, 0.01f);
    EXPECT_EQ(headWorld->players[LocalPlayer].DEFCONLevel, 0);
}

TEST_F(Arms, AnAircraftNeedsABase) {
    EXPECT_FALSE(FindLocalHostForType(*Type("AttackPlane")));
    Unit& base = Add("AirBase", LocalPlayer, Near("Madrid", -60, 60));
    Play(30);
    Unit* lost = FindHostedUnitOfType(base, *Type("AttackPlane"), false);
    ASSERT_TRUE(lost);
    RemoveHosted(base, *lost);
    FreeUnit(lost);
    EXPECT_TRUE(FindLocalHostForType(*Type("AttackPlane")));
    EXPECT_EQ(CollectReportedHostedTypes(base, 5).size(), 5u) << "all that it hosts";
}

}  // namespace
