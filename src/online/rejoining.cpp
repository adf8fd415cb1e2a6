#include "online/rejoining.h"

#include <chrono>
#include <filesystem>
#include <utility>

#include "core/folders.h"
#include "core/language.h"
#include "menus/game_parameters.h"
#include "menus/single_player.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "net/reconnect_messages.h"
#include "online/hosted_game.h"
#include "online/lobby_data.h"
#include "online/multiplayer.h"
#include "online/online_screens.h"
#include "online/reconnect_file.h"
#include "session/game_end.h"
#include "session/loading.h"
#include "session/saved_games.h"
#include "session/world_state.h"
#include "ui/ui_clock.h"
#include "world/map_struct.h"

namespace {

constexpr int ConnectingText = 2427, WaitingForWorldText = 2341;

std::optional<bool> ReconnectAvailable;
std::function<void()> ProgressDrawing;

bool IsReconnectFileFresh() {
    std::error_code error;
    if (!std::filesystem::exists(UserPath(ReconnectFileName), error)) return false;
    auto written = std::filesystem::last_write_time(UserPath(ReconnectFileName), error);
    return error || std::filesystem::file_time_type::clock::now() - written < std::chrono::hours(3);
}

// Searches more than once: the lobby may be changing its owner. False on Escape.
bool FindRunningLobby(const std::string& lobbyId, std::optional<LobbyListing>& found) {
    constexpr int Searches = 4;
    for (int i = 0; i < Searches && !found; i++) {
        auto search = std::async(std::launch::async, SearchLanLobbies);
        while (!HasArrived(search))
            if (!WaitForNetwork(GetUIString(ConnectingText))) return false;
        for (const LobbyListing& lobby : search.get()) {
            int status = GetLobbyStatus(lobby);
            if (SteamIdToText(lobby.lobbyId) == lobbyId && (status == LobbyInGame || status == LobbyOfSavedGame))
                found = lobby;
        }
    }
    return true;
}

RejoinResult AwaitPhase(JoinPhase waiting, JoinPhase wanted) {
    while (Session.joinPhase == waiting)
        if (!WaitForNetwork(GetUIString(WaitingForWorldText))) return RejoinResult::Cancelled;
    return Session.joinPhase == wanted && !Session.checksumMismatch ? RejoinResult::Rejoined : RejoinResult::Failed;
}

RejoinResult FetchGame(const ReconnectRecord& record) {
    PutGameAside();
    if (GameEndState != GameConnectionLost) ForgetLastGame();
    LocalPlayer = -1;
    GetSessionSetup().ResetToDefaults();
    JoinSession(Session.hostSteamId, record.joiner.c_str());
    if (RejoinResult result = AwaitPhase(RejoinRequested, RejoinAccepted); result != RejoinResult::Rejoined)
        return result;
    ClearMessageQueue();
    if (!BuildWorldForSnapshot() || !IsNetworkGame()) return RejoinResult::Failed;
    RequestWorldFromHost();
    if (RejoinResult result = AwaitPhase(AwaitingWorld, Rejoined); result != RejoinResult::Rejoined) return result;
    ContinueFromSnapshot();
    return RejoinResult::Rejoined;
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
    Session.lastPingTick = UITick;
    SeatPeersInLoadedGame();
    CurrentMap->PaintOwnershipImage(-1);
}

RejoinResult RejoinGame(bool markUnavailableOnFail, std::string_view password) {
    LeaveNetworkSession();
    std::optional<ReconnectRecord> record = ReadReconnectFile();
    std::optional<LobbyListing> lobby;
    if (record && !FindRunningLobby(record->lobbyId, lobby)) return RejoinResult::Cancelled;
    if (!lobby || !JoinLobby(*lobby, record->label, password)) {
        if (markUnavailableOnFail) MarkReconnectUnavailable();
        return RejoinResult::Failed;
    }
    RejoinResult result = FetchGame(*record);
    if (result != RejoinResult::Rejoined) AbandonNetworkGame();
    return result;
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
    return result != RejoinResult::Failed;
}

bool ReconnectDuringGame(bool markUnavailableOnFail, std::function<void()> progressDrawing) {
    ProgressDrawing = std::move(progressDrawing);
    if (ProgressDrawing) NetworkWaitBackground = [] { ProgressDrawing(); };
    RejoinResult result = RejoinGame(markUnavailableOnFail);
    NetworkWaitBackground = nullptr;
    return result == RejoinResult::Rejoined;
}
