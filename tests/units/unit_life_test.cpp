/*
 * Follows units from creation to release: first visibility, numbering of missiles, the freeing of
 * guests along with a host, and the marks that passes over linked units leave. TheUnitCounts.live
 * serves as the measure of what has been freed.
 */
#include "seams/units.h"
#include "state/units/unit_lookup.h"
#include "unit_world.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

using UnitLife = UnitWorld;

TEST_F(UnitLife, OnlyTheOwnerSeesANewUnit) {
    Unit& tank = Add("Tank", 1, 0.7f, 0.3f);
    // A vis of -1 marks the owner's own sight; the other nine players start at 0.
    for (int player = 0; player < 10; player++) EXPECT_EQ(tank.Visibility[player].vis, player == 1 ? -1 : 0);
    EXPECT_TRUE(tank.Visibility[1].know_exists);
    EXPECT_FLOAT_EQ(tank.power, GetFullPower(tank));
    EXPECT_EQ(FindUnitByUID(tank.UID), &tank);
}

TEST_F(UnitLife, AMissileForAnEstimateUsesNoNumber) {
    Unit& tank = Add("Tank", 1, 0.7f, 0.3f);
    MissileType& type = *MissileTypes().front();
    const int32_t counter = world.MissileCounter;
    UnitOrder order;
    order.target = &tank;
    // Passing an order makes this an estimate: it gets UID 0 and leaves the world's counter alone.
    // Without one, the missile takes a number and receives its own attack order.
    Unit* estimate = ConstructMissile(&type, &tank, 0, tank.Position, nullptr, nullptr, &order);
    EXPECT_EQ(estimate->UID, 0u);
    EXPECT_EQ(world.MissileCounter, counter);
    Unit* missile = ConstructMissile(&type, &tank, 0, tank.Position, nullptr, nullptr, nullptr);
    EXPECT_EQ(world.MissileCounter, counter + 1);
    EXPECT_EQ(missile->CurrentOrder.front().kind, otAttack);
    EXPECT_EQ(missile->Owner, 1);
    FreeUnit(estimate);
    FreeUnit(missile);
}

TEST_F(UnitLife, GuestsGoWithTheirHost) {
    const int32_t before = TheUnitCounts.live;
    UnitSetUp empty;
    empty.refill = false;
    Unit* carrier = NewUnit(&Type("Carrier"), 0, nullptr, empty);
    Unit* guest = NewUnit(&Type("Fighter"), 0, carrier);
    Unit* other = NewUnit(&Type("Fighter"), 0, nullptr);  // listed, but at home elsewhere
    carrier->Hosted = {{guest}, {other}};
    UnitList killed = {{carrier, 0}};
    // The entry starts at age 0 and outlasts the first call; the second one removes it.
    AgeKilledList(killed, 1, 20);
    EXPECT_EQ(killed.size(), 1u);
    AgeKilledList(killed, 1, 20);
    EXPECT_TRUE(killed.empty());
    // Three units were made and two freed. The other fighter has no Host, so being listed in
    // Hosted does not doom it, and the test must free it.
    EXPECT_EQ(TheUnitCounts.live, before + 1);
    FreeUnit(other);
}

TEST_F(UnitLife, PassesOverUnitsDontDisturbOneAnother) {
    Unit& host = Add("Carrier", 0, 0.1f, 0.3f);
    Unit& guest = Add("Fighter", 0, 0.1f, 0.3f);
    Unit& target = Add("Tank", 1, 0.7f, 0.3f);
    guest.Host = &host;
    guest.CurrentOrder = {InitUnitOrder(otAttack, target.Position, &target)};
    UnitWalk outer, inner;
    EXPECT_TRUE(outer.Visit(host));
    EXPECT_FALSE(outer.Visit(host));
    EXPECT_TRUE(inner.Visit(host));
    // Marks what the guest is linked to, here the target of its attack order, under the inner
    // walk's slot and stamp. The outer walk must not see that mark.
    StampLinkedUnits(guest, inner.Slot(), inner.Stamp());
    EXPECT_TRUE(inner.IsMarked(target));
    EXPECT_FALSE(outer.IsMarked(target));
}
