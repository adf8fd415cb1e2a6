#include <gtest/gtest.h>

#include "ai/strategy/strategy_record.h"
#include "build_folders.h"
#include "core_folders.h"
#include "free_match.h"
#include "menus/save_games.h"
#include "net/messages/diplomacy.h"
#include "players/alliance_members.h"
#include "players/economy/statistics.h"
#include "players/offers.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "seams/turns.h"
#include "session/distribution.h"
#include "session/files/saved_games.h"
#include "session/rule_editing.h"
#include "state/relations.h"
#include "world/scenario_info.h"

// What the screen of a new game says, in the game that begins.

namespace {

class NewGame : public testing::Test {
  protected:
    NewGame() { SetDataFolder(BuiltDataFolder); }

    static const Technology& Tech(const char* name) { return *FindTechnologyByName(name, true); }

    const TestFolders folders;
};

TEST_F(NewGame, BeginsWithWhatItsMapGives) {
    folders.Put(folders.User() + "Maps/own.txt", R"(MAP Name "Own" USE "Maps/middle_sea.txt"
        Default DisabledTechnologies tech "U_Tank" TechLevel 2
        BannedTechnologies tech "U_Artillery"
        AIDifficulty Hard ScoringMode Conquest ScoreByKillCoeff 3 END)");
    for (bool changed : {false, true}) {
        const FreeMatch match({.mode = "Blitz", .map = "Maps/own.txt", .setUp = [changed](GameParameters& setup) {
                                   if (!changed) return;
                                   setup.ScoringMode = ScoringSurvival;
                                   UnbanTechnology(setup.DisabledTechnologies, *FindTechnologyByName("U_Tank", true));
                               }});
        for (WorldHalf half : BothWorlds) {
            EXPECT_EQ(Tech("U_Tank").banned[half], !changed);
            EXPECT_TRUE(Tech("U_Artillery").banned[half]);
        }
        EXPECT_EQ(IsAvailableToPlayer(*FindUnitTypeByName("Tank", true), 1), changed);
        EXPECT_TRUE(IsTechnologyResearched(Tech("E_Computers"), 1)) << "it belongs to the second level";
        EXPECT_EQ(GetGameDifficulty(), 3);
        EXPECT_EQ(float(CurrentMap->ScoreByKillCoeff), changed ? 0 : 3);
        EXPECT_EQ(float(CurrentMap->ScoreByLossCoeff), changed ? 1 : 0.5f);
    }
}

TEST_F(NewGame, EqualProductionOutweighsTheRegions) {
    for (bool equal : {false, true}) {
        const FreeMatch match({.setUp = [equal](GameParameters& setup) {
            setup.EqualizeGDP = equal;
            auto foreign = std::ranges::find(setup.Regions, 1, [](const auto& region) { return region->Owner; });
            (*foreign)->Owner = (*foreign)->OriginalOwner = 0;
        }});
        auto output = [](int player) {
            return ReferenceStatistics().ownerOutputs[0][player] * PlayerTable[player].ProductionBoost;
        };
        EXPECT_NEAR(output(0) / output(1), equal ? 1 : 3, equal ? 0.1 : 1.5);
        EXPECT_NEAR(output(0) / output(2), equal ? 1 : 1.5, equal ? 0.1 : 0.4);
    }
}

// Persons buy forces for what the level has made free, computer players do research, also when the game is put aside
// before they have begun.
TEST_F(NewGame, AHigherLevelLeavesAllNationsTheSamePoints) {
    constexpr int Level = 3, Nation = 1;
    for (bool saved : {false, true}) {
        float left = 0;
        const FreeMatch match({.mode = "Blitz", .setUp = [&](GameParameters& setup) {
                                   ChooseTechLevel(setup, Level);
                                   left = setup.TotalPointsToDistribute - WorkingDistributionCost(setup);
                               }});
        if (saved) {
            ASSERT_TRUE(WriteSave("SAVES/SAVE1/", "Test", false));
            FreeMatch::LoadSave("SAVES/SAVE1/world.txt");
        }
        while (!GetStrategy(Nation)->InitialPointsDistributed) FreeMatch::Frame();
        float spent = 0;
        for (const Technology* technology : Technologies.all)
            if (technology->points > 0 && !IsGrantedAtTechLevel(*technology, Level))
                spent += 400 * GetProgress(*technology, Nation) * GetTechLevelCostMultiplier(Nation, *technology);
        EXPECT_GT(left, 30000);
        EXPECT_GT(spent, 0.95f * left) << (saved ? "after a load" : "");
    }
}

// The others wait for what covers their troops.
TEST_F(NewGame, AggressiveNationsFightOtherWars) {
    std::array<uint32_t, 2> courses{};
    for (bool aggressive : {false, true}) {
        const FreeMatch match({.setUp = [aggressive](GameParameters& setup) {
            setup.AggressiveAISettings = aggressive;
            setup.PeaceTimer = 0;
        }});
        while (FreeMatch::Tick() < 14400) FreeMatch::Frame();
        courses[aggressive] = WorldFingerprint(*referenceWorld);
    }
    EXPECT_NE(courses[0], courses[1]);
}

TEST_F(NewGame, AlliesMayDoWhatItsRulesAllow) {
    const struct {
        bool GameRules::*rule;
        bool (*isAllowed)();
    } rights[] = {
        {&GameRules::AllowBuildingOnAlliedTerritory, [] { return CanBuildOnTerritoryOf(0, 1); }},
        {&GameRules::AllowInstantTechSharing, [] { return CanShareTechInstantlyWith(0, 1); }},
        {&GameRules::AllowAlliances, [] { return IsOfferItemPossible(OfferPartnership, 0, 0, 2); }},
    };
    for (bool allowed : {false, true}) {
        const FreeMatch match({.setUp = [&](GameParameters& setup) {
            for (const auto& right : rights) setup.*right.rule = allowed;
            setup.MinPartnershipTimeToPermanentAlliance = allowed ? 0 : 1000;
        }});
        {
            const HeadWorldScope scope;
            ChangeRelation(0, 1, RelationPartnership, 0);
        }
        while (FreeMatch::Tick() < 10) FreeMatch::Frame();
        ASSERT_TRUE(IsAlliedWith(0, 1));
        SetAlliancePolicies(GetAllianceIndex(0), 1 << PolicyBuildOnTerritory | 1 << PolicyInstantResearchSharing);
        for (const auto& right : rights) EXPECT_EQ(right.isAllowed(), allowed) << &right - rights;
        EXPECT_EQ(IsOfferItemPossible(OfferAlliance, 0, 0, 1), allowed);
    }
}

// Of one bloc a single nation takes part, and is free to find others. A team of those who stay away changes nothing.
TEST_F(NewGame, PartnersOfTheMapMayBecomeAllies) {
    const FreeMatch match({.map = "Maps/two_blocs.txt", .setUp = [](GameParameters& setup) {
                               setup.SidesInGame = PlayerSet(0) | PlayerSet(1) | PlayerSet(2);
                               setup.PredefinedTeams = true;
                               setup.SideTeams[4] = setup.SideTeams[3];
                               setup.MinPartnershipTimeToPermanentAlliance = 0;
                           }});
    while (FreeMatch::Tick() < 10) FreeMatch::Frame();
    for (WorldState* world : {headWorld, referenceWorld}) {
        const WorldScope scope(world);
        EXPECT_TRUE(IsOfferItemPossible(OfferAlliance, 0, 0, 2));
        EXPECT_EQ(GetSideMask(0), PlayerSet(0) | PlayerSet(2));
        EXPECT_FALSE(IsAllianceActive(GetAllianceIndex(1)));
    }
}

// Each has a nation of either bloc, but for the last two.
TEST_F(NewGame, FixedTeamsTakeThePlaceOfTheMapsBlocs) {
    const FreeMatch match({.map = "Maps/two_blocs.txt", .setUp = [](GameParameters& setup) {
                               setup.PredefinedTeams = true;
                               for (int side = 0; side < PlayerCount; side++) setup.SideTeams[side] = uint8_t(side / 2);
                           }});
    while (FreeMatch::Tick() < 10) FreeMatch::Frame();
    for (WorldState* world : {headWorld, referenceWorld}) {
        const WorldScope scope(world);
        for (int player = 0; player < PlayerCount; player++) {
            const PlayerSet team = PlayerSet(player) | PlayerSet(player ^ 1);
            EXPECT_EQ(GetSideMask(player), team) << player;
            EXPECT_EQ(GetAllianceMemberMask(GetAllianceIndex(player)), team) << player;
            EXPECT_EQ(GetAgreementMask(StateOf(player), RadarDataAgreementKind) - PlayerSet(player),
                      PlayerSet(player ^ 1))
                << player;
        }
    }
}

// A map that uses one of a campaign also has its name for the result.
TEST_F(NewGame, AMapWritesOverNoResultOfAnotherCampaign) {
    const std::string used = "Scenario/NarrowSea/tripoli.txt";
    for (const auto& [map, result] : {std::pair<std::string, std::string>{"Maps/own.txt", "Maps/own.txt.result"},
                                      {"Scenario/NarrowSea/own.txt", used + ".result"}}) {
        folders.Put(folders.User() + map, "MAP USE \"" + used + "\" END");
        FreeMatch match({.mode = "", .map = map});
        WriteWorldText("world.txt");
        match.LoadSave("world.txt");
        EXPECT_EQ(CurrentMap->ScenarioInfo->ResultFileName, result);
    }
}

}  // namespace
