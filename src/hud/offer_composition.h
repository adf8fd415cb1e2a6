#pragma once

#include <string>

#include "hud/diplomacy_state.h"

// Which items an offer can hold, and how the local player edits one. In the calling thread's world.

std::string FormatOfferItem(const OfferItem& item);

// Every item of the type that `giver` could add to the list. With `asKnown`, only what the receiver knows it to have.
// Units come one at a time, as long as the list holds fewer than there are.
OfferItemList ListPossibleItems(int type, int giver, int receiver, const OfferItemList& list, bool asKnown);

// A mutual item goes into both lists, and leaves both.
void AddOfferItem(OfferComposition& offer, OfferSide side, OfferItem item);
void RemoveOfferItem(OfferComposition& offer, OfferSide side, int position);

void LoadOffer(OfferComposition& composition, const DiplomaticOffer& offer);
DiplomaticOffer BuildOffer(const OfferComposition& composition, int otherPlayer);  // of the local player
constexpr bool NeedsValue(int type) {
    return type != OfferPartnership && type != OfferAlliance && type != OfferIntelligence &&
           type != OfferWithdrawForces;
}
