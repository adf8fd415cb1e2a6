#include <gmock/gmock.h>

#include "ai/groups/support_sizing.h"
#include "ai/unit_roles.h"
#include "ai_match.h"
#include "rules/missiles/ai_categories.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

UnitType& Type(const char* name) { return *FindUnitTypeByName(name, true); }

std::vector<std::string> NamesOf(const AITechList& list) {
    std::vector<std::string> names;
    for (const AITechRequirement& entry : list) names.push_back(entry.technology->name);
    return names;
}

}  // namespace

TEST(AIDefinitions, TheGamesOwnFilesAreReadToTheirEnds) {
    AIRuleData data;
    ASSERT_EQ(data.LoadWithAI(), "");
    EXPECT_EQ(data.Warnings(), "");
    ASSERT_EQ(AIStrategyDefs.size(), 3u);
    for (const AIStrategyDef& strategy : AIStrategyDefs) {
        EXPECT_FALSE(strategy.DomesticOptional.empty()) << strategy.name;
        EXPECT_FALSE(strategy.NuclearDynamicGroups.land[FindNuclearTypeByName("MissileDefence")].groups.empty());
    }
    EXPECT_TRUE(IsInAICategory(*FindMissileTypeByName("NuclearBomb", true), StrategicCategory));
    EXPECT_FALSE(IsInAICategory(*FindMissileTypeByName("Bombs", true), StrategicCategory));
    // Every form of a listed type has its role.
    EXPECT_EQ(Type("MissileSubmarineSurfaced").NuclearType.own, 1u << FindNuclearTypeByName("seamissiles"));
}

TEST(AIDefinitions, MistakesEndTheLoadAndAreNamed) {
    const struct {
        const char *file, *text, *error;
    } cases[] = {
        {"GroupsConquest", "Group Empty PlacementType Radar", "Error loading AI Group composition Empty"},
        {"GroupsConquest", "Group Lost \"Tank\"", "AI group Lost - no Positioning type set"},
        {"GroupsConquest", "Group A LinkTo B", "AI group composition not found: B"},
        {"GroupsConquest", "Group A PlacementType Radar Follow Ghosts", "Unknown Follow type"},
        {"GroupsConquest", "Group A PlacementType Radar \"Tank\" copy All", "Unknown copy parameter"},
        {"StrategyConquest", "Strategy \"A\" DefenseGroups ComplementPer 2 Radar", "Invalid Complement Type, line 2"},
        {"StrategyConquest", "Strategy \"A\" DefenseGroups Coverage By \"Kite\"", "Unit type not found: Kite"},
        {"StrategyConquest", "Strategy \"A\" AllowWeaponType \"Rude\" 0", "Weapon category not found: Rude!"},
        {"StrategyConquest", "Strategy \"A\" InvasionGroups Minimal \"TankGroup\" x 100000000", "out of range"},
        {"SupportTypes", "Scouts points Many", "Invalid points option for Scouts"},
        {"MissileCategoryMapping", "clear 9", "no AI missile category 9"},
        {"DefenceDef", "DefenceGroup G SupportType \"X\"", "Unknown support type 'X' in defence definition 'G'!"},
    };
    AIRuleData data;
    for (const auto& [file, text, error] : cases) {
        data.Mod(std::string("AI/") + file + ".txt", text);
        EXPECT_THAT(data.LoadWithAI(), HasSubstr(error)) << text;
    }
}

TEST(AIDefinitions, AGroupIsRedefinedInItsPlaceWithRulesForEachTarget) {
    AIRuleData data;
    data.Mod("AI/GroupsConquest.txt", R"(
        Def "Foot" "Tank" then "Infantry"
        Group TankGroup PlacementType Radar Safe DefenceGroup NO_NEGATIVE MissileShield
          PatrolType 0 PatrolType 1 PatrolType 2 PatrolType 3 PatrolType 4 PatrolType 5 free
          "Artillery" optional "foot" leader
          Target "Tank" Priority 1
          Target "MissileTruck" Priority 3 Nuclear
          DefaultPriority 2 DefaultAttackStrategy Immediate
          Avoid "Frigate"
          AvoidContact "MissileSubmarine")");
    ASSERT_EQ(data.LoadWithAI(), "");
    const AIGroupComposition& group = *FindAIGroupCompositionByName("TankGroup");
    EXPECT_LT(group.index, FindAIGroupCompositionByName("InfantryGroup")->index);
    EXPECT_TRUE(group.SeaTransport.empty());
    EXPECT_EQ(group.PlacementType.flags, PlaceSafe | PlaceByDefenceGroup | PlaceNoNegative);
    EXPECT_EQ(group.PlacementType.defenceGroup, 1);
    EXPECT_EQ(group.PatrolType[3].category, 3);
    EXPECT_EQ(group.PatrolType[4].category, 5);
    EXPECT_THAT(group.LeadingMember().types, ElementsAre(&Type("Tank"), &Type("Infantry")));

    EXPECT_EQ(group.Target(Type("Tank")).Priority, 2);
    EXPECT_EQ(group.Target(Type("Tank")).strategy, AttackStrategy::Immediate);
    EXPECT_EQ(group.Target(Type("Tank")).attackTypes, ConventionalAttackKind);
    EXPECT_EQ(group.Target(Type("MissileTruckReady")).Priority, 3);
    EXPECT_EQ(group.Target(Type("MissileTruckReady")).strategy, AttackStrategy::Lazy);
    EXPECT_EQ(group.Target(Type("Frigate")).attackTypes, 0);
    EXPECT_NEAR(group.AvoidContactAngle(Type("MissileSubmarineSurfaced")), 0.15339808f, 1e-6);
    EXPECT_EQ(group.Target(*FindMissileTypeByName("Bombs", true)->CompanionUnitType).Priority, 0);

    EXPECT_THAT(FindAIGroupCompositionByName("InfantryGroup")->compatible, testing::Contains(&group));
}

TEST(AIDefinitions, AStrategyListsGroupsRulesAndWhatTheyNeed) {
    AIRuleData data;
    data.Mod("AI/StrategyConquest.txt", R"(
        Strategy "Army" Probability 30 Backup PreferNuclear 0
          DomesticTechList "E_Computers" Target "E_Networks" MinRequired "E_Medicine" MinRequired Critical
          DefenseGroups "TankGroup" x 0 "Battery" backup "SamBattery" 3 OnBuildUp SafeBorder
            ComplementPer 10 RegionCities After 50 "Silo" Optional
            ComplementPer 1 Regions Once "Silo"
            ComplementPer 1 GDP "Silo"
          EndangeredRegion "TankGroup"
            Navy CriticalThreshold 0.5 EnemyCheck Deficit Number AirPower 0.5 OnInvasion 2
              WaterOnly CriticalThreshold 0.25 "BoatFlotilla"
          NuclearGroups Minimal "Silo")");
    ASSERT_EQ(data.LoadWithAI(), "");
    const AIStrategyDef& army = AIStrategyDefs.front();
    EXPECT_EQ(army.Probability, 0);
    EXPECT_THAT(NamesOf(army.DomesticRequiredTechs), ElementsAre("E_Medicine", "E_Networks", "E_Computers"));
    EXPECT_THAT(NamesOf(army.InvasionTechList.MinRequired), ElementsAre("U_MissileSilo", "U_Artillery"));
    EXPECT_TRUE(army.NuclearTechList.MinRequired.empty());

    ASSERT_EQ(army.DefenseMinimal.size(), 3u);
    EXPECT_EQ(army.DefenseMinimal[2].alternatives.at(0).positioning.kind, AIPositioning::SafeBorder);
    const std::vector<AIComplementRule>& rules = army.DefenseComplements;
    ASSERT_EQ(rules.size(), 3u);
    EXPECT_THAT((std::vector{rules[0].optional, rules[1].optional, rules[2].optional}), ElementsAre(true, true, false));
    EXPECT_EQ(rules[0].CountSets(0.59f), 0);
    EXPECT_EQ(rules[0].CountSets(0.6f), 1);
    EXPECT_EQ(rules[1].CountSets(0.07f), 1);

    EXPECT_EQ(army.DefenseSupport.Row(MainForce, true).limits.Min, 1);
    EXPECT_EQ(army.DefenseSupport.Row(MainForce, true).groups.size(), 1u);
    const int navy = FindSupportTypeByName("Navy"), air = FindSupportTypeByName("AirPower");
    EXPECT_EQ(army.DefenseSupport.Row(navy, false).limits.CriticalThreshold, 0);
    EXPECT_EQ(army.DefenseSupport.Row(navy, true).limits.CriticalThreshold, 0.25f);

    std::vector<int32_t> theirs(SupportTypeCount()), ours(SupportTypeCount());
    theirs[air] = 4;
    ours[air] = 1;
    const AISupportRow& row = army.DefenseSupport.Row(navy, false);
    EXPECT_EQ(EvaluateEnemyChecks(row, {theirs, {}}, {ours, {}}, false).count, 2);
    EXPECT_EQ(EvaluateEnemyChecks(row, {theirs, {}}, {ours, {}}, true).count, 6);
    EXPECT_EQ(EvaluateEnemyChecks(row, {ours, {}}, {theirs, {}}, true).count, 0);
}
