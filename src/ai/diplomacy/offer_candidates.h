#pragma once

#include "core/threads/relaxed.h"
#include "players/offers.h"

// What `giver` could put into an offer to `receiver`. In the calling thread's world.

// Every item of the type that could be added to the list. With `asKnown`, only what the receiver knows it to have.
// Units come one at a time, as long as the list holds fewer than there are, and only those that the receiver can use.
OfferItemList ListPossibleItems(int type, int giver, int receiver, const OfferItemList& list, bool asKnown);
OfferItemList::const_iterator FindHardware(const OfferItemList& list, int typeIndex);

extern Relaxed<int32_t> OfferRowLimit;  // of each side of an offer: for so many the screen has room
// What computer players may add to an offer that holds the items, of these types.
OfferItemList CollectCandidates(int firstType, int lastType, int giver, int receiver, const OfferItemList& items);
