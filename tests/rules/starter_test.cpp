/*
 * Loads the complete rule data and checks that it holds together as a game: everything can be
 * reached, nothing is useless and the numbers are sensible. Each test first loads a RuleData and
 * stops if that reports an error, and those that ask about players then make a TestWorld. They set
 * research progress directly and must call RecomputeProjectedValues before they read values that
 * depend on it. ReadForces gathers such values into one list, so that the effect of a single
 * technology shows as a difference between two lists.
 */
#include <cmath>
#include <functional>
#include <set>

#include "rule_data.h"
#include "rules/explosions/explosion_type.h"
#include "rules/level_rules.h"
#include "rules/missiles/values.h"
#include "rules/rule_fixture.h"
#include "rules/technologies/registry.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "state/units/unit.h"

// A player can climb the whole tree, and then has and may build everything, with sensible values.
TEST(StarterRules, LeadToEveryUnitAndWeapon) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    TestWorld world;
    // Done before the loop, for the question whether a technology can be obtained at all.
    ComputeTechnologyDisabledMasks();
    int researched = 0;
    for (Technology* technology : Technologies.all) {
        // Technologies without points are groups: they count as known once their prerequisites
        // are, so there is no progress to set.
        if (technology->points <= 0) continue;
        researched++;
        EXPECT_TRUE(IsObtainable(*technology, 0)) << technology->name;
        EXPECT_FALSE(technology->types.empty()) << technology->name;
        EXPECT_GE(technology->techLevel, 0) << technology->name;
        EXPECT_LE(technology->techLevel, int(TechLevelRules.Level.size())) << technology->name;
        SetTechnologyProgress(*technology, 0, technology->points);
    }
    // Keeps the test from passing on data that loaded almost empty.
    EXPECT_GT(researched, 100);
    RecomputeProjectedValues(-1);

    for (const UnitType* type : UnitTypes()) {
        // A type that changes with a technology has given way to its target by now, as everything
        // is researched, so the target is asked for instead.
        EXPECT_TRUE(IsAvailableToPlayer(type->ChangeTypeOnTech ? *type->ChangeTypeOnTechTarget : *type, 0))
            << type->Name;
        EXPECT_TRUE(type->Class) << type->Name << " has no tab of production";
        for (int property = 0; property < NumericPropertyCount; property++)
            EXPECT_TRUE(std::isfinite(GetProjectedValue(*type, property, 0))) << type->Name << " " << property;
        for (const WeaponConfig& config : type->WeaponConfigs)
            EXPECT_TRUE(AreAllMissilesAvailable(config, 0)) << type->Name << " " << config.Name;
        if (type->AttackerInPlanner) {
            EXPECT_GT(GetBestClassReach(*type) + GetMaxWeaponReach(*type, 0, nullptr, nullptr), 0) << type->Name;
        }
        // A target that can't be detected counts as -1, so four failures add up to -4. Any sum
        // above that means that at least one of the four kinds is seen.
        EXPECT_GT(GetRadarReachAgainstType(*type, 0, *FindUnitTypeByName("Frigate", true), 1) +
                      GetRadarReachAgainstType(*type, 0, *FindUnitTypeByName("Fighter", true), 1) +
                      GetRadarReachAgainstType(*type, 0, *FindUnitTypeByName("AttackSubmarine", true), 1) +
                      GetRadarReachAgainstType(*type, 0, *FindUnitTypeByName("IntercontinentalMissile", true), 1),
                  -4)
            << type->Name << " is blind";
    }
}

// What the game asks about a player's forces, among those who know nothing and those who know everything. It never asks
// what cities see.
static std::vector<float> ReadForces(int player, int beginner, int master) {
    // The values are appended in a fixed order, which is what makes two lists comparable. A
    // loadout that gains or loses an entry changes the length, and that counts as a difference
    // too.
    std::vector<float> values;
    auto read = [&](const auto& type, const auto&... of) {
        for (int property = 0; property < NumericPropertyCount; property++)
            values.push_back(GetProjectedValue(type, property, of...));
    };
    // The three units stand for the player asked about and the two opponents. They are used again
    // for each type, with only Type replaced.
    Unit own, weak, strong;
    own.Owner = player, weak.Owner = beginner, strong.Owner = master;
    own.Type = weak.Type = strong.Type = CityUnitType;
    read(*CityUnitType, player);
    for (const auto& explosion : ExplosionTypes()) read(*explosion, weak, &own);
    for (UnitType* type : UnitTypes()) {
        own.Type = weak.Type = strong.Type = type;
        values.push_back(IsAvailableToPlayer(*type, player));
        read(*type, player);
        // The first pair shows what the player sees of a master, the second what a beginner sees
        // of the player, so both better radars and better stealth leave a trace. The player's own
        // radars are read only once their technology is known; those of the beginner are read in
        // any case.
        for (const auto& [observer, observed] : {std::pair{&own, &strong}, std::pair{&weak, &own}})
            if (const RadarReferenceList* radars = GetRadarTypeForUnit(observer))
                for (const RadarReference& reference : *radars)
                    if (observer == &weak || IsTechnologyResearched(*reference.radar->Tech, player))
                        read(*reference.radar, *observer, *observed);
        for (const WeaponConfig& config : type->WeaponConfigs)
            for (const MissileLoadEntry& entry : GetMissilesForPlayer(config, player)) {
                // Count and availability are listed beside the properties, so a technology that
                // merely unlocks or exchanges a weapon is noticed.
                values.insert(values.end(), {float(entry.Count), float(IsMissileTypeAvailable(*entry.type, player))});
                read(*entry.type, type, player);
            }
    }
    return values;
}

TEST(StarterRules, EveryTechnologyChangesWhatTheGameAsksFor) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    TestWorld world;
    // Player 2 knows everything and player 1 nothing, and both stay so. Only player 0 advances,
    // one technology at a time, so later recomputations can be limited to that player.
    for (Technology* technology : Technologies.all) SetTechnologyProgress(*technology, 2, technology->points);
    RecomputeProjectedValues(-1);
    std::vector<float> before = ReadForces(0, 1, 2);
    std::set<std::string> idle;
    for (Technology* technology : Technologies.all) {
        if (technology->points <= 0) continue;
        SetTechnologyProgress(*technology, 0, technology->points);
        RecomputeProjectedValues(0);
        const std::vector<float> now = ReadForces(0, 1, 2);
        // exchange stores the new list in before and returns the old one for the comparison. Each
        // technology is thus judged against the state just before it, with all earlier ones in the
        // list already known.
        if (std::exchange(before, now) == now) idle.insert(technology->name);
    }
    EXPECT_EQ(idle, (std::set<std::string>{"S_NavigationSatellites", "S_Rocketry"})) << "these lead to others";
    // All of a nation's units of a type move alike, wherever they are.
    for (const UnitType* type : UnitTypes())
        EXPECT_TRUE(!type->ModifierSet || type->ModifierSet->DependsOnPlayerAlone(SpeedProperty)) << type->Name;
}

TEST(StarterRules, WhoMayBuildAnArmedTypeHasAWeaponForIt) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    TestWorld world;
    ComputeTechnologyDisabledMasks();
    // Completes a technology together with everything it needs, prerequisites first. It has to be
    // a std::function to call itself, and it comes to an end because the loader refuses
    // technologies that need each other in a circle.
    const std::function<void(Technology&)> research = [&](Technology& technology) {
        for (const TechnologyLink& link : technology.prerequisites) research(*link.technology);
        SetTechnologyProgress(technology, 0, technology.points);
    };
    for (const UnitType* type : UnitTypes()) {
        if (!type->Tech || type->WeaponConfigs.empty()) continue;
        // Starts anew for each type with the technologies of level 0 only. This must precede
        // research, or it would wipe out what that has just completed.
        for (Technology* technology : Technologies.all)
            SetTechnologyProgress(*technology, 0, technology->techLevel == 0 ? technology->points : 0);
        research(*type->Tech);
        RecomputeProjectedValues(0);
        // One usable loadout is enough; the others may need further research.
        EXPECT_TRUE(std::ranges::any_of(type->WeaponConfigs, [](const WeaponConfig& config) {
            return IsAvailableToPlayer(config, 0);
        })) << type->Name;
    }
}

// A base is paid for with the loads that its aircraft prefer.
TEST(StarterRules, ABaseCostsNoMoreOnceNuclearBombsAreKnown) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    TestWorld world;
    const UnitType& base = *FindUnitTypeByName("AirBase", true);
    // The values must be current before each of the two readings, or the comparison would be
    // between stale costs.
    RecomputeProjectedValues(-1);
    const float cost = GetTotalProductionCost(base, 0);
    for (const char* name : {"M_Bombs", "M_NuclearBomb"}) {
        Technology& technology = *FindTechnologyByName(name, true);
        SetTechnologyProgress(technology, 0, technology.points);
    }
    RecomputeProjectedValues(-1);
    // Demands exactly the same cost, so a base that became cheaper would fail as well.
    EXPECT_EQ(GetTotalProductionCost(base, 0), cost);
}

TEST(StarterRules, SatellitesFlyAsHighAsTheirDescriptionsSay) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    for (const UnitType* type : UnitTypes())
        if (type->UnitClass == SatelliteClass) {
            // MinElevation is read straight from the type, so this test needs neither a world nor
            // research.
            EXPECT_GE(type->MinElevation, 300) << type->Name;
        }
}
