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
