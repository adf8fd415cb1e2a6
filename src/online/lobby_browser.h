#pragma once

#include <optional>
#include <string>

#include "online/lobby_data.h"

struct LobbyChoice {
    LobbyEntry entry;
    std::string password;
};
// Searches the local network and lets the player choose a lobby that he can join.
std::optional<LobbyChoice> RunLobbyBrowser(bool tournamentMode);
