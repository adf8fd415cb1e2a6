#include "online/room_messages.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/chat.h"
#include "net/messages/peer_forms.h"
#include "net/messages/room.h"
#include "online/tournament_games.h"
#include "players/player_names.h"
#include "players/portraits.h"
#include "session/distribution.h"
#include "session/messages/game_info.h"
#include "session/peers.h"
#include "session/setup_stream.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/world_events.h"

namespace {

constexpr int PeerJoinedText = 2720;

bool IsFreeOrNone(int slot) {
    return slot == -1 || (IsPlayer(slot) && PlayerTable[slot].Active && PlayerTable[slot].AI);
}

template <class Value>
int FindPlayerWith(Value Player::*field, Value value) {
    for (int i = 0; i < PlayerCount; i++)
        if (PlayerTable[i].*field == value) return i;
    return -1;
}

// ---- What the host does ----

void ResetSide(int slot) {
    GetSessionSetup().ResetSideToMapDefaults(slot);
    AnnounceSideDistribution(slot);
}

void SeatPeer(NetPeer& peer, int slot) {
    if (peer.slot != -1) GiveSlotToComputer(peer.slot);
    bool own = peer.peerId == GetOwnPeerId();
    peer.slot = peer.secondSlot = slot;
    peer.ready = own && slot != -1;
    if (slot != -1) GiveSlotToHuman(slot, peer.name.c_str());
    if (own) {
        GetSessionSetup().SelectedSide = LocalPlayer = slot;
    } else {
        BitStream answer = Encode(SeatAssigned{slot});
        SendToPeer(peer.peerId, answer);
    }
    SendGameInfoToAll(false);
    if (slot == -1) return;
    ResetSide(slot);
    if (!own) return;
    GetSessionSetup().Wanted = GetMapDefaultLists();
    GetSessionSetup().FitWorkingToRules();
}

void SetPeerReady(int slot, bool ready) {
    auto peer = std::ranges::find(Session.connectedPeers, slot, &NetPeer::slot);
    if (peer != Session.connectedPeers.end()) peer->ready = ready;
    SendGameInfoToAll(false);
}

void ExchangePortraits(int slot, int index) {
    LazyImage* portrait = GetLeaderPortraitByIndex(index);
    int holder = FindPlayerWith(&Player::Portrait, portrait);
    if (!portrait || (holder != slot && IsActiveHuman(holder))) return;
    if (holder != -1) PlayerTable[holder].Portrait = PlayerTable[slot].Portrait;
    PlayerTable[slot].Portrait = portrait;
    SendGameInfoToAll(false);
}

void ExchangeColours(int slot, int32_t side) {
    int holder = FindPlayerWith(&Player::ColorRemap, side);
    if (!IsPlayer(side) || holder == -1 || (holder != slot && IsActiveHuman(holder))) return;
    std::swap(PlayerTable[holder].ColorRemap, PlayerTable[slot].ColorRemap);
    for (int i = 0; i < PlayerCount; i++) {
        Player& player = PlayerTable[i];
        if (player.ColorRemap < 0) player.ColorRemap = i;
        player.CurrentColor = PlayerTable[player.ColorRemap].Color;
        GetSessionSetup().SideColourSlots[i] = static_cast<uint8_t>(player.ColorRemap);
    }
    SendGameInfoToAll(false);
    Session.repaintRequested = true;
}

// Nothing in the lists may pay the side anything.
bool IsWithinPoints(DistributionLists& lists, int slot) {
    const GameParameters& setup = GetSessionSetup();
    std::erase_if(lists.technologies,
                  [&](const TechnologyLink& link) { return IsGrantedAtTechLevel(*link.technology, setup.TechLevel); });
    bool plain = std::ranges::all_of(lists.units, [](const auto& entry) { return entry.count >= 0; }) &&
                 std::ranges::all_of(lists.missiles, [](const auto& entry) { return entry.Count >= 0; }) &&
                 std::ranges::all_of(lists.technologies, [](const auto& entry) { return entry.value >= 0; });
    if (!plain) return false;
    ValidateDistributionLists(lists, setup);
    return ComputeDistributionCost(lists, slot) <= setup.TotalPointsToDistribute + 1;
}

// Once the game begins nothing in the room can be changed.
bool IsRoomOpen(const MessageSender& sender) {
    if (!Session.startPending && !Session.startReceived && Session.sessionState == InGameRoom && CurrentMap)
        return true;
    DeclineRequest(sender);
    return false;
}

void MarkStarted(uint64_t peerId) {
    if (NetPeer* peer = FindConnectedPeer(peerId)) peer->started = true;
}

// ---- What a client hears ----

bool IsInRoom() { return Session.sessionState != InGame && !Session.startReceived; }

void ReceiveGameInfo(BitStream& stream, const MessageSender&) {
    if (!IsInRoom() || (Session.joinPhase != JoinedNormally && Session.joinPhase != RejoinRequested)) return;
    bool rejoining = Session.joinPhase == RejoinRequested;
    int32_t slot = -1;
    if (!ReadGameInfo(stream) || (rejoining && (!stream.ReadInt32(slot) || !IsSlotOrNone(slot)))) {
        LogWarning("The host's game can't be set up here\n");
        Session.checksumMismatch = true;
        if (rejoining) Session.joinPhase = RejoinDeclined;
        return;
    }
    Session.gameInfoReceived = true;
    if (!rejoining) return;
    ReadCitiesOfGame(stream);
    LocalPlayer = slot;
    Session.joinPhase = RejoinAccepted;
}

void ExchangeLists(MessageForm& form, DistributionLists& lists) {
    form.Writing() ? WriteDistributionLists(form.Stream(), lists) : ReadDistributionLists(form.Stream(), lists);
}

constexpr MessageKind RoomKinds[] = {
    MessageRow<JoinWish>("ID_GAME_INFO_REQUEST", MemberMessage),
    {.id = ID_GAME_INFO, .name = "ID_GAME_INFO", .flags = AuthorityMessage, .onClient = ReceiveGameInfo},
    MessageRow<ReadyForGame>("ID_PLAYER_READY"),
    MessageRow<SeatWish>("ID_ROOM_CHANGE_REQUEST", MemberMessage),
    MessageRow<SeatAssigned>("ID_ASSIGN_PLAYER_SLOT", AuthorityMessage),
    MessageRow<GameStarts>("ID_START_GAME", AuthorityMessage),
    MessageRow<PeerStarted>("ID_CLIENT_STARTED", MemberMessage),
    MessageRow<ColourWish>("ID_ROOM_CHOOSE_MAP_SIDE"),
    MessageRow<SideSetup>("ID_ROOM_SIDE_SETUP"),
    MessageRow<SideSetups>("ID_PLAYER_DISTRIBUTION", AuthorityMessage),
    MessageRow<PortraitWish>("ID_ROOM_CHOOSE_PORTRAIT"),
};

}  // namespace

void ListenForGameRoom() {
    AddRoomMessages(RoomKinds);
    Happened.seatLeft.Tell(GiveSlotToComputer);
}

// ---- Who sits where ----

void JoinWish::Answer(const MessageSender& sender) {
    if (!IsRoomOpen(sender)) return;
    if (!FindConnectedPeer(sender.peerId)) {
        Identify(sender);
        NumberNamesake(peer);
        peer.idText = PeerIdToText(sender.peerId);
        std::erase_if(Session.leftPeers, [&](const NetPeer& left) { return left.peerId == sender.peerId; });
        Session.connectedPeers.push_front(peer);
        SendSystemChat(FormatText(GetUIString(PeerJoinedText), peer.name));
    }
    SendGameInfoToAll(false);
    SendDistributionTo(sender.peerId);
}

void SeatWish::Answer(const MessageSender& sender) {
    if (!IsRoomOpen(sender)) return;
    NetPeer* peer = FindConnectedPeer(sender.peerId);
    if (!peer || !IsFreeOrNone(slot)) return;
    const GameParameters& setup = GetSessionSetup();
    const bool mayPlay = peer->baseRating >= setup.MinAllowedRating &&
                         (setup.TournamentId.empty() || MayPlayAgainstHost(peer->accountId));
    if (slot == -1 || mayPlay) SeatPeer(*peer, slot);
}

void SeatAssigned::Receive(const MessageSender&) {
    if (IsInRoom() && IsSlotOrNone(slot)) LocalPlayer = slot;
}

void RequestPlayerSlot(int slot) {
    if (!IsFreeOrNone(slot)) return;
    // A colour that the player chose goes with him, unless colours stand for teams.
    int colour = LocalPlayer == -1 ? -1 : PlayerTable[LocalPlayer].ColorRemap;
    bool keepsColour = !GetSessionSetup().PredefinedTeams && colour != -1 && colour != LocalPlayer;
    if (!Session.isHost)
        SendToHost(Encode(SeatWish{GetOwnPeerId(), slot}));
    else if (NetPeer* own = FindHostPeer())
        SeatPeer(*own, slot);
    if (keepsColour && slot != -1) RequestMapSide(slot, colour);
}

// ---- Portraits and colours ----

void PortraitWish::Answer(const MessageSender& sender) {
    if (IsRoomOpen(sender)) ExchangePortraits(player, portrait);
}

void RequestLeaderPortrait(int slot, int portrait) {
    if (!IsPlayer(slot)) return;
    Session.isHost ? ExchangePortraits(slot, portrait) : SendToHost(Encode(PortraitWish{slot, portrait}));
}

void ColourWish::Answer(const MessageSender& sender) {
    if (IsRoomOpen(sender)) ExchangeColours(player, side);
}

void RequestMapSide(int slot, int side) {
    if (!IsPlayer(slot)) return;
    Session.isHost ? ExchangeColours(slot, side) : SendToHost(Encode(ColourWish{slot, side}));
}

// ---- What each has distributed ----

void SideSetup::Form(MessageForm& form) {
    form.LongSpeaker(player);
    if (!form.Glances()) ExchangeLists(form, lists);
}

void SideSetup::Answer(const MessageSender& sender) {
    if (!IsRoomOpen(sender)) return;
    GameParameters& setup = GetSessionSetup();
    setup.ApplyTechLevel(setup.TechLevel);
    if (IsWithinPoints(lists, player)) setup.Side[player] = std::move(lists);
    AnnounceSideDistribution(player);
}

void SendSideSetup(int slot) {
    if (!IsPlayer(slot)) return;
    GameParameters& setup = GetSessionSetup();
    if (!Session.isHost) return SendToHost(Encode(SideSetup{slot, setup.Working}));
    setup.StoreWorkingIntoSide(slot);
    setup.ValidateSide(slot);
    AnnounceSideDistribution(slot);
}

void SideSetups::Form(MessageForm& form) {
    form(side);
    form.Require(side >= AllSides && side < GameParameters::Sides);
    if (!form.Writing()) lists.resize(side == AllSides ? GameParameters::Sides : 1);
    for (DistributionLists& ofSide : lists) ExchangeLists(form, ofSide);
}

void SideSetups::Receive(const MessageSender&) {
    if (!IsInRoom()) return;
    GameParameters& setup = GetSessionSetup();
    int next = side == AllSides ? 0 : side;
    for (DistributionLists& ofSide : lists) {
        setup.Side[next] = std::move(ofSide);
        if (next == LocalPlayer) setup.LoadSideIntoWorking(next);
        next++;
    }
}

void AnnounceSideDistribution(int side) {
    if (side >= 0 && side < GameParameters::Sides) Tell(SideSetups{side, {GetSessionSetup().Side[side]}});
}

void SendDistributionTo(uint64_t peerId) {
    const auto& sides = GetSessionSetup().Side;
    BitStream stream = Encode(SideSetups{.lists = {std::begin(sides), std::end(sides)}});
    peerId == Session.hostPeerId ? BroadcastMessage(stream) : SendToPeer(peerId, stream);
}

// ---- The game begins ----

void ReadyForGame::Answer(const MessageSender& sender) {
    if (IsRoomOpen(sender)) SetPeerReady(player, ready);
}

void SendPlayerReady(bool ready) {
    if (LocalPlayer == -1) return;
    Session.isHost ? SetPeerReady(LocalPlayer, ready) : SendToHost(Encode(ReadyForGame{LocalPlayer, ready}));
}

void GameStarts::Receive(const MessageSender&) {
    if (!std::exchange(Session.startReceived, true)) return;
    for (NetPeer& peer : Session.connectedPeers) peer.started = true;
}

void SendStartGame() {
    Tell(GameStarts{});
    if (std::exchange(Session.startReceived, true)) MarkStarted(GetOwnPeerId());
}

void PeerStarted::Receive(const MessageSender&) { MarkStarted(peerId); }

void PeerStarted::Answer(const MessageSender& sender) {
    if (!Session.startReceived) return;
    MarkStarted(sender.peerId);
    Tell(PeerStarted{sender.peerId});
}

void SendClientStarted() {
    const PeerStarted own{GetOwnPeerId()};
    Session.isHost ? Tell(own) : SendToHost(Encode(own));
}

void GiveSlotToComputer(int slot) {
    PlayerTable[slot].AI = true;
    PlayerTable[slot].SecondName.clear();
    UpdateDisplayName(PlayerTable[slot]);
    if (Session.isHost) ResetSide(slot);
}
