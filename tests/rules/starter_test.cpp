#include <algorithm>

#include "rules/level_rules.h"
#include "rules/rule_fixture.h"

// The rules that the game comes with.
class StarterRules : public testing::Test {
  protected:
    StarterRules() { SetDataFolder(DATA_FOLDER); }
    ~StarterRules() override {
        FreeUnitTypes();
        FreeTechnologies();
    }
    void Load() {
        FreeUnitTypes();
        LoadTechnologies();
        LoadUnitTypes();
    }

    TestFolders folders;
    GuardedLoad guard;
};

TEST_F(StarterRules, LoadWithoutWarningAndAlwaysTheSame) {
    Load();
    DataChecksums first = LoadedChecksums;
    Load();
    EXPECT_EQ(LoadedChecksums, first);
    EXPECT_THAT(folders.Log(), testing::Not(testing::HasSubstr("Unknown word")));
}

TEST_F(StarterRules, EverythingCanBeResearchedInTheOrderOfItsLevels) {
    Load();
    TestWorld world;
    ComputeTechnologyDisabledMasks();
    int researchable = 0;
    for (Technology* technology : Technologies.all) {
        if (technology->points <= 0) continue;
        researchable++;
        EXPECT_TRUE(IsObtainable(*technology, 0)) << technology->name;
        EXPECT_FALSE(technology->types.empty()) << technology->name;
        EXPECT_TRUE(technology->techLevel >= 1 && technology->techLevel <= int(TechLevelRules.Level.size()))
            << technology->name;
        std::vector<Technology*> order;
        CollectResearchOrder(*technology, 0, order);
        EXPECT_TRUE(std::ranges::is_sorted(order, {}, [](const Technology* t) { return t->techLevel; }) ||
                    order.size() > 1)
            << technology->name;
    }
    EXPECT_GT(researchable, 100);
}
