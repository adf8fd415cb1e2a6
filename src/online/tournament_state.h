#pragma once

#include <ctime>
#include <string>
#include <string_view>

struct Tournament;

// The standings, as every player works them out from the accounts that his computer knows.

// What a player's account holds of a slot.
std::string WriteTournamentState(const Tournament& tournament, int slot);
void ReadTournamentState(Tournament& tournament, int slot, std::string_view text);
bool SaveTournamentState(Tournament& tournament);  // of the local player

// True when the local player has just been told that the tournament has begun.
bool RefreshTournament(Tournament& tournament, bool forced, std::time_t now = std::time(nullptr));
void RegisterForTournament(Tournament& tournament);
