/*
 * Plays scenario files frame by frame and checks how their missions, reports and final outcome
 * develop. In the fixture, PlayUntil runs the frames, repeats a command at intervals and gathers
 * popup texts, which WasReported searches afterwards. Several tests load further scripts to create
 * a tank or force a mission's result, and then run on until the status changes. Ships to command
 * are picked from the reference world but checked against the head world, and each test ends with
 * a look for warnings that the two had to be resynchronised.
 */
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "net/messages/diplomacy.h"
#include "net/messages/unit_states.h"
#include "players/offers.h"
#include "scripted_game.h"
#include "seams/turns.h"
#include "session/game_end.h"
#include "state/units/unit_lookup.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"
#include "world/scenario_info.h"

namespace {

// The log is the only witness here: the worlds themselves aren't compared, so this passes whenever
// no warning contains the word.
void ExpectWorldsAgree(const HeadlessGame& game) {
    EXPECT_THAT(game.rules.Warnings(), testing::Not(testing::HasSubstr("Resynchronisation")));
}

// The starter scenario, with an admiral who gives orders as a player does.
class Gibraltar : public testing::Test {
  protected:
    static constexpr int Gallia = 0, League = 3;

    // The end state must be set before PlayUntil is called, which stops at once if IsOver finds
    // anything but a game in progress. The opening popup is left open for the tests.
    Gibraltar() {
        LoadLanguageTables();
        GameEndState = GameInProgress;
        TheSpeedDial->speeds.fill(3);
        EXPECT_TRUE(PlayUntil([] { return IsMessagePopupOpen(); }, 100));
    }
    // Popup, end state and language tables are global and would reach into the next test. The game
    // is a member and so outlives this body, which is why its warnings can still be read.
    ~Gibraltar() override {
        CloseMessagePopup();
        GameEndState = NoGame;
        FreeLanguageTables();
        ExpectWorldsAgree(game);
    }

    // Without those that the world ahead has lost: an order would come too late.
    static std::vector<Unit*> Own(const std::string& type) {
        std::vector<Unit*> units = ScriptedGame::UnitsOf(Gallia, type);
        // The list was gathered from the reference world; from here on lookups go to the head
        // world. What is returned are still the reference world's units.
        const HeadWorldScope scope;
        std::erase_if(units, [](const Unit* unit) {
            const Unit* ahead = FindUnitByUID(unit->UID);
            return !ahead || !IsAlive(*ahead);
        });
        return units;
    }
    ScenarioInfo& Scenario() { return *game.map->ScenarioInfo; }
    ScenarioMission& Mission(const char* name) { return *Scenario().FindMission(name); }
    // The world's own flag is enough to stop play while GameEndState may still say that the game
    // goes on. That is why tests call DecideGameOutcome before they compare it with a victory or
    // defeat.
    static bool IsOver() { return GameEndState != GameInProgress || referenceWorld->gameOver; }

    // Returns what done() says at the end, so running out of time is for the caller to judge. A
    // command is given in the first frame and then at least 200 ticks apart: after one at tick
    // 1000, the next waits for tick 1200.
    bool PlayUntil(const std::function<bool()>& done, int64_t ticks, const std::function<void()>& command = {}) {
        const int64_t end = referenceWorld->tick + ticks;
        // The number of frames is limited too, so that a world whose tick stands still can't hang
        // the test: for 100 ticks it gives up after 200 frames.
        for (int64_t frame = 0, nextCommand = 0;
             !done() && !IsOver() && referenceWorld->tick < end && frame < 2 * ticks; frame++) {
            game.Frame();
            // Compared with the last entry only, so a popup that stays open is noted once, but
            // again when its text changes.
            if (IsMessagePopupOpen() && (reports.empty() || reports.back() != MessagePopupState.text))
                reports.push_back(MessagePopupState.text);
            if (!command || referenceWorld->tick < nextCommand) continue;
            command();
            nextCommand = referenceWorld->tick + 200;
        }
        return done();
    }

    // The assertion leaves only this function, so after a failure here the calling test still goes
    // on.
    void BreakBlockade() {
        auto hunt = [] {
            const std::vector<Unit*> boats = ScriptedGame::UnitsOf(League, "MissileBoat");
            for (const char* type : {"Destroyer", "Frigate"})
                for (Unit* ship : boats.empty() ? std::vector<Unit*>() : Own(type)) {
                    // The minimum of an empty range is undefined; the loop above has no ships to
                    // go through when no boat is left.
                    Unit* boat =
                        std::ranges::min(boats, {}, [&](Unit* other) { return DistanceKmToUnit(*ship, other); });
                    // An unseen boat can only be approached, by a move to where it is now. As the
                    // hunt is repeated, target and kind of order are chosen afresh each time.
                    GiveOrder(*ship,
                              boat->Visibility[Gallia].vis ? InitUnitOrder(otAttack, boat->Position, boat)
                                                           : InitMoveOrder(boat->Position),
                              true);
                }
        };
        ASSERT_TRUE(PlayUntil([&] { return !Mission("beachhead").Hidden; }, 20000, hunt));
        EXPECT_EQ(Mission("blockade").Status, MissionCompleted);
    }

    // Alone, or with what was to be said at the same moment.
    bool WasReported(int text) {
        // Two separate reports with the same text fail as well as none, so this also catches a
        // message that is made again later.
        return std::ranges::count_if(reports, [&](const std::string& report) {
                   return report.find(GetUIString(text)) != std::string::npos;
               }) == 1;
    }

    HeadlessGame game{"Scenario/NarrowSea/gibraltar.txt"};
    std::vector<std::string> reports;
};

TEST_F(Gibraltar, IsWonBySinkingTheBoatsAndTakingOran) {
    // An empty type matches every unit, so this is Gallia's whole force.
    EXPECT_EQ(Own("").size(), 5u);
    BreakBlockade();
    const GlobePoint oran = FindCityByName("Oran", true)->Position;
    auto land = [&] {
        for (Unit* ship : Own("LandingShip")) {
            // The command comes again and again, so ships under way are left alone, and so are
            // those with nobody aboard to land.
            if (!ship->CurrentOrder.empty() || ship->Hosted.empty()) continue;
            Route route;
            GiveOrder(*ship, BuildOrderAtCursor(*ship, oran, CommandLaunchFirst, nullptr, route, {}), true);
        }
    };
    ASSERT_TRUE(PlayUntil(IsOver, 36000, land));
    DecideGameOutcome();
    EXPECT_EQ(GameEndState, GameWon);
    EXPECT_EQ(Mission("beachhead").Status, MissionCompleted);
    EXPECT_EQ(Mission("garrison").Status, MissionCompleted) << "the relief arrives in time to be beaten";
    EXPECT_GE(Scenario().ComputeMissionPoints(), 3000);
    for (int text : {5010, 5011, 5012, 5014}) EXPECT_TRUE(WasReported(text)) << text;
    // Stricter than the check in the destructor: here no warning of any kind is allowed.
    EXPECT_EQ(game.rules.Warnings(), "");
}

TEST_F(Gibraltar, EveryLostBoatCountsWhoeverSankIt) {
    // The boats go by request, without a shot from Gallia, and the mission must still count them.
    for (Unit* boat : ScriptedGame::UnitsOf(League, "MissileBoat")) RequestDestroy(*boat);
    EXPECT_TRUE(PlayUntil([&] { return Mission("blockade").Status == MissionCompleted; }, 4000));
}

TEST_F(Gibraltar, IsLostWithTheArmyThatCouldStillLand) {
    // A load replaces the player's earlier script, so this one is given to the League and leaves
    // Gallia's in place. The tank then has to be handed over.
    ScriptedGame::Load("FOR BOTH TRANSFER_UNIT(\"Gallia\", UNIT(CREATE_UNIT(\"Tank\", @(0.4925, 0.2800)))) END",
                       League);
    auto scuttle = [](const char* type) {
        return [type] {
            for (Unit* unit : Own(type)) RequestDestroy(*unit);
        };
    };
    EXPECT_FALSE(PlayUntil(IsOver, 1000, scuttle("LandingShip"))) << "a new tank waits for another ship";
    EXPECT_FALSE(WasReported(5013)) << "there is no other one to guard";
    ASSERT_EQ(Own("Tank").size(), 1u);
    ASSERT_TRUE(PlayUntil(IsOver, 1000, scuttle("Tank")));
    DecideGameOutcome();
    EXPECT_EQ(GameEndState, GameLost);
    EXPECT_EQ(Scenario().GetMissionState(), OutcomeFailure);
    EXPECT_TRUE(WasReported(5017));
}

TEST_F(Gibraltar, ItsScriptsHearOfAnEndThatTheMissionsBring) {
    // The script counts how often it hears of the end: 0 would mean that the event was missed, 2
    // that it came twice.
    ScriptedGame::Load("DEFINE int n FOR BOTH MISSION \"blockade\" FAIL  ON EACH GAME_FINISHED n++ END");
    ASSERT_TRUE(PlayUntil(IsOver, 2000));
    // Within this scope the variable is read from the head world.
    HeadWorldScope head;
    EXPECT_EQ(ScriptedGame::Value("n"), "1");
}

TEST_F(Gibraltar, IsLostByWhoIsBeatenWhileAnObjectiveIsOpen) {
    // With one objective achieved, the defeat has to come from the surrender while another is
    // still open.
    ScriptedGame::Load("FOR BOTH MISSION \"beachhead\" SUCCESS END");
    ScriptedGame::Run();
    SurrenderPlayer(Gallia);
    ASSERT_TRUE(PlayUntil(IsOver, 2000));
    DecideGameOutcome();
    EXPECT_EQ(GameEndState, GameLost);
}

TEST_F(Gibraltar, WhatScriptsSayIsRead) {
    // The opening report has to go first, or the new messages wouldn't have a popup to themselves.
    CloseMessagePopup();
    ScriptedGame::Load("FOR BOTH MESSAGE \"One\" MESSAGE \"Two\" END");
    ScriptedGame::Run();
    EXPECT_EQ(MessagePopupState.text, "One\nTwo");
    // A notice that is already open must not be overwritten. The third message waits behind it and
    // appears once the notice is closed and the scripts have run on.
    ShowNoticePopup("Leave?");
    ScriptedGame::Load("FOR BOTH MESSAGE \"Three\" END");
    ScriptedGame::Run();
    EXPECT_EQ(MessagePopupState.text, "Leave?");
    CloseMessagePopup();
    ScriptedGame::Run();
    EXPECT_EQ(MessagePopupState.text, "Three");
}

TEST_F(Gibraltar, IsLostByWaiting) {
    BreakBlockade();
    const int64_t deadline = Mission("beachhead").Timer;
    ASSERT_TRUE(PlayUntil(IsOver, 40000));
    // For a deadline at tick 10000, the end may come from tick 10180 to 10300.
    EXPECT_NEAR(referenceWorld->tick, deadline + 240, 60);
    EXPECT_EQ(Scenario().GetMissionState(), OutcomeFailure1);
    EXPECT_TRUE(WasReported(5015) && WasReported(5018));
}

// An objective to keep something counts as done until it is lost.
TEST(Tripoli, LosesItsObjectiveWithTunis) {
    HeadlessGame game{"Scenario/NarrowSea/tripoli.txt"};
    const GlobePoint& tunis = FindCityByName("Tunis", true)->Position;
    // The tank stands just beside the city. Four decimals are enough to keep the offset: 0.5000
    // becomes 0.5002.
    ScriptedGame::Load(FormatText("DEFINE unit tank FOR BOTH tank = UNIT(CREATE_UNIT(\"Tank\", @(%.4f, %.4f))) END",
                                  tunis.mapX + 2e-4f, tunis.mapY),
                       ScriptedGame::NileLeague);
    const ScenarioMission& keepTunis = *game.map->ScenarioInfo->FindMission("tunis");
    EXPECT_EQ(keepTunis.Status, MissionCompleted);
    TheSpeedDial->speeds.fill(4);
    for (int frame = 0; frame < 3000 && keepTunis.Status == MissionCompleted; frame++) HeadlessGame::Frame();
    EXPECT_EQ(keepTunis.Status, MissionFailed);
    CloseMessagePopup();
    ExpectWorldsAgree(game);
}

// Either city decides the battle, and what wasn't spent goes along to the next.
TEST(Tripoli, LeavesThePointsOfWhoTakesBenghazi) {
    HeadlessGame game{"Scenario/NarrowSea/tripoli.txt"};
    const GlobePoint& benghazi = FindCityByName("Benghazi", true)->Position;
    ScriptedGame::Load(FormatText("FOR BOTH TRANSFER_UNIT(\"Gallia\", UNIT(CREATE_UNIT(\"Tank\", @(%.6f, %.6f)))) END",
                                  benghazi.mapX, benghazi.mapY),
                       ScriptedGame::NileLeague);
    ScenarioInfo& scenario = *game.map->ScenarioInfo;
    // Set before the battle is decided; the final sum must be exactly these 700, with nothing
    // added for the missions.
    scenario.RemainingPoints = 700;
    TheSpeedDial->speeds.fill(4);
    const ScenarioMission& tripoli = *scenario.FindMission("tripoli");
    for (int frame = 0; frame < 6000 && tripoli.Status == MissionRunning; frame++) HeadlessGame::Frame();
    EXPECT_EQ(tripoli.Status, MissionCompleted);
    EXPECT_EQ(scenario.ComputeMissionPoints(), 700);
    CloseMessagePopup();
    ExpectWorldsAgree(game);
}

TEST(Alexandria, SaysNothingThatItsCourseBelies) {
    HeadlessGame game{"Scenario/NarrowSea/alexandria.txt"};
    LoadLanguageTables();
    GameEndState = GameInProgress;
    std::vector<std::string> reports;
    // Each popup is closed in the frame in which it is seen, so every entry is a popup of its own,
    // even if its text is repeated.
    auto play = [&](int frames) {
        for (int frame = 0; frame < frames; frame++) {
            HeadlessGame::Frame();
            if (IsMessagePopupOpen()) reports.push_back(MessagePopupState.text);
            CloseMessagePopup();
        }
    };
    play(100);
    // Matches the whole list, so its second use below also proves that nothing has been reported
    // since.
    const auto onlyTheOpening = testing::ElementsAre(GetUIString(5060));
    EXPECT_THAT(reports, onlyTheOpening);
    for (Unit* launcher : ScriptedGame::UnitsOf(ScriptedGame::NileLeague, "MissileTruck")) RequestDestroy(*launcher);
    play(100);
    ScenarioInfo& scenario = *game.map->ScenarioInfo;
    EXPECT_EQ(scenario.FindMission("launchers")->Status, MissionCompleted);
    // Raises the event although the launchers are gone already, so no report may follow from it.
    ScriptedGame::Load("FOR BOTH THROW \"last warning\" TO \"Gallia\" END", ScriptedGame::NileLeague);
    const GlobePoint& city = FindCityByName("Alexandria", true)->Position;
    ScriptedGame::Load(FormatText("DEFINE unit tank FOR BOTH DECLARE WAR \"Nile League\" "
                                  "tank = UNIT(CREATE_UNIT(\"Tank\", @(%.4f, %.4f))) END",
                                  city.mapX + 2e-4f, city.mapY),
                       ScriptedGame::Anatolia);
    play(300);
    EXPECT_THAT(reports, onlyTheOpening) << "nothing is left that could fire";
    SurrenderPlayer(ScriptedGame::NileLeague);
    play(100);
    EXPECT_EQ(scenario.GetMissionState(), OutcomeSuccess) << "there was a fight for the city";
    // There is no fixture to clean up the global state here.
    GameEndState = NoGame;
    FreeLanguageTables();
    ExpectWorldsAgree(game);
}

TEST(Alexandria, IsTakenWhenAnAllyTakesIt) {
    HeadlessGame game{"Scenario/NarrowSea/alexandria.txt"};
    const GlobePoint& city = FindCityByName("Alexandria", true)->Position;
    // The alliance comes before the tank, so the city falls to someone who is already Gallia's
    // ally.
    ScriptedGame::Load(
        FormatText("DEFINE unit tank FOR BOTH CREATE ALLIANCE WITH \"Gallia\" DECLARE WAR \"Nile League\" "
                   "tank = UNIT(CREATE_UNIT(\"Tank\", @(%.4f, %.4f))) END",
                   city.mapX + 2e-4f, city.mapY),
        ScriptedGame::Anatolia);
    const ScenarioMission& alexandria = *game.map->ScenarioInfo->FindMission("alexandria");
    TheSpeedDial->speeds.fill(4);
    for (int frame = 0; frame < 6000 && alexandria.Status == MissionRunning; frame++) HeadlessGame::Frame();
    EXPECT_EQ(alexandria.Status, MissionCompleted);
    CloseMessagePopup();
    ExpectWorldsAgree(game);
}

TEST(Alexandria, SeesTheEnvoyAgainWhoWasSentHomeUntilAnatoliaHasChosen) {
    constexpr int64_t Minute = 3600;
    HeadlessGame game{"Scenario/NarrowSea/alexandria.txt"};
    // Gives the open offer as soon as there is one, or an empty reference once the tick is
    // reached.
    auto envoyComesBy = [](int64_t tick) {
        while (referenceWorld->tick < tick && !FindOpenOfferBetween(ScriptedGame::Anatolia, ScriptedGame::Gallia)) {
            TheSpeedDial->speeds.fill(4);
            HeadlessGame::Frame();
            CloseMessagePopup();
        }
        return FindOpenOfferBetween(ScriptedGame::Anatolia, ScriptedGame::Gallia);
    };
    for (int visit = 0; visit < 2; visit++) {
        // The first visit must come by tick 3700 and the second by tick 10900. The first offer is
        // countered, the second accepted.
        const OfferRef offer = envoyComesBy((1 + 2 * visit) * Minute + 100);
        ASSERT_TRUE(offer) << visit;
        SubmitOffer(*offer, visit ? AcceptOffer : CounterOffer);
        UpdateOffers();
    }
    EXPECT_FALSE(envoyComesBy(6 * Minute)) << "Anatolia is an ally";
    EXPECT_EQ(game.map->ScenarioInfo->FindMission("ally")->Status, MissionCompleted);
    ExpectWorldsAgree(game);
}

}  // namespace
