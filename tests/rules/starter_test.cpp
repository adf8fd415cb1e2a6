#include <cmath>
#include <functional>

#include "rule_data.h"
#include "rules/level_rules.h"
#include "rules/rule_fixture.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/values.h"

// A player can climb the whole tree, and then has and may build everything, with sensible values.
TEST(StarterRules, LeadToEveryUnitAndWeapon) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    TestWorld world;
    ComputeTechnologyDisabledMasks();
    int researched = 0;
    for (Technology* technology : Technologies.all) {
        if (technology->points <= 0) continue;
        researched++;
        EXPECT_TRUE(IsObtainable(*technology, 0)) << technology->name;
        EXPECT_FALSE(technology->types.empty()) << technology->name;
        EXPECT_GE(technology->techLevel, 0) << technology->name;
        EXPECT_LE(technology->techLevel, int(TechLevelRules.Level.size())) << technology->name;
        SetTechnologyProgress(*technology, 0, technology->points);
    }
    EXPECT_GT(researched, 100);
    RecomputeProjectedValues(-1);

    for (const UnitType* type : UnitTypes()) {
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
        EXPECT_GT(GetRadarReachAgainstType(*type, 0, *FindUnitTypeByName("Frigate", true), 1) +
                      GetRadarReachAgainstType(*type, 0, *FindUnitTypeByName("Fighter", true), 1) +
                      GetRadarReachAgainstType(*type, 0, *FindUnitTypeByName("AttackSubmarine", true), 1) +
                      GetRadarReachAgainstType(*type, 0, *FindUnitTypeByName("IntercontinentalMissile", true), 1),
                  -4)
            << type->Name << " is blind";
    }
}

TEST(StarterRules, WhoMayBuildAnArmedTypeHasAWeaponForIt) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    TestWorld world;
    ComputeTechnologyDisabledMasks();
    const std::function<void(Technology&)> research = [&](Technology& technology) {
        for (const TechnologyLink& link : technology.prerequisites) research(*link.technology);
        SetTechnologyProgress(technology, 0, technology.points);
    };
    for (const UnitType* type : UnitTypes()) {
        if (!type->Tech || type->WeaponConfigs.empty()) continue;
        for (Technology* technology : Technologies.all)
            SetTechnologyProgress(*technology, 0, technology->techLevel == 0 ? technology->points : 0);
        research(*type->Tech);
        RecomputeProjectedValues(0);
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
    RecomputeProjectedValues(-1);
    const float cost = GetTotalProductionCost(base, 0);
    for (const char* name : {"M_Bombs", "M_NuclearBomb"}) {
        Technology& technology = *FindTechnologyByName(name, true);
        SetTechnologyProgress(technology, 0, technology.points);
    }
    RecomputeProjectedValues(-1);
    EXPECT_EQ(GetTotalProductionCost(base, 0), cost);
}

TEST(StarterRules, SatellitesFlyAsHighAsTheirDescriptionsSay) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    for (const UnitType* type : UnitTypes())
        if (type->UnitClass == SatelliteClass) {
            EXPECT_GE(type->MinElevation, 300) << type->Name;
        }
}
