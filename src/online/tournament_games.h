#pragma once

#include <string_view>

// What the menus and the game need of the current tournament.

bool HasCurrentTournament();
void RunTournamentScreen();

// In the match that the session's set-up names. Everybody else's program could be changed to come into it.
bool MayPlayAgainstHost(std::string_view accountId);

// Both do nothing unless the session's set-up names a tournament and one is current.
void StartTournamentMatch();
void RecordTournamentResult();  // when the game has ended
