#include "net/messages/events.h"
#include "session/journal/log.h"
#include "session/simulation_thread.h"
#include "session/view/order_input.h"
#include "state/units/route.h"
#include "units/orders/cursor.h"
#include "units/tick/reactions.h"
#include "units/watched_war.h"

namespace {

// Troops that a person leads as one.
class Armies : public WatchedWar {
  protected:
    Armies() { ClearEventLog(); }
    ~Armies() override { ClearEventLog(); }

    // The first leads.
    std::vector<Unit*> Raise(size_t count, const GlobePoint& place, const char* followers = "Tank") {
        std::vector<Unit*> army;
        for (size_t i = 0; i < count; i++) {
            army.push_back(&Add(i > 0 ? followers : "Tank", LocalPlayer, place));
            if (i > 0) GiveOrder(*army[i], InitUnitOrder(otFollow, place, army[0]), true);
        }
        EXPECT_TRUE(Play([&] { return IsLedBy(*army[0], army); }, 100));
        return army;
    }
    static bool IsLedBy(const Unit& leader, const std::vector<Unit*>& army) {
        return std::ranges::all_of(army,
                                   [&](const Unit* unit) { return unit->Group && unit->Group->leader == &leader; });
    }
};

}  // namespace

TEST_F(Armies, GoOnWhereTheyWereSentWhenTheirLeaderFalls) {
    const GlobePoint corner = Near("Madrid", 160, 100), goal = Near("Madrid", 160, 160);
    for (const size_t sentAway : {1, 2}) {
        std::vector<Unit*> army = Raise(3, Near("Madrid", 60, 100));
        Unit &guard = *army[sentAway], &next = *army[3 - sentAway];
        Move(*army[0], corner);
        UnitOrder further = InitMoveOrder(goal);
        further.opt.queued = true;
        GiveOrder(*army[0], further, true);
        Move(guard, Near("Madrid", 0, 100));
        Play(60);
        Deciding(*army[0]).KillFlags |= EndsByOrder;
        ASSERT_TRUE(Play([&] { return !IsAlive(*army[0]); }, 100));
        Play(10);
        EXPECT_TRUE(IsLedBy(next, {&guard, &next})) << sentAway;
        EXPECT_TRUE(Play([&] { return DistanceKmToLocation(next, corner) < 1; }, 5000)) << sentAway;
        EXPECT_TRUE(Play([&] { return DistanceKmToLocation(next, goal) < 1; }, 5000)) << sentAway;
    }
}

TEST_F(Armies, PatrolOnWhenTheirLeaderFalls) {
    const GlobePoint places[] = {Near("Madrid", 60, 100), Near("Madrid", 160, 100)};
    std::vector<Unit*> army = Raise(2, places[0]);
    for (Unit* both : {army[0], &Deciding(*army[0])})
        for (const GlobePoint& place : places) both->PatrolPoints.push_back({place});
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(*army[0], otGoto); }, 30));
    Deciding(*army[0]).KillFlags |= EndsByOrder;
    ASSERT_TRUE(Play([&] { return !IsAlive(*army[0]); }, 100));
    for (const size_t next : {1, 0, 1})
        EXPECT_TRUE(Play([&] { return DistanceKmToLocation(*army[1], places[next]) < 1; }, 5000)) << next;
}

TEST_F(Armies, AreAllAboardBeforeTheirShipSailsOn) {
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -50));
    const std::vector<Unit*> army = Raise(3, Near("Algiers", 0, 20));
    Unit& straggler = Add("Tank", LocalPlayer, Near("Algiers", 0, 120));
    GiveOrder(straggler, InitUnitOrder(otFollow, straggler.Position, army[0]), true);
    ASSERT_TRUE(Play([&] { return straggler.Group != nullptr; }, 100));
    Route route;
    GiveOrderToUnitOrHost(ship, BuildOrderAtCursor(ship, army[0]->Position, CommandMove, army[0], route, {}), true);
    UnitOrder further = InitMoveOrder(Near("Algiers", 0, -380));
    further.opt.queued = true;
    GiveOrder(ship, further, true);
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(*army[2], otBoard, &ship); }, 5000));
    Move(*army[2], Near("Algiers", 0, 30));
    EXPECT_TRUE(Play([&] { return DistanceKmToLocation(ship, further.point) < 1; }, 20'000));
    EXPECT_EQ(ship.Hosted.size(), 3u);
    EXPECT_TRUE(army[2]->OnMap) << "he was called away";
}

// The player still sees him at their head.
TEST_F(Armies, StayTogetherWhenTheyAreToldToAttackAsTheirLeaderFalls) {
    std::vector<Unit*> army = Raise(4, Near("Madrid", 60, 100));
    Unit& target = Add("Tank", enemy, Near("Madrid", 85, 100));
    ASSERT_TRUE(Play([&] { return target.Visibility[LocalPlayer].vis; }, 200));
    Deciding(*army[0]).KillFlags |= EndsByOrder;
    RunHeadWorldBatch();
    ASSERT_TRUE(IsAlive(*army[0]) && !IsAlive(Deciding(*army[0])));
    Attack(*army[0], target);
    ASSERT_TRUE(Play([&] { return !IsAlive(target); }, 3000));
    Play(60);
    army.erase(army.begin());
    ASSERT_TRUE(army[0]->Group);
    EXPECT_TRUE(IsLedBy(*army[0]->Group->leader, army));
}
