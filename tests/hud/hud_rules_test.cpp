// What the HUD works out without drawing anything.
#include <gtest/gtest.h>

#include "ai/diplomacy/offer_candidates.h"
#include "core/clock.h"
#include "headless_game.h"
#include "hud/diplomacy/offer_composition.h"
#include "hud/diplomacy/pages.h"
#include "hud/economy/research_layout.h"
#include "hud/economy/research_queue.h"
#include "hud/economy/research_tree.h"
#include "hud/results/results_pages.h"
#include "hud/score_panel.h"
#include "hud/slide_panel.h"
#include "hud/unit_filter.h"
#include "players/alliance_members.h"
#include "players/economy/economy.h"
#include "players/economy/statistics.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "state/map/city.h"
#include "state/relations.h"
#include "state/technology.h"

// The slide eases out: what remains shrinks with the cube of the time left. Halfway through 30
// ticks that is (15/30)^3 = 1/8 of the 1000 units, so x stands at -125.
TEST(SlidePanel, SlowsDownAndTurnsBackFromWhereItIs) {
    SlidePanel panel;
    panel.PlaceAt({-1000, 0});
    panel.MoveTo({0, 0}, true, 1000);
    EXPECT_EQ(panel.ticksLeft, 30);
    for (int tick = 0; tick < 15; tick++) panel.Advance();
    EXPECT_FLOAT_EQ(panel.position.x, -125);
    EXPECT_FALSE(panel.StandsOpen());

    // Turning round starts from the current -125, not from the old target. The way back is 875
    // units, and 30 * 875 / 1000 = 26.25 gives 26 whole ticks.
    panel.MoveTo({-1000, 0}, false, 1000);
    EXPECT_EQ(panel.ticksLeft, 26);
    while (panel.IsShown()) panel.Advance();
    // Compared exactly: the last tick has to land on the target itself, with no rounding left over
    // from the easing.
    EXPECT_EQ(panel.position.x, -1000);
}

// GoogleTest builds a new fixture for each test, so every test starts with its own HeadlessGame
// and may change players, relations and research freely.
struct HudRules : testing::Test {
    HeadlessGame game;

    // One that needs at least two others first.
    static TechnologyList FindChain() {
        // Takes the first technology that costs points and whose chain has at least three entries.
        // The front of the chain is a prerequisite and the back is the technology itself. The
        // result is empty if there is none, so callers must check before using front() or back().
        for (Technology* technology : Technologies.all)
            if (TechnologyList chain = ListChain(*technology, 0); technology->points > 0 && chain.size() > 2)
                return chain;
        return {};
    }
};

TEST_F(HudRules, TheSpeedIsVotedForAndRunsAtTheSlowestWithABudget) {
    struct Case {
        std::vector<int> speeds;
        int voted;
    };
    SpeedDial& dial = *TheSpeedDial;
    // With several humans the vote is the upper median, the sorted entry at index n/2: {1, 2, 4}
    // gives 2 and {2, 2, 4, 4} gives 4. A lone human's 3 still counts as a vote of 1.
    for (const Case& c :
         {Case{{3}, 1}, Case{{1, 3}, 3}, Case{{2, 2, 4}, 2}, Case{{1, 2, 4}, 2}, Case{{2, 2, 4, 4}, 4}}) {
        for (int player = 0; player < PlayerCount; player++) {
            // Players beyond the listed speeds become AI, which keeps them out of the vote.
            PlayerTable[player].AI = player >= std::ssize(c.speeds);
            if (!PlayerTable[player].AI) dial.speeds[player] = c.speeds[player];
        }
        EXPECT_EQ(dial.GetVotedSpeed(), c.voted) << testing::PrintToString(c.speeds);
    }
    // Builds on the last case, which leaves the speeds 2, 2, 4, 4. The two slow players hold the
    // game at 2 while they have budget; once theirs is zero, the remaining players' 4 applies.
    EXPECT_EQ(GetGameSpeedLevel(), 2);
    dial.budgets[0] = dial.budgets[1] = 0;
    EXPECT_EQ(GetGameSpeedLevel(), 4);
}

TEST_F(HudRules, HoldingOthersBackCostsMoreTheSlowerOneIs) {
    SpeedDial& dial = *TheSpeedDial;
    for (int player : {0, 1, 2}) PlayerTable[player].AI = false;
    // Each row is own speed, the others' speed, and cost per millisecond. A negative cost is a
    // gain: 4 against 2 earns 10, while 3, 2, 1 against 4 costs 6, 10, 15. A pause costs 30, but
    // nothing when everyone pauses.
    const int cases[][3] = {{0, 1, 30}, {0, 0, 0}, {4, 4, -6}, {4, 2, -10}, {3, 4, 6}, {2, 4, 10}, {1, 4, 15}};
    for (auto [speed, others, cost] : cases) {
        dial.speeds[0] = speed;
        dial.speeds[1] = dial.speeds[2] = others;
        EXPECT_EQ(dial.GetBudgetCostPerMs(0), cost) << speed << " " << others;
    }
}

TEST_F(HudRules, APauseCostsBudgetUnlessAllPauseAndThoseWhoWaitGainSome) {
    Session.layer = std::make_unique<SocketLayer>(-1, 1, 2);
    SpeedDial& dial = *TheSpeedDial;
    PlayerTable[1].AI = false;
    // Starting at half leaves room to see the budget both fall and rise.
    const int half = GetFullPauseBudget() / 2;
    auto passASecond = [&](int ownSpeed, int otherSpeed) {
        dial.speeds[0] = ownSpeed;
        dial.speeds[1] = otherSpeed;
        dial.budgets.fill(half);
        // Dating the last update one second back makes the next update charge for 1000 ms without
        // any waiting.
        dial.lastBudgetUpdateMs = GetMicroseconds() / 1000 - 1000;
        dial.UpdatePauseBudgets();
    };
    passASecond(0, 2);
    // A pause costs 30 per millisecond, so one second takes 30000 from the budget, which is 1000
    // ms of pause time. The bound is not an equality because slightly more than a second may have
    // passed by the update.
    EXPECT_LE(GetPauseTimeLeft(0), half / 30 - 1000);
    EXPECT_GT(GetPauseBudget(1), half);
    passASecond(0, 0);
    EXPECT_EQ(GetPauseBudget(0), half);
    // Scaling the largest 32-bit value can overflow; the full budget must come out positive all
    // the same.
    GetSessionSetup().PauseTime = std::numeric_limits<int32_t>::max();  // whatever the host has named
    EXPECT_GT(GetFullPauseBudget(), 0);
    GetSessionSetup().PauseTime = 0;
    EXPECT_EQ(GetFullPauseBudget(), 0);
    Session.layer.reset();
    EXPECT_GT(GetFullPauseBudget(), 0) << "what a room had chosen ends with it";
    GetSessionSetup().PauseTime = 30000;
}

TEST_F(HudRules, TheTimesOfAPreviewAreThoseOfAPassAndLeaveTheWorldAlone) {
    auto estimate = [] { return EstimateTicksForPoints(0, ProductionPoints, 1e6f); };
    UpdatePlayerStatistics(ProductionAlways);
    const int onceOrdered = estimate();
    // Guards the comparison below: without real production both estimates could be -1 and agree
    // for nothing.
    ASSERT_GT(onceOrdered, 0);
    // Returns the statistics to the actual orders, so that the preview has a difference to make.
    UpdatePlayerStatistics();
    {
        const RatePreview preview(ProductionAlways);
        EXPECT_EQ(estimate(), onceOrdered);
    }
    // The preview's effect ends with its scope. With the real orders the points are never reached,
    // which the estimate reports as -1.
    EXPECT_EQ(estimate(), -1);
}

TEST_F(HudRules, ASpeedChosenDuringAPauseHoldsAfterIt) {
    SetPlayerPause(true, 0, false);
    SetPlayerSpeed(0, 3);
    EXPECT_TRUE(IsPlayerPausing(-1));
    SetPlayerPause(false, 0, false);
    EXPECT_FALSE(IsPlayerPausing(-1));
    EXPECT_EQ(GetGameSpeedLevel(), 3);
}

TEST_F(HudRules, AResearchTargetBringsWhatItNeedsAndGoesWithIt) {
    const TechnologyList chain = FindChain();
    ASSERT_FALSE(chain.empty());
    TechnologyList queue;
    AddTechnologyToQueueIfNew(queue, *chain.back(), 0);
    // The queue holds targets, not their prerequisites. The front of the chain is already implied
    // by the back, so adding it changes nothing; ExpandResearchQueue fills in the steps, with the
    // target last.
    AddTechnologyToQueueIfNew(queue, *chain.front(), 0);
    EXPECT_EQ(queue, TechnologyList{chain.back()});
    EXPECT_EQ(ExpandResearchQueue(queue, 0).back(), chain.back());
    EXPECT_GT(ExpandResearchQueue(queue, 0).size(), 1u);

    // Moving a prerequisite forward makes it a target in its own right. Removing it again leaves
    // the later target in place.
    MoveResearchTargetToFront(queue, *chain.front(), 0);
    EXPECT_EQ(queue, (TechnologyList{chain.front(), chain.back()}));
    RemoveFromResearchQueue(queue, *chain.front(), 0);
    EXPECT_EQ(queue, TechnologyList{chain.back()});

    MoveResearchTargetToFront(queue, *chain.front(), 0);
    // The other direction differs: removing the later target also takes out the prerequisite
    // queued ahead of it.
    RemoveFromResearchQueue(queue, *chain.back(), 0);
    EXPECT_TRUE(queue.empty());
}

TEST_F(HudRules, AMissilesCardNamesWhoLaunchesIt) {
    const MissileType& missile = *FindMissileTypeByName("IntercontinentalMissile", true);
    Technology& silo = *FindUnitTypeByName("MissileSilo", true)->Tech;
    EXPECT_FALSE(ListLaunchers(missile, 0).anyKnown);
    // While no launcher is known the card still has names to show. Once the silo is researched,
    // the text is exactly that technology's name.
    EXPECT_NE(ListLaunchers(missile, 0).names, "");
    SetTechnologyProgress(silo, 0, float(silo.points));
    EXPECT_TRUE(ListLaunchers(missile, 0).anyKnown);
    EXPECT_EQ(ListLaunchers(missile, 0).names, silo.localizedName);
}

TEST_F(HudRules, EveryTechnologyHasACellOfItsOwnInItsBranch) {
    for (const Technology* technology : Technologies.all) {
        if (technology->points <= 0 || technology->types.empty()) continue;
        const ResearchTree layout(technology->types.front().technology, -1, 5);
        const ResearchTree::Cell* cell = layout.Find(technology);
        ASSERT_TRUE(cell) << technology->name;
        // Looking the position up again proves that no two technologies share a cell, since At can
        // return just one of them.
        EXPECT_EQ(layout.At(cell->column, cell->row), cell) << technology->name;
        // Columns follow the tech level, counted from zero and held within 0 to 4: level 1 stands
        // in column 0, and levels above 5 share column 4.
        EXPECT_EQ(cell->column, std::clamp(technology->techLevel - 1, 0, 4)) << technology->name;
    }
}

TEST(OfferComposition, MutualItemsStandInBothListsAndUnitsAddUp) {
    OfferComposition offer;
    offer.received = true;
    const OfferItem agreement{OfferCooperationAgreement, 1};
    AddGiveItem(offer, agreement);
    // Changing a received offer makes it the player's own.
    EXPECT_FALSE(offer.received);
    EXPECT_EQ(offer.lists[GetSide], OfferItemList{agreement});

    // Two single units of type 7 merge into one entry with a count of 2.
    for (int i = 0; i < 2; i++) AddGiveItem(offer, {OfferHardware, PackUnitTypeCount(7, 1)});
    AddGetItem(offer, {OfferContributions, 10});
    // Removing an item from one side also clears its mutual counterpart, so the agreement is gone
    // from the giving list too and just the hardware stays there.
    RemoveOfferItem(offer, GetSide, 0);
    EXPECT_TRUE(offer.lists[GetSide].empty());
    EXPECT_EQ(offer.lists[GiveSide], (OfferItemList{{OfferHardware, PackUnitTypeCount(7, 2)}}));
}

TEST_F(HudRules, WhatCanBeOfferedDependsOnWarAndPeace) {
    struct Case {
        int type;
        bool inPeace, inWar;
    };
    const Case cases[] = {{OfferCeaseFire, false, true},
                          {OfferPeaceTreaty, true, false},
                          {OfferIntelligence, true, true},
                          {OfferCooperationAgreement, true, false},
                          {OfferContributions, true, false}};
    for (int relation : {RelationPeace, RelationWar}) {
        referenceWorld->players[0].Relations[1] = referenceWorld->players[1].Relations[0] = relation;
        for (const Case& c : cases)
            EXPECT_EQ(!ListPossibleItems(c.type, 0, 1, {}, false).empty(),
                      relation == RelationWar ? c.inWar : c.inPeace)
                << OfferItemNames[c.type];
    }
    // The loop ends at war, where intelligence can be offered, so the empty result comes from the
    // item already being in the offer.
    EXPECT_TRUE(ListPossibleItems(OfferIntelligence, 0, 1, {{OfferIntelligence, -1}}, false).empty());
}

TEST_F(HudRules, NobodyIsExpelledDuringTheFirstPeace) {
    for (int player : {0, 1, 2})
        for (int other : {0, 1, 2})
            if (other != player) referenceWorld->players[player].Relations[other] = RelationPartnership;
    JoinOrCreateAlliance(0);
    for (bool inPeace : {false, true}) {
        // The timer holds the tick at which peace ends: 1000 ticks ahead means it still runs, 0
        // means it is over.
        referenceWorld->peaceTimer = inPeace ? referenceWorld->tick + 1000 : 0;
        EXPECT_EQ(ListVoteSubjects(VoteExpelMember, 0).empty(), inPeace);
    }
}

TEST_F(HudRules, TheFilterWantsATypesClassMobilityAndWeapons) {
    constexpr int All = (1 << FilterCategoryCount) - 1;
    const UnitType& tank = *FindUnitTypeByName("Tank", true);
    EXPECT_TRUE(PassesCategories(tank, All & ~(1 << FilterImmobile) & ~(1 << FilterUnarmed)));
    // Each mask clears one requirement: mobility, the tank's class, or all five weapon bits. The
    // unarmed bit stays set in the last one and must not let an armed tank through.
    for (int missing : {1 << FilterMobile, 1 << FirstClassFilter, 0x1F << FirstWeaponFilter})
        EXPECT_FALSE(PassesCategories(tank, All & ~missing)) << missing;
    // EXPECT_NE acts as an exclusive or: with every category on, a type passes exactly when it has
    // no special state and its class is not beyond SatelliteClass.
    for (const UnitType* type : UnitTypes())
        EXPECT_NE(PassesCategories(*type, All), type->SpecialState || type->UnitClass > SatelliteClass) << type->Name;
}

TEST_F(HudRules, AlliesAreRankedByTheirCommonScore) {
    for (int player = 0; player < 4; player++) PlayerTable[player].Score = float(10 * player + 20);
    referenceWorld->players[0].Relations[1] = referenceWorld->players[1].Relations[0] = RelationPartnership;
    // Players 0 and 1 have 20 and 30, together 50. At 45, player 3 beats either ally alone but not
    // their sum, so ranking by the best member would fail here. Within a group the higher score
    // comes first.
    PlayerTable[3].Score = 45;
    const std::vector<ScoreGroup> groups = RankAlliances();
    ASSERT_EQ(groups.size(), 3u);
    EXPECT_EQ(groups[0].members, (std::vector{1, 0}));
    EXPECT_EQ(groups[0].score, 50);
    EXPECT_EQ(groups[1].members, std::vector{3});
}

TEST_F(HudRules, StruckCitiesAreListedByTheirLosses) {
    City &first = *CurrentMap->Cities[0], &second = *CurrentMap->Cities[1];
    first.Population.reference -= 100;
    second.Population.reference -= 200;
    // The larger loss leads, 200 before 100, and the final true leaves out cities without losses.
    // An empty player set lists nothing.
    EXPECT_EQ(SortCityStatistics(PlayerSet::Everybody, CityOrder::Loss, true),
              (std::vector<const City*>{&second, &first}));
    EXPECT_GT(SortCityStatistics(PlayerSet::Everybody, CityOrder::Name, false).size(), 2u);
    EXPECT_TRUE(SortCityStatistics({}, CityOrder::Loss, false).empty());
}
