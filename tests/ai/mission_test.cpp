#include "ai/diplomacy/offer_outcomes.h"
#include "ai/diplomacy/offer_values.h"
#include "ai/missions/demand.h"
#include "ai/missions/distribution.h"
#include "ai/missions/invasion.h"
#include "ai/missions/planning.h"
#include "ai/missions/priority.h"
#include "ai/plans/relocation.h"
#include "ai/strategy/settings.h"
#include "ai/strategy/war_assessment.h"
#include "net/message_queue.h"
#include "net/messages/diplomacy.h"
#include "net/messages/unit_settings.h"
#include "players/land/ownership_jobs.h"
#include "players/offers.h"
#include "players/relation_changes.h"
#include "session/host_change.h"
#include "staged_forces.h"
#include "state/relations.h"
#include "state/units/unit_lookup.h"
#include "units/combat/weapon_choice.h"
#include "units/unit_place.h"

namespace {

class Missions : public StagedForces {
  protected:
    static Region& RegionOf(const char* city) { return *GetRegionByIndex(Town(city).RegionIndex); }

    // One planning cycle up to the force allocation.
    static void Survey(AIMissionSet& set, int player, PlayerSet enemies) {
        LetPass(600);  // until the regions know who has entered them
        set.TargetMask = set.HostileMask = enemies;
        BuildUnitTrees(Strategy(player));
        EnumerateRegionMissions(set, Strategy(player));
        FreeUnitTrees(Strategy(player));
        AllocateMissionForces(set, Strategy(player));
    }

    static AIRegionMission* Find(const AIMissionSet& set, const char* city) {
        for (AIRegionMission* mission : ListMissions(set))
            if (mission->Region == &RegionOf(city)) return mission;
        return nullptr;
    }

    static bool IsInOnePlanAtMost(int player) {
        std::vector<Unit*> members;
        for (const auto& plan : Strategy(player).Plans) Append(members, plan->Members);
        std::ranges::sort(members);
        return std::ranges::adjacent_find(members) == members.end();
    }

    // Ships that nobody waits for would be sold.
    static void DeliverWantedShip(int player) {
        if (!Strategy(player).wantedCarriers.empty() &&
            !HasUnitTypeWithCount(referenceWorld->players[player].AvailableUnits, &Type("LandingShip")))
            Stock(player, "LandingShip", 1);
    }

    static bool RunUntil(const std::function<bool()>& done, int ticks) {
        return AIMatch::RunUntil(
            [&] {
                EXPECT_TRUE(IsInOnePlanAtMost(Gallia));
                DeliverWantedShip(Gallia);
                return done();
            },
            referenceWorld->tick + ticks);
    }

    // Gallia alone acts.
    static void Attack(Nation victim) {
        GoToWar(Gallia, victim);
        for (Nation other : {Adria, Anatolia, NileLeague}) PlayerTable[other].Suspended = true;
    }

    static void GuardTheCoast() {
        for (Nation other : {Adria, Anatolia, NileLeague}) PlayerTable[other].Suspended = true;
        for (const char* city : {"Marseille", "Marseille", "Marseille", "Marseille", "Lyon", "Lyon"})
            Form(Gallia, "TankGroup", {"Tank"}, At(city));
    }

    // What Gallia demands of a person whose tanks stand in its land.
    static OfferRef AwaitDemandOfIntruders(int tanks) {
        GuardTheCoast();
        CurrentMap->ScoringMode = ScoringConquest;  // without a global war
        PlayerTable[Adria].AI = PlayerTable[Gallia].AIDiplomacySuspended = false;
        for (int i = 0; i < tanks; i++) Put(Adria, "Tank", At("Marseille"));
        RunUntil([] { return bool(FindOpenOfferBetween(Gallia, Adria)); }, 1000);
        return FindOpenOfferBetween(Gallia, Adria);
    }

    // Gallia's demand of a person who has refused a treaty before, and may be attacked for that.
    static OfferRef AwaitDemandForLand() {
        for (Nation other : {Adria, Anatolia, NileLeague}) PlayerTable[other].Suspended = true;
        CurrentMap->ScoringMode = ScoringConquest;  // without a global war
        PlayerTable[Adria].AI = PlayerTable[Gallia].AIDiplomacySuspended = false;
        DiplomaticOffer treaty = MakeOffer(Gallia, Adria, {{OfferPeaceTreaty, 9000}}, {{OfferPeaceTreaty, 9000}});
        treaty.AllowsAttackIfRejected = ApproveMissions;
        SubmitOffer(treaty, SubmitNewOffer);
        SubmitOffer(*FindOfferFromTo(Gallia, Adria), DeclineOffer);
        Put(Adria, "Infantry", At("Milan"));
        for (int i = 0; i < 10; i++) Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Marseille"));
        RunUntil([] { return FindOfferRequesting(OfferTerritory, Gallia, Adria) || IsAtWarWith(Gallia, Adria); }, 5000);
        return FindOfferRequesting(OfferTerritory, Gallia, Adria);
    }
};

TEST_F(Missions, AreRankedByKindReachNeedAndWeight) {
    struct Rank {
        MissionKind kind;
        bool reachable;
        float needed, weight;
    };
    const Rank descending[] = {
        {DefendMission, true, 4, 0.5f},  {InvadeMission, true, 4, 0.1f},  {DefendMission, true, 9, 0.001f},
        {DefendMission, true, -1, 0.9f}, {InvadeMission, false, 9, 0.9f}, {GuardMission, true, 1, 0.2f},
        {AttackMission, true, 1, 0.1f},  {AttackMission, true, 5, 0.9f},  {GuardMission, false, 9, 0.9f},
        {AttackMission, false, 0, 0.9f},
    };
    std::vector<AIRegionMission> missions;
    for (const Rank& rank : descending) {
        AIRegionMission& mission = missions.emplace_back();
        mission.Kind = rank.kind;
        mission.Reachable = rank.reachable;
        mission.NeededStrength[0] = rank.needed;
        mission.Weight = rank.weight;
    }
    for (size_t a = 0; a < missions.size(); a++)
        for (size_t b = 0; b < missions.size(); b++)
            EXPECT_EQ(CompareMissionPriority(missions[a], 0, missions[b]), a < b) << a << " against " << b;
}

TEST_F(Missions, ConcernTheOwnSideOfABorder) {
    const auto front = [](int player, int other) {
        std::vector<Region*> regions;
        CurrentMap->CollectFrontRegionsOfPlayers(player, other, regions);
        std::vector<std::string> names;
        for (const Region* region : regions) names.push_back(region->Name);
        return names;
    };
    EXPECT_EQ(front(Gallia, Adria), std::vector<std::string>{"France"});
    EXPECT_EQ(front(Adria, Gallia), std::vector<std::string>{"Italy"});
}

TEST_F(Missions, FollowFromBordersAndIntrudersAndTheFightsComeFirst) {
    StopThinking();
    GoToWar(Gallia, Adria);
    AIPlan& garrison = Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Paris"));
    garrison.Region = RegionOf("Paris").Index;
    Unit& recruit = Put(Gallia, "Tank", At("Paris"));  // for the groups that are wanted
    Unit& intruder = Put(Adria, "Tank", At("Marseille"));
    for (int i = 0; i < 8; i++) Put(Adria, "Tank", At("Milan"));
    AIMissionSet set;
    Survey(set, Gallia, PlayerSet(Adria));

    const AIRegionMission *france = Find(set, "Paris"), *iberia = Find(set, "Madrid"), *italy = Find(set, "Rome");
    ASSERT_TRUE(france && iberia && italy);
    EXPECT_EQ(france->Kind, DefendMission);
    EXPECT_EQ(iberia->Kind, GuardMission);
    EXPECT_EQ(italy->Kind, AttackMission);
    EXPECT_FALSE(Find(set, "Cairo"));
    EXPECT_EQ(france->Opponent, Adria);
    EXPECT_EQ(france->EnemySide.MainForce(), std::vector{&intruder});
    EXPECT_EQ(france->EnemySide.NearbyUnits.size(), 8u);
    EXPECT_EQ(france->OwnSide.MainForce().size(), 3u);
    EXPECT_EQ(france->PresentPlans, std::vector{&garrison});
    EXPECT_EQ(italy->OwnSide.NearbyUnits, std::vector{&recruit});  // the others are needed at home
    EXPECT_NEAR(france->KeepRatio, 3 / 1.1f, 0.1f);

    std::vector<DemandList> byRegion(2);
    DemandList global;
    CollectCompositionDemand(set, {france->Region, iberia->Region}, byRegion, global);
    EXPECT_FALSE(byRegion[0].empty());
    EXPECT_TRUE(byRegion[1].empty());
    EXPECT_EQ(global.size(), 1u);  // the group that is wanted most

    RegionOf("Paris").Owner = Adria;
    PruneAfterOwnerChange(set, Gallia);
    EXPECT_TRUE(set.DefendMissions.empty());
    EXPECT_EQ(Find(set, "Madrid"), iberia);
}

TEST_F(Missions, SilosGiveAnEdgeAndWhoHasNoneHoldsItsWarheadsBack) {
    CurrentMap->AggressiveAISettings = false;
    GoToWar(Gallia, Adria);
    for (const char* city : {"Madrid", "Barcelona", "Toulouse", "Paris"})
        Form(Gallia, "Silo", {"MissileSilo"}, At(city));
    auto has = [](int player, int other) { return Strategy(player).GetMissionSet().NuclearEdgeMask.Has(other); };
    auto isReady = [](int player) { return NuclearNeedsMet(Strategy(player).GetMissionSet(), Strategy(player)); };
    EXPECT_TRUE(RunUntil([&] { return has(Gallia, Adria) && !isReady(Adria); }, 10000));
    EXPECT_TRUE(isReady(Gallia));
    EXPECT_FALSE(has(Adria, Gallia));
}

TEST_F(Missions, NobodyInvadesThoseWhoseSilosHeCannotAnswer) {
    for (const char* city : {"Madrid", "Barcelona", "Toulouse", "Paris"})
        Form(Gallia, "Silo", {"MissileSilo"}, At(city));
    for (const char* city : {"Madrid", "Algiers"}) SetForcedInvasionRegion(Adria, RegionOf(city).Index, false);
    auto invades = [](int other) { return Strategy(Adria).GetMissionSet().HostileMask.Has(other); };
    EXPECT_TRUE(RunUntil([&] { return invades(NileLeague) && !invades(Gallia); }, 10000));
}

TEST_F(Missions, WhoHasStealthBombersIsInvadedByThoseWithSilos) {
    for (const char* city : {"Madrid", "Barcelona", "Toulouse", "Paris"})
        Form(Gallia, "AirField", {"AirBase"}, At(city));
    Form(Adria, "Silo", {"MissileSilo"}, At("Rome"));
    SetForcedInvasionRegion(Adria, RegionOf("Madrid").Index, false);
    AIMatch::RunTo(referenceWorld->tick + 5000);
    EXPECT_TRUE(Strategy(Adria).GetMissionSet().HostileMask.Has(Gallia));
}

TEST_F(Missions, ARegionThatMustBeDefendedButIsLostHasOneMission) {
    StopThinking();
    Strategy(Gallia).ForcedDefenceRegion = {RegionOf("Rome").Index};
    AIMissionSet set;
    Survey(set, Gallia, PlayerSet(Adria));
    EXPECT_EQ(std::ranges::count(ListMissions(set), &RegionOf("Rome"), &AIRegionMission::Region), 1);
    EXPECT_EQ(Find(set, "Rome")->Kind, GuardMission);
}

TEST_F(Missions, AGroupThatGuardsACityIsNotCalledToTheNext) {
    StopThinking();
    GoToWar(Gallia, Adria);
    AIPlan& guard = Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Paris"));
    for (const char* city : {"Bordeaux", "Toulouse", "Marseille", "Lyon"}) Put(Adria, "Infantry", At(city));
    AIMissionSet set;
    Survey(set, Gallia, PlayerSet(Adria));
    EXPECT_EQ(Find(set, "Paris")->Kind, DefendMission);
    EXPECT_EQ(guard.MissionDestination.City, &Town("Paris"));
}

TEST_F(Missions, AGroupThatIsCalledAwayGetsThereBeforePlansAreMadeAnew) {
    StopThinking();
    GoToWar(Gallia, Adria);
    AIPlan& group = Form(Gallia, "TankGroup", {"Tank"}, At("Madrid"));
    Put(Adria, "Infantry", At("Toulouse"));
    AIMissionSet set;
    Survey(set, Gallia, PlayerSet(Adria));
    Strategy(Gallia).replanRequested = false;
    UnitTypeCountList noReserve;
    std::vector<Unit*> freeUnits;
    AssignPlansToMissions(set, Strategy(Gallia), noReserve, freeUnits);
    EXPECT_EQ(group.Region, RegionOf("Paris").Index);
    EXPECT_FALSE(Strategy(Gallia).replanRequested);
}

TEST_F(Missions, ForcesAreSpreadSoThatEveryCityHasOneAndNoWaysCross) {
    StopThinking();
    std::vector<const AIPlan*> plans;
    std::vector<Unit*> leaders;
    for (const char* city : {"Seville", "Paris", "Barcelona"}) {
        plans.push_back(&Form(Gallia, "TankGroup", {"Tank"}, At(city)));
        leaders.push_back(plans.back()->Leader);
    }
    DistributeForces({{Town("Lyon").CityUnit.reference, 3},
                      {Town("Madrid").CityUnit.reference, 2},
                      {Town("Barcelona").CityUnit.reference, 1}},
                     leaders, {});
    const float radius = Type("Tank").OccupationRadius;
    EXPECT_LE(Town("Madrid").GetRangeDistanceTo(plans[0]->SpecificPoint), radius);
    EXPECT_LE(Town("Lyon").GetRangeDistanceTo(plans[1]->SpecificPoint), radius);
    EXPECT_FALSE(plans[2]->SpecificDestination);
}

TEST_F(Missions, IntrudersAreHuntedDownWithForcesFromTheReserve) {
    Attack(Adria);
    Stock(Gallia, "Tank", 8);
    const uint32_t intruder = Put(Adria, "Infantry", At("Toulouse")).UID;
    EXPECT_TRUE(RunUntil([&] { return !FindUnitByUID(intruder) || !IsAlive(*FindUnitByUID(intruder)); }, 20000));
    EXPECT_EQ(match.rules.Warnings(), "");
}

TEST_F(Missions, AWeakNeighbourIsInvadedAndLosesItsRegion) {
    CurrentMap->OccupationThreshold = 0.51f;
    Attack(Adria);
    Put(Adria, "Infantry", At("Milan"));
    for (int i = 0; i < 10; i++) Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Marseille"));
    EXPECT_TRUE(RunUntil([] { return RegionOf("Rome").Owner == Gallia; }, 100000));
    EXPECT_EQ(match.rules.Warnings(), "");
}

// Who would else call his troops back to defend him.
TEST_F(Missions, AnInvasionGoesOnUnderANewHost) {
    Attack(Adria);
    for (const City* city : RegionOf("Rome").Cities) Form(Gallia, "TankGroup", {"Tank", "Tank"}, city->Position);
    Put(Adria, "Infantry", At("Madrid"));
    ApplyDueMessages();
    BitStream snapshot;
    WriteGameSnapshot(snapshot);
    ResetWorldToEmpty();
    ASSERT_TRUE(ReadGameSnapshot(snapshot));
    Session.AllowedTick = referenceWorld->tick;
    ChangeHost(GetOwnPeerId());
    EXPECT_TRUE(RunUntil([] { return RegionOf("Rome").Owner == Gallia; }, 12000));
}

TEST_F(Missions, NewTroopsForAnInvasionStartAtHome) {
    StopThinking();
    GoToWar(Gallia, Adria);
    for (const char* city : {"Milan", "Rome", "Naples"}) Put(Adria, "Infantry", At(city));
    Strategy(Gallia).ForcedInvasionRegion = {RegionOf("Rome").Index};
    Stock(Gallia, "Tank", 20);
    AIMissionSet set;
    Survey(set, Gallia, PlayerSet(Adria));
    ASSERT_EQ(Find(set, "Rome")->Kind, InvadeMission);
    UnitTypeCountList reserve = StateOf(Gallia).AvailableUnits;
    std::vector<Unit*> freeUnits;
    AssignPlansToMissions(set, Strategy(Gallia), reserve, freeUnits);
    LetPass(30);
    const std::vector<Unit*> troops = ListUnitsOf(Gallia);
    EXPECT_FALSE(troops.empty());
    for (const Unit* unit : troops) EXPECT_EQ(GetTerritoryOwner(*unit), Gallia);
}

TEST_F(Missions, APartnerKeepsTheRegionThatHeTookFromTheCommonEnemy) {
    Attack(Adria);
    ChangeRelation(Gallia, Anatolia, RelationPartnership, 0);
    Put(Adria, "Infantry", At("Milan"));
    for (int i = 0; i < 10; i++) Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Marseille"));
    auto hasEntered = [] {
        return std::ranges::any_of(Strategy(Gallia).GetMissionSet().InvadeMissions,
                                   [](const auto& invasion) { return !invasion->OwnSide.MainForce().empty(); });
    };
    ASSERT_TRUE(RunUntil(hasEntered, 100000));
    QueueRegionOwnerChange(RegionOf("Rome").Index, Anatolia);
    ASSERT_TRUE(RunUntil([] { return RegionOf("Rome").Owner == Anatolia; }, 100));
    EXPECT_FALSE(RunUntil([] { return !IsAlliedWith(Gallia, Anatolia); }, 6000));
}

TEST_F(Missions, APartnershipEndsAnInvasionThatWasDecidedBefore) {
    for (Nation other : {Adria, Anatolia, NileLeague}) PlayerTable[other].Suspended = true;
    Put(Adria, "Infantry", At("Milan"));
    for (int i = 0; i < 10; i++) Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Marseille"));
    ASSERT_TRUE(RunUntil([] { return IsRegionApproved(Strategy(Gallia), RegionOf("Rome").Index); }, 1000));
    ChangeRelation(Gallia, Adria, RelationPartnership, 0);
    ASSERT_TRUE(RunUntil([] { return IsAlliedWith(Gallia, Adria); }, 100));
    EXPECT_FALSE(RunUntil([] { return !IsAlliedWith(Gallia, Adria); }, 6000));
}

TEST_F(Missions, ACityIsSparedWhenItsOwnerBecomesAPartnerBeforeTheStrike) {
    Attack(Adria);
    ChangeRelation(Gallia, Anatolia, RelationPartnership, 0);
    for (WorldState* world : {referenceWorld, headWorld})
        world->players[Gallia].AvailableMissiles = {{FindMissileTypeByName("IntercontinentalMissile", true), 1}};
    AIPlan& silo = Form(Gallia, "Silo", {"MissileSilo"}, At("Madrid"));
    ASSERT_TRUE(HasUsableWeapon(*silo.Leader, true));
    silo.ChosenTargets = {
        {.target = GetCityUnit(Town("Rome")), .attacker = silo.Leader, .score = 1, .flags = NuclearAttackKind}};
    Strategy(Gallia).job.phase = AIStrategyJob::PlanUpdate;
    for (WorldState* world : {headWorld, referenceWorld}) {
        const WorldScope scope(world);
        SetRelation(Adria, Anatolia, RelationPartnership, 0, false);
        ASSERT_TRUE(IsAlliedWith(Gallia, Adria));
    }
    EXPECT_FALSE(RunUntil([&] { return HasOrderOfKind(*silo.Leader, otAttack); }, 300));
}

// Between partners of a partner there is no cease-fire that holds them back.
TEST_F(Missions, AUnitIsSparedWhenItsOwnerBecomesAPartnerWhileItIsHunted) {
    Attack(Adria);
    ChangeRelation(Gallia, Anatolia, RelationPartnership, 0);
    GlobePoint nearby;
    nearby.SetFromMapCoords(At("Marseille").mapX + 0.0015f, At("Marseille").mapY - 0.001f);
    const Unit& gun = Put(Adria, "Artillery", nearby);
    ASSERT_TRUE(RunUntil([] { return Strategy(Gallia).nextPlanningTick > referenceWorld->tick + 1000; }, 1000));
    AIPlan& tanks = Form(Gallia, "TankGroup", {"Tank"}, At("Marseille"));
    tanks.MissionDestination = {.Region = -1, .TargetUID = gun.UID};
    ASSERT_TRUE(RunUntil([&] { return HasOrderOfKind(*tanks.Leader, otAttack, &gun); }, 300));
    SetPriorityTarget(Strategy(Gallia), gun.UID, referenceWorld->tick);
    ChangeRelation(Adria, Anatolia, RelationPartnership, 0);
    ASSERT_TRUE(RunUntil([] { return IsAlliedWith(Gallia, Adria); }, 100));
    EXPECT_FALSE(RunUntil([] { return !IsAlliedWith(Gallia, Adria); }, 4000));
}

TEST_F(Missions, APartnerWhoStationsTroopsIsNeitherAttackedNorFledFrom) {
    GuardTheCoast();
    for (int i = 0; i < 10; i++) Put(Adria, "Tank", At("Rome"));  // who is weaker is no rival
    ChangeRelation(Gallia, Adria, RelationPartnership, 0);
    ASSERT_TRUE(RunUntil([] { return IsAlliedWith(Gallia, Adria); }, 100));
    for (int more : {5, 7}) {
        for (int i = 0; i < more; i++) Put(Adria, "Tank", At("Marseille"));
        EXPECT_FALSE(RunUntil([] { return !IsAlliedWith(Gallia, Adria); }, 6000));
        for (const Unit* unit : ListUnitsOf(Gallia)) EXPECT_EQ(GetRegionIndex(*unit), RegionOf("Paris").Index);
    }
}

TEST_F(Missions, AnIntruderHasTimeToAnswerTheDemandToLeave) {
    Form(Gallia, "Raiders", {"Commandos"}, At("Paris"));  // who may attack in peace
    ASSERT_TRUE(AwaitDemandOfIntruders(5));
    auto isAtWar = [] { return IsAtWarWith(Gallia, Adria); };
    EXPECT_FALSE(RunUntil(isAtWar, 5000));
    EXPECT_TRUE(RunUntil(isAtWar, 1000));
}

// Or he would come again for the next reward.
TEST_F(Missions, NobodyPaysAnIntruderForLeaving) {
    ASSERT_TRUE(AwaitDemandOfIntruders(5));
    WarAssessment assessment;
    ASSERT_TRUE(AssessWar(assessment, Gallia, Adria, true, true));
    assessment.engaged = true;
    assessment.advantage = 0.8f;
    assessment.keyRegion = RegionOf("Rome").Index;
    EXPECT_NEAR(ValueOfferItem(assessment, OfferWithdrawForces, -1, Adria, Gallia, true), 0, 1);
}

TEST_F(Missions, OnlyCommandosStrikeThoseWhoAreAtPeace) {
    GuardTheCoast();
    CurrentMap->ScoringMode = ScoringConquest;  // without a global war
    PlayerTable[Gallia].AIDiplomacySuspended = false;
    auto offMarseille = [](float km) {
        GlobePoint sea;
        sea.SetFromMapCoords(At("Marseille").mapX, At("Marseille").mapY + km / 20480);
        return sea;
    };
    Put(Adria, "Frigate", offMarseille(100));
    Form(Gallia, "BoatFlotilla", {"MissileBoat"}, offMarseille(60));
    Unit& truck = Put(Adria, "RadarTruck", At("Milan"));
    truck.Visibility[Gallia].ghost = true;
    truck.Visibility[Gallia].pos = truck.Position;
    const AIPlan& raiders = Form(Gallia, "Raiders", {"Commandos"}, At("Marseille"));
    EXPECT_TRUE(RunUntil([&] { return HasOrderOfKind(*raiders.Leader, otAttack, &truck); }, 3000));
    EXPECT_FALSE(RunUntil([] { return IsAtWarWith(Gallia, Adria); }, 5000));
}

TEST_F(Missions, WhoAgreesToLeaveIsNotAttackedBeforeHisTroopsCanTurnRound) {
    const OfferRef demand = AwaitDemandOfIntruders(2);
    ASSERT_TRUE(demand && demand->RequestsItem(OfferWithdrawForces));
    SubmitOffer(*demand, AcceptOffer);
    ASSERT_TRUE(RunUntil([] { return !FindOfferFromTo(Gallia, Adria); }, 100));
    GetAIDiplomacy(Gallia)->Step();  // its next decision may come at once
    EXPECT_FALSE(RunUntil([] { return IsAtWarWith(Gallia, Adria); }, 600));
}

// For a while. Then he is asked again, though he has refused before.
TEST_F(Missions, WhoPaysForHisTroopsToStayIsLeftInPeace) {
    CurrentMap->CeasefireTimeout = 6000;
    const OfferRef demand = AwaitDemandOfIntruders(2);
    ASSERT_TRUE(demand);
    DiplomaticOffer answer = MakeCounterOffer(*demand);
    answer.Offers = {{OfferContributions, 5}};
    answer.ForcedAccept = true;
    SubmitOffer(*demand, CounterOffer);
    SubmitOffer(answer, SubmitNewOffer);
    ASSERT_TRUE(RunUntil([] { return !FindOfferFromTo(Adria, Gallia); }, 100));
    const int64_t agreed = referenceWorld->tick;
    EXPECT_TRUE(RunUntil([] { return IsAtWarWith(Gallia, Adria) || FindOfferFromTo(Gallia, Adria); }, 12000));
    EXPECT_GT(referenceWorld->tick, agreed + CurrentMap->CeasefireTimeout - 100);
    EXPECT_FALSE(IsAtWarWith(Gallia, Adria));
}

TEST_F(Missions, WhoAgreesToLeaveCallsBackThoseOnTheirWay) {
    const OfferRef demand = AwaitDemandOfIntruders(2);
    ASSERT_TRUE(demand);
    Unit& tank = Put(Adria, "Tank", At("Milan"));
    GiveOrder(tank, InitMoveOrder(At("Marseille")), true);
    Unit& patrol = Put(Adria, "Tank", At("Milan"));
    {
        const WorldScope scope(headWorld);
        Unit& unit = *FindUnitByUID(patrol.UID);
        unit.PatrolPoints = {{At("Milan")}, {At("Marseille")}};
        RequestPatrolPoints(unit, nullptr);
    }
    for (const Unit* unit : {&tank, &patrol})
        ASSERT_TRUE(RunUntil([&] { return GetDestinationTerritoryOwner(*unit) == Gallia; }, 100));
    SubmitOffer(*demand, AcceptOffer);
    EXPECT_FALSE(RunUntil([] { return IsAtWarWith(Gallia, Adria); }, 5000));
}

TEST_F(Missions, TroopsThatAreAskedToWithdrawDontTurnRoundOnTheirWayHome) {
    for (Nation other : {Adria, Anatolia, NileLeague}) PlayerTable[other].Suspended = true;
    AIPlan& plan = Form(Gallia, "TankGroup", {"Tank"}, At("Milan"));
    plan.Region = RegionOf("Milan").Index;
    SetSpecificDestination(plan, At("Milan"));
    const Unit& tank = *plan.Leader;
    DiplomaticOffer demand = MakeOffer(Adria, Gallia, {}, {{OfferWithdrawForces, -1}});
    demand.ForcedAccept = true;
    SubmitOffer(demand, SubmitNewOffer);
    auto goesHome = [&] { return GetDestinationTerritoryOwner(tank) == Gallia; };
    ASSERT_TRUE(RunUntil(goesHome, 100));
    EXPECT_FALSE(RunUntil([&] { return !goesHome(); }, 1000));
}

TEST_F(Missions, NobodyIsAttackedForLeavingAProposalOpen) {
    for (Nation other : {Adria, Anatolia, NileLeague}) PlayerTable[other].Suspended = true;
    PlayerTable[Adria].AI = PlayerTable[Gallia].AIDiplomacySuspended = false;
    PlayerTable[Gallia].AttackersBitscale.Add(Adria);  // in an earlier war
    SubmitOffer(MakeOffer(Gallia, Adria, {{OfferContributions, 5}}, {{OfferContributions, 10}}), SubmitNewOffer);
    EXPECT_FALSE(RunUntil([] { return IsAtWarWith(Gallia, Adria); }, 10000));
}

// Or his troops could stand beside every city until he declares war.
TEST_F(Missions, AProposalThatIsLeftOpenKeepsNoDemandAwayForEver) {
    GuardTheCoast();
    CurrentMap->ScoringMode = ScoringConquest;  // without a global war
    PlayerTable[Adria].AI = PlayerTable[Gallia].AIDiplomacySuspended = false;
    SubmitOffer(MakeOffer(Adria, Gallia, {}, {{OfferIntelligence, -1}}), SubmitNewOffer);
    for (int i = 0; i < 5; i++) Put(Adria, "Tank", At("Marseille"));
    ASSERT_TRUE(RunUntil([] { return bool(FindOfferFromTo(Gallia, Adria)); }, 1000));  // what it wants for that
    LetPass(3000);
    PlayerTable[Gallia].AttackersBitscale.Add(Adria);  // and wants to attack
    auto findDemand = [] {
        const OfferRef open = FindOpenOfferBetween(Gallia, Adria);
        return open && open->IsDemand() && open->RequestsItem(OfferWithdrawForces);
    };
    ASSERT_TRUE(RunUntil(findDemand, 7000));
    const int64_t due = FindOpenOfferBetween(Gallia, Adria)->TimeoutTick;
    EXPECT_TRUE(RunUntil([] { return IsAtWarWith(Gallia, Adria); }, 6000));
    EXPECT_GT(referenceWorld->tick, due);
}

TEST_F(Missions, NobodyIsInvadedBeforeTheTimeToGiveUpHisLandIsOver) {
    const OfferRef demand = AwaitDemandForLand();
    ASSERT_TRUE(demand && demand->StartWarIfRejected);
    const int64_t due = demand->TimeoutTick;
    EXPECT_TRUE(RunUntil([] { return IsAtWarWith(Gallia, Adria); }, 6000));
    EXPECT_GT(referenceWorld->tick, due);
}

TEST_F(Missions, NobodyGivesUpHisLandForPeaceInAWarThatHasBegun) {
    const OfferRef demand = AwaitDemandForLand();
    ASSERT_TRUE(demand);
    GoToWar(Adria, Gallia);
    EXPECT_EQ(demand->State, OfferCancelled);
}

TEST_F(Missions, NobodyEscapesADemandByAnotherAgreement) {
    const OfferRef demand = AwaitDemandOfIntruders(5);
    ASSERT_TRUE(demand);
    EXPECT_FALSE(RunUntil([] { return IsAtWarWith(Gallia, Adria); }, 5000));
    SubmitOffer(MakeOffer(NileLeague, Adria, {{OfferIntelligence, -1}}, {}), SubmitNewOffer);
    const OfferRef gift = FindOfferFromTo(NileLeague, Adria);
    HandleOfferStep({.action = AcceptOffer, .subject = gift->GlobalOfferID}, Adria);
    EXPECT_EQ(gift->State, OfferAccepted);
    EXPECT_TRUE(RunUntil([] { return IsAtWarWith(Gallia, Adria); }, 1000));
}

TEST_F(Missions, WhoIsNoPartnerAnyMoreIsAskedAgainToWithdraw) {
    PlayerTable[Gallia].AttackersBitscale.Add(Adria);  // in an earlier war
    ChangeRelation(Gallia, Adria, RelationPartnership, 0);
    ASSERT_TRUE(RunUntil([] { return IsAlliedWith(Gallia, Adria); }, 100));
    const OfferRef demand = AwaitDemandOfIntruders(2);
    ASSERT_TRUE(demand);
    SubmitOffer(*demand, DeclineOffer);
    EXPECT_FALSE(RunUntil([] { return !IsAlliedWith(Gallia, Adria); }, 7000));
    ChangeRelation(Adria, Gallia, RelationPeace, 0);
    EXPECT_TRUE(RunUntil([] { return IsAtWarWith(Gallia, Adria) || FindOpenOfferBetween(Gallia, Adria); }, 1000));
    EXPECT_FALSE(IsAtWarWith(Gallia, Adria));
}

TEST_F(Missions, ARegionBeyondTheSeaIsInvadedWithShips) {
    Attack(NileLeague);
    SetForcedInvasionRegion(Gallia, RegionOf("Algiers").Index, false);
    for (int i = 0; i < 4; i++) Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Valencia"));
    auto isBesieged = [](const City* city) { return GetCityUnit(*city)->BesiegedSince >= 0; };
    EXPECT_TRUE(RunUntil([&] { return std::ranges::any_of(RegionOf("Algiers").Cities, isBesieged); }, 100000));
    EXPECT_EQ(match.rules.Warnings(), "");
}

}  // namespace
