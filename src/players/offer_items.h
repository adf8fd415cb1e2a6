#pragma once

#include "players/offers.h"

// What the one side would give can be given, all of it together.
bool AreOfferItemsPossible(const OfferItemList& items, int giver, int receiver);
// What the game itself never puts into an offer: technologies that the giver doesn't have, and the same thing twice.
void LeaveOutMadeUpItems(DiplomaticOffer& offer);

// Carries out an accepted offer in the head world, which tells everybody.
void ApplyOffer(const DiplomaticOffer& offer);
