#include "headless_game.h"
#include "net/messages/construction.h"
#include "net/messages/player_settings.h"
#include "net/messages/reconnect.h"
#include "players/economy/production.h"
#include "rules/construction_items.h"
#include "state/map/city.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

namespace {

// A tank in a city of the player.
Unit* PlaceTank(int player) {
    UnitSetUp bare;
    bare.ranges = false;
    Unit* tank = NewUnit(FindUnitTypeByName("Tank", true), player, nullptr, bare);
    for (const auto& city : CurrentMap->Cities)
        if (city->Owner == player) tank->Position = city->Position;
    referenceWorld->units.push_back({tank, 0});
    HashUnit(*referenceWorld, tank);
    return tank;
}

GlobePoint Beside(const Unit& unit) { return GlobePoint(unit.Position.mapX + 0.003f, unit.Position.mapY + 0.001f); }

TEST(UnitMessages, DriftedUnitsAreBroughtBack) {
    HeadlessGame game;
    HeadlessGame::RunTo(20);
    Unit* tank = PlaceTank(0);
    GlobePoint right = tank->Position;
    BitStream stream = Encode(UnitSync{});
    tank->Position = Beside(*tank);
    auto message = HearGameMessage(stream);
    ASSERT_TRUE(message);
    message->Apply();
    EXPECT_FLOAT_EQ(tank->Position.mapX, right.mapX);
    // A message that ends too early changes nothing.
    BitStream cut(stream.Data(), stream.ByteCount() / 2);
    EXPECT_FALSE(HearGameMessage(cut));
}

TEST(PlayerMessages, QueuesChangeOnlyThroughTheHeadWorld) {
    HeadlessGame game;
    HeadlessGame::Teach("Tank");
    HeadlessGame::RunTo(20);
    const ConstructionQueue& head = headWorld->players[0].Construction;
    const ConstructionQueue& shown = referenceWorld->players[0].Construction;
    UnitType* tank = FindUnitTypeByName("Tank", true);
    RequestConstruction(0, InitUnitConstructionItem(tank, 0, false), false, 3);
    size_t count = head.size();
    ASSERT_GT(count, 1u);
    HeadlessGame::RunTo(headWorld->tick + 1);
    ASSERT_EQ(shown.size(), count);
    const auto underMouse = shown.front().id;
    RequestConstructionRemove(0, shown.back());
    EXPECT_EQ(head.size(), count - 1);
    HeadlessGame::RunTo(headWorld->tick + 1);
    EXPECT_EQ(shown.front().id, underMouse);
    headWorld->players[0].APValue = {1, 0, 0};
    referenceWorld->players[0].APValue = {0.5f, 1 / 3.0f, 1 / 6.0f};
    RequestAPSplit(0);
    EXPECT_NEAR(headWorld->players[0].APValue[0], 0.5f, 1e-4f);
}

}  // namespace
