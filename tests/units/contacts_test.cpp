/*
 * Checks that the search for contacts, which puts off pairs that are far apart, finds what a look
 * at all pairs would. Contacts holds two destroyers of different players at measured distances
 * along a great circle; tests move one, call Look to run the step and advance the clock, then read
 * the visibility records. ManyContacts adds random crowds: Join places a unit, Move drives the
 * whole world, and CompareWithAllPairs recomputes ranges by brute force, so it belongs between
 * Look and Move. The last test plays one crowd twice under different threading and compares the
 * results.
 */
#include "units/contacts/contacts.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <random>

#include "core/geometry/great_circle.h"
#include "core/threads/parallel.h"
#include "rules/radars/radar_type.h"
#include "rules/units/values.h"
#include "state/technology.h"
#include "state/units/unit_fetch.h"
#include "unit_world.h"
#include "units/combat/target_search.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/schedule.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"
#include "units/units_on_map.h"

// The order of the members matters: the references bind into enemy and range is computed from both
// ships, so the ships come first. The constructor body runs after all of them and can use range.
class Contacts : public UnitWorld {
  protected:
    Contacts() {
        // What player 0 sees reaches player 2 as well. Player 3 gets no such share and serves as
        // the counter-check.
        world.players[0].Agreements.ShareRadarData = SlimPlayerSet(2);
        PutBeside(enemy, ship, range + 5);
    }
    // The step runs before the clock moves, so on return world.tick already names the tick that
    // the next step will work on.
    void Look(int ticks = 1) {
        for (int i = 0; i < ticks; i++) {
            StepContacts();
            world.tick++;
        }
    }
    static void PutBeside(Unit& unit, const Unit& other, float km) {
        // The arc leads from the other unit towards a point a little further along mapX. PointAt
        // takes a share of that arc, so the distance is turned into an angle and divided by the
        // arc's: 0.02 on an arc of 0.08 gives 0.25.
        GreatCircleArc way(other.Position.vector, GlobePoint(other.Position.mapX + 0.1f, other.Position.mapY).vector);
        unit.Position.SetFromVector(way.PointAt(km * RadiansPerKm / way.angle));
        // The position was written directly, so what was cached for the old place has to go before
        // the next look.
        ResetPlaceCache(unit);
    }
    // The longest reach among the spotter's radars against this target, leaving out radars whose
    // technology its owner has not researched. Without a usable radar the result is 0.
    static float GetRange(const Unit& spotter, const Unit& target) {
        float range = 0;
        for (const RadarReference& reference : *GetRadarTypeForUnit(&spotter))
            if (!reference.radar->Tech || IsTechnologyResearched(*reference.radar->Tech, spotter.Owner))
                range = std::max(range, GetProjectedValue(*reference.radar, RangeProperty, spotter, target));
        return range;
    }

    Unit& ship = Add("Destroyer", 0, 0.1f, 0.5f);
    Unit& enemy = Add("Destroyer", 1, 0.2f, 0.5f);
    // References into the live records, indexed by the player who looks: 0 owns the ship and 2 is
    // its partner. They change with each Look and need no refetching.
    const VisibilityRecord &mine = enemy.Visibility[0], &partners = enemy.Visibility[2];
    const float range = GetRange(ship, enemy);
};

TEST_F(Contacts, ATargetIsSeenAsSoonAsItIsInRange) {
    Look();
    EXPECT_FALSE(mine.vis || mine.ghost);
    // Speed times TickTime is the way covered in one tick. The tolerance of two steps below leaves
    // one for the move itself and one for being noticed a tick late.
    float step = GetSpeed(enemy) * TickTime, distance = range + 5;
    while (!mine.vis && distance > 0) {
        PutBeside(enemy, ship, distance -= step);
        Look();
    }
    EXPECT_NEAR(distance, range, 2 * step);
    EXPECT_EQ(mine.vis, int32_t(ship.UID));
    EXPECT_EQ(partners.vis, int32_t(ship.UID));
    EXPECT_FALSE(enemy.Visibility[3].vis);

    // It gets away: its last place stays on the map until somebody looks there.
    while (mine.vis && distance < 2 * range) {
        PutBeside(enemy, ship, distance += step);
        Look();
    }
    EXPECT_NEAR(distance, range, 2 * step);
    EXPECT_TRUE(mine.ghost && partners.ghost);
    // A copy, because mine refers to the live record, whose position may change while the ships
    // are moved.
    const GlobePoint lastPlace = mine.pos;
    // With a range of 100 the ghost lies about 100 from the ship and the enemy now at 300. Once
    // the ship stands on the ghost's place the enemy is still some 200 off, so it can't be seen
    // again.
    PutBeside(enemy, ship, 3 * range);
    ship.Position = lastPlace;
    ResetContacts(ship);
    Look(2);
    EXPECT_FALSE(mine.vis || mine.ghost || partners.ghost);
}

// Else each tick of a long war would ask more of them.
TEST_F(Contacts, TheLostAreNoNewcomers) {
    // This look takes the newcomers in. Without it the enemy would rightly still count as one when
    // it is removed.
    Look();
    enemy.power = -1;
    RemoveDeadUnits();
    EXPECT_TRUE(ListNewcomers().empty());
}

// Mods can make a speed negative.
TEST_F(Contacts, ASearchBearsAnyReach) {
    UnitType& type = *enemy.Type;
    for (const float speed : {-1e7f, std::nanf("")}) {
        // The type itself is changed, so the usual speed is put back at the end of each round. The
        // test has no expectation: it passes if a hundred ticks get through with a huge negative
        // speed and with NaN, for which each ordering comparison is false.
        const float usual = std::exchange(type.Speed, speed);
        RecomputeProjectedValues(-1);
        Look(100);
        type.Speed = usual;
    }
    // The loop restores the speed but not the values derived from it, so they are computed once
    // more.
    RecomputeProjectedValues(-1);
}

TEST_F(Contacts, UnitsOutOfReachAreLeftAlone) {
    Look();
    const ContactQueue& far = enemy.ContactSchedule->queues[FarSpotters];
    ASSERT_EQ(far.events.size(), 1u);
    const int64_t due = far.events.front().DueAt();
    // The gap is 5 km and both ships may close it at the same speed. At 0.05 km per tick each that
    // takes 5 / 0.1 = 50 ticks.
    EXPECT_NEAR(due, 5 / (2 * GetSpeed(enemy) * TickTime), 2);
    // Stops short of the due tick. An unchanged event shows that the pair was not looked at in the
    // meantime.
    Look(int(due) - 2);
    EXPECT_EQ(far.events.front().DueAt(), due);
    // All that speaks of a unit is void once it is looked at anew.
    ResetContacts(ship);
    EXPECT_TRUE(IsEmpty(far));
    Look();
    // The queue may still store events that have become void, so those that are current are
    // counted instead of taking its size.
    EXPECT_EQ(std::ranges::count_if(far.events, IsCurrent), 1);
}

TEST_F(Contacts, ACityNoticesTroopsHoweverLongNobodyCame) {
    Unit& city = *map->Cities[1]->CityUnit.head;
    ASSERT_GE(city.Owner, 0);
    const int enemyOwner = city.Owner == 0 ? 1 : 0;
    // Each player keeps his own relation to the other, so war has to be entered on both sides.
    for (auto [player, other] : {std::pair(city.Owner, enemyOwner), std::pair(enemyOwner, city.Owner)})
        world.players[player].Relations[other] = RelationWar;
    Unit& tank = Add("Tank", enemyOwner, 0.1f, 0.1f);
    // A negative radius of the city counts as 0, which leaves the tank's own radius as the reach.
    const float radius = std::max(0.0f, city.Type->OccupationRadius) + tank.Type->OccupationRadius;
    world.players[city.Owner].CeaseFire[enemyOwner] = world.players[enemyOwner].CeaseFire[city.Owner] = world.tick + 5;
    PutBeside(tank, city, radius / 2);
    Look(3);
    EXPECT_TRUE(city.PotentialBlockers.empty()) << "nobody besieges during a cease-fire";
    // Jumps to the end of the cease-fire. The tank was looked at while it held, so its contacts
    // are reset to have it judged anew.
    world.tick += 5;
    ResetContacts(tank);
    const float step = GetSpeed(tank) * TickTime;
    constexpr int approach = 700;  // several searches
    // Starts 700 steps outside the radius, so the tank has to be found by a schedule made long
    // before. If it were missed, the loop would end at distance 0 and the comparison below would
    // fail.
    float distance = radius + approach * step;
    PutBeside(tank, city, distance);
    while (city.PotentialBlockers.empty() && distance > 0) {
        PutBeside(tank, city, distance -= step);
        Look();
    }
    EXPECT_NEAR(distance, radius, 2 * step);
    PutBeside(tank, city, 2 * radius);
    ResetContacts(tank);
    Look(2);
    EXPECT_TRUE(city.PotentialBlockers.empty());
}

// Searches leave out far pairs, and in large wars several threads search; what they find must be what a look at all
// pairs would.
class ManyContacts : public Contacts {
  protected:
    static constexpr int Owners = 4;

    ManyContacts() {
        PlayerCount = Owners;
        // All players have all technologies, so no radar is left out for want of research.
        // Progress is written directly, hence the recomputation afterwards.
        for (Technology* technology : Technologies.all)
            for (auto& half : technology->progress) half.fill(technology->points);
        RecomputeProjectedValues(-1);
        for (int owner = 0; owner < Owners; owner++)
            for (int other = 0; other < Owners; other++)
                world.players[owner].Relations[other] = owner == other ? RelationAlliance : RelationWar;
    }
    // ManyUnits is global and a test may lower it, so the value found at construction is put back
    // for the tests that follow.
    ~ManyContacts() override { ManyUnits = usual; }
    float Fraction() { return float(random() % 10001) / 10000; }
    // Places a unit of the given type, or of a random one for null, in a patch of 0.04 by 0.04 of
    // the map, small enough for many to meet. Its random HeadingNormal is perpendicular to its
    // position, so turning about it later moves the unit along a great circle.
    void Join(const char* type = nullptr) {
        static constexpr std::array types{"Destroyer", "MissileBoat", "Artillery", "RadarTruck",
                                          "MobileSam", "Carrier",     "AirBase",   "RadarStation"};
        if (!type) type = types[random() % types.size()];
        Unit& unit = Add(type, int(random() % Owners), 0.3f + 0.04f * Fraction(), 0.48f + 0.04f * Fraction());
        if (!unit.Type->WeaponConfigs.empty())
            unit.Missiles = GetMissilesForUnit(unit.Type->WeaponConfigs.front(), unit);
        unit.HeadingNormal = PerpendicularAxis(unit.Position.vector, {Fraction(), Fraction(), Fraction()});
    }
    // Turns each unit about its HeadingNormal by the angle of one tick's way. Contacts are not
    // reset here: the schedule itself must have allowed for the movement.
    void Move() {
        for (const UnitNode& node : world.units) {
            Unit& unit = *node.unit;
            unit.Position.SetFromVector(
                RotateVec3Copy(unit.Position.vector, unit.HeadingNormal, GetSpeed(unit) * TickTime * RadiansPerKm));
        }
    }

    // Of every n-th unit.
    void CompareWithAllPairs(int n) {
        // Who is just crossing the border may be noticed a tick later.
        constexpr float crossingKm = 0.5f;
        int number = 0;
        for (const UnitNode& node : world.units) {
            if (++number % n) continue;
            Unit& unit = *node.unit;
            ByPlayer<float> margins{};
            // Exactly -crossingKm is not below the limit in the check further down. A player with
            // nobody near is therefore still tested, and must not see the unit.
            margins.fill(-crossingKm);
            const std::vector<Unit*> targets = ListUnitsInRange(*unit.ContactSchedule);
            for (const UnitNode& entry : world.units) {
                Unit& other = *entry.unit;
                if (other.Owner == unit.Owner) continue;
                const float distance = DistanceKmToUnit(unit, &other);
                float& margin = margins[size_t(other.Owner)];
                // The best margin of a player's units decides, since one spotter in range is
                // enough for him.
                margin = std::max(margin, GetRange(other, unit) - distance);
                const float reach = GetDisplayedAttackRange(unit, &other) - distance;
                const bool isNews = !other.ContactSchedule->RadarReady;  // looked at anew in the next tick
                if (std::fabs(reach) < crossingKm || isNews) continue;
                // Counting catches duplicates too: a target in reach must be listed exactly once,
                // others not at all.
                ASSERT_EQ(std::ranges::count(targets, &other), reach > 0)
                    << world.tick << ": " << unit.Type->Name << " at " << other.Type->Name << ' ' << reach;
                reached += reach > 0;
            }
            for (int player = 0; player < Owners; player++) {
                // Player 2 is told what player 0 sees, so his own radars can't explain what he
                // knows while player 0 sees the unit.
                const bool shared = player == 2 && unit.Visibility[0].vis;
                const float margin = margins[size_t(player)];
                if (player == unit.Owner || shared || (std::fabs(margin) < crossingKm)) continue;
                ASSERT_EQ(unit.Visibility[size_t(player)].vis != 0, margin > 0)
                    << world.tick << ": " << unit.Type->Name << " for " << player << ' ' << margin;
                seen += margin > 0;
            }
        }
    }

    std::mt19937 random{7};
    int seen = 0, reached = 0;
    const size_t usual = ManyUnits;
};

// Each tick goes by what held when it began, whoever is looked at first.
TEST_F(ManyContacts, WhoIsJammedSeesWorseFromTheNextTickOn) {
    // At 0.8 of the range the two see each other unless jammed. In each round the first look must
    // still succeed and the second fail, as the jamming found in one tick counts from the next.
    // Both ships take the jammed part, so their order in the world can't decide the outcome.
    PutBeside(enemy, ship, 0.8f * GetRange(ship, enemy));
    Unit& jammer = Add("JammerTruck", 0, 0, 0);
    jammer.Missiles = GetMissilesForUnit(jammer.Type->WeaponConfigs.front(), jammer);
    for (auto [jammed, other] : {std::pair(&ship, &enemy), std::pair(&enemy, &ship)}) {
        jammer.Owner = other->Owner;
        PutBeside(jammer, *jammed, 10);
        for (Unit* unit : {&ship, &enemy, &jammer}) ResetContacts(*unit);
        const VisibilityRecord& known = other->Visibility[size_t(jammed->Owner)];
        Look();
        EXPECT_TRUE(known.vis) << jammed->Owner;
        Look();
        EXPECT_FALSE(known.vis) << jammed->Owner;
    }
}

TEST_F(ManyContacts, NobodyIsMissedWhereverHeComesFrom) {
    for (int i = 0; i < 150; i++) Join();
    for (int tick = 0; tick < 1500; tick++) {
        if (tick % 100 == 50) Join();
        Look();
        if (tick % 7 == 0) CompareWithAllPairs(1);
        // A failed ASSERT in CompareWithAllPairs leaves that method alone, so the test has to stop
        // itself.
        if (HasFatalFailure()) return;
        Move();
    }
    EXPECT_GT(seen, 1000);
    EXPECT_GT(reached, 1000);
}

TEST_F(ManyContacts, NobodyIsMissedInAWarOfThousands) {
    // Below the 1600 units that join, so this war counts as a large one. Comparing every 20th unit
    // at ticks 1, 21 and 41 keeps the brute force affordable.
    ManyUnits = 1000;
    for (int i = 0; i < 1600; i++) Join();
    for (int tick = 0; tick < 60; tick++) {
        Look();
        if (tick % 20 == 1) CompareWithAllPairs(20);
        if (HasFatalFailure()) return;
        Move();
    }
    EXPECT_GT(seen, 300);
    EXPECT_GT(reached, 1000);
}

// Jammers make some see worse while others are looked at.
TEST(CrowdOfJammers, IsSeenTheSameHoweverManyThreadsLook) {
    // A fixture made by hand, because the test needs two worlds one after the other. TestBody is
    // pure virtual in the base and must be defined, though nothing calls it here.
    struct Crowd : ManyContacts {
        void TestBody() override {}
        std::vector<int32_t> Play() {
            std::vector<int32_t> told;
            int jammed = 0;
            // Every eighth is a jammer, which makes 200 of the 1600. The count of jammed readings
            // below proves that jamming really was at work.
            for (int i = 0; i < 1600; i++) Join(i % 8 ? nullptr : "JammerTruck");
            for (int tick = 0; tick < 30; tick++) {
                Look();
                Move();
                for (const UnitNode& node : world.units) {
                    told.push_back(node.unit->InRangeBitscale);
                    jammed += told.back() != 0;
                    for (const VisibilityRecord& record : node.unit->Visibility) told.push_back(record.vis);
                }
            }
            EXPECT_GT(jammed, 1000);
            return told;
        }
    };
    // The first crowd is destroyed at the end of this statement, before the second is built. Both
    // draw from the same seed, so they join and move alike, and a difference can come only from
    // how the work was shared out while WorksAlone was alive.
    const std::vector<int32_t> together = std::make_unique<Crowd>()->Play();
    const WorksAlone alone;
    EXPECT_TRUE(std::make_unique<Crowd>()->Play() == together);
}
