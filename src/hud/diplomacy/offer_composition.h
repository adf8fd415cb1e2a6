#pragma once

#include <string>
#include <vector>

#include "hud/diplomacy/state.h"

// Which items an offer can hold, and how the local player edits one. In the calling thread's world.

std::string FormatOfferItem(const OfferItem& item);
// Of an offer to the local player.
std::vector<std::string> ListOfferItems(const DiplomaticOffer& offer);
bool MeansWarIfRefused(const DiplomaticOffer& offer);
// When a no means war or may lead to one, and how long one may think; empty for other offers.
std::string WarnOfRefusal(const DiplomaticOffer& offer);

// A mutual item goes into both lists, and leaves both.
void AddGiveItem(OfferComposition& offer, OfferItem item);
void AddGetItem(OfferComposition& offer, OfferItem item);
void RemoveOfferItem(OfferComposition& offer, OfferSide side, int position);

void LoadIntoPanel(OfferComposition& composition, const DiplomaticOffer& offer);
DiplomaticOffer InitFromPanel(const OfferComposition& composition, int otherPlayer);  // of the local player
constexpr bool NeedsValue(int type) {
    return type != OfferPartnership && type != OfferAlliance && type != OfferIntelligence &&
           type != OfferWithdrawForces;
}
