/*
 * Plays out situations in a pair of worlds, the reference world and the head world that runs ahead
 * of it, and checks how orders end when something stops them. A test typically places units, gives
 * an order, plays until it is under way and then changes the world so that it can't be carried
 * out. The reason is then sought in EventLog, a global that the tests share and therefore have to
 * clear. Later tests look at orders, positions and waiting states instead, mostly of ships that
 * seek supplies or sail in a fleet.
 */
#include "net/messages/events.h"
#include "players/land/ownership_jobs.h"
#include "session/journal/log.h"
#include "session/simulation_tick.h"
#include "state/units/unit_group.h"
#include "state/world_events.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/cursor.h"
#include "units/unit_place.h"
#include "units/watched_war.h"

namespace {

// How orders end that can't be carried out.
class Ends : public WatchedWar {
  protected:
    // EventLog outlives the fixture, so an entry left over from one test could be taken for news
    // in the next.
    Ends() { ClearEventLog(); }
    ~Ends() override { ClearEventLog(); }

    // Takes the way of a player's click: the orders are built from a command and a place, then go
    // to the unit or to its host. A failed ASSERT leaves only this function, so the calling test
    // is marked as failed but runs on.
    static void Click(Unit& unit, int command, const GlobePoint& place) {
        Route route;
        const OrderList orders = BuildOrderAtCursor(unit, place, command, nullptr, route, {});
        ASSERT_FALSE(orders.empty());
        GiveOrderToUnitOrHost(unit, orders, true);
    }
    // Plays until the log holds the end of this unit's orders for this very reason, or until
    // mostTicks have passed. The whole log is searched, so an entry from before the call counts
    // too. The log is empty afterwards, and whatever else a test wants from it must be read first.
    bool IsTold(const Unit& unit, OrdersEnd end, int mostTicks = 400) {
        auto tells = [&](const EventLogEntry& entry) {
            return entry.code == OrdersDoneEvent && entry.about.unit == &unit && entry.about.value == end;
        };
        const bool isTold = Play([&] { return std::ranges::any_of(EventLog, tells); }, mostTicks);
        ClearEventLog();  // else like news would only be counted
        return isTold;
    }
    // What no command does, in both worlds at the same tick.
    void Stage(const std::function<void()>& change) {
        // The head world is ahead of the reference, so it is taken back to the same tick first.
        // Otherwise the change would come later in one world than in the other and they would
        // part.
        RollbackHeadWorld(referenceWorld->tick);
        for (WorldState* world : {headWorld, referenceWorld}) {
            // Makes this world the current one while the change runs, so that a lookup by UID
            // finds this world's own copy of a unit.
            WorldScope scope(world);
            change();
        }
        // Forgets what was watched so far, because the staged change comes from outside the ticks.
        watch = {};
    }
    // Sets the counts to zero but keeps the entries, so Missiles.front() can still be read and the
    // weapons can be loaded again. The UID is captured instead of the unit because each world has
    // its own copy.
    void Empty(const Unit& unit) {
        Stage([uid = unit.UID] {
            for (MissileLoadEntry& entry : FindUnitByUID(uid)->Missiles) entry.Count = 0;
        });
    }
    // And what is ordered.
    static void LoseSupplies() {
        EmptyStockpile();
        // Unlike Stage this takes no world back, so it can run inside a condition of Play, again
        // and again, to undo whatever has been ordered or delivered since.
        for (WorldState* world : {referenceWorld, headWorld}) {
            world->players[LocalPlayer].AvailableUnits.clear();
            world->players[LocalPlayer].Construction.clear();
        }
    }
};

// Five reasons are brought about in one continuous game. The tank of the second case is the cargo
// of the last, so the cases can't be reordered freely.
TEST_F(Ends, WhoGivesAnOrderUpSaysWhy) {
    Unit &gun = Add("Artillery", LocalPlayer, Near("Moscow", 300, 0)),
         &target = Add("AirBase", enemy, Near("Moscow", 360, 0));
    Empty(gun);
    Attack(gun, target);
    EXPECT_TRUE(IsTold(gun, OutOfAmmunition));

    Unit &tank = Add("Tank", LocalPlayer, Near("Madrid", 100, 0)), &other = Add("Tank", LocalPlayer, tank.Position);
    // The tanks stand on the same spot, so it is the missing room and not the way that ends this
    // order.
    GiveOrder(tank, InitUnitOrder(otBoard, other.Position, &other), true);
    EXPECT_TRUE(IsTold(tank, NoRoomAboard));

    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Unit& plane = *FindHostedUnitOfType(base, *Type("AttackPlane"), true);
    // The order goes to the base because the plane is still aboard. The plane gets orders of its
    // own once it is more than 100 km away.
    GiveOrder(base, InitTargetOrder(AtSea(600), &plane, nullptr), true);
    ASSERT_TRUE(Play([&] { return DistanceKmToUnit(plane, &base) > 100; }, 1000));
    GiveOrder(plane, InitUnitOrder(otAttack, AtSea(0)), true);
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(plane, otAttack); }, 30));
    // The range is cut only when the attack is among the plane's orders, since the end of that
    // attack is what has to be explained.
    Stage([uid = plane.UID] { FindUnitByUID(uid)->RangeLeft = 150; });
    EXPECT_TRUE(IsTold(plane, ShortOfFuel));

    Click(base, CommandMove, Near("Madrid", -40, 300));
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(base, otDisassemble); }, 30));
    // The enemy appears close by, at an offset of 75 against the base's 60, and only after
    // dismantling has begun, so that the base has work to break off.
    Add("Fighter", enemy, Near("Madrid", -40, 75));
    EXPECT_TRUE(IsTold(base, StoppedToFire));

    Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -150));
    {
        // The tank is put aboard in the head world alone, on the copies that Deciding returns. The
        // reference units learn of it later, which the next wait allows for.
        HeadWorldScope scope;
        ASSERT_TRUE(EnterHost(Deciding(ship), Deciding(tank), true, 0));
    }
    ASSERT_TRUE(Play([&] { return tank.Host == &ship; }, 100));
    Click(ship, CommandLaunchFirst, Near("Algiers", 0, 60));
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(ship, otLaunchAircraft); }, 30));
    // Peace begins when the landing is already ordered. Both worlds are at the same tick inside
    // Stage, so both get the same end of peace, 100,000 ticks on.
    Stage([] { GetCurrentWorld()->peaceTimer = GetCurrentWorld()->tick + 100'000; });
    EXPECT_TRUE(IsTold(ship, NoLandingThere, 4000));
    EXPECT_FALSE(tank.OnMap);
}

// With one missile for three strikes, the first uses it up, the one on the base is dropped and the
// last stays in the list to wait for another missile.
TEST_F(Ends, ASiloStrikesInTurnAndGivesUpAStrikeBetweenOthersWithoutAWord) {
    Unit &silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0)),
         &base = Add("AirBase", enemy, Near("Moscow", 100, 0));
    // Nothing may be left in stock, or the silo would be loaded again and the third strike could
    // go ahead.
    EmptyStockpile();
    Stage([uid = silo.UID, seen = base.UID] {
        FindUnitByUID(uid)->Missiles.front().Count = 1;
        // The base is made known to the local player, so that it isn't passed over merely for
        // being unknown.
        FindUnitByUID(seen)->Visibility[LocalPlayer].ghost = true;
    });
    Unit *first = CityNamed("Moscow").CityUnit.reference, *next = CityNamed("Minsk").CityUnit.reference;
    for (Unit* target : {first, &base, next}) {
        UnitOrder strike = InitUnitOrder(otAttack, target->Position, target);
        strike.opt.joinsAttacks = true;
        // Only the middle strike, on the base, is not limited to a single time.
        strike.opt.once = target != &base;
        GiveOrder(silo, strike, true);
    }
    ASSERT_TRUE(Play([&] { return silo.CurrentOrder.size() == 1; }, 4000));
    EXPECT_EQ(silo.CurrentOrder.front().target, next) << "for which it awaits a missile";
    // The log hasn't been cleared since the test began, so this also shows that the middle strike
    // was dropped without this reason being given.
    EXPECT_FALSE(IsTold(silo, OutOfAmmunition, 30));
}

// The first round fills the ship exactly, the second has one follower too many. In both the ship
// must end up full.
TEST_F(Ends, WhoFindsNoRoomBesideHisLeaderSaysSo) {
    for (const bool allFit : {true, false}) {
        Unit &ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -50)),
             &leader = Add("Infantry", LocalPlayer, ship.Position);
        const int room = ship.Type->HangarMaxLoad / leader.Type->HangarSpaceRequired;
        std::vector<Unit*> followers;
        // The leader needs a place too. If room were 4, the first round would add 3 followers,
        // making 4 with the leader, and the second 4, making 5.
        for (int i = 0; i < room - allFit; i++) {
            followers.push_back(&Add("Infantry", LocalPlayer, ship.Position));
            GiveOrder(*followers.back(), InitUnitOrder(otFollow, leader.Position, &leader), true);
        }
        ASSERT_TRUE(Play([&] { return followers.back()->Group && followers.back()->Group->leader == &leader; }, 30));
        GiveOrder(leader, InitUnitOrder(otBoard, ship.Position, &ship), true);
        ASSERT_TRUE(Play([&] { return ship.Hosted.size() == size_t(room); }, 2500));
        Play(30);
        // Finds a follower that is still on the map, which is one that got no place. In the first
        // round there is none and the iterator is the end.
        const auto left = std::ranges::find_if(followers, &Unit::OnMap);
        EXPECT_EQ(left == followers.end(), allFit);
        auto isOfRoom = [](const EventLogEntry& entry) { return entry.about.value == NoRoomAboard; };
        EXPECT_EQ(std::ranges::none_of(EventLog, isOfRoom), allFit);
        // The left side of the condition also guards the right one: when all fit, left is the end
        // and must not be dereferenced.
        EXPECT_TRUE(allFit || IsTold(**left, NoRoomAboard));
        // The full ship is removed before the next round puts another at the same place, and the
        // log is emptied so that old news can't count there.
        GiveOrder(ship, InitUnitOrder(otSelfDestruct, ship.Position), true);
        Play(60);
        ClearEventLog();
    }
}

TEST_F(Ends, AircraftThatTurnBackSayWhy) {
    Unit &base = AddReadyBase(Near("Madrid", -40, 60)), &target = Add("MissileBoat", enemy, AtSea(300));
    // Sets in both worlds whether the local player knows of the boat. It must be known while the
    // attack is ordered and is forgotten only when the plane has taken the attack over.
    auto know = [&](bool isKnown) {
        Stage([=, uid = target.UID] { FindUnitByUID(uid)->Visibility[LocalPlayer].ghost = isKnown; });
    };
    know(true);
    Unit& plane = *FindHostedUnitOfType(base, *Type("AttackPlane"), true);
    GiveOrder(base, InitTargetOrder(target.Position, &plane, &target), true);
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(plane, otAttack); }, 200));
    know(false);
    EXPECT_TRUE(IsTold(plane, TargetEscaped, 100));
    EXPECT_FALSE(plane.CurrentOrder.empty()) << "it flies home";
}

TEST_F(Ends, TheJournalSaysThatFuelWasSpent) {
    const Unit& fighter = Add("Fighter", LocalPlayer, Near("Madrid", 0, 500));
    Play(20);
    Stage([uid = fighter.UID] { FindUnitByUID(uid)->RangeLeft = 20; });
    // This entry names the fighter as unit2 and not as unit, so IsTold would not find it.
    auto tells = [&](const EventLogEntry& entry) {
        return entry.about.unit2 == &fighter && entry.about.value == FuelSpent;
    };
    EXPECT_TRUE(Play([&] { return std::ranges::any_of(EventLog, tells); }, 1000));
}

// The new site changes hands while the base is still being dismantled, and the base must end up
// where it stood.
TEST_F(Ends, ABuildingIsNotSetUpInLandThatHasFallen) {
    Unit& base = Add("AirBase", LocalPlayer, Near("Madrid", -40, 60));
    const GlobePoint before = base.Position, place = Near("Berlin", 0, 100);
    // The two places must lie in different regions, or the base would lose the ground it stands on
    // together with its goal.
    ASSERT_NE(GetRegionIndexAtPoint(place), GetRegionIndexAtPoint(before));
    Click(base, CommandMove, place);
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(base, otDisassemble); }, 30));
    QueueRegionOwnerChange(GetRegionIndexAtPoint(place), enemy);
    TheSpeedDial->speeds.fill(4);
    EXPECT_TRUE(IsTold(base, NewPlaceLost, 20'000));
    EXPECT_LT(DistanceKmToLocation(base, before), 1);
}

// The request for supplies sends the ship to a port and marks it as waiting. It must keep waiting
// while under way, but give up at sea once that port is lost.
TEST_F(Ends, AShipWaitsForMissilesOnlyWhereTheyCome) {
    Unit& ship = Add("Cruiser", LocalPlayer, AtSea(0));
    Empty(ship);
    RequestResupply(ship, false);
    ASSERT_TRUE(Play([&] { return ship.State & WaitsForMissiles && !ship.CurrentOrder.empty(); }, 100));
    // The port is noted now, because the order that holds it will be gone when the ship gives up.
    const GlobePoint port = ship.CurrentOrder.front().point;
    const int harbour = GetRegionIndexAtPoint(port);
    Play(100);
    EXPECT_TRUE(ship.State & WaitsForMissiles) << "on its way";
    QueueRegionOwnerChange(harbour, enemy);
    TheSpeedDial->speeds.fill(4);
    EXPECT_TRUE(IsTold(ship, NoSuppliesThere, 20'000));
    // It must turn away while still far off, not find out on arrival.
    EXPECT_GT(DistanceKmToLocation(ship, port), 100);
    EXPECT_TRUE(Play([&] { return !(ship.State & WaitsForMissiles); }, 30));
}

// The loss of the port must end the frigates' attacks at the same tick in the head world as in the
// reference, whichever ship has its step first.
TEST_F(Ends, AFleetWhoseLeaderLosesHisPortEndsItsAttacksAtOneTickInBothWorlds) {
    // One has its step before the leader, one after him.
    Unit &first = Add("Frigate", LocalPlayer, AtSea(0)), &leader = Add("Cruiser", LocalPlayer, AtSea(0)),
         &last = Add("Frigate", LocalPlayer, AtSea(0));
    for (Unit* ship : {&first, &last}) GiveOrder(*ship, InitUnitOrder(otFollow, leader.Position, &leader), true);
    ASSERT_TRUE(Play([&] { return first.Group && last.Group == first.Group; }, 100));
    Empty(leader);
    RequestResupply(leader, false);
    ASSERT_TRUE(Play([&] { return leader.State & WaitsForMissiles && HasOrderOfKind(leader, otGoto); }, 100));
    for (Unit* ship : {&first, &last}) GiveOrder(*ship, InitUnitOrder(otAttack, AtSea(-600)), true);
    // Adds two truth values, so the result runs from 0 to 2.
    auto countAttacks = [](const Unit& one, const Unit& other) {
        return HasOrderOfKind(one, otAttack) + HasOrderOfKind(other, otAttack);
    };
    ASSERT_TRUE(Play([&] { return countAttacks(first, last) == 2; }, 30));

    QueueRegionOwnerChange(GetRegionIndexAtPoint(leader.CurrentOrder.front().point), enemy);
    // Holds, for each tick at which the head world was seen, how many of the two frigates were
    // attacking there.
    std::map<int64_t, int> decided;
    EXPECT_TRUE(Play(
        [&] {
            // When the head world comes to a tick again after a rollback, the newer count replaces
            // the older one. Only the last decision is compared.
            decided[headWorld->tick] = countAttacks(Deciding(first), Deciding(last));
            // The reference reaches that tick later and must then show the same count: if the head
            // had 1 at tick 1040, the reference must have 1 at 1040. Ticks at which the head was
            // never seen have no entry and are passed over.
            const auto then = decided.find(referenceWorld->tick);
            EXPECT_TRUE(then == decided.end() || then->second == countAttacks(first, last)) << then->first;
            return countAttacks(first, last) == 0;
        },
        2000));
}

TEST_F(Ends, AFollowerStaysInPortUntilItIsLoadedAndThenComesBack) {
    Unit &leader = Add("Carrier", LocalPlayer, AtSea(0)), &ship = Add("Cruiser", LocalPlayer, AtSea(0, 40));
    GiveOrder(ship, InitUnitOrder(otFollow, leader.Position, &leader), true);
    ASSERT_TRUE(Play([&] { return ship.Group && ship.Group->leader == &leader; }, 100));
    GlobePoint port;
    // Asking has a side effect: each call takes all supplies away again, so the ship can't be
    // loaded while this condition is being played.
    auto isInPort = [&] {
        LoseSupplies();
        return DistanceKmToLocation(ship, port) < 1;
    };
    // Can be called repeatedly, since it empties the ship and notes the port afresh each time. Its
    // ASSERTs leave only the lambda, not the test.
    auto goToPort = [&] {
        Empty(ship);
        RequestResupply(ship, false);
        ASSERT_TRUE(Play([&] { return ship.State & WaitsForMissiles && HasOrderOfKind(ship, otGoto); }, 100));
        port = ship.CurrentOrder.front().point;
        TheSpeedDial->speeds.fill(4);
        ASSERT_TRUE(Play(isInPort, 2000));
        // Gives the ship 300 ticks in which it could leave. The result is ignored because the next
        // two lines check that it stayed.
        Play([&] { return !isInPort(); }, 300);
        EXPECT_TRUE(isInPort());
        EXPECT_TRUE(ship.State & WaitsForMissiles);
    };
    goToPort();
    // The head world runs ahead before the orders are cancelled, then the reference alone makes 15
    // steps. The distance is measured on the reference ship, which must not have left yet.
    RunHeadWorldBatch();
    CancelOrders(ship, true);
    for (int tick = 0; tick < 15; tick++) StepReferenceTick();
    EXPECT_TRUE(isInPort()) << "it leaves in the player's world before the others know";
    EXPECT_TRUE(Play([&] { return !IsInSupplyArea(ship); }, 2000));
    goToPort();
    // From here on no condition may call isInPort, as it would empty the stocks again.
    FillStockpile();
    EXPECT_TRUE(Play([&] { return !(ship.State & WaitsForMissiles); }, 1000));
    watch = {};  // he gets them between two ticks
    EXPECT_TRUE(Play([&] { return DistanceKmToUnit(ship, &leader) < 100; }, 2000));
}

// Waiting for aircraft doesn't take a ship out of its fleet. It goes on following, and the waiting
// ends when the leader has drawn it out of the supply area.
TEST_F(Ends, AFollowerThatWaitsAtHomeStaysInItsFleetAndGivesUpWhereThatLeavesSupplies) {
    const GlobePoint home = Near("Lisbon", -60, 0);
    Unit &leader = Add("Carrier", LocalPlayer, home), &ship = Add("Frigate", LocalPlayer, home);
    GiveOrder(ship, InitUnitOrder(otFollow, leader.Position, &leader), true);
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(ship, otFollow); }, 100));
    LoseGuest(ship);
    // The supplies go after the guest is lost and before it is reordered, so the gap can't be
    // filled from stock and the ship has to wait.
    LoseSupplies();
    FillHostedUnits(ship, {.order = true});
    Play(20);
    EXPECT_TRUE(HasOrderOfKind(ship, otFollow));
    EXPECT_TRUE(ship.State & WaitsForGuests);
    Move(leader, AtSea(0));
    TheSpeedDial->speeds.fill(4);
    // The comma runs LoseSupplies before each check and drops its result, so that the waiting
    // can't end through a delivery.
    EXPECT_TRUE(Play([&] { return LoseSupplies(), !(ship.State & WaitsForGuests); }, 2000));
    EXPECT_FALSE(IsInSupplyArea(ship));
    EXPECT_TRUE(IsTold(ship, NoSuppliesThere));
}

// Waiting for a lost guest and attacking must go on side by side, so both are checked after the
// same 20 ticks.
TEST_F(Ends, ACarrierThatLoadsAircraftGoesOnWithItsAttack) {
    Unit &ship = Add("Carrier", LocalPlayer, Near("Lisbon", -60, 0)),
         &target = Add("Frigate", enemy, Near("Lisbon", -260, 0));
    Attack(ship, target);
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(ship, otAttack); }, 100));
    LoseGuest(ship);
    LoseSupplies();
    FillHostedUnits(ship, {.order = true});
    Play(20);
    EXPECT_TRUE(ship.State & WaitsForGuests);
    EXPECT_TRUE(HasOrderOfKind(ship, otAttack));
}

// It backs off first, and stays where it can fire.
TEST_F(Ends, AMissileSubmarineStrikesWhatWasTooNear) {
    Unit& submarine = Add("MissileSubmarine", LocalPlayer, AtSea(-700));
    auto countMissiles = [&] { return submarine.Missiles.front().Count; };
    // A falling count is the sign that it has fired, which needs at least one missile to begin
    // with.
    const int before = countMissiles();
    ASSERT_GT(before, 0);
    GiveOrder(submarine, InitUnitOrder(otAttack, AtSea(0)), true);
    TheSpeedDial->speeds.fill(4);
    EXPECT_TRUE(Play([&] { return countMissiles() < before; }, 10'000));
}

TEST_F(Ends, ALauncherInPlaceFiresThoughItsNextTargetIsFarAway) {
    Stock(LocalPlayer, "TacticalMissile", 10);
    Unit& truck = Add("MissileTruck", LocalPlayer, Near("Madrid", 100, 0));
    auto countTargets = [&] { return std::ranges::count(truck.CurrentOrder, otAttack, &UnitOrder::kind); };
    // The first pass orders a strike on Paris, the second one on Moscow. joinsAttacks adds the
    // second to the first, so the count has to reach 2.
    for (int targets : {1, 2}) {
        UnitOrder attack = InitUnitOrder(otAttack, CityNamed(targets == 1 ? "Paris" : "Moscow").Position);
        attack.opt.once = attack.opt.joinsAttacks = true;
        GiveOrder(truck, attack, true);
        ASSERT_TRUE(Play([&] { return countTargets() == targets; }, 100));
    }
    // Each strike is for one time only, so the count falls from 2 to 1 when one of them is done
    // with. The launcher must not put that off for the sake of the farther target.
    EXPECT_TRUE(Play([&] { return countTargets() == 1; }, 9000));
}

TEST_F(Ends, ANextTargetDrawsNobodyAwayFromTheFirst) {
    City& first = CityNamed("Moscow");
    Unit& gun = Add("RocketArtillery", LocalPlayer, Near("Moscow", -90, 0));
    auto strike = [&](const City& city) {
        UnitOrder attack = InitUnitOrder(otAttack, city.Position, city.CityUnit.reference);
        attack.opt.once = attack.opt.joinsAttacks = true;
        GiveOrder(gun, attack, true);
    };
    // The count is taken anew at each call, so each call asks for a shot after that moment.
    auto firesAgain = [&] {
        return Play([&, before = gun.Missiles.front().Count] { return gun.Missiles.front().Count < before; }, 1000);
    };
    strike(first);
    ASSERT_TRUE(firesAgain());
    Play(60);
    strike(CityNamed("Minsk"));
    EXPECT_TRUE(firesAgain());
    // It was placed 90 km from the city, so 91 leaves one kilometre of play: it must have fired
    // again without setting out for the second target.
    EXPECT_LT(DistanceKmToLocation(gun, first.Position), 91);
    // Shells fall on a city until they are asked for elsewhere.
    EXPECT_TRUE(Play([&] { return DistanceKmToLocation(gun, first.Position) > 150; }, 4000));
}

}  // namespace
