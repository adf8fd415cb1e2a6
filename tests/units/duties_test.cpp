/*
 * Plays scenes of a running war and checks that units carry out their duties: sieges, patrols,
 * landings, launches, supply and the reports in the player's event log. Each scene lives in two
 * worlds: orders and changes are decided in the head world and show later in the reference world,
 * whose units Add returns and whose counterparts Deciding gives. Tests give orders or write to the
 * head world inside a HeadWorldScope, then let Play run until a condition holds or a limit of
 * ticks is over. A value that a test forces, such as fuel, is written to both worlds so that they
 * stay in agreement.
 */
#include <set>

#include "net/messages/departure.h"
#include "net/messages/diplomacy.h"
#include "net/messages/events.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "net/messages/unit_supply.h"
#include "net/messages/votes.h"
#include "players/economy/production.h"
#include "players/votes.h"
#include "remote_wire.h"
#include "rules/construction_items.h"
#include "rules/explosions/explosion_type.h"
#include "rules/units/availability.h"
#include "session/journal/log.h"
#include "session/view/order_input.h"
#include "session/view/refusals.h"
#include "state/units/route.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/launch.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/cursor.h"
#include "units/ranges/rings.h"
#include "units/sieges/siege.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/watched_war.h"

namespace {

// The event log is shared by all tests, so it is cleared before and after each one. Otherwise a
// notice from one scene would satisfy WasTold in the next.
class Duties : public WatchedWar {
  protected:
    Duties() { ClearEventLog(); }
    ~Duties() override { ClearEventLog(); }

    // Does what a click of the player does: it builds the orders for the place or the unit under
    // the cursor and passes them on. False means that the click yields no order and nothing was
    // given. True says nothing about the outcome, which has to be awaited with Play.
    static bool Click(Unit& unit, int command, const GlobePoint& place, Unit* under = nullptr) {
        Route route;
        const OrderList orders = BuildOrderAtCursor(unit, place, command, under, route, {});
        if (!orders.empty()) GiveOrderToUnitOrHost(unit, orders, true);
        return !orders.empty();
    }
    // Looks through all that was logged since the last ClearEventLog, so an old notice counts as
    // well.
    static bool WasTold(int notice) { return std::ranges::count(EventLog, notice, &EventLogEntry::code) > 0; }
};

TEST_F(Duties, ACityFallsToASiegeAndIsFreeWhenTheBesiegerLeaves) {
    City& city = CityNamed("Moscow");
    Unit& tank = Add("Tank", LocalPlayer, Near("Moscow", 10, 0));
    ASSERT_TRUE(Play([&] { return city.CityUnit.reference->BesiegedSince >= 0; }, 500));
    // The mask must hold the besieger and nobody else.
    EXPECT_EQ(GetBesiegerMask(*city.CityUnit.reference, true), PlayerSet(LocalPlayer));
    // Asked while the siege runs, as the tick of the fall depends on it. The city must not fall
    // earlier, which the comparison with the reference world's tick checks.
    const int64_t due = GetTickOfFall(*city.CityUnit.reference);
    TheSpeedDial->speeds.fill(4);
    ASSERT_TRUE(Play([&] { return city.ToldAsTaken.reference; }, int(due)));
    EXPECT_GE(referenceWorld->tick, due);
    EXPECT_TRUE(WasTold(2168));
    EXPECT_GT(PlayerTable[LocalPlayer].ScoreExtra, 0) << "what is held counts before the game ends";
    // Once the tank is 300 km off, the siege has to end by itself and the city be free in both
    // worlds, which is why reference and head are both checked at the end.
    ASSERT_TRUE(Click(tank, CommandMove, Near("Moscow", 300, 0)));
    EXPECT_TRUE(Play([&] { return city.CityUnit.reference->BesiegedSince < 0; }, 3000));
    EXPECT_FALSE(city.ToldAsTaken.reference || city.ToldAsTaken.head);
}

// It is at peace with all by then.
TEST_F(Duties, WhoTakesACityOfANationThatHasGivenUpIsToldSo) {
    const City& city = CityNamed("Moscow");
    BroadcastPlayerSurrender(enemy);
    // Gives the surrender time to take effect, so that the siege is laid to a nation that has
    // already given up.
    Play(20);
    Add("Tank", LocalPlayer, Near("Moscow", 10, 0));
    TheSpeedDial->speeds.fill(4);
    ASSERT_TRUE(Play([&] { return city.ToldAsTaken.reference; }, 3000));
    EXPECT_TRUE(WasTold(2168));
}

// Only who stands near a city holds it, and bombs meet the one in its middle first.
TEST_F(Duties, ATakenCityIsHeldUntilTheLastOfTheTroopsFalls) {
    const City& city = CityNamed("Moscow");
    TheSpeedDial->speeds.fill(4);
    std::vector<Unit*> army;
    // Ends the leader of the group, or the last unit if it has no group, through the flags of its
    // counterpart in the head world. The leader has to be one of the army, or the loop that
    // empties the army would not get on. The five ticks let the loss take effect before the next
    // leader is looked up.
    auto loseLeader = [&] {
        Unit* leader = army.back()->Group ? army.back()->Group->leader : army.back();
        Deciding(*leader).KillFlags |= EndsByOrder;
        std::erase(army, leader);
        Play(5);
    };
    for (const auto& [east, south] : {std::pair(12.f, 0.f), {0.f, 12.f}, {-9.f, -9.f}}) {
        SCOPED_TRACE(east);
        for (const char* type : {"Tank", "Infantry", "Infantry", "MobileSam", "RadarTruck"}) {
            // The distance grows with the size of the army: to the east the five start 12, 24, 36,
            // 48 and 60 km out, so they arrive one after another.
            const auto steps = float(army.size() + 1);
            army.push_back(&Add(type, LocalPlayer, Near("Moscow", east * steps, south * steps)));
            if (army.size() > 1) Click(*army.back(), CommandFollow, army[0]->Position, army[0]);
        }
        // The first unit goes to the middle of the city and the others follow it. The hundred
        // ticks after the fall let them draw near before the first leader is lost.
        Move(*army[0], city.Position);
        ASSERT_TRUE(Play([&] { return city.ToldAsTaken.reference; }, 1000));
        Play(100);
        // Two of five fall, and the three that are left must hold the city without a break, so a
        // hundred ticks may not free it. Only when the army is empty does the city have to go
        // free.
        for (int fallen = 1; fallen <= 2; fallen++) {
            loseLeader();
            EXPECT_FALSE(Play([&] { return !city.ToldAsTaken.reference; }, 100)) << fallen;
        }
        while (!army.empty()) loseLeader();
        ASSERT_TRUE(Play([&] { return !city.ToldAsTaken.reference; }, 100));
    }
}

// A city that is gone for the game can't be besieged.
TEST_F(Duties, WhatIsBesiegedFallsAlsoWhenTheProgramOfItsOwnerWouldDestroyIt) {
    const Unit& city = *CityNamed("Moscow").CityUnit.reference;
    // Makes the enemy the player at the other end of the wire, so that what is handed to Receive
    // counts as sent by the program of the city's owner.
    ConnectWire(LocalPlayer, enemy);
    // That program reports the end of the city. The siege below must begin all the same.
    Receive(Encode(UnitEnds{CityNamed("Moscow").CityUnit.reference}), WirePeer);
    Play(30);
    Add("Tank", LocalPlayer, Near("Moscow", 10, 0));
    EXPECT_TRUE(Play([&] { return city.BesiegedSince >= 0; }, 500));

    // The base and the tank are 9 km apart, near enough for a siege. The report of its end comes
    // while it is besieged and must neither lift the siege nor put the base out of action.
    Unit& base = Add("RadarStation", enemy, Near("Moscow", 150, 100));
    Add("Tank", LocalPlayer, Near("Moscow", 141, 100));
    ASSERT_TRUE(Play([&] { return base.BesiegedSince >= 0; }, 1000));
    Receive(Encode(UnitEnds{&base}), WirePeer);
    Play(30);
    EXPECT_GE(base.BesiegedSince, 0) << "it is destroyed in the besieger's hands";
    EXPECT_TRUE(IsOperational(base));
}

// The truck stands where the station sees it and the tank doesn't.
TEST_F(Duties, ATakenBaseSeesAndIsSeen) {
    Add("RadarStation", enemy, Near("Moscow", 150, 100));
    // All three are on one line: the truck is 68 km from the station and 77 km from the tank. That
    // difference is what lets the station see it and not the tank.
    const Unit& truck = Add("RadarTruck", enemy, Near("Moscow", 218, 100));
    Add("Tank", LocalPlayer, Near("Moscow", 141, 100));
    const Unit* taken = nullptr;
    // Searches the world for a station that belongs to the player instead of keeping the enemy's
    // unit, so it doesn't matter whether the capture makes a new one. The pointer doubles as the
    // condition for Play.
    auto isTaken = [&] {
        for (const UnitNode& node : referenceWorld->units)
            if (node.unit->Owner == LocalPlayer && node.unit->Type->Name == "RadarStation") taken = node.unit;
        return taken;
    };
    ASSERT_TRUE(Play(isTaken, 4000));
    EXPECT_EQ(truck.Visibility[size_t(LocalPlayer)].vis, 0);
    // The record holds the UID of the spotter, so this proves that the station itself sees the
    // truck. The next line proves the opposite direction.
    EXPECT_TRUE(Play([&] { return truck.Visibility[size_t(LocalPlayer)].vis == int32_t(taken->UID); }, 4000));
    EXPECT_TRUE(Play([&] { return taken->Visibility[size_t(enemy)].vis == int32_t(truck.UID); }, 1000));
}

TEST_F(Duties, WhoMayCrossBordersInPeaceIsNotSaidToWaitForItsEnd) {
    Unit& commandos = Add("Commandos", LocalPlayer, Near("Moscow", 100, 100));
    // Set in both worlds, so that peace holds where orders are decided as well as where they are
    // shown.
    for (WorldState* world : {referenceWorld, headWorld}) world->peaceTimer = 100000;
    ASSERT_TRUE(Click(commandos, CommandMove, Near("Moscow", 300, 100)));
    // Being underway comes first: the commandos really move during the peace, and only then is the
    // lack of a reason for waiting worth anything.
    ASSERT_TRUE(Play([&] { return IsUnderway(commandos); }, 100));
    EXPECT_EQ(ExplainWait(commandos), "");
}

TEST_F(Duties, TroopsAboardAPlaneInItsAirfieldCountForTheirLimit) {
    Unit& airfield = Add("Airfield", LocalPlayer, Near("Madrid", -40, 60));
    Unit& commandos = Add("Commandos", LocalPlayer, Near("Madrid", -30, 60));
    // The commandos on the map already take one place of the limit, hence the maximum less one.
    const int left = GetRemainingBuildCount(*commandos.Type, LocalPlayer);
    EXPECT_EQ(left, commandos.Type->MaxNumberOnMap - 1);
    ASSERT_TRUE(Click(commandos, CommandMove, airfield.Position, &airfield));
    // Two levels deep: the commandos are in a plane and the plane is in the airfield. A count that
    // stopped at the first host would miss them and raise the number that is left.
    ASSERT_TRUE(Play([&] { return commandos.Host && commandos.Host->Host == &airfield; }, 3000));
    EXPECT_EQ(GetRemainingBuildCount(*commandos.Type, LocalPlayer), left);
}

TEST_F(Duties, ABaseKeepsItsPatrolsInTheAir) {
    Unit& base = Add("AirBase", LocalPlayer, Near("Madrid", -40, 60));
    const UnitTypeCountNode& patrol = base.Type->Patrol.front();
    RequestPatrolEnabled(base, 1);
    // The base has to bring up the full number by itself, as no launch is ordered here.
    ASSERT_TRUE(Play([&] { return std::ssize(base.LaunchedHosted) == patrol.count; }, 3000));
    const Unit& first = *base.LaunchedHosted.back().unit;
    EXPECT_EQ(first.Type, patrol.type);
    float fuel = first.RangeLeft;
    bool refuelled = false;
    // Each check stores the current fuel and compares it with the one before: 500 then 499 gives
    // false, 499 then 900 gives true. The result is kept once true, since the fuel falls again
    // right after.
    EXPECT_TRUE(Play([&] { return refuelled |= first.RangeLeft > std::exchange(fuel, first.RangeLeft); }, 10000));
    EXPECT_TRUE(IsAlive(first));
    // While one was being served the patrol may have been short, so the full number is awaited
    // again before it is switched off.
    EXPECT_TRUE(Play([&] { return std::ssize(base.LaunchedHosted) == patrol.count; }, 3000));
    RequestPatrolEnabled(base, 0);
    EXPECT_TRUE(Play([&] { return base.LaunchedHosted.empty(); }, 10000)) << "they stay at home then";
}

TEST_F(Duties, APatrolBesideItsBaseKeepsItsPostWhileItHasFuel) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    for (const char* name : {"Helicopter", "Fighter"}) {
        SCOPED_TRACE(name);
        Unit& aircraft = *FindHostedUnitOfType(base, *Type(name), true);
        // The post is 10 km from the base, so near that flying out and coming home look much
        // alike.
        GiveOrder(base, InitTargetOrder(Near("Madrid", -30, 60), &aircraft, nullptr), true);
        ASSERT_TRUE(Play([&] { return aircraft.OnMap; }, 200));
        // Reads the first order in the head world, so the aircraft must have one for as long as
        // this is asked.
        const auto turnsBack = [&] { return Deciding(aircraft).CurrentOrder.front().opt.toBase; };
        EXPECT_FALSE(Play(turnsBack, 500));
        // At most a third of the full range is left now, so rising above half of it below can only
        // come from being served. Afterwards the aircraft must keep to its post again.
        for (Unit* both : {&aircraft, &Deciding(aircraft)}) both->RangeLeft /= 3;
        EXPECT_TRUE(Play([&] { return aircraft.RangeLeft > GetFullRange(aircraft) / 2; }, 5000));
        EXPECT_FALSE(Play(turnsBack, 500));
    }
}

TEST_F(Duties, AnAircraftThatItsCarrierTakesInAndSendsOutAtOnceFliesInBothWorlds) {
    Unit& carrier = Add("Carrier", LocalPlayer, AtSea(0));
    // A carrier that has just been placed can't launch at once, so the test waits until no
    // activation delay is left.
    ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(carrier) == 0; }, 2000));
    ASSERT_TRUE(Click(carrier, CommandLaunchFirst, AtSea(100)));
    ASSERT_TRUE(Play([&] { return !carrier.LaunchedHosted.empty(); }, 200));
    Unit& aircraft = *carrier.LaunchedHosted.front().unit;
    Play(60);
    {
        HeadWorldScope scope;
        // Marks the head world as being in the middle of a tick, as it would be when a carrier
        // takes an aircraft in and sends it out in one step. The mark has to be removed before the
        // worlds run on.
        headWorld->tickInProgress = true;  // in the carrier's step, which comes before that of the aircraft
        const GlobePoint goal = AtSea(0, 100);
        // Landing and launch follow each other without a tick between them, so the reference world
        // has to carry out both at once and still end with the aircraft on the map.
        EXPECT_TRUE(EnterHost(Deciding(carrier), Deciding(aircraft), true, -1));
        EXPECT_TRUE(ReleaseHosted(Deciding(carrier), Deciding(aircraft), {.point = &goal}));
        headWorld->tickInProgress = false;
    }
    const int64_t staged = headWorld->tick;
    // What was done above belongs to the head world's current tick, so the reference world has to
    // get past that tick before it can be judged.
    EXPECT_TRUE(RunUntil([&] { return referenceWorld->tick > staged; }));
    EXPECT_TRUE(aircraft.OnMap);
    Play(60);
}

TEST_F(Duties, AnAircraftThatWaitsComesHomeWhenItIsCalledBack) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    ASSERT_TRUE(Click(base, CommandLaunchFirst, Near("Madrid", 300, 0)));
    ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 200));
    Unit& aircraft = *base.LaunchedHosted.front().unit;
    UnitOrder wait = InitUnitOrder(otWait, aircraft.Position);
    wait.compl_ = 15;
    GiveOrder(aircraft, wait, true);
    // The wait has to be in force before the recall, otherwise the test would show no more than an
    // aircraft coming home from a flight.
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(aircraft, otWait); }, 30));
    RecallLaunchedHosted(base);
    EXPECT_TRUE(Play([&] { return base.LaunchedHosted.empty(); }, 1500));
}

TEST_F(Duties, ASiloTakesNoOrderAgainstWhatIsTooNearForIt) {
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", -40, 60));
    // Both targets are tanks of the same enemy and get the same command, so the distance alone
    // makes the difference: the click on the near one must yield no order, that on the far one
    // must yield some.
    Unit& near = Add("Tank", enemy, Near("Madrid", 300, 0));
    Unit& far = Add("Tank", enemy, Near("Moscow", 60, 0));
    EXPECT_FALSE(Click(silo, CommandAttack, near.Position, &near));
    EXPECT_TRUE(Click(silo, CommandAttack, far.Position, &far));
    Play(100);
}

TEST_F(Duties, GunsFireAtWhatIsTooNearForTheMissiles) {
    Stock(LocalPlayer, "CruiseMissile", 12);
    Unit& cruiser = Add("Cruiser", LocalPlayer, AtSea(0));
    ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(cruiser) == 0; }, 200)) << "the missiles are ready too";
    // The target is a place with no unit, 20 km off. There is no loss to wait for, so an empty
    // list of orders is the sign that the firing was completed.
    ASSERT_TRUE(Click(cruiser, CommandAttack, AtSea(20)));
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(cruiser, otAttack); }, 100));
    EXPECT_TRUE(Play([&] { return cruiser.CurrentOrder.empty(); }, 1000));
}

TEST_F(Duties, GunsFireWhereTheMissilesAreBanned) {
    TellOrAsk(VoteResolution{VoteBanMissiles, FindMissileTypeByName("AntiShipMissile", true)->Id});
    Unit& boat = Add("MissileBoat", LocalPlayer, AtSea(0));
    Unit& target = Add("SupplyShip", enemy, AtSea(-120));
    // The target is 120 from the boat and 30 from this plane, which is there to spot it. The
    // attack is ordered once the target is visible, as the click needs a target that the player
    // knows.
    Add("PatrolPlane", LocalPlayer, AtSea(-90));
    ASSERT_TRUE(Play([&] { return target.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    ASSERT_TRUE(Click(boat, CommandAttack, target.Position, &target));
    EXPECT_TRUE(Play([&] { return !IsAlive(target); }, 4000));
}

// The blast comes in the tick in which it lands, when the world still lists it.
TEST_F(Duties, WhoHasJustLandedIsSafeFromABlastOutside) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Unit& shooter = Add("Tank", enemy, Near("Moscow", 60, 0));
    ASSERT_TRUE(Click(base, CommandLaunchFirst, Near("Madrid", 300, 0)));
    ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 200));
    Unit& aircraft = *base.LaunchedHosted.front().unit;
    // One more than the base holds while the aircraft is out. The count at the end shows that it
    // has got its place back.
    const size_t places = base.Hosted.size() + 1;
    {
        HeadWorldScope scope;
        Unit &host = Deciding(base), &guest = Deciding(aircraft);
        // Landing and blasts fall into the same tick of the head world, as no Play comes between
        // them. Five missiles go off at the guest's own position, so it survives only if it counts
        // as inside.
        ASSERT_TRUE(EnterHost(host, guest, true, 0));
        for (int i = 0; i < 5; i++)
            ResolveExplosionDamage(*LaunchMissile(&Deciding(shooter), FindMissileTypeByName("LongSam", true),
                                                  guest.Position, nullptr, nullptr, 1, -1, -1),
                                   nullptr);
    }
    Play(60);
    EXPECT_TRUE(IsAlive(aircraft));
    EXPECT_EQ(base.Hosted.size(), places);
}

TEST_F(Duties, FightersSentToAnotherBaseLandThereWhoeverIsNear) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Unit& other = Add("AirBase", LocalPlayer, Near("Madrid", 200, -500));
    // The first intruder appears about 117 km from the old base and the second about 306 km from
    // the new one, so a fighter is tempted near the start and later in the flight. The hangar is
    // given room before each round.
    for (const GlobePoint& intruder : {Near("Madrid", 60, 0), Near("Madrid", 260, -200)}) {
        while (!CanHostUnitType(other, *Type("Fighter"), false, false)) LoseGuest(other);
        ASSERT_TRUE(Click(base, CommandLaunchFirst, other.Position, &other));
        ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 200));
        const Unit& fighter = *base.LaunchedHosted.front().unit;
        Add("AttackPlane", enemy, intruder);
        EXPECT_TRUE(Play([&] { return !fighter.OnMap; }, 3000));
        // Being off the map could also mean that the fighter is lost or has gone home, so its host
        // is checked too.
        EXPECT_EQ(fighter.Host, &other);
    }
}

TEST_F(Duties, WhoCantLandWhereItWasSentFindsABaseWithinItsFuelAndSaysWhy) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Unit& other = Add("AirBase", LocalPlayer, Near("Madrid", 200, -500));
    Unit& third = Add("AirBase", LocalPlayer, Near("Madrid", 300, -600));
    // Each round has its own reason for a failed landing. If the base was full, the loop frees one
    // place at most, so of two fighters the second finds no room; in the other round a single one
    // is sent and its goal destroys itself.
    for (OrdersEnd end : {NoRoomAboard, HostLost}) {
        for (const Unit* host : {&other, &third})
            while (!CanHostUnitType(*host, *Type("Fighter"), false, false)) LoseGuest(*host);
        const size_t guests = third.Hosted.size(), sent = end == NoRoomAboard ? 2 : 1;
        for (size_t i = 0; i < sent; i++) ASSERT_TRUE(Click(base, CommandLaunchFirst, other.Position, &other));
        ASSERT_TRUE(Play([&] { return base.LaunchedHosted.size() == sent; }, 400));
        const Unit& first = *base.LaunchedHosted.front().unit;
        ASSERT_TRUE(Play([&] { return DistanceKmToUnit(first, &other) < 200; }, 2000));
        // Home is about 609 km from the goal, so within 200 km of the goal it is at least 409 km
        // away, too far for 400 km of fuel. The third base is about 141 km from the goal, at most
        // some 341 km from the fighter, and can be reached.
        for (const Unit* host : {&base, &Deciding(base)})
            for (const UnitRefNode& launched : host->LaunchedHosted) launched.unit->RangeLeft = 400;
        if (end == HostLost) GiveOrder(other, InitUnitOrder(otSelfDestruct, other.Position), true);
        EXPECT_TRUE(Play([&] { return third.Hosted.size() > guests; }, 1000));
        // The log is not cleared between the rounds, but each looks for its own reason and so
        // can't be satisfied by the report of the other.
        EXPECT_TRUE(std::ranges::any_of(EventLog, [&](const EventLogEntry& entry) {
            return entry.code == OrdersDoneEvent && entry.about.value == end;
        }));
    }
}

// Its own base has a place for it, but is too far off.
TEST_F(Duties, WhoIsTakenOffItsWayToAnotherBaseLandsWhereItsFuelLasts) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Unit& other = Add("AirBase", LocalPlayer, Near("Madrid", 200, -500));
    enum Reason { Stopped, CalledBack, SentOnPatrol, BaseRelocated };
    for (const Reason reason : {Stopped, CalledBack, SentOnPatrol, BaseRelocated}) {
        SCOPED_TRACE(reason);
        while (!CanHostUnitType(other, *Type("Fighter"), false, false)) LoseGuest(other);
        const bool relocates = reason == BaseRelocated;
        // A base that relocates has to be taken down first. The fighter is launched once that work
        // is under way, and sent to a place instead of to the other base.
        if (relocates) {
            Click(base, CommandMove, Near("Berlin", 0, 100));
            ASSERT_TRUE(Play([&] { return HasOrderOfKind(base, otDisassemble); }, 30));
        }
        ASSERT_TRUE(Click(base, CommandLaunchFirst, other.Position, relocates ? nullptr : &other));
        ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 200));
        Unit& fighter = *base.LaunchedHosted.front().unit;
        ASSERT_TRUE(Play([&] { return DistanceKmToUnit(fighter, &other) < 200; }, 2000));
        // With 400 km the way home is too long. With 900 km the old base would be in reach, so in
        // that round its relocation has to be what rules it out, not the fuel.
        for (Unit* both : {&fighter, &Deciding(fighter)}) both->RangeLeft = relocates ? 900 : 400;
        if (reason == Stopped) CancelOrders(fighter, true);
        if (reason == CalledBack) RecallLaunchedHosted(base);
        if (reason == SentOnPatrol) Click(fighter, CommandMove, Near("Madrid", 100, -400));
        if (relocates) Deciding(base).CurrentOrder.front().compl_ = 0;
        // The other base may take the fighter in, or become its host while it still flies. The
        // second check accepts a landing or more than the 900 km set above, which a flying fighter
        // can only have got by being served.
        EXPECT_TRUE(Play([&] { return !fighter.OnMap || fighter.Host == &other; }, 2000));
        EXPECT_TRUE(Play([&] { return !fighter.OnMap || fighter.RangeLeft > 900; }, 2000)) << "it lands, or is served";
        EXPECT_TRUE(IsAlive(fighter));
        EXPECT_EQ(fighter.Host, &other);
        // A fighter that was served and flies on is called in, so that the next round starts with
        // both lists of launched aircraft empty. Its first entry is then sure to be the new
        // fighter.
        if (fighter.OnMap) RecallLaunchedHosted(other);
        ASSERT_TRUE(Play([&] { return base.LaunchedHosted.empty() && other.LaunchedHosted.empty(); }, 3000));
    }
}

TEST_F(Duties, AircraftOnTheirWayToAnotherBaseTakeNoPartInStrikesOfTheOldOne) {
    Unit &base = AddReadyBase(Near("Madrid", -40, 60)), &other = Add("AirBase", LocalPlayer, Near("Madrid", 200, -500));
    Unit& tank = Add("Tank", enemy, Near("Madrid", -40, 300));
    // The drone is above the tank to make it visible, since the strike below needs a known target.
    Add("Drone", LocalPlayer, tank.Position);
    while (!CanHostUnitType(other, *Type("AttackPlane"), false, false)) LoseGuest(other);
    Unit& plane = *FindHostedUnitOfType(base, *Type("AttackPlane"), true);
    // The plane is assigned to the other base as it takes off. When the old base is told to attack
    // 30 ticks before the check, it must leave this plane out.
    GiveOrder(base, InitTargetOrder(other.Position, &plane, &other), true);
    ASSERT_TRUE(Play([&] { return plane.OnMap && tank.Visibility[LocalPlayer].vis > 0; }, 200));
    Attack(base, tank);
    Play(30);
    EXPECT_FALSE(HasOrderOfKind(plane, otAttack));
    EXPECT_TRUE(Play([&] { return !plane.OnMap; }, 4000));
    EXPECT_EQ(plane.Host, &other);
}

TEST_F(Duties, WhoFliesOnForWantOfABaseTurnsBackWhenOneHasRoom) {
    const Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    const Unit& bomber = Add("Bomber", LocalPlayer, Near("Madrid", 0, 200));
    // The bomber has a way to fly but no host, as the base is full. Only then is a place made
    // free, so the bomber must find it by itself.
    ASSERT_TRUE(Play([&] { return !bomber.CurrentOrder.empty(); }, 20));
    ASSERT_FALSE(bomber.Host);
    while (!CanHostUnitType(base, *bomber.Type, false, false)) LoseGuest(base);
    // It must belong to the base within 20 ticks, long before it lands, which the next check
    // awaits.
    ASSERT_TRUE(Play([&] { return bomber.Host == &base; }, 20));
    EXPECT_TRUE(Play([&] { return !bomber.OnMap; }, 2000));
}

TEST_F(Duties, AFighterTakenOffAChaseGoesForIntrudersAgainWhenItHasBeenHome) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Unit& first = Add("AttackPlane", enemy, Near("Madrid", 260, 60));
    // Nobody has ordered a launch, so the fighter rises because of the intruder.
    ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 200));
    Unit& fighter = *base.LaunchedHosted.front().unit;
    ASSERT_TRUE(Click(fighter, CommandMove, Near("Madrid", -240, 60)));
    // The first intruder is taken away, so that the attack awaited at the end can't be a return to
    // the old chase.
    GiveOrder(first, InitUnitOrder(otSelfDestruct, first.Position), true);
    ASSERT_TRUE(Play([&] { return DistanceKmToUnit(fighter, &base) > 150; }, 1000));
    // The player's order has marked the fighter as called back. That must not keep it from
    // intruders once it has been served, which more than the 300 km set below shows.
    EXPECT_TRUE(fighter.State & CalledBack);
    for (Unit* both : {&fighter, &Deciding(fighter)}) both->RangeLeft = 300;
    ASSERT_TRUE(Play([&] { return fighter.RangeLeft > 300; }, 1000));
    const Unit& second = Add("AttackPlane", enemy, Near("Madrid", 260, 60));
    EXPECT_TRUE(Play([&] { return HasOrderOfKind(fighter, otAttack, &second); }, 100));
}

TEST_F(Duties, AFighterGoesOnWithThePatrolThatItWasSentOnAfterAChase) {
    const GlobePoint post = Near("Madrid", 160, 60);
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    ASSERT_TRUE(Click(base, CommandLaunchFirst, post));
    ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 200));
    Unit& fighter = *base.LaunchedHosted.front().unit;
    auto isAtPost = [&] { return fighter.OnMap && DistanceKmToLocation(fighter, post) < 50; };
    ASSERT_TRUE(Play(isAtPost, 1000));
    // The intruder is 140 km beyond the post, so the fighter has to leave the post to reach it,
    // and must return when the intruder is gone.
    const Unit& intruder = Add("AttackPlane", enemy, Near("Madrid", 300, 60));
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(fighter, otAttack, &intruder); }, 200));
    ASSERT_TRUE(Play([&] { return !IsAlive(intruder) && isAtPost(); }, 3000));
    for (Unit* both : {&fighter, &Deciding(fighter)}) both->RangeLeft = 400;
    // More fuel than the 400 km set before means that the fighter has been served. Reaching the
    // post once more then shows that the player's patrol outlasted both the chase and the visit
    // home.
    ASSERT_TRUE(Play([&] { return Deciding(fighter).RangeLeft > 400; }, 1000));
    EXPECT_TRUE(Play(isAtPost, 1000));
}

TEST_F(Duties, ATransportPlaneTurnsRoundOnItsWayHomeToLandTroops) {
    Unit& base = Add("Airfield", LocalPlayer, Near("Madrid", -40, 60));
    Unit& plane = *FindHostedUnitOfType(base, *Type("TransportPlane"), true);
    Unit& infantry = Add("Infantry", LocalPlayer, Near("Madrid", -80, 60));
    {
        HeadWorldScope scope;
        // The infantry is put aboard in the head world without walking there. The test goes on
        // when the reference world shows it too.
        ASSERT_TRUE(EnterHost(Deciding(plane), Deciding(infantry), true, 0));
    }
    ASSERT_TRUE(Play([&] { return infantry.Host == &plane; }, 100));
    GiveOrder(base, InitTargetOrder(Near("Madrid", 0, -260), &plane, nullptr), true);
    ASSERT_TRUE(Play([&] { return DistanceKmToUnit(plane, &base) > 150; }, 2000));
    // Sends the plane home by an order whose target is the base. The new goal is given 60 ticks
    // later, while it is on that way.
    GiveOrder(plane, InitUnitOrder(otGoto, base.Position, &base), true);
    Play(60);
    const GlobePoint goal = Near("Madrid", 160, 160);
    ASSERT_TRUE(Click(plane, CommandLaunchFirst, goal));
    EXPECT_TRUE(Play([&] { return infantry.OnMap; }, 3000));
    // Troops may come down somewhat beside the goal, so 60 km are allowed. That is little against
    // the flight of more than 200 km from the base.
    EXPECT_LT(DistanceKmToLocation(infantry, goal), 60);
    EXPECT_TRUE(Play([&] { return !plane.OnMap; }, 3000)) << "then it goes home";
}

TEST_F(Duties, ATransportPlaneLandsTroopsBeforeItsWayHome) {
    Unit& base = Add("Airfield", LocalPlayer, Near("Madrid", -40, 60));
    Unit& plane = *FindHostedUnitOfType(base, *Type("TransportPlane"), true);
    const Unit& infantry = Add("Infantry", LocalPlayer, Near("Madrid", -80, 60));
    {
        HeadWorldScope scope;
        ASSERT_TRUE(EnterHost(Deciding(plane), Deciding(infantry), true, 0));
    }
    ASSERT_TRUE(Play([&] { return infantry.Host == &plane; }, 100));
    GiveOrder(base, InitTargetOrder(Near("Madrid", 0, -200), &plane, nullptr), true);
    ASSERT_TRUE(Play([&] { return DistanceKmToUnit(plane, &base) > 100; }, 2000));
    // The plane is on its way home before the launch is added.
    RecallLaunchedHosted(base);
    Play(30);
    Route route;
    OrderList launch = BuildOrderAtCursor(plane, Near("Madrid", 160, 0), CommandLaunchFirst, nullptr, route, {});
    // Queued, so it joins the orders that the plane has instead of replacing them. The troops must
    // still get out, although the way home came first.
    launch.front().opt.queued = true;
    GiveOrderToUnitOrHost(plane, launch, true);
    EXPECT_TRUE(Play([&] { return infantry.OnMap; }, 3000));
}

TEST_F(Duties, WhoIsSentToAnAircraftThatLandsFollowsItsCarrier) {
    Unit& base = Add("Airfield", LocalPlayer, Near("Madrid", -40, 60));
    Unit& plane = *FindHostedUnitOfType(base, *Type("TransportPlane"), true);
    Unit& infantry = Add("Infantry", LocalPlayer, Near("Madrid", -80, 60));
    {
        HeadWorldScope scope;
        ASSERT_TRUE(EnterHost(Deciding(plane), Deciding(infantry), true, 0));
    }
    Unit& carrier = Add("Carrier", LocalPlayer, AtSea(0));
    ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(carrier) == 0; }, 2000));
    GiveOrder(base, InitTargetOrder(Near("Madrid", -60, 60), &plane, nullptr), true);
    ASSERT_TRUE(Click(carrier, CommandLaunchFirst, AtSea(50)));
    ASSERT_TRUE(Play([&] { return !carrier.LaunchedHosted.empty() && plane.OnMap; }, 200));
    Unit& fighter = *carrier.LaunchedHosted.front().unit;
    // The infantry is to go to a fighter that is in the air at that moment. When the fighter lands
    // on the carrier, the order has to take the carrier's place as its goal.
    UnitOrder launch = InitTargetOrder(fighter.Position, &infantry, &fighter);
    launch.opt.queued = true;
    GiveOrder(plane, launch, true);
    RecallLaunchedHosted(carrier);
    ASSERT_TRUE(Play([&] { return !fighter.OnMap; }, 1000));
    // A copy of the place where the fighter came down. The carrier then has to be more than 20 km
    // from it, so an order that kept the old place would miss by far more than the 1 km allowed.
    const GlobePoint deck = carrier.Position;
    ASSERT_TRUE(Click(carrier, CommandMove, AtSea(-300)));
    ASSERT_TRUE(Play([&] { return DistanceKmToLocation(carrier, deck) > 20; }, 1000));
    ASSERT_EQ(plane.CurrentOrder.front().kind, otLaunchAircraft);
    EXPECT_LT(DistanceKmToLocation(carrier, plane.CurrentOrder.front().point), 1);
}

TEST_F(Duties, TroopsLeaveAPlaneOnlyWhereItStands) {
    Unit& base = Add("Airfield", LocalPlayer, Near("Madrid", -40, 60));
    Unit& plane = *FindHostedUnitOfType(base, *Type("TransportPlane"), true);
    // Brought down to the speed of the infantry, so that speed can't tell the plane and its
    // passengers apart.
    plane.Type->Speed = Type("Infantry")->Speed;
    const Unit& infantry = Add("Infantry", LocalPlayer, Near("Madrid", -80, 60));
    {
        HeadWorldScope scope;
        ASSERT_TRUE(EnterHost(Deciding(plane), Deciding(infantry), true, 0));
    }
    ASSERT_TRUE(Play([&] { return infantry.Host == &plane; }, 100));
    Unit& tank = Add("Tank", LocalPlayer, Near("Madrid", 160, 0));
    // Tells the tank to let the plane's passengers out, though the plane is in its airfield about
    // 209 km away. The troops must stay inside and the order must be dropped, not left standing.
    UnitOrder launch = InitTargetOrder(tank.Position, &plane, nullptr);
    launch.opt.nested = true;
    GiveOrder(tank, launch, true);
    EXPECT_FALSE(Play([&] { return infantry.OnMap; }, 300));
    EXPECT_TRUE(tank.CurrentOrder.empty());
}

TEST_F(Duties, TroopsAreAshoreWhenTheShipSaidAndNearTheCoast) {
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Madrid", -1200, 0));
    Unit& tank = Add("Tank", LocalPlayer, Near("Madrid", -80, 60));
    {
        HeadWorldScope scope;
        ASSERT_TRUE(EnterHost(Deciding(ship), Deciding(tank), true, 0));
    }
    ASSERT_TRUE(Play([&] { return tank.Host == &ship; }, 100));
    const GlobePoint goal = Near("Madrid", -100, 0);
    Route route;
    const OrderList landing = BuildOrderAtCursor(ship, goal, CommandLaunchFirst, nullptr, route, {});
    // The building of the orders also fills the route, from which the estimate below is made, so
    // it has to come first.
    ASSERT_EQ(landing.size(), 3u);
    const int told = EstimateRouteTicks(ship, tank, route);
    // Taken before the orders are given, so the measured time covers the whole trip: the sea
    // passage, the landing and the drive to the goal. It may differ from the estimate by a tenth.
    const int64_t start = referenceWorld->tick;
    GiveOrderToUnitOrHost(ship, landing, true);
    ASSERT_TRUE(Play([&] { return tank.OnMap; }, 2 * told));
    // The ship must bring the tank close to the coast before it lets it go, not put it ashore from
    // wherever its reach allows.
    EXPECT_LT(DistanceKmToUnit(tank, &ship), 110);
    ASSERT_TRUE(Play([&] { return DistanceKmToLocation(tank, goal) < 5; }, 2 * told));
    EXPECT_NEAR(double(referenceWorld->tick - start), told, 0.1 * told);
}

TEST_F(Duties, ALandingShipThatIsToldToFollowKeepsItsPlace) {
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Madrid", -1200, 0));
    Unit& destroyer = Add("Destroyer", LocalPlayer, Near("Madrid", -1170, 0));
    Unit& tank = Add("Tank", LocalPlayer, Near("Madrid", -80, 60));
    {
        HeadWorldScope scope;
        ASSERT_TRUE(EnterHost(Deciding(ship), Deciding(tank), true, 0));
    }
    ASSERT_TRUE(Play([&] { return tank.Host == &ship; }, 100));
    ASSERT_TRUE(Click(ship, CommandLaunchFirst, Near("Madrid", -100, 0)));
    ASSERT_TRUE(Play([&] { return DistanceKmToUnit(ship, &destroyer) > 60; }, 1000));
    ASSERT_TRUE(Click(ship, CommandFollow, destroyer.Position, &destroyer));
    // The distance from the ship to the point of its first order, so the ship must have one. The
    // check for the follow order comes first in the condition below, and getWay is not called
    // while it fails.
    auto getWay = [&] { return DistanceKmToLocation(ship, ship.CurrentOrder.front().point); };
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(ship, otFollow) && getWay() < 1; }, 3000));
    // For a thousand ticks the ship may not drift more than 10 km from its place beside the
    // destroyer, even with troops still aboard from the landing it was taken off.
    EXPECT_FALSE(Play([&] { return getWay() > 10; }, 1000));
}

TEST_F(Duties, LaunchesAskedForInQuickSuccessionAreOfDifferentGuests) {
    Unit& base = Add("AirBase", LocalPlayer, Near("Madrid", -40, 60));
    // Both clicks come without a tick between them. The second is made before the first has shown
    // in the base's orders, and must still pick another guest.
    for (float east : {100.0f, 160.0f}) ASSERT_TRUE(Click(base, CommandLaunchFirst, Near("Madrid", east, 60)));
    ASSERT_TRUE(Play([&] { return base.CurrentOrder.size() == 2; }, 100));
    EXPECT_NE(base.CurrentOrder.front().subject, base.CurrentOrder.back().subject);
}

TEST_F(Duties, OnlyAPatrolTravelsWithItsCarrier) {
    Unit& carrier = Add("Carrier", LocalPlayer, AtSea(0));
    ASSERT_TRUE(Click(carrier, CommandLaunchFirst, AtSea(-300)));
    ASSERT_TRUE(Play([&] { return !carrier.LaunchedHosted.empty(); }, 200));
    Unit& aircraft = *carrier.LaunchedHosted.front().unit;
    for (OrderKind kind : {otGoto, otPatrolPoint}) {
        GiveOrder(aircraft, InitUnitOrder(kind, AtSea(-400, 50)), true);
        ASSERT_TRUE(Play([&] { return HasOrderOfKind(aircraft, kind); }, 30));
        // The flag is tried with both kinds of order, so four cases are seen: the point travels
        // only for a patrol with the flag set, and in the other three it is a fixed place.
        for (int flags : {int(PatrolFollowsCarrier), 0}) {
            TellOrAsk(SetAutoFlags{&aircraft, uint8_t(flags)});
            ASSERT_TRUE(Play([&] { return aircraft.AutoFlags == flags; }, 30));
            const UnitOrder& order = *FindOrderOfKind(aircraft, kind);
            const bool travels = flags && kind == otPatrolPoint;
            // For a patrol that travels the point is an offset from the carrier, so adding the
            // carrier's position and normalizing gives the place on the globe. Otherwise the point
            // is that place already.
            const GlobePoint aim =
                travels ? GlobePoint(NormalizeVec3(carrier.Position.vector + order.point.vector)) : order.point;
            EXPECT_LT(aim.DistanceTo(AtSea(-400, 50)) * KmPerRadian, 5) << kind << " " << flags;
        }
    }
}

// Such a patrol is told from the carrier, and the host must know that.
TEST_F(Duties, AGuestsAircraftPatrolsWhereHeSendsItFromItsCarrier) {
    Unit& carrier = Add("Carrier", LocalPlayer, AtSea(0));
    ASSERT_TRUE(Click(carrier, CommandLaunchFirst, AtSea(-300)));
    ASSERT_TRUE(Play([&] { return !carrier.LaunchedHosted.empty(); }, 200));
    Unit& aircraft = *carrier.LaunchedHosted.front().unit;
    const int guest = LocalPlayer;
    RemoteWire& wire = ConnectWire(enemy, guest, true);
    // A guest has no head world to decide in, so it is hidden while the click is made and the
    // order goes out over the wire. It has to be back before the worlds run on.
    WorldState* const head = std::exchange(headWorld, nullptr);
    EXPECT_TRUE(Click(aircraft, CommandMove, AtSea(-100, 200)));
    headWorld = head;
    // The messages are moved out before the next ConnectWire sets up a new connection with the
    // other role. They are then received as the host would get them from his guest.
    const std::vector<std::string> clicks = std::move(wire.sent);
    ConnectWire(enemy, guest);
    for (const std::string& message : clicks) Receive(message, WirePeer);
    auto isThere = [&] { return DistanceKmToLocation(aircraft, AtSea(-100, 200)) < 50; };
    EXPECT_TRUE(Play(isThere, 3000));
}

TEST_F(Duties, AnAircraftWhoseBaseIsGoneFliesOnFromWhereItIs) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    ASSERT_TRUE(Click(base, CommandLaunchFirst, Near("Madrid", 300, 0)));
    ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 200));
    const Unit& aircraft = *base.LaunchedHosted.front().unit;
    const GlobePoint home = base.Position;
    ASSERT_TRUE(Play([&] { return DistanceKmToLocation(aircraft, home) > 100; }, 1000));
    GiveOrder(base, InitUnitOrder(otSelfDestruct, base.Position), true);
    // The aircraft must lose its host but not its life: more than 50 km from its old home shows
    // that it was not set back there, and a count of one that it is neither missing from the world
    // nor listed twice.
    ASSERT_TRUE(Play([&] { return !aircraft.Host; }, 1000));
    EXPECT_GT(DistanceKmToLocation(aircraft, home), 50);
    EXPECT_EQ(std::ranges::count(referenceWorld->units, &aircraft, &UnitNode::unit), 1);
    Play(50);
}

TEST_F(Duties, TroopsGoAboardAndAshoreAgainArmedAsTheyWere) {
    Stock(LocalPlayer, "NuclearTacticalMissile", 1);
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Madrid", 520, 100));
    Unit& truck = Add("MissileTruck", LocalPlayer, Near("Madrid", 200, 100));
    // The nuclear load is chosen before boarding, with a single missile in stock. A truck that was
    // armed anew on the way could not come back with the same load unnoticed.
    RequestUnitWeaponConfig(truck, nullptr, FindWeaponConfig(*truck.Type, "Nuclear"));
    ASSERT_TRUE(Click(truck, CommandMove, ship.Position, &ship));
    ASSERT_TRUE(Play([&] { return !truck.OnMap; }, 10000));
    EXPECT_EQ(truck.Host, &ship);
    const GlobePoint inland = Near("Madrid", 150, 250);
    ASSERT_TRUE(Click(ship, CommandLaunchFirst, inland));
    EXPECT_TRUE(Play([&] { return truck.OnMap && DistanceKmToLocation(truck, inland) < 5; }, 10000));
    EXPECT_TRUE(ship.Hosted.empty());
    // Stops the test if nothing is loaded, as the two checks below read the first entry.
    ASSERT_FALSE(truck.Missiles.empty());
    EXPECT_EQ(truck.Missiles.front().type->Name, "NuclearTacticalMissile");
    EXPECT_EQ(truck.Missiles.front().Count, 1);
}

TEST_F(Duties, AnIntruderIsReportedAndALostFighterIsReplacedFromTheReserve) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Add("Fighter", enemy, Near("Madrid", -40, 200));
    EXPECT_TRUE(Play([] { return WasTold(2173); }, 200));
    ASSERT_TRUE(Click(base, CommandLaunchFirst, Near("Madrid", 300, 0)));
    ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 200));
    Unit& lost = *base.LaunchedHosted.front().unit;
    GiveOrder(lost, InitUnitOrder(otSelfDestruct, lost.Position), true);
    // The loss has to free a place before the refill, otherwise a full hangar at the end would
    // prove nothing.
    ASSERT_TRUE(Play([&] { return HasFreeHangarSpace(base); }, 1000));
    // The reserve is raised in both worlds, as each keeps its own count.
    for (WorldState* world : {referenceWorld, headWorld})
        AddUnitTypeCount(world->players[size_t(LocalPlayer)].AvailableUnits, Type("Fighter"), 6);
    FillHostedUnits(base, {});
    EXPECT_TRUE(Play([&] { return !HasFreeHangarSpace(base); }, 100));
}

TEST_F(Duties, EveryEscortFightsAnIntruderWhateverItsPlace) {
    Unit& tank = Add("Tank", LocalPlayer, Near("Madrid", 60, 0));
    std::vector<Unit*> escorts;
    for (float south : {20, 40}) {
        escorts.push_back(&Add("Fighter", LocalPlayer, Near("Madrid", 60, south)));
        GiveOrder(*escorts.back(), InitUnitOrder(otFollow, tank.Position, &tank), true);
    }
    ASSERT_TRUE(Play(
        [&] {
            return std::ranges::all_of(escorts, [](const Unit* escort) {
                const UnitOrder* follow = FindOrderOfKind(*escort, otFollow);
                // Waits until each escort follows with a slot other than zero, so that the
                // intruder meets a formation in which both have found their places.
                return follow && follow->FormationSlot;
            });
        },
        100));
    Unit& intruder = Add("Fighter", enemy, Near("Madrid", 60, 80));
    // Collects who has attacked at some time, since the two need not do so in the same tick. The
    // result of Play is not used: the size of the set is compared afterwards.
    std::set<const Unit*> fighting;
    Play(
        [&] {
            for (const Unit* escort : escorts)
                if (HasOrderOfKind(*escort, otAttack, &intruder)) fighting.insert(escort);
            return fighting.size() == escorts.size();
        },
        100);
    EXPECT_EQ(fighting.size(), escorts.size());
}

TEST_F(Duties, AircraftAreTwiceAsFarFromABlast) {
    MissileType& type = *FindMissileTypeByName("LongSam", true);
    // One known explosion replaces those of the type, so the distances below can be given as
    // shares of its range.
    type.Explosions = {FindExplosionTypeByName("conventional_large")};
    Unit& shooter = Add("Tank", LocalPlayer, Near("Madrid", 60, 0));
    Unit& aircraft = Add("Helicopter", enemy, Near("Moscow", 400, 0));
    Play(30);
    HeadWorldScope scope;
    Unit& victim = Deciding(aircraft);
    // At twice the distance 0.7 of the range counts as 1.4 and spares the aircraft, while 0.3
    // counts as 0.6 and hurts it. Counted once, both would be within the range.
    for (auto [share, hurt] : {std::pair(0.7f, false), {0.3f, true}}) {
        // The size of the victim is added, so that the share is measured from its edge and not
        // from its middle.
        const float before = victim.power, km = share * type.Explosions.front()->Range + victim.Type->Size;
        GlobePoint place(victim.Position.mapX, victim.Position.mapY + km / 20480);
        // The same height as the victim's leaves the distance along the ground as the only
        // difference.
        place.height = victim.Position.height;
        Unit* missile = LaunchMissile(&Deciding(shooter), &type, place, nullptr, nullptr, 1, -1, -1);
        // The missile is set down at the place where it is to go off, as it has not flown there.
        missile->Position = place;
        ResolveExplosionDamage(*missile, nullptr);
        EXPECT_EQ(victim.power < before, hurt) << share;
    }
}

TEST_F(Duties, TroopsThatPeaceSendsHomeEndTheirPatrol) {
    Unit& tank = Add("Tank", LocalPlayer, Near("Moscow", 60, 0));
    const GlobePoint first = Near("Moscow", 120, 0);
    GiveOrder(tank, OrderList{InitMoveOrder(first), InitMoveOrder(Near("Moscow", 120, 60))}, true);
    Play(20);
    // The patrol is asked for once the two moves have had time to arrive, as it has to start from
    // the orders that the tank has.
    RequestPatrolPoints(tank, &first);
    ASSERT_TRUE(Play([&] { return !tank.PatrolPoints.empty(); }, 50));
    {
        HeadWorldScope scope;
        // Peace is made in the head world, as if decided there, while the tank is on the land of
        // the enemy.
        ChangeRelation(LocalPlayer, enemy, RelationPeace, 0);
    }
    EXPECT_TRUE(Play([] { return WasTold(OrdersDoneEvent); }, 400));
    Play(20);
    // The tank has orders, those of its way home, but the patrol must be forgotten in both worlds,
    // or it would lead back into the closed land.
    EXPECT_FALSE(tank.CurrentOrder.empty());
    EXPECT_TRUE(tank.PatrolPoints.empty() && Deciding(tank).PatrolPoints.empty());
}

TEST_F(Duties, ATruckThatStandsUpOnItsPatrolStaysThereUntilItDrivesAgain) {
    Unit& truck = Add("MissileTruck", LocalPlayer, Near("Madrid", 60, 0));
    const GlobePoint first = Near("Madrid", 120, 0), second = Near("Madrid", 120, 150);
    GiveOrder(truck, OrderList{InitMoveOrder(first), InitMoveOrder(second)}, true);
    Play(20);
    RequestPatrolPoints(truck, &first);
    // The truck is sent to stand up near the second point, 150 km from the first, so staying and
    // going on can be told apart.
    ASSERT_TRUE(Play([&] { return DistanceKmToLocation(truck, second) < 40; }, 6000));
    ASSERT_FALSE(truck.PatrolPoints.empty());
    ASSERT_TRUE(Click(truck, CommandStateUp, truck.Position));
    // Standing up turns the truck into another type, which is how the end of the change is
    // recognized. The patrol must neither move it in this state nor be lost by it.
    ASSERT_TRUE(Play([&] { return truck.Type->Name == "MissileTruckReady"; }, 1000));
    const GlobePoint place = truck.Position;
    Play(40);
    EXPECT_LT(DistanceKmToLocation(truck, place), 1);
    ASSERT_TRUE(Click(truck, CommandStateDown, truck.Position));
    EXPECT_TRUE(Play([&] { return DistanceKmToLocation(truck, first) < 40; }, 6000)) << "then it goes on";
}

TEST_F(Duties, WhoIsToldToMeetSomebodyNearByGoesNoFarther) {
    const Unit& atSea = Add("SupplyShip", LocalPlayer, AtSea(0));
    const LandingPair* landing = nullptr;
    // Finds a pair of points in the water and on the beach, so that ship and tank start next to
    // each other with the coast between them.
    CurrentMap->FindLandingPairNearTarget(atSea, Near("Madrid", -80, 60), landing, false);
    ASSERT_TRUE(landing);
    const GlobePoint water(landing->water.x, landing->water.y), beach(landing->land.x, landing->land.y);
    const GlobePoint inland = Near("Madrid", 0, 60);
    // Twice the tank goes inland, moving or attacking, and once the ship puts to sea. The other
    // one stays at the coast each time.
    for (const auto& [order, isShips] : {std::pair(InitMoveOrder(inland), false),
                                         {InitUnitOrder(otAttack, inland), false},
                                         {InitMoveOrder(AtSea(0)), true}}) {
        Unit &ship = Add("LandingShip", LocalPlayer, water), &tank = Add("Tank", LocalPlayer, beach);
        Unit &told = isShips ? ship : tank, &other = isShips ? tank : ship;
        GiveOrder(told, order, true);
        ASSERT_TRUE(Play([&] { return DistanceKmToUnit(tank, &ship) > 70; }, 3000));
        // When they are more than 70 km apart, the one that left is sent to the other. Being
        // aboard within 1000 ticks shows that they met at the nearby coast, and that the old
        // order, even an attack, was given up.
        ASSERT_TRUE(Click(told, CommandMove, other.Position, &other));
        EXPECT_TRUE(Play([&] { return tank.Host == &ship; }, 1000)) << order.kind << " " << isShips;
    }
}

TEST_F(Duties, TheJournalTellsOfPeaceAndOfWarsThatThePlayerHasNotAskedFor) {
    const int other = CityNamed("Cairo").Owner;
    // Clears the log before the change, so the notices found afterwards belong to it. The change
    // is made in the head world, as one that the player has not asked for.
    auto relate = [&](int player, int towards, PlayerRelation relation) {
        ClearEventLog();
        HeadWorldScope scope;
        ChangeRelation(player, towards, relation, 0);
    };
    ASSERT_TRUE(other != LocalPlayer && !IsAtWarWith(LocalPlayer, other));
    const Unit &shooter = Add("Tank", other, Near("Cairo", 0, 40)),
               &struck = Add("Tank", LocalPlayer, Near("Cairo", 0, 100));
    {
        HeadWorldScope scope;
        Unit& target = Deciding(struck);
        // A missile of the other nation hits the player's tank without a declaration of war, so
        // the war has to follow from the hit.
        Unit* missile = LaunchMissile(&Deciding(shooter), FindMissileTypeByName("AirToGroundMissile", true),
                                      target.Position, &target, &target, 1, -1, -1);
        missile->Position = target.Position;
        ResolveExplosionDamage(*missile, &target);
    }
    auto isToldWhy = [&](WarBeginning::Cause cause, int whose) {
        // The event carries players, cause and origin packed into one value. Packing the expected
        // beginning in the same way compares all three at once.
        const int value = WarBeginning{PlayerSet(other), cause, whose}.ToValue();
        return std::ranges::any_of(EventLog, [&](const EventLogEntry& entry) {
            return entry.code == WarBegunEvent && entry.about.value == value;
        });
    };
    EXPECT_TRUE(Play([&] { return isToldWhy(WarBeginning::AttackedUs, other); }, 50)) << "declared in his name";
    // The struck tank may not have survived, and peace needs somebody in that country whom it can
    // send home.
    Add("Tank", LocalPlayer, Near("Cairo", 0, 100));
    relate(LocalPlayer, other, RelationPeace);
    EXPECT_TRUE(Play([] { return WasTold(2162); }, 50));
    auto tellsOfClosedLand = [](const EventLogEntry& entry) {
        // The reasons from SentHomeByPeace upwards are accepted, so the test doesn't depend on
        // which of them is given.
        return entry.code == OrdersDoneEvent && entry.about.value >= SentHomeByPeace;
    };
    EXPECT_TRUE(Play([&] { return std::ranges::any_of(EventLog, tellsOfClosedLand); }, 400));
    relate(other, LocalPlayer, RelationWar);
    EXPECT_TRUE(Play([&] { return isToldWhy(WarBeginning::DeclaredIt, other); }, 50));
    relate(LocalPlayer, other, RelationPeace);
    ASSERT_TRUE(Play([&] { return !IsAtWarWith(LocalPlayer, other); }, 50));
    ClearEventLog();
    // Called without a HeadWorldScope, as the player's own request. He knows of this war, so it
    // has to begin without the notice.
    ChangeRelation(LocalPlayer, other, RelationWar, 0);
    EXPECT_TRUE(Play([&] { return IsAtWarWith(LocalPlayer, other); }, 50));
    EXPECT_FALSE(WasTold(2136));

    relate(LocalPlayer, other, RelationPeace);
    // Takes the first active player besides the two, so the war needs at least three.
    const int partner = (GetActivePlayerMask() - PlayerSet(LocalPlayer) - PlayerSet(other)).First();
    relate(partner, other, RelationWar);
    relate(LocalPlayer, partner, RelationPartnership);
    ASSERT_TRUE(Play([&] { return IsAlliedWith(LocalPlayer, partner); }, 50));
    // The policies are a mask of bits, of which this one alone is set.
    RequestAllianceUpdate(GetAllianceIndex(LocalPlayer), 1 << PolicyMutualDefence, nullptr);
    // The peace made just before still binds the player, so for 50 ticks the alliance may not draw
    // him into the war. With the cease-fire set to 0 in both worlds it must.
    EXPECT_FALSE(Play([&] { return IsAtWarWith(LocalPlayer, other); }, 50));
    for (WorldState* world : {headWorld, referenceWorld}) world->players[LocalPlayer].CeaseFire[other] = 0;
    EXPECT_TRUE(Play([&] { return isToldWhy(WarBeginning::IsOurAlly, partner); }, 50)) << "when a treaty runs out";
}

TEST_F(Duties, ABaseThatWaitsForAircraftGoesOnWithItsOrders) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Unit& tank = Add("Tank", enemy, Near("Madrid", 300, 60));
    // Leaves a place empty, so that the base has something to wait for.
    LoseGuest(base);
    for (const int command : {CommandAttackUnit, CommandMove}) {
        SCOPED_TRACE(command);
        const bool attacks = command == CommandAttackUnit;
        ASSERT_TRUE(Click(base, command, Near("Madrid", attacks ? 300 : 100, 60), attacks ? &tank : nullptr));
        // A base has to be taken down before it can move, so that is the order to look for after a
        // move command.
        const OrderKind kind = attacks ? otAttack : otDisassemble;
        ASSERT_TRUE(Play([&] { return HasOrderOfKind(base, kind); }, 30));
        FillHostedUnits(base, {.order = true});
        Play(30);
        // Both must hold at the same time: the base waits for aircraft, and its order is still
        // there 30 ticks later.
        EXPECT_TRUE(base.State & WaitsForGuests);
        EXPECT_TRUE(HasOrderOfKind(base, kind));
    }
}

TEST_F(Duties, AnEmptyQueueIsToldUnlessACarrierWillFillIt) {
    constexpr int QueueEmpty = 2105;
    Unit& ship = Add("Destroyer", LocalPlayer, AtSea(0));
    // The ship waits for nothing, for missiles or for guests. Only a carrier that waits for guests
    // will give the queue new work by itself, so in that case alone nothing is to be said.
    for (auto [supplies, isTold] : {std::pair(0, true), {int(WaitsForMissiles), true}, {int(WaitsForGuests), false}}) {
        ClearEventLog();
        {
            HeadWorldScope scope;
            Unit& waiting = Deciding(ship);
            // The flag is added for the length of one run of the queue and then taken back, so the
            // ship is not left waiting for something that it never asked for.
            const auto before = std::exchange(waiting.State, uint8_t(waiting.State | supplies));
            headWorld->players[LocalPlayer].Construction = {InitUnitConstructionItem(Type("Tank"), LocalPlayer, false)};
            // The queue holds a single tank and gets far more than that needs, so it is finished
            // and the queue runs empty in this call.
            RunConstructionQueue(LocalPlayer, 1e6f);
            waiting.State = before;
        }
        Play(40);
        EXPECT_EQ(WasTold(QueueEmpty), isTold) << supplies;
    }
}

TEST_F(Duties, ATankerPlaneSuppliesTheShipsBelow) {
    Unit& field = Add("Airfield", LocalPlayer, Near("Madrid", -40, 60));
    const Unit& ship = Add("Destroyer", LocalPlayer, AtSea(-300));
    // Shows that no other supply reaches the ship, so that what is found later must come from the
    // tanker plane.
    EXPECT_FALSE(IsInSupplyArea(ship));
    GiveOrder(field, InitTargetOrder(ship.Position, FindHostedUnitOfType(field, *Type("TankerPlane"), true), nullptr),
              true);
    EXPECT_TRUE(Play([&] { return IsInSupplyArea(ship); }, 8000));
}

TEST_F(Duties, WhoHasFiredEverythingIsLoadedAgainWhereThereAreSupplies) {
    Unit& tank = Add("Tank", LocalPlayer, Near("Moscow", 300, 0));
    Unit& ship = Add("Destroyer", LocalPlayer, AtSea(-300));
    // True if at least one weapon ring of the ship is disabled.
    auto hidesRange = [&] {
        const std::vector<RangeRing>& rings = GetRangeDisplays(ship).rings[WeaponRings];
        return std::ranges::any_of(rings, &RangeRing::disabled);
    };
    auto rounds = [](const Unit& unit) {
        int sum = 0;
        for (const MissileLoadEntry& entry : unit.Missiles) sum += entry.Count;
        return sum;
    };
    const int shells = rounds(tank), missiles = rounds(ship);
    ASSERT_GT(std::min(shells, missiles), 0);
    // The entries stay and their counts drop to 0, in both worlds, so the units still know what
    // they are to be loaded with.
    for (Unit* unit : {&tank, &ship})
        for (Unit* both : {unit, &Deciding(*unit)})
            for (MissileLoadEntry& entry : both->Missiles) entry.Count = 0;
    Play(1500);
    EXPECT_EQ(rounds(tank) + rounds(ship), 0) << "far from home";
    ASSERT_TRUE(hidesRange());
    // Switched on by hand, as the player would do it. The loading that follows must not switch the
    // rings off again.
    for (RangeRing& ring : GetRangeDisplays(ship).rings[WeaponRings]) ring.disabled = false;
    Add("SupplyColumn", LocalPlayer, Near("Moscow", 320, 0));
    Add("SupplyShip", LocalPlayer, AtSea(-320));
    // Both sums have to be exactly what they were at the start, so loading must neither stop early
    // nor go beyond the full load.
    EXPECT_TRUE(Play([&] { return rounds(tank) == shells && rounds(ship) == missiles; }, 2000));
    EXPECT_FALSE(hidesRange()) << "the ranges that the player has put on the map";
}

TEST_F(Duties, ALaunchFromEachSiloThatIsWatchedRaisesTheAlarm) {
    enum { LargeMissileLaunch = 2163 };
    Stock(enemy, "IntercontinentalMissile", 8);
    Add("RadarStation", LocalPlayer, Near("Madrid", 60, 0));
    // The truck is halfway between the two silos, 60 km from each, so both are watched.
    Add("RadarTruck", LocalPlayer, Near("Moscow", 0, 360));
    for (const float east : {300, 420}) {
        Unit& silo = Add("MissileSilo", enemy, Near("Moscow", 0, east));
        ASSERT_TRUE(Play([&] { return silo.Visibility[size_t(LocalPlayer)].ghost; }, 300));
        Attack(silo, *CityNamed("Madrid").CityUnit.reference);
        ASSERT_TRUE(Play([&] { return silo.LaunchedNuke; }, 3000));
        EXPECT_TRUE(Play([&] { return WasTold(LargeMissileLaunch); }, 200)) << east;
        // Without this the alarm for the first silo would still be in the log and count for the
        // second.
        ClearEventLog();
    }
}

TEST_F(Duties, ACarriersHelicoptersHuntSubmarines) {
    Unit& carrier = Add("Carrier", LocalPlayer, AtSea(0));
    ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(carrier) == 0; }, 2000));
    // Supplies the sighting, so a submarine that is sunk below has been sunk by the carrier's
    // aircraft.
    Add("Frigate", LocalPlayer, AtSea(150, 95));  // hears the submarines, and can't reach them
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(carrier);
    const auto helicopters = std::ranges::find(types, Type("Helicopter"), &HostedTypeCount::type);
    // The launch commands are numbered from CommandLaunchFirst in the order of the listed types:
    // if helicopters are third, the command is CommandLaunchFirst + 2.
    const int launch = CommandLaunchFirst + int(helicopters - types.begin());
    // The helicopters are sent once by name and once by a general attack, where the carrier itself
    // has to choose the aircraft that can deal with a submarine. Each round gets a new one.
    for (const int command : {launch, int(CommandAttackUnit)}) {
        Unit& submarine = Add("AttackSubmarine", enemy, AtSea(150));
        ASSERT_TRUE(Play([&] { return submarine.Visibility[LocalPlayer].vis; }, 100));
        ASSERT_TRUE(Click(carrier, command, submarine.Position, &submarine)) << command;
        EXPECT_TRUE(Play([&] { return !IsAlive(submarine); }, 3000)) << command;
    }
}

}  // namespace
