#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "online/lobby_layer.h"

// What a hosted game tells everybody who searches. The writers do nothing where no lobby is hosted.

// Searches go by these two. Every lobby draws one of the stages, from 1 on.
inline constexpr char LobbyStatusKey[] = "STATUS", LobbyStageKey[] = "Q_STAGE";
constexpr int LobbySearchStages = 10;

void WriteNewLobbyData();
void WriteLobbyData(bool tournament);  // the session's name, password, set-up and checksums
void WriteLobbyPlayers();
void WriteLobbyAllowedPlayers();  // of a saved game: all its peers
void SetLobbyStatus(LobbyStatus status);

// A lobby as the browser shows it.
struct LobbyEntry {
    struct Player {
        std::string name, ratingText;
    };

    LobbyListing listing;
    std::string Label;
    std::string Name, Password, MapName, MapPath, GameType, Version;  // of the password only its lock
    int ScoringMode = -1, Ping = -1, Status = -1, NumPlayers = -1, NumPlayersAndLeft = -1, GameMode = -1,
        MinRating = -1;
    bool IsRated = false, SpectatorsAllowed = false;
    std::vector<Player> Players;
    std::vector<std::string> AllowedPlayers, Mods;
    int TournamentId = -1;
    std::string TournamentHost;
    std::array<int32_t, 6> Checksums{};
    int32_t RuleChecksum = -1;
    int32_t LocalMapChecksum = 0;
    std::string SearchText;  // in capitals
};
// Nothing for a lobby of a later protocol.
std::optional<LobbyEntry> ReadLobbyEntry(const LobbyListing& listing);
int GetLobbyStatus(const LobbyListing& listing);

std::vector<std::string> ListLobbyMods();  // of this program
