#pragma once

// What the menus and the game need of the current tournament.

bool HasCurrentTournament();
void RunTournamentScreen();

// Both do nothing unless the session's set-up names a tournament and one is current.
void StartTournamentMatch();
void RecordTournamentResult();  // when the game has ended
