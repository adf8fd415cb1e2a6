/*
 * Plays short wars and checks who is attacked, whose orders end and which relations hold when
 * peace, partnership or the owner of land changes. There are two worlds: changes are made in the
 * head world, and the reference world follows later. Deciding gives the head world's counterpart
 * of a unit. Play runs both on for a number of steps, or until a condition holds, and tells
 * whether it did. So a test makes a change, plays until the reference world shows it, and then
 * looks at orders, missiles and relations.
 */
#include "net/messages/departure.h"
#include "net/messages/diplomacy.h"
#include "net/messages/events.h"
#include "net/messages/unit_settings.h"
#include "net/messages/votes.h"
#include "players/land/ownership_jobs.h"
#include "players/offer_items.h"
#include "players/offers.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "session/journal/log.h"
#include "session/view/refusals.h"
#include "state/map/region.h"
#include "state/units/route.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/cursor.h"
#include "units/placement.h"
#include "units/watched_war.h"

// Whom forces may shoot at, by order and by themselves.

namespace {

class Treaties : public WatchedWar {
  protected:
    // Whoever owns Cairo serves as the third party. The peace is set in both worlds at once, so
    // tests can start without playing until it arrives.
    Treaties() : neutral(CityNamed("Cairo").Owner) { SetRelationInBothWorlds(neutral, RelationPeace); }

    // Acts on the head world alone. Callers have to play on before they can expect the new
    // relation in the reference world.
    static void Relate(int player, int other, PlayerRelation relation) {
        HeadWorldScope scope;
        ChangeRelation(player, other, relation, 0);
    }
    // A click is refused when it yields no orders. The route is built along with them but isn't
    // needed here.
    static bool IsClickAccepted(Unit& unit, const GlobePoint& place, Unit* under) {
        Route route;
        return !BuildOrderAtCursor(unit, place, CommandAttack, under, route, {}).empty();
    }

    const int neutral;
};

TEST_F(Treaties, NobodyStrikesTheCitiesOfANationThatHasGivenUpUnlessOrderedAnew) {
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    Unit& tank = Add("Tank", LocalPlayer, Near("Moscow", 200, 0));
    Unit& city = *CityNamed("Moscow").CityUnit.reference;
    // Given as a request, so it takes effect only after some steps have been played.
    auto attack = [&](Unit& unit) { GiveOrder(unit, InitUnitOrder(otAttack, city.Position, &city), true); };
    attack(silo);
    attack(tank);
    Play(20);
    EXPECT_TRUE(HasOrderOfKind(silo, otAttack) && HasOrderOfKind(tank, otAttack));
    BroadcastPlayerSurrender(enemy);
    Play(20);
    // The surrender ends the order of the silo but not that of the tank, which attacks on the
    // ground.
    EXPECT_FALSE(HasOrderOfKind(silo, otAttack));
    EXPECT_TRUE(HasOrderOfKind(tank, otAttack));
    // The same order, given again after the surrender, is valid and must lead to a launch.
    attack(silo);
    EXPECT_TRUE(Play([] { return !referenceWorld->missiles.empty(); }, 3000));
}

TEST_F(Treaties, ProtectCitiesLandAndTroopsFromOrders) {
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    Unit& post = Add("CommandPost", enemy, Near("Moscow", 100, 0));
    // Stands near the command post so that the local player gets to see it, which the next wait
    // asks for.
    Add("RadarTruck", LocalPlayer, Near("Moscow", 160, 0));
    City& city = CityNamed("Moscow");
    ASSERT_TRUE(Play([&] { return post.Visibility[size_t(LocalPlayer)].vis && HasUsableWeapon(silo, false); }, 300));
    // A city, open land beside it with no unit under the cursor, and a unit. Each must be a valid
    // aim in war and a forbidden one in peace.
    const std::pair<GlobePoint, Unit*> aims[] = {
        {city.Position, city.CityUnit.reference}, {Near("Moscow", 30, 0), nullptr}, {post.Position, &post}};
    for (const auto& [place, under] : aims) EXPECT_TRUE(IsClickAccepted(silo, place, under));
    Relate(LocalPlayer, enemy, RelationPeace);
    ASSERT_TRUE(Play([&] { return !IsAtWarWith(LocalPlayer, enemy); }, 50));
    const int32_t people = city.Population.reference;
    for (const auto& [place, under] : aims) {
        EXPECT_FALSE(IsClickAccepted(silo, place, under));
        // Sends the order without the click, since the refusal must not rest on the cursor alone.
        // An order that arrives in another way has to be dropped as well.
        GiveOrder(silo, InitUnitOrder(otAttack, place, under), true);
        Play(30);
        EXPECT_FALSE(HasOrderOfKind(silo, otAttack));
    }
    // Long enough for something launched in spite of the peace to come down and cost lives.
    Play(1000);
    EXPECT_EQ(city.Population.reference, people);
}

TEST_F(Treaties, HoldWhenWhatWasFiredBeforeThemIsSeen) {
    Add("RadarStation", enemy, Near("Moscow", 3200, 0));  // it looks over Moscow, but not much further
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    // The silo has to be ready first, or the wait for its launch would also measure its
    // activation.
    ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(silo) == 0; }, 2000));
    Attack(silo, *CityNamed("Moscow").CityUnit.reference);
    ASSERT_TRUE(Play([] { return !referenceWorld->missiles.empty(); }, 2000));
    const Unit& missile = *referenceWorld->missiles.front().unit;
    Relate(enemy, LocalPlayer, RelationPeace);
    ASSERT_TRUE(Play([&] { return !IsAtWarWith(enemy, LocalPlayer); }, 50));
    // The order of events is the point here: peace first, then the first sight of the missile. Had
    // the enemy seen it before, the test would show nothing.
    ASSERT_FALSE(missile.Visibility[size_t(enemy)].vis);
    ASSERT_TRUE(Play([&] { return missile.Visibility[size_t(enemy)].vis != 0; }, 1000));
    Play(1000);
    EXPECT_FALSE(IsAtWarWith(enemy, LocalPlayer));
}

// The shown world still sees the last hits of the war when peace is made.
TEST_F(Treaties, HoldWhenTheyAreMadeAmidAFight) {
    Unit& tank = Add("Tank", LocalPlayer, Near("Madrid", 60, 0));
    Unit& other = Add("Tank", enemy, Near("Madrid", 80, 0));
    Attack(tank, other);
    // True while the head world has already counted a hit that the reference world has yet to
    // show. Peace is made just in that gap.
    ASSERT_TRUE(Play([&] { return Deciding(other).power < other.power; }, 2000));
    Relate(LocalPlayer, enemy, RelationPeace);
    Play(300);
    EXPECT_FALSE(IsAtWarWith(LocalPlayer, enemy));
}

TEST_F(Treaties, WhatWasFiredAtAnEnemyIsNoTreasonWhenHeJoinsTheAlliance) {
    Add("RadarStation", enemy, Near("Moscow", 3200, 0));
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    // The third party is a partner of the local player first and of the enemy later, with the
    // missile already on its way. Through him the two foes become allies.
    Relate(neutral, LocalPlayer, RelationPartnership);
    ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(silo) == 0; }, 2000));
    Attack(silo, *CityNamed("Moscow").CityUnit.reference);
    ASSERT_TRUE(Play([] { return !referenceWorld->missiles.empty(); }, 2000));
    Relate(neutral, enemy, RelationPartnership);
    ASSERT_TRUE(Play([&] { return IsAlliedWith(enemy, LocalPlayer); }, 50));
    // Time for the missile to end its flight. The check for an empty list makes sure that the
    // alliance was really put to the test.
    Play(3000);
    EXPECT_TRUE(referenceWorld->missiles.empty());
    EXPECT_TRUE(IsAlliedWith(neutral, LocalPlayer));
    EXPECT_TRUE(IsAlliedWith(enemy, LocalPlayer));
}

TEST_F(Treaties, WhatWasFiredAtLandThatFallsToSomebodyElseBeginsNoWarWithHim) {
    City& city = CityNamed("Moscow");
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    // Played once with a partner and once with somebody merely at peace. The region is handed back
    // to the enemy at the end, so that the second round starts from the same state.
    for (const PlayerRelation relation : {RelationPartnership, RelationPeace}) {
        Relate(neutral, LocalPlayer, relation);
        ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(silo) == 0 && HasUsableWeapon(silo, false); }, 2000));
        Attack(silo, *city.CityUnit.reference);
        ASSERT_TRUE(Play([] { return !referenceWorld->missiles.empty(); }, 2000));
        QueueRegionOwnerChange(city.RegionIndex, neutral);
        ASSERT_TRUE(Play([&] { return city.Owner == neutral; }, 2000));
        // The land must change hands while the missile is still in the air. Otherwise the hit
        // would have struck the enemy and proved nothing about the new owner.
        ASSERT_FALSE(referenceWorld->missiles.empty());
        const int32_t people = city.Population.reference;
        Play(3000);
        // Shows that the missile did come down on the city after it had changed hands.
        EXPECT_LT(city.Population.reference, people);
        // The relation must be what it was: an alliance in the first round and none in the second,
        // where only war is ruled out.
        EXPECT_EQ(IsAlliedWith(neutral, LocalPlayer), relation == RelationPartnership);
        EXPECT_FALSE(IsAtWarWith(neutral, LocalPlayer)) << relation;
        QueueRegionOwnerChange(city.RegionIndex, enemy);
        ASSERT_TRUE(Play([&] { return city.Owner == enemy; }, 2000));
    }
}

TEST_F(Treaties, AMissileThatLostItsTargetSparesWhoIsAtPeace) {
    Add("Cruiser", LocalPlayer, AtSea(0));
    // Just 5 away from the target, so it's the obvious next choice for a missile that looks for a
    // new one.
    const Unit& passer = Add("Bomber", neutral, AtSea(-125));
    Unit& target = Add("Bomber", enemy, AtSea(-130));
    // Looks through the head world, because that is where missiles choose their targets.
    auto isAny = [](const std::function<bool(const Unit&)>& test) {
        return std::ranges::any_of(headWorld->missiles, [&](const UnitNode& node) { return test(*node.unit); });
    };
    // Only a missile that can choose again is of use, so the target is kept until one is flying.
    ASSERT_TRUE(Play([&] { return isAny([](const Unit& missile) { return missile.MissileType->CanRetarget; }); }, 300));
    {
        // Destroys the target in the head world directly, which leaves the missile without its
        // aim.
        HeadWorldScope scope;
        Explode(Deciding(target), false, {}, nullptr);
    }
    auto isAimedAtPasser = [&](const Unit& missile) {
        // The aim of a missile is the target of its attack order, and it may have none at the
        // moment.
        const UnitOrder* flight = FindOrderOfKind(missile, otAttack);
        return flight && flight->target == &Deciding(passer);
    };
    EXPECT_FALSE(Play([&] { return isAny(isAimedAtPasser); }, 300));
}

// The shells that still fly when their target falls come down on whoever is there; bombs never fall exactly.
TEST_F(Treaties, WhatAUnitFiresByItselfAtAnEnemyBeginsNoWarWithPartnersBesideHim) {
    Relate(neutral, LocalPlayer, RelationPartnership);
    float south = 0;
    // Type of the attacker, its distance to the east, and whether the target is destroyed while
    // the shots are in the air.
    for (const auto& [type, east, falls] : {std::tuple("Artillery", 35.f, true), {"Bomber", 5.f, false}}) {
        SCOPED_TRACE(type);
        // Puts the rounds far apart, at 300 and at 600, so that units left over from the first
        // don't take part in the second.
        south += 300;
        Add("RadarTruck", LocalPlayer, Near("Moscow", 40, south));
        const Unit& target = Add("SupplyColumn", enemy, Near("Moscow", 0, south));
        // Placed right on the target, so that a shot meant for the enemy can't fail to endanger
        // him.
        const Unit& partner = Add("Tank", neutral, target.Position);
        Add(type, LocalPlayer, Near("Moscow", east, south));
        ASSERT_TRUE(Play([] { return !headWorld->missiles.empty(); }, 1000));
        if (falls) {
            HeadWorldScope scope;
            Explode(Deciding(target), false, {}, nullptr);
        }
        const float before = partner.power;
        // The partner has to be hurt first. The alliance is worth checking only after that.
        ASSERT_TRUE(Play([&] { return partner.power < before; }, 1000));
        Play(60);
        EXPECT_TRUE(IsAlliedWith(neutral, LocalPlayer));
    }
}

// Nobody is told whose it is.
TEST_F(Treaties, ClearingAMineBeginsNoWar) {
    Unit& mine = Add("SeaMine", neutral, AtSea(-60));
    Unit& sweeper = Add("Destroyer", LocalPlayer, AtSea(0));
    ASSERT_TRUE(Play([&] { return mine.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    Attack(sweeper, mine);
    ASSERT_TRUE(Play([&] { return !IsAlive(mine); }, 1000));
    // Leaves time for a war to break out after the mine is gone, before the relation is looked at.
    Play(60);
    EXPECT_FALSE(IsAtWarWith(LocalPlayer, neutral));
}

TEST_F(Treaties, AnAircraftWithoutFuelThatFallsBesideABaseBeginsNoWar) {
    Unit& own = AddReadyBase(Near("Madrid", 60, 0));
    // Lies 600 further east and 300 further south than the own base, a way of about 670, which is
    // more than the helicopter's fuel lasts for.
    const Unit& base = Add("AirBase", neutral, Near("Madrid", 660, 300));
    for (const PlayerRelation relation : {RelationPartnership, RelationPeace}) {
        Relate(neutral, LocalPlayer, relation);
        // Each round needs another helicopter from the base, as the one before has crashed.
        Unit& helicopter = *FindHostedUnitOfType(own, *Type("Helicopter"), true);
        Play(60);
        // The order goes to the base and names the helicopter to send. It has a place but no
        // target, so the flight is no attack.
        GiveOrder(own, InitTargetOrder(base.Position, &helicopter, nullptr), true);
        EXPECT_TRUE(Play([&] { return !IsAlive(helicopter); }, 20000));
        // Without this the helicopter might have fallen somewhere on the way, where it could harm
        // nobody's base.
        EXPECT_LT(helicopter.Position.DistanceTo(base.Position) * KmPerRadian, 1);
        Play(60);
        EXPECT_EQ(IsAlliedWith(neutral, LocalPlayer), relation == RelationPartnership);
        EXPECT_FALSE(IsAtWarWith(neutral, LocalPlayer));
    }
}

// Neither those that have lost their base nor those that look around for targets.
TEST_F(Treaties, WhoChoosesHisTargetHimselfAttacksOnlyEnemies) {
    constexpr uint8_t engagesFreely = 0x80;
    float place = 0;
    for (const int owner : {neutral, enemy})
        for (const char* type : {"Fighter", "AttackSubmarine"}) {
            // An aircraft and a ship at the same spot, so that the fighter and the submarine both
            // find something that suits them.
            Add("Bomber", owner, AtSea(place - 60));
            Add("Cruiser", owner, AtSea(place - 60));
            Unit& hunter = Add(type, LocalPlayer, AtSea(place));
            RequestPatrolEnabled(hunter, engagesFreely);
            // The hunter gets no attack order from the test. One that appears is its own choice,
            // and it may do so only where the owner is the enemy.
            EXPECT_EQ(Play([&] { return HasOrderOfKind(hunter, otAttack); }, 100), owner == enemy) << type;
            // Moves on by 700 so that the next hunter doesn't meet the targets of this one.
            place -= 700;
        }
}

// Near a coast, where a fighter may fire from abroad at who is over its own land.
TEST_F(Treaties, AFighterOnPatrolAttacksNobodyAtPeaceWhoMeansNoHarm) {
    Unit& base = Add("AirBase", LocalPlayer, Near("Lisbon", 0, 60));
    // Three cases: a neutral plane passing by is left alone, a neutral one on its way to attack
    // the base may be engaged in spite of the peace, and an enemy is engaged whatever he is up to.
    struct {
        int owner;
        bool comesToAttack;
    } const passers[] = {{neutral, false}, {neutral, true}, {enemy, false}};
    for (const auto& [owner, comesToAttack] : passers) {
        Unit& fighter = Add("Fighter", LocalPlayer, Near("Lisbon", -205, 0));
        Unit& passer = Add("AttackPlane", owner, Near("Lisbon", -192, 0));
        GiveOrder(fighter, InitUnitOrder(otPatrolPoint, fighter.Position), true);
        // The harmless ones get a goal far to the north and the others get the base as their
        // target, so only the order tells them apart.
        comesToAttack ? Attack(passer, base) : Move(passer, Near("Lisbon", -192, -500));
        EXPECT_EQ(Play([&] { return HasOrderOfKind(fighter, otAttack); }, 60), comesToAttack || owner == enemy);
        for (const Unit* unit : {&fighter, &passer}) {
            HeadWorldScope scope;
            // Clears the sky after each round. A plane left over could be attacked in the next one
            // and spoil its result.
            Explode(Deciding(*unit), false, {}, nullptr);
        }
        Play(60);
    }
}

TEST_F(Treaties, LandThatFallsToSomebodyAtPeaceIsAttackedNoLonger) {
    City& city = CityNamed("Moscow");
    Unit& gun = Add("Artillery", LocalPlayer, Near("Moscow", 100, 0));
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    // The two orders differ: the gun aims at the city's unit, the silo at a place without one.
    // Both have to end when the region changes hands.
    Attack(gun, *city.CityUnit.reference);
    GiveOrder(silo, InitUnitOrder(otAttack, Near("Moscow", 30, 0)), true);
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(gun, otAttack) && HasOrderOfKind(silo, otAttack); }, 50));
    QueueRegionOwnerChange(city.RegionIndex, neutral);
    ASSERT_TRUE(Play([&] { return city.Owner == neutral; }, 2000));
    Play(60);
    // Looks at both worlds, since an order that lived on in the head world could still be carried
    // out.
    for (const Unit* unit : {&gun, &silo})
        EXPECT_FALSE(HasOrderOfKind(*unit, otAttack) || HasOrderOfKind(Deciding(*unit), otAttack));
    // The player must be told why his units stopped, namely that the target is now at peace.
    auto saysWhy = [&](const EventLogEntry& entry) {
        return entry.code == OrdersDoneEvent && entry.about.value == TargetAtPeace &&
               (entry.about.unit == &gun || entry.about.unit == &silo);  // one entry for both
    };
    EXPECT_TRUE(std::ranges::any_of(EventLog, saysWhy));
    EXPECT_FALSE(IsAtWarWith(LocalPlayer, neutral));
}

TEST_F(Treaties, AnAttackOrderedInPeaceSparesWhoHasBecomeAPartner) {
    Unit& ship = Add("Cruiser", LocalPlayer, AtSea(0));
    // Far enough away that the ship is still busy with its order when the partnership comes. The
    // patrol plane is there to see the target.
    Unit& target = Add("SupplyShip", neutral, AtSea(-1500));
    Add("PatrolPlane", LocalPlayer, AtSea(-1400));
    ASSERT_TRUE(Play([&] { return target.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    Attack(ship, target);
    // In mere peace the order is accepted. The partnership that follows is what has to end it, in
    // both worlds.
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(ship, otAttack); }, 50));
    Relate(neutral, LocalPlayer, RelationPartnership);
    ASSERT_TRUE(Play([&] { return IsAlliedWith(LocalPlayer, neutral); }, 50));
    EXPECT_FALSE(HasOrderOfKind(ship, otAttack) || HasOrderOfKind(Deciding(ship), otAttack));
}

TEST_F(Treaties, WhoJoinsTheEnemysPartnerFightsNoLonger) {
    Unit& base = Add("AirBase", enemy, Near("Madrid", 130, 130));
    Unit& tank = Add("Tank", LocalPlayer, Near("Madrid", 60, 130));
    // The third party first sides with the enemy. When he then becomes a partner of the local
    // player too, all three are allied.
    Relate(neutral, enemy, RelationPartnership);
    ASSERT_TRUE(Play([&] { return base.Visibility[size_t(LocalPlayer)].vis && IsAlliedWith(neutral, enemy); }, 200));
    Attack(tank, base);
    ASSERT_TRUE(Play([&] { return HasOrderOfKind(tank, otAttack); }, 50));
    Relate(neutral, LocalPlayer, RelationPartnership);
    ASSERT_TRUE(Play([&] { return IsAlliedWith(LocalPlayer, enemy); }, 50));
    // Gives the tank time to go on shooting if its order had survived, which would show in the
    // alliance as well.
    Play(400);
    EXPECT_TRUE(IsAlliedWith(LocalPlayer, enemy) && IsAlliedWith(LocalPlayer, neutral));
    EXPECT_FALSE(HasOrderOfKind(tank, otAttack));
}

TEST_F(Treaties, TroopsGoHomeEvenToACityWithoutAFreePlace) {
    City* haven = nullptr;
    // Prepares the map so that the only city left to go to is a full one. It has to share Moscow's
    // land area, because a tank can't cross to another. All the other cities of the player are
    // taken out of reach.
    for (const auto& city : CurrentMap->Cities) {
        if (city->Owner != LocalPlayer) continue;
        GlobePoint place;
        // Twenty failed tries in a row count as having no free place, and one success is enough to
        // rule the city out.
        int tries = 0;
        while (tries < 20 && !FindPlacementPoint(*Type("Tank"), city->Position, LocalPlayer, place)) tries++;
        if (!haven && city->LandArea == CityNamed("Moscow").LandArea && tries == 20)
            haven = city.get();
        else
            city->LandArea = -1;  // out of reach
    }
    ASSERT_TRUE(haven);
    const Unit& tank = Add("Tank", LocalPlayer, Near("Moscow", 60, 0));
    // Removes earlier entries, so that the first one found below stems from the peace.
    ClearEventLog();
    Relate(LocalPlayer, enemy, RelationPeace);
    const auto toldOf = [](const EventLogEntry& entry) { return entry.code == OrdersDoneEvent; };
    ASSERT_TRUE(Play([&] { return std::ranges::any_of(EventLog, toldOf); }, 400));
    // The reason given must be the way home. A full city is still a place to go to, so the tank
    // isn't told to destroy itself either.
    EXPECT_EQ(std::ranges::find_if(EventLog, toldOf)->about.value, SentHomeByPeace) << haven->Name;
    EXPECT_FALSE(HasOrderOfKind(tank, otSelfDestruct));
}

TEST_F(Treaties, TroopsStayInTheLandThatAPeaceGivesThem) {
    const City& city = CityNamed("Moscow");
    const int minsk = CityNamed("Minsk").RegionIndex;
    ASSERT_NE(minsk, city.RegionIndex);
    // Three cases: one stands in the land that will be ceded, one in land that stays with the
    // enemy, and one is driving from the second into the first.
    const Unit& holder = Add("Tank", LocalPlayer, Near("Moscow", 60, 0));
    const Unit& other = Add("Tank", LocalPlayer, Near("Minsk", 60, 0));
    Unit& comer = Add("Tank", LocalPlayer, Near("Minsk", 60, 20));
    Play(30);
    Move(comer, Near("Moscow", 60, 20));
    Play(30);
    ASSERT_EQ(GetTerritoryOwner(holder), enemy);
    ASSERT_EQ(GetTerritoryOwner(other), enemy);
    const GlobePoint place = holder.Position;
    const OfferItem peace{OfferCeaseFire, 36000};
    // Both sides grant the cease-fire, and the enemy adds the region of Moscow. The treaty thus
    // closes the border and moves it at once.
    ApplyOffer(MakeOffer(LocalPlayer, enemy, {peace}, {peace, {OfferTerritory, city.RegionIndex}}));
    ASSERT_TRUE(Play([&] { return city.Owner == LocalPlayer; }, 300));
    Play(200);
    EXPECT_TRUE(holder.CurrentOrder.empty());
    // Zero distance: the tank must not even set out and come back.
    EXPECT_EQ(holder.Position.DistanceTo(place), 0);
    EXPECT_FALSE(other.CurrentOrder.empty());
    // The one on its way keeps its goal, as that land now belongs to its own side.
    EXPECT_EQ(GetDestinationRegion(comer)->Index, city.RegionIndex);
}

TEST_F(Treaties, TroopsLeaveALandThatAVotedPeaceCloses) {
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Arkhangelsk", -100, -120));
    Unit& guest = Add("Tank", LocalPlayer, Near("Arkhangelsk", 0, 250));
    std::vector<Unit*> tanks;  // the ways of some lead along the border before they cross it
    // Five places from west to east times three from north to south make 15 tanks.
    for (float east = -100; east <= 300; east += 100)
        for (float south : {-400, -300, -200}) tanks.push_back(&Add("Tank", LocalPlayer, Near("Minsk", east, south)));
    Play(30);
    // The peace comes from a vote and not from a treaty between two players, so it closes the
    // borders by the peace timer.
    TellOrAsk(VoteResolution{VoteLengthenPeace, 100000});
    ASSERT_TRUE(Play([] { return IsPeaceTimerActive(); }, 50));
    const GlobePoint home = Near("Madrid", 60, 0);
    Route route;
    // The way out of a closed land must not be marked as blocked, or the tanks would be shut in.
    EXPECT_FALSE(BuildOrderAtCursor(*tanks[0], home, CommandMove, nullptr, route, {}).front().opt.wayBlocked);
    for (Unit* tank : tanks) Move(*tank, home);
    // The guest leaves by sea: it is to meet the landing ship and must be aboard in the end.
    GiveOrderToUnitOrHost(guest, BuildRendezvousOrder(guest, ship, route), true);
    auto isHome = [&](const Unit* tank) { return GetTerritoryOwner(*tank) == LocalPlayer; };
    EXPECT_TRUE(Play([&] { return std::ranges::all_of(tanks, isHome); }, 15000));
    EXPECT_EQ(guest.Host, &ship);
}

TEST_F(Treaties, MissilesAreStoppedInAPeaceThatIsVotedWhileTheyFly) {
    Stock(enemy, "CruiseMissile", 12);
    Add("MobileSam", LocalPlayer, Near("Madrid", 0, 20));
    Unit& cruiser = Add("Cruiser", enemy, AtSea(0));
    const City& city = CityNamed("Madrid");
    const int32_t people = city.Population.reference;
    Play(300);
    Attack(cruiser, *city.CityUnit.reference);
    // The missiles are in the air before the vote, so the attack itself was begun in war.
    ASSERT_TRUE(Play([] { return !referenceWorld->missiles.empty(); }, 1000));
    TellOrAsk(VoteResolution{VoteLengthenPeace, 100000});
    ASSERT_TRUE(Play([] { return referenceWorld->missiles.empty(); }, 5000));
    // All missiles are gone by now, and since nobody in the city has died, none of them got
    // through.
    EXPECT_EQ(city.Population.reference, people);
}

TEST_F(Treaties, ACarrierOffAClosedCoastSaysWhyItsAircraftStayAboard) {
    Unit& carrier = Add("Carrier", LocalPlayer, Near("Cairo", 0, -250));
    Unit& frigate = Add("Frigate", enemy, Near("Cairo", 0, -370));
    // The carrier must lie in waters that count as neutral's, as it's his closed territory that
    // keeps the aircraft aboard.
    ASSERT_EQ(GetTerritoryOwner(carrier), neutral);
    // The cease-fire is put into both worlds directly, so nothing has to be played before it
    // holds.
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        ExtendCeaseFire(LocalPlayer, neutral, 36000);
    }
    auto isReady = [&] {
        return GetLongestActivationDelay(carrier) == 0 && frigate.Visibility[size_t(LocalPlayer)].vis;
    };
    ASSERT_TRUE(Play(isReady, 2000));
    // The text must name the nation whose peace is in the way, even before an attack is ordered.
    EXPECT_NE(ExplainGroundedAircraft(carrier).find(PlayerTable[neutral].ResolvedName), std::string::npos);
    Attack(carrier, frigate);
    // A general order to attack launches nothing, and the reason for the wait has to name the same
    // nation.
    EXPECT_FALSE(Play([&] { return !carrier.LaunchedHosted.empty(); }, 300));
    EXPECT_NE(ExplainWait(carrier).find(PlayerTable[neutral].ResolvedName), std::string::npos) << ExplainWait(carrier);
    Unit& fighter = *FindHostedUnitOfType(carrier, *Type("Fighter"), true);
    // Names one fighter and its target. Such an explicit order does launch, so the restraint
    // applies to the choice that the carrier makes by itself.
    GiveOrder(carrier, InitTargetOrder(frigate.Position, &fighter, &frigate), true);
    EXPECT_TRUE(Play([&] { return !carrier.LaunchedHosted.empty(); }, 300));
}

}  // namespace
