#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "online/lobby_data.h"

// Which lobbies the browser shows, in what order, and which of them can be joined.

// The columns go by the numbers of their texts.
enum LobbyColumn { ByPing = 2705, ByName, ByGameType, ByScoringMode, ByMinRating, ByMap };

struct LobbyBrowserSettings {
    bool HidePasswordedLobbies = false;
    bool OnlyCompatibleLobbies = false;
    bool OnlyRatedLobbies = false;
    bool OnlyUnratedLobbies = false;
    bool OnlyOpenLobbies = false;
    int LobbySortKey = ByPing;
    bool LobbySortReversed = false;
};
extern LobbyBrowserSettings BrowserSettings;

struct LobbyList {
    std::vector<LobbyEntry> entries;  // sorted
    bool newerVersionSeen = false;
};
LobbyList CollectLobbyEntries(const std::vector<LobbyListing>& found);
void ResortLobbyList(std::vector<LobbyEntry>& entries);

bool FilterLobbyEntry(const LobbyEntry& entry, std::string_view searchText);  // in capitals
bool MatchTournamentLobby(const LobbyEntry& entry, bool tournamentMode);

// The names of what differs from this program's data.
std::vector<std::string> ListLobbyDifferences(const LobbyEntry& entry);
inline bool IsLobbyCompatible(const LobbyEntry& entry) { return ListLobbyDifferences(entry).empty(); }
bool IsPlayerAllowedInLobby(const LobbyEntry& entry);
bool HasSeatInLobby(const LobbyEntry& entry);  // a nation that this player led waits for him

// Each is the number of the text that tells the player.
enum LobbyJoinRefusal { JoinAllowed = 0, NoRoomForSpectators = 2765, LobbyNotOpen = 2827, JoinRefused = 2829 };
LobbyJoinRefusal GetLobbyJoinRefusal(const LobbyEntry& entry);
