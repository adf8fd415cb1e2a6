// What happens around the renewal of the head world and around pauses.

#include <gmock/gmock.h>

#include "headless_game.h"
#include "net/messages/construction.h"
#include "net/messages/departure.h"
#include "net/messages/diplomacy.h"
#include "net/messages/kinds.h"
#include "net/messages/pause.h"
#include "net/messages/peer_forms.h"
#include "net/messages/player_settings.h"
#include "net/messages/reconnect.h"
#include "net/messages/unit_orders.h"
#include "net/messages/unit_states.h"
#include "net/messages/unit_supply.h"
#include "players/economy/economy.h"
#include "players/economy/espionage_actions.h"
#include "players/offers.h"
#include "players/relation_changes.h"
#include "remote_wire.h"
#include "rules/construction_items.h"
#include "rules/espionage.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_list.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "session/files/saved_games.h"
#include "session/game_end.h"
#include "session/head_world.h"
#include "session/peers.h"
#include "state/awaited_answers.h"
#include "state/construction_queue.h"
#include "state/map/city.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit_lookup.h"
#include "units/combat/beams.h"
#include "units/damage/unit_damage.h"
#include "units/orders/new_orders.h"
#include "units/tick/reactions.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"

namespace {

class OneGame : public testing::Test {
  protected:
    OneGame() {
        referenceWorld->peaceTimer = 0;
        RebuildHeadWorld();
        HeadlessGame::RunTo(50);
    }

    static void Frames(int count) {
        while (count-- > 0) HeadlessGame::Frame();
    }
    static void RunTicks(int64_t ticks) { HeadlessGame::RunTo(referenceWorld->tick + ticks); }
    static void Renew() {
        AutoFlushCountdown = 0;
        RunTicks(60);
        EXPECT_GT(AutoFlushCountdown, 0) << "it wasn't renewed";
    }

    Region& RegionOf(int player) { return **std::ranges::find(game.map->Regions, player, &Region::Owner); }
    City& CityOf(int player) { return *RegionOf(player).Cities.front(); }

    // Gives the reference world's.
    Unit& PlaceTank(int player, const City& city, const char* type = "Tank") {
        Unit& tank = RequestUnit(NewUnit(FindUnitTypeByName(type, true), player, nullptr), city.Position);
        RunTicks(40);
        return tank;
    }

    // The first player's next units have such missiles.
    static void Arm(const char* missile, int count) {
        MissileType& type = *FindMissileTypeByName(missile, true);
        for (WorldState* world : {referenceWorld, headWorld}) {
            const WorldScope scope(world);
            SetTechnologyProgress(*type.Tech, 0, type.Tech->points);
            AddMissilesToList(world->players[0].AvailableMissiles, &type, count);
        }
    }
    static void ExpectOneWayInEveryWorld(const Unit& unit) {
        std::map<int64_t, Vec3> decided;
        for (const int64_t last = referenceWorld->tick + 60; referenceWorld->tick < last;) {
            Frames(1);
            const WorldScope inHeadWorld(headWorld);
            decided[headWorld->tick] = FindUnitByUID(unit.UID)->Position.vector;
            const Vec3 shown = unit.Position.vector;
            EXPECT_EQ(shown, decided.try_emplace(referenceWorld->tick, shown).first->second);
        }
    }

    HeadlessGame game;
};

TEST_F(OneGame, TroopsThatStoodThereInPeaceBesiegeOnceThereIsWarAndThroughEveryRenewal) {
    const Unit &tank = PlaceTank(0, CityOf(1)), &city = *CityOf(1).CityUnit.reference;
    ASSERT_TRUE(city.PotentialBlockers.empty());
    ChangeRelation(0, 1, RelationWar, 0);
    RunTicks(60);
    for (int renewals = 0; renewals < 4; renewals++) {
        ASSERT_EQ(city.PotentialBlockers.size(), 1u) << renewals;
        EXPECT_EQ(city.PotentialBlockers.front().unit, &tank);
        Renew();
    }
}

TEST_F(OneGame, ItGoesOnWhenThePausingPlayerIsOutHoweverSoon) {
    PlayerTable[1].AI = PlayerTable[2].AI = false;
    for (auto [player, framesOfPause] : {std::pair(1, 0), {2, 40}}) {
        LocalPlayer = player;
        RequestPause(false);
        LocalPlayer = 0;
        Frames(framesOfPause);
        SurrenderPlayer(player);
        RunTicks(100);
        EXPECT_FALSE(PlayerTable[player].Active);
    }
}

TEST_F(OneGame, AUnitThatIsDisbandedRightBeforeAPauseStaysAway) {
    Unit& tank = PlaceTank(0, CityOf(0));
    RequestDestroy(tank);
    Frames(1);
    RequestPause(false);
    Frames(30);
    RequestResume(false);
    RunTicks(60);
    EXPECT_FALSE(IsOperational(tank));
}

TEST_F(OneGame, AnAnswerTakesNothingBackThatWasChosenSince) {
    PlayerWorldState& shown = referenceWorld->players[0];
    PlayerTable[0].AIScienceSuspended = PlayerTable[0].AIProductionSuspended = true;  // nothing is completed
    HeadlessGame::Teach("Tank");
    std::vector<Technology*> wanted;
    for (Technology* technology : Technologies.all)
        if (wanted.size() < 4 && technology->points > 0 && technology->prerequisites.empty())
            wanted.push_back(technology);
    for (int framesBetween : {3, 7, 12, 30}) {
        shown.CurrentResearch.clear();
        shown.SpyingOn = {};
        for (Technology* technology : wanted) {
            AwaitAnswer(0, EconomyChoice::Research);
            shown.CurrentResearch.push_back(technology);
            RequestLocalResearchUpdate();
            shown.SpyingOn.bits = shown.SpyingOn.bits * 2 + 2;
            RequestEspionageSettings();
            Frames(framesBetween);
        }
        RunTicks(60);
        for (const PlayerWorldState* state : {&headWorld->players[0], &shown}) {
            EXPECT_EQ(state->CurrentResearch, wanted) << framesBetween;
            EXPECT_EQ(state->SpyingOn.bits, 0b11110u) << framesBetween;
        }
        for (float science : {0.1f, 0.2f, 0.3f, 0.4f}) {
            AwaitAnswer(0, EconomyChoice::Shares);
            SetAPDistribution(0, 2.f / 3 - science, 1.f / 3, science, true);
            const auto chosen = shown.APValue;
            RequestAPSplit(0);
            Frames(framesBetween);
            EXPECT_EQ(shown.APValue, chosen) << framesBetween;
        }
        RunTicks(60);
        EXPECT_EQ(headWorld->players[0].APValue, shown.APValue);
        for (size_t count : {1, 2, 3, 4}) {
            const ConstructionItem item = InitUnitConstructionItem(FindUnitTypeByName("Tank", true), 0, true);
            RequestConstruction(0, item, false, 1);
            AppendConstructionItem(0, item);
            Frames(framesBetween);
            EXPECT_EQ(shown.Construction.size(), count) << framesBetween;
        }
        while (!shown.Construction.empty()) {
            const ConstructionItem item = shown.Construction.front();
            const size_t left = shown.Construction.size() - 1;
            RequestConstructionRemove(0, item);
            RemoveConstructionItem(0, item.id);
            Frames(framesBetween);
            ASSERT_EQ(shown.Construction.size(), left) << framesBetween;
        }
        RunTicks(60);
        EXPECT_TRUE(shown.Construction.empty() && headWorld->players[0].Construction.empty()) << framesBetween;
    }
}

TEST_F(OneGame, WhatIsToldBesideAnAnswerTakesBackNothingEither) {
    PlayerWorldState& shown = referenceWorld->players[0];
    PlayerTable[0].AIScienceSuspended = PlayerTable[0].AIProductionSuspended = true;
    AwaitAnswer(0, EconomyChoice::Shares);
    SetAPDistribution(0, 0.4f, 1.f / 3, 0.2f, true);
    RequestAPSplit(0);  // its answer tells the queues, too
    Frames(4);
    AwaitAnswer(0, EconomyChoice::Research);
    shown.CurrentResearch = {FindTechnologyByName("U_Tank", true)};
    RequestLocalResearchUpdate();
    const auto wanted = shown.CurrentResearch;
    for (int frame = 0; frame < 60; frame++) {
        Frames(1);
        ASSERT_EQ(shown.CurrentResearch, wanted) << frame;
    }
    EXPECT_EQ(headWorld->players[0].CurrentResearch, wanted);
}

TEST_F(OneGame, TradedIntelligenceIsWhatTheOtherKnowsBetter) {
    PlayerTable[1].AI = false;  // nobody answers by himself
    Technology& infantry = *FindTechnologyByName("U_Infantry", true);
    {
        const HeadWorldScope deciding;
        for (int player : {0, 1, 2}) SetTechnologyProgress(infantry, player, infantry.points);
        for (WorldState* world : {referenceWorld, headWorld})
            AddUnitTypeCount(world->players[2].AvailableUnits, FindUnitTypeByName("Tank", true), 3);
        StateOf(2).Construction.push_back(InitUnitConstructionItem(FindUnitTypeByName("Tank", true), 2, false));
        PerformEspionageAction(0, 2, RevealUnitInReserve);
        PerformEspionageAction(1, 2, RevealConstruction);
        PerformEspionageAction(1, 2, RevealTechnology);
    }
    SubmitOffer(MakeOffer(1, 0, {{OfferIntelligence, -1}}, {}), SubmitNewOffer);
    SubmitOffer(*FindOfferFromTo(1, 0), AcceptOffer);
    RunTicks(60);
    for (const WorldState* world : {headWorld, referenceWorld}) {
        const PlayerWorldState& buyer = world->players[0];
        EXPECT_FALSE(buyer.SpyTech[2].empty());
        EXPECT_TRUE(buyer.LastKnownConstruction[2]);
        EXPECT_FALSE(buyer.SpyUnit[2].empty()) << "the seller knows nothing of the reserve";
    }
}

TEST_F(OneGame, WhoTakesOffWhileABaseIsDisbandedIsArmedAlikeInEveryWorld) {
    HeadlessGame::Teach("StealthBomber");
    Arm("NuclearBomb", 0);
    for (int i : {0, 1}) PlaceTank(0, CityOf(i), "AirBase");
    RunTicks(3000);  // until they can launch
    UnitType& type = *FindUnitTypeByName("StealthBomber", true);
    MissileType* bomb = FindMissileTypeByName("NuclearBomb", true);
    uint32_t bomber = 0;
    {
        const HeadWorldScope deciding;
        std::vector<Unit*> bases;  // in the order of their steps
        for (const UnitNode& node : headWorld->units)
            if (node.unit->Type->Name == "AirBase") bases.push_back(node.unit);
        ASSERT_EQ(bases.size(), 2u);
        AddMissilesToList(bases[0]->StoredMissiles, bomb, 4);
        bases[0]->CurrentOrder = {InitUnitOrder(otSelfDestruct, bases[0]->Position)};
        bases[0]->CurrentOrder.front().opt.disbands = true;
        RequestUnitWeaponConfig(*bases[1], &type, &type.WeaponConfigs.back());
        Unit* guest = std::ranges::find(bases[1]->Hosted, &type, [](auto& aboard) { return aboard.unit->Type; })->unit;
        bases[1]->CurrentOrder = {InitTargetOrder(CityOf(0).Position, guest, nullptr)};
        bomber = guest->UID;
    }
    RunTicks(60);
    for (WorldState* world : {headWorld, referenceWorld}) {
        const WorldScope scope(world);
        EXPECT_TRUE(FindUnitByUID(bomber)->OnMap);
        EXPECT_EQ(RemoveMissilesFromList(world->players[0].AvailableMissiles, bomb, 4), 4);
    }
}

TEST_F(OneGame, WhoIsLostWithHisHostIsForgottenWithHim) {
    Unit& base = PlaceTank(0, CityOf(0), "AirBase");
    const size_t guests = base.Hosted.size();
    ASSERT_GT(guests, 0u);
    RequestDestroy(base);
    RunTicks(40);
    EXPECT_FALSE(IsAlive(base));
    EXPECT_EQ(base.Hosted.size(), guests);  // who stands in no list any more is never freed
}

TEST_F(OneGame, FalloutBringsNobodyBackToLife) {
    City& city = const_cast<City&>(CityOf(1));
    constexpr int left = 1000;  // fewer than fallout spares
    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        city.Population[world->Half()] = left;
        AddLastingExplosionEffect(*city.CityUnit[world->Half()], nullptr, *FindExplosionTypeByName("nuke_1000"), 0);
    }
    RunTicks(130);
    for (const int32_t people : city.Population) EXPECT_EQ(people, left);
}

TEST_F(OneGame, WhoLosesHisOnlyFollowerGoesOnAtOneSpeedInEveryWorld) {
    Unit& leader = PlaceTank(0, CityOf(0));
    const auto strike = [&](Unit& unit) {
        const HeadWorldScope deciding;
        Unit& struck = *FindUnitByUID(unit.UID);
        struck.power = 1;
        AddBeam(*FindMissileTypeByName("MineCharge", true), *FindUnitByUID(leader.UID), &struck, {});
    };
    for (const std::function<void(Unit&)>& end : {std::function<void(Unit&)>(RequestDestroy), {strike}}) {
        Unit& follower = PlaceTank(0, CityOf(1), "Infantry");
        GiveOrder(leader, InitMoveOrder(CityOf(1).Position), true);
        GiveOrder(follower, InitUnitOrder(otFollow, leader.Position, &leader), true);
        RunTicks(40);
        ASSERT_TRUE(leader.Group);
        end(follower);
        ExpectOneWayInEveryWorld(leader);
        EXPECT_FALSE(leader.Group);
    }
}

TEST_F(OneGame, WhoAttacksBehindALeaderThatIsDisbandedGoesOnAtOneSpeedInEveryWorld) {
    ChangeRelation(0, 1, RelationWar, 0);
    Arm("TankGun", 100);
    Unit &leader = PlaceTank(0, CityOf(0)), &follower = PlaceTank(0, CityOf(0), "Infantry");
    GiveOrder(follower, InitUnitOrder(otFollow, leader.Position, &leader), true);
    RunTicks(40);
    const UnitOrder attack = InitUnitOrder(otAttack, CityOf(1).Position, CityOf(1).CityUnit.reference);
    for (Unit* unit : {&leader, &follower}) GiveOrder(*unit, attack, true);
    RunTicks(40);
    ASSERT_TRUE(follower.Group && HasOrderOfKind(follower, otAttack));
    RequestDestroy(leader);
    ExpectOneWayInEveryWorld(follower);
}

TEST_F(OneGame, WhatAMessageRoundsOffIsLostInEveryWorld) {
    const uint32_t tank = PlaceTank(0, CityOf(0)).UID;
    GlobePoint place(0.5f, 0.7f);
    while (GlobePoint(place.vector).mapX == place.mapX) place.SetFromMapCoords(place.mapX + 0.001f, place.mapY);
    {
        const HeadWorldScope deciding;
        Unit& unit = *FindUnitByUID(tank);
        unit.HeadingNormal = unit.TargetHeadingNormal = PerpendicularAxis(unit.Position.vector, {0, 0, 1});
        unit.TargetHeadingNormal.z += 5e-9f;
        unit.CurrentOrder = {InitUnitOrder(otWait, place)};
        unit.CurrentOrder.front().compl_ = 1;
        unit.CurrentOrder.EndFreshness();  // else its next step tells of it again
        unit.NotifyFlags |= NotifyOrders | NotifyRoute;
        FlushNotifications(unit);
    }
    RunTicks(40);
    const auto look = [&](WorldState* world) {
        const WorldScope scope(world);
        const Unit& unit = *FindUnitByUID(tank);
        return std::tuple(unit.HeadingNormal, unit.CurrentOrder.size(), unit.CurrentOrder.front().point.mapX);
    };
    // By the one its followers take their places, by the other it stops.
    EXPECT_EQ(look(referenceWorld), look(headWorld));
}

TEST_F(OneGame, WhoMayNotFireYetGoesOnWithHisNextOrderInEveryWorld) {
    Technology& technology = *FindTechnologyByName("M_AirToGroundMissile", true);
    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        SetTechnologyProgress(technology, 0, technology.points);
        world->peaceTimer = 10000;
    }
    Unit& helicopter = PlaceTank(0, CityOf(0), "Helicopter");
    const Vec3 place = helicopter.Position.vector;
    constexpr float WithinReachKm = 3;
    const GlobePoint target(RotateVec3Copy(place, PerpendicularAxis(place, {0, 0, 1}), WithinReachKm * RadiansPerKm));
    helicopter.CurrentOrder = {InitUnitOrder(otAttack, target), InitUnitOrder(otPatrolPoint, target)};
    RequestUnitOrder(helicopter, helicopter.CurrentOrder, false);
    ExpectOneWayInEveryWorld(helicopter);
    EXPECT_EQ(helicopter.CurrentOrder.size(), 2u);
    EXPECT_NE(Vec3(helicopter.Position.vector), place);
}

TEST_F(OneGame, ATakenUnitIsAsDamagedAndAsWellArmedAsBeforeInEveryWorld) {
    for (WorldState* world : {referenceWorld, headWorld})
        AddMissilesToList(world->players[0].AvailableMissiles, FindMissileTypeByName("TacticalMissile", true), 1);
    const Unit& launcher = PlaceTank(0, CityOf(0), "MissileTruck");
    ASSERT_EQ(launcher.Missiles.size(), 1u);
    const float power = launcher.power / 2;
    {
        HeadWorldScope inHeadWorld;
        Unit& own = *FindUnitByUID(launcher.UID);
        own.power = power;
        ChangeOwner(own, 1, nullptr);
    }
    RunTicks(40);
    for (WorldState* world : {referenceWorld, headWorld}) {
        const auto taken = std::ranges::find(world->units, 1, [](const UnitNode& node) { return node.unit->Owner; });
        ASSERT_NE(taken, world->units.end());
        EXPECT_EQ(taken->unit->power, power);
        ASSERT_EQ(taken->unit->Missiles.size(), 1u);
        EXPECT_EQ(taken->unit->Missiles.front().Count, 1);
    }
}

TEST_F(OneGame, AMissileThatIsFiredOnTheWayLeavesItsTruckWhereItWasInEveryWorld) {
    ChangeRelation(0, 1, RelationWar, 0);
    Arm("TacticalMissile", 1);
    Unit& truck = PlaceTank(0, CityOf(0), "MissileTruck");
    GiveOrder(truck, InitUnitOrder(otAttack, FindCityByName("Milan", true)->Position), true);
    auto placeIn = [](const WorldState* world) {
        return world->missiles.empty() ? Vec3() : Vec3(world->missiles.front().unit->Position.vector);
    };
    std::map<int64_t, Vec3> decided;
    int compared = 0;
    while (referenceWorld->tick < 60000 && compared < 50 && !HasFailure()) {
        Frames(1);
        decided[headWorld->tick] = placeIn(headWorld);
        if (referenceWorld->missiles.empty() || !decided.contains(referenceWorld->tick)) continue;
        compared++;
        EXPECT_EQ(placeIn(referenceWorld), decided[referenceWorld->tick]);
    }
    EXPECT_EQ(compared, 50);
}

TEST_F(OneGame, ARegionChangesHandsThoughAPauseComesBeforeItsAnnouncement) {
    Region& region = RegionOf(1);
    RequestPause(false);
    QueueRegionOwnerChange(region.Index, 0);
    Frames(5);
    RequestResume(false);
    RunTicks(100);
    EXPECT_EQ(region.Owner, 0);
}

TEST_F(OneGame, WhoStandsOnLandThatChangesHandsInAPauseKnowsItInEveryWorld) {
    const uint32_t tank = PlaceTank(0, CityOf(1)).UID;
    const auto ownerIn = [&](WorldState* world) {
        const WorldScope scope(world);
        return GetTerritoryOwner(*FindUnitByUID(tank));
    };
    RequestPause(false);
    Frames(30);
    EXPECT_EQ(ownerIn(headWorld), 1);
    QueueRegionOwnerChange(RegionOf(1).Index, 0);
    Frames(60);
    ASSERT_TRUE(IsPlayerPausing(-1));
    EXPECT_EQ(ownerIn(headWorld), 0);
    EXPECT_EQ(ownerIn(referenceWorld), 0);
}

TEST_F(OneGame, AWarThatIsDeclaredOnWhoGivesUpIsNoneInAnyWorld) {
    BroadcastPlayerSurrender(1);
    ChangeRelation(0, 1, RelationWar, 0);
    RunTicks(40);
    for (const WorldState* world : {referenceWorld, headWorld})
        EXPECT_EQ(world->players[0].Relations[1], RelationPeace) << world->isHead;
}

TEST_F(OneGame, WhoIsGivenLandTakesPartFromThenOn) {
    Region& home = RegionOf(1);
    for (const auto& region : game.map->Regions)
        if (region->Owner == 1) QueueRegionOwnerChange(region->Index, 0);
    auto runUntil = [](auto&& isSo) {
        for (const int64_t last = referenceWorld->tick + 2000; referenceWorld->tick < last && !isSo();) Frames(1);
        return isSo();
    };
    ASSERT_TRUE(runUntil([] { return !PlayerTable[1].Active; }));
    QueueRegionOwnerChanges({{home.Index, 1}}, false);
    ASSERT_TRUE(runUntil([&] { return home.Owner == 1; }));
    RunTicks(100);
    EXPECT_TRUE(PlayerTable[1].Active);
}

TEST_F(OneGame, WhoHasLeftKeepsHisSeatWhileHeHasLandAndThenNobodyPlaying) {
    ConnectWire(0, 1);
    NetPeer& cem = *FindConnectedPeer(WirePeer);
    cem.secondSlot = cem.slot;
    cem.idText = PeerIdToText(WirePeer);
    const BitStream comesBack = Encode(RejoinWish{{cem}});
    HandlePeerDeparture(WirePeer, false);
    std::vector<int> land;
    for (const auto& region : game.map->Regions)
        if (region->Owner == 1) land.push_back(region->Index);
    for (int region : std::span(land).subspan(1)) QueueRegionOwnerChange(region, 0);
    RunTicks(500);
    EXPECT_EQ(FindPeerById(WirePeer)->slot, 1);

    QueueRegionOwnerChange(land[0], 0);
    for (int player = 3; player < PlayerCount; player++) BroadcastPlayerSurrender(player);
    ChangeRelation(0, 2, RelationAlliance, 0);
    Frames(200);
    EXPECT_TRUE(referenceWorld->gameOver);
    EXPECT_TRUE(HasSurrendered(1));
    Receive(comesBack, WirePeer);
    ASSERT_TRUE(FindConnectedPeer(WirePeer));
    EXPECT_EQ(FindConnectedPeer(WirePeer)->slot, -1) << "he may only watch";
}

TEST_F(OneGame, WhatCannotBeOrderedLeavesTheDisplayedQueue) {
    UnitType& type =
        **std::ranges::find_if(UnitTypes(), [](const UnitType* one) { return !IsAvailableToPlayer(*one, 0); });
    const ConstructionItem item = InitUnitConstructionItem(&type, 0, true);
    AppendConstructionItem(0, item);
    RequestConstruction(0, item, false, 1);
    RunTicks(40);
    EXPECT_TRUE(referenceWorld->players[0].Construction.empty());
}

TEST_F(OneGame, WhoIsPlacedAndSentInAPauseGoesOneWayInEveryWorld) {
    RequestPause(false);
    Frames(30);
    Unit& helicopter = RequestUnit(NewUnit(FindUnitTypeByName("Helicopter", true), 0, nullptr), CityOf(0).Position);
    Frames(1);
    const Vec3 place = helicopter.Position.vector;
    constexpr float hardlyAnyWay = 5e-7f;
    const GlobePoint beside(RotateVec3Copy(place, PerpendicularAxis(place, {0, 0, 1}), hardlyAnyWay));
    GiveOrder(helicopter, InitUnitOrder(otPatrolPoint, beside), true);
    Frames(1);
    helicopter.Route = std::make_unique<Route>();  // as somebody reads it who joins now
    helicopter.Route->ResetToPoint(helicopter.Position);
    RequestResume(false);
    ExpectOneWayInEveryWorld(helicopter);
}

TEST_F(OneGame, WhatIsPlacedInAPauseProducesAtOnce) {
    HeadlessGame::Teach("SeaMine");
    RequestPause(false);
    Frames(30);
    const ConstructionItem mine = InitUnitConstructionItem(FindUnitTypeByName("SeaMine", true), 0, true);
    for (const size_t ordered : {0, 1}) {
        RequestConstruction(0, mine, false, 1);
        Frames(30);
        EXPECT_EQ(referenceWorld->players[0].Construction.size(), ordered);
        RequestUnit(NewUnit(FindUnitTypeByName("NavalBase", true), 0, nullptr), CityOf(0).Position);
        Frames(30);
    }
}

TEST_F(OneGame, TheHostsOwnReferenceWorldIsBroughtBackWhenItHasDrifted) {
    Unit& tank = PlaceTank(0, CityOf(0));
    const GlobePoint right = tank.Position;
    tank.Position = CityOf(1).Position;
    RunTicks(300);
    EXPECT_NEAR(tank.Position.mapX, right.mapX, 1e-6);
    EXPECT_THAT(game.rules.Warnings(), testing::HasSubstr("Resynchronisation"));
}

TEST_F(OneGame, ATickThatAClientNamesTakesNoWorldBeyondTheHeadWorld) {
    Ask(PauseWish{100000, 0});
    EXPECT_EQ(Session.AllowedTick, headWorld->tick);
}

// Those that the first player can begin at once.
std::vector<Technology*> ListNextTechnologies() {
    std::vector<Technology*> next;
    for (Technology* technology : Technologies.all)
        if (technology->points > 0 && FindNextPrerequisite(*technology, 0) == technology &&
            !IsTechnologyResearched(*technology, 0))
            next.push_back(technology);
    return next;
}

TEST_F(OneGame, WhatAnAllyLearnsLeavesResearchAlikeInBothWorlds) {
    std::vector<Technology*> wanted = ListNextTechnologies();
    ASSERT_GE(wanted.size(), 2u);
    SetRelation(0, 1, RelationPartnership, 0, false);
    referenceWorld->alliances[size_t(GetAllianceIndex(0))].Policies = 1 << PolicyInstantResearchSharing;
    for (int player : {0, 1}) referenceWorld->players[player].CurrentResearch = {wanted[size_t(player)]};
    SetTechnologyProgress(*wanted[0], 0, wanted[0]->points * 0.999f);
    RebuildHeadWorld();
    auto progressIn = [&](WorldState* world) {
        const WorldScope scope(world);
        return GetProgress(*wanted[1], 1);
    };
    std::map<int64_t, float> decided;
    for (int64_t last = 10000; referenceWorld->tick < last && !testing::Test::HasFailure();) {
        Frames(1);
        if (last == 10000 && IsTechnologyResearched(*wanted[0], 1)) last = referenceWorld->tick + 40;
        decided[headWorld->tick] = progressIn(headWorld);
        const float shown = progressIn(referenceWorld);
        EXPECT_EQ(shown, decided.try_emplace(referenceWorld->tick, shown).first->second);
    }
    EXPECT_TRUE(IsTechnologyResearched(*wanted[0], 1));
    EXPECT_GT(progressIn(referenceWorld), 0);
}

TEST_F(OneGame, ResearchGoesOnWhenItsQueueIsChangedWhileATechnologyIsFinished) {
    std::vector<Technology*> wanted = ListNextTechnologies();
    ASSERT_GE(wanted.size(), 2u);
    wanted.resize(2);
    std::vector<Technology*>& queue = referenceWorld->players[0].CurrentResearch;
    queue = wanted;
    SetTechnologyProgress(*wanted[0], 0, wanted[0]->points * 0.999f);
    RebuildHeadWorld();
    auto isFinished = [&] { return MayUseTechnology(*wanted[0], 0, WorldHalf::Head); };
    while (referenceWorld->tick < 10000 && !isFinished()) Frames(1);
    ASSERT_EQ(queue, wanted) << "the screen hasn't heard of it";
    RequestLocalResearchUpdate();
    auto goesOn = [&] {
        const float before = GetProgress(*wanted[1], 0);
        RunTicks(100);
        return GetProgress(*wanted[1], 0) > before;
    };
    EXPECT_TRUE(goesOn());
    EXPECT_EQ(queue, std::vector{wanted[1]});
    // As in a game that was saved so.
    queue = wanted;
    RebuildHeadWorld();
    EXPECT_TRUE(goesOn());
}

TEST_F(OneGame, ASnapshotTakesBackWhatWasResearchedAfterIt) {
    Technology& technology = **std::ranges::find_if(
        Technologies.all, [](const Technology* one) { return one->points > 0 && GetProgress(*one, 0) == 0; });
    BitStream state;
    constexpr uint16_t OfOtherRules = 60000;
    for (uint16_t word : {OfOtherRules, uint16_t(1), uint16_t(0)}) state.WriteUInt16(word);
    state.WriteBit(false);
    WriteResearchState(state);
    SetTechnologyProgress(technology, 0, technology.points);
    ASSERT_TRUE(ReadResearchState(state));
    EXPECT_FALSE(IsTechnologyResearched(technology, 0));
}

}  // namespace
