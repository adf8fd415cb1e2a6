/*
 * Puts ships, aircraft and land groups on the map, gives the groups destinations and checks how
 * transport planning gets them there. The strategy's own thinking is stopped, so goals come from
 * the test alone, and RunPlansUntil drives one nation's plans until a condition holds or the limit
 * is reached. Progress is read from the stage of a group's first transport order and from the
 * strategy's TransportQ. Two tests run no plans at all: one hands the planner finished options,
 * the other hands the queue reader saved text.
 */
#include "ai/plans/relocation.h"
#include "ai/transport/options.h"
#include "ai/transport/task.h"
#include "staged_forces.h"
#include "world/landing.h"

namespace {

class Transports : public StagedForces {
  protected:
    // A thinking strategy would give the staged plans goals of its own. Loading a save undoes
    // this, so it is called again after one.
    Transports() { StopThinking(); }

    static GlobePoint OffTheCoastOf(const char* city) {
        // Takes the water side of the landing pair nearest to the city, so that a ship starts
        // where it can lie. There has to be such a pair, as the result is used at once.
        const LandingPair* port = FindNearestLandingPairAround(*CurrentMap, At(city), nullptr);
        return ToGlobePoint(port->water);
    }

    static bool HasArrived(const AIPlan& plan, const GlobePoint& goal) {
        // A unit that is being carried isn't operational, so being near the goal aboard a ship
        // doesn't count.
        return std::ranges::all_of(plan.Members,
                                   [&](const Unit* unit) { return IsOperational(*unit) && Km(*unit, goal) < 150; });
    }

    // The condition refers to the plan and must not outlive it. A plan without orders has reached
    // no stage, and a later stage counts as well.
    static std::function<bool()> Reaches(const AIPlan& plan, int stage) {
        return [&plan, stage] { return !plan.TransportOrders.empty() && plan.TransportOrders.front()->Stage >= stage; };
    }
};

TEST_F(Transports, AShipTakesTwoGroupsOverTheSeaAndASaveOnTheWayKeepsTheirOrders) {
    Form(Gallia, "LandingFleet", {"LandingShip"}, OffTheCoastOf("Barcelona"));
    AIPlan& tanks = Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Barcelona"));
    AIPlan& infantry = Form(Gallia, "InfantryGroup", {"Infantry"}, At("Barcelona"));
    const GlobePoint goal = At("Algiers");
    GoToWar(Gallia, NileLeague);
    for (AIPlan* plan : {&tanks, &infantry}) SetSpecificDestination(*plan, goal);
    ASSERT_TRUE(RunPlansUntil(Gallia, Reaches(tanks, UnderWay), 20000));
    // Units of both groups are aboard once the first is under way, so the ship has waited for the
    // infantry too.
    EXPECT_FALSE(IsOperational(*tanks.Members[1]));
    EXPECT_FALSE(IsOperational(*infantry.Leader));

    // Loading builds the plans anew, so the old references are of no use afterwards and the ids
    // have to find the groups again.
    const int64_t tanksId = tanks.ID, infantryId = infantry.ID;
    SaveAndLoad();
    StopThinking();
    const AIPlan *loadedTanks = FindPlanById(Strategy(Gallia), tanksId),
                 *loadedInfantry = FindPlanById(Strategy(Gallia), infantryId);
    ASSERT_TRUE(loadedTanks && loadedInfantry);
    ASSERT_EQ(Strategy(Gallia).TransportQ.size(), 2u);
    // HasArrived would be true at once for a group that had lost its members, so their number is
    // checked first.
    ASSERT_EQ(loadedTanks->Members.size(), 2u);
    EXPECT_TRUE(RunPlansUntil(
        Gallia, [&] { return HasArrived(*loadedTanks, goal) && HasArrived(*loadedInfantry, goal); }, 40000));
    // The orders may outlast the landing a little, which is why the queue gets some more time to
    // empty.
    EXPECT_TRUE(RunPlansUntil(
        Gallia, [&] { return Strategy(Gallia).TransportQ.empty(); }, 500));
    EXPECT_EQ(match.rules.Warnings(), "");
}

TEST_F(Transports, AGroupThatIsQuickerOnFootWalksAndOneThatCannotAsksForAShip) {
    AIPlan& walkers = Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Madrid"));
    AIPlan& stranded = Form(Gallia, "InfantryGroup", {"Infantry"}, At("Madrid"));
    // Zaragoza can be reached over land from Madrid, while Cagliari lies on an island. There is no
    // carrier for either group.
    SetSpecificDestination(walkers, At("Zaragoza"));
    SetSpecificDestination(stranded, At("Cagliari"));
    EXPECT_TRUE(RunPlansUntil(
        Gallia, [&] { return HasArrived(walkers, At("Zaragoza")); }, 12000));
    EXPECT_EQ(walkers.TransportSuggestion, 0);
    ASSERT_EQ(stranded.TransportOrders.size(), 1u);
    EXPECT_EQ(stranded.TransportOrders.front()->Stage, WaitingForCarrier);
    // What is missing is noted as a composition to be built, and the order waits until there is
    // one.
    EXPECT_EQ(Strategy(Gallia).wantedCarriers, AICompositionList{FindAIGroupCompositionByName("LandingFleet")});
}

TEST_F(Transports, AShipIsGivenNoMoreThanItsHoldTakes) {
    AIPlan& fleet = Form(Gallia, "LandingFleet", {"LandingShip"}, OffTheCoastOf("Valencia"));
    for (int i = 0; i < 3; i++)
        SetSpecificDestination(Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Madrid")), At("Cagliari"));
    // The condition never holds, so this simply lets the time pass.
    RunPlansUntil(
        Gallia, [] { return false; }, 1500);
    // A third group would bring the load to twelve places, so it stays in the queue without being
    // given to the fleet.
    EXPECT_EQ(fleet.TransportOrders.size(), 2u);  // four places for each, of ten
    EXPECT_EQ(Strategy(Gallia).TransportQ.size(), 3u);
}

TEST_F(Transports, AShipLeavesWithItsLoadWhenNobodyComesForTheOthers) {
    Form(Gallia, "LandingFleet", {"LandingShip"}, OffTheCoastOf("Valencia"));
    std::vector<AIPlan*> groups;
    for (int i = 0; i < 4; i++) groups.push_back(&Form(Gallia, "TankGroup", {"Tank", "Tank"}, At("Madrid")));
    for (AIPlan* group : groups) SetSpecificDestination(*group, At("Cagliari"));
    // Four groups of two tanks need 16 places where the ship has ten, so it has to cross at least
    // twice. If it waited for all that want to go, it would never sail.
    EXPECT_TRUE(RunPlansUntil(
        Gallia,
        [&] {
            return std::ranges::all_of(groups, [](const AIPlan* group) { return HasArrived(*group, At("Cagliari")); });
        },
        60000));
}

TEST_F(Transports, AGroupWhosePortATreatyClosesBoardsElsewhere) {
    Form(Adria, "LandingFleet", {"LandingShip"}, OffTheCoastOf("Naples"));
    AIPlan& tanks = Form(Adria, "TankGroup", {"Tank"}, At("Lyon"));
    // The war opens Gallia's land to Adria's tanks, which start in Lyon.
    GoToWar(Adria, Gallia);
    SetSpecificDestination(tanks, At("Cagliari"));
    ASSERT_TRUE(RunPlansUntil(Adria, Reaches(tanks, Boarding), 3000));
    // Peace closes that land while the group is already on its way to board, so its port has to be
    // chosen anew.
    ChangeRelation(Adria, Gallia, RelationPeace, 36000);
    auto entersLandOf = [&](Nation nation, int ticks) {
        return RunPlansUntil(
            Adria, [&] { return GetTerritoryOwner(*tanks.Leader) == nation; }, ticks);
    };
    ASSERT_TRUE(entersLandOf(Adria, 5000));
    // Once back on their own land the tanks must not enter Gallia again. The whole limit passes
    // when they don't, and that is also the time in which they reach Cagliari.
    EXPECT_FALSE(entersLandOf(Gallia, 10000));
    EXPECT_TRUE(HasArrived(tanks, At("Cagliari")));
}

TEST_F(Transports, AircraftFlyAGroupFromTheirBase) {
    Form(Gallia, "AirLift", {"Airfield"}, At("Madrid"));
    AIPlan& infantry = Form(Gallia, "InfantryGroup", {"Infantry"}, At("Madrid"));
    SetSpecificDestination(infantry, At("Cagliari"));
    ASSERT_TRUE(RunPlansUntil(Gallia, Reaches(infantry, CarrierAssigned), 1500));
    // The mask picks out the three flags for the way of travel. The infantry stands where the
    // airfield is, so it goes by air without being fetched.
    EXPECT_EQ(infantry.TransportOrders.front()->Opt & (ByAir | BySea | FetchedByAir), ByAir);
    EXPECT_TRUE(RunPlansUntil(
        Gallia, [&] { return HasArrived(infantry, At("Cagliari")); }, 15000));
}

// What the player's own strategy makes of an estimate: the second relay waits for an aircraft that is still to be
// built.
TEST_F(Transports, AWaitForAnAircraftCountsNoLessForWhoSharesItsShip) {
    AIPlan& ship = Form(Gallia, "LandingFleet", {"LandingShip"}, OffTheCoastOf("Barcelona"));
    AIPlan* cargo[] = {&Form(Gallia, "InfantryGroup", {"Infantry"}, At("Barcelona")),
                       &Form(Gallia, "InfantryGroup", {"Infantry"}, At("Barcelona"))};
    UnitType& aircraft = Type("TransportPlane");
    const float wait = EstimateAircraftWait(0, ship, aircraft, 500), flight = 1, shared = 1 / 1.1f;
    // The cut-off below is built on this wait, so without a real one the test would decide
    // nothing.
    ASSERT_TRUE(wait > 0 && IsEstimated(wait));

    TransportJob& job = Strategy(Gallia).TransportJob;
    // The options name their plans by index: the groups are targets 0 and 1, and the ship is
    // carrier 2.
    ship.TransportJobIndex = 2;
    for (int i : {0, 1}) {
        ASSERT_TRUE(RequestTransport(*cargo[i], At("Cagliari"), true));
        cargo[i]->TransportJobIndex = i;
        job.Results.push_back(std::make_shared<TransportOption>(TransportOption{.TargetIndex = i,
                                                                                .CarrierIndex = 2,
                                                                                .Cost = flight + 0.01f * float(i),
                                                                                .AircraftType = &aircraft,
                                                                                .AircraftSpeed = 500,
                                                                                .ApproachTime = 0,
                                                                                .RecomputeWait = true}));
    }
    // With a wait of 10 the cut-off is (1 + 9.7) / 1.1, about 9.73. The second group's own time is
    // (1.01 + 10) / 1.1, about 10.01, which is too late. Were the wait counted for less because
    // the ship is shared, it would slip under the cut-off and get an order.
    cargo[1]->TransportCutOffTime = shared * (flight + 0.97f * wait);
    // The job is marked as finished and due, so this one call deals out the options above instead
    // of looking for its own.
    job.JobState = TransportJob::Ready;
    job.DueTick = 1;
    RunTransportPlanning(Strategy(Gallia));
    ASSERT_EQ(cargo[0]->TransportOrders.size(), 1u);
    EXPECT_EQ(cargo[0]->TransportOrders.front()->Exec, &ship);
    EXPECT_TRUE(cargo[1]->TransportOrders.empty()) << "it is sooner there on foot";
}

TEST_F(Transports, SavedOrdersCloseRanksAndIgnoreImpossiblePlaces) {
    AIPlan& fleet = Form(Gallia, "LandingFleet");
    for (int i = 0; i < 3; i++) Form(Gallia, "TankGroup");
    auto line = [](int cargo, const char* tail) {
        return "TransportQ " + std::to_string(cargo) +
               " stage 0 0.5 0.3 0 Exec -1 Opt 1 land 5 board 7 int 0.5 0.3 0 " + tail + "\n";
    };
    // The fleet is plan -1 and the groups are -2 to -4. Group -4 has place 0 and -3 has place 2,
    // while place 1 belongs to -9, which doesn't exist. The gap is closed, and -2 with its
    // impossible place comes last, which gives -4, -3, -2.
    Parser reader = Parser::FromText(line(-2, "order 2000000000 of 3") +
                                         line(-3, "start_time 2.5 add 1 add 2 order 2 of 2000000000") +
                                         line(-9, "order 1 of 3") + line(-4, "order 0 of 3") + "END",
                                     "orders");
    ReadTransportQueue(Strategy(Gallia), reader);
    // The reader has to stop right before END, so the line of the unknown group must be read to
    // its end as well.
    EXPECT_TRUE(reader.MatchKeyword("END"));
    std::vector<int64_t> served;
    for (const TransportOrder* order : fleet.TransportOrders) served.push_back(order->TargetPlan->ID);
    EXPECT_EQ(served, (std::vector<int64_t>{-4, -3, -2}));
    EXPECT_EQ(fleet.TransportOrders[1]->Stage, CarrierAssigned);
    EXPECT_EQ(fleet.TransportOrders[1]->StartTime, 2.5f);
    // The line gives no finish time, and that has to come out as no estimate.
    EXPECT_EQ(fleet.TransportOrders[1]->FinishTime, NoEstimate);
    EXPECT_NE(match.rules.Warnings().find("Transport target id not found -9"), std::string::npos);
}

}  // namespace
