#include "units/contacts.h"

#include "core/great_circle.h"
#include "rules/radar_type.h"
#include "unit_world.h"
#include "units/contact_schedule.h"
#include "units/unit_queries.h"

class Contacts : public UnitWorld {
  protected:
    Contacts() {
        world.players[0].Agreements.ShareRadarData = 1 << 2;
        PutBeside(enemy, ship, range + 5);
    }
    void Look(int ticks = 1) {
        for (int i = 0; i < ticks; i++) {
            StepContacts();
            world.tick++;
        }
    }
    static void PutBeside(Unit& unit, const Unit& other, float km) {
        GreatCircleArc way(other.Position.vector, GlobePoint(other.Position.mapX + 0.1f, other.Position.mapY).vector);
        unit.Position.SetFromVector(way.PointAt(km * RadiansPerKm / way.angle));
        ResetPlaceCache(unit);
    }
    static float GetRange(const Unit& spotter, const Unit& target) {
        float range = 0;
        for (const RadarReference& reference : *GetRadarTypeForUnit(&spotter))
            if (!reference.radar->Tech || IsTechnologyResearched(*reference.radar->Tech, spotter.Owner))
                range = std::max(range, GetValueAgainstUnit(*reference.radar, RangeProperty, &spotter, &target));
        return range;
    }

    Unit& ship = Add("Destroyer", 0, 0.1f, 0.5f);
    Unit& enemy = Add("Destroyer", 1, 0.2f, 0.5f);
    const VisibilityRecord &mine = enemy.Visibility[0], &partners = enemy.Visibility[2];
    const float range = GetRange(ship, enemy);
};

TEST_F(Contacts, ATargetIsSeenAsSoonAsItIsInRange) {
    Look();
    EXPECT_FALSE(mine.vis || mine.ghost);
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
    const GlobePoint lastPlace = mine.pos;
    PutBeside(enemy, ship, 3 * range);
    ship.Position = lastPlace;
    ResetContacts(ship);
    Look(2);
    EXPECT_FALSE(mine.vis || mine.ghost || partners.ghost);
}

TEST_F(Contacts, UnitsOutOfReachAreLeftAlone) {
    Look();
    const ContactQueue& far = enemy.ContactSchedule->queues[FarSpotters];
    ASSERT_EQ(far.events.size(), 1u);
    const int64_t due = far.events.front().tick;
    EXPECT_NEAR(due, 5 / (2 * GetSpeed(enemy) * TickTime), 2);
    Look(int(due) - 2);
    EXPECT_EQ(far.events.front().tick, due);
    // All that speaks of a unit is void once it is looked at anew.
    ResetContacts(ship);
    EXPECT_TRUE(IsEmpty(far));
    Look();
    EXPECT_EQ(far.events.size(), 1u);
}
