#pragma once

#include <cstdint>

#include "players/offers.h"

struct DiplomaticVote;

int32_t GetProposedTicks(const DiplomaticVote& vote);  // by which it changes a timer
OfferRef FindAwaitedOffer(int player, int other);      // of a partnership, which waits for the other's alliance

// Every process closes a vote that is decided. Whoever decides the game also counts it, tells all the result and
// carries it out.
void CloseVote(DiplomaticVote& vote);
// What all players have decided takes effect in the calling thread's world.
void ApplyVoteResult(int type, int value);
