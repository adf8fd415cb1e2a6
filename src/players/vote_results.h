#pragma once

#include <cstdint>

#include "players/offers.h"

struct DiplomaticVote;

int32_t GetProposedTicks(const DiplomaticVote& vote);   // by which it changes a timer
OfferRef FindAwaitedOffer(const DiplomaticVote& vote);  // to the proposer, which waits for the alliance's word

// Whoever decides the game counts a closed vote, tells all and carries out what was decided.
void ConcludeVote(const DiplomaticVote& vote);
