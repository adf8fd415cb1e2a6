#pragma once

#include <chrono>
#include <ctime>
#include <memory>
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

// Keeps the current tournament up with what the others do, for a screen that shows or needs it.
class TournamentWatch {
  public:
    bool Poll();  // in every frame; true from the network's first answer on

  private:
    enum State { Resting, Asking, Answered };
    std::shared_ptr<State> m_state = std::make_shared<State>(Resting);  // an answer may come after the screen has gone
    std::chrono::steady_clock::time_point m_nextQuestion;
    bool m_upToDate = false;
};
