/*
 * Writes units and orders to bit streams and save files, reads them back and compares. Three
 * routes are covered: a message that carries one unit with its guests, the text sections of a
 * save, and the snapshot of the unit lists. Since reading makes new objects, the tests free the
 * old units first where both would share the world, and compare against values noted earlier.
 * Streams that are cut short or hold unknown ids must be refused.
 */
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "rules/missiles/missile_type.h"
#include "seams/units.h"
#include "session/files/sections.h"
#include "state/units/unit_ids.h"
#include "unit_world.h"
#include "units/orders/forms.h"
#include "units/orders/new_orders.h"
#include "units/stand_ins.h"
#include "units/unit_forms.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

using UnitStreams = UnitWorld;

TEST_F(UnitStreams, AnOrderTakesOnlyTheFieldsThatItNeeds) {
    Unit& tank = Add("Tank", 1, 0.7f, 0.3f);
    world.tick = 1000;
    // The sums in the last column spell out the size of each order. The parts 24, 96 and 1 are in
    // all of them, so the first case takes 121 bits, and its two options cost nothing extra.
    // Returning to base or naming a configuration adds 8, a configuration with a hosted type adds
    // 16, and the attack with a height and a target adds 8 + 32 + 32, which makes 193.
    struct {
        OrderKind kind;
        OrderOptions options;
        uint8_t config, hostedType;
        float height;
        Unit* target;
        size_t bits;
    } const cases[] = {
        {otGoto, {.beyondReturnRange = true, .queued = true}, 0, 0, 0, nullptr, 24 + 96 + 1},
        {otGoto, {.toBase = true}, 0, 0, 0, nullptr, 24 + 8 + 96 + 1},
        {otAttack, {}, 0, 0, 7, &tank, 24 + 8 + 32 + 96 + 32 + 1},
        {otAttack, {}, 2, 3, 0, nullptr, 24 + 16 + 96 + 1},
        {otLaunchAircraft, {}, 2, 0, 0, nullptr, 24 + 8 + 96 + 1},
    };
    for (const auto& c : cases) {
        UnitOrder order = InitUnitOrder(c.kind, GlobePoint(0.2f, 0.3f), c.target);
        order.opt = c.options;
        order.ConfigID = c.config;
        order.HostedTypeID = c.hostedType;
        order.point.height = c.height;
        order.TimeToRecalc = 700;
        order.wp = true;
        BitStream stream;
        WriteOrderBits(order, stream);
        EXPECT_EQ(stream.BitCount(), c.bits);
        // Writing changes the order itself. Its time lies 1000 - 700 = 300 ticks back, but the
        // stream carries at most 255, so it becomes 1000 - 255 = 745. The sender thus keeps the
        // same value that the reader works out from its own tick of 1000.
        EXPECT_EQ(order.TimeToRecalc, 745);
        UnitOrder read = ReadOrderBits(stream, nullptr, 1000, true);
        EXPECT_EQ(read.TimeToRecalc, 745);
        EXPECT_EQ(read.opt, c.options);
        EXPECT_EQ(read.HostedTypeID, c.hostedType);
        EXPECT_EQ(read.target, c.target);
        EXPECT_EQ(read.point.height, c.height);
        EXPECT_NEAR(read.point.mapX, 0.2f, 1e-6f);
        EXPECT_TRUE(read.wp);
    }
}

TEST_F(UnitStreams, TheHeadWorldNumbersNewUnitsAnew) {
    Unit& carrier = Add("Carrier", 1, 0.7f, 0.3f);
    Unit& fighter = Add("Fighter", 1, 0.7f, 0.3f);
    // The fighter leaves the world list, as it travels inside the carrier's message.
    world.units.pop_back();
    carrier.Hosted = {{&fighter}};
    fighter.Host = &carrier;
    carrier.OwnName = "Resolute";
    carrier.CurrentOrder = {InitMoveOrder(GlobePoint(0.6f, 0.3f))};
    carrier.AutoFlags = 0;
    BitStream stream;
    WriteMessageBits(carrier, stream);
    for (bool head : {true, false}) {
        world.isHead = head;
        // Both rounds read the same stream, so it has to be rewound.
        stream.SetReadPosition(0);
        Unit* read = ReadUnitMessageBits(stream, 5);
        ASSERT_TRUE(read);
        // The head world gives the unit a new UID; another world keeps the one in the message.
        EXPECT_EQ(read->UID == carrier.UID, !head);
        EXPECT_EQ(read->Type, carrier.Type);
        EXPECT_EQ(read->OwnName, carrier.OwnName);
        EXPECT_EQ(read->AutoFlags, 0);
        EXPECT_EQ(read->CurrentOrder.size(), 1u);
        ASSERT_EQ(read->Hosted.size(), 1u);
        // Host, owner and the off-map state of the guest must be right on the copy, with its Host
        // pointing to the new carrier and not to the sent one.
        EXPECT_EQ(read->Hosted[0].unit->Host, read);
        EXPECT_EQ(read->Hosted[0].unit->Owner, 1);
        EXPECT_FALSE(read->Hosted[0].unit->OnMap);
        FreeUnit(read);
    }
    // A message that ends too early brings nothing and leaves nothing behind.
    const int32_t before = TheUnitCounts.live;
    // Tries each length from nothing up to two bytes short of the whole. The unchanged live count
    // afterwards shows that units read halfway, guests included, were freed again.
    for (size_t bytes = 0; bytes + 1 < stream.ByteCount(); bytes++) {
        BitStream cut(stream.Data(), bytes);
        EXPECT_FALSE(ReadUnitMessageBits(cut, 5));
    }
    EXPECT_EQ(TheUnitCounts.live, before);
}

TEST_F(UnitStreams, UnitsComeBackFromASaveAndFromASnapshot) {
    Unit& carrier = Add("Carrier", 1, 0.7f, 0.3f);
    Unit& fighter = Add("Fighter", 1, 0.7f, 0.3f);
    Unit& tank = Add("Tank", 0, 0.1f, 0.3f);
    world.units.erase(std::next(world.units.begin()));
    carrier.Hosted = {{&fighter, 1}};
    fighter.Host = &carrier;
    fighter.OnMap = false;
    // Quotes and a line break are in the name because the text form has to cope with them.
    carrier.OwnName = "The \"Resolute\"\n";
    carrier.CurrentOrder = {InitUnitOrder(otAttack, tank.Position, &tank)};
    carrier.AutoFlags = 0;
    carrier.PatrolPoints = {{GlobePoint(0.6f, 0.3f)}};
    carrier.Delays = {{WeaponDelay::HostingKey(1), 0.5f, 3}};
    carrier.LastAttacked = {{&tank, 17}};
    carrier.Visibility[0].ghost = carrier.Visibility[0].know_exists = true;
    carrier.Visibility[0].pos = GlobePoint(0.65f, 0.3f);
    // Half power tells a value that was really read from one that was merely filled up.
    carrier.power /= 2;
    world.tick = 20;

    TestFolders folders;
    FileStruct file;
    ASSERT_TRUE(file.Open("units.txt", "wb"));
    WriteUnitSections(file);
    file.Close();
    BitStream stream;
    WriteUnitListsStream(stream);

    // Noted before the loop, because its first round frees the carrier and the tank. From then on
    // the references to them must not be used.
    const std::string name(carrier.OwnName.View());
    const float power = carrier.power;
    const uint32_t uid = carrier.UID, tankUID = tank.UID;
    for (bool text : {true, false}) {
        SCOPED_TRACE(text ? "text" : "stream");
        // In the second round these are the units that the first round read. The fighter goes with
        // its host.
        for (const UnitNode& node : world.units) FreeUnit(node.unit);
        world.units.clear();
        if (text) {
            Parser reader;
            ASSERT_TRUE(reader.OpenFile("units.txt"));
            ReadUnitSections(reader, false);
        } else {
            ASSERT_TRUE(ReadUnitListsStream(stream));
        }
        ASSERT_EQ(world.units.size(), 2u);
        Unit& read = *world.units.front().unit;
        Unit& readTank = *world.units.back().unit;
        EXPECT_EQ(read.UID, uid);
        EXPECT_EQ(readTank.UID, tankUID);
        EXPECT_NEAR(read.power, power, 1e-3f);
        // The first 14 characters run up to and including the closing quote; the line break after
        // it is not compared.
        EXPECT_EQ(read.OwnName.View().substr(0, 14), name.substr(0, 14));
        EXPECT_EQ(read.AutoFlags, 0);
        ASSERT_EQ(read.Hosted.size(), 1u);
        EXPECT_EQ(read.Hosted[0].unit->Host, &read);
        EXPECT_FALSE(read.Hosted[0].unit->OnMap);
        ASSERT_EQ(read.CurrentOrder.size(), 1u);
        // The order and the list of attacks must lead to the newly read tank, not to the freed one
        // that they named when written.
        EXPECT_EQ(read.CurrentOrder.front().target, &readTank);
        ASSERT_EQ(read.LastAttacked.size(), 1u);
        EXPECT_EQ(read.LastAttacked[0].unit, &readTank);
        EXPECT_EQ(read.LastAttacked[0].value, 17);
        ASSERT_EQ(read.Delays.size(), 1u);
        EXPECT_EQ(read.Delays[0].O, 3);
        EXPECT_EQ(read.PatrolPoints.size(), 1u);
        EXPECT_NEAR(read.Visibility[0].pos.mapX, 0.65f, 1e-5f);
        EXPECT_EQ(read.Visibility[1].vis, -1);
    }
    // Every seventh length is tried. Whatever the previous reading left in the world is freed
    // first, so that the lists do not pile up.
    for (size_t bytes = 0; bytes < stream.ByteCount(); bytes += 7) {
        for (const UnitNode& node : world.units) FreeUnit(node.unit);
        world.units.clear();
        BitStream cut(stream.Data(), bytes);
        EXPECT_FALSE(ReadUnitListsStream(cut));
    }
}

TEST_F(UnitStreams, ASnapshotLoadsEachWithWhatHeHad) {
    MissileType& earlier = *FindMissileTypeByName("CruiseMissile", true);
    // Lists the loaded missiles in their stored order and skips entries with a count of zero, so
    // the comparison covers both order and number.
    auto listLoaded = [&] {
        std::vector<std::pair<const MissileType*, int>> loaded;
        for (const MissileLoadEntry& entry : world.units.front().unit->Missiles)
            if (entry.Count > 0) loaded.emplace_back(entry.type, entry.Count);
        return loaded;
    };
    // Four cases: the configured missile banned or not, each with an empty truck and with a loaded
    // one. A ban must neither take missiles away nor alter what an empty truck has.
    for (bool banned : {false, true})
        for (int left = 0; left < 2; left++) {
            Unit& truck = Add("MissileTruck", 1, 0.1f, 0.3f);
            truck.ConfigUsed = &truck.Type->WeaponConfigs.front();
            truck.Missiles.clear();
            if (left > 0) truck.Missiles = {{&earlier, left}, truck.ConfigUsed->Missiles.front()};  // in this order
            // The type is shared by all rounds, so the ban is set or lifted in each of them.
            truck.ConfigUsed->Missiles.front().type->DisabledForPlayers.fill(banned ? SlimPlayerSet::Everybody
                                                                                    : SlimPlayerSet());
            const auto before = listLoaded();
            BitStream stream;
            WriteUnitListsStream(stream);
            FreeUnit(&truck);
            world.units.clear();
            ASSERT_TRUE(ReadUnitListsStream(stream));
            // The truck is a new object by now; listLoaded looks it up through the world list
            // again.
            EXPECT_EQ(listLoaded(), before) << banned << left;
            FreeUnit(world.units.front().unit);
            world.units.clear();
        }
}

TEST_F(UnitStreams, AMissileWhoseLauncherWasLostAboardKeepsItsOwner) {
    Unit& bomber = Add("Bomber", 1, 0.7f, 0.3f);
    Unit* missile = ConstructMissile(FindMissileTypeByName("NuclearCruiseMissile", true), &bomber, 0,
                                     GlobePoint(0.1f, 0.3f), nullptr, nullptr, nullptr);
    world.missiles = {{missile}};
    world.units.clear();  // of the lost ones only those that stood on the map are listed
    BitStream stream;
    WriteUnitListsStream(stream);
    FreeUnit(missile);
    FreeUnit(&bomber);
    world.missiles.clear();
    ASSERT_TRUE(ReadUnitListsStream(stream));
    // The launcher is not in the snapshot, so the owner has to come back without it.
    EXPECT_EQ(world.missiles.front().unit->Owner, 1);
    FreeDummyUnits();
}

// Only one of the two worlds writes it.
TEST_F(UnitStreams, ASnapshotLeavesEachAsHeIs) {
    Unit& ship = Add("Frigate", 0, 0.3f, 0.9f);
    // A single step in the route shows whether writing trims or consumes it.
    ship.Route->AppendStep(ship.Position, ship.Position, 0);
    BitStream stream;
    WriteUnitListsStream(stream);
    EXPECT_EQ(ship.Route->steps.size(), 1u);
}

TEST_F(UnitStreams, WhatNoRuleKnowsEndsTheReading) {
    Unit& tank = Add("Tank", 1, 0.7f, 0.3f);
    MissileType& shell = *MissileTypes().back();
    tank.StoredMissiles = {{&shell, 2}};
    // Lends the shell an id that the reader will not recognise, just while the tank is written.
    // The real id must be back before the reading, or the written one would match a type again.
    const int32_t shellId = std::exchange(shell.Id, MissileTypeIdFromIndex(255));
    BitStream unknownWeapon;
    WriteBits(tank, unknownWeapon, false);
    shell.Id = shellId;
    EXPECT_FALSE(ReadUnitBits(unknownWeapon, false));

    UnitOrder order = InitMoveOrder(GlobePoint(0.2f, 0.3f));
    order.kind = otNone;
    BitStream unknownOrder;
    WriteOrderBits(order, unknownOrder);
    ReadOrderBits(unknownOrder, nullptr, 0, true);
    // ReadOrderBits hands back an order in any case, so the refusal shows in the stream, which
    // counts as exhausted.
    EXPECT_TRUE(unknownOrder.Exhausted());
}
