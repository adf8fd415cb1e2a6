#pragma once

struct DiplomaticVote;

// Whoever decides the game counts a closed vote, tells all and carries out what was decided.
void ConcludeVote(const DiplomaticVote& vote);
