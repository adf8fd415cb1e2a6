// The HUD in a running game, worked with the mouse.
#include "hud/game_hud.h"
#include "hud/hud.h"
#include "hud/score_panel.h"
#include "hud/selection.h"
#include "net/diplomacy_messages.h"
#include "players/relations.h"
#include "rules/technology.h"
#include "running_game.h"
#include "units/selection_group.h"
#include "world/scenario_info.h"

namespace {

// Places are given in the HUD's own 3200 x 1800 units.
constexpr Vec2 ResearchButton{1985, 1655}, ProductionButton{2160, 1655}, DiplomacyButton{2320, 1670},
    CloseButton{2530, 1710}, DialCentre{2985, 1590}, ThirdSpeed{2895, 1455};

class HudPlaying : public testing::Test {
  protected:
    static ScreenPoint OnScreen(Vec2 place) { return {int(hudkit::Sx(place.x)), int(hudkit::Sy(place.y))}; }

    // Panels have arrived when it returns.
    void Click(Vec2 place) {
        game.Click(OnScreen(place));
        GameHud& hud = TheHud();
        for (SlidePanel* panel : {&hud.leftPanel, &hud.rightPanel, &hud.bottomPanel, &hud.strip})
            while (panel->ticksLeft > 0) panel->Advance();
        game.Frames();
    }

    // On the first place of the line at which the HUD notes what is wanted.
    void ClickAlong(Vec2 from, Vec2 to, const std::function<bool()>& wanted) {
        constexpr int Steps = 40;
        const ScreenPoint mouse = Input.mouse;
        for (int step = 0; step <= Steps; step++) {
            const Vec2 place{std::lerp(from.x, to.x, float(step) / Steps),
                             std::lerp(from.y, to.y, float(step) / Steps)};
            Input.mouse = OnScreen(place);
            DrawHud(false);
            Input.mouse = mouse;
            if (wanted()) return Click(place);
        }
        ADD_FAILURE() << "nothing between " << from.x << "," << from.y << " and " << to.x << "," << to.y;
    }

    RunningGame game{"Maps/earth_8.txt", 0, [](GameParameters& setup) { setup.SetTechLevel(3); }};
};

PlayerWorldState& OwnState() { return referenceWorld->players[0]; }

}  // namespace

TEST_F(HudPlaying, AUnitIsOrderedBuiltDeployedAndCommanded) {
    GameHud& hud = TheHud();
    game.LookAt(0.52f, 0.27f, 8);
    Click(ProductionButton);
    ClickAlong({2540, 300}, {2540, 700}, [&] { return hud.production.hoveredType; });
    const UnitType* ordered = hud.production.orderedType;
    ASSERT_TRUE(ordered);
    Click(CloseButton);
    EXPECT_FALSE(IsRightPanelOpen());

    Click(ThirdSpeed);
    Click(DialCentre);
    ASSERT_EQ(TheSpeedDial->speeds[0], 3);
    game.SetSpeed(4);
    ASSERT_TRUE(game.RunUntil([] { return !OwnState().AvailableUnits.empty(); }));
    Click(DialCentre);
    EXPECT_TRUE(IsPlayerPausing(0));

    Click({60, 220});
    ASSERT_TRUE(GetPlacementUnit());
    game.Click(game.OnScreen(0.508f, 0.24f));
    game.RunTicks(30);
    game.SetSpeed(0);
    EXPECT_FALSE(GetPlacementUnit());
    Unit* unit = GetSelectedUnit();
    ASSERT_TRUE(unit && unit->Type == ordered);

    game.Frames(15);
    ClickAlong({200, 1500}, {200, 1780}, [&] { return hud.toggles.hovered == MoveButton; });
    EXPECT_TRUE(hud.toggles.IsArmed(MoveButton));
    game.Click(game.OnScreen(0.515f, 0.245f));
    game.RunTicks(10);
    game.SetSpeed(0);
    game.Screenshot("ordered");
    EXPECT_FALSE(unit->CurrentOrder.empty());
    ClickAlong({780, 1500}, {780, 1780}, [&] { return hud.toggles.hovered == StopButton; });
    game.RunTicks(10);
    EXPECT_TRUE(unit->CurrentOrder.empty());
}

TEST_F(HudPlaying, AGroupIsSelectedAgainFromItsList) {
    game.LookAt(0.52f, 0.27f, 12);
    game.AddUnit("Tank", 0, 0.503f, 0.24f);
    game.AddUnit("Tank", 0, 0.512f, 0.24f);
    game.Drag(game.OnScreen(0.495f, 0.228f), game.OnScreen(0.52f, 0.25f));
    ASSERT_EQ(GetSelectedUnitList().size(), 2u);
    AssignSelectionGroup(0);
    game.Frames(15);
    game.Screenshot("group");
    game.Click(game.OnScreen(0.48f, 0.24f));
    EXPECT_FALSE(GetSelectedUnit());
    ClickAlong({120, 1500}, {120, 1790}, [] { return TheHud().hoveredGroup == 0; });
    EXPECT_EQ(GetSelectedUnitList().size(), 2u);
}

TEST_F(HudPlaying, ResearchIsChosenAndGivenMoreOfTheOutput) {
    GameHud& hud = TheHud();
    Click(ResearchButton);
    ClickAlong({2020, 400}, {2020, 1600}, [&] { return hud.research.hovered; });
    const Technology* chosen = hud.research.hovered;
    Click({2800, 95});
    game.RunTicks(20);
    game.Screenshot("research");
    ASSERT_EQ(OwnState().CurrentResearch.size(), 1u);
    EXPECT_EQ(OwnState().CurrentResearch.front(), chosen);
    EXPECT_GT(OwnState().APValue[2], 2 * OwnState().APValue[0]);
}

TEST_F(HudPlaying, AnOfferIsSentAnotherAcceptedAndWarDeclared) {
    DiplomacyPanel& panel = TheHud().diplomacy;
    Click(DiplomacyButton);
    ClickAlong({400, 100}, {400, 1700}, [&] { return panel.hover.player == 1; });
    EXPECT_LT(std::stof(FormatOutputShare(1, 0)), 100);
    ClickAlong({1045, 150}, {1045, 900}, [&] { return panel.hover.itemType[GiveSide] == OfferIntelligence; });
    PlayerTable[1].AI = false;  // or it would answer at once
    ClickAlong({2370, 700}, {2370, 1200}, [&] { return panel.hover.offerButton == SendOfferButton; });
    const OfferRef sent = FindOpenOfferBetween(0, 1);
    ASSERT_TRUE(sent);
    EXPECT_TRUE(sent->FindOfferedItem(OfferIntelligence));
    game.Screenshot("offer");

    const OfferItemList agreement{{OfferCooperationAgreement, 0}};
    SubmitOffer(MakeOffer(2, 0, agreement, agreement), SubmitNewOffer);
    ClickAlong({400, 100}, {400, 1700}, [&] { return panel.hover.player == 2; });
    ClickAlong({2160, 700}, {2160, 1200}, [&] { return panel.hover.offerButton == AcceptOfferButton; });
    game.RunTicks(20);
    EXPECT_TRUE(HasAgreementWith(0, 2, 0));

    ClickAlong({400, 100}, {400, 1700}, [&] { return panel.hover.player == 3; });
    ClickAlong({1700, 700}, {1700, 1200}, [&] { return panel.hover.declareWar; });
    game.RunTicks(20);
    EXPECT_TRUE(IsAtWarWith(0, 3));
}

TEST_F(HudPlaying, AScenarioRunsFromItsBriefingToItsResults) {
    game.Start("Scenario/NarrowSea/gibraltar.txt", 0);
    GameHud& hud = TheHud();
    EXPECT_TRUE(IsBriefingPending());
    ClickAlong({1600, 800}, {1600, 1600}, [&] { return hud.continueHovered; });
    EXPECT_FALSE(IsBriefingPending());

    CurrentMap->ScenarioInfo->PrimaryMissions[0].Status = MissionCompleted;
    referenceWorld->gameOver = true;
    ClickAlong({1600, 800}, {1600, 1600}, [&] { return hud.continueHovered; });
    EXPECT_FALSE(hud.results.outcomeShown);
    for (int tab : {1, DestroyedCitiesTab}) {
        ClickAlong({800, 1690}, {2400, 1690}, [&] { return hud.results.hover.tab == tab; });
        EXPECT_EQ(hud.results.tab, tab);
    }
}
