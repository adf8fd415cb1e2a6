#include "session/achievements.h"

#include "core/files/file.h"
#include "headless_game.h"
#include "net/messages/unit_states.h"
#include "online/achievement_conditions.h"
#include "online/player_stats.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/launch.h"

namespace {

class Achievements : public testing::Test {
  protected:
    Achievements() { ResetAchievementState(); }
    void UpdateAt(int64_t tick) {
        referenceWorld->tick = tick;
        UpdateAchievements();
    }
    HeadlessGame game;
};

TEST_F(Achievements, WindowsForgetAndTriggersExpire) {
    for (int key : {1, 2}) AccumulateAchievementWindow(21, 100, 300, 60, key);
    AddAchievementTrigger(22, 0, 10, 300);
    AddAchievementTrigger(9, 7, 10, -1);
    UpdateAt(250);
    EXPECT_FALSE(IsAchievementSet(21)) << "keys count apart";
    UpdateAt(300);
    AccumulateAchievementWindow(21, 100, 300, 60, 1);
    AddToAchievementTrigger(22, -1, 50);
    AddToAchievementTrigger(9, -1, 11);
    UpdateAt(350);
    EXPECT_FALSE(IsAchievementSet(21));
    EXPECT_FALSE(IsAchievementSet(22));
    EXPECT_EQ(GetAchievementValue(9), 11);
    AccumulateAchievementWindow(21, 100, 300, 60, 1);
    UpdateAt(351);
    EXPECT_EQ(GetAchievementValue(21), 120);
}

TEST_F(Achievements, AStrikeCountsOnceAndOnlyForItsOwner) {
    constexpr int LargeBlasts = 12, NuclearDead = 59;
    auto cityOf = [&](int player) {
        return (*std::ranges::find(game.map->Regions, player, &Region::Owner))->Cities.front()->CityUnit.head;
    };
    for (int owner : {2, 0}) {
        {
            HeadWorldScope head;
            Unit &launcher = *cityOf(owner), &target = *cityOf(1);
            Unit* missile = LaunchMissile(&launcher, FindMissileTypeByName("IntercontinentalMissile", true),
                                          target.Position, &target, &target, 1, -1, -1);
            SendUnitFire(launcher, *missile, 0, -1, -1);
            missile->Position = target.Position;
            ResolveExplosionDamage(*missile, &target);
        }
        game.RunTo(referenceWorld->tick + 50);
        EXPECT_EQ(GetAchievementValue(LargeBlasts), owner == 0);
        EXPECT_EQ(GetAchievementValue(NuclearDead) > 0, owner == 0);
    }
}

TEST_F(Achievements, ASavedGameKeepsWhatIsUnderWay) {
    SetAchievementProgress(3, -1);
    EXPECT_EQ(AddPackedAchievementCounters(5, 2000, 7), 1023);
    AccumulateAchievementTrigger(30, 4, 200, 150);
    AccumulateAchievementWindow(46, 100, 300, 70, 2);
    FileStruct file;
    file.Open("section.txt", "wt", true);
    file.Printf("Ach 90 5\n");
    WriteAchievementSection(file);
    file.Close();
    ResetAchievementState();

    Parser reader;
    reader.OpenFile("section.txt");
    ReadAchievementSection(reader);
    EXPECT_TRUE(reader.AtEnd());
    AddToAchievementTrigger(30, 4, 50);
    AccumulateAchievementWindow(46, 100, 300, 30, 2);
    UpdateAt(1);
    EXPECT_EQ(GetAchievementValue(3), -1);
    EXPECT_EQ(GetPackedAchievementCounters().a, 5);
    EXPECT_EQ(GetAchievementValue(30), 200);
    EXPECT_EQ(GetAchievementValue(46), 100);
}

TEST_F(Achievements, ConditionsHoldFromTheirBoundsOn) {
    referenceWorld->tick = 500000;
    const int64_t others = (1 << PlayerCount) - 2;
    const struct {
        int achievement;
        int64_t enough, tooLittle;
    } cases[] = {{1, 0, 1}, {2, 67999, 68000}, {4, 600, 601}, {9, 10, 9}, {56, others, others | 1}, {58, 0, 1}};
    for (const auto& [achievement, enough, tooLittle] : cases) {
        EXPECT_FALSE(IsAchievementConditionMet(achievement, 0)) << achievement;
        SetAchievementProgress(achievement, tooLittle);
        EXPECT_FALSE(IsAchievementConditionMet(achievement, 0)) << achievement;
        SetAchievementProgress(achievement, enough);
        EXPECT_TRUE(IsAchievementConditionMet(achievement, 0)) << achievement;
    }
    MarkAchievementSet(14);
    for (int i = 1; i < PlayerCount; i++) PlayerTable[i].Active = false;
    EXPECT_TRUE(IsAchievementConditionMet(14, 0));
    PlayerTable[1].SurrenderTick = 5;
    EXPECT_FALSE(IsAchievementConditionMet(14, 0)) << "who surrendered still holds land";
}

TEST_F(Achievements, UnlockedOnesLastOverARestartAndADamagedFileIsLeftAlone) {
    OpenStats();
    for (int achievement : {0, 3, 71}) MarkAchievementSet(achievement);
    SetIntStat(StatGamesWon, 7, false);
    UnlockEarnedAchievements(0, false, false, false);
    ReleaseStats();

    OpenStats();
    EXPECT_TRUE(IsAchievementUnlocked(3));
    EXPECT_FALSE(IsAchievementUnlocked(0));
    EXPECT_FALSE(IsAchievementUnlocked(71)) << "needs a victory";
    EXPECT_EQ(GetIntStat(StatGamesWon), 7);

    TestFolders::Put(UserPath("statistics.txt"), "ACH_03 yes");
    OpenStats();
    EXPECT_FALSE(UnlockAchievement(5, true));
    EXPECT_EQ(TestFolders::Text(UserPath("statistics.txt")), "ACH_03 yes");
}

}  // namespace
