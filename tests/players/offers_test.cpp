#include "ai/diplomacy/offer_outcomes.h"
#include "core/memory/bit_stream.h"
#include "diplomacy_fixture.h"
#include "net/messages/diplomacy.h"
#include "players/economy/economy.h"
#include "seams/leaders.h"

class Offers : public Diplomacy {
  protected:
    // As the message of a player's process.
    void Ask(int sender, uint32_t action, const DiplomaticOffer& offer) {
        HandleOfferStep({action, MakeDeep<DiplomaticOffer>(offer), offer.GlobalOfferID}, sender);
    }
};

TEST_F(Offers, AnAcceptedOfferTakesEffectOnceEverywhere) {
    SubmitOffer(MakeOffer(0, 1, {{OfferContributions, 10}, {OfferTerritory, 2}}, {{OfferPeaceTreaty, 200000}}),
                SubmitNewOffer);
    OfferRef offer = FindOpenOfferBetween(1, 0);
    ASSERT_TRUE(offer);
    SubmitOffer(*offer, AcceptOffer);
    UpdateOffers();
    EXPECT_TRUE(GetOffers().empty());
    Follow();
    for (const WorldState* world : {&head, &map.world}) {
        EXPECT_EQ(world->players[0].CeaseFire[1], 1000 + 200000);
        EXPECT_EQ(GetReparationAmount(world->players[0], 1), 0.1f);
    }
}

TEST_F(Offers, PlayersAnswerOnlyWhatConcernsThem) {
    DiplomaticOffer offer = MakeOffer(0, 1, {}, {{OfferIntelligence, -1}});
    Ask(2, SubmitNewOffer, offer);
    offer.ForcedAccept = true;
    Ask(0, SubmitNewOffer, offer);
    EXPECT_TRUE(GetOffers().empty());
    offer.ForcedAccept = false;
    Ask(0, SubmitNewOffer, offer);
    OfferRef open = FindOfferFromTo(0, 1);
    ASSERT_TRUE(open);
    Ask(0, SubmitNewOffer, offer);
    EXPECT_EQ(GetOffers().size(), 1u) << "the first one still waits";
    for (auto [sender, action] :
         {std::pair(0, AcceptOffer), {2, DeclineOffer}, {2, CancelOffer}, {1, ConfirmOfferByAllies}})
        Ask(sender, action, *open);
    EXPECT_EQ(open->State, OfferOpen);
    Ask(0, CancelOffer, *open);
    Ask(1, AcceptOffer, *open);  // too late
    EXPECT_EQ(open->State, OfferCancelled);
}

TEST_F(Offers, NobodyFindsAPartnerWithoutTheWordOfHisAllies) {
    for (Player& player : PlayerTable) player.AI = false;
    Relate(1, 2, RelationPartnership);
    const OfferItemList partnership{{OfferPartnership, -1}};
    Ask(0, SubmitNewOffer, MakeOffer(0, 1, partnership, {}));
    const OfferRef offer = FindOfferFromTo(0, 1);
    ASSERT_TRUE(offer);
    Ask(1, AcceptOffer, *offer);
    EXPECT_EQ(offer->State, OfferOpen);
    Ask(-1, ConfirmOfferByAllies, *offer);
    Ask(1, AcceptOffer, *offer);
    EXPECT_EQ(offer->State, OfferAccepted);
    Ask(1, SubmitNewOffer, MakeOffer(1, 0, partnership, partnership));
    EXPECT_FALSE(FindOfferFromTo(1, 0));
}

// Whoever has found allies since it was proposed needs their word too.
TEST_F(Offers, APartnershipTakesEffectOnlyWhenTheAlliesOfThatTimeHaveAgreed) {
    for (Player& player : PlayerTable) player.AI = false;
    const OfferItemList partnership{{OfferPartnership, -1}};
    auto step = [&] {
        UpdateOffers();
        Follow();
    };
    SubmitOffer(MakeOffer(1, 0, partnership, partnership), SubmitNewOffer);
    const OfferRef old = FindOfferFromTo(1, 0);
    step();
    Relate(0, 2, RelationPartnership);
    step();
    EXPECT_TRUE(old->RequiresConfirmationFromAllies);
    SubmitOffer(*old, AcceptOffer);
    step();
    EXPECT_EQ(Relations(3), "-12 1-1 21-");
    SubmitOffer(*old, ConfirmOfferByAllies);
    step();
    // Other terms need no second vote.
    Ask(0, CounterOffer, *old);
    Ask(0, SubmitNewOffer, MakeOffer(0, 1, {{OfferPartnership, -1}, {OfferIntelligence, -1}}, partnership));
    step();
    const OfferRef changed = FindOfferFromTo(0, 1);
    ASSERT_TRUE(changed);
    Ask(1, AcceptOffer, *changed);
    step();
    EXPECT_EQ(Relations(3), "-22 2-2 22-");

    // Whoever decides the game proposes what a vote has passed.
    SubmitOffer(MakeOffer(0, 4, partnership, partnership), SubmitNewOffer);
    step();
    ASSERT_TRUE(FindOpenOfferBetween(0, 4));
    Ask(0, CancelOffer, *FindOpenOfferBetween(0, 4));

    // Of two that accept a proposal at once, the first is asked about the second.
    for (int other : {0, 4}) Ask(3, SubmitNewOffer, MakeOffer(3, other, partnership, partnership));
    Relate(0, 1, RelationPeace);
    Relate(0, 2, RelationPeace);
    step();
    for (int other : {0, 4}) SubmitOffer(*FindOfferFromTo(3, other), AcceptOffer);
    step();
    EXPECT_TRUE(IsAlliedWith(3, 0));
    EXPECT_FALSE(IsAlliedWith(3, 4) || IsAlliedWith(0, 4));
}

TEST_F(Offers, WhatHasBecomeImpossibleOrOldGoes) {
    PlayerTable[1].AI = false;
    SubmitOffer(MakeOffer(0, 1, {}, {}), SubmitNewOffer);
    DiplomaticOffer late = MakeOffer(0, 1, {}, {{OfferIntelligence, -1}});
    late.TimeoutTick = 999;
    SubmitOffer(late, SubmitNewOffer);
    SubmitOffer(MakeOffer(0, 1, {}, {{OfferTerritory, 1}}), SubmitNewOffer);
    std::vector<OfferRef> offers = GetOffers();
    UpdateOffers();
    EXPECT_TRUE(offers[0]->State == OfferCancelled && offers[1]->State == OfferDeclined);
    EXPECT_EQ(offers[2]->State, OfferOpen);

    struct {
        int type, value, relation;
        bool possible;
    } cases[] = {{OfferCeaseFire, 0, RelationPeace, false},      {OfferCeaseFire, 0, RelationWar, true},
                 {OfferPartnership, 0, RelationPeace, true},     {OfferPartnership, 0, RelationPartnership, false},
                 {OfferAlliance, 0, RelationPartnership, false}, {OfferCooperationAgreement, 5, RelationPeace, false},
                 {OfferTerritory, 1, RelationPeace, false},      {OfferTerritory, 99, RelationPeace, false},
                 {OfferTechnology, -1, RelationPeace, false},    {OfferWar, 2, RelationPeace, true},
                 {OfferWar, 12, RelationPeace, false},           {12, 0, RelationPeace, false}};
    for (const auto& entry : cases) {
        map.world.players[0].Relations[1] = map.world.players[1].Relations[0] = entry.relation;
        EXPECT_EQ(IsOfferItemPossible(entry.type, entry.value, 0, 1), entry.possible) << entry.type;
    }
    PlayerTable[2].Active = false;
    EXPECT_FALSE(IsOfferItemPossible(OfferWar, 2, 0, 1)) << "on one that has given up";
}

TEST_F(Offers, PeaceThatIsAcceptedAlsoEndsTheLastWarningForIt) {
    PlayerTable[1].AI = false;
    const OfferItemList treaty{{OfferPeaceTreaty, 90000}};
    DiplomaticOffer offer = MakeOffer(0, 1, treaty, treaty);
    SubmitOffer(offer, SubmitNewOffer);
    const OfferRef first = FindOfferFromTo(0, 1);
    offer.AllowsAttackIfRejected = ApproveMissions;
    SubmitOffer(offer, SubmitNewOffer);
    UpdateOffers();
    ASSERT_EQ(GetOffers().size(), 2u);
    Ask(1, AcceptOffer, *first);
    UpdateOffers();
    Follow();
    EXPECT_EQ(map.world.players[0].CeaseFire[1], 1000 + 90000);
    EXPECT_TRUE(GetOffers().empty());
}

// Nobody may declare war on him then.
TEST_F(Offers, TheWarThatANationIsAskedForLapsesWithItsTreaty) {
    PlayerTable[1].AI = false;
    Ask(0, SubmitNewOffer, MakeOffer(0, 1, {{OfferIntelligence, -1}}, {{OfferWar, 2}}));
    const OfferRef offer = FindOfferFromTo(0, 1);
    ASSERT_TRUE(offer);
    ChangeRelation(1, 2, 4, 5000);
    Follow();
    Ask(1, AcceptOffer, *offer);
    UpdateOffers();
    Follow();
    EXPECT_EQ(Relations(3), "-11 1-1 11-");
}

TEST_F(Offers, SavesAndMessagesKeepOffers) {
    DiplomaticOffer offer = MakeOffer(0, 1, {{OfferWar, 2}}, {{OfferTechnology, 7}, {OfferAlliance, -1}});
    offer.GlobalOfferID = 7;
    offer.TimeoutTick = int64_t(1) << 40;
    offer.AllowsAttackIfRejected = 1;
    offer.IsCounterOffer = true;
    AppendOffer(std::make_shared<DiplomaticOffer>(offer));
    SetOfferTypeDisabled(OfferWar, true);
    FileStruct file;
    file.Open("offers.txt", "wt", true);
    WriteOffersSection(file);
    file.Close();
    Parser reader;
    ASSERT_TRUE(reader.OpenFile("offers.txt"));
    ReadOffersSection(reader);
    BitStream stream;
    DiplomaticOffer received;
    for (auto form : {BitExchange::Writer(stream), BitExchange::Reader(stream)})
        ExchangeOffer(form, form.Writing() ? offer : received);
    ASSERT_EQ(GetOffers().size(), 1u);
    for (const DiplomaticOffer* read : std::initializer_list<const DiplomaticOffer*>{GetOffers()[0].get(), &received}) {
        EXPECT_TRUE(read->Requests == offer.Requests && read->Offers == offer.Offers && read->IsCounterOffer);
        EXPECT_TRUE(read->TimeoutTick == offer.TimeoutTick && read->AllowsAttackIfRejected == 1);
    }
    EXPECT_TRUE(IsOfferTypeDisabled(OfferWar) && !IsOfferTypeDisabled(OfferAlliance));
    SubmitOffer(offer, SubmitNewOffer);
    EXPECT_TRUE(FindOfferById(8));  // ids go on after those of the save

    BitStream cut(stream.Data(), 20);
    BitExchange form = BitExchange::Reader(cut);
    ExchangeOffer(form, received);
    EXPECT_TRUE(cut.Exhausted() && received.Requests.size() < 2);
}
