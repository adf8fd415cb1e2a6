#include "long_game.h"

#include <gtest/gtest.h>

#include "build_folders.h"
#include "core_folders.h"

namespace {

LongGameReport Play(const LongGameChoice& choice) {
    const TestFolders folders;
    SetDataFolder(BuiltDataFolder);
    const LongGameReport report = LongGame(choice).Play();
    EXPECT_EQ(report.failure, "");
    return report;
}

}  // namespace

// The benchmark of that name plays it for as long as one likes.
TEST(LongGame, AllWorldsStayOneGameThroughWarPausesAndRenewals) {
    for (bool withClient : {false, true}) {
        const LongGameReport report = Play({.seed = 1, .ticks = 6000, .withClient = withClient});
        EXPECT_GE(report.rebuilds, 3);
        EXPECT_GT(report.commands, 10);
        EXPECT_GT(withClient ? report.clientComparisons : report.comparisons, 20);
    }
}

TEST(LongGame, GoesOnAsItWasWhereItIsLoadedJoinedReturnedToOrTakenOver) {
    for (bool withClient : {false, true}) {
        const LongGameReport report =
            Play({.seed = 5, .ticks = 2200, .withClient = withClient, .upheavalPeriod = 2000, .ticksAfterwards = 200});
        EXPECT_GE(report.upheavals, 1);
    }
}

TEST(LongGame, AReplayEndsAsTheGameDidAlsoAfterGoingBack) {
    const TestFolders folders;
    SetDataFolder(BuiltDataFolder);
    LongGame game({.seed = 3, .ticks = 5000});
    ASSERT_EQ(game.Play().failure, "");
    EXPECT_EQ(game.DescribeReplayDifferences(), "");
}

TEST(LongGame, AMatchTakesTheSameCourseWhateverWasPlayedBefore) {
    const uint32_t first = Play({.seed = 1, .ticks = 2500}).fingerprint;
    EXPECT_NE(Play({.seed = 2, .ticks = 2500}).fingerprint, first);
    EXPECT_EQ(Play({.seed = 1, .ticks = 2500}).fingerprint, first);
}
