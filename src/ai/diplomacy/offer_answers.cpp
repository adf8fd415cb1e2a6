/*
 * Works out the answers of computer players to diplomatic offers. Decide passes an offer on to the
 * allies, accepts it, declines it or has a counter offer made. EvaluateOffer sets the offer's
 * Value, where above zero is good for the receiver, and collects objections;
 * MakeComputerCounterOffer then changes a copy of the terms until they are a gain or gives up.
 * Both price items through Weighing, from the receiver's side.
 */
#include "ai/diplomacy/offer_answers.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <utility>

#include "ai/diplomacy/offer_candidates.h"
#include "ai/diplomacy/offer_outcomes.h"
#include "ai/diplomacy/offer_values.h"
#include "ai/strategy/war_assessment.h"
#include "net/messages/diplomacy.h"
#include "players/votes.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "seams/leaders.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/war_stat.h"

// How computer players answer offers. The receiver answers, the proposer is the other side.

namespace {

// Having no map counts as a scenario too.
bool IsScenario() { return !CurrentMap || CurrentMap->ScenarioInfo; }
bool TakesOnlyGifts(const Player& player) { return player.Suspended || IsScenario(); }

// Gives whether there was one.
bool RemoveFirst(OfferItemList& items, const OfferItem& item) {
    // One item goes at a time, so an equal second one stays.
    auto found = std::ranges::find(items, item);
    if (found == items.end()) return false;
    items.erase(found);
    return true;
}

// A click ends it, and the next one offers it again.
bool EndsAtWill(const OfferItem& item) {
    return item.type == OfferPartnership || item.type == OfferCooperationAgreement;
}

bool AsksForLandOrPayments(const DiplomaticOffer& offer) {
    return offer.RequestsItem(OfferTerritory) || offer.RequestsItem(OfferContributions);
}

// An offer as its receiver weighs it.
struct Weighing {
    WarAssessment& assessment;
    int receiver, proposer;
    bool forGood;     // it would lose land or payments
    bool givesGoods;  // units or technologies, which a partnership that comes and goes would buy again and again

    Weighing(WarAssessment& assessment, const DiplomaticOffer& offer)
        : assessment(assessment),
          receiver(offer.ReceivingSide),
          proposer(offer.OfferingSide),
          forGood(AsksForLandOrPayments(offer)),
          givesGoods(offer.RequestsItem(OfferTechnology) || offer.RequestsItem(OfferHardware)) {}

    // Land and payments are given for the end of a war alone: all else comes back, is copied or wears out.
    bool Pays(const OfferItem& item) const {
        return forGood ? item.type == OfferCeaseFire : !(givesGoods && EndsAtWill(item));
    }

    float OfGiving(const OfferItem& item) const {
        return Counted(item, ValueOfferItem(assessment, item.type, item.value, receiver, proposer, false));
    }
    float OfGetting(const OfferItem& item) const {
        // Priced with the proposer as the giver and turned round, so that it can be added to what
        // OfGiving says.
        return Counted(item, -ValueOfferItem(assessment, item.type, item.value, proposer, receiver, true));
    }
    // What doesn't pay loses its gain but keeps its loss: 5 counts as 0, while -3 stays -3.
    float Counted(const OfferItem& item, float value) const { return Pays(item) ? value : std::min(value, 0.0f); }
    // Technologies that need the same ones before them bring these along only once.
    float OfGettingAll(const OfferItemList& items) const {
        float value = 0, technologies = 0, apart = 0;
        std::vector<Technology*> offered;
        for (const OfferItem& item : items) {
            const float worth = OfGetting(item);
            value += worth;
            // An item worth 0, such as one that doesn't pay, has nothing to scale and stays out of
            // the joint cost.
            Technology* technology = item.type == OfferTechnology && worth != 0
                                         ? FindTechnologyByUID(static_cast<uint16_t>(item.value), false)
                                         : nullptr;
            if (!technology) continue;
            technologies += worth;
            apart += GetTotalResearchCost(*technology, receiver);
            offered.push_back(technology);
        }
        // Two technologies worth 6 and 4 that cost 100 each apart but 150 together are worth 10 *
        // 0.75 = 7.5. Without any cost the plain sum stands, which also avoids dividing by zero.
        return apart > 0 ? value - technologies * (1 - GetResearchCostTogether(offered, receiver) / apart) : value;
    }
    // What both do counts twice. Candidates are weighed again after each that is chosen, and worth the same.
    float OfAdding(const OfferItem& item) const {
        // Finds or makes the entry in one step, and only a new one is priced.
        const auto [known, isNew] = added.try_emplace({item.type, item.value});
        if (isNew) known->second = OfGetting(item) + (IsMutualOfferItem(item.type) ? OfGiving(item) : 0);
        return known->second;
    }

    // Mutable because pricing is const. It lasts as long as this Weighing, whose offer and
    // assessment the prices belong to.
    mutable std::map<std::pair<int, int>, float> added{};
};

// The list that other terms are worked out in.
struct Terms {
    // As in the offer, requests are what the receiver gives and offers what it gets. The value
    // belongs to both lists and has to change with them.
    OfferItemList requests, offers;
    float value;

    // A mutual item has to stand in both lists, so the gain passed in must already count both
    // sides of it.
    void Add(const OfferItem& item, float gain) {
        value += gain;
        offers.push_back(item);
        if (IsMutualOfferItem(item.type)) requests.push_back(item);
    }

    // Takes back the dearest gifts of the receiver until the value is no loss.
    void DropCostliestRequests(const Weighing& weighing, bool mayEmpty) {
        while (value < 0) {
            OfferItem dearest;
            float cost = std::numeric_limits<float>::max();
            int gifts = 0;
            for (const OfferItem& item : requests) {
                // Mutual items are no gifts, and taking them from one list alone would tear them
                // apart.
                if (IsMutualOfferItem(item.type)) continue;
                gifts++;
                // Gifts have negative worth, so the lowest is the dearest: at a value of -3 with
                // gifts of -5 and -1, the first goes and the value becomes 2.
                if (float worth = weighing.OfGiving(item); worth < cost) {
                    cost = worth;
                    dearest = item;
                }
            }
            // Without mayEmpty the last gift stays, even if the value is still a loss.
            if (gifts == 0 || (gifts == 1 && !mayEmpty)) return;
            value -= cost;
            RemoveFirst(requests, dearest);
        }
    }

    // Asks for more until the value is a gain.
    void AddWhatIsMissing(const Weighing& weighing) {
        const bool allied = IsAlliedWith(weighing.proposer, weighing.receiver);
        const bool hasAllies = CountAllies(weighing.receiver) > 1;  // who would have to agree to another partner
        const auto limit = static_cast<size_t>(OfferRowLimit);
        std::vector<OfferItem> candidates;
        bool listAgain = true;
        // A value of 0 is not enough here, though it is for DropCostliestRequests. The loop also
        // ends when the list is full or no candidate helps.
        while (value <= 0 && offers.size() < limit) {
            if (listAgain)
                candidates = CollectCandidates(allied ? OfferPartnership : OfferCeaseFire,
                                               allied ? OfferHardware : OfferWithdrawForces, weighing.proposer,
                                               weighing.receiver, offers);
            auto chosen = Choose(candidates, weighing);
            if (chosen == candidates.end()) return;
            const OfferItem item = *chosen;
            // A candidate that fails a test below is gone for good, and the next is chosen from
            // the rest. Only an item that was added has the list collected again, as that depends
            // on what is already offered.
            candidates.erase(chosen);
            listAgain = false;
            if (item.type == OfferPartnership && hasAllies) continue;
            // The loop's condition watches the offers alone, but a mutual item needs room among
            // the requests as well.
            if (IsMutualOfferItem(item.type) && requests.size() >= limit) continue;
            if (!IsOfferItemPossible(item.type, item.value, weighing.proposer, weighing.receiver)) continue;
            float gain = weighing.OfAdding(item);
            // This ends the whole search and not just this item: from -2 a gain of 12 would reach
            // 10, so the value stays at -2.
            if (allied && value + gain >= 10) return;  // partners don't fleece each other
            Add(item, gain);
            listAgain = true;
        }
    }

    // The smallest that is enough, or else the greatest help.
    std::vector<OfferItem>::iterator Choose(std::vector<OfferItem>& candidates, const Weighing& weighing) const {
        auto enough = candidates.end(), help = candidates.end();
        // Help has to beat the present value, so an item that brings nothing is not chosen and the
        // search can end.
        float enoughValue = std::numeric_limits<float>::max(), helpValue = value;
        for (auto item = candidates.begin(); item != candidates.end(); ++item) {
            float after = value + weighing.OfAdding(*item);
            if (after > 0 && after < enoughValue) {
                enoughValue = after;
                enough = item;
            } else if (after <= 0 && after > helpValue) {
                helpValue = after;
                help = item;
            }
        }
        // Rather than overshoot by 2 or more, it takes a step that stays at least as close to
        // zero: from -4, a candidate leading to -1 beats one leading to 3, and a smaller item may
        // close the gap next.
        bool tooMuch = enoughValue >= 2 && help != candidates.end() && std::fabs(helpValue) <= enoughValue;
        return enough == candidates.end() || tooMuch ? help : enough;
    }
};

}  // namespace

void Decide(const OfferRef& offer) {
    const int receiver = offer->ReceivingSide, proposer = offer->OfferingSide;
    // Comes before any weighing: the alliance votes on the partner first.
    if (offer->RequiresConfirmationFromAllies) {
        int alliance = GetAllianceIndex(receiver);
        if (alliance < 0)
            SubmitOffer(*offer, ConfirmOfferByAllies);  // there is nobody to ask
        else
            StartVoteIfNone(VoteAdmitPartner, alliance, proposer, receiver, offer->ForcedAccept);
        return;
    }
    if (CurrentDiplomacyOverride == DiplomacyFrozen) return;
    WarAssessment assessment;
    const bool isAssessed = AssessWar(assessment, receiver, proposer, true, true);
    if (!isAssessed && !PlayerTable[receiver].Suspended) return;  // who rests won't come to it later

    OfferObjections objections;
    bool acceptable = EvaluateOffer(*offer, assessment, objections);
    // Refused items count only as far as they outnumber the replaced ones: two of each don't set
    // it.
    offer->AsksTooMuch = TakesOnlyGifts(PlayerTable[receiver]) ||
                         (AsksForLandOrPayments(*offer) && !IsAtWarWith(receiver, proposer)) ||
                         objections.refused.size() > objections.replaced.size();
    // Asked before ComputersDeclineAll, so a forced offer goes through all the same. The value is
    // set because the test below needs one above zero.
    if (offer->ForcedAccept || CurrentDiplomacyOverride == ComputersAcceptAll) {
        offer->Value = 1;
        acceptable = true;
    } else if (CurrentDiplomacyOverride == ComputersDeclineAll) {
        offer->Value = -100;
    }
    if (offer->Value > 0 && acceptable) return SubmitOffer(*offer, AcceptOffer);
    // A computer player's counter offer gets a plain yes or no, so two computer players don't
    // bargain on in circles.
    bool endsTalks = PlayerTable[proposer].AI && offer->IsCounterOffer;
    if (endsTalks || CurrentDiplomacyOverride == ComputersDeclineAll || IsScenario() || !isAssessed)
        SubmitOffer(*offer, DeclineOffer);
    else
        MakeComputerCounterOffer(offer, assessment, objections);
}

bool EvaluateOffer(DiplomaticOffer& offer, WarAssessment& assessment, OfferObjections& objections) {
    const Player& receiver = PlayerTable[offer.ReceivingSide];
    // A human's offer is not priced and raises no objections.
    if (!receiver.AI) {
        offer.Value = 0;
        return true;
    }
    if (TakesOnlyGifts(receiver)) {
        // Any request at all spoils the offer, and without one it is taken whatever it contains.
        offer.Value = offer.Requests.empty() ? 1 : -1;
        return true;
    }
    // Has to run before the sums, which count the objections it enters.
    if (const AIDiplomacy* memory = GetAIDiplomacy(offer.ReceivingSide))
        memory->ReviewOffer(offer, assessment, objections);
    const Weighing weighing(assessment, offer);
    offer.Value = 0;
    for (const OfferItem& item : objections.replaced) offer.Value -= weighing.OfGetting(item);
    // The worth of a demand is taken off again when the counter offer adds it: one worth 4 comes
    // to nothing in the end.
    for (const OfferItem& item : objections.demanded) offer.Value += weighing.OfGetting(item);
    for (const OfferItem& item : offer.Requests) offer.Value += weighing.OfGiving(item);
    offer.Value += weighing.OfGettingAll(offer.Offers);
    return !objections.any;
}

void MakeComputerCounterOffer(const OfferRef& offer, WarAssessment& assessment, const OfferObjections& objections) {
    constexpr float Hopeless = -10;
    const Weighing weighing(assessment, *offer);
    Terms terms{offer->Requests, offer->Offers, offer->Value};
    // At -10 or less no bargain is tried, and the value, still a loss, leads to the refusal below.
    if (terms.value > Hopeless) {
        for (const OfferItem& item : objections.refused) {
            if (RemoveFirst(terms.requests, item)) terms.value -= weighing.OfGiving(item);
            if (IsMutualOfferItem(item.type) && RemoveFirst(terms.offers, item))
                terms.value += weighing.OfGetting(item);
        }
        // Demands come before the bargain: what they are worth pays for nothing else.
        for (const OfferItem& item : objections.demanded)
            terms.Add(item, (IsMutualOfferItem(item.type) ? weighing.OfGiving(item) : 0) - weighing.OfGetting(item));
        const bool allied = IsAlliedWith(offer->OfferingSide, offer->ReceivingSide);
        // With others the receiver first takes back its gifts, all of them if need be, and then
        // asks for more. With partners it asks first and keeps at least one gift in the deal.
        if (!allied) terms.DropCostliestRequests(weighing, true);
        terms.AddWhatIsMissing(weighing);
        if (allied) terms.DropCostliestRequests(weighing, false);
    }
    // Terms that give the proposer nothing are not worth sending, even if the value is a gain.
    if (terms.value <= 0 || terms.requests.empty()) return SubmitOffer(*offer, DeclineOffer);

    DiplomaticOffer answer = MakeCounterOffer(*offer);
    // The receiver now makes the offer, so the two lists change places.
    answer.Offers = terms.requests;
    answer.Requests = terms.offers;
    answer.RequiresConfirmationFromAllies =
        answer.RequestsItem(OfferPartnership) && CountAllies(answer.ReceivingSide) > 1;
    // The old offer is closed as countered before the new one goes out.
    SubmitOffer(*offer, CounterOffer);
    SubmitOffer(answer, SubmitNewOffer);
}
