#include "headless_game.h"
#include "net/messages/diplomacy.h"
#include "players/offers.h"

TEST(Gifts, LeaveTheReserveWhicheverDeliveriesTheyCameWith) {
    HeadlessGame game;
    for (Player& player : PlayerTable) player.AI = false;
    UnitType* tank = FindUnitTypeByName("Tank", true);
    for (WorldState* world : {headWorld, referenceWorld}) {
        world->players[0].AvailableUnits = {{tank, 1, -3}, {tank, 2, -2}, {tank, 2, -1}};
        world->players[1].AvailableUnits.clear();
    }
    SubmitOffer(MakeOffer(0, 1, {{OfferHardware, PackUnitTypeCount(GetGlobalTypeIndex(*tank), 4)}}, {}),
                SubmitNewOffer);
    SubmitOffer(*FindOfferFromTo(0, 1), AcceptOffer);
    for (int frame = 0; frame < 100 && !GetOffers().empty(); frame++) HeadlessGame::Frame();
    HeadlessGame::RunTo(headWorld->tick + 1);
    for (const WorldState* world : {headWorld, referenceWorld}) {
        EXPECT_EQ(SumUnitTypeCount(world->players[0].AvailableUnits, tank), 1);
        EXPECT_EQ(SumUnitTypeCount(world->players[1].AvailableUnits, tank), 4);
    }
    ClearOffers();
}

TEST(Gifts, AreNeverMoreThanTheGiverHas) {
    HeadlessGame game;
    for (Player& player : PlayerTable) player.AI = false;
    UnitType* tank = FindUnitTypeByName("Tank", true);
    for (WorldState* world : {headWorld, referenceWorld})
        for (int player : {0, 1, 2}) world->players[player].AvailableUnits = {{tank, player ? 0 : 10, -1}};
    const OfferItem tenTanks{OfferHardware, PackUnitTypeCount(GetGlobalTypeIndex(*tank), 10)};
    auto accept = [&](std::initializer_list<int> receivers, const OfferItemList& items) {
        for (int receiver : receivers) SubmitOffer(MakeOffer(0, receiver, items, {}), SubmitNewOffer);
        for (int receiver : receivers) SubmitOffer(*FindOfferFromTo(0, receiver), AcceptOffer);
        for (int frame = 0; frame < 100 && !GetOffers().empty(); frame++) HeadlessGame::Frame();
    };
    auto countTanks = [&](int player) { return SumUnitTypeCount(headWorld->players[player].AvailableUnits, tank); };
    accept({1}, OfferItemList(20, tenTanks));
    EXPECT_EQ(countTanks(1), 0);
    accept({1, 2}, {tenTanks});
    EXPECT_EQ(countTanks(0), 0);
    EXPECT_EQ(countTanks(1) + countTanks(2), 10);
    ClearOffers();
}

// Its missiles have been loaded, and its units placed, since the spies' report.
TEST(Gifts, AComputerPlayerDoesNotSellWhatItNoLongerHas) {
    HeadlessGame game;
    UnitType* tank = FindUnitTypeByName("Tank", true);
    MissileType* missile = FindMissileTypeByName("CruiseMissile", true);
    PlayerTable[0].AI = PlayerTable[0].Suspended = true;
    for (WorldState* world : {headWorld, referenceWorld})
        for (int player : {0, 1, 2}) {
            world->players[player].AvailableUnits = {{tank, player ? 0 : 10, -1}};
            world->players[player].AvailableMissiles.clear();
        }
    auto ask = [&](std::initializer_list<int> buyers, const OfferItem& item) {
        for (int buyer : buyers) SubmitOffer(MakeOffer(buyer, 0, {}, {item}), SubmitNewOffer);
        for (int buyer : buyers) SubmitOffer(*FindOfferFromTo(buyer, 0), AcceptOffer);
        for (int frame = 0; frame < 100 && !GetOffers().empty(); frame++) HeadlessGame::Frame();
    };
    const auto& players = headWorld->players;
    ask({1, 2}, {OfferHardware, PackUnitTypeCount(GetGlobalTypeIndex(*tank), 10)});
    EXPECT_EQ(SumUnitTypeCount(players[1].AvailableUnits, tank) + SumUnitTypeCount(players[2].AvailableUnits, tank),
              10);
    ask({1}, {OfferHardware, PackUnitTypeCount(GetGlobalTypeIndex(*missile->CompanionUnitType), 4)});
    EXPECT_TRUE(players[1].AvailableMissiles.empty());
    ClearOffers();
}
