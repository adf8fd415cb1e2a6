/*
 * Stages small situations on a real map and checks what a computer player's strategy makes of
 * them: plans, targets, production, research, alliances and the reserve. Some tests call one
 * decision directly on player 0's strategy, without running a frame, and read its records or the
 * head world. Others let the match run to a given tick and look at the reference world. Worlds,
 * relations and LocalPlayer are global, so a reserve is written into both worlds alike and
 * LocalPlayer is put back to -1. The last two tests do without the fixture, to compare two runs of
 * one seed and to play with the simulation thread.
 */
#include <thread>

#include <gmock/gmock.h>

#include "ai/groups/support_sizing.h"
#include "ai/plans/members.h"
#include "ai/steps.h"
#include "ai/strategy/enemies.h"
#include "ai/strategy/loading.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/research.h"
#include "ai/strategy/settings.h"
#include "ai/strategy/steps.h"
#include "ai_match.h"
#include "core/files/file.h"
#include "net/messages/reserve.h"
#include "net/messages/unit_creation.h"
#include "players/land/ownership_jobs.h"
#include "players/relation_changes.h"
#include "remote_wire.h"
#include "rules/technologies/registry.h"
#include "seams/leaders.h"
#include "seams/units.h"
#include "session/files/saved_games.h"
#include "session/network_frame.h"
#include "state/gate.h"
#include "state/relations.h"
#include "state/units/unit_group.h"
#include "units/orders/new_orders.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/units_on_map.h"
#include "world/nearest_ground.h"

using testing::ElementsAre;

namespace {

constexpr char MiddleSea[] = "Maps/middle_sea.txt";

UnitType* Type(const char* name) { return FindUnitTypeByName(name, true); }
Technology* Tech(const char* name) { return FindTechnologyByName(name, true); }

// A match that hasn't begun, in which all but the newest is known.
class Strategy : public testing::Test {
  protected:
    Strategy() : match(MiddleSea, 1, [](GameParameters& setup) { setup.TechLevel = 3; }) {}

    // In the reference world alone, so many kilometres east of Madrid.
    static Unit& Put(const char* type, int owner, float eastKm = 0) {
        const GlobePoint& madrid = FindCityByName("Madrid", true)->Position;
        Unit* unit = NewUnit(Type(type), owner, nullptr);
        // Kilometres are turned into map units: 312 km east adds 0.01 to mapX, and a negative
        // distance goes west.
        unit->Position.SetFromMapCoords(madrid.mapX + eastKm / 31200, madrid.mapY);
        // The position was written directly, so what is cached about the old place has to go
        // before anything asks where the unit stands.
        ResetPlaceCache(*unit);
        // Each record gets a sighting at the true place, so that no decision in a test turns on
        // scouting.
        for (VisibilityRecord& record : unit->Visibility) {
            record.ghost = true;
            record.vis = true;
            record.pos = unit->Position;
        }
        AddUnitToWorldList(*unit);
        return *unit;
    }
    // Membership is checked before the leader is chosen, so a unit that an earlier plan lists is
    // already gone from this one and can't lead it. The plan may end up without members.
    AIPlan& PlanFor(const char* composition, std::initializer_list<Unit*> members) {
        AIPlan& plan = AppendPlan(own, *FindAIGroupCompositionByName(composition), DefencePlan);
        plan.Members = members;
        CheckPlanMembership(own);
        ChooseLeader(plan);
        return plan;
    }
    // Gives the strategy as the text that a save holds. The file is closed before it is read back,
    // because buffered output might not have reached it yet.
    static std::string SavedStrategy(int player) {
        FileStruct file;
        file.Open("strategy.txt", "wb", true);
        WriteAIStrategy(PlayerTable[player], file);
        file.Close();
        std::vector<uint8_t> bytes;
        ReadWholeFile("strategy.txt", bytes);
        return {bytes.begin(), bytes.end()};
    }

    AIMatch match;
    // Has to stay below match: members are built in the order they are declared, and the strategy
    // exists only after match has loaded the game.
    AIStrategy& own = *GetStrategy(0);
};

}  // namespace

TEST_F(Strategy, AUnitBelongsToTheFirstPlanThatListsIt) {
    Unit& tank = Put("Tank", 0);
    // Both plans ask for the same tank. The first is complete before the second is formed, so the
    // second one loses it.
    AIPlan &first = PlanFor("TankGroup", {&tank}), &second = PlanFor("TankGroup", {&tank});
    EXPECT_EQ(GetPlan(tank), &first);
    EXPECT_TRUE(second.Members.empty());
    // Plan ids count downwards, so the plan appended next has the id below.
    EXPECT_EQ(second.ID, first.ID - 1);
    EXPECT_THAT(match.rules.Warnings(), testing::HasSubstr("already referenced by another plan"));
}

TEST_F(Strategy, OnlyGroupsThatDontStandYetAreAskedFor) {
    const AIGroupComposition& tanks = *FindAIGroupCompositionByName("TankGroup");
    const AISupportRow row{.limits = {.Min = 2, .Max = 5, .checks = {}}, .groups = {tanks.ownEntry}, .complements = {}};
    // The need is given in multiples of one group's worth, so the expected counts hold whatever
    // value the rules give a tank.
    const float group = CompositionSupportValue(0, tanks, 0);
    auto ask = [&](float groups, std::vector<AIPlan*> existing) {
        return SizeSupportGroups(row, {.player = 0, .need = {.strength = groups * group}}, existing).required.size();
    };
    AIPlan* whole = &PlanFor("TankGroup", {&Put("Tank", 0), &Put("Tank", 0)});
    AIPlan* halved = &PlanFor("TankGroup", {&Put("Tank", 0)});
    // With Min 2 and Max 5, no need at all still gives 2, a need of 3.5 groups is rounded up to 4,
    // and 50 groups are cut to 5.
    EXPECT_EQ(ask(0, {}), 2u);
    EXPECT_EQ(ask(3.5f, {}), 4u);
    EXPECT_EQ(ask(50, {}), 5u);
    // Three groups needed less the one that stands leave two. With a second plan standing one is
    // left, although that plan has a single tank where the first has two.
    EXPECT_EQ(ask(3, {whole}), 2u);
    EXPECT_EQ(ask(3, {whole, halved}), 1u);  // what the least sets give is not asked for again
}

TEST_F(Strategy, EachAttackerGetsOneTargetAndATakenTargetLosesItsAppeal) {
    SetRelation(0, 1, RelationWar, 0, false);
    Unit &guns = Put("Artillery", 1, 30), &lorries = Put("SupplyColumn", 1, 40);
    AIPlan &first = PlanFor("TankGroup", {&Put("Tank", 0)}), &second = PlanFor("TankGroup", {&Put("Tank", 0)});
    std::vector<TargetCandidate> candidates;
    // Gives four candidates, the lorries at 3 and the guns at 4 for each plan. The first plan
    // takes the guns; being taken, they are then worth less than 3 to the second, which gets the
    // lorries. The lorries are listed first, so the order of the list alone wouldn't give this
    // result.
    for (AIPlan* plan : {&first, &second})
        for (auto [target, score] : {std::pair{&lorries, 3.0f}, {&guns, 4.0f}})
            candidates.push_back({{.target = target, .attacker = plan->Leader, .plan = plan, .score = score}});
    SelectTargets(own, candidates);
    EXPECT_THAT(first.SecondaryCandidates, ElementsAre(testing::Field(&AITargetEntry::target, &guns)));
    EXPECT_THAT(second.SecondaryCandidates, ElementsAre(testing::Field(&AITargetEntry::target, &lorries)));
}

TEST_F(Strategy, AircraftLearnToKeepAwayFromWhatShootsThemDown) {
    // All stand on one line through Madrid: the plane 300 km west, the launcher at 0, its victim
    // 25 km east and the two targets 200 km to either side. The way to the eastern target leads
    // past the launcher, the way to the western one ends before it.
    Unit &plane = Put("AttackPlane", 0, -300), &sam = Put("MobileSam", 1), &victim = Put("AttackPlane", 0, 25);
    auto defencesTo = [&](const Unit& target) {
        return CountDefencesOnPath(own, plane, *plane.Type, target, ConventionalAttackKind, PlayerSet(1), nullptr,
                                   nullptr);
    };
    Unit &behind = Put("Tank", 1, 200), &before = Put("Tank", 1, -200);
    // Five kills at one place add up in a single zone, which then counts as five defences on a
    // path through it.
    for (int kill = 0; kill < 5; kill++) RecordDefenceKill(0, sam, victim);
    ASSERT_EQ(own.airDefenceZones.size(), 1u);
    EXPECT_EQ(defencesTo(behind), 5);
    EXPECT_EQ(defencesTo(before), 0);

    // With its power below zero the launcher is out of action, and after the update its kills no
    // longer weigh on the path.
    sam.power = -1;
    UpdateBlockedZones(own);
    EXPECT_EQ(defencesTo(behind), 0);
}

TEST_F(Strategy, WhatAnEnemyHasOrUsesChangesTheResearch) {
    // Having been seen once is not enough to make a condition active.
    NoteTechnologySeen(0, Tech("U_AttackPlane"));
    ProcessConditionQueues(own);
    EXPECT_TRUE(own.activeConditions.empty());
    // It stands on the bomber and the attack plane.
    NoteAttackedWith(0, Tech("U_StealthBomber"));
    ProcessConditionQueues(own);
    // One attack is enough: it gives a condition for the stealth bomber and for each of the two
    // technologies beneath it.
    EXPECT_EQ(own.activeConditions.size(), 3u);
}

TEST_F(Strategy, ALimitedAttackEndsAndBlockedPlayersAreNeverAttacked) {
    own.WasGlobalAttack = PlayerTable[0].AIDiplomacySuspended = true;
    auto attackers = [&] {
        // The job keeps its values between calls, so the flag is cleared to keep one outcome from
        // colouring the next.
        own.job.globalAttack = false;
        ChooseAttackMasks(own);
        return own.job.attackers;
    };
    // PlayerSet takes a player's number, so 1 and 2 together are 0b0110; blocking player 2 leaves
    // 0b0010.
    SetLimitedAttack(0, PlayerSet(1) | PlayerSet(2));
    ChangeBlockedAttack(0, PlayerSet(2), true);
    EXPECT_EQ(attackers().bits, 0b0010u);
    // By now the limited attack has run out, and choosing the masks also clears its set.
    referenceWorld->tick += 24001;
    EXPECT_EQ(attackers().bits, 0u);
    EXPECT_FALSE(own.LimitedAttackBitscale);

    // Heavy pollution makes targets of all the others, which would be 0b1110. Player 2 is still
    // blocked, so 0b1010 is left.
    CurrentMap->GlobalPollution = 0.9f;
    EXPECT_EQ(attackers().bits, 0b1010u);
    // A peace timer that lies ahead of the current tick overrules even that.
    referenceWorld->peaceTimer = referenceWorld->tick + 1;
    EXPECT_EQ(attackers().bits, 0u);
}

TEST_F(Strategy, InAWarOfConquestTheOthersUniteAgainstWhoeverHasTwiceTheAverage) {
    constexpr int Leader = 3;
    CurrentMap->Difficulty = 3;
    CurrentMap->ScoringMode = ScoringConquest;
    CurrentMap->AggressiveAISettings = true;
    CurrentMap->TimeToFullProductionAfterOccupation = 0;
    auto takeRegionOf = [](int loser) {
        // Takes the first region that the loser still owns; he must have one, as the search result
        // is used at once. The change is only queued, so it needs the frames that follow.
        QueueRegionOwnerChange((*std::ranges::find(CurrentMap->Regions, loser, &Region::Owner))->Index, Leader);
    };
    // CountAllies includes the player himself: three players on their own add up to 3, and an
    // alliance between two of them already gives 5.
    auto othersUnite = [] { return CountAllies(0) + CountAllies(1) + CountAllies(2) > 3; };
    takeRegionOf(0);
    takeRegionOf(1);  // half of all, of which a part doesn't count
    // The limits are ticks of the match, not durations. No alliance may come by tick 1500, or the
    // one expected later couldn't be put down to the third region.
    EXPECT_FALSE(AIMatch::RunUntil(othersUnite, 1500));
    takeRegionOf(2);
    EXPECT_TRUE(AIMatch::RunUntil(othersUnite, 3500));
    // The one is the leader himself, so nobody has sided with him.
    EXPECT_EQ(CountAllies(Leader), 1);
}

TEST_F(Strategy, AWantedTypeGoesFirstBehindItsProducerAndIsNotReplaced) {
    CurrentMap->Difficulty = 5;
    // The satellite can't be queued while its producer is missing, but the wish is kept for the
    // production rounds below.
    EXPECT_FALSE(RequestUnitType(own, *Type("SpySatellite"), nullptr));
    // The second round shows that a later choice neither replaces nor doubles what the first one
    // queued.
    for (int round = 0; round < 2; round++) ChooseProduction(own);
    const ConstructionQueue& queue = headWorld->players[0].Construction;
    ASSERT_EQ(queue.size(), 2u);
    EXPECT_EQ(queue.front().unitType, Type("Spaceport"));
    EXPECT_EQ(queue.back().unitType, Type("SpySatellite"));
    // Only a tenth of the price is still to be paid, 10 out of 100.
    EXPECT_NEAR(queue.back().remainingCost, queue.back().totalCost / 10, 0.01f);
}

TEST_F(Strategy, NobodyThinksWhileTheOwnersOfTheMapChange) {
    AIMatch::RunTo(50);
    {
        // The world goes on ticking while the gate is held. The computer players think on this
        // same thread, so they have to skip their turns; if they waited for the gate, RunTo would
        // never return.
        ExclusiveAIGate gate;
        AIMatch::RunTo(600);
        EXPECT_TRUE(referenceWorld->players[0].CurrentResearch.empty());
    }
    // The gate went with its scope. That research now begins shows that the gate had held it back.
    EXPECT_TRUE(AIMatch::RunUntil([] { return !referenceWorld->players[0].CurrentResearch.empty(); }, 1200));
}

TEST_F(Strategy, AHumansReserveIsPlacedWhenItHasWaitedTooLong) {
    LocalPlayer = 0;
    PlayerTable[0].AI = false;
    CurrentMap->TimeToAutoDeploy = 200;
    // An entry holds the type, the number and the tick since which it has waited. Both worlds get
    // the same reserve, as they have to agree on what a player owns.
    for (WorldState* world : {referenceWorld, headWorld})
        world->players[0].AvailableUnits = {{Type("Tank"), 2, 0}, {Type("Frigate"), 1, 0}, {Type("Fighter"), 1, 0}};
    auto onMap = [] {
        return std::ranges::count(referenceWorld->units, 0, [](auto& node) { return node.unit->Owner; });
    };
    // The two looks lie on either side of the 200 ticks: nothing at 150, then two tanks and the
    // frigate at 350.
    AIMatch::RunTo(150);
    EXPECT_EQ(onMap(), 0);
    AIMatch::RunTo(350);
    EXPECT_EQ(onMap(), 3);
    for (const UnitNode& node : referenceWorld->units)
        EXPECT_TRUE(node.unit->Owner != 0 || GetTerritoryOwner(*node.unit) == 0) << node.unit->Type->Name;
    // What finds no place stays the player's, and waits anew.
    const UnitTypeCountList& left = referenceWorld->players[0].AvailableUnits;
    ASSERT_EQ(left.size(), 1u);
    EXPECT_EQ(left[0].type, Type("Fighter"));
    EXPECT_GT(left[0].tick, 200);
    // The base is made without aircraft of its own, so that a guest aboard it points to the
    // reserve. The unit only serves as a pattern for the request and is freed here.
    Unit* base = NewUnit(Type("AirBase"), 0, nullptr, {.refill = false});
    base->Position = FindCityByName("Madrid", true)->Position;
    RequestCreate(*base, nullptr, false);
    FreeUnit(base);
    auto isAboard = [](const UnitNode& node) {
        return node.unit->Type == Type("AirBase") && !node.unit->Hosted.empty();
    };
    EXPECT_TRUE(AIMatch::RunUntil([&] { return std::ranges::any_of(referenceWorld->units, isAboard); }, 600));
    // This is a reference into the reference world, so it shows the reserve as it is now.
    EXPECT_TRUE(left.empty());
    LocalPlayer = -1;
}

TEST_F(Strategy, UnitsThatAGuestLeavesInReserveDontDeployOnTopOfEachOther) {
    constexpr int HostSide = 0, GuestSide = 1, Silos = 8;
    CurrentMap->TimeToAutoDeploy = 1;
    AIMatch::RunTo(10);
    for (WorldState* world : {referenceWorld, headWorld})
        world->players[GuestSide].AvailableUnits = {{Type("MissileSilo"), Silos, 0}};
    // In his program no answer has come before the last one is asked for.
    RemoteWire& wire = ConnectWire(HostSide, GuestSide, true);
    // The head world is taken away while the guest asks, so all eight places have to be found
    // without seeing any silo that was asked for before.
    WorldState* const head = std::exchange(headWorld, nullptr);
    LocalPlayer = GuestSide;
    AutoDeployReserve();
    LocalPlayer = -1;
    headWorld = head;
    // The messages are moved out before the wire is connected anew, this time for the host, who
    // then answers them one by one.
    const std::vector<std::string> asked = std::move(wire.sent);
    ConnectWire(HostSide, GuestSide);
    for (const std::string& message : asked) Receive(message, WirePeer);

    std::vector<GlobePoint> places;
    for (const UnitNode& node : headWorld->units)
        if (node.unit->Type == Type("MissileSilo") && node.unit->Owner == GuestSide)
            places.push_back(node.unit->Position);
    EXPECT_EQ(std::ssize(places), Silos);
    // The address check leaves out a silo compared with itself, whose distance would be 0.
    for (const GlobePoint& one : places)
        for (const GlobePoint& other : places)
            EXPECT_TRUE(&one == &other ||
                        one.DistanceKmToMapCoords(other.mapX, other.mapY) >= CurrentMap->MIN_POSITIONING_DISTANCE)
                << one.DistanceKmToMapCoords(other.mapX, other.mapY);
}

TEST_F(Strategy, ANavalBaseThatIsLeftInReserveDeploysByTheSea) {
    UnitType& base = *Type("NavalBase");
    CurrentMap->TimeToAutoDeploy = 1;
    AIMatch::RunTo(10);
    for (WorldState* world : {referenceWorld, headWorld}) world->players[3].AvailableUnits = {{&base, 6, 0}};
    // AutoDeployReserve works for LocalPlayer, so player 3 takes that part just for the call.
    LocalPlayer = 3;
    AutoDeployReserve();
    LocalPlayer = -1;
    AIMatch::RunTo(30);
    const RasterReader sea = CurrentMap->BaseWaterRaster.Read();
    int deployed = 0;
    for (const UnitNode& node : headWorld->units) {
        if (node.unit->Type != &base || node.unit->Owner != 3) continue;
        const GlobePoint& place = node.unit->Position;
        const Vec2 here{place.mapX, place.mapY};
        // By the sea means that the nearest water is closer than the base's own
        // ProductionPlacementRadius.
        const std::optional<Vec2> water = FindNearestWaterPoint(*sea, here, here);
        ASSERT_TRUE(water);
        EXPECT_LT(place.DistanceKmToMapCoords(water->x, water->y), base.ProductionPlacementRadius);
        deployed++;
    }
    EXPECT_EQ(deployed, 6);
}

TEST_F(Strategy, AllThatItRemembersSurvivesASaveAndPlayGoesOn) {
    AIMatch::RunTo(6000);
    SetForcedDefenceRegion(0, 1, false);
    ChangeBlockedInvasion(0, PlayerSet(3), true);
    // Set by hand, because 6000 ticks of play needn't have filled these records, and untouched
    // ones would prove little after the load.
    own.AttackInfo[2] = {true, 5, 24005, 1.5f, 2.5f};
    own.WartimeEconomy = {true, 7, PlayerSet(1), 3, 1, 9};
    own.ApprovedForInvasion = {{2, 1, 4}};
    own.activeConditions = {1, 4};
    SetPriorityTarget(own, 4096, 77);
    RecordDefenceKill(0, Put("MobileSam", 1), Put("AttackPlane", 0, 25));
    const std::string before = SavedStrategy(0);
    // Makes sure that there is something to lose: two empty texts would be equal as well.
    ASSERT_THAT(before, testing::AllOf(testing::HasSubstr("Block "), testing::HasSubstr("Deployment")));

    WriteWorldText("world.txt");
    match.LoadSave("world.txt");
    // The player is looked up anew in PlayerTable, so this writes the strategy that was loaded.
    EXPECT_EQ(SavedStrategy(0), before);

    const size_t units = referenceWorld->units.size();
    // Equal text doesn't show that the loaded strategy can act, so play goes on until there are at
    // least five more units.
    EXPECT_TRUE(AIMatch::RunUntil([&] { return referenceWorld->units.size() > units + 4; }, 15000));
    EXPECT_EQ(match.rules.Warnings(), "");
}

TEST(AIMatches, EverybodyResearchesBuildsAndDeploysWithoutPauseAndTheSameSeedGivesTheSameMatch) {
    auto play = [] {
        AIMatch match;
        std::array<int, 4> idleFrames{};
        int frames = 0;
        // The first 500 ticks aren't counted, to leave time for the first choices.
        for (AIMatch::RunTo(500); referenceWorld->tick < 15000; frames++) {
            AIMatch::Frame();
            for (int player = 0; player < PlayerCount; player++) {
                const PlayerWorldState& state = headWorld->players[player];
                // A frame is idle when either queue is empty, and the condition adds 1 or 0.
                idleFrames[player] += state.Construction.empty() || state.CurrentResearch.empty();
            }
        }
        for (int player = 0; player < PlayerCount; player++) {
            // Of 10000 frames, for instance, fewer than 2000 may be idle.
            EXPECT_LT(idleFrames[player], frames / 5) << player;
            EXPECT_GE(std::ranges::count_if(GetStrategy(player)->Plans, [](auto& plan) { return plan->Leader; }), 3)
                << player;
        }
        EXPECT_EQ(match.rules.Warnings(), "");
        return HeadlessGame::Fingerprint(*referenceWorld);
    };
    // Each call begins and ends a match of its own, so equal fingerprints also show that the first
    // leaves nothing behind that changes the second.
    EXPECT_EQ(play(), play());
}

// The threads as the game has them, left again at all kinds of moments.
TEST(AIMatches, TheThreadsPlayAndCanBeStoppedAtAnyTime) {
    AIMatch match;
    auto everybodyHasUnits = [] {
        PlayerSet owners;
        for (const UnitNode& node : referenceWorld->units) owners.Add(node.unit->Owner);
        return owners == GetActivePlayerMask();
    };
    // As a click does it, while the followers' orders are read.
    auto stopAGroup = [] {
        // Stops at most one group, and only at each hundredth UITick, so that most orders are left
        // to run.
        for (const UnitNode& node : referenceWorld->units)
            if (const UnitGroup* group = node.unit->Group; group && group->leader == node.unit && UITick % 100 == 0)
                return CancelOrders(*node.unit, true);
    };
    // Plays at least 20 rounds and then on until each active player owns a unit; the tick limit
    // fails a match in which that doesn't happen.
    for (int round = 0; round < 20 || !everybodyHasUnits(); round++) {
        ASSERT_LT(referenceWorld->tick, 30000);
        ResetSimulationPacing();
        StartSimulationThread();
        // Rounds last 100, 117, 134 ticks and so on, so the thread is stopped at ever different
        // points of its work.
        for (const int64_t end = referenceWorld->tick + 100 + 17 * round; referenceWorld->tick < end;) {
            UITick++;
            ProcessNetworkFrame();
            stopAGroup();
            StepReferenceWorld();
            std::this_thread::yield();
        }
        StopSimulationThread();
    }
    EXPECT_EQ(match.rules.Warnings(), "");
}
