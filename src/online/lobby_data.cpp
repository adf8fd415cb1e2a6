#include "online/lobby_data.h"

#include <algorithm>
#include <cstdlib>

#include "core/files/mods.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "core/version.h"
#include "menus/setup/teams.h"
#include "net/network_session.h"
#include "net/own_account.h"
#include "online/online_service.h"
#include "online/player_rating.h"
#include "online/tournament.h"
#include "online/user_management.h"
#include "session/files/map_checksum.h"
#include "session/messages/game_info.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "ui/texts.h"

namespace {

constexpr int Protocol = 103;
constexpr int MostPlayers = 64, MostMods = 1024;
constexpr size_t LongestLobbyText = 511;
constexpr int PlayerCountText = 2690, LobbyNameText = 2819, TournamentText = 2855;

namespace Key {
constexpr char Name[] = "NAME", Owner[] = "UID", Version[] = "VER", MapName[] = "MAP_NAME", MapPath[] = "MAP_PATH",
               Protocol[] = "V103", PlayerCount[] = "NUM_PLAYERS", Player[] = "PLAYER", Rating[] = "RATING",
               PlayerCountWithLeft[] = "NUM_PLAYERS_AND_LEFT", Ping[] = "PING", ModCount[] = "NUM_MODS", Mod[] = "MOD",
               GameType[] = "GAME_TYPE", ScoringMode[] = "SCORING_MODE", MinRating[] = "MIN_RATING",
               Rated[] = "IS_RATED", Spectators[] = "SPECTATORS_ALLOWED", Tournament[] = "TOURNAMENT_ID",
               TournamentHost[] = "TOURNAMENT_HOST", GameMode[] = "GAME_MODE", Checksum[] = "CRC",
               RuleChecksum[] = "CRC_RULES", AllowedCount[] = "NUM_ALLOWED_PLAYERS", Allowed[] = "A_P_";
}

std::string Numbered(const char* key, size_t index) { return key + std::to_string(index); }

void Set(const std::string& key, const std::string& value) {
    if (LobbyLayer* layer = GetLobbyLayer()) layer->SetLobbyData(key, value);
}
void Set(const std::string& key, int value) { Set(key, std::to_string(value)); }

void SetList(const char* countKey, const char* itemKey, const std::vector<std::string>& items) {
    Set(countKey, static_cast<int>(items.size()));
    for (size_t i = 0; i < items.size(); i++) Set(Numbered(itemKey, i), items[i]);
}

// What strangers wrote.
struct LobbyReader {
    const LobbyData& data;

    std::string Text(const std::string& key) const {
        return data.contains(key) ? std::string(CutText(data.at(key), LongestLobbyText)) : "";
    }
    std::string Line(const std::string& key) const { return TakeLine(Text(key), LongestLobbyText); }  // to be shown
    int Number(const std::string& key) const {
        return data.contains(key) ? static_cast<int>(std::strtol(data.at(key).c_str(), nullptr, 10)) : -1;
    }
    std::vector<std::string> List(const char* countKey, const char* itemKey, int most) const {
        std::vector<std::string> items;
        for (int i = 0; i < std::min(Number(countKey), most) && data.contains(Numbered(itemKey, i)); i++)
            items.push_back(Text(Numbered(itemKey, i)));
        return items;
    }
};

void ReadPlayers(const LobbyReader& lobby, LobbyEntry& entry) {
    for (const std::string& text : lobby.List(Key::PlayerCount, Key::Player, MostPlayers)) {
        const std::string name = TakeLine(text, LongestLobbyText);
        int64_t rating = lobby.Number(Numbered(Key::Rating, entry.Players.size()));
        entry.Players.push_back({name.empty() ? "???" : name,
                                 rating == -1 ? GetUIString(AnyRatingText)
                                              : FormatText(GetUIString(RatingText), rating + ShownRatingBase)});
    }
    entry.NumPlayers = lobby.Number(Key::PlayerCount);
    entry.NumPlayersAndLeft = std::max(lobby.Number(Key::PlayerCountWithLeft), entry.NumPlayers);
    entry.AllowedPlayers = lobby.List(Key::AllowedCount, Key::Allowed, MostPlayers);
}

void ReadRules(const LobbyReader& lobby, LobbyEntry& entry) {
    entry.GameType = lobby.Line(Key::GameType);
    if (entry.GameType.size() < 3) entry.GameType = FormatText(GetUIString(PlayerCountText), entry.GameType);
    entry.ScoringMode = lobby.Number(Key::ScoringMode);
    entry.MinRating = lobby.Number(Key::MinRating);
    entry.IsRated = lobby.Number(Key::Rated) != 0;
    entry.SpectatorsAllowed = lobby.Number(Key::Spectators) != 0;
    entry.TournamentHost = lobby.Text(Key::TournamentHost);
    entry.TournamentId = entry.TournamentHost.empty() ? -1 : lobby.Number(Key::Tournament);
    entry.GameMode = lobby.Number(Key::GameMode);
}

void ReadGameData(const LobbyReader& lobby, LobbyEntry& entry) {
    entry.Version = lobby.Text(Key::Version);
    entry.MapName = lobby.Line(Key::MapName);
    entry.MapPath = lobby.Text(Key::MapPath);
    entry.Mods = lobby.List(Key::ModCount, Key::Mod, MostMods);
    for (size_t i = 0; i < entry.Checksums.size(); i++) entry.Checksums[i] = lobby.Number(Numbered(Key::Checksum, i));
    entry.RuleChecksum = lobby.Number(Key::RuleChecksum);
    uint32_t checksum = 0;
    if (!entry.MapPath.empty()) ComputeMapChecksum(entry.MapPath.c_str(), checksum);
    entry.LocalMapChecksum = static_cast<int32_t>(checksum);
}

void BuildLobbySearchText(LobbyEntry& entry) {
    entry.SearchText = entry.Name + "\n";
    for (const LobbyEntry::Player& player : entry.Players) entry.SearchText += player.name + "\n";
    entry.SearchText += entry.MapName;
    UpperCaseUtf8(entry.SearchText);
}

}  // namespace

void SetLobbyStatus(LobbyStatus status) { Set(LobbyStatusKey, status); }

void WriteNewLobbyData() {
    Session.lobbyName = FormatText(GetUIString(LobbyNameText), OnlinePlayerName);
    Set("VARN_id", "VARN-Dovremarch");
    Set(Key::Name, Session.lobbyName);
    Set(Key::Owner, PeerIdToText(GetOwnPeerId()));
    SetLobbyStatus(LobbyCreated);
}

std::vector<std::string> ListLobbyMods() {
    std::vector<std::string> names;
    for (const auto& mod : ModList())
        if (!mod->Disabled && !mod->IsMounted && !EqualNoCase(mod->Kind, "Silent")) names.push_back(mod->Name);
    return names;
}

void WriteLobbyData(bool tournament) {
    const GameParameters& setup = GetSessionSetup();
    ComputeDataChecksums();
    // The lock comes first and the status last: a search may fall between any two.
    if (!Session.lobbyPassword.empty()) Set(LobbyPasswordKey, MakePasswordLock(Session.lobbyPassword));
    Set(Key::Version, VersionText);
    Set(Key::Name, Session.lobbyName);
    Set(Key::Owner, PeerIdToText(GetOwnPeerId()));
    Set(Key::MapName, CurrentMap ? CurrentMap->Name : "");
    Set(Key::MapPath, setup.MapPath);
    Set(Key::Protocol, Protocol);
    WriteLobbyPlayers();
    Set(LobbyStageKey, std::rand() % LobbySearchStages + 1);
    Set(Key::Ping, 0);
    SetList(Key::ModCount, Key::Mod, ListLobbyMods());
    Set(Key::GameType, tournament ? GetUIString(TournamentText) : FormatMatchSize(setup));
    Set(Key::ScoringMode, setup.ScoringMode);
    Set(Key::MinRating, tournament ? 0 : setup.MinAllowedRating);
    Set(Key::Rated, tournament || setup.RatedMatch);
    Set(Key::Spectators, !tournament && setup.AllowObservers);
    if (tournament && CurrentTournament) {
        Set(Key::Tournament, CurrentTournament->id);
        Set(Key::TournamentHost, GetOnlinePlayerId());
    }
    Set(Key::GameMode, Session.gameMode);
    for (size_t i = 0; i < Session.localChecksums.size(); i++)
        Set(Numbered(Key::Checksum, i), Session.localChecksums[i]);
    Set(Key::RuleChecksum, Session.modeRuleChecksums[Session.gameMode]);
    SetLobbyStatus(IsOwnVersionAccepted() ? LobbyOpen : LobbyOfOtherVersion);
}

void WriteLobbyPlayers() {
    int count = 0;
    for (const NetPeer& peer : Session.connectedPeers) {
        Set(Numbered(Key::Player, count), peer.name);
        Set(Numbered(Key::Rating, count++), peer.baseRating);
    }
    Set(Key::PlayerCount, count);
    for (const NetPeer& peer : Session.leftPeers) count += peer.slot != -1;
    Set(Key::PlayerCountWithLeft, count);
    std::string seated = " ";
    for (const PeerList* peers : {&Session.connectedPeers, &Session.leftPeers})
        for (const NetPeer& peer : *peers)
            if (peer.slot != -1) seated += PeerIdToText(peer.peerId) + " ";
    Set(LobbyPlayersKey, seated);
}

void WriteLobbyAllowedPlayers() {
    std::vector<std::string> ids;
    for (const PeerList* peers : {&Session.connectedPeers, &Session.leftPeers})
        for (const NetPeer& peer : *peers) ids.push_back(PeerIdToText(peer.peerId));
    SetList(Key::AllowedCount, Key::Allowed, ids);
    SetLobbyStatus(LobbyOfSavedGame);
}

int GetLobbyStatus(const LobbyListing& listing) { return LobbyReader{listing.data}.Number(LobbyStatusKey); }

std::optional<LobbyEntry> ReadLobbyEntry(const LobbyListing& listing) {
    const LobbyReader lobby{listing.data};
    if (lobby.Number(Key::Protocol) > Protocol) return std::nullopt;
    LobbyEntry entry;
    entry.listing = listing;
    entry.Name = lobby.Line(Key::Name).empty() ? GetUIString(ErrorText) : lobby.Line(Key::Name);
    entry.Password = lobby.Text(LobbyPasswordKey);
    entry.Ping = lobby.Number(Key::Ping);
    entry.Status = GetLobbyStatus(listing);
    ReadPlayers(lobby, entry);
    ReadRules(lobby, entry);
    ReadGameData(lobby, entry);
    BuildLobbySearchText(entry);
    return entry;
}
