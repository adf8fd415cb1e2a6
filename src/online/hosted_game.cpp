#include "online/hosted_game.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "core/clock.h"
#include "core/files/settings.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "menus/setup/side_widgets.h"
#include "net/network_session.h"
#include "online/lobby_data.h"
#include "online/online_service.h"
#include "online/reconnect_file.h"
#include "online/room_messages.h"
#include "players/player_names.h"
#include "players/portraits.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "seams/loading.h"
#include "session/journal/files.h"
#include "session/loading.h"
#include "session/messages/game_info.h"
#include "session/peers.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "ui/texts.h"

namespace {

void Unseat(NetPeer& peer) {
    if (peer.slot == LocalPlayer) LocalPlayer = -1;
    peer.slot = peer.secondSlot = -1;
    peer.ready = false;
}

// The nations stay where they are; who leads them, and with what, changes places.
void SwapLobbySides(int a, int b) {
    GameParameters& setup = GetSessionSetup();
    auto follow = [&](int32_t& side) { side = side == a ? b : side == b ? a : side; };
    for (NetPeer& peer : Session.connectedPeers) {
        follow(peer.slot);
        follow(peer.secondSlot);
    }
    follow(LocalPlayer);
    follow(setup.SelectedSide);
    std::swap(setup.Side[a], setup.Side[b]);
    std::swap(setup.SideColourSlots[a], setup.SideColourSlots[b]);
    Player &one = PlayerTable[a], &other = PlayerTable[b];
    std::swap(one.AI, other.AI);
    std::swap(one.SecondName, other.SecondName);
    std::swap(one.Portrait, other.Portrait);
    std::swap(one.ColorRemap, other.ColorRemap);
    std::swap(one.CurrentColor, other.CurrentColor);
    UpdateDisplayName(one);
    UpdateDisplayName(other);
}

void ShuffleSides() {
    for (int side = 0; side < PlayerCount; side++) {
        if (!PlayerTable[side].Active) continue;
        int other = std::rand() % PlayerCount;
        if (other != side && PlayerTable[other].Active && !(PlayerTable[side].AI && PlayerTable[other].AI))
            SwapLobbySides(side, other);
    }
}

// Who only watches follows when he can.
std::string ListPeersStillBuilding() {
    std::string names;
    for (const NetPeer& peer : Session.connectedPeers) {
        const bool counts = peer.slot != -1 || peer.peerId == Session.hostPeerId;
        if (counts && !peer.started && peer.peerId != GetOwnPeerId()) names += (names.empty() ? "" : ", ") + peer.name;
    }
    return names;
}

// The others follow the host, and he goes on without those who never come.
bool WaitForOtherWorlds() {
    constexpr int64_t LongestBuilding = 12;  // in the times after which a silent player is given up
    const int64_t end = GetRealTick() + LongestBuilding * ConnectionTimeout;
    for (std::string names; !(names = ListPeersStillBuilding()).empty() && (!Session.isHost || GetRealTick() < end);)
        if (!WaitForNetwork(FormatText(GetUIString(WaitingForText), names).c_str())) return false;
    return IsNetworkGame();
}

void SendAwayWhoMayNotWatch() {
    for (const NetPeer& peer : PeerList(Session.connectedPeers))
        if (peer.slot == -1 && peer.peerId != GetOwnPeerId()) HandlePeerDeparture(peer.peerId, false);
}

}  // namespace

bool LoadRoomMap() {
    GameParameters& setup = GetSessionSetup();
    CloseGame();
    ResetTechnologyResearchState();
    for (int side = 0; side < MaxPlayers; side++) PlayerTable[side].ColorRemap = side;
    if (!LoadGameWorld(setup, {.fromSetup = true})) return false;
    AssignRandomPortraits();
    setup.ApplyMapSettings();
    return true;
}

void ResetRoomSides() {
    GetSessionSetup().SelectedSide = LocalPlayer = -1;
    for (int side = 0; side < MaxPlayers; side++) {
        Player& player = PlayerTable[side];
        player.Active = player.AI = true;
        player.ColorRemap = side;
        player.CurrentColor = player.Color;
    }
}

void ToggleLobbySideInGame(int side) {
    if (PlayerTable[side].Active && !MayLeaveGame(GetSessionSetup(), side)) return;
    if (!(PlayerTable[side].Active ^= true)) {
        for (NetPeer& peer : Session.connectedPeers)
            if (peer.slot == side) Unseat(peer);
        GiveSlotToComputer(side);
    }
    SendGameInfoToAll(false);
    AnnounceSideDistribution(side);
}

bool HasUnreadyPlayers() {
    return std::ranges::any_of(Session.connectedPeers,
                               [](const NetPeer& peer) { return peer.slot != -1 && !peer.ready; });
}

bool HasComputerSides() { return bool(GetActiveAIPlayerMask()); }

void StartHostedGame(bool keepComputerSides) {
    Session.startPending = true;
    for (int side = 0; side < PlayerCount; side++) PlayerTable[side].AI = true;
    for (NetPeer& peer : Session.connectedPeers) {
        if (peer.slot != -1 && peer.ready && IsValidPeerId(peer.peerId))
            PlayerTable[peer.slot].AI = false;
        else
            Unseat(peer);
    }
    for (int side = 0; side < PlayerCount; side++)
        if (PlayerTable[side].AI && !keepComputerSides) PlayerTable[side].Active = false;
    if (!GetSessionSetup().AllowObservers) SendAwayWhoMayNotWatch();
    if (GetSessionSetup().RandomSide) ShuffleSides();
    SetLobbyStatus(LobbyStarting);
    Session.leftPeers.clear();
    SendGameInfoToAll(true);
    SendStartGame();
}

void SeatPeersInLoadedGame() {
    for (const PeerList* peers : {&Session.leftPeers, &Session.connectedPeers})
        for (const NetPeer& peer : *peers) {
            if (peer.KnownSlot() != -1) GiveSlotToHuman(peer.KnownSlot(), peer.name.c_str());
            if (peer.slot != -1) PlayerTable[peer.slot].Active = peers == &Session.connectedPeers;
            if (peer.peerId == GetOwnPeerId() && peers == &Session.connectedPeers) LocalPlayer = peer.slot;
        }
    for (NetPeer& peer : Session.connectedPeers) peer.lastHeard = GetRealTick();
}

bool EnterStartedGame() {
    GameParameters& setup = GetSessionSetup();
    setup.SaveDistributionSnapshot();
    if (!LoadGameWorld(setup, {.referenceWorldOnly = !Session.isHost, .applySetup = true})) return false;
    SeatPeersInLoadedGame();
    RecomputeProjectedValues(-1);
    CopyProjectedValuesToHeadWorld();
    if (!Session.isHost) SendClientStarted();
    if (!WaitForOtherWorlds()) return false;
    if (Session.connectedPeers.size() > 1) WriteReconnectFile();
    std::vector<std::string> met;
    for (const NetPeer& peer : Session.connectedPeers) met.push_back(peer.accountId);
    TreasureAccounts(met);
    if (Session.isHost) {
        SendStartGame();
        SetLobbyStatus(LobbyInGame);
        Session.startPending = false;
    }
    Session.sessionState = InGame;
    SeatPeersInLoadedGame();
    CurrentMap->PaintOwnershipImage(-1);
    ReadAutopauseConfig();  // all can hear of it now
    return true;
}
