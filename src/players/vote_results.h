#pragma once

#include <cstdint>

struct DiplomaticVote;

int32_t GetProposedTicks(const DiplomaticVote& vote);  // by which it changes a timer

// Whoever decides the game counts a closed vote, tells all and carries out what was decided.
void ConcludeVote(const DiplomaticVote& vote);
