#include "online/rejoining.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <utility>

#include "core/clock.h"
#include "core/files/folders.h"
#include "core/text/language.h"
#include "core/version.h"
#include "menus/single_player.h"
#include "net/message_queue.h"
#include "net/messages/reconnect.h"
#include "net/network_session.h"
#include "online/hosted_game.h"
#include "online/lobby_data.h"
#include "online/lobby_search.h"
#include "online/multiplayer.h"
#include "online/online_screens.h"
#include "online/reconnect_file.h"
#include "online/user_management.h"
#include "seams/loading.h"
#include "session/files/saved_games.h"
#include "session/game_end.h"
#include "session/game_modes.h"
#include "session/loading.h"
#include "session/view/loading_screen.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "ui/texts.h"

namespace {

using namespace std::chrono_literals;

constexpr int ConnectingText = 2427, LookForGameText = 3754;

std::optional<bool> ReconnectAvailable;
std::function<void()> ProgressDrawing;

bool IsReconnectFileFresh() {
    std::error_code error;
    if (!std::filesystem::exists(UserPath(ReconnectFileName), error)) return false;
    auto written = std::filesystem::last_write_time(UserPath(ReconnectFileName), error);
    return error || std::filesystem::file_time_type::clock::now() - written < std::chrono::hours(3);
}

// Searches more than once: the lobby may be changing its owner. False on Escape.
bool FindRunningLobby(const ReconnectRecord& record, std::chrono::seconds patience,
                      std::optional<LobbyListing>& found) {
    constexpr int Searches = 4;
    // Anybody can name the lobby's id, and a host who was cut off may still do so: the right one is where most of the
    // others are, or else that of the host.
    auto rank = [&](const LobbyListing& lobby) {
        auto find = [&](const std::string& key) { return std::ranges::find(record.accounts, AccountIdOf(key)); };
        return std::pair(std::ranges::count_if(
                             lobby.members, [&](const std::string& key) { return find(key) != record.accounts.end(); }),
                         record.accounts.end() - find(lobby.ownerKey));
    };
    const auto end = std::chrono::steady_clock::now() + patience;
    bool answered = false;
    for (int i = 0; !found && (i < Searches || (!answered && std::chrono::steady_clock::now() < end)); i++) {
        LobbySearch search;
        while (search.Poll(), search.IsRunning())
            if (!WaitForNetwork(GetUIString(ConnectingText))) return false;
        for (const LobbyListing& lobby : search.Found()) {
            const int status = GetLobbyStatus(lobby);
            const bool running = status == LobbyInGame || status == LobbyOfSavedGame;
            if (PeerIdToText(lobby.lobbyId) != record.lobbyId) continue;
            answered = true;
            if (running && (!found || rank(lobby) > rank(*found))) found = lobby;
        }
    }
    return true;
}

RejoinResult AwaitPhase(JoinPhase waiting, JoinPhase wanted, std::chrono::seconds longest) {
    const auto end = std::chrono::steady_clock::now() + longest;
    while (Session.joinPhase == waiting && std::chrono::steady_clock::now() < end)
        if (!WaitForNetwork(GetUIString(WaitingForSetupText))) return RejoinResult::Cancelled;
    if (Session.checksumMismatch) return RejoinResult::DataDiffer;
    return Session.joinPhase == wanted ? RejoinResult::Rejoined : RejoinResult::Failed;
}

// Before the lobby is entered: nobody waits for the reload of the data, and no other game shares the session.
bool MakeRoomForGame(const ReconnectRecord& record) {
    if (!PutGameAside()) return false;
    const bool otherMode = !GameModeLayer || record.gameMode != Session.gameMode;
    if (otherMode || GameEndState != GameConnectionLost) ForgetLastGame();
    if (otherMode) SelectGameMode(GameModeTextOfNumber(record.gameMode), true, true);
    return true;
}

}  // namespace

bool BuildWorldForSnapshot() {
    GameParameters& setup = GetSessionSetup();
    setup.SaveDistributionSnapshot();
    // A game that is still loaded has the right map, or the game information would have closed it.
    if (referenceWorld)
        ResetWorldToSetup(setup);
    else if (!LoadGameWorld(setup, {.referenceWorldOnly = true, .applySetup = true}))
        return false;
    SeatPeersInLoadedGame();
    return true;
}

void ContinueFromSnapshot() {
    Session.joinPhase = JoinedNormally;
    Session.sessionState = InGame;
    Session.lastPingTick = GetRealTick();
    SeatPeersInLoadedGame();
    CurrentMap->PaintOwnershipImage(-1);
}

RejoinResult FetchRunningGame(const std::string& joiner) {
    LocalPlayer = -1;
    GetSessionSetup().ResetToDefaults();
    JoinSession(Session.hostPeerId, joiner.c_str());
    if (RejoinResult result = AwaitPhase(RejoinRequested, RejoinAccepted, 1min); result != RejoinResult::Rejoined)
        return result;
    ClearMessageQueue();
    if (!BuildWorldForSnapshot() || !IsNetworkGame()) return RejoinResult::Failed;
    RequestWorldFromHost();
    if (RejoinResult result = AwaitPhase(AwaitingWorld, Rejoined, 10min); result != RejoinResult::Rejoined)
        return result;
    ContinueFromSnapshot();
    return RejoinResult::Rejoined;
}

RejoinResult RejoinGame(bool markUnavailableOnFail, std::string_view password, std::chrono::seconds patience) {
    if (IsNetworkGame()) LeaveNetworkSession();
    if (!AwaitOnlineLogin()) return RejoinResult::Cancelled;
    std::optional<ReconnectRecord> record = ReadReconnectFile();
    std::optional<LobbyListing> lobby;
    if (record && !FindRunningLobby(*record, patience, lobby)) return RejoinResult::Cancelled;
    if (lobby && ReadLobbyEntry(*lobby).value_or(LobbyEntry()).Version != VersionText) return RejoinResult::DataDiffer;
    if (lobby && !MakeRoomForGame(*record)) return RejoinResult::Cancelled;
    if (!lobby || !JoinLobby(*lobby, record->label, password)) {
        if (lobby && Session.sessionState != LobbyFailed) return RejoinResult::Cancelled;
        if (markUnavailableOnFail) MarkReconnectUnavailable();
        return RejoinResult::Failed;
    }
    RejoinResult result = FetchRunningGame(record->joiner);
    if (result != RejoinResult::Rejoined) AbandonNetworkGame();
    return result;
}

void TellWhyNotRejoined(RejoinResult result, int failedText) {
    if (result == RejoinResult::Failed) ShowAttentionPopup(GetUIString(failedText));
    if (result == RejoinResult::DataDiffer) ShowAttentionPopup(GetUIString(DataDifferText));
}

bool IsReconnectAvailable() {
    if (!ReconnectAvailable) ReconnectAvailable = IsReconnectFileFresh();
    return *ReconnectAvailable;
}

void ForgetReconnectState() { ReconnectAvailable.reset(); }
void MarkReconnectUnavailable() { ReconnectAvailable = false; }

bool ReconnectToGame() {
    RejoinResult result = RejoinGame(true);
    if (result == RejoinResult::Rejoined) PlayNetworkGame();
    TellWhyNotRejoined(result, LookForGameText);
    return result == RejoinResult::Rejoined || result == RejoinResult::Cancelled;
}

bool ReconnectDuringGame(bool markUnavailableOnFail, std::function<void()> progressDrawing) {
    ProgressDrawing = std::move(progressDrawing);
    if (ProgressDrawing) NetworkWaitBackground = [] { ProgressDrawing(); };
    constexpr int Tries = 3;
    RejoinResult result = RejoinResult::Failed;
    for (int i = 0; i < Tries && result == RejoinResult::Failed; i++)
        result = RejoinGame(markUnavailableOnFail, {}, i ? 0min : 5min);
    NetworkWaitBackground = nullptr;
    return result == RejoinResult::Rejoined;
}
