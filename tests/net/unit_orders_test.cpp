#include "net/messages/unit_orders.h"

#include <map>

#include "headless_game.h"
#include "net/messages/unit_creation.h"
#include "players/economy/production.h"
#include "seams/units.h"
#include "state/map/city.h"
#include "state/units/unit_lookup.h"
#include "units/orders/new_orders.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

namespace {

// A tank beside a city of the player.
Unit* PlaceTank(int player) {
    RecentlyCreatedUnits.clear();
    UnitSetUp bare;
    bare.ranges = false;
    Unit* wish = NewUnit(FindUnitTypeByName("Tank", true), player, nullptr, bare);
    for (const auto& city : CurrentMap->Cities)
        if (city->Owner == player) wish->Position = city->Position;
    RequestCreate(*wish, nullptr, false);
    FreeUnit(wish);
    return RecentlyCreatedUnits.empty() ? nullptr : RecentlyCreatedUnits.back();
}

GlobePoint Beside(const Unit& unit) { return GlobePoint(unit.Position.mapX + 0.003f, unit.Position.mapY + 0.001f); }

TEST(UnitMessages, ANewUnitObeysInBothWorldsAlike) {
    HeadlessGame game;
    HeadlessGame::RunTo(20);
    Unit* tank = PlaceTank(0);
    ASSERT_TRUE(tank);
    uint32_t uid = tank->UID;
    HeadlessGame::RunTo(headWorld->tick + 1);
    ASSERT_EQ(FindUnitByUID(uid), tank);
    GlobePoint start = tank->Position, goal = Beside(*tank);
    GiveOrder(*tank, InitMoveOrder(goal), true);
    EXPECT_EQ(tank->PendingOrders.value().size(), 1u);

    std::map<int64_t, uint32_t> head;
    int compared = 0;
    while (referenceWorld->tick < 600 && !testing::Test::HasFailure()) {
        HeadlessGame::Frame();
        head[headWorld->tick] = HeadlessGame::Fingerprint(*headWorld);
        auto then = head.find(referenceWorld->tick);
        if (then == head.end()) continue;
        EXPECT_EQ(HeadlessGame::Fingerprint(*referenceWorld), then->second) << "tick " << referenceWorld->tick;
        compared++;
    }
    EXPECT_GT(compared, 100);
    EXPECT_NE(tank->Position.mapX, start.mapX) << "it never set out";
    EXPECT_EQ(Session.DesyncCount, 0);
}

TEST(UnitMessages, OrdersKeepWhatTheyAreThroughTheStream) {
    HeadlessGame game;
    HeadlessGame::RunTo(20);
    Unit* tank = PlaceTank(0);
    HeadlessGame::RunTo(headWorld->tick + 1);
    UnitOrder order = InitMoveOrder(Beside(*tank));
    order.opt.toBase = true;
    order.compl_ = 1.5f;
    order.automatic = true;
    order.TimeToRecalc = referenceWorld->tick - 3;
    tank->CurrentOrder = {order};
    tank->LastAttacked.push_back({.unit = tank, .value = int32_t(referenceWorld->tick - 5000), .uid = 0});
    tank->Position.height = 0.25f;
    tank->TargetHeadingNormal = {1, 0, 0};
    BitStream stream;
    WriteMovementState(*tank, stream, true, false, true);
    Unit copy;
    copy.Type = tank->Type;
    ReadMovementState(copy, stream, true, referenceWorld->tick);
    EXPECT_FALSE(stream.Exhausted());
    EXPECT_EQ(copy.UID, tank->UID);
    ASSERT_EQ(copy.CurrentOrder.size(), 1u);
    const UnitOrder& read = copy.CurrentOrder.front();
    EXPECT_EQ(read.opt, order.opt);
    EXPECT_EQ(read.compl_, 1.5f);
    EXPECT_TRUE(read.automatic);
    EXPECT_EQ(read.TimeToRecalc, order.TimeToRecalc);
    EXPECT_EQ(copy.LastAttacked.front().value, referenceWorld->tick - 4000) << "ages are kept up to 4000 ticks";
    EXPECT_EQ(copy.Position.height, 0.25f);
    EXPECT_EQ(copy.TargetHeadingNormal.x, 1);
    // A cut message leaves nothing half applied.
    BitStream cut(stream.Data(), stream.ByteCount() / 2);
    UnitPathAndOrders message;
    EXPECT_FALSE(ReadMessage(message, MessageForm::Reader(cut, message.Id, 0)));
}

}  // namespace
