#include "free_match.h"

#include <gtest/gtest.h>

#include "build_folders.h"
#include "core_folders.h"
#include "match_record.h"
#include "rules/units/availability.h"

// The first wars of a match with the shipped rules.
TEST(FreeMatch, NationsGoToWarWithPlansThatTheyKeep) {
    constexpr int64_t Length = 36000, LeastBetweenPlans = 1200;
    const TestFolders folders;
    SetDataFolder(BuiltDataFolder);
    FreeMatch match({});
    MatchRecord record;
    std::array<const AIMissionSet*, MaxPlayers> plans{};
    int timesPlanned = 0;
    while (FreeMatch::Tick() < Length && !FreeMatch::IsOver()) {
        FreeMatch::Frame();
        record.Look();
        for (int player = 0; player < PlayerCount; player++)
            if (const AIStrategy* strategy = GetStrategy(player))
                timesPlanned += std::exchange(plans[player], strategy->CurrentMissionSet.get()) != plans[player];
    }
    EXPECT_GT(record.weaponsFired, 0);
    EXPECT_GT(record.invasionsApproved, 0);
    EXPECT_LE(record.invasionsDropped, PlayerCount * Length / 9000);
    // What no front asks for is built all the same.
    for (const char* type : {"CommandPost", "Airfield"}) EXPECT_TRUE(record.typesBuilt.contains(type)) << type;
    EXPECT_LE(timesPlanned, 2 * PlayerCount * Length / LeastBetweenPlans);  // news of the war bring some forward
}

TEST(FreeMatch, NationsCanUseWhateverTheirModeHandsOut) {
    const TestFolders folders;
    SetDataFolder(BuiltDataFolder);
    for (const char* mode : {"Conquest", "Blitz", "Standoff"}) {
        FreeMatch match({.mode = mode});
        ASSERT_FALSE(CurrentMap->AvailableUnits.empty()) << mode;
        for (const UnitTypeCountNode& node : CurrentMap->AvailableUnits)
            EXPECT_TRUE(IsAvailableToPlayer(*node.type, 0)) << mode << ": " << node.type->Name;
    }
}
