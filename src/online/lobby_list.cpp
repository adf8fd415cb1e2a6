#include "online/lobby_list.h"

#include <algorithm>

#include "core/files/data_checksums.h"
#include "core/text/language.h"
#include "core/version.h"
#include "net/network_session.h"
#include "online/reconnect_file.h"
#include "online/tournament.h"
#include "online/user_management.h"

LobbyBrowserSettings BrowserSettings;

namespace {

constexpr int MostInALobby = 12;
constexpr int MapDiffersText = 2696, DataDiffersText = 2676;  // plus the checksum's number
constexpr int RulesDifferText = 4711;

bool SortsBefore(const LobbyEntry& a, const LobbyEntry& b) {
    switch (BrowserSettings.LobbySortKey) {
        case ByPing:
            return a.Ping < b.Ping;
        case ByName:
            return a.Name < b.Name;
        case ByGameType:
            return a.GameType < b.GameType;
        case ByScoringMode:
            return a.ScoringMode < b.ScoringMode;
        case ByMinRating:
            return a.MinRating < b.MinRating;
        case ByMap:
            return a.MapName < b.MapName;
        default:
            return false;
    }
}

bool IsListed(const LobbyEntry& entry) {
    return entry.Status == LobbyOpen || entry.Status == LobbyInGame ||
           (entry.Status == LobbyOfSavedGame && IsPlayerAllowedInLobby(entry));
}

}  // namespace

LobbyList CollectLobbyEntries(const std::vector<LobbyListing>& found) {
    LobbyList list;
    for (const LobbyListing& listing : found) {
        std::optional<LobbyEntry> entry = ReadLobbyEntry(listing);
        list.newerVersionSeen |= !entry;
        if (entry && IsListed(*entry)) list.entries.push_back(std::move(*entry));
    }
    ResortLobbyList(list.entries);
    return list;
}

void ResortLobbyList(std::vector<LobbyEntry>& entries) {
    std::ranges::reverse(entries);  // of equal ones the later comes first
    std::ranges::stable_sort(entries, [](const LobbyEntry& a, const LobbyEntry& b) {
        return BrowserSettings.LobbySortReversed ? SortsBefore(b, a) : SortsBefore(a, b);
    });
}

bool FilterLobbyEntry(const LobbyEntry& entry, std::string_view searchText) {
    const LobbyBrowserSettings& wanted = BrowserSettings;
    bool hidden = (wanted.HidePasswordedLobbies && !entry.Password.empty()) ||
                  (wanted.OnlyRatedLobbies && !entry.IsRated) || (wanted.OnlyUnratedLobbies && entry.IsRated) ||
                  (wanted.OnlyOpenLobbies && entry.Status != LobbyOpen) ||
                  (wanted.OnlyCompatibleLobbies && !IsLobbyCompatible(entry));
    return !hidden && entry.SearchText.find(searchText) != std::string::npos;
}

bool MatchTournamentLobby(const LobbyEntry& entry, bool tournamentMode) {
    if (!tournamentMode) return entry.TournamentId == -1;
    if (!CurrentTournament || CurrentTournament->id != entry.TournamentId) return false;
    const Tournament& tournament = *CurrentTournament;
    int host = FindTournamentSlot(tournament, entry.TournamentHost), own = FindLocalTournamentSlot(tournament);
    return host != -1 && own != -1 && MayMeet(tournament, own, host);
}

std::vector<std::string> ListLobbyDifferences(const LobbyEntry& entry) {
    std::vector<std::string> differences;
    if (entry.Checksums[MapChecksum] != entry.LocalMapChecksum) differences.push_back(GetUIString(MapDiffersText));
    bool knownMode = entry.GameMode >= 0 && entry.GameMode < std::ssize(Session.modeChecksums);
    for (int i = UnitTypeChecksum; i < DataChecksumCount; i++)
        if (!knownMode || entry.Checksums[i] != Session.modeChecksums[entry.GameMode][i])
            differences.push_back(GetUIString(DataDiffersText + i));
    if (!knownMode || entry.RuleChecksum != Session.modeRuleChecksums[entry.GameMode])
        differences.push_back(GetUIString(RulesDifferText));
    if (entry.Version != VersionText) differences.push_back(entry.Version.empty() ? "<1.0.0" : entry.Version);
    return differences;
}

bool IsPlayerAllowedInLobby(const LobbyEntry& entry) {
    return std::ranges::count(entry.AllowedPlayers, PeerIdToText(GetOwnIdentity().Id()));
}

bool HasSeatInLobby(const LobbyEntry& entry) {
    const auto players = entry.listing.data.find(LobbyPlayersKey);
    return players != entry.listing.data.end() &&
           players->second.find(" " + PeerIdToText(GetOwnIdentity().Id()) + " ") != std::string::npos;
}

LobbyJoinRefusal GetLobbyJoinRefusal(const LobbyEntry& entry) {
    switch (entry.Status) {
        case LobbyOpen:
            return entry.NumPlayers > MostInALobby ? JoinRefused : JoinAllowed;
        case LobbyInGame:
            if (IsReconnectFileForLobby(entry) || HasSeatInLobby(entry)) return JoinAllowed;
            if (!entry.AllowedPlayers.empty() && !IsPlayerAllowedInLobby(entry)) return JoinRefused;
            return entry.NumPlayersAndLeft > MostInALobby || !entry.SpectatorsAllowed ? NoRoomForSpectators
                                                                                      : JoinAllowed;
        case LobbyOfSavedGame:
            return IsPlayerAllowedInLobby(entry) ? JoinAllowed : JoinRefused;
        default:
            return LobbyNotOpen;
    }
}
