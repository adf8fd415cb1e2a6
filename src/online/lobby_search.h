#pragma once

#include <future>
#include <string>
#include <vector>

#include "platform/lan_lobby.h"

// Finds the lobbies that have been set up. One search brings only so many: when it comes back nearly full, ten more
// follow, each for the lobbies that have drawn its stage.
class LobbySearch {
  public:
    LobbySearch() { StartLobbySearch(AnyStage); }

    bool Poll();  // true when a search has just ended
    bool IsRunning() const { return m_answer.valid(); }
    std::string GetStatusText() const;  // empty during the first search
    const std::vector<LobbyListing>& Found() const { return m_found; }

  private:
    static constexpr int AnyStage = -1;
    void StartLobbySearch(int stage);
    void OnLobbyMatchList(std::vector<LobbyListing> lobbies);

    int m_stage = AnyStage;
    std::future<std::vector<LobbyListing>> m_answer;
    std::vector<LobbyListing> m_found;
};
