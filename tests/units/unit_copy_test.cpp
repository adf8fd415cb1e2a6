/*
 * Copies units, resets their derived state and resolves references by UID, then checks which links
 * and values survive. Copying takes two steps that share state on the source units: CopyUnit makes
 * the copies, and ApplyBackReferences then connects them to one another and leaves CopyTarget null
 * on the sources. The fixture nests units by hand, so a host, its guest and the guest's own guest
 * form a chain through Host and Hosted.
 */
#include "units/unit_copy.h"

#include "seams/units.h"
#include "unit_world.h"
#include "units/orders/new_orders.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

class UnitCopies : public UnitWorld {
  protected:
    // Links both directions by hand: NewUnit receives the host, while Hosted and OnMap are set
    // here. The bare set-up skips ranges and refill.
    Unit& Aboard(Unit& host, const char* type) {
        UnitSetUp bare;
        bare.ranges = bare.refill = false;
        Unit* guest = NewUnit(&Type(type), host.Owner, &host, bare);
        guest->OnMap = false;
        host.Hosted.push_back({guest});
        return *guest;
    }
};

TEST_F(UnitCopies, CopiesReferToEachOther) {
    Unit& carrier = Add("Carrier", 0, 0.1f, 0.3f);
    Unit& ship = Aboard(carrier, "LandingShip");
    Unit& tank = Aboard(ship, "Tank");
    Unit& enemy = Add("Tank", 1, 0.7f, 0.3f);
    Unit& stranger = Add("Tank", 1, 0.7f, 0.31f);
    // The stranger is put first on purpose. It is not copied, yet its entry must not shift the
    // carrier's away from index 1.
    enemy.LastAttacked = {{&stranger, 5}, {&carrier, 7}};
    enemy.KillFlags = 1;
    enemy.TargetedCount = 3;
    enemy.Visibility[0].rattack = {{&tank, 9}};
    UnitOrder attack = InitUnitOrder(otAttack, enemy.Position, &enemy);
    attack.automatic = true;
    carrier.CurrentOrder = {InitTargetOrder(enemy.Position, &ship, &stranger), attack};
    carrier.PendingOrders = OrderList{attack};

    Unit* carrierCopy = CopyUnit(carrier);
    Unit* enemyCopy = CopyUnit(enemy);
    // Has to come after both copies. The carrier is copied before the enemy it attacks, so that
    // target has no copy yet when the first CopyUnit runs.
    ApplyBackReferences();

    Unit* shipCopy = carrierCopy->Hosted[0].unit;
    Unit* tankCopy = shipCopy->Hosted[0].unit;
    EXPECT_EQ(tankCopy->Host, shipCopy);
    EXPECT_EQ(tankCopy->UID, tank.UID);
    EXPECT_EQ(shipCopy->Host, carrierCopy);
    EXPECT_EQ(carrierCopy->CurrentOrder.front().subject, shipCopy);
    EXPECT_EQ(carrierCopy->CurrentOrder.front().target, nullptr);  // the stranger stayed behind
    EXPECT_EQ(carrierCopy->CurrentOrder.back().target, enemyCopy);
    EXPECT_TRUE(carrierCopy->CurrentOrder.back().automatic);
    EXPECT_FALSE(carrierCopy->PendingOrders);
    EXPECT_EQ(enemyCopy->LastAttacked[1].unit, carrierCopy);
    EXPECT_EQ(enemyCopy->Visibility[0].rattack[0].unit, tankCopy);
    // The source holds 1 and 3 here; the copy starts both from zero.
    EXPECT_EQ(enemyCopy->KillFlags + enemyCopy->TargetedCount, 0);
    for (Unit* unit : {&carrier, &ship, &tank, &enemy}) EXPECT_EQ(unit->CopyTarget, nullptr);
    // Frees the copied ship and tank as well, since guests go with their host.
    FreeUnit(carrierCopy);
    FreeUnit(enemyCopy);
}

TEST_F(UnitCopies, OnlyWhatFliesKeepsItsFuelThroughAReset) {
    Unit& carrier = Add("Carrier", 0, 0.1f, 0.3f);
    Unit& aboard = Aboard(carrier, "Fighter");
    Unit& flying = Add("Fighter", 0, 0.1f, 0.35f);
    for (Unit* fighter : {&aboard, &flying}) {
        fighter->RangeLeft = 12;
        fighter->CurrentOrder = {InitMoveOrder(carrier.Position)};
        fighter->InRangeBitscale = 1;
        // The flag is true for the fighter aboard, which gets its full range back, and false for
        // the flying one, which keeps its 12.
        ResetDerivedState(*fighter, fighter == &aboard);
        EXPECT_TRUE(fighter->CurrentOrder.empty());
        EXPECT_EQ(fighter->InRangeBitscale, 0);
        EXPECT_EQ(fighter->Visibility[0].vis, 0);
    }
    EXPECT_EQ(flying.RangeLeft, 12);
    EXPECT_FLOAT_EQ(aboard.RangeLeft, GetFullRange(aboard));
    EXPECT_FLOAT_EQ(flying.Position.mapY, 0.35f);
    EXPECT_EQ(aboard.Position.mapY, 0);
}

TEST_F(UnitCopies, UnitsThatAreGoneLeaveTheListsOfALoadedOne) {
    Unit& city = Add("Carrier", 1, 0.7f, 0.3f);
    Unit& guest = Aboard(city, "Fighter");
    Unit& first = Add("Tank", 0, 0.1f, 0.3f);
    Unit& last = Add("Tank", 0, 0.1f, 0.31f);
    guest.Owner = 0;
    // The middle UID differs from the first tank's by 100 << 11, so the low 11 bits agree and yet
    // it names no unit. Three entries shrink to two, and their order stays.
    for (uint32_t uid : {first.UID, first.UID + (100u << 11), last.UID}) city.LastAttacked.push_back({nullptr, 4, uid});
    city.CurrentOrder = {InitMoveOrder(first.Position)};
    city.CurrentOrder.front().targetUID = first.UID;
    ResolveUIDReferences(city, false);
    ASSERT_EQ(city.LastAttacked.size(), 2u);
    EXPECT_EQ(city.LastAttacked[0].unit, &first);
    EXPECT_EQ(city.LastAttacked[1].unit, &last);
    EXPECT_EQ(city.CurrentOrder.front().target, &first);
    // The guest was given owner 0 above; resolving the city's references brings it back to its
    // host's owner.
    EXPECT_EQ(guest.Owner, 1);
}
