/*
 * Keeps the list of pending diplomatic offers and takes each from its proposal to its end.
 * HandleOfferStep receives what players do as messages: where the game is decided it checks
 * whether the sender may do that and passes the result on, elsewhere it follows what it is told.
 * An answer sets the offer's state; it takes effect in UpdateOffers, which takes answered offers
 * off the list and hands them to FinishOffer. Where the game is decided, UpdateOffers also checks
 * the open ones again. One lock guards the lists and the id counter, but not the offers
 * themselves, which are shared by pointer.
 */
#include "players/offers.h"

#include <algorithm>
#include <mutex>
#include <optional>

#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "net/messages/diplomacy.h"
#include "players/offer_items.h"
#include "seams/leaders.h"
#include "seams/turns.h"
#include "state/count_limits.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/world_events.h"
#include "state/world_state.h"

// While this is DiplomacyFrozen, IsStillPossible says yes to every offer.
Relaxed<int32_t> CurrentDiplomacyOverride = DiplomacyNormal;

namespace {

// The lock is never held while a message is sent.
struct {
    // Not recursive: whoever holds it must not call a function here that takes it too.
    std::mutex lock;
    std::vector<OfferRef> offers;
    std::vector<DiplomaticOffer> countered;  // to whose receiver's own offer they lead
    // Stays above each id that was given, appended or noted, so that no new offer repeats one.
    int32_t nextId = 0;
    // Read and written without the lock.
    std::array<Relaxed<bool>, OfferItemTypes> disabledTypes;
} offerBook;

// The first match in order of arrival, or null. The test runs under the lock, so it must not look
// into the list by itself.
template <class Test>
OfferRef FindOffer(Test&& test) {
    std::lock_guard hold(offerBook.lock);
    auto found = std::ranges::find_if(offerBook.offers, [&](const OfferRef& offer) { return test(*offer); });
    return found == offerBook.offers.end() ? nullptr : *found;
}

bool IsFromTo(const DiplomaticOffer& offer, int offering, int receiving) {
    return offer.OfferingSide == offering && offer.ReceivingSide == receiving;
}

bool DecidesGame() { return headWorld; }

bool BringsPartnership(const DiplomaticOffer& offer) {
    return offer.RequestsItem(OfferPartnership) || offer.FindOfferedItem(OfferPartnership);
}

// A partnership brings all allies of both along, so they have a say in it.
bool MustAskAlliesOf(const DiplomaticOffer& offer, int player) {
    // With a side of 1, 2 and 3, all active, and 1 and 2 in Agreed, asking for player 1 leaves 3,
    // who still has a say. Allies who are out of the game are not asked.
    const PlayerSet allies = (GetSideMask(player) & GetActivePlayerMask()) - PlayerSet(player);
    return BringsPartnership(offer) && allies - offer.Agreed;
}

// There may be others than when it was made.
void FollowAlliances(DiplomaticOffer& offer) {
    // An empty set is filled from the flag as it came: if no confirmation is needed, the receiving
    // side has agreed as well. So this must happen before the flag is worked out anew below. A set
    // that is known isn't widened, and an ally who joins later raises the flag again.
    if (!PlayerSet(offer.Agreed)) {
        offer.Agreed = GetSideMask(offer.OfferingSide);
        if (!offer.RequiresConfirmationFromAllies) offer.Agreed = offer.Agreed | GetSideMask(offer.ReceivingSide);
    }
    offer.RequiresConfirmationFromAllies = MustAskAlliesOf(offer, offer.ReceivingSide);
}

void NoteWordOfAllies(DiplomaticOffer& offer) {
    // Alliances are read from the calling thread's world, which has to be the head world where the
    // game is decided.
    std::optional<HeadWorldScope> inHeadWorld;
    if (DecidesGame()) inHeadWorld.emplace();
    // Must come first: once the receiving side is in Agreed, the set is no longer empty and the
    // offering side would not be filled in.
    FollowAlliances(offer);
    offer.Agreed = offer.Agreed | GetSideMask(offer.ReceivingSide);
    offer.RequiresConfirmationFromAllies = false;
}

// ---- Messages ----

// Whoever decides the game (-1) may do everything.
bool MayDo(int player, uint32_t action, const DiplomaticOffer& offer) {
    if (player == -1) return true;
    switch (action) {
        case SubmitNewOffer:
            // Only whoever decides the game can make an offer that a computer player has to
            // accept.
            return offer.OfferingSide == player && !offer.ForcedAccept;
        case AcceptOffer:
        case DeclineOffer:
        case CounterOffer:
            return offer.ReceivingSide == player;
        case CancelOffer:
            return offer.OfferingSide == player;
        // This includes ConfirmOfferByAllies, so the word of the allies comes only from whoever
        // decides the game.
        default:
            return false;
    }
}

// By himself. Who has allies finds partners with them, by a vote.
bool MayPropose(const DiplomaticOffer& offer) {
    // If 1 has an active ally 2 and offers 5 a partnership, Agreed holds 1 alone and the answer is
    // no. It is yes if 2 was already in the Agreed of a demand that this offer answers.
    const HeadWorldScope inHeadWorld;
    return offer.OfferingSide != offer.ReceivingSide && !MustAskAlliesOf(offer, offer.OfferingSide);
}

// Keeps a copy, because the offer itself soon leaves the list. There is one for each pair and
// direction; a newer one replaces the earlier.
void NoteCountered(const DiplomaticOffer& demand) {
    std::lock_guard hold(offerBook.lock);
    std::erase_if(offerBook.countered, [&](const DiplomaticOffer& earlier) {
        return IsFromTo(earlier, demand.OfferingSide, demand.ReceivingSide);
    });
    offerBook.countered.push_back(demand);
}

// What follows from a refusal is for him to say who began to negotiate, which is never a person.
void TakeConsequencesFromDemand(DiplomaticOffer& offer) {
    std::lock_guard hold(offerBook.lock);
    // The sides are swapped: if 1 made the demand and 2 countered it, the new offer goes from 2 to
    // 1.
    auto demand = std::ranges::find_if(offerBook.countered, [&](const DiplomaticOffer& countered) {
        return IsFromTo(countered, offer.ReceivingSide, offer.OfferingSide);
    });
    const bool answers = demand != offerBook.countered.end();
    // Without a countered offer the defaults apply: no attack, no war, no time limit. Either way
    // they replace what the player's message said.
    const DiplomaticOffer from = answers ? *demand : DiplomaticOffer();
    offer.AllowsAttackIfRejected = from.AllowsAttackIfRejected;
    offer.StartWarIfRejected = from.StartWarIfRejected;
    offer.TimeoutTick = from.TimeoutTick;
    // Alternates along a negotiation: 1 demands (false), 2 answers (true), 1 answers that (false).
    // FindOpenDemand tells by it who began.
    offer.IsCounterOffer = answers && !from.IsCounterOffer;
    offer.Agreed = from.Agreed;
    // Serves for one answer only. The values were copied above, since erasing ends the life of the
    // entry.
    if (answers) offerBook.countered.erase(demand);
}

// Returns the offer only if it was accepted as new where the game is decided. Null tells
// HandleOfferStep that there is nothing to send on.
OfferRef TakeNewOffer(const OfferRef& offer, int sender) {
    auto isPlayer = [](int player) { return player >= 0 && player < PlayerCount; };
    if (!isPlayer(offer->OfferingSide) || !isPlayer(offer->ReceivingSide)) return nullptr;
    if (!DecidesGame()) {
        // It has its id already, and AppendOffer moves the counter past it.
        AppendOffer(offer);
        return nullptr;
    }
    if (!MayDo(sender, SubmitNewOffer, *offer)) return nullptr;
    if (offer->Requests.size() + offer->Offers.size() > MostOfferItems) return nullptr;
    if (sender != -1) {
        // A player can have one open offer to the same receiver at a time; a second is dropped.
        if (FindOfferFromTo(offer->OfferingSide, offer->ReceivingSide)) return nullptr;
        HoldToWhatIsOffered(*offer);
        TakeConsequencesFromDemand(*offer);
    }
    {
        const HeadWorldScope inHeadWorld;
        const int proposer = offer->OfferingSide;
        // What passed votes propose comes from whoever decides the game.
        offer->Agreed = offer->Agreed | (sender == -1 ? GetSideMask(proposer) : PlayerSet(proposer));
        FollowAlliances(*offer);
    }
    {
        // Only now can other threads find the offer, so all the changes above needed no lock. The
        // id is taken and the counter moved in one go.
        std::lock_guard hold(offerBook.lock);
        offer->GlobalOfferID = offerBook.nextId++;
        offerBook.offers.push_back(offer);
    }
    Happened.offerMade(*offer);
    return offer;
}

// ---- The step ----

bool IsPossibleInHeadWorld(DiplomaticOffer& offer) {
    const HeadWorldScope inHeadWorld;
    FollowAlliances(offer);
    // Missing allies of the receiver spoil only an accepted offer. While it is open they may still
    // agree, but the allies of the proposer must have done so before.
    const bool unasked = MustAskAlliesOf(offer, offer.OfferingSide) ||
                         (offer.State == OfferAccepted && offer.RequiresConfirmationFromAllies);
    return offer.IsStillPossible() && !unasked;
}

// All hear that it was accepted when it takes effect: another one may have taken what it needs.
void FinishOffer(DiplomaticOffer& offer) {
    if (offer.State == OfferAccepted && DecidesGame()) {
        // If two accepted offers need the same thing, the first takes it in ApplyOffer and the
        // second is cancelled here.
        if (!IsPossibleInHeadWorld(offer)) offer.State = OfferCancelled;
        // The state can serve as the action because both have the same numbers, 1 for accepted and
        // 3 for cancelled.
        SendOffer(offer, static_cast<uint32_t>(offer.State), false);
    }
    offer.State == OfferCancelled ? Happened.offerLapsed(offer) : Happened.offerAnswered(offer);
    // Asks for the state again, as it may have become cancelled just above.
    if (offer.State == OfferAccepted && DecidesGame()) ApplyOffer(offer);
    DrawConsequences(offer);  // a refused demand may mean war; clients remember it, should they become the host
}

void CheckOpenOffer(const OfferRef& offer) {
    // Comes before the time limit: an offer that is both impossible and overdue is cancelled, not
    // declined.
    if (!IsPossibleInHeadWorld(*offer)) {
        SubmitOffer(*offer, CancelOffer);
    } else if (offer->TimeoutTick > 0 && offer->TimeoutTick < GetCurrentWorld()->tick) {
        // With a TimeoutTick of 500 this happens from tick 501 on. Zero and -1 set no limit.
        SubmitOffer(*offer, DeclineOffer);
    } else if (PlayerTable[offer->ReceivingSide].AI) {
        // Reached at each update for as long as the offer stays open.
        Decide(offer);
    }
}

}  // namespace

bool HasItem(const OfferItemList& items, int type) {
    return std::ranges::find(items, type, &OfferItem::type) != items.end();
}

// Points into Offers, so it holds only until that list changes or the offer goes. Null if there is
// no such item.
const OfferItem* DiplomaticOffer::FindOfferedItem(int type) const {
    auto found = std::ranges::find(Offers, type, &OfferItem::type);
    return found == Offers.end() ? nullptr : &*found;
}
bool DiplomaticOffer::RequestsItem(int type) const { return HasItem(Requests, type); }

bool DiplomaticOffer::IsStillPossible() const {
    // Comes before all other tests, so that even an offer without items stays.
    if (CurrentDiplomacyOverride == DiplomacyFrozen) return true;
    if ((Requests.empty() && Offers.empty()) || State == OfferCancelled || OfferingSide == ReceivingSide) return false;
    if (!PlayerTable[OfferingSide].Active || !PlayerTable[ReceivingSide].Active) return false;
    // Who threatens with war offers peace.
    if (StartWarIfRejected && IsAtWarWith(OfferingSide, ReceivingSide)) return false;
    // Each list is checked with its own giver: the receiving side for Requests, the offering side
    // for Offers.
    return AreOfferItemsPossible(Requests, ReceivingSide, OfferingSide, true) &&
           AreOfferItemsPossible(Offers, OfferingSide, ReceivingSide, false);
}

// A copy of the pointers: callers can send messages and change the list while they walk through
// it, and an offer lives on for them after it was removed.
std::vector<OfferRef> GetOffers() {
    std::lock_guard hold(offerBook.lock);
    return offerBook.offers;
}

void AppendOffer(OfferRef offer) {
    std::lock_guard hold(offerBook.lock);
    // With the counter at 4, an offer with id 7 moves it to 8, while one with id 2 leaves it at 4.
    offerBook.nextId = std::max(offerBook.nextId, offer->GlobalOfferID + 1);
    offerBook.offers.push_back(std::move(offer));
}

int GetNextOfferId() {
    std::lock_guard hold(offerBook.lock);
    return offerBook.nextId;
}
void NoteOfferId(int id) {
    std::lock_guard hold(offerBook.lock);
    offerBook.nextId = std::max(offerBook.nextId, id + 1);
}

// Others may be reading the offer, so a copy takes its place.
void AddOfferItem(int id, OfferItem item, bool requested) {
    std::lock_guard hold(offerBook.lock);
    for (OfferRef& offer : offerBook.offers) {
        // The limit counts both lists together. A full offer stays as it is.
        if (offer->GlobalOfferID != id || offer->Requests.size() + offer->Offers.size() >= MostOfferItems) continue;
        // An OfferRef taken earlier still points to the old object, without the item, and a state
        // set there no longer reaches the list.
        offer = std::make_shared<DiplomaticOffer>(*offer);
        (requested ? offer->Requests : offer->Offers).push_back(item);
    }
}

// Finds answered offers too until UpdateOffers removes them, so callers must look at the state.
OfferRef FindOfferById(int id) {
    return FindOffer([&](const DiplomaticOffer& offer) { return offer.GlobalOfferID == id; });
}
OfferRef FindOfferFromTo(int offering, int receiving) {
    return FindOffer(
        [&](const DiplomaticOffer& offer) { return offer.State == OfferOpen && IsFromTo(offer, offering, receiving); });
}
OfferRef FindOpenDemand(int proposer, int other) {
    return FindOffer([&](const DiplomaticOffer& offer) {
        // A demand from 1 to 2 is found by its own direction, the answer from 2 to 1 by the
        // reverse. Both belong to proposer 1 and other 2.
        const bool fits = offer.IsCounterOffer ? IsFromTo(offer, other, proposer) : IsFromTo(offer, proposer, other);
        return fits && offer.State == OfferOpen && offer.IsDemand();
    });
}
OfferRef FindOpenOfferBetween(int player, int other) {
    return FindOffer([&](const DiplomaticOffer& offer) {
        return offer.State == OfferOpen && (IsFromTo(offer, player, other) || IsFromTo(offer, other, player));
    });
}
// The state isn't asked for here or in the next one, so an offer that has its answer may be found
// as well.
OfferRef FindOfferOffering(int type, int offering, int receiving) {
    return FindOffer([&](const DiplomaticOffer& offer) {
        return IsFromTo(offer, offering, receiving) && HasItem(offer.Offers, type);
    });
}
OfferRef FindOfferRequesting(int type, int offering, int receiving) {
    return FindOffer([&](const DiplomaticOffer& offer) {
        return IsFromTo(offer, offering, receiving) && HasItem(offer.Requests, type);
    });
}

OfferRef FindOfferToShow(int player) {
    auto isForPlayer = [&](const DiplomaticOffer& offer) {
        return offer.State == OfferOpen && offer.ReceivingSide == player;
    };
    // A positive NoticeTick means that it has arrived and nobody has looked at it. Those come
    // first, then any open one, even if seen.
    OfferRef unseen =
        FindOffer([&](const DiplomaticOffer& offer) { return isForPlayer(offer) && offer.NoticeTick > 0; });
    return unseen ? unseen : FindOffer(isForPlayer);
}

int CountOpenOffersTo(int player) {
    std::lock_guard hold(offerBook.lock);
    return static_cast<int>(std::ranges::count_if(offerBook.offers, [&](const OfferRef& offer) {
        return offer->State == OfferOpen && offer->ReceivingSide == player;
    }));
}

// Leaves the id counter alone, so later offers don't reuse the ids of forgotten ones.
void ForgetOffers() {
    std::lock_guard hold(offerBook.lock);
    offerBook.offers.clear();
    offerBook.countered.clear();
}

void TellOffers() {
    for (const OfferRef& offer : GetOffers())
        if (offer->State == OfferOpen) SendOffer(*offer, SubmitNewOffer, false);
}

void ClearOffers() {
    // Takes the lock itself, so it has to be done before the lock is taken here.
    ForgetOffers();
    std::lock_guard hold(offerBook.lock);
    offerBook.nextId = 0;
    for (Relaxed<bool>& disabled : offerBook.disabledTypes) disabled = false;
    CurrentDiplomacyOverride = DiplomacyNormal;
}

// Numbers outside the range count as not disabled, and setting them does nothing.
bool IsOfferTypeDisabled(int type) { return type >= 0 && type < OfferItemTypes && offerBook.disabledTypes[type]; }
void SetOfferTypeDisabled(int type, bool disabled) {
    if (type >= 0 && type < OfferItemTypes) offerBook.disabledTypes[type] = disabled;
}

DiplomaticOffer MakeOffer(int offering, int receiving, OfferItemList offers, OfferItemList requests) {
    DiplomaticOffer offer;
    offer.OfferingSide = offering;
    offer.ReceivingSide = receiving;
    offer.Offers = std::move(offers);
    offer.Requests = std::move(requests);
    // Nobody has agreed yet, so a single active ally of the receiver is enough for a partnership
    // to need confirmation.
    offer.RequiresConfirmationFromAllies = MustAskAlliesOf(offer, receiving);
    return offer;
}

DiplomaticOffer MakeCounterOffer(const DiplomaticOffer& offer) {
    // Sides and lists both change places: if 1 asks 2 for a technology and gives a region, then 2
    // now offers the technology and requests the region.
    DiplomaticOffer mirrored = MakeOffer(offer.ReceivingSide, offer.OfferingSide, offer.Requests, offer.Offers);
    mirrored.AllowsAttackIfRejected = offer.AllowsAttackIfRejected;
    mirrored.StartWarIfRejected = offer.StartWarIfRejected;
    mirrored.ForcedAccept = offer.ForcedAccept;
    mirrored.TimeoutTick = offer.TimeoutTick;
    mirrored.IsCounterOffer = !offer.IsCounterOffer;
    return mirrored;
}

// A nation may have offered the same peace twice, the second time as a last warning.
static bool WantsOnlyPeaceThatIsAgreed(const DiplomaticOffer& offer, const DiplomaticOffer& accepted) {
    auto isPeace = [](const OfferItem& item) { return item.type == OfferPeaceTreaty || item.type == OfferCeaseFire; };
    const bool areTheSame = IsFromTo(offer, accepted.OfferingSide, accepted.ReceivingSide) ||
                            IsFromTo(offer, accepted.ReceivingSide, accepted.OfferingSide);
    // An empty list passes too, so peace on one side alone is enough.
    return areTheSame && std::ranges::all_of(offer.Requests, isPeace) && std::ranges::all_of(offer.Offers, isPeace) &&
           std::ranges::any_of(accepted.Offers, isPeace);
}

void CancelOffersBeside(const DiplomaticOffer& accepted) {
    auto concerns = [&](int side) { return side == accepted.OfferingSide || side == accepted.ReceivingSide; };
    for (const OfferRef& offer : GetOffers()) {
        if (!concerns(offer->OfferingSide) && !concerns(offer->ReceivingSide)) continue;
        // If 1 and 2 agree, an open offer from 1 to 3 goes and one from 3 to 4 stays. A demand
        // from 5 to 1 stays as well.
        const bool isKept = offer->GlobalOfferID == accepted.GlobalOfferID ||
                            (offer->IsDemand() && !WantsOnlyPeaceThatIsAgreed(*offer, accepted));
        // Accepted ones are left to FinishOffer, which checks whether they are still possible.
        if (isKept || offer->State == OfferAccepted) continue;
        SubmitOffer(*offer, CancelOffer);
        // Marked at once, without waiting for word from where the game is decided, so that
        // searches for open offers pass it over.
        if (!DecidesGame()) offer->State = OfferCancelled;
    }
}

void WithdrawOffersTo(int offering, int receiving) {
    for (const OfferRef& offer : GetOffers()) {
        if (offer->OfferingSide != offering || offer->State == OfferAccepted) continue;
        // Offers that the player made to himself go as well.
        if (offer->ReceivingSide != receiving && offer->ReceivingSide != offering) continue;
        SubmitOffer(*offer, CancelOffer);
        if (!DecidesGame()) offer->State = OfferCancelled;
    }
}

void HandleOfferStep(const OfferStep& step, int sender) {
    const uint32_t action = step.action;
    OfferRef offer;
    if (action == SubmitNewOffer) {
        offer = TakeNewOffer(std::make_shared<DiplomaticOffer>(*step.offer), sender);
    } else if (action == DisableOfferType || action == EnableOfferType) {
        if (sender == -1 && step.subject >= 0 && step.subject < OfferItemTypes)
            SetOfferTypeDisabled(step.subject, action == DisableOfferType);
        return;
    } else {
        offer = FindOfferById(step.subject);
        if (!offer || !MayDo(sender, action, *offer)) return;
        // Asked only where the game is decided. Elsewhere the message already holds the decision
        // and must be followed.
        if (DecidesGame() && offer->State != OfferOpen) return;  // somebody else was faster
        if (action == ConfirmOfferByAllies) {
            NoteWordOfAllies(*offer);
        } else if (action == AcceptOffer && DecidesGame()) {
            // The acceptance is dropped and the offer stays open until the allies have agreed.
            if (offer->RequiresConfirmationFromAllies) return;
            // Nothing is sent yet: FinishOffer tells the others, once it is sure that the offer
            // can take effect.
            offer->State = OfferAccepted;
            if (sender != -1) CancelOffersBeside(*offer);
            return;
        } else {
            // Action and state share their numbers here, such as 2 for declined and 5 for
            // countered.
            offer->State = static_cast<int32_t>(action);
            if (action == CounterOffer && DecidesGame()) NoteCountered(*offer);
        }
    }
    if (!offer || !DecidesGame()) return;
    SendOffer(*offer, action, false);
    // Sent after the offer itself, so that the others know the offer that is cancelled.
    if (action == SubmitNewOffer && sender != -1 && !MayPropose(*offer)) SubmitOffer(*offer, CancelOffer);
}

void UpdateOffers() {
    for (const OfferRef& offer : GetOffers()) {
        // At least 1, because 0 would mean that it has just arrived.
        if (offer->NoticeTick == DiplomaticOffer::JustArrived) offer->NoticeTick = std::max<int64_t>(UITick, 1);
        if (!DecidesGame()) FollowAlliances(*offer);  // even of one that came with its answer
        if (offer->State != OfferOpen) {
            {
                // Removed before it takes effect, so that nothing finds it meanwhile. The block
                // ends the lock before FinishOffer sends messages.
                std::lock_guard hold(offerBook.lock);
                std::erase(offerBook.offers, offer);
            }
            FinishOffer(*offer);
        } else if (DecidesGame()) {
            // What gets its answer here stays on the list until a later update.
            CheckOpenOffer(offer);
        }
    }
}
