#pragma once

#include "players/offers.h"

// What the one side would give can be given, all of it together. A computer player stands by its own offers of units,
// which may have left its reserve since; nobody else can ask it for any that it doesn't have.
bool AreOfferItemsPossible(const OfferItemList& items, int giver, int receiver, bool asked);
// From the lowest on. Empty for things that have no length or share.
std::vector<int> ListOfferedSizes(int type);
// As the game itself makes an offer: without technologies that the giver doesn't have, the same thing twice, and other
// lengths or shares, and with what both do on both sides.
void HoldToWhatIsOffered(DiplomaticOffer& offer);

// Carries out an accepted offer in the head world, which tells everybody.
void ApplyOffer(const DiplomaticOffer& offer);
