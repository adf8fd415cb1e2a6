#pragma once

#include "players/offers.h"

struct WarAssessment;

// A computer player's objections to an offer.
struct OfferObjections {
    OfferItemList refused;
    OfferItemList demanded;
    OfferItemList replaced;  // by something demanded
    bool any = false;        // that forbids accepting the offer as it stands
};

// Sets the offer's value to the receiver; false when it objects.
bool EvaluateOffer(DiplomaticOffer& offer, WarAssessment& assessment, OfferObjections& objections);
// Answers with other terms, or declines.
void MakeComputerCounterOffer(const OfferRef& offer, WarAssessment& assessment, const OfferObjections& objections);
