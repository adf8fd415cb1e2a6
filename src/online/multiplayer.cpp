#include "online/multiplayer.h"

#include <algorithm>
#include <cmath>

#include "core/files/file.h"
#include "core/files/mods.h"
#include "core/files/settings.h"
#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "graph/color.h"
#include "menus/main/main_menu.h"
#include "menus/menu_screen.h"
#include "menus/save_games.h"
#include "menus/save_slots.h"
#include "menus/single_player.h"
#include "net/messages/departure.h"
#include "net/messages/ratings.h"
#include "net/network_session.h"
#include "online/hosted_game.h"
#include "online/leaderboard.h"
#include "online/lobby_browser.h"
#include "online/online_screens.h"
#include "online/online_service.h"
#include "online/reconnect_file.h"
#include "online/rejoining.h"
#include "online/room_messages.h"
#include "online/tournament.h"
#include "online/user_management.h"
#include "players/land/ownership_jobs.h"
#include "seams/loading.h"
#include "seams/turns.h"
#include "session/files/map_checksum.h"
#include "session/files/saved_games.h"
#include "session/files/stream_file.h"
#include "session/game_end.h"
#include "session/game_modes.h"
#include "session/game_speed.h"
#include "session/head_world.h"
#include "session/host_change.h"
#include "session/journal/log.h"
#include "session/loading.h"
#include "session/messages/game_info.h"
#include "session/view/game_loop.h"
#include "session/view/loading_screen.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/snapshot_version.h"
#include "state/world_state.h"
#include "ui/event_pump.h"
#include "ui/message_popup.h"
#include "ui/music.h"
#include "ui/texts.h"
#include "warplan/plan_files.h"

namespace {

enum {
    WaitingText = 2426,
};

GameParameters& BeginAfresh() {
    ForgetLastGame();
    ClearMapChecksumCache();
    LocalPlayer = -1;
    GetSessionSetup().ResetToDefaults();
    GetSessionSetup().TechLevel = 0;
    return GetSessionSetup();
}

// ---- Hosting ----

// The lobby comes first: without one, the game that is loaded stays as it is.
bool OpenRoom(int modeText, const std::string& mapPath = {}) {
    std::unique_ptr<LanLobby> lobby = !IsNetworkGame() && AwaitOnlineLogin() ? CreateLobby() : nullptr;
    if (!lobby || !PutGameAside()) return false;
    GameParameters& setup = BeginAfresh();
    SelectGameMode(modeText, true, true);
    setup.LoadNewGameSettings();
    if (!mapPath.empty()) setup.MapPath = mapPath;
    ComputeDataChecksums();
    if (!LoadRoomMap() || !HostLobby(std::move(lobby), ForceNetworkRegion.Get())) {
        AbandonNetworkGame();
        return false;
    }
    StartHosting();
    Session.sessionState = InGameRoom;
    return true;
}

// ---- Joining ----

// A lobby's data are compared with this program's for the lobby's mode, which takes a load of each.
void LearnChecksumsOfAllModes() {
    static std::optional<std::vector<std::string>> learntWithMods;
    if (learntWithMods != ListLobbyMods())
        for (int mode : {BlitzMode, StandoffMode}) {
            SelectGameMode(mode, false, true);
            ComputeDataChecksums();
        }
    learntWithMods = ListLobbyMods();
    SelectGameMode(ConquestMode, true, true);
    ComputeDataChecksums();
}

void JoinRunningGame(const LobbyChoice& choice) {
    WriteReconnectFileForEntry(choice.entry);
    RejoinResult result = RejoinGame(true, choice.password);
    if (result == RejoinResult::Rejoined) PlayNetworkGame();
    TellWhyNotRejoined(result, JoinFailedText);
}

// ---- A saved game ----

bool ReadNetworkSave(const std::string& folder, int32_t& dataVersion, std::vector<uint8_t>& bytes,
                     std::vector<uint8_t>& cities, std::vector<uint8_t>& plans) {
    constexpr int32_t VersionFollows = -1, FirstDataVersion = 10000;
    FileStruct file;
    int32_t length = 0;
    dataVersion = FirstDataVersion;
    if (!file.Open((folder + "network.bin").c_str(), "rb") || !ReadFileInt(file, length)) return false;
    if (length == VersionFollows && !(ReadFileInt(file, dataVersion) && ReadFileInt(file, length))) return false;
    if (!ReadFileBytes(file, length, bytes)) return false;
    if (ReadFileInt(file, length)) ReadFileBytes(file, length, cities);  // older saves end here
    ReadFileBytes(file, int32_t(file.Size() - file.Tell()), plans);
    return true;
}

bool LoadSavedWorld(const std::string& folder) {
    int32_t dataVersion = 0;
    std::vector<uint8_t> bytes, cities, plans;
    if (!ReadNetworkSave(folder, dataVersion, bytes, cities, plans)) return false;
    BitStream stream(bytes.data(), bytes.size()), citiesOfGame(cities.data(), cities.size());
    SetSnapshotVersionFlags(dataVersion);
    bool loaded = ReadGameInfo(stream);
    ReadCitiesOfGame(citiesOfGame);
    loaded = loaded && BuildWorldForSnapshot() && ReadGameSnapshot(stream);
    ClearSnapshotVersionFlags();
    if (const auto& job = GetSessionSetup().OwnershipMapJob; loaded && job) SetPendingOwnershipJob(*job);
    Parser planText = Parser::FromText({plans.begin(), plans.end()}, folder + "network.bin");
    if (loaded) ReadPlansOfNetworkSave(planText);
    return loaded;
}

// The other players of the save are awaited like those who dropped out.
void KeepOnlyOwnPeer() {
    PeerList& connected = Session.connectedPeers;
    for (PeerList* peers : {&connected, &Session.leftPeers})
        for (NetPeer& peer : *peers) peer.ratedInSave = true;
    for (const NetPeer& peer : connected)
        if (peer.peerId != GetOwnPeerId()) Session.leftPeers.push_back(peer);
    std::erase_if(connected, [](const NetPeer& peer) { return peer.peerId != GetOwnPeerId(); });
    if (connected.empty()) connected.push_back(MakeOwnPeer());
    connected.front().started = true;
    FollowAccountRating(connected.front(), MakeOwnPeer());
}

// All wait for the players at the lowest speed.
void SlowPlayersDown() {
    for (int i = 0; TheSpeedDial && i < PlayerCount; i++)
        for (auto* speeds : {&TheSpeedDial->speeds, &TheSpeedDial->savedSpeeds})
            if ((*speeds)[i] > 1) (*speeds)[i] = 1;
}

class MissingPlayersScreen : public MenuScreen {
    bool CanAccept() const override { return CountStartedPlayers() >= 2; }

    void EveryFrame() override {
        if (ListWaitingPeerNames(m_names) || !IsNetworkGame()) Close(IsNetworkGame());
    }

    void Draw() override {
        const float width = MenuUnits(300), gap = MenuUnits(20);
        Box window = BeginWindow(MenuUnits(1000), MenuUnits(400), FormatText(GetUIString(WaitingForText), ""));
        Box row = window.TakeBottom(MenuButtonHeight()).Centred(2 * width + gap, MenuButtonHeight());
        Button(
            row.TakeLeft(width, gap), StartText, [this] { Close(true); }, CanAccept());
        Button(row, CancelText, [this] { Close(false); });
        DrawMenuParagraph(window, m_names, 5, PaletteSand, TextAlign::Centre);
    }

    std::string m_names;
};

}  // namespace

void HostMultiplayerGame(int modeText) { OpenRoom(modeText); }

void HostTournamentGame() {
    if (!CurrentTournament || !OpenRoom(ConquestMode, CurrentTournament->map)) return;
    GameParameters& setup = GetSessionSetup();
    setup.TournamentId = GetOnlinePlayerId();
    setup.AllowObservers = false;
    setup.RatedMatch = true;
}

void JoinGameRoom(const LobbyEntry& entry, std::string_view password) {
    if (!JoinLobby(entry.listing, entry.Label, password)) {
        if (Session.sessionState == LobbyFailed) ShowAttentionPopup(GetUIString(JoinFailedText));
        return;
    }
    Session.lobbyName = entry.Name;
    Session.lobbyPassword = password;
    JoinSession(Session.hostPeerId);
    Session.sessionState = InGameRoom;
}

void FindGame(bool tournamentMode) {
    if (!AwaitOnlineLogin() || !PutGameAside()) return;
    ShowNetworkWaitScreen(GetUIString(WaitingText));
    BeginAfresh();
    LearnChecksumsOfAllModes();
    if (std::optional<LobbyChoice> choice = RunLobbyBrowser(tournamentMode))
        choice->entry.Status == LobbyOpen ? JoinGameRoom(choice->entry, choice->password) : JoinRunningGame(*choice);
    ReturnToMainPage();
}

bool RehostMultiplayerSave(const std::string& folder) {
    BeginAfresh();
    if (ReadVersionFile(folder + "version.num", true, true) < 1) return false;
    std::unique_ptr<LanLobby> lobby = CreateLobby();
    if (!lobby || !HostLobby(std::move(lobby), "none")) return false;
    ResumeHosting();
    if (!LoadSavedWorld(folder)) {
        if (!IsMessagePopupOpen()) ShowErrorPopup("%s%s", GetUIString(CannotLoadText), folder.c_str());
        return false;
    }
    KeepOnlyOwnPeer();
    ResumeComputerPlayers();
    ContinueFromSnapshot();
    Session.AllowedTick = referenceWorld->tick;
    RollbackHeadWorld(referenceWorld->tick);
    SlowPlayersDown();
    WriteLobbyData(false);
    WriteLobbyAllowedPlayers();
    return true;
}

void LoadMultiplayerSave() {
    std::string folder, name;
    if (!AwaitOnlineLogin() || !OpenSaveSlotDialog(false, folder, name, true) || !PutGameAside()) return;
    if (!RehostMultiplayerSave(folder) || !MissingPlayersScreen().Run()) return AbandonNetworkGame();
    StartFadeFromBlack();
    WriteReconnectFile();
    WriteReconnectPlans();
    SendStartGame();
    SetLobbyStatus(LobbyInGame);
    PlayNetworkGame();
}

void PlayNetworkGame() {
    GameEndState = GameInProgress;
    ResetGameMusic();
    RunGame();
    SendClientDisconnected();
    ClearEventMonitor();
    LeaveNetworkSession();
    if (referenceWorld && referenceWorld->gameOver) {
        ForgetLastGame();
        DeleteUserFile(ReconnectFileName);
        ForgetReconnectState();
    } else if (referenceWorld) {
        GameEndState = GameConnectionLost;  // it stays loaded, which shortens the way back into it
    } else {
        ForgetLastGame();  // a rejoin was broken off
    }
    RefreshLeaderboard();
    ReturnToMainPage();
}

void AbandonNetworkGame() {
    SendClientDisconnected();
    LeaveNetworkSession();
    ForgetLastGame();
}
