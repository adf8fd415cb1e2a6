#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct LobbyEntry;

// "reconnect.mp": the running game that this player belongs to, or is about to watch.
inline constexpr char ReconnectFileName[] = "reconnect.mp";

struct ReconnectRecord {
    std::string lobbyId;
    std::string joiner;  // the player's id, or "spectator"
    std::string label;
    int32_t gameMode = 0;
    std::vector<std::string> accounts;  // of those who were in it, the host first
};
std::optional<ReconnectRecord> ReadReconnectFile();  // nothing for a damaged one either

// A failure is logged: the game goes on without the way back.
void WriteReconnectFile();            // for the session's own lobby
void RenewAccountsOfReconnectFile();  // others are in it by now
// For one that was chosen from the list: who has no nation in it watches.
void WriteReconnectFileForEntry(const LobbyEntry& entry);
bool IsReconnectFileForLobby(const LobbyEntry& entry);
