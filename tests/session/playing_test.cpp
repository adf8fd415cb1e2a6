#include "battle.h"
#include "core/files/mods.h"
#include "hud/hud.h"
#include "hud/units/group_selection.h"
#include "hud/units/panel_toggles.h"
#include "hud/units/selection.h"
#include "menus/game_data.h"
#include "menus/played_program.h"
#include "net/messages/events.h"
#include "net/messages/reserve.h"
#include "net/messages/unit_states.h"
#include "net/messages/votes.h"
#include "online/hosted_game.h"
#include "players/land/ownership_jobs.h"
#include "players/offer_items.h"
#include "players/offers.h"
#include "players/votes.h"
#include "remote_wire.h"
#include "script/builtin_call.h"
#include "seams/turns.h"
#include "seams/units.h"
#include "session/game_modes.h"
#include "session/head_world.h"
#include "session/journal/log.h"
#include "session/messages/game_info.h"
#include "session/view/event_log_panel.h"
#include "session/view/order_input.h"
#include "state/relations.h"
#include "state/units/unit_lookup.h"
#include "ui/event_pump.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/launch.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/selection_group.h"
#include "units/unit_queries.h"

namespace {

ScreenPoint At(const GlobePoint& point) { return RunningGame::OnScreen(point.mapX, point.mapY); }

int CountUnits(int owner) {
    return int(std::ranges::count(referenceWorld->units, owner, [](const UnitNode& node) { return node.unit->Owner; }));
}

}  // namespace

TEST(Playing, AGameRunsOnScreenAndAnotherOneAfterIt) {
    RunningGame game;
    for (const char* next : {MiddleSea, "Maps/earth_8.txt"}) {
        EXPECT_EQ(referenceWorld->tick, 0);
        game.Press("space");
        EXPECT_TRUE(game.RunUntil([] { return referenceWorld->tick > 10; }));
        game.Press("Escape");
        EXPECT_TRUE(GameLoop.exitRequested);
        game.Start(next, 1);
    }

    // At the border the mouse scrolls the map, but not on its way to another window.
    const auto scrolls = [&] {
        const GlobePoint before = CurrentMap->ViewCentre;
        return game.RunUntil([&] { return CurrentMap->ViewCentre.DistanceTo(before) > 0; }, 30);
    };
    game.MoveMouse({0, 300});
    EXPECT_TRUE(scrolls());
    DisplayInactive = true;
    EXPECT_TRUE(game.RunUntil([&] { return !scrolls(); }));  // once it has glided to rest
    DisplayInactive = false;

    // Who comes back to a game of several people when it is over has nothing to join again.
    ConnectWire(0, 1, true);
    referenceWorld->gameOver = true;
    game.screen.reset();
    game.Enter();
    EXPECT_FALSE(NetworkGameUnfinished);
}

TEST(Playing, UnitsArePlacedSelectedAndOrderedWithTheMouse) {
    RunningGame game(MiddleSea, 0, [](GameParameters& setup) {
        setup.TechLevel = 1;
        AddUnitTypeCount(setup.Side[0].units, FindUnitTypeByName("Tank", true), 2);
    });
    const GlobePoint first = Near("Madrid", -50, 130), second = Near("Madrid", 150, 130),
                     goal = Near("Madrid", 0, -130);
    game.LookAt(first.mapX, first.mapY, 16);

    UnitType* tank = FindUnitTypeByName("Tank", true);
    StartPlacementGhost(tank);
    game.Click(At(Near("Madrid", 600, 200)));  // the sea
    ASSERT_TRUE(GetPlacementUnit());
    game.MoveMouse(At(first));
    game.Screenshot("placing");
    game.Do("keydown shift");
    game.Click(At(first));
    game.Do("keyup shift");
    ASSERT_TRUE(GetPlacementUnit());
    game.Click(At(second));
    EXPECT_FALSE(GetPlacementUnit());
    ASSERT_TRUE(game.RunUntil([] { return CountUnits(0) == 2; }, 20)) << CountUnits(0);
    EXPECT_EQ(SumUnitTypeCount(headWorld->players[0].AvailableUnits, tank), 0);
    EXPECT_EQ(SumUnitTypeCount(referenceWorld->players[0].AvailableUnits, tank), 0);

    game.Press("Escape");
    EXPECT_FALSE(GetSelectedUnit());
    game.Drag({At(first).x - 60, At(first).y - 40}, {At(second).x + 60, At(second).y + 40});
    EXPECT_EQ(GetSelectedUnitList().size(), 2u);
    game.Press("ctrl+2");
    game.Click(At(goal));
    EXPECT_FALSE(GetSelectedUnit());
    game.Press("2");
    game.Click(At(goal), RunningGame::Right);
    game.RunTicks(100);
    game.Screenshot("ordered");
    std::vector<GlobePoint> destinations;
    for (const Unit* unit : GetSelectedUnitList()) {
        ASSERT_EQ(unit->CurrentOrder.size(), 1u);
        destinations.push_back(unit->CurrentOrder.front().point);
        EXPECT_LT(GetGlobeDistanceInRangeUnits(destinations.back(), goal), 150);
    }
    ASSERT_EQ(destinations.size(), 2u);
    EXPECT_GT(GetGlobeDistanceInRangeUnits(destinations[0], destinations[1]), 10);
}

TEST(Playing, AnArmyFindsItsWayToACityOnAStrait) {
    RunningGame game(MiddleSea);
    const GlobePoint &city = FindCityByName("Istanbul", true)->Position, camp = Near("Istanbul", -480, -120);
    std::vector<Unit*> army;
    for (const char* type : {"Tank", "Infantry", "Artillery", "SupplyColumn"})
        for (float east : {0.0f, 25.0f})
            army.push_back(game.AddUnit(type, 0, camp.mapX + east / 40960, camp.mapY + float(army.size()) / 2500));
    const auto countLeaving = [&](ScreenPoint goal) {
        ClearUnitSelection();
        for (Unit* unit : army) Select(*unit, false);
        game.Click(goal, RunningGame::Right);
        game.SetSpeed(1);
        game.Frames(8);
        const auto leaving = std::ranges::count_if(army, [](const Unit* unit) { return !unit->CurrentOrder.empty(); });
        for (Unit* unit : army) CancelOrders(*unit, true);
        game.Frames(8);
        return size_t(leaving);
    };
    game.LookAt((city.mapX + camp.mapX) / 2, city.mapY, 10);
    EXPECT_EQ(countLeaving({At(city).x - 12, At(city).y + 8}), army.size()) << "its picture reaches over the strait";
}

TEST(Playing, AnAirBaseStillSendsPlanesUntilEscape) {
    Battle game;
    const GlobePoint here = Near("Madrid", -50, 130), there = Near("Madrid", 100, 130);
    game.LookAt(here.mapX, here.mapY, 16);
    Unit* base = game.Add("AirBase", 0, here);
    const Unit* tank = game.Add("Tank", 0, there);
    ClearUnitSelection();
    game.Click(RunningGame::OnScreen(*base));
    ASSERT_EQ(GetSelectedUnit(), base);
    game.Frames(5);
    GetHudPanelToggles().open[FirstLaunchButton] = true;
    game.MoveMouse(RunningGame::OnScreen(*tank));
    game.Screenshot("still_orders");
    ToggleEventLog();
    game.Press("Escape");
    EXPECT_FALSE(GetHudPanelToggles().open[FirstLaunchButton]);
    EXPECT_TRUE(IsEventLogOpen());
    game.Press("Escape");
    game.Do("click 1");
    EXPECT_EQ(GetSelectedUnit(), tank);
}

TEST(Playing, AClickOnAnEnemyAttacksItAndItsEndPausesTheGame) {
    Battle game;
    const GlobePoint here = Near("Madrid", -50, 130), there = Near("Madrid", -15, 130);
    game.LookAt(here.mapX, here.mapY, 80);
    FindUnitTypeByName("Tank", true)->AutoAttack = false;  // or he wins before the click
    Unit* enemy = game.AddUnit("SupplyColumn", 1, there.mapX, there.mapY);
    Unit* tank = game.AddUnit("Tank", 0, here.mapX, here.mapY);
    game.RunTicks(40);
    game.SetSpeed(0);
    ASSERT_TRUE(enemy->Visibility[0].vis);
    SendEventAutopause(0, false);
    for (EventCode& code : EventCodes()) code.pause[0] = code.parent && code.parent->code == 2119;

    game.Click(RunningGame::OnScreen(*tank));
    ASSERT_EQ(GetSelectedUnit(), tank);
    game.MoveMouse(RunningGame::OnScreen(*enemy));
    game.Screenshot("aiming");
    game.Do("click 1");
    game.SetSpeed(4);
    ASSERT_TRUE(game.RunUntil(IsEventLogOpen, 200));
    game.Press("space");  // just too late: it isn't to take the warning away
    EXPECT_TRUE(IsPlayerPausing(0));
    const int64_t pausedAt = referenceWorld->tick;
    EXPECT_TRUE(game.RunUntil([] { return !IsInAutoPauseGrace(); }));
    game.Screenshot("journal");
    EXPECT_EQ(referenceWorld->tick, pausedAt);
    EXPECT_EQ(std::ranges::count_if(
                  EventLog, [](const auto& entry) { return entry.text.starts_with("Destroyed: Supply Column"); }),
              1);
    // Its own key only closes the journal, whatever has stopped the game.
    game.Press("j");
    EXPECT_FALSE(IsEventLogOpen());
    EXPECT_TRUE(IsPlayerPausing(0));
    for (const char* close : {"key Escape", "click 1"}) {
        game.MoveMouse({19, 19});  // the journal's button
        game.Press("j");
        game.Frames(30);
        EXPECT_TRUE(IsPlayerPausing(0)) << close;
        game.Do(close);
        EXPECT_FALSE(IsEventLogOpen()) << close;
        EXPECT_TRUE(game.RunUntil([] { return !IsPlayerPausing(0); }, 50)) << close;
    }
}

TEST(Playing, AnArmyIsFreedAndSentOffInOnePause) {
    Battle game;
    const GlobePoint camp = Near("Madrid", -50, 130), goal = Near("Madrid", 130, 130);
    game.LookAt(camp.mapX, camp.mapY, 16);
    std::vector<Unit*> army;
    for (float south : {0.0f, 30.0f, 60.0f}) army.push_back(game.Add("Tank", 0, Near("Madrid", -50, 130 + south)));
    for (Unit* unit : {army[1], army[2]}) GiveOrder(*unit, InitUnitOrder(otFollow, army[0]->Position, army[0]), true);
    game.SetSpeed(1);
    ASSERT_TRUE(game.RunUntil([&] { return army[2]->Group && army[2]->Group->leader == army[0]; }));
    GiveOrder(*army[0], InitMoveOrder(Near("Madrid", -50, -300)), true);
    game.RunTicks(60);
    game.SetSpeed(0);
    game.Frames(3);
    ClearUnitSelection();
    for (Unit* unit : army) Select(*unit, false);
    game.Frames(3);
    game.Press("x");
    game.Press("x");
    game.Click(At(goal), RunningGame::Right);
    game.SetSpeed(1);
    game.Frames(30);
    for (const Unit* unit : army) {
        EXPECT_TRUE(HasOrderOfKind(*unit, otGoto)) << unit->UID;
        EXPECT_FALSE(HasOrderOfKind(*unit, otFollow)) << unit->UID;
    }
}

TEST(Playing, AnArmyThatIsSentToACityTakesItWhoeverLeads) {
    Battle game;
    CurrentMap->AIDisabled = true;  // nobody shoots the leader while the others gather
    enum Way { WithoutLeader, RightClick, LeftClick };
    for (const Way way : {WithoutLeader, RightClick, LeftClick}) {
        const bool isGroup = way != WithoutLeader;
        const auto target = std::ranges::find_if(CurrentMap->Cities, [](const auto& city) {
            return city->Owner == 1 && city->CityUnit.reference->BesiegedSince < 0 &&
                   !IsWaterAt(city->Position.mapX + 0.002f, city->Position.mapY);
        });
        const City& city = **target;
        game.LookAt(city.Position.mapX, city.Position.mapY, 16);
        std::vector<Unit*> army;
        for (const char* type : {"MobileSam", "Tank", "Tank", "Tank", "Infantry", "Infantry", "Artillery", "Artillery"})
            army.push_back(game.AddUnit(type, 0, city.Position.mapX + 0.002f,
                                        city.Position.mapY + 0.0005f * (float(army.size()) - 2)));
        game.SetSpeed(1);
        for (size_t i = 1; i < army.size() && isGroup; i++)
            GiveOrder(*army[i], InitUnitOrder(otFollow, army[0]->Position, army[0]), true);
        ASSERT_TRUE(game.RunUntil([&] { return !isGroup || (army[7]->Group && army[7]->Group->leader == army[0]); }));
        ClearUnitSelection();
        for (Unit* unit : army) Select(*unit, false);
        game.Frames(3);
        GetHudPanelToggles().open[MoveButton] = way == LeftClick;
        game.Click(At(city.Position), way == LeftClick ? RunningGame::Left : RunningGame::Right);
        game.SetSpeed(4);
        EXPECT_TRUE(game.RunUntil([&] { return city.CityUnit.reference->BesiegedSince >= 0; }, 6000)) << way;
    }
}

// The player's next click would go astray.
TEST(Playing, WhatTheReserveDeploysByItselfLeavesSelectionAndViewAlone) {
    Battle game;
    const GlobePoint here = Near("Madrid", -50, 130);
    game.LookAt(here.mapX, here.mapY, 16);
    const Unit* tank = game.Add("Tank", 0, here);
    UnitType* station = FindUnitTypeByName("RadarStation", true);
    auto countStations = [&] {
        return std::ranges::count_if(referenceWorld->units, [&](const UnitNode& node) {
            return node.unit->Owner == 0 && node.unit->Type == station;
        });
    };
    CurrentMap->TimeToAutoDeploy = 1;
    for (const bool isBusy : {false, true}) {
        game.SetSpeed(0);
        ClearUnitSelection();
        ClearEventLog();
        game.Click(RunningGame::OnScreen(*tank));
        ASSERT_EQ(GetSelectedUnit(), tank);
        if (!isBusy) game.Press("Escape");
        game.Frames(60);  // the view comes to rest
        const ScreenPoint before = RunningGame::OnScreen(*tank);
        const auto placed = countStations();
        for (WorldState* world : {referenceWorld, headWorld})
            AddUnitTypeCount(world->players[0].AvailableUnits, station, 1);
        game.SetSpeed(4);
        ASSERT_TRUE(game.RunUntil([&] { return countStations() > placed; }));
        game.Frames(30);
        EXPECT_TRUE(!isBusy || GetSelectedUnit() == tank);
        EXPECT_NEAR(RunningGame::OnScreen(*tank).x, before.x, 60);
        EXPECT_NEAR(RunningGame::OnScreen(*tank).y, before.y, 60);
        const auto entry = std::ranges::find_if(EventLog, [](const EventLogEntry& entry) {
            return entry.text.find("waited too long") != std::string::npos && entry.HasPosition();
        });
        ASSERT_NE(entry, EventLog.end());
    }
}

TEST(Playing, ACityThatIsTakenAndLostAgainIsInTheJournal) {
    Battle game;
    const char* city = "Zagreb";
    Unit* tank = game.Add("Tank", 0, Near(city, 10, 10));
    auto isTold = [](const char* text) {
        return [text] {
            return std::ranges::any_of(EventLog,
                                       [&](const EventLogEntry& entry) { return entry.text.starts_with(text); });
        };
    };
    game.SetSpeed(4);
    ASSERT_TRUE(game.RunUntil(isTold("We have taken Zagreb"), 3000));
    GiveOrder(*tank, InitMoveOrder(Near(city, -600, 0)), true);
    EXPECT_TRUE(game.RunUntil(isTold("Zagreb is lost to"), 3000));
}

// Who gets the region with the treaty loses nothing.
TEST(Playing, PeaceTakesBackACityThatWasTaken) {
    enum { ByTreaty, WithItsRegion, ByVote };
    for (const int way : {ByTreaty, WithItsRegion, ByVote}) {
        Battle game;
        AutoPauseOff.fill(true);
        game.Add("Tank", 0, Near("Zagreb", 10, 10));
        const City& city = *FindCityByName("Zagreb", true);
        const Region& region = *GetRegionByIndex(city.RegionIndex);
        game.SetSpeed(4);
        ASSERT_TRUE(game.RunUntil([&] { return city.ToldAsTaken.head; }, 3000));
        DiplomaticOffer offer = MakeOffer(0, 1, {}, {{OfferCeaseFire, 0}});
        if (way == WithItsRegion) offer.Requests.push_back({OfferTerritory, region.Index});
        way == ByVote ? TellOrAsk(VoteResolution{VoteLengthenPeace, 100000}) : ApplyOffer(offer);
        auto isTold = [](const char* start) {
            return std::ranges::any_of(EventLog,
                                       [&](const EventLogEntry& entry) { return entry.text.starts_with(start); });
        };
        EXPECT_TRUE(
            game.RunUntil([&] { return way == WithItsRegion ? region.Owner == 0 : isTold("Zagreb is lost to"); }, 600))
            << way;
        EXPECT_EQ(isTold("Zagreb is lost to"), way != WithItsRegion);
    }
}

// A third nation's troops are nearer, but ours are stronger until the region is its own.
TEST(Playing, TheJournalSaysThatACityWasLostWithItsRegion) {
    Battle game;
    AutoPauseOff.fill(true);
    Region& region = *GetRegionByIndex(FindCityByName("Zagreb", true)->RegionIndex);
    for (int i = 0; i < 3; i++) game.Add("Tank", 0, Near("Zagreb", 10, 10));
    game.Add("Tank", 2, Near("Zagreb", 3, 3));
    auto isTold = [](const std::string& text) {
        return [text] { return std::ranges::count(EventLog, text, &EventLogEntry::text) > 0; };
    };
    game.SetSpeed(4);
    ASSERT_TRUE(game.RunUntil([] { return FindCityByName("Zagreb", true)->ToldAsTaken.head; }, 3000));
    region.AutoOwner = 2;
    QueueRegionOwnerChange(region.Index, 2);
    EXPECT_TRUE(game.RunUntil(isTold("Zagreb is lost to " + PlayerTable[2].ResolvedName), 1000));
}

TEST(Playing, TheJournalSaysWhoHasACityThatOthersBesiegeToo) {
    Battle game;
    AutoPauseOff.fill(true);
    CurrentMap->AIDisabled = true;
    {
        HeadWorldScope head;
        ChangeRelation(2, 1, RelationWar, 0);
    }
    game.Add("Tank", 0, Near("Zagreb", 10, 10));
    auto isTold = [](const std::string& text) {
        return [text] { return std::ranges::count(EventLog, text, &EventLogEntry::text) > 0; };
    };
    game.SetSpeed(4);
    ASSERT_TRUE(game.RunUntil(isTold("We have taken Zagreb. Keep troops right beside it"), 3000));
    for (int i = 0; i < 2; i++) game.Add("Tank", 2, Near("Zagreb", -10, 10));
    EXPECT_TRUE(game.RunUntil(isTold("Zagreb is lost to " + PlayerTable[2].ResolvedName), 1000));
}

// Even when the news stops the game, which takes back the ticks that are ahead.
TEST(Playing, TheJournalSaysOnceWhoHasCapturedABase) {
    Battle game;
    CurrentMap->AIDisabled = true;
    game.Add("Airfield", 0, Near("Madrid", 0, -150));
    game.Add("Tank", 1, Near("Madrid", 5, -150));
    AutoPauseOff[0] = false;
    for (EventCode& code : EventCodes()) code.pause[0] = code.code == 2169;
    game.SetSpeed(4);
    ASSERT_TRUE(game.RunUntil([] { return IsPlayerPausing(0); }, 3000));
    SetPlayerPause(false, 0, true);
    game.RunTicks(200);
    std::vector<std::string> told;
    for (const EventLogEntry& entry : EventLog)
        if (entry.text.starts_with("Airfield")) told.push_back(entry.text);
    EXPECT_THAT(told,
                testing::ElementsAre(testing::MatchesRegex("Airfield was captured by " + PlayerTable[1].ResolvedName +
                                                           " near Madrid, with [0-9]+ units aboard")));
}

// The news of a city's dead comes before the message that says whose strike it was.
TEST(Playing, TheJournalSaysWhoseAStrikeWas) {
    Battle game;
    AutoPauseOff.fill(true);
    game.SetSpeed(4);
    const std::string enemy = PlayerTable[1].ResolvedName;
    auto strike = [&](const char* weapon, const GlobePoint& place) {
        HeadWorldScope head;
        auto launch = [&](Unit& launcher, const char* type) {
            Unit* missile =
                LaunchMissile(&launcher, FindMissileTypeByName(type, true), place, nullptr, nullptr, 1, -1, -1);
            SendUnitFire(launcher, *missile, 0, -1, -1);
            return missile;
        };
        Unit* launcher = FindCityByName("Milan", true)->CityUnit.head;
        if (std::string_view(weapon) == "NuclearWarhead") {
            launcher = launch(*launcher, "IntercontinentalMissile");  // it has let go of the warhead, in plain sight
            launcher->Visibility[0].ghost = true;
        }
        Unit* missile = launch(*launcher, weapon);
        missile->Position = place;
        ResolveExplosionDamage(*missile, nullptr);
        missile->power = -1;
    };
    auto isTold = [](const std::string& start, const std::string& end) {
        return std::ranges::any_of(EventLog, [&](const EventLogEntry& entry) {
            return entry.text.starts_with(start) && entry.text.ends_with(end);
        });
    };
    ASSERT_EQ(FindCityByName("Milan", true)->Owner, 1);
    strike("NuclearWarhead", Near("Madrid"));
    game.Add("AirBase", 0, Near("Madrid", 0, -160));
    strike("NuclearWarhead", Near("Madrid", 0, -160));
    game.Add("NavalBase", 0, Near("Madrid", 0, 250));
    strike("NuclearWarhead", Near("Madrid", 0, 180));
    EXPECT_TRUE(
        game.RunUntil([&] { return isTold("Madrid struck", ". Hit by: " + enemy + ", Thermonuclear Warhead"); }, 100));
    EXPECT_TRUE(game.RunUntil([&] { return isTold("Nuclear strike by " + enemy + " near Madrid", ""); }, 100));
    EXPECT_TRUE(game.RunUntil(
        [&] {
            return isTold("Air Base lost near Madrid, with ",
                          " units aboard. Hit by: " + enemy + ", Intercontinental Missile, Thermonuclear Warhead");
        },
        100));
    strike("TacticalMissile", Near("Madrid"));
    EXPECT_TRUE(
        game.RunUntil([&] { return isTold("Madrid struck", ". Hit by: " + enemy + ", Tactical Missile"); }, 100));
}

// Nobody has voted on him.
TEST(Playing, TheJournalSaysThatAPartnerHasAttacked) {
    Battle game;
    AutoPauseOff.fill(true);
    game.SetSpeed(4);
    const int partner = FindCityByName("Tripoli", true)->Owner;
    {
        HeadWorldScope head;
        ChangeRelation(0, partner, RelationPartnership, 0);
    }
    ASSERT_TRUE(game.RunUntil([&] { return IsAlliedWith(0, partner); }, 50));
    {
        HeadWorldScope head;
        Unit& target = *FindCityByName("Madrid", true)->CityUnit.head;
        Unit& launcher = *FindCityByName("Tripoli", true)->CityUnit.head;
        Unit* missile = LaunchMissile(&launcher, FindMissileTypeByName("NuclearWarhead", true), target.Position,
                                      &target, nullptr, partner, -1, -1);
        SendUnitFire(launcher, *missile, 0, -1, -1);
        missile->Position = target.Position;
        ResolveExplosionDamage(*missile, &target);
        missile->power = -1;
    }
    ASSERT_TRUE(game.RunUntil([&] { return !IsAlliedWith(0, partner); }, 300));
    const std::string news = PlayerTable[partner].ResolvedName + " has attacked a partner and is out of the alliance";
    EXPECT_EQ(std::ranges::count(EventLog, news, &EventLogEntry::text), 1);
}

TEST(Playing, APlacedBaseComesWithArmedAircraftAndOrdersThoseThatItLacks) {
    Battle game(
        [](GameParameters& setup) { AddUnitTypeCount(setup.Side[0].units, FindUnitTypeByName("AirBase", true), 1); });
    const GlobePoint place = Near("Madrid", -50, 130);
    game.LookAt(place.mapX, place.mapY, 16);
    StartPlacementGhost(FindUnitTypeByName("AirBase", true));
    game.Click(At(place));
    ASSERT_TRUE(game.RunUntil([] { return GetSelectedUnit(); }, 20));
    Unit& base = *GetSelectedUnit();
    ASSERT_FALSE(base.Hosted.empty());
    EXPECT_FALSE(HasFreeHangarSpace(base));
    Unit* lost = FindHostedUnitOfType(base, *FindUnitTypeByName("Fighter", true), false);
    EXPECT_FALSE(lost->Missiles.empty());

    const UnitType* lostType = lost->Type;
    RemoveHosted(base, *lost);
    FreeUnit(lost);
    game.Frames(2);
    GetHudPanelToggles().commands[FillHostedButton].action();
    game.RunTicks(60);
    const ConstructionQueue& queue = referenceWorld->players[0].Construction;
    EXPECT_EQ(std::ranges::count(queue, lostType, &ConstructionItem::unitType), 1);
}

TEST(Playing, WhoseCopyOfAMapsOwnModDiffersFromTheHostsIsWarned) {
    static bool reloads;  // as while the menu is there
    reloads = true;
    DataLayersChanged.Tell([](bool withFonts) {
        if (reloads) ReloadGameData(false, withFonts);
    });
    RunningGame game(MiddleSea);
    game.screen.reset();
    CloseGame();
    const std::string user = game.folders.User();
    game.folders.Put(user + "Maps/own.txt", R"(MAP Name "Own" MapSpecificMod "Heavy" USE "Maps/middle_sea.txt" END)");
    game.folders.Put(user + "MODS/Heavy/info.txt", "MOD \"Heavy\"");
    game.folders.Put(user + "mod_config.txt", "MOD \"Heavy\" Disabled Order 0");
    const auto install = [&](const char* power) {
        const std::string units = R"(USE PREVIOUS "Units/Units.txt" [UNIT] "HeavyTank" COPY "Tank" Power )";
        game.folders.Put(user + "MODS/Heavy/Units/Units.txt", units + power);
        RescanMods();
    };
    install("21");
    Session.gameMode = ConquestModeNumber;
    GetSessionSetup().MapPath = "Maps/own.txt";
    ComputeDataChecksums();
    ASSERT_TRUE(LoadRoomMap()) << game.folders.Log();
    EXPECT_EQ(FindUnitTypeByName("HeavyTank", true)->Power, 21);
    BitStream told;
    WriteGameInfo(told, true, false);
    for (const char* power : {"21", "22"}) {
        CloseGame();
        install(power);
        told.SetReadPosition(0);
        ASSERT_TRUE(ReadGameInfo(told)) << game.folders.Log();
        EXPECT_EQ(Session.checksumMismatch, std::string(power) != "21") << power;
    }
    reloads = false;
}

TEST(Playing, ClosingTheWindowOrLoggingOutKeepsTheGameAndEndsEveryThread) {
    PlayedProgram program;
    program.Start();
    program.ChooseEntry(0);
    program.Click({620, 750});  // Blitz, on the Earth
    program.Press("Return");
    program.QuickSave();
    program.Press("space");
    const auto hasComputerPlayers = [&](const std::string& save) {
        return program.Text(save + "world.txt").find("InitialPointsDistributed") != std::string::npos;
    };
    program.WaitFor("the computer players", [&] { return hasComputerPlayers(program.QuickSave()); });
    EXPECT_EQ(program.CloseWindow(), 3);
    EXPECT_THAT(program.Text("Fatal.txt"), testing::EndsWith(" INFO:: Display close exit\n\n"));
    ASSERT_TRUE(hasComputerPlayers("SAVES/DATA/"));

    program.Start();
    program.ChooseEntry(0);  // Continue
    EXPECT_TRUE(hasComputerPlayers(program.QuickSave()));
    std::filesystem::remove_all(program.Path("SAVES/DATA"));
    EXPECT_EQ(program.LogOut(), 3);
    EXPECT_TRUE(hasComputerPlayers("SAVES/DATA/"));
}
