#pragma once

#include <cstdint>

#include "players/offers.h"

struct DiplomaticVote;

int32_t GetProposedTicks(const DiplomaticVote& vote);  // by which it changes a timer
OfferRef FindAwaitedOffer(int player, int other);      // of a partnership, which waits for the other's alliance

// Whoever decides the game counts a closed vote, tells all and carries out what was decided.
void ConcludeVote(const DiplomaticVote& vote);
