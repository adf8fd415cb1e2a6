#include <cmath>

#include <gtest/gtest.h>

#include "ai/diplomacy/computer_votes.h"
#include "build_folders.h"
#include "core_folders.h"
#include "free_match.h"
#include "net/messages/diplomacy.h"
#include "net/messages/votes.h"
#include "players/offers.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/map/region.h"
#include "state/relations.h"
#include "state/units/unit_class.h"
#include "units/damage/unit_damage.h"
#include "units/unit_place.h"

// What computer players can be talked into.

namespace {

class Bargains : public testing::Test {
  protected:
    Bargains() { SetDataFolder(BuiltDataFolder); }

    static void RunTo(int64_t tick) {
        while (FreeMatch::Tick() < tick) FreeMatch::Frame();
    }
    static OfferRef Answered(const DiplomaticOffer& offer) {
        SubmitOffer(offer, SubmitNewOffer);
        const OfferRef open = FindOfferFromTo(offer.OfferingSide, offer.ReceivingSide);
        for (int frame = 0; frame < 50 && open->State == OfferOpen; frame++) {
            UpdateOffers();
            FreeMatch::Frame();
        }
        EXPECT_NE(open->State, OfferOpen);
        return open;
    }
    // To the computer player that gets the offer.
    static float WorthOf(const DiplomaticOffer& offer) { return Answered(offer)->Value; }

    const TestFolders folders;
};

TEST_F(Bargains, InPeaceNothingBuysLand) {
    const FreeMatch match({.mode = "Conquest", .map = "Maps/earth_8.txt"});
    RunTo(1800);
    constexpr int buyer = 7;
    UnitType& tank = *FindUnitTypeByName("Tank", true);
    {
        const HeadWorldScope scope;
        AddUnitTypeCount(StateOf(buyer).AvailableUnits, &tank, 15);
    }
    const auto own = std::ranges::find(CurrentMap->Regions, buyer, [](const auto& region) { return region->Owner; });
    const OfferItem payments[] = {{OfferPeaceTreaty, CurrentMap->PeaceTreatyTimeout},
                                  {OfferTerritory, (*own)->Index},
                                  {OfferContributions, 25},
                                  {OfferHardware, PackUnitTypeCount(GetGlobalTypeIndex(tank), 15)},
                                  {OfferTechnology, FindTechnologyByName("M_GlideVehicle", true)->uid}};
    for (const auto& region : CurrentMap->Regions)
        for (const OfferItem& payment : payments) {
            if (region->Owner < 0 || region->Owner == buyer) continue;
            OfferItemList wanted{{OfferTerritory, region->Index}};
            if (IsMutualOfferItem(payment.type)) wanted.push_back(payment);
            const OfferRef offer = Answered(MakeOffer(buyer, region->Owner, {payment}, wanted));
            EXPECT_TRUE(offer->State == OfferDeclined && offer->AsksTooMuch)
                << region->DisplayName << " for " << OfferItemNames[payment.type] << ": " << offer->State;
        }
}

TEST_F(Bargains, AWarDeclaredOnPurposeBuysNoLand) {
    const FreeMatch match({.mode = "Conquest", .map = "Maps/earth_8.txt"});
    RunTo(1800);
    constexpr int buyer = 4, seller = 7;
    for (WorldState* world : {headWorld, referenceWorld}) world->peaceTimer = 0;
    {
        const HeadWorldScope scope;
        ChangeRelation(buyer, seller, RelationWar, 0);
    }
    const OfferItem truce{OfferCeaseFire, 10800};
    for (const int64_t tick : {3000, 4200, 5400}) {
        RunTo(tick);
        for (const auto& region : CurrentMap->Regions) {
            if (region->Owner != seller) continue;
            const OfferItem land{OfferTerritory, region->Index};
            EXPECT_NE(Answered(MakeOffer(buyer, seller, {truce}, {truce, land}))->State, OfferAccepted)
                << region->DisplayName;
        }
    }
}

TEST_F(Bargains, LandThatHasJustBeenTakenIsNotSoldForNothing) {
    const FreeMatch match({.mode = "Conquest", .map = "Maps/earth_8.txt", .idlePerson = 0});
    RunTo(600);
    Region& land = **std::ranges::find(CurrentMap->Regions, 1, [](const auto& region) { return region->Owner; });
    const DiplomaticOffer demand = MakeOffer(0, 1, {}, {{OfferTerritory, land.Index}});
    const float settled = WorthOf(demand);
    land.OccupiedSince = FreeMatch::Tick();  // for some minutes it yields nothing
    RunTo(FreeMatch::Tick() + 60);
    EXPECT_LT(WorthOf(demand), 0.8f * settled);
}

// Who has given most of his land to a friend would else get twice as much for the rest.
TEST_F(Bargains, LandIsWorthNoMoreBecauseItsOwnerHasLittleElse) {
    const FreeMatch match({.mode = "Conquest", .map = "Maps/earth_8.txt"});
    RunTo(600);
    constexpr int small = 2, neighbour = 0, friendly = 8;
    auto listLand = [](int player) {
        std::vector<const Region*> land;
        for (const auto& region : CurrentMap->Regions)
            if (region->Owner == player) land.push_back(region.get());
        std::ranges::sort(land, {}, &Region::GetEconomy);
        return land;
    };
    std::vector<const Region*> land = listLand(small);
    OfferItemList gift;
    for (const Region* region : std::span(land).subspan(3)) gift.push_back({OfferTerritory, region->Index});
    WorthOf(MakeOffer(small, friendly, gift, {}));
    for (int frame = 0; frame < 1000 && listLand(small).size() > 3; frame++) FreeMatch::Frame();
    ASSERT_EQ(listLand(small).size(), 3u);
    const Region &own = *land[2], &wanted = *listLand(neighbour).back();
    ASSERT_GT(wanted.GetEconomy(), 1.5f * own.GetEconomy());
    const float priceOfWanted = -WorthOf(MakeOffer(small, neighbour, {}, {{OfferTerritory, wanted.Index}}));
    EXPECT_LT(WorthOf(MakeOffer(small, neighbour, {{OfferTerritory, own.Index}}, {})), priceOfWanted);
}

// They walk in again when the treaty ends.
TEST_F(Bargains, TroopsThatStandAbroadInPeaceMakeNoTreatyDearer) {
    const FreeMatch match({.mode = "Conquest", .map = "Maps/earth_8.txt"});
    RunTo(3000);
    constexpr int visitor = 0, host = 2;
    const City& town = **std::ranges::find(CurrentMap->Cities, host, [](const auto& city) { return city->Owner; });
    const OfferItem treaty{OfferPeaceTreaty, CurrentMap->PeaceTreatyTimeout};
    const float atHome = WorthOf(MakeOffer(visitor, host, {treaty}, {treaty}));
    for (const WorldState* world : {headWorld, referenceWorld})
        for (const UnitNode& node : world->units)
            if (node.unit->Owner == visitor && node.unit->Type->UnitClass == GroundClass && node.unit->OnMap) {
                node.unit->Position = town.Position;
                ResetPlaceCache(*node.unit);
            }
    EXPECT_LT(WorthOf(MakeOffer(visitor, host, {treaty}, {treaty})), atHome + 5);
}

TEST_F(Bargains, LandIsSoldToOneAlone) {
    const FreeMatch match({.mode = "Conquest", .map = "Maps/earth_8.txt", .idlePerson = 0});
    RunTo(600);
    const auto land = std::ranges::find(CurrentMap->Regions, 0, [](const auto& region) { return region->Owner; });
    for (int buyer = 1; buyer < PlayerCount; buyer++)
        SubmitOffer(MakeOffer(0, buyer, {{OfferTerritory, (*land)->Index}}, {}), SubmitNewOffer);
    const std::vector<OfferRef> offers = GetOffers();
    ASSERT_EQ(std::ssize(offers), PlayerCount - 1);
    while (!GetOffers().empty()) FreeMatch::Frame();
    EXPECT_EQ(std::ranges::count_if(offers, [](const OfferRef& offer) { return offer->State == OfferAccepted; }), 1);
}

TEST_F(Bargains, ResearchHasItsPrice) {
    const FreeMatch match({.mode = "Conquest", .map = "Maps/earth_8.txt", .idlePerson = 0});
    RunTo(600);
    UnitType& infantry = *FindUnitTypeByName("Infantry", true);
    const Technology& glider = *FindTechnologyByName("M_GlideVehicle", true);
    const OfferItem whole{OfferTechnology, glider.uid};
    OfferItemList withSteps{whole};
    std::vector<Technology*> steps;
    {
        const HeadWorldScope scope;
        CollectMissingPrerequisites(glider, 2, steps);
        AddUnitTypeCount(StateOf(0).AvailableUnits, &infantry, 1);
        ChangeRelation(0, 1, RelationPartnership, 0);
    }
    // A partner doesn't give years of it for one squad, and nobody pays twice for what leads to it.
    EXPECT_LT(WorthOf(MakeOffer(0, 1, {{OfferHardware, PackUnitTypeCount(GetGlobalTypeIndex(infantry), 1)}}, {whole})),
              -5);
    ASSERT_GT(steps.size(), 2u);
    for (const Technology* step : steps) withSteps.push_back({OfferTechnology, step->uid});
    EXPECT_NEAR(WorthOf(MakeOffer(0, 2, withSteps, {})) / WorthOf(MakeOffer(0, 3, {whole}, {})), 1, 0.05f);
}

TEST_F(Bargains, NobodyPaysForMissilesThatTheSellerKeeps) {
    const FreeMatch match({.mode = "Standoff", .idlePerson = 0});
    RunTo(600);
    auto worthForItsCost = [](const char* name) {
        const UnitType& type = *FindUnitTypeByName(name, true);
        const OfferItem one{OfferHardware, PackUnitTypeCount(GetGlobalTypeIndex(type), 1)};
        return WorthOf(MakeOffer(0, 1, {one}, {})) / GetProductionCost(type, 0);
    };
    const float usual = worthForItsCost("RadarStation");
    EXPECT_GT(usual, 0);
    EXPECT_NEAR(worthForItsCost("MissileSilo") / usual, 1, 0.01f);
}

TEST_F(Bargains, NobodyPaysForAWarOnItsOwnPartner) {
    const FreeMatch match({.mode = "Blitz", .map = "Maps/earth_8.txt", .idlePerson = 0});
    RunTo(1800);
    {
        const HeadWorldScope scope;
        ChangeRelation(1, 2, RelationPartnership, 0);
    }
    while (!IsAlliedWith(1, 2)) FreeMatch::Frame();
    EXPECT_LE(WorthOf(MakeOffer(0, 1, {{OfferWar, 2}}, {})), 0);
    EXPECT_GT(WorthOf(MakeOffer(0, 1, {{OfferWar, 3}}, {})), 0);
}

TEST_F(Bargains, NobodyAgreesToAPeaceOfManyHours) {
    constexpr int Minute = 0, TenHours = 6, Times = 200;
    const FreeMatch match({.mode = "Blitz", .idlePerson = 0});
    RunTo(600);
    auto countYes = [](int duration) {
        DiplomaticVote vote;
        vote.type = VoteLengthenPeace;
        vote.subject = duration;
        vote.proposer = 0;
        int yes = 0;
        for (int i = 0; i < Times; i++) yes += DecideComputerVote(vote, 1 + i % (PlayerCount - 1));
        return yes;
    };
    EXPECT_GT(countYes(Minute), Times / 10);
    EXPECT_LT(countYes(TenHours), Times / 20);
}

TEST_F(Bargains, TheArsenalsOfAStandoffAreNotBanned) {
    const FreeMatch match({.mode = "Standoff", .map = "Maps/earth_8.txt", .idlePerson = 0});
    RunTo(600);
    for (const WeaponCategory& category : GenevaCategories) {
        StartVote(VoteBanMissiles, -1, -category.number, nullptr, 0, false);
        ASSERT_FALSE(GetVotes().empty());
        const VoteRef vote = GetVotes().back();
        for (int frame = 0; frame < 5000 && !vote->ended; frame++) FreeMatch::Frame();
        EXPECT_TRUE(vote->ended && !vote->passed) << category.number;
    }
}

// Who leaves the alliance may offer the same again a second later.
TEST_F(Bargains, APartnershipBuysNoUnits) {
    const FreeMatch match({.mode = "Standoff"});
    RunTo(1800);
    constexpr int strong = 1, weak = 2;
    UnitType& type = *FindUnitTypeByName("Tank", true);
    {
        const HeadWorldScope scope;
        AddUnitTypeCount(StateOf(weak).AvailableUnits, &type, 1);
        for (const UnitNode& node : UnitList(headWorld->units))
            if (node.unit->Owner == weak) Explode(*node.unit, false, {}, nullptr);
    }
    RunTo(1900);
    const OfferItem tank{OfferHardware, PackUnitTypeCount(GetGlobalTypeIndex(type), 1)};
    EXPECT_LT(WorthOf(MakeOffer(strong, weak, {{OfferPartnership, strong}}, {{OfferPartnership, weak}, tank})), 0);
    EXPECT_GT(WorthOf(MakeOffer(strong, weak, {{OfferPartnership, strong}}, {{OfferPartnership, weak}})), 0);
}

}  // namespace
