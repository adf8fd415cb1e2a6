/*
 * Plays the tutorial as a player would, through keys, clicks and the messages that answer them.
 * The first two tests feed short scripts straight to the tutorial; the others load a mission's
 * save and script and go through it step by step. Each step waits for a numbered message, does
 * what it asks and waits for the next, so the order of the actions is the order of the lesson.
 * Since places on the panels are not fixed, clicks are found by drawing the HUD under a trial
 * mouse position and reading what it notes as hovered. The tutorial's state is global and is
 * cleared after each test.
 */
#include "state/lesson.h"

#include <gmock/gmock.h>

#include "core/failure.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/ui_clock.h"
#include "hud/game_hud.h"
#include "hud/hud.h"
#include "hud/units/info_panel_context.h"
#include "hud/units/selection.h"
#include "menus/save_games.h"
#include "menus/single_player.h"
#include "menus/tutorial/tutorial.h"
#include "running_game.h"
#include "session/view/event_log_panel.h"
#include "state/relations.h"
#include "state/technology.h"
#include "ui/message_popup.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_state.h"
#include "warplan/view/plan_panels.h"
#include "world/access.h"

namespace {

class Lesson : public testing::Test {
  protected:
    // Runs after every test, while game still exists, as members are destroyed only after this
    // body. Besides its own steps, each lesson must thus have kept the log free of
    // resynchronisations and left every unit on terrain that suits it.
    ~Lesson() override {
        EXPECT_THAT(game.folders.Log(), testing::Not(testing::HasSubstr("Resynchronisation")));
        for (const UnitNode& node : referenceWorld->units)
            EXPECT_TRUE(SuitsTerrainAt(node.unit->Position.mapX, node.unit->Position.mapY, *node.unit->Type))
                << node.unit->Type->Name;
        // Both are global; without this the next test would begin inside the lesson of the last
        // one.
        EndTutorial();
        NextTutorialMission.clear();
    }

    // Gives the message of the reading error, or an empty text on success. The tick of 0 carries
    // out the first steps up to the first one that waits, without any time passing for the timers.
    static std::string Load(const std::string& text) {
        try {
            GuardedLoad guard;
            Parser reader = Parser::FromText(text, "tutorial.txt");
            LoadTutorialScript(reader);
        } catch (const DataError& error) {
            return error.what();
        }
        TickTutorial(0);
        return {};
    }

    // The folder must end with a slash, as the file name is simply appended. The save comes first,
    // then the script that refers to its world, and the game is entered last.
    void Begin(const std::string& folder) {
        game.screen.reset();
        ASSERT_TRUE(LoadSinglePlayerSave(folder)) << game.folders.Log();
        EXPECT_TRUE(AutoPauseOff[0]) << "events would stop the lesson, and nobody says so";
        Parser reader;
        reader.OpenFile((folder + "tutorial.txt").c_str());
        LoadTutorialScript(reader);
        game.Enter();
    }

    // Compares only the text. It does not ask whether the popup is open, so a test that cares must
    // check that separately.
    static bool Shows(int text) { return MessagePopupState.text == GetUIString(text); }
    // Waits at most the given number of frames, and then lets at least one more pass. With
    // PICTURES set in the environment it waits 20 and saves a screenshot named after the message,
    // for instance lesson5100.
    bool Comes(int text, int frames = 100) {
        const bool came = game.RunUntil([&] { return Shows(text); }, frames);
        game.Frames(getenv("PICTURES") ? 20 : 1);  // panels and the view take their time
        if (getenv("PICTURES")) game.Screenshot(("lesson" + std::to_string(text)).c_str());
        return came;
    }
    void Confirm() {
        // The popup takes no answer before blockUntil, so Return pressed earlier would be lost.
        game.RunUntil([] { return UITick >= MessagePopupState.blockUntil; });
        game.Press("Return");
    }

    // Those that slide take no clicks.
    static bool DoPanelsStand() {
        const GameHud& hud = TheHud();
        return std::ranges::none_of(std::array{&hud.leftPanel, &hud.rightPanel, &hud.bottomPanel, &hud.strip},
                                    [](const SlidePanel* panel) { return panel->ticksLeft > 0; });
    }

    // On the first place of the line, in the HUD's own units, at which the HUD notes what is wanted.
    void ClickAlong(Vec2 from, Vec2 to, const std::function<bool()>& wanted) {
        ASSERT_TRUE(game.RunUntil(DoPanelsStand));
        // Steps of one fortieth of the line: from y 300 to 900 the places lie 15 units apart. What
        // is looked for must be at least that large along the line, or it can be stepped over.
        for (float part = 0; part <= 1; part += 0.025f) {
            const ScreenPoint place{int(hudkit::Sx(std::lerp(from.x, to.x, part))),
                                    int(hudkit::Sy(std::lerp(from.y, to.y, part)))};
            // The mouse is borrowed for one drawing, which makes the HUD note what lies under the
            // place, and is then put back. Nothing is clicked until wanted() agrees.
            const ScreenPoint mouse = std::exchange(Input.mouse, place);
            DrawHud(false);
            Input.mouse = mouse;
            if (wanted()) return game.Click(place);
        }
        ADD_FAILURE() << "nothing to click at " << MessagePopupState.text;
    }

    // Takes the first unit that matches, and a default ScreenPoint if there is none. The place is
    // where the unit is now, so it should be asked for right before the click.
    static ScreenPoint PlaceOf(const std::string& type, int owner = 0) {
        for (const UnitNode& node : referenceWorld->units)
            if (node.unit->Type->Name == type && node.unit->Owner == owner) return RunningGame::OnScreen(*node.unit);
        return {};
    }

    RunningGame game{"Maps/middle_sea.txt"};
};

// Takes one script through waits, timers, remembered events and a subroutine, with events raised
// by hand in place of a player.
TEST_F(Lesson, StepsWaitForEventsAndTime) {
    EXPECT_THAT(Load("Message 5100\nAction Error\nEND"), testing::HasSubstr("Line"));
    EXPECT_THAT(Load("\n\nHello"), testing::HasSubstr("Line 3"));
    EXPECT_FALSE(IsTutorialRunning());

    // Loading runs the actions, starts both timers and stops at message 5100. That one waits for
    // SELECTED, whose value is kept as #unit, and then for PAUSED. Message 5101 goes on at either
    // of its events. The Journal timer is cleared by SELECTED, so it must not fire, while the
    // Clocks timer does.
    ASSERT_EQ(Load(R"(Sub "open" Action EnableControl Science END
        Action DisableAllControls
        Action Remember "EARLY"
        Timer 10 Action EnableControl Clocks END
        Timer 10 Action EnableControl Journal CLEAR "SELECTED"
        Message 5100 NoOK Wait "SELECTED" #unit Wait "PAUSED"
        Message 5101 NoOK WaitOr "MOVE ORDERED [#unit]" WaitOr "NEVER"
        Action Exec "open"
        Message 5102 NoOK Wait "EARLY"
        Message 5103 WaitTicks 5
        END)"),
              "");
    // Ticking by 0 lets the script react to the event while the timers stand still, so the test
    // alone decides when their ten ticks are over.
    auto after = [](const char* event, int value = 0) { return RaiseTutorialEvent(event, value), TickTutorial(0); };
    auto allowed = [](TutorialControl control) { return CheckTutorialControlAllowed(control, false); };
    // Comes long before message 5102 waits for it. It was named in Remember, so it is kept until
    // the replay below.
    after("EARLY");
    after("SELECTED", 77);
    EXPECT_TRUE(Shows(5100));
    after("PAUSED");
    EXPECT_TRUE(Shows(5101));

    // 9 + 1 makes the ten ticks of the Clocks timer, which must not fire one tick early. The
    // Journal timer would have been due at the same moment.
    TickTutorial(9);
    EXPECT_FALSE(allowed(TutorialControl::Clocks));
    TickTutorial(1);
    EXPECT_TRUE(allowed(TutorialControl::Clocks));
    EXPECT_FALSE(allowed(TutorialControl::Journal) || allowed(TutorialControl::Science));

    // SELECTED stored 77 as #unit, so an order to unit 78 leaves the message where it is and one
    // to 77 moves it on.
    after("MOVE ORDERED [78]");
    EXPECT_TRUE(Shows(5101));
    after("MOVE ORDERED [77]");
    // Science is enabled by the subroutine alone, so this shows that Exec "open" ran between the
    // two messages.
    EXPECT_TRUE(allowed(TutorialControl::Science));
    // Hands out EARLY again, which fulfils the wait of message 5102 and brings 5103.
    ReplayRememberedTutorialEvents(true);
    TickTutorial(0);
    EXPECT_TRUE(Shows(5103));
    Confirm();
    EXPECT_FALSE(IsTutorialRunning());
    // Nothing in the script ever enabled the Journal; it is allowed because the end of the
    // tutorial lifts the restrictions.
    EXPECT_TRUE(allowed(TutorialControl::Journal));
}

// The step after the last message would load the next mission. Escape must bring up another popup
// instead of counting as OK, and confirming that one ends the game with no next mission set.
TEST_F(Lesson, WhoLeavesItAtTheLastMessageIsNotPutIntoTheNext) {
    ASSERT_EQ(Load("Action AllowKeyboard 1 Message 5107 Dim Action Load \"TUTORIAL/MISSION2/\" END"), "");
    game.Press("Escape");
    ASSERT_TRUE(game.RunUntil([] { return IsMessagePopupOpen() && !Shows(5107); }));
    Confirm();
    EXPECT_TRUE(game.RunUntil([] { return GameLoop.exitRequested; }));
    EXPECT_EQ(NextTutorialMission, "");
}

// The first mission from start to end: select a tank, order a move, let time run and attack.
TEST_F(Lesson, MovingAndFighting) {
    Begin("TUTORIAL/MISSION1/");
    ASSERT_TRUE(Comes(5100));
    // Pausing has to work while the message is still open, before it is confirmed.
    game.Press("space");
    EXPECT_TRUE(IsPlayerPausing(0));
    Confirm();
    ASSERT_TRUE(Comes(5101));
    game.Press("j");
    EXPECT_FALSE(IsEventLogOpen()) << "its arrow would refuse to close it";
    game.Click(PlaceOf("Tank"));
    ASSERT_TRUE(Comes(5102));
    game.Click(game.OnScreen(0.4895f, 0.2840f), game.Right);
    ASSERT_TRUE(Comes(5103));
    game.Press("space");
    ASSERT_TRUE(Comes(5104));
    game.Press("F4");
    ASSERT_TRUE(Comes(5105, 500));
    // Time passes before the enemy is looked up, as his place on the screen is read only at the
    // click.
    game.RunTicks(60);
    game.Click(PlaceOf("Infantry", 3));
    ASSERT_TRUE(Comes(5106, 20));
    ASSERT_TRUE(Comes(5107, 500));
    Confirm();
    // Confirming the last message, unlike leaving by Escape, names the next mission and ends this
    // game so that it can start.
    EXPECT_EQ(NextTutorialMission, "TUTORIAL/MISSION2/");
    EXPECT_TRUE(GameLoop.exitRequested);
}

// Production, placing on the map and research in turn, each on its own panel opened by its key.
TEST_F(Lesson, BuildingAndResearch) {
    Begin("TUTORIAL/MISSION2/");
    GameHud& hud = TheHud();
    ASSERT_TRUE(Comes(5120));
    Confirm();
    ASSERT_TRUE(Comes(5121));
    game.Press("p");
    ASSERT_TRUE(Comes(5122));
    // Two are wanted, and each click searches the panel afresh, because the first may have changed
    // it.
    for (int i = 0; i < 2; i++)
        ClickAlong({2540, 300}, {2540, 900},
                   [&] { return hud.production.hoveredType && hud.production.hoveredType->Name == "Infantry"; });
    ASSERT_TRUE(Comes(5123));
    game.Press("p");
    game.Press("space");
    ASSERT_TRUE(Comes(5124, 400));
    for (int i = 0; i < 2; i++) ClickAlong({60, 150}, {60, 600}, [&] { return hud.placement.hoveredType; });
    ASSERT_TRUE(Comes(5125));
    game.Click(game.OnScreen(0.4895f, 0.2840f));
    ASSERT_TRUE(Comes(5126));
    game.Press("s");
    ASSERT_TRUE(Comes(5127));
    ClickAlong({700, 600}, {700, 1400},
               [&] { return hud.research.hovered && hud.research.hovered->name == "U_Artillery"; });
    ASSERT_TRUE(Comes(5128));
    Confirm();
    EXPECT_EQ(NextTutorialMission, "TUTORIAL/MISSION3/");
}

// Units are landed from a ship near a city and then sent to take it.
TEST_F(Lesson, TakingACity) {
    Begin("TUTORIAL/MISSION3/");
    // Finds the unit type in the panel's column at x and then clicks the landing place on the map,
    // so the ship must be selected beforehand.
    const auto land = [&](const std::string& type, float x) {
        ClickAlong({x, 1200}, {x, 1480}, [&] {
            const UnitType* hovered = GetPanelHover().unitType;
            return hovered && hovered->Name == type;
        });
        game.Click(game.OnScreen(0.4998f, 0.3042f));
    };
    ASSERT_TRUE(Comes(5180));
    Confirm();
    ASSERT_TRUE(Comes(5181));
    game.Press("space");
    ASSERT_TRUE(Comes(5182));
    game.Click(PlaceOf("LandingShip"));
    // Waits until the click has really selected the ship with its four passengers; before that the
    // panel has no entries for land to find.
    ASSERT_TRUE(game.RunUntil([] { return GetSelectedUnit() && GetSelectedUnit()->Hosted.size() == 4; }));
    land("Tank", 700);
    ASSERT_TRUE(Comes(5183));
    land("Infantry", 310);
    ASSERT_TRUE(Comes(5184));
    game.Press("F4");
    game.RunTicks(1500);
    const ScreenPoint oran = game.OnScreen(0.4982f, 0.3018f);
    game.Press("Escape");
    // Draws a box of 150 by 130 pixels around the city to select the landed units, which the right
    // click then sends into it.
    game.Drag({oran.x - 60, oran.y - 40}, {oran.x + 90, oran.y + 90});
    game.Click(oran, game.Right);
    ASSERT_TRUE(Comes(5185, 4000));
    Confirm();
    EXPECT_EQ(NextTutorialMission, "TUTORIAL/MISSION4/");
}

// The lesson must also go on when the player adds something to the offer and sends it back, and
// not only when he accepts it as in the next test.
TEST_F(Lesson, AnOfferMayBeChangedInPlaceOfAnswered) {
    Begin("TUTORIAL/MISSION4/");
    // A reference into the HUD, not a copy: the conditions below must see what the latest drawing
    // noted.
    const auto& hover = TheHud().diplomacy.hover;
    ASSERT_TRUE(Comes(5140));
    Confirm();
    ASSERT_TRUE(Comes(5141));
    game.Press("o");
    ASSERT_TRUE(Comes(5142));
    ClickAlong({400, 100}, {400, 1700}, [&] { return hover.player == 1; });
    ClickAlong({1045, 150}, {1045, 900}, [&] { return hover.itemType[GiveSide] == OfferIntelligence; });
    ClickAlong({2370, 700}, {2370, 1200}, [&] { return hover.offerButton == SendOfferButton; });
    EXPECT_TRUE(Comes(5143));
}

// Accepts the offer of player 1, then offers a cease-fire to player 3. The war must really be over
// at the end, not just the messages shown.
TEST_F(Lesson, Diplomacy) {
    Begin("TUTORIAL/MISSION4/");
    const auto& hover = TheHud().diplomacy.hover;
    ASSERT_TRUE(Comes(5140));
    Confirm();
    ASSERT_TRUE(Comes(5141));
    game.Press("o");
    ASSERT_TRUE(Comes(5142));
    ClickAlong({400, 100}, {400, 1700}, [&] { return hover.player == 1; });
    ClickAlong({2160, 700}, {2160, 1200}, [&] { return hover.offerButton == AcceptOfferButton; });
    ASSERT_TRUE(Comes(5143));
    ClickAlong({400, 100}, {400, 1700}, [&] { return hover.player == 3; });
    ClickAlong({1045, 150}, {1045, 900}, [&] { return hover.itemType[GiveSide] == OfferCeaseFire; });
    // 0 is the first entry of the chooser, so the comparison is with the number itself.
    ClickAlong({1190, 150}, {1190, 900}, [] { return TheHud().diplomacy.chooser.hovered == 0; });
    ClickAlong({2370, 700}, {2370, 1200}, [&] { return hover.offerButton == SendOfferButton; });
    ASSERT_TRUE(Comes(5144));
    game.Press("space");
    ASSERT_TRUE(Comes(5145, 500));
    EXPECT_FALSE(IsAtWarWith(0, 3));
    Confirm();
    EXPECT_EQ(NextTutorialMission, "TUTORIAL/MISSION5/");
}

// A strike needs a plane, a base and a target, and the plan must then be closed and started.
TEST_F(Lesson, PlanningAStrike) {
    Begin("TUTORIAL/MISSION5/");
    // From the HUD's own units to pixels, as ClickAlong does for its line.
    const auto at = [](Vec2 place) { return ScreenPoint{int(hudkit::Sx(place.x)), int(hudkit::Sy(place.y))}; };
    constexpr Vec2 FirstPlan{110, 1655}, StartOfPlan{110, 1281};
    // On the first place at which the open plan notes what is wanted.
    const auto clickInPlan = [&](const std::function<bool(const PlanPanelHover&)>& wanted) {
        // Searches a grid of 19 rows by 29 columns, 60 units apart, row by row. A plan must be
        // open, since its panel state is read at each place.
        for (float y = 400; y < 1500; y += 60)
            for (float x = 560; x < 2300; x += 60) {
                const ScreenPoint mouse = std::exchange(Input.mouse, at({x, y}));
                DrawOpenPlan();
                Input.mouse = mouse;
                if (wanted(GetPanelState(*ThePlans.OpenPlan).hover)) return game.Click(at({x, y}));
            }
        ADD_FAILURE() << "nothing to click at " << MessagePopupState.text;
    };
    // The side is compared as well as the type, because attackers and targets may show the same
    // type of unit.
    const auto choose = [&](const char* type, PlanSide side) {
        clickInPlan([&](const PlanPanelHover& hover) {
            return hover.side == side && hover.unitType && hover.unitType->Name == type;
        });
    };
    ASSERT_TRUE(Comes(5160));
    Confirm();
    ASSERT_TRUE(Comes(5169));
    game.Press("space");
    ASSERT_TRUE(Comes(5161));
    game.Press("r");
    ASSERT_TRUE(Comes(5162));
    game.Click(at(FirstPlan));
    ASSERT_TRUE(Comes(5163));
    choose("AttackPlane", PlanSide::Attackers);
    EXPECT_TRUE(Shows(5163)) << "without the base there is no strike";
    choose("AirBase", PlanSide::Attackers);
    ASSERT_TRUE(Comes(5164));
    choose("RadarStation", PlanSide::Targets);
    ASSERT_TRUE(Comes(5165));
    clickInPlan([](const PlanPanelHover& hover) { return hover.button == PlanOkButton; });
    // The mouse goes onto the plan first; the button that starts it is clicked at a second place
    // above.
    game.MoveMouse(at(FirstPlan));
    game.Click(at(StartOfPlan));
    ASSERT_TRUE(Comes(5166));
    game.Press("F4");
    ASSERT_TRUE(Comes(5167, 2000));
    Confirm();
    EXPECT_TRUE(GameLoop.exitRequested);
}

}  // namespace
