#include "ai/diplomacy/offer_answers.h"
#include "ai/diplomacy/offer_candidates.h"
#include "ai/diplomacy/offer_outcomes.h"
#include "ai/diplomacy/offer_values.h"
#include "ai/diplomacy/strength.h"
#include "ai/strategy/loading.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/war_assessment.h"
#include "diplomacy_fixture.h"
#include "net/messages/diplomacy.h"
#include "players/economy/statistics.h"

class OffersToComputers : public Diplomacy {};

TEST_F(OffersToComputers, ComputerPlayersAnswer) {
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

TEST_F(OffersToComputers, WhoRestsAnswersWithoutAPlanAndNamesNoPrice) {
    CreateDefaultAIStrategy(PlayerTable[1], ScoringDefault);
    PlayerTable[1].Suspended = true;
    GetStrategy(1)->replanRequested = true;  // by a war, say
    const OfferItemList partnership{{OfferPartnership, -1}};
    SubmitOffer(MakeOffer(0, 1, partnership, partnership), SubmitNewOffer);
    const OfferRef offer = FindOfferFromTo(0, 1);
    UpdateOffers();
    EXPECT_EQ(offer->State, OfferDeclined);
    EXPECT_TRUE(offer->AsksTooMuch);
}

TEST_F(OffersToComputers, WhoWantsPeaceAsksNoPriceForALongerCeaseFire) {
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

TEST_F(OffersToComputers, WhoLosesAWarPaysForItsEnd) {
    CreateDefaultAIStrategy(PlayerTable[1], ScoringDefault);
    Relate(0, 1, RelationWar);
    const OfferItem truce{OfferCeaseFire, map->CeasefireTimeout}, payment{OfferContributions, 5};
    DiplomaticOffer offer = MakeOffer(0, 1, {truce}, {truce, payment});
    WarAssessment assessment;
    assessment.player = 1;
    assessment.opponent = 0;
    assessment.advantage = 0.2f;
    assessment.forceRatio = 0.5f;
    for (const auto& [engaged, stopWar, pays] :
         {std::tuple(true, true, true), {true, false, false}, {false, false, true}}) {
        assessment.engaged = engaged;
        assessment.stopWar = stopWar;
        OfferObjections objections;
        EXPECT_EQ(EvaluateOffer(offer, assessment, objections), pays) << engaged;
        EXPECT_EQ(offer.Value > 0, engaged) << "without a front, a young war is no burden";
    }
}

TEST_F(OffersToComputers, APartnerAsksForNoTreatyThatWouldKeepForcesApart) {
    Relate(0, 1, RelationPartnership);
    auto countTreaties = [](const OfferItemList& items) {
        return std::ranges::count(items, OfferPeaceTreaty, &OfferItem::type);
    };
    ASSERT_GT(countTreaties(CollectCandidates(OfferCeaseFire, OfferWithdrawForces, 1, 0, {})), 0);
    EXPECT_EQ(countTreaties(CollectCandidates(OfferPartnership, OfferHardware, 1, 0, {})), 0);
}

TEST_F(OffersToComputers, WhoHasAlliesAsksForNoPartnershipThatTheyHaveNoWordIn) {
    CreateDefaultAIStrategy(PlayerTable[1], ScoringDefault);
    CurrentMap->AllowAlliances = true;
    PlayerTable[0].AttackersBitscale = PlayerSet(1);  // a partnership is worth more to the second
    for (const bool hasAlly : {false, true}) {
        if (hasAlly) Relate(1, 2, RelationPartnership);
        for (int type = 0; type < OfferItemTypes; type++)
            SetOfferTypeDisabled(type, type != OfferPartnership && type != OfferIntelligence);
        SubmitOffer(MakeOffer(0, 1, {}, {{OfferIntelligence, -1}}), SubmitNewOffer);
        UpdateOffers();
        const OfferRef answer = FindOfferFromTo(1, 0);
        EXPECT_EQ(answer && answer->RequestsItem(OfferPartnership), !hasAlly);
        ClearOffers();
    }
}

TEST_F(OffersToComputers, AGuestRemembersWhatWasRefusedToComputerPlayersButBeginsNoWar) {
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

TEST_F(OffersToComputers, AttacksNeedARefusedDemand) {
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

TEST_F(OffersToComputers, GivingTheLastRegionOrAnEarlyPeaceIsUnthinkable) {
    WarAssessment assessment;
    assessment.player = 0;
    assessment.opponent = 1;
    EXPECT_EQ(ValueOfferItem(assessment, OfferTerritory, 1, 1, 0, false), -1000000);
    EXPECT_GT(ValueOfferItem(assessment, OfferTerritory, 1, 1, 0, true), -1000);  // nor is it worth all to others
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
