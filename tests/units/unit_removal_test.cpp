#include "units/unit_removal.h"

#include "seams/units.h"
#include "state/units/dummy_units.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "unit_world.h"
#include "units/orders/new_orders.h"
#include "units/stand_ins.h"
#include "units/unit_queries.h"
#include "units/units_on_map.h"

class UnitRemoval : public UnitWorld {
  protected:
    // Killed and retired units are no longer in world.units, so they are freed here. This runs
    // before the base destructor, and the lists are cleared so that it finds no freed units in
    // them.
    ~UnitRemoval() override {
        UnitList* lists[] = {&world.killedUnits, &world.retiredUnits};
        for (UnitList* list : lists) {
            for (const UnitNode& node : *list) FreeUnit(node.unit);
            list->clear();
        }
    }
    static bool Lists(const UnitList& list, const Unit& unit) {
        return std::ranges::any_of(list, [&](const UnitNode& node) { return node.unit == &unit; });
    }
};

TEST_F(UnitRemoval, KilledBoardedAndWithdrawnUnitsGoDifferentWays) {
    Unit& alive = Add("Tank", 0, 0.3f, 0.3f);
    Unit& killed = Add("Tank", 0, 0.3f, 0.3f);
    Unit* boarded = &Add("Tank", 0, 0.3f, 0.3f);
    Unit* withdrawn = &Add("Tank", 0, 0.3f, 0.3f);
    // Negative power means killed. The other two leave without entering killedUnits: one is off
    // the map, the other goes to its owner's disassembled units.
    killed.power = -1;
    boarded->OnMap = false;
    withdrawn->Withdrawn = true;
    RemoveDeadUnits();
    ASSERT_EQ(world.units.size(), 1u);
    EXPECT_EQ(world.units.front().unit, &alive);
    EXPECT_TRUE(Lists(world.killedUnits, killed));
    EXPECT_EQ(world.killedUnits.size(), 1u);
    ASSERT_EQ(world.players[0].DisassembledUnits.size(), 1u);
    EXPECT_EQ(world.players[0].DisassembledUnits[0], withdrawn);
    // The list holds plain pointers, so it is emptied before the unit is freed.
    world.players[0].DisassembledUnits.clear();
    FreeUnit(boarded);
    FreeUnit(withdrawn);
}

TEST_F(UnitRemoval, WithABaseEverybodyInsideIsLost) {
    Unit& base = Add("AirBase", 0, 0.3f, 0.3f);
    Unit& plane = Add("TransportPlane", 0, 0.3f, 0.3f);
    Unit& tank = Add("Tank", 0, 0.3f, 0.3f);
    // Builds a chain, the plane in the base and the tank in the plane. Each round also takes one
    // entry off the world list, because guests are reached through their host.
    for (auto [host, guest] : {std::pair(&base, &plane), {&plane, &tank}}) {
        world.units.pop_back();
        host->Hosted = {{guest}};
        guest->Host = host;
        guest->OnMap = false;
    }
    base.power = -1;
    RemoveDeadUnits();
    // Only the base was given negative power; the loss has to pass down two levels.
    EXPECT_FALSE(IsAlive(plane) || IsAlive(tank));
}

TEST_F(UnitRemoval, AKilledUnitStaysWhileSomebodyNamesIt) {
    world.isHead = false;
    RecomputeProjectedValues(-1);
    Unit& killed = Add("Tank", 1, 0.7f, 0.3f);
    Unit& hunter = Add("Tank", 0, 0.3f, 0.3f);
    killed.power = -1;
    RemoveDeadUnits();
    auto sweep = [&](int times) {
        // Each pass moves the clock on by 60 ticks, after the sweep.
        for (int i = 0; i < times; i++, world.tick += 60) SweepUnreferencedObjects();
    };
    hunter.CurrentOrder = {InitUnitOrder(otAttack, killed.Position, &killed)};
    sweep(70);
    EXPECT_TRUE(Lists(world.killedUnits, killed));
    hunter.CurrentOrder.clear();
    // Counted from the last sweep that saw the order, these 60 reach 60 * 60 = 3600 ticks and the
    // unit still stays. The next one, at 3660, retires it.
    sweep(60);
    EXPECT_TRUE(Lists(world.killedUnits, killed));
    sweep(1);
    EXPECT_TRUE(Lists(world.retiredUnits, killed));
}

TEST_F(UnitRemoval, AnArrivingUnitTakesOverItsStandIn) {
    Unit* standIn = FindUnitOrStandIn(MakeUnitUID(Type("Tank").Id));
    ASSERT_TRUE(standIn);
    UnitSetUp bare;
    bare.ranges = bare.refill = false;
    Unit* arrived = NewUnit(&Type("Carrier"), 0, nullptr, bare);
    Unit* guest = NewUnit(&Type("Fighter"), 0, arrived, bare);
    arrived->Hosted = {{guest}};
    arrived->UID = standIn->UID;
    ASSERT_EQ(ResolveDummyUnit(arrived), standIn);
    EXPECT_EQ(standIn->Type, &Type("Carrier"));
    EXPECT_EQ(guest->Host, standIn);
    AddUnitToWorldList(*standIn);
    // A second call must not list the unit twice.
    AddUnitToWorldList(*standIn);
    EXPECT_EQ(world.units.size(), 1u);
    EXPECT_EQ(FindUnitByUID(standIn->UID), standIn);
}

TEST_F(UnitRemoval, UnitsStandInTheOrderOfDrawingWhoeverComesAndGoes) {
    UnitSetUp bare;
    bare.ranges = bare.refill = false;
    auto arrive = [&](const char* type) {
        Unit* unit = NewUnit(&Type(type), 0, nullptr, bare);
        unit->Position.SetFromMapCoords(0.3f, 0.3f);
        AddUnitToWorldList(*unit);
        return unit;
    };
    // Each round adds five units and loses one, which leaves 3 * 4 = 12.
    for (int round = 0; round < 3; round++) {
        Unit* first = arrive("Fighter");
        for (const char* type : {"Tank", "Carrier", "Fighter", "Tank"}) arrive(type);
        first->power = -1;
        EXPECT_TRUE(HasUnitsNear(0, first->Position, 1));
        RemoveDeadUnits();
    }
    EXPECT_EQ(world.units.size(), 12u);
    // Keys must not rise along the list; equal neighbours are allowed.
    EXPECT_TRUE(std::ranges::is_sorted(world.units, std::greater(),
                                       [](const UnitNode& node) { return GetDrawSortKey(*node.unit); }));
    for (const UnitNode& node : world.units) node.unit->Position.SetFromMapCoords(0.7f, 0.3f);
    world.tick++;
    GlobePoint left;
    left.SetFromMapCoords(0.3f, 0.3f);
    EXPECT_FALSE(HasUnitsNear(0, left, 1));
    world.units.front().unit->Position = left;
    // Position was assigned directly, so the cached place has to be dropped by hand before asking
    // again within the same tick.
    ResetPlaceCache(*world.units.front().unit);
    EXPECT_TRUE(HasUnitsNear(0, left, 1));
}
