#include "free_match.h"

#include <gtest/gtest.h>

#include "build_folders.h"
#include "core_folders.h"
#include "match_record.h"
#include "net/messages/departure.h"
#include "net/messages/diplomacy.h"
#include "rules/units/availability.h"
#include "session/head_world.h"
#include "session/journal/codes.h"
#include "unit_commander.h"
#include "units/unit_place.h"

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

// Who comes back finds the war as if he had stayed.
TEST(FreeMatch, AWarGoesOnWhileAPersonIsAway) {
    constexpr int Person = 0;
    constexpr int64_t Absence = 1800;
    const TestFolders folders;
    SetDataFolder(BuiltDataFolder);
    FreeMatch match({.seed = 7, .idlePerson = Person, .setUp = [](GameParameters& setup) { setup.PeaceTimer = 0; }});
    for (int player = 1; player < PlayerCount; player++) UnitCommander::GiveForces(player);
    RebuildHeadWorld();
    AutoPauseOff.fill(true);  // nobody would go on
    for (int player = 1; player < PlayerCount; player++) ChangeRelation(player, Person, RelationWar, 0);
    auto countTaken = [] {
        return std::ranges::count_if(CurrentMap->Cities, [](const auto& city) {
            const Unit& unit = *city->CityUnit.reference;
            return unit.Owner != Person ? GetRegion(unit)->OriginalOwner == Person : bool(GetTakerMask(unit, false));
        });
    };
    while (FreeMatch::Tick() < 20000 && countTaken() < 3) FreeMatch::Frame();
    const auto taken = countTaken();
    ASSERT_GE(taken, 3);
    QueueSideChange(Person, SideChange::Leaves);
    for (const int64_t end = FreeMatch::Tick() + Absence; FreeMatch::Tick() < end;) FreeMatch::Frame();
    EXPECT_FALSE(PlayerTable[Person].Active);
    EXPECT_GE(countTaken(), taken);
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
