#include "ai/diplomacy/offer_answers.h"
#include "ai/diplomacy/offer_candidates.h"
#include "ai/diplomacy/offer_outcomes.h"
#include "ai/diplomacy/offer_values.h"
#include "ai/diplomacy/strength.h"
#include "ai/strategy/loading.h"
#include "ai/strategy/war_assessment.h"
#include "core/memory/bit_stream.h"
#include "diplomacy_fixture.h"
#include "net/messages/diplomacy.h"
#include "players/economy/economy.h"
#include "players/economy/statistics.h"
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
    EXPECT_EQ(FindOfferFromTo(1, 0)->State, OfferCancelled);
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

TEST_F(Offers, ComputerPlayersAnswer) {
    CreateDefaultAIStrategy(PlayerTable[1], ScoringDefault);
    // A gift is welcome, a demand is not.
    SubmitOffer(MakeOffer(0, 1, {{OfferContributions, 20}}, {}), SubmitNewOffer);
    SubmitOffer(MakeOffer(2, 1, {}, {{OfferContributions, 20}}), SubmitNewOffer);
    std::vector<OfferRef> offers = GetOffers();
    UpdateOffers();
    EXPECT_EQ(offers[0]->State, OfferAccepted);
    EXPECT_EQ(offers[1]->State, OfferDeclined);
    CurrentDiplomacyOverride = ComputersAcceptAll;
    SubmitOffer(MakeOffer(2, 1, {}, {{OfferContributions, 20}}), SubmitNewOffer);
    offers = GetOffers();
    UpdateOffers();
    EXPECT_EQ(offers.back()->State, OfferAccepted);
}

TEST_F(Offers, WhoWantsPeaceAsksNoPriceForALongerCeaseFire) {
    Relate(0, 1, RelationWar);
    const OfferItem brief{OfferCeaseFire, 10}, longer{OfferCeaseFire, 20};
    SubmitOffer(MakeOffer(0, 1, {brief}, {brief}), SubmitNewOffer);
    const OfferRef offer = FindOfferFromTo(0, 1);
    WarAssessment assessment;
    assessment.player = 1;
    assessment.opponent = 0;
    assessment.engaged = assessment.stopWar = true;
    assessment.forceRatio = 0.5f;
    OfferObjections objections{{brief}, {longer}, {brief}};
    EvaluateOffer(*offer, assessment, objections);
    MakeComputerCounterOffer(offer, assessment, objections);
    const OfferRef answer = FindOfferFromTo(1, 0);
    ASSERT_TRUE(answer);
    EXPECT_TRUE(answer->Offers == OfferItemList{longer} && answer->Requests == OfferItemList{longer});
}

TEST_F(Offers, APartnerAsksForNoTreatyThatWouldKeepForcesApart) {
    Relate(0, 1, RelationPartnership);
    auto countTreaties = [](const OfferItemList& items) {
        return std::ranges::count(items, OfferPeaceTreaty, &OfferItem::type);
    };
    ASSERT_GT(countTreaties(CollectCandidates(OfferCeaseFire, OfferWithdrawForces, 1, 0, {})), 0);
    EXPECT_EQ(countTreaties(CollectCandidates(OfferPartnership, OfferHardware, 1, 0, {})), 0);
}

TEST_F(Offers, AGuestRemembersWhatWasRefusedToComputerPlayersButBeginsNoWar) {
    CreateDefaultAIStrategy(PlayerTable[0], ScoringDefault);
    DiplomaticOffer demand = MakeOffer(0, 1, {}, {{OfferTerritory, 1}});
    demand.AllowsAttackIfRejected = ApproveMissions;
    demand.StartWarIfRejected = true;
    SubmitOffer(demand, SubmitNewOffer);
    headWorld = nullptr;
    FindOfferFromTo(0, 1)->State = OfferDeclined;
    UpdateOffers();
    headWorld = &head;
    EXPECT_TRUE(GetAIDiplomacy(0)->RecentlyDeclined(1, OfferTerritory));
    EXPECT_EQ(GetAIDiplomacy(0)->GetApproval(1, ApproveMissions), AttackApproved);
    Follow();
    EXPECT_FALSE(IsAtWarWith(0, 1));
}

TEST_F(Offers, AttacksNeedARefusedDemand) {
    CreateDefaultAIStrategy(PlayerTable[0], ScoringDefault);
    AIDiplomacy& memory = *GetAIDiplomacy(0);
    auto mayAttackAfter = [&](int64_t ticks) {
        head.tick += ticks;
        map.world.tick += ticks;
        return memory.RequestAttackApproval(1, ApproveAgainstIntruders);
    };
    EXPECT_FALSE(mayAttackAfter(0));
    EXPECT_FALSE(mayAttackAfter(5400));
    EXPECT_TRUE(mayAttackAfter(1));
    Follow();
    EXPECT_TRUE(IsAtWarWith(0, 1));

    memory.SettleApproval(1, ApproveAgainstIntruders);
    EXPECT_FALSE(mayAttackAfter(map->CeasefireTimeout));
    EXPECT_FALSE(mayAttackAfter(1));  // asks anew
    EXPECT_EQ(memory.GetApproval(1, ApproveAgainstIntruders), ApprovalRequested);

    // A refusal is remembered, for longer each time; an agreement as long as the definition file says.
    DiplomaticOffer demand = MakeOffer(0, 2, {}, {{OfferTerritory, 1}});
    for (int64_t wait : {36000, 54000}) {
        memory.RecordOutcome(demand, 0, 2, false);
        map.world.tick += wait;
        memory.Step();
        EXPECT_TRUE(memory.RecentlyDeclined(2, OfferTerritory) && !memory.RecentlyAccepted(2, OfferTerritory));
        map.world.tick++;
        memory.Step();
        EXPECT_FALSE(memory.RecentlyDeclined(2, OfferTerritory));
    }

    map.Put("AI/DiplomacyTime.txt", "TimeToSustainAccept Territory 100 END TimeToSustainDecline War 5 END");
    memory.Init(0);
    memory.RecordOutcome(demand, 0, 2, true);
    map.world.tick += 6000;
    memory.Step();
    EXPECT_TRUE(memory.RecentlyAccepted(2, OfferTerritory));
    EXPECT_FALSE(memory.RequestAttackApproval(1, ApproveAgainstIntruders));
    FileStruct file;
    file.Open("memory.txt", "wt", true);
    memory.Write(file);
    file.Close();
    Parser reader;
    ASSERT_TRUE(reader.OpenFile("memory.txt"));
    reader.ExpectKeyword("Diplomacy");
    AIDiplomacy read;
    read.Read(reader);
    EXPECT_TRUE(read.RecentlyAccepted(2, OfferTerritory) && reader.AtEnd());
    EXPECT_EQ(read.GetApproval(1, ApproveAgainstIntruders), ApprovalRequested);
}

TEST_F(Offers, GivingTheLastRegionOrAnEarlyPeaceIsUnthinkable) {
    WarAssessment assessment;
    assessment.player = 0;
    assessment.opponent = 1;
    EXPECT_EQ(ValueOfferItem(assessment, OfferTerritory, 1, 1, 0, true), -1000000);
    Relate(0, 1, RelationWar);
    EXPECT_EQ(ValueOfferItem(assessment, OfferCeaseFire, 0, 0, 1, false), -1000000);
    EXPECT_NEAR(ValueOfferItem(assessment, OfferContributions, 30, 0, 1, false), -31.6f, 0.1f);
    EXPECT_NEAR(GetPowerBalance(0, 1, true, 0.5f) + GetPowerBalance(1, 0, true, 0.5f), 1, 1e-5f);
    UpdatePlayerStatistics();
    EXPECT_EQ(GetPowerBalance(3, 4, false, 0), 0.5f);  // neither has any land

    // Without the larger of its two regions the first nation would have to give up.
    PlayerTable[0].ReferencePopulation = 4500000;
    CurrentMap->AutoSurrenderThreshold = 0.4f;
    EXPECT_GT(ValueOfferItem(assessment, OfferTerritory, 0, 0, 1, false), -1000);
    EXPECT_EQ(ValueOfferItem(assessment, OfferTerritory, 2, 0, 1, false), -1000000);
}
