/*
 * Checks what research and production do to units, their weapons and the missile stock, mostly by
 * running a whole game without a screen. ResearchInPlay holds that game and steers player 0: Stock
 * and Build provide missiles and units, Add places a unit, and Research completes a technology
 * together with what it needs. The head world and the reference world must end up alike, so the
 * helpers let the game run on before they return, and many checks are made in both. Units are
 * passed around by UID, since each world has its own object for the same unit.
 */
#include <map>

#include <gmock/gmock.h>

#include "core/text/definition_format.h"
#include "damage.h"
#include "headless_game.h"
#include "net/messages/player_settings.h"
#include "net/messages/reserve.h"
#include "net/messages/unit_creation.h"
#include "players/economy/city_outputs.h"
#include "players/vote_results.h"
#include "players/votes.h"
#include "rules/construction_items.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/reader.h"
#include "rules/rule_fixture.h"
#include "rules/technologies/registry.h"
#include "rules/units/reach.h"
#include "seams/units.h"
#include "state/map/city.h"
#include "state/units/unit_lookup.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"
#include "units/unit_queries.h"
#include "warplan/automatic_actions.h"

namespace {

// How far each type sees each other type and each missile, and each missile flies from a ship.
std::map<std::string, float> MeasureReach() {
    // The caller has just changed the technologies of player 0, so the values that depend on them
    // are worked out anew before anything is measured.
    RecomputeProjectedValues(0);
    // The targets are copied before the city type joins the observers, so cities look but are not
    // looked at. Missiles are the reverse: they are added as targets only, through their companion
    // unit types.
    std::vector<const UnitType*> observers(UnitTypes().begin(), UnitTypes().end()), targets = observers;
    observers.push_back(CityUnitType);
    for (const MissileType* missile : MissileTypes()) targets.push_back(missile->CompanionUnitType);
    std::map<std::string, float> reach;
    for (const UnitType* observer : observers)
        for (const UnitType* target : targets)
            reach[observer->Name + " against " + target->Name] = GetRadarReachAgainstType(*observer, 0, *target, 1);
    const UnitType& ship = *FindUnitTypeByName("Cruiser", true);
    for (const MissileType* missile : MissileTypes())
        reach[missile->Name] = GetEngagementRangeForUnitType(*missile, 0, ship, nullptr, true);
    return reach;
}

TEST(StarterRules, NoTechnologyTakesSightOrReachAway) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    TestWorld world;
    ComputeTechnologyDisabledMasks();
    auto grant = [](Technology& technology) { SetTechnologyProgress(technology, 0, technology.points); };
    for (Technology* technology : Technologies.all) {
        if (technology->points <= 0) continue;
        // A modifier may behave differently on a bare type than on one that others have already
        // improved, so both ends of the research order are tried.
        for (bool last : {false, true}) {  // as early as it can be had, and after all others
            ResetTechnologyProgress();
            std::vector<Technology*> earlier = Technologies.all;
            if (!last) {
                earlier.clear();
                CollectResearchOrder(*technology, 0, earlier);
            }
            // Whatever depends on the technology under test is left out, since it could not have
            // been researched before it. The technology itself is granted only after the first
            // measurement, so that the difference is its own.
            for (Technology* other : earlier)
                if (other != technology && !DependsOn(other, technology)) grant(*other);
            const auto before = MeasureReach();
            grant(*technology);
            for (const auto& [pair, reach] : MeasureReach())
                ASSERT_GE(reach, before.at(pair)) << technology->name << ": " << pair;
        }
    }
}

// The player's forces stand by while the nation's scientists work, in both worlds.
class ResearchInPlay {
  public:
    // With the AI off for the players, research and building are left to what the tests ask for.
    explicit ResearchInPlay(const RuleData::ModFiles& mod = {}) : m_game("Maps/middle_sea.txt", 1, mod) {
        for (Player& player : PlayerTable) player.AI = false;
    }

    // The stock is written straight into each world, without a message, so leaving one out would
    // make the two differ from the start.
    static void Stock(MissileType& missile, int count) {
        for (WorldState* world : {headWorld, referenceWorld})
            AddMissilesToList(world->players[0].AvailableMissiles, &missile, count);
    }

    // With what has been paid for but for a last bit.
    static void Build(UnitType& type) {
        // The new item replaces the whole construction list, so nothing queued earlier can use up
        // the money first. The tiny remaining cost leaves the completion itself to the game, with
        // all that it brings about.
        for (WorldState* world : {headWorld, referenceWorld}) {
            ConstructionItem item = InitUnitConstructionItem(&type, 0, false);
            item.remainingCost = 1e-4f;
            world->players[0].Construction = {item};
        }
        auto isBuilt = [&] { return HasUnitTypeWithCount(referenceWorld->players[0].AvailableUnits, &type); };
        // The wait ends when the reference world has the unit, or after 200 frames, so that a unit
        // that never comes fails the assertion below and does not hang the test.
        for (int frame = 0; frame < 200 && !isBuilt(); frame++) HeadlessGame::Frame();
        ASSERT_TRUE(isBuilt());
        CatchUp();
    }

    static uint32_t Add(UnitType& type, Unit* host = nullptr) {
        const GlobePoint& madrid = FindCityByName("Madrid", true)->Position;
        const bool swims = type.UnitClass == NavalClass || type.UnitClass == SubwaterClass;
        // The unit prepared here is only a draft for the request. Whatever arming it does to the
        // stock of the reference world is undone afterwards, so that only the real creation
        // counts.
        const auto stock = referenceWorld->players[0].AvailableMissiles;
        Unit* unit = NewUnit(&type, 0, nullptr);
        PrepareUnitWithoutReserve(*unit, nullptr, madrid.mapX + (swims ? 600 : 0) / 40960.0f, madrid.mapY + 0.005f);
        referenceWorld->players[0].AvailableMissiles = stock;
        // Emptied so that the last entry after the request is the unit just created. The draft is
        // freed and its own UID is not used.
        RecentlyCreatedUnits.clear();
        RequestCreate(*unit, host, false);
        FreeUnit(unit);
        const uint32_t uid = RecentlyCreatedUnits.back()->UID;
        CatchUp();
        return uid;
    }

    // With the last few points, as the nation's science brings them in.
    static void Research(Technology& wanted) {
        // What the wanted technology needs comes first and the technology itself last, so that
        // each one can be researched when its turn comes.
        std::vector<Technology*> order;
        CollectResearchOrder(wanted, 0, order);
        order.push_back(&wanted);
        for (Technology* technology : order) {
            if (technology->points <= 0 || IsTechnologyResearched(*technology, 0)) continue;
            for (WorldState* world : {headWorld, referenceWorld}) {
                WorldScope scope(world);
                // The largest float below the full points: the technology still counts as
                // unresearched, and the game has to finish it in the regular way. Progress belongs
                // to the current world, hence the scope for each.
                SetTechnologyProgress(*technology, 0, std::nextafter(technology->points, 0.0f));
            }
            TellOrAsk(ResearchQueue{0, {technology}});
            for (int frame = 0; frame < 200 && !IsTechnologyResearched(*technology, 0); frame++) HeadlessGame::Frame();
            ASSERT_TRUE(IsTechnologyResearched(*technology, 0)) << technology->name;
        }
        CatchUp();
    }

    // A unit missing from one world gives "gone", so comparing the texts of both worlds also shows
    // a unit that only one of them has lost.
    static std::string WeaponsOf(uint32_t uid, WorldState* world) {
        WorldScope scope(world);
        const Unit* unit = FindUnitByUID(uid);
        return unit ? Describe(*unit) : "gone";
    }
    static std::string StockOf(const WorldState* world) { return Describe(world->players[0].AvailableMissiles); }

  private:
    // Runs past the present tick of the head world, so that what has been done there has also
    // reached the reference world before a test compares them.
    static void CatchUp() { HeadlessGame::RunTo(headWorld->tick + 1); }

    // Each entry reads as a space, the count, the name and the launch value, such as " 7
    // Howitzer/1". Entries with a count of 0 are skipped, so a used-up stock gives an empty text,
    // just like a list without entries.
    static std::string Describe(const MissileList& list) {
        std::string text;
        for (const MissileLoadEntry& entry : list)
            if (entry.Count > 0)
                text += " " + std::to_string(entry.Count) + " " + entry.type->Name + "/" + std::to_string(entry.Launch);
        return text;
    }
    // The name of the loadout comes first and those aboard follow in brackets, to any depth. A
    // plane on a base appears as " (Bombs: 8 Bombs/4)".
    static std::string Describe(const Unit& unit) {
        std::string text = (unit.ConfigUsed ? unit.ConfigUsed->Name : "") + ":" + Describe(unit.Missiles);
        for (const HostedEntry& guest : unit.Hosted) text += " (" + Describe(*guest.unit) + ")";
        return text;
    }

    // The helpers are static and work on global state, but they need this game to be alive, so a
    // test creates a ResearchInPlay before it calls any of them.
    HeadlessGame m_game;
};

int CountRounds(const Unit& unit) {
    int rounds = 0;
    for (const MissileLoadEntry& entry : unit.Missiles) rounds += entry.Count;
    for (const HostedEntry& guest : unit.Hosted) rounds += CountRounds(*guest.unit);
    return rounds;
}

// Names alone, without counts, so that the text changes when a unit or one aboard switches its
// loadout, but not when it merely gains or loses rounds.
std::string LoadoutsOf(const Unit& unit) {
    std::string names = unit.ConfigUsed ? unit.ConfigUsed->Name : "";
    for (const HostedEntry& guest : unit.Hosted) names += "," + LoadoutsOf(*guest.unit);
    return names;
}

TEST(ResearchInAGame, EveryTechnologyLeavesUnitsArmedAndBothWorldsAlike) {
    ResearchInPlay play;
    // Plenty of each missile, so that a unit without rounds points to its loadout and not to an
    // empty stock.
    for (MissileType* missile : MissileTypes()) play.Stock(*missile, 500);
    std::map<uint32_t, int> rounds;
    for (UnitType* type : UnitTypes())
        if (type->UnitClass <= SubwaterClass && !type->SpecialState) rounds[play.Add(*type)] = 0;
    std::map<uint32_t, std::string> loadouts;
    // Counted only after all units have been added, so that the starting figures belong to the
    // same moment for each.
    for (auto& [uid, count] : rounds) {
        count = CountRounds(*FindUnitByUID(uid));
        loadouts[uid] = LoadoutsOf(*FindUnitByUID(uid));
    }

    for (Technology* technology : Technologies.all) {
        if (technology->points <= 0) continue;
        play.Research(*technology);
        ASSERT_EQ(play.StockOf(headWorld), play.StockOf(referenceWorld)) << technology->name;
        for (auto& [uid, count] : rounds) {
            const Unit& unit = *FindUnitByUID(uid);
            SCOPED_TRACE(technology->name + " " + unit.Type->Name);
            ASSERT_EQ(play.WeaponsOf(uid, headWorld), play.WeaponsOf(uid, referenceWorld));
            const std::string now = LoadoutsOf(unit);
            // The exchange stores the present loadouts and returns the former ones. If they
            // differ, the count starts afresh from what the unit holds now; if not, the old count
            // stays as the least that it may hold.
            if (std::exchange(loadouts[uid], now) != now) count = CountRounds(unit);  // better ones may hold fewer
            ASSERT_GE(CountRounds(unit), count) << play.WeaponsOf(uid, headWorld);
            ASSERT_TRUE(CountRounds(unit) > 0 || unit.Type->WeaponConfigs.empty());
        }
    }
    const Unit* cruiser = nullptr;
    for (auto [uid, count] : rounds)
        if (FindUnitByUID(uid)->Type->Name == "Cruiser") cruiser = FindUnitByUID(uid);
    // The stored count is renewed with each change of loadout, so a greater one now means that the
    // cruiser gained rounds while its loadout kept its name.
    EXPECT_GT(CountRounds(*cruiser), rounds[cruiser->UID]) << "vertical launch cells hold more";
}

// With what needs it in front the nation's science would stand still.
TEST(ResearchInAGame, NobodyWaitsForWhatAModTakesOut) {
    ResearchInPlay play(RuleData::Addition("tech.txt", "[TECHNOLOGY] \"L_CompositeArmour\" remove\n"));
    Technology& other = *FindTechnologyByName("L_FireControl", true);
    TellOrAsk(ResearchQueue{0, {FindTechnologyByName("L_ReactiveArmour", true), &other}});
    HeadlessGame::RunTo(headWorld->tick + 20);
    // The reactive armour was first in the queue, yet only the technology behind it is left as
    // current research.
    EXPECT_THAT(referenceWorld->players[0].CurrentResearch, testing::ElementsAre(&other));
}

TEST(ResearchInAGame, NewLoadoutsReplaceTheOldWhenTheirWeaponsAreThere) {
    const struct {
        const char *type, *weapons;
    } cases[] = {
        {"Switches", "New: 7 Howitzer/1"},
        {"Improves", "default: 5 Howitzer/1 3 TankGun/2"},
        {"Stocked", "default: 2 TacticalMissile/1"},
        {"Unstocked", "default: 2 CruiseMissile/1"},
    };
    // All four types improve with the same technology but in different ways: "Switches" has a
    // second loadout, "Improves" gets other weapons within its only one, and the last two draw on
    // the stockpile.
    ResearchInPlay play(RuleData::Addition("Units/Units.txt", R"(
        [UNIT] "Switches" COPY "Tank" reset Weapon
          Config "Old" Default Weapon "TankGun" 9
          Config "New" Default ImprovedBy "L_Robotics" Weapon "Howitzer" 7
        [UNIT] "Improves" COPY "Tank" reset Weapon
          Weapon "TankGun" 9 ImprovedBy "L_Robotics" Weapon "Howitzer" 5 Weapon "TankGun" 3 Launch 2
        [UNIT] "Stocked" COPY "Tank" reset Weapon CanAccessWeaponStockpile 1
          Weapon "CruiseMissile" 2 ImprovedBy "L_Robotics" Weapon "TacticalMissile" 2
        [UNIT] "Unstocked" COPY "Tank" reset Weapon CanAccessWeaponStockpile 1
          Weapon "CruiseMissile" 2 ImprovedBy "L_Robotics" Weapon "ChemicalMissile" 2
    )"));
    ;
    // The weapons are researched beforehand, so that robotics is all that is still lacking and any
    // change below comes from it.
    for (const char* name : {"TankGun", "Howitzer", "CruiseMissile", "TacticalMissile", "ChemicalMissile"})
        play.Research(*FindMissileTypeByName(name, true)->Tech);
    // No chemical missiles are stocked. That is why "Unstocked" has to keep its 2 cruise missiles,
    // while "Stocked" can trade its own for tactical ones.
    play.Stock(*FindMissileTypeByName("CruiseMissile", true), 10);
    play.Stock(*FindMissileTypeByName("TacticalMissile", true), 10);
    std::map<std::string, uint32_t> units;
    for (const auto& entry : cases) units[entry.type] = play.Add(*FindUnitTypeByName(entry.type, true));

    play.Research(*FindTechnologyByName("L_Robotics", true));
    for (const auto& entry : cases)
        for (WorldState* world : {headWorld, referenceWorld}) {
            EXPECT_EQ(play.WeaponsOf(units[entry.type], world), entry.weapons) << entry.type;
        }
    EXPECT_EQ(play.StockOf(headWorld), play.StockOf(referenceWorld));
}

TEST(ResearchInAGame, AttackPlanesAreArmedAgainstLandAndGetTheirMissilesOnceTheseAreKnown) {
    ResearchInPlay play;
    // The anti-ship missile is known as well, so the bombs expected below are a choice and not the
    // only weapon to be had.
    for (const char* name : {"U_AirBase", "U_AttackPlane", "M_Bombs", "M_AntiShipMissile"})
        play.Research(*FindTechnologyByName(name, true));
    const uint32_t base = play.Add(*FindUnitTypeByName("AirBase", true));
    // The planes are found through their base, whose description includes those it hosts.
    EXPECT_THAT(play.WeaponsOf(base, referenceWorld), testing::HasSubstr("(Bombs: 8 Bombs/4)"));
    play.Research(*FindTechnologyByName("M_AirToGroundMissile", true));
    for (WorldState* world : {headWorld, referenceWorld})
        EXPECT_THAT(play.WeaponsOf(base, world), testing::HasSubstr("(Missiles: 6 AirToGroundMissile/2)"));
}

TEST(ResearchInAGame, WhatItAddsIsMeasuredAsTheWordItselfIs) {
    // The repair range shows the limit: adding 900 would go far beyond 170, so the gain is only
    // what was missing up to 170.
    RuleData::ModFiles mod = RuleData::Addition("Units/Units.txt", R"(
        [UNIT] "SupplyColumn" MODIFY ImprovedBy "N_DamageControl" { Add ResupplyRange 100 Add Max 170 RepairRange 900 }
        [UNIT] "MissileSilo" MODIFY ImprovedBy "N_DamageControl" Sub AttackDelay 2
        [UNIT] "VirtualCity" MODIFY ImprovedBy "N_DamageControl" Add Espionage 0.5
    )");
    mod.merge(RuleData::Addition("Units/Missiles.txt", R"(
        [MISSILE] "TankGun" MODIFY ImprovedBy "N_DamageControl" { Add Damage 2 Add Speed 300 })"));
    mod.merge(RuleData::Addition("Units/explosion.txt", R"(
        [EXPLOSION] "biological_cloud" MODIFY ImprovedBy "N_DamageControl" Add LastingEffect 300)"));
    ResearchInPlay play(mod);
    const Unit& column = *FindUnitByUID(play.Add(*FindUnitTypeByName("SupplyColumn", true)));
    const Unit& tank = *FindUnitByUID(play.Add(*FindUnitTypeByName("Tank", true)));
    const MissileType& gun = *FindMissileTypeByName("TankGun", true);
    const City& madrid = *FindCityByName("Madrid", true);
    // Each value is divided by the factor that the game applies to it, which brings it back to the
    // unit used in the rules. An addition of 100 to the resupply range must then show as 100 km.
    auto measure = [&] {
        // The city outputs are in the order of the city list, so the position of Madrid there is
        // also its index in them.
        const auto city = std::ranges::find(CurrentMap->Cities, &madrid, [](const auto& entry) { return entry.get(); });
        return std::array{
            GetResupplyRangeForUnit(*column.Type, column) / RadiansPerKm,
            GetRepairRangeForUnit(*column.Type, column) / RadiansPerKm,
            GetAttackDelay(*FindUnitTypeByName("MissileSilo", true), 0) / SecondsAsGameTime,
            GetExplosionDamage(gun, tank, nullptr, *gun.Explosions[0]),
            GetProjectedValue(gun, SpeedProperty, &tank) / GlobalMissileSpeedModifier,
            GetProjectedValue(*FindExplosionTypeByName("biological_cloud"), LastingEffectProperty, 0) / 0.005f,
            GetCityOutputs(CurrentMap->Cities, WorldHalf::Reference)[size_t(city - CurrentMap->Cities.begin())][2][1]};
    };
    const auto before = measure();
    play.Research(*FindTechnologyByName("N_DamageControl", true));
    const auto after = measure();
    const float people = float(madrid.Population.reference);
    // In the order of the measured values. Espionage grows by 0.5 for each inhabitant, hence half
    // the population. The tolerance is a thousandth of each gain, as the values differ widely in
    // size.
    const std::array<float, 7> gains{100, 170 - before[1], -2, 2, 300, 300, people / 2};
    for (size_t i = 0; i < gains.size(); i++)
        EXPECT_NEAR(after[i] - before[i], gains[i], std::fabs(gains[i]) / 1000) << i;
}

TEST(ResearchInAGame, ASuccessorAlsoTakesThePlaceOfThoseAboard) {
    ResearchInPlay play(RuleData::Addition("Units/Units.txt", R"(
        [UNIT] "HeavyTank" COPY "Tank" Tech "L_ReactiveArmour"
        [UNIT] "Tank" MODIFY ChangeTypeOnTech "L_ReactiveArmour" to "HeavyTank"
        [UNIT] "LandingShip" MODIFY CanCarryUnit "HeavyTank"
    )"));
    play.Research(*FindTechnologyByName("U_Tank", true));
    play.Research(*FindTechnologyByName("U_LandingShip", true));
    UnitType& tank = *FindUnitTypeByName("Tank", true);
    const uint32_t ship = play.Add(*FindUnitTypeByName("LandingShip", true));
    // The ship has to accept the successor too, which is why the mod also lets it carry the
    // "HeavyTank".
    const uint32_t cargo = play.Add(tank, FindUnitByUID(ship));
    play.Research(*FindTechnologyByName("L_ReactiveArmour", true));
    for (WorldState* world : {headWorld, referenceWorld}) {
        const WorldScope scope(world);
        // The UID outlives the change of type, and the tank must still be aboard the same ship in
        // either world.
        ASSERT_EQ(FindUnitByUID(cargo)->Host, FindUnitByUID(ship));
        EXPECT_EQ(FindUnitByUID(cargo)->Type->Name, "HeavyTank");
    }
}

TEST(ProductionInAGame, UnitsComeWithTheMissilesThatTheirPriceIsFor) {
    ResearchInPlay play;
    for (const char* missile : {"SubmarineMissile", "IntercontinentalMissile", "CruiseMissile"})
        play.Research(*FindMissileTypeByName(missile, true)->Tech);
    for (const char* name : {"MissileSubmarine", "MissileSilo", "Cruiser"}) {
        SCOPED_TRACE(name);
        UnitType& type = *FindUnitTypeByName(name, true);
        play.Research(*type.Tech);
        play.Build(type);
        // Only costly missiles are compared, as they are part of the price. The list is taken
        // before the unit is placed, so it tells what the unit should come with and not what it
        // got.
        MissileList load;
        for (const MissileLoadEntry& weapon : GetMissilesForPlayer(*GetPreferredWeaponConfig(type, 0, nullptr), 0))
            if (IsCostly(*weapon.type, 0)) load.push_back(weapon);
        // Without this an empty list would let the loop below pass without checking anything.
        ASSERT_FALSE(load.empty());
        const Unit& unit = *FindUnitByUID(play.Add(type));
        for (const MissileLoadEntry& weapon : load)
            EXPECT_TRUE(std::ranges::any_of(unit.Missiles, [&](const MissileLoadEntry& loaded) {
                return loaded.type == weapon.type && loaded.Count == weapon.Count;
            })) << play.WeaponsOf(unit.UID, referenceWorld);
        // Nothing may be left over: the missiles paid for with the unit are all aboard it.
        for (const WorldState* world : {headWorld, referenceWorld}) {
            EXPECT_EQ(play.StockOf(world), "");
        }
    }
}

TEST(ProductionInAGame, MissilesThatArePaidForWaitAboardUntilTheyAreResearched) {
    ResearchInPlay play;
    UnitType& cruiser = *FindUnitTypeByName("Cruiser", true);
    const Technology& missiles = *FindMissileTypeByName("CruiseMissile", true)->Tech;
    play.Research(*cruiser.Tech);
    play.Build(cruiser);
    // Makes sure that researching the cruiser did not bring in the missile as well, or the test
    // would show nothing.
    ASSERT_FALSE(IsTechnologyResearched(missiles, 0));
    const uint32_t ship = play.Add(cruiser);
    for (WorldState* world : {headWorld, referenceWorld}) {
        // The space in front keeps a number such as 112 from matching, and the slash marks the end
        // of the name.
        EXPECT_THAT(play.WeaponsOf(ship, world), testing::HasSubstr(" 12 CruiseMissile/"));
        EXPECT_EQ(play.StockOf(world), "");
    }
}

TEST(ProductionInAGame, AnOlderLauncherLeavesANewOneItsMissiles) {
    ResearchInPlay play;
    UnitType& silo = *FindUnitTypeByName("MissileSilo", true);
    MissileType& missile = *FindMissileTypeByName("IntercontinentalMissile", true);
    play.Research(*missile.Tech);
    play.Research(*silo.Tech);
    play.Build(silo);
    const uint32_t older = play.Add(silo);
    const std::string armed = play.WeaponsOf(older, referenceWorld);
    // The older silo is emptied in both worlds, so that it wants the same missile as the one built
    // next.
    for (WorldState* world : {headWorld, referenceWorld}) {
        const WorldScope scope(world);
        FindUnitByUID(older)->Missiles.clear();
    }
    auto draw = [] {  // as each frame on the screen does
        RefillFromStockpileIfRequested(nullptr);
        HeadlessGame::RunTo(headWorld->tick + 40);
    };
    // The empty silo gets a chance to draw both before and after the new one is built. In neither
    // case may it take what was paid for with the other.
    draw();
    play.Build(silo);
    draw();
    EXPECT_EQ(play.WeaponsOf(play.Add(silo), referenceWorld), armed);

    ChangeMissileReserve(0, missile, 1);
    HeadlessGame::RunTo(headWorld->tick + 40);
    draw();
    EXPECT_EQ(play.WeaponsOf(older, referenceWorld), armed) << "one that comes by itself is for whoever lacks it";
}

TEST(ResearchInAGame, ABannedArmourProtectsNobody) {
    ResearchInPlay play;
    Technology& armour = *FindTechnologyByName("L_CompositeArmour", true);
    play.Research(armour);
    const uint32_t tank = play.Add(*FindUnitTypeByName("Tank", true));
    const float armoured = FindUnitByUID(tank)->power;
    for (WorldState* world : {headWorld, referenceWorld}) {
        const WorldScope scope(world);
        // The vote is applied to one world at a time, so each needs its own call within its scope.
        ApplyVoteResult(VoteBanTechnology, armour.uid);
        const Unit& unit = *FindUnitByUID(tank);
        EXPECT_LT(unit.power, armoured);
        // The power is stored in the unit, so the ban has to refresh it. Comparing it with a fresh
        // calculation shows that the stored value is not out of date.
        EXPECT_EQ(unit.power, GetPowerForUnit(*unit.Type, unit));
    }
}

}  // namespace
