// Screens whose words and pictures are known.

#include "game_tour.h"
#include "net/messages/diplomacy.h"
#include "net/messages/votes.h"
#include "players/offers.h"
#include "players/surrender.h"
#include "remote_wire.h"
#include "rules/units/states.h"
#include "session/journal/log.h"
#include "session/view/game_loop.h"
#include "session/view/order_input.h"
#include "state/alliance.h"
#include "state/relations.h"
#include "warplan/view/plan_editing.h"
#include "world/scenario_info.h"

namespace {

void Propose(int from, int type) {
    const OfferItemList both{{type, 0}};
    SubmitOffer(MakeOffer(from, LocalPlayer, both, both), SubmitNewOffer);
}

// While time goes on, or nobody would answer.
void Negotiate(GameTour& tour) {
    tour.Then([] { AutoPauseOff.fill(true); });
    tour.ClickAll({"Units", "All", "None"});
    tour.Click("Nile League", 1);  // is spied on
    tour.Wait(5);
    tour.Tell("spies");
    tour.Then([] { Propose(1, OfferPartnership); });
    tour.Press(ALLEGRO_KEY_SPACE);
    tour.Wait(30);
    tour.ClickAll({"Adria", "Accept"}, 30);
    tour.Wait(30);
    tour.Tell("accepted", 30);
    tour.Then([&tour] { tour.TellWorld(); });
    tour.ClickAll({"Anatolia", "Agreement", "Common trade", "Send"}, 20);
    tour.Wait(60);
    tour.Tell("answered", 20);
    tour.ClickAll({"Decline", "Nile League", "Reparations", "Close", "Units", "Close"}, 20);
    tour.ClickAll({"Gallia", "ALLIANCE", "Admit a nation", "Close", "Common research"}, 20);
    tour.Then([] { StartVote(VoteAddPolicy, GetAllianceIndex(LocalPlayer), PolicyRadarData, "", 1, false); });
    tour.Wait(30);
    tour.Tell("a vote", 20);
    tour.ClickAll({"Yes", "TREATIES", "Ban a weapon", "Close", "Shorten the peace", "Close", "AGREEMENTS"}, 20);
    tour.Wait(30);
    tour.Then([&tour] { tour.TellWorld(); });
    tour.Press(ALLEGRO_KEY_ESCAPE);
    tour.Wait(30);
    tour.Tell("the news", 20);
    for (const int relation : {RelationPeace, RelationPartnership, RelationWar}) {
        tour.Then([=] { ChangeRelation(LocalPlayer, 2, relation, 0); });
        tour.Wait(40);
        tour.Tell("news of relation " + std::to_string(relation), 12);
    }
    tour.Then([] { referenceWorld->peaceTimer = headWorld->peaceTimer = 0; });
    tour.Press(ALLEGRO_KEY_O);
    tour.Wait(40);
    tour.ClickAll({"Nile League"}, 20);
    tour.ClickAnswers({700, 20}, {1270, 420});
    tour.Press(ALLEGRO_KEY_O);
    tour.Wait(40);
    tour.Tell("after all that", 20);
    tour.Press(ALLEGRO_KEY_O);
    tour.Wait(40);
    tour.ClickAll({"Adria", "Region", "France", "Send"}, 20);
    tour.Press(ALLEGRO_KEY_O);
    tour.Wait(40);
}

void PlayWithAnother(GameTour& tour) {
    tour.Then([] {
        ConnectWire(LocalPlayer, 1);
        Session.gameInfoReceived = true;
    });
    tour.Wait(20);
    tour.Tell("with another person", 20);
    tour.Press(ALLEGRO_KEY_ENTER);
    tour.Wait(20);
    tour.Type("hello");
    tour.Press(ALLEGRO_KEY_ENTER);
    tour.Wait(5);
    tour.Tell("he is told something", 20);
    tour.Then([] {
        FindConnectedPeer(WirePeer)->lastHeard = GetRealTick() - 600;
        MarkPeerLagging(WirePeer, true);
    });
    tour.Wait(5);
    tour.Tell("he falls silent", 20);
    for (int window = 0; window < 3; window++) {
        tour.Press(ALLEGRO_KEY_ESCAPE);
        tour.Wait(20);
        tour.Tell("on the way out", 20);
    }
}

KNOWN_SCREEN(TheGameAndItsPanels) {
    GameTour tour("game");
    tour.Tell("the game begins");
    tour.Sweep();
    tour.OpenPanel(ALLEGRO_KEY_P, "production");
    tour.ClickGrid({780, 100}, {1240, 660}, 90, 50);
    tour.ClickGrid({100, 100}, {600, 660}, 120, 80);
    for (const int key : {ALLEGRO_KEY_LSHIFT, ALLEGRO_KEY_ALT}) {
        tour.Hold(key);
        tour.ClickAnswers({0, 560}, {1280, 720});
        tour.Hold(key, false);
    }
    tour.Press(ALLEGRO_KEY_P);
    tour.Wait(40);
    tour.OpenPanel(ALLEGRO_KEY_S, "research");
    tour.ClickGrid({100, 100}, {1240, 660}, 120, 80);
    tour.Hold(ALLEGRO_KEY_LSHIFT);
    tour.ClickAnswers({0, 560}, {1280, 720});
    tour.Hold(ALLEGRO_KEY_LSHIFT, false);
    tour.Press(ALLEGRO_KEY_S);
    tour.Wait(40);
    tour.Then([] { PutUnit("CommandPost", LocalPlayer, 0.49f, 0.272f); });
    tour.OpenPanel(ALLEGRO_KEY_O, "diplomacy");
    Negotiate(tour);
    PlayWithAnother(tour);
    tour.Run();
}

KNOWN_SCREEN(AnUprightScreenLeadsIntoAGame) {
    MenuTour tour("upright", "640 1080");
    for (const char* words : {"New game", "Conquest", "Regions", "Cancel", "Forces", "Cancel", "Start"}) {
        tour.Wait(30);
        tour.Click(words);
    }
    tour.Wait(30);
    tour.Then([] { EXPECT_TRUE(GameLoop.running); });
    tour.Run();
}

KNOWN_SCREEN(EachKindOfUnit) {
    GameTour tour("units");
    tour.Then([&tour] {
        std::vector<std::function<void()>> steps;
        for (UnitType* type : UnitTypes()) {
            if (type->CompanionMissile || type == CityUnitType || GetBaseStateType(*type) != type) continue;
            const bool atSea = type->UnitClass == NavalClass;
            const float x = atSea ? 0.512f : 0.49f, y = atSea ? 0.285f : 0.272f;
            steps.push_back([=] { PutUnit(type->Name.c_str(), LocalPlayer, x, y); });
            for (int frames = 0; frames < 10; frames++) steps.push_back([] {});
            steps.push_back([=] {
                for (const UnitNode& node : referenceWorld->units)
                    if (node.unit->Owner == LocalPlayer && node.unit->Type == type)
                        return SelectUnitAndShow(*node.unit, false, true);
            });
            for (int frames = 0; frames < 10; frames++) steps.push_back([] {});
            steps.push_back([=, &tour] {
                tour.TellNow(type->Name, 16);
                tour.SweepHud({0, 250}, {480, 720}, 32);
            });
        }
        tour.First(steps);
    });
    const auto clickAll = [&](const char* type, unsigned button = 1) {
        tour.Then([=] { PutUnit(type, LocalPlayer, 0.49f, 0.272f); });
        tour.Wait(10);
        tour.SelectFirst(type);
        tour.ClickAnswers({0, 250}, {390, 720}, button);
    };
    tour.SelectFirst("AirBase");
    tour.ClickGrid({106, 540}, {266, 580}, 160, 40);
    for (const char* type : {"AirBase", "MissileSubmarine", "MissileTruck"}) clickAll(type);
    clickAll("AirBase", 2);
    tour.Hold(ALLEGRO_KEY_LSHIFT);
    for (const char* type : {"AirBase", "Cruiser"}) clickAll(type);
    tour.Hold(ALLEGRO_KEY_LSHIFT, false);
    tour.SelectFirst("Infantry");
    for (int click = 0; click < 2; click++) tour.Click(ScreenPoint{60, 428});  // its name
    tour.Wait(5);
    for (const int key : {ALLEGRO_KEY_A, ALLEGRO_KEY_B, ALLEGRO_KEY_ENTER}) tour.Press(key);
    tour.Wait(5);
    tour.Tell("renamed", 12);
    tour.Then([&tour] { tour.TellWorld(); });
    tour.Then([] {
        for (const UnitNode& node : referenceWorld->units)
            if (node.unit->Owner == LocalPlayer) Select(*node.unit, false);
    });
    tour.Wait(20);
    tour.Tell("all at once");
    constexpr ScreenPoint ListOfTheSelected[] = {{392, 250}, {480, 630}};
    tour.ClickAnswers({0, 250}, ListOfTheSelected[1]);
    for (const int key : {ALLEGRO_KEY_LCTRL, ALLEGRO_KEY_LSHIFT}) {
        tour.Then([] { SelectAllUnits(); });
        tour.Wait(5);
        tour.Hold(key);
        tour.ClickAnswers(ListOfTheSelected[0], ListOfTheSelected[1]);
        tour.Hold(key, false);
    }
    tour.Run();
}

// Units of all kinds by Madrid and off its coast, and the enemy's beside them.
void PutForces() {
    const struct {
        const char* type;
        float x, y;
    } places[] = {{"Tank", 0.490f, 0.272f},       {"Artillery", 0.491f, 0.274f}, {"AirBase", 0.488f, 0.270f},
                  {"MissileSilo", 0.493f, 0.27f}, {"Destroyer", 0.505f, 0.287f}, {"Carrier", 0.507f, 0.289f},
                  {"RadarTruck", 0.489f, 0.274f}};
    for (const auto& [type, x, y] : places) {
        PutUnit(type, LocalPlayer, x, y);
        PutUnit(type, LocalPlayer, x + 0.0002f, y);  // so that their markers gather
        PutUnit(type, 1, x + 0.003f, y + 0.001f);
    }
}

// Units of the reserve stand where the mouse puts them, if they may.
void Deploy(GameTour& tour) {
    const auto hold = [&](const char* what, ScreenPoint button, std::initializer_list<ScreenPoint> places) {
        tour.Click(button);
        for (const ScreenPoint place : places) {
            tour.Then([&tour, place] { tour.MoveMouse(place); });
            tour.Wait(5);
            tour.Tell(std::string(what) + " in hand", 8);
            tour.Click(place);
            tour.Wait(10);
            tour.Tell(std::string(what) + " is put down", 12);
            tour.Then([&tour] { tour.TellWorld(); });
        }
    };
    hold("a tank", {28, 147}, {{500, 600}, {1150, 450}, {300, 350}, {650, 450}});
    tour.Hold(ALLEGRO_KEY_LSHIFT);
    hold("artillery", {28, 203}, {{660, 400}, {700, 450}});
    tour.Hold(ALLEGRO_KEY_LSHIFT, false);
    tour.Click(ScreenPoint{600, 400}, 2);
    hold("a frigate", {140, 203}, {{700, 200}});
    tour.Click(ScreenPoint{84, 91});
    tour.Press(ALLEGRO_KEY_ESCAPE);
}

// The menus that rise from the buttons of the territories and of the ranges.
void ChangeWhatTheMapShows(GameTour& tour) {
    const auto choose = [&](ScreenPoint button, std::initializer_list<const char*> rows) {
        tour.Click(button);
        tour.Wait(5);
        tour.Tell("a menu of the map", 40);
        tour.ClickAll(rows, 8);
        tour.Click(button);
        tour.Wait(5);
        tour.Tell("switched off", 8);
    };
    choose({1043, 668}, {"Jammers", "Missile detection", "Long-range radars", "Precise radars", "Sonars",
                         "Space radars", "Paths of satellites", "Air defence", "Missile defence", "Tactical missiles",
                         "Strategic missiles", "Optical sights", "Allies", "Ranges of all selected units"});
    choose({1004, 668}, {"Production", "Science", "Espionage", "Terrain", "Territories, as usual"});
    tour.ClickDown(985, 632, 632, 20);  // a nation's square
}

// The mouse near the way of a unit, with Shift to make a patrol of it.
void SendOnPatrol(GameTour& tour) {
    tour.Then([] { PutUnit("SupplyColumn", LocalPlayer, 0.487f, 0.276f); });
    tour.Wait(10);
    tour.SelectFirst("SupplyColumn");
    tour.Then([] { LookAtPlace(0.490f, 0.272f, 14); });
    tour.Wait(5);
    tour.Hold(ALLEGRO_KEY_LSHIFT);
    constexpr ScreenPoint Way[] = {{700, 420}, {760, 330}, {560, 300}};
    for (const ScreenPoint place : Way) tour.Click(place, 2);
    for (const ScreenPoint place : Way) {
        tour.Then([&tour, place] { tour.MoveMouse(place); });
        tour.Wait(4);
        tour.Tell("near its way", 8);
    }
    tour.Hold(ALLEGRO_KEY_M);
    tour.Click(Way[0]);
    tour.Hold(ALLEGRO_KEY_M, false);
    tour.Hold(ALLEGRO_KEY_LSHIFT, false);
    tour.Wait(10);
    tour.Tell("on patrol", 8);
    tour.Then([&tour] { tour.TellWorld(); });
}

// A click while the key of a command is held gives it. With Shift it is added to the others, and one near an earlier
// place makes a patrol.
void CommandByKeys(GameTour& tour) {
    const auto command = [&](const std::string& what, int key, ScreenPoint place) {
        tour.Then([&tour, place] { tour.MoveMouse(place); });
        tour.Hold(key);
        tour.Wait(4);
        tour.Tell(what + " is offered", 8);
        tour.Click(place);
        tour.Wait(4);
        tour.Hold(key, false);
        tour.Tell(what, 8);
        tour.Then([&tour] { tour.TellWorld(); });
    };
    tour.SelectFirst("Tank");
    command("a move", ALLEGRO_KEY_M, {700, 420});
    tour.Hold(ALLEGRO_KEY_LSHIFT);
    for (const ScreenPoint place : {ScreenPoint{760, 330}, {560, 300}, {701, 421}})
        command("a way", ALLEGRO_KEY_M, place);
    tour.Hold(ALLEGRO_KEY_LSHIFT, false);
    command("an attack", ALLEGRO_KEY_A, {800, 400});
    tour.SelectFirst("Artillery");
    command("an escort", ALLEGRO_KEY_F, {640, 360});
    tour.SelectFirst("AirBase");
    for (const int key : {ALLEGRO_KEY_Q, ALLEGRO_KEY_W}) command("a launch", key, {760, 330});
    for (const int key : {ALLEGRO_KEY_U, ALLEGRO_KEY_L, ALLEGRO_KEY_K, ALLEGRO_KEY_X}) {
        tour.Press(key);
        tour.Wait(4);
        tour.Tell("key " + std::to_string(key), 8);
        tour.Then([&tour] { tour.TellWorld(); });
    }
}

void SelectByMouse(GameTour& tour) {
    constexpr ScreenPoint Middle{640, 360};
    const auto tell = [&](const char* what) {
        tour.Wait(15);
        tour.Tell(what, 16);
    };
    tour.Then([] { ClearUnitSelection(); });
    tour.Then([] { LookAtPlace(0.490f, 0.272f, 14); });
    tell("nothing selected");
    tour.Then([&tour] { tour.MoveMouse(Middle); });
    tour.Press(ALLEGRO_KEY_B);
    tell("followed");
    tour.Click("ZARAGOZA");
    tell("a city");
    tour.Then([] { ClearUnitSelection(); });
    tour.Drag({400, 200}, {640, 560});
    tell("those in a box");
    tour.Hold(ALLEGRO_KEY_LSHIFT);
    tour.Drag({641, 200}, {900, 560});
    tour.Hold(ALLEGRO_KEY_LSHIFT, false);
    tell("and in another one");
    tour.Drag({400, 200}, {900, 560});
    tell("all in a box");
    tour.Click(ScreenPoint{700, 420}, 2);
    tell("sent together");
    tour.Then([&tour] { tour.TellWorld(); });
    tour.Click("CES_Bld_Add_Sign");
    tell("a group by the sign");
    tour.Type("abc");
    tour.Press(ALLEGRO_KEY_ENTER);
    tell("its name");
    tour.Click("Trash_Icon");
    tell("no group");
    tour.Press(ALLEGRO_KEY_1, ALLEGRO_KEY_LCTRL);
    tell("a group");
    tour.ClickAnswers({0, 250}, {480, 630}, 2);
    tour.Then([] { ClearUnitSelection(); });
    for (int click = 0; click < 2; click++) tour.Click(Middle);
    tell("all of a type");
    tour.Hold(ALLEGRO_KEY_LCTRL);
    tour.Click(Middle);
    tour.Hold(ALLEGRO_KEY_LCTRL, false);
    tell("one less");
    tour.Press(ALLEGRO_KEY_1);
    tell("the group again");
    tour.Press(ALLEGRO_KEY_H);
    tell("the filter");
    tour.ClickGrid({500, 200}, {900, 560}, 80, 60);
    tour.Press(ALLEGRO_KEY_H);
    tell("filtered");
}

KNOWN_SCREEN(TheMapAndOrders) {
    GameTour tour("map");
    tour.Then([] { PutForces(); });
    tour.Then([] { ChangeRelation(LocalPlayer, 1, RelationWar, 0); });
    tour.Wait(20);
    constexpr ScreenPoint Middle{640, 360};
    for (const int steps : {0, 3, 4, 5}) {  // of the wheel
        tour.Then([&tour, steps] { tour.TurnWheel(Middle, steps); });
        tour.Wait(40);
        tour.Tell("nearer by " + std::to_string(steps), 40);
    }
    tour.Then([] { LookAtPlace(0.490f, 0.272f, 14); });
    tour.Wait(20);
    tour.Tell("by Madrid", 60);
    Deploy(tour);
    ChangeWhatTheMapShows(tour);
    tour.Press(ALLEGRO_KEY_G);  // a globe is turned under the mouse
    for (const int steps : {-6, 4}) {
        tour.Then([&tour, steps] { tour.TurnWheel({900, 200}, steps); });
        tour.Wait(30);
        tour.Tell("globe, wheel " + std::to_string(steps), 12);
    }
    tour.Drag({700, 300}, {500, 420}, 3);
    tour.Wait(10);
    tour.Tell("turned", 12);
    tour.Press(ALLEGRO_KEY_G);
    tour.Then([] { LookAtPlace(0.490f, 0.272f, 14); });
    for (const int key : {ALLEGRO_KEY_T, ALLEGRO_KEY_R, ALLEGRO_KEY_TAB, ALLEGRO_KEY_G, ALLEGRO_KEY_G, ALLEGRO_KEY_J}) {
        tour.Press(key);
        tour.Wait(20);
        tour.Tell("key " + std::to_string(key), 12);
    }
    tour.Press(ALLEGRO_KEY_J);
    for (const char* type : {"Tank", "AirBase", "MissileSilo", "Destroyer", "Carrier"}) {
        tour.SelectFirst(type);
        tour.Tell(type, 12);
        for (const unsigned button : {2u, 1u})
            for (const ScreenPoint place : {ScreenPoint{760, 330}, {600, 420}, {520, 300}}) {
                tour.Click(place, button);
                tour.Wait(3);
                tour.Tell(std::string(type) + ": button " + std::to_string(button), 8);
                tour.Then([&tour] { tour.TellWorld(); });
            }
        tour.ClickGrid({40, 640}, {420, 700}, 100, 32);  // the commands
        tour.Then([] {
            if (IsPlanOpen()) EndPlanEdit(false);
        });
    }
    CommandByKeys(tour);
    SendOnPatrol(tour);
    SelectByMouse(tour);
    tour.Then([] { AutoPauseOff.fill(true); });
    tour.Press(ALLEGRO_KEY_SPACE);
    tour.Press(ALLEGRO_KEY_F4);
    for (int part = 1; part <= 4; part++) {
        tour.Wait(60);
        tour.Tell("under way", 20);
        tour.Then([&tour] { tour.TellWorld(); });
    }
    tour.Run();
}

KNOWN_SCREEN(StrikePlans) {
    GameTour tour("plans");
    tour.Then([] { PutForces(); });
    tour.Wait(10);
    tour.Then([] { ClearUnitSelection(); });
    tour.Wait(5);
    tour.Click(ScreenPoint{27, 660});
    tour.Wait(20);
    tour.Tell("a new plan");
    tour.Sweep({0, 0}, {1280, 720}, 40);
    tour.Click("Details");
    tour.Wait(10);
    tour.Tell("in detail");
    for (const char* part : {"Choose attackers", "Choose targets"}) {
        tour.Click(part);
        tour.Wait(10);
        tour.Tell(part, 30);
        tour.ClickAnswers({400, 100}, {1180, 580}, 1, 40);
    }
    for (int window = 0; window < 3; window++) {
        tour.Click("OK");
        tour.Wait(20);
        tour.Tell("the plan is made", 30);
    }
    tour.Then([&tour] { tour.MoveMouse({27, 660}); });
    tour.Wait(10);
    tour.Tell("what it would do", 30);
    tour.Click(ScreenPoint{27, 660});
    tour.Wait(10);
    tour.Tell("begun", 30);
    tour.Then([&tour] { tour.TellWorld(); });
    tour.Then([&tour] {  // the same with a war and the usual attackers
        referenceWorld->peaceTimer = headWorld->peaceTimer = 0;
        ChangeRelation(LocalPlayer, 1, RelationWar, 0);
        AutoPauseOff.fill(true);
        tour.MoveMouse({640, 300});
    });
    tour.Wait(10);
    tour.Click("Main2_StrikePlan_Icon");
    tour.Wait(20);
    for (const ScreenPoint attacker : {ScreenPoint{322, 184}, {376, 184}, {482, 184}, {322, 238}, {429, 291}})
        tour.Click(attacker);
    tour.ClickAll({"All", "OK"}, 12);
    tour.Wait(30);
    tour.Then([&tour] { tour.MoveMouse({92, 660}); });
    tour.Wait(10);
    tour.Tell("what the second one strikes", 30);
    tour.Click("Start Beta");
    tour.Wait(10);
    tour.Tell("it strikes", 30);
    tour.Press(ALLEGRO_KEY_SPACE);
    tour.Wait(40);
    tour.Tell("its missiles", 30);
    tour.Then([&tour] { tour.TellWorld(); });
    tour.ClickGrid({40, 40}, {1240, 680}, 110, 64);
    tour.Run();
}

KNOWN_SCREEN(TheCampaign) {
    MenuTour tour("campaign");
    tour.Wait(30);
    tour.Click("New game");
    tour.Wait(12);
    tour.Open("Campaign");
    tour.Press(ALLEGRO_KEY_ENTER);
    tour.Wait(60);
    tour.Tell("the briefing");
    tour.Press(ALLEGRO_KEY_SPACE);
    tour.Wait(20);
    tour.Tell("the battle");
    tour.Press(ALLEGRO_KEY_F4);
    tour.Wait(120);
    tour.Tell("later");
    const struct {
        const char* how;
        void (*end)();
    } endings[] = {
        {"radiation", [] { CurrentMap->GlobalPollution = 1; }},
        {"countdown", [] { referenceWorld->EndGameCountdown = headWorld->EndGameCountdown = headWorld->tick + 5; }},
        {"surrender", [] { SurrenderPlayer(LocalPlayer); }},
        {"victory",
         [] {
             for (ScenarioMission& mission : CurrentMap->ScenarioInfo->PrimaryMissions)
                 mission.Status = MissionCompleted;
             CurrentMap->GlobalPollution = 1;
         }},
    };
    for (const auto& [how, end] : endings) {
        tour.Press(ALLEGRO_KEY_ENTER);  // of the message
        tour.Wait(5);
        tour.Then(end);
        tour.LetPass(0.3f);
        tour.Wait(10);
        tour.Tell(how, 30);
        tour.Press(ALLEGRO_KEY_ENTER);
        tour.Wait(5);
        tour.Tell("the results", 40);
        tour.Press(ALLEGRO_KEY_ESCAPE);
        tour.Wait(60);
        tour.Tell("what next", 20);
        tour.Press(ALLEGRO_KEY_ENTER);
        tour.Wait(60);
        tour.Tell("it goes on", 30);
        tour.Press(ALLEGRO_KEY_ENTER);  // of the briefing
        tour.Wait(20);
    }
    tour.Press(ALLEGRO_KEY_ENTER);
    tour.Leave();
    tour.Wait(20);
    tour.Click("New game");
    tour.Wait(12);
    tour.Open("Campaign");
    tour.Run();
}

void LookAtASiege(MenuTour& tour) {
    tour.Then([] {
        const GlobePoint& place = FindCityByName("Oran", true)->Position;
        for (const float aside : {0.0003f, 0.0006f}) PutUnit("Tank", LocalPlayer, place.mapX + aside, place.mapY);
    });
    for (const float minutes : {0.02f, 0.02f, 0.1f}) {
        tour.LetPass(minutes);
        tour.Then([] { SelectUnitAndShow(*FindCityByName("Oran", true)->CityUnit.reference, false, true); });
        tour.Wait(40);
        tour.Tell("before a city", 60);
    }
}

KNOWN_SCREEN(TheLessons) {
    MenuTour tour("lessons");
    tour.Wait(30);
    tour.Open("Tutorial");
    tour.Click(ScreenPoint{1060, 225});
    tour.Wait(60);
    const auto read = [&](const char* what) {
        tour.Wait(50);
        tour.Tell(what, 40);
    };
    read("the first words");
    tour.Press(ALLEGRO_KEY_ENTER);
    read("a unit is to be selected");
    tour.SelectFirst("Tank");
    read("and sent");
    tour.Click(ScreenPoint{700, 420}, 2);
    read("which takes time");
    tour.Press(ALLEGRO_KEY_SPACE);
    read("it is on its way");
    tour.LetPass(1);
    read("it has arrived");
    tour.ClickFirst("Infantry", 3);
    read("it attacks");
    tour.LetPass(1);
    read("it has fought");
    tour.Press(ALLEGRO_KEY_ENTER);
    read("the next lesson");
    tour.Press(ALLEGRO_KEY_ENTER);
    LookAtASiege(tour);
    tour.Run();
}

void ChooseKeys(MenuTour& tour) {
    const auto choose = [&](const char* action, int key, unsigned modifier = 0) {
        tour.Click(action);
        tour.Wait(3);
        tour.Tell(action, 4);
        tour.Press(key, modifier);
        tour.Wait(3);
        tour.Tell(action, 8);
    };
    tour.Open("Keys");
    choose("Pause", ALLEGRO_KEY_K, ALLEGRO_KEY_LCTRL);
    choose("Speed 1", ALLEGRO_KEY_F2);  // which is taken
    choose("Speed 3", ALLEGRO_KEY_ESCAPE);
    tour.Then([&tour] { tour.TurnWheel({600, 400}, -40); });
    tour.Wait(3);
    tour.Tell("further down", 12);
    choose("Select group 1", ALLEGRO_KEY_Z);
}

// A room on the own machine that nobody else comes to.
void HostAGame(MenuTour& tour) {
    tour.Click("Multiplayer");
    tour.Wait(12);
    tour.Open("Leaderboard");
    tour.Leave();
    tour.Open("Tournament");
    tour.Click("Cancel");
    tour.Wait(12);
    tour.Click("Multiplayer");
    tour.Wait(12);
    tour.Open("Find a game");
    tour.ClickAll({"Size", "Only rated games"});
    tour.Then(ScreenTour::LetLobbiesAnswer);
    tour.Leave();
    tour.Click("Multiplayer");
    tour.Wait(12);
    tour.Open("Host a game");
    tour.Wait(20);
    tour.Open("Blitz");
    tour.Click("Other map");
    tour.Wait(12);
    tour.ClickAll({"Middle Sea", "OK"});
    tour.Wait(12);
    tour.ClickAll({"AI Adria"});
    tour.Type("hello");
    tour.Press(ALLEGRO_KEY_ENTER);
    tour.Wait(5);
    tour.Tell("he says hello");
    tour.ClickAll({"Publish", "Start", "With computer players"});
    tour.Wait(60);
    tour.Tell("the game", 30);
    tour.Then([&tour] { tour.Say(Session.replayRecorder ? "it is recorded" : "nobody records it"); });
}

KNOWN_SCREEN(TheMenus) {
    MenuTour tour("menus");
    tour.Wait(30);
    tour.Tell("main menu");
    for (const char* page : {"About", "Player", "Tutorial", "Rank: Recruit"}) {
        tour.Open(page);
        tour.Leave();
    }
    tour.Open("Options");
    tour.ClickDown(460, 230, 460, 17);  // language, sliders and boxes
    ChooseKeys(tour);
    const auto accept = [&] {
        tour.Press(ALLEGRO_KEY_ENTER);
        tour.Wait(12);
        tour.Tell("accepted");
        tour.Then([&tour] { tour.TellSettings(); });
    };
    accept();
    for (const char* page : {"Auto-pause", "More options"}) {
        tour.Open(page);
        tour.ClickDown(500, 200, 560, 24);
        accept();
    }
    tour.ClickDown(750, 230, 300, 23);  // the size of the screen
    accept();
    tour.Wait(60);  // the notice can't be clicked away unread
    accept();
    HostAGame(tour);
    tour.Run();
}

// What has been chosen is kept under a name.
void KeepAndTakeBack(MenuTour& tour) {
    tour.Click("Save");
    tour.Wait(5);
    tour.Press(ALLEGRO_KEY_ENTER);
    tour.Wait(5);
    tour.Type("ab");
    tour.Press(ALLEGRO_KEY_ENTER);
    tour.Wait(5);
    tour.Click("Load");
    tour.Wait(5);
    tour.Tell("what is kept", 12);
    tour.Click("ab");
    tour.Wait(5);
    tour.Tell("taken back", 12);
}

KNOWN_SCREEN(ANewGameIsSetUp) {
    MenuTour tour("new_game");
    tour.Wait(30);
    tour.Click("New game");
    tour.Wait(12);
    tour.Open("Conquest");
    tour.ClickDown(230, 60, 280, 26);  // the nations
    tour.Click(ScreenPoint{230, 61});
    tour.Click(ScreenPoint{178, 61});  // the colours
    tour.Tell("colours");
    tour.ClickDown(235, 90, 126, 18);
    tour.ClickDown(456, 91, 120, 29);  // who takes part
    tour.Click(ScreenPoint{560, 500});
    tour.Wait(5);
    tour.Tell("portraits");
    tour.Click(ScreenPoint{560, 300});
    tour.Wait(5);
    tour.Tell("a new face");
    tour.Open("Rules");
    tour.ClickDown(220, 150, 250, 15);
    tour.ClickDown(220, 275, 600, 15);
    tour.ClickDown(670, 190, 600, 80);
    tour.Open("Banned weapons");
    tour.ClickDown(500, 200, 560, 45);
    tour.Click("OK");
    tour.Wait(5);
    tour.Tell("with banned weapons");
    tour.Then([&tour] { tour.TurnWheel({250, 400}, -40); });
    tour.Wait(3);
    tour.ClickDown(220, 120, 620, 40);
    KeepAndTakeBack(tour);
    tour.Click("OK");
    tour.Wait(5);
    tour.Tell("with new rules");
    tour.Open("Forces");
    tour.ClickDown(160, 150, 600, 66);
    tour.ClickDown(762, 196, 560, 90);  // technologies, which then stand below the chosen units
    for (const int x : {460, 220}) {
        tour.Then([&tour, x] { tour.TurnWheel({x, 400}, -40); });
        tour.Wait(3);
        tour.ClickDown(x, 450, 600, 50);
        tour.Then([&tour, x] { tour.TurnWheel({x, 400}, 40); });
        tour.Wait(3);
    }
    tour.ClickDown(400, 150, 600, 66);
    tour.ClickDown(670, 190, 600, 80);
    KeepAndTakeBack(tour);
    tour.Click("OK");
    tour.Tell("with new forces");
    tour.Open("Regions");
    tour.ClickDown(300, 590, 590, 26);
    tour.ClickDown(120, 60, 600, 90);
    KeepAndTakeBack(tour);
    for (const int steps : {5, -2}) {
        tour.Then([&tour, steps] { tour.TurnWheel({800, 250}, steps); });
        tour.Wait(3);
        tour.Tell("nearer by " + std::to_string(steps), 6);
    }
    tour.Click(ScreenPoint{800, 250}, 2);
    tour.Click("OK");
    tour.Tell("with new regions");
    tour.Open("Other map");
    tour.ClickDown(400, 100, 300, 40);
    tour.Run();
}

}  // namespace
