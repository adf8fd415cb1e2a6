#include "online/room_messages.h"

#include <algorithm>
#include <cmath>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "net/game_info.h"
#include "net/message_queue.h"
#include "net/messages/chat.h"
#include "net/messages/peer_forms.h"
#include "players/player_names.h"
#include "players/portraits.h"
#include "session/distribution.h"
#include "session/peers.h"
#include "session/setup_stream.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/world_events.h"

namespace {

constexpr int AllSides = -1;
constexpr int PeerJoinedText = 2720;

BitStream MakeMessage(GameMessageId id, std::initializer_list<int32_t> numbers = {}) {
    BitStream stream;
    stream.WriteByte(id);
    for (int32_t number : numbers) stream.WriteUInt32(static_cast<uint32_t>(number));
    return stream;
}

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
    bool own = peer.steamId == GetOwnSteamId();
    peer.slot = peer.secondSlot = slot;
    peer.ready = own && slot != -1;
    if (slot != -1) GiveSlotToHuman(slot, peer.name.c_str());
    if (own) {
        GetSessionSetup().SelectedSide = LocalPlayer = slot;
    } else {
        BitStream answer = MakeMessage(ID_ASSIGN_PLAYER_SLOT, {slot});
        SendToPeer(peer.steamId, answer);
    }
    SendGameInfoToAll(false);
    if (slot == -1) return;
    ResetSide(slot);
    if (own) GetSessionSetup().LoadSideIntoWorking(slot);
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
    ValidateDistributionLists(lists, setup.DisabledTechnologies);
    return ComputeDistributionCost(lists, slot) <= setup.TotalPointsToDistribute + 1;
}

// ---- Requests that reach the host ----

// Leaves the stream behind the number. Once the game begins nothing in the room can be changed.
template <void (*Handle)(BitStream&, const MessageSender&)>
void WhileRoomIsOpen(BitStream& stream, const MessageSender& sender) {
    if (Session.startPending || Session.startReceived || Session.sessionState != InGameRoom || !CurrentMap)
        return DeclineRequest(sender);
    SkipMessageId(stream);
    Handle(stream, sender);
}

void HandleJoinRequest(BitStream& stream, const MessageSender& sender) {
    if (!FindConnectedPeer(sender.steamId)) {
        std::optional<NetPeer> peer = ReadJoinRequest(stream, sender);
        if (!peer) return;
        peer->idText = SteamIdToText(sender.steamId);
        std::erase_if(Session.leftPeers, [&](const NetPeer& left) { return left.steamId == sender.steamId; });
        Session.connectedPeers.push_front(*peer);
        SendSystemChat(FormatText(GetUIString(PeerJoinedText), peer->name));
    }
    SendGameInfoToAll(false);
    SendDistributionTo(sender.steamId);
}

void HandlePlayerReady(BitStream& stream, const MessageSender& sender) {
    int32_t slot = 0;
    bool ready = false;
    if (stream.ReadInt32(slot) && stream.ReadBit(ready)) SetPeerReady(sender.slot, ready);
}

// The sender moves, not whom the message names.
void HandleSlotRequest(BitStream& stream, const MessageSender& sender) {
    int64_t named = 0;
    int32_t slot = 0;
    NetPeer* peer = FindConnectedPeer(sender.steamId);
    if (!peer || !stream.ReadInt64(named) || !stream.ReadInt32(slot) || !IsFreeOrNone(slot)) return;
    if (slot == -1 || peer->baseRating >= GetSessionSetup().MinAllowedRating) SeatPeer(*peer, slot);
}

template <void (*Exchange)(int slot, int32_t choice)>
void HandleChoice(BitStream& stream, const MessageSender& sender) {
    int32_t slot = 0, choice = 0;
    if (stream.ReadInt32(slot) && stream.ReadInt32(choice)) Exchange(sender.slot, choice);
}

void HandleSideSetup(BitStream& stream, const MessageSender& sender) {
    GameParameters& setup = GetSessionSetup();
    int32_t slot = 0;
    DistributionLists lists;
    stream.ReadInt32(slot);
    ReadDistributionLists(stream, lists);
    setup.ApplyTechLevel(setup.TechLevel);
    if (!stream.Exhausted() && IsWithinPoints(lists, sender.slot)) setup.Side[sender.slot] = std::move(lists);
    AnnounceSideDistribution(sender.slot);
}

void SendStarted(uint64_t steamId) {
    BitStream stream = MakeMessage(ID_CLIENT_STARTED);
    stream.WriteInt64(static_cast<int64_t>(steamId));
    Session.isHost ? BroadcastMessage(stream) : SendToHost(stream);
}

void MarkStarted(uint64_t steamId) {
    if (NetPeer* peer = FindConnectedPeer(steamId)) peer->started = true;
}

void HandleClientStarted(BitStream&, const MessageSender& sender) {
    if (!Session.startReceived) return;
    MarkStarted(sender.steamId);
    SendStarted(sender.steamId);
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

void ReceiveSlot(BitStream& stream, const MessageSender&) {
    int32_t slot = -1;
    SkipMessageId(stream);
    if (IsInRoom() && stream.ReadInt32(slot) && IsSlotOrNone(slot)) LocalPlayer = slot;
}

void ReadDistribution(BitStream& stream, const MessageSender&) {
    GameParameters& setup = GetSessionSetup();
    int32_t which = 0;
    SkipMessageId(stream);
    if (!IsInRoom() || !stream.ReadInt32(which)) return;
    for (int side = 0; side < GameParameters::Sides; side++) {
        if (which != AllSides && which != side) continue;
        ReadDistributionLists(stream, setup.Side[side]);
        if (side == LocalPlayer) setup.LoadSideIntoWorking(side);
    }
}

void ReceiveStart(BitStream&, const MessageSender&) {
    if (!std::exchange(Session.startReceived, true)) return;
    for (NetPeer& peer : Session.connectedPeers) peer.started = true;
}

void ReceiveClientStarted(BitStream& stream, const MessageSender&) {
    int64_t steamId = 0;
    SkipMessageId(stream);
    if (stream.ReadInt64(steamId)) MarkStarted(static_cast<uint64_t>(steamId));
}

constexpr MessageKind RoomKinds[] = {
    {.id = ID_GAME_INFO_REQUEST,
     .name = "ID_GAME_INFO_REQUEST",
     .flags = MemberMessage,
     .onHost = WhileRoomIsOpen<HandleJoinRequest>},
    {.id = ID_GAME_INFO, .name = "ID_GAME_INFO", .flags = AuthorityMessage, .onClient = ReceiveGameInfo},
    {.id = ID_PLAYER_READY,
     .name = "ID_PLAYER_READY",
     .onHost = WhileRoomIsOpen<HandlePlayerReady>,
     .speaker = LeadingSlot},
    {.id = ID_ROOM_CHANGE_REQUEST,
     .name = "ID_ROOM_CHANGE_REQUEST",
     .flags = MemberMessage,
     .onHost = WhileRoomIsOpen<HandleSlotRequest>},
    {.id = ID_ASSIGN_PLAYER_SLOT, .name = "ID_ASSIGN_PLAYER_SLOT", .flags = AuthorityMessage, .onClient = ReceiveSlot},
    {.id = ID_START_GAME, .name = "ID_START_GAME", .flags = AuthorityMessage, .onClient = ReceiveStart},
    {.id = ID_CLIENT_STARTED,
     .name = "ID_CLIENT_STARTED",
     .flags = MemberMessage,
     .onHost = HandleClientStarted,
     .onClient = ReceiveClientStarted},
    {.id = ID_ROOM_CHOOSE_MAP_SIDE,
     .name = "ID_ROOM_CHOOSE_MAP_SIDE",
     .onHost = WhileRoomIsOpen<HandleChoice<ExchangeColours>>,
     .speaker = LeadingSlot},
    {.id = ID_ROOM_SIDE_SETUP,
     .name = "ID_ROOM_SIDE_SETUP",
     .onHost = WhileRoomIsOpen<HandleSideSetup>,
     .speaker = LeadingSlot},
    {.id = ID_PLAYER_DISTRIBUTION,
     .name = "ID_PLAYER_DISTRIBUTION",
     .flags = AuthorityMessage,
     .onClient = ReadDistribution},
    {.id = ID_ROOM_CHOOSE_PORTRAIT,
     .name = "ID_ROOM_CHOOSE_PORTRAIT",
     .onHost = WhileRoomIsOpen<HandleChoice<ExchangePortraits>>,
     .speaker = LeadingSlot},
};

}  // namespace

void ListenForGameRoom() {
    AddRoomMessages(RoomKinds);
    Happened.seatLeft.Tell(GiveSlotToComputer);
}

void RequestPlayerSlot(int slot) {
    if (!IsFreeOrNone(slot)) return;
    // A colour that the player chose goes with him, unless colours stand for teams.
    int colour = LocalPlayer == -1 ? -1 : PlayerTable[LocalPlayer].ColorRemap;
    bool keepsColour = !GetSessionSetup().PredefinedTeams && colour != -1 && colour != LocalPlayer;
    if (!Session.isHost) {
        BitStream stream = MakeMessage(ID_ROOM_CHANGE_REQUEST);
        stream.WriteInt64(static_cast<int64_t>(GetOwnSteamId()));
        stream.WriteUInt32(static_cast<uint32_t>(slot));
        SendToHost(stream);
    } else if (NetPeer* own = FindHostPeer()) {
        SeatPeer(*own, slot);
    }
    if (keepsColour && slot != -1) RequestMapSide(slot, colour);
}

void RequestLeaderPortrait(int slot, int portrait) {
    if (!IsPlayer(slot)) return;
    Session.isHost ? ExchangePortraits(slot, portrait)
                   : SendToHost(MakeMessage(ID_ROOM_CHOOSE_PORTRAIT, {slot, portrait}));
}

void RequestMapSide(int slot, int side) {
    if (!IsPlayer(slot)) return;
    Session.isHost ? ExchangeColours(slot, side) : SendToHost(MakeMessage(ID_ROOM_CHOOSE_MAP_SIDE, {slot, side}));
}

void SendSideSetup(int slot) {
    if (!IsPlayer(slot)) return;
    GameParameters& setup = GetSessionSetup();
    if (Session.isHost) {
        setup.StoreWorkingIntoSide(slot);
        setup.ValidateSide(slot);
        return AnnounceSideDistribution(slot);
    }
    BitStream stream = MakeMessage(ID_ROOM_SIDE_SETUP, {slot});
    WriteDistributionLists(stream, setup.Working);
    SendToHost(stream);
}

void SendPlayerReady(bool ready) {
    if (LocalPlayer == -1) return;
    if (Session.isHost) return SetPeerReady(LocalPlayer, ready);
    BitStream stream = MakeMessage(ID_PLAYER_READY, {LocalPlayer});
    stream.WriteBit(ready);
    SendToHost(stream);
}

void SendClientStarted() { SendStarted(GetOwnSteamId()); }

void AnnounceSideDistribution(int side) {
    if (side < 0 || side >= GameParameters::Sides) return;
    BitStream stream = MakeMessage(ID_PLAYER_DISTRIBUTION, {side});
    WriteDistributionLists(stream, GetSessionSetup().Side[side]);
    BroadcastMessage(stream);
}

void SendDistributionTo(uint64_t steamId) {
    BitStream stream = MakeMessage(ID_PLAYER_DISTRIBUTION, {AllSides});
    for (const DistributionLists& lists : GetSessionSetup().Side) WriteDistributionLists(stream, lists);
    steamId == Session.hostSteamId ? BroadcastMessage(stream) : SendToPeer(steamId, stream);
}

void SendStartGame() {
    BitStream stream = MakeMessage(ID_START_GAME);
    BroadcastMessage(stream);
    if (std::exchange(Session.startReceived, true)) MarkStarted(GetOwnSteamId());
}

void GiveSlotToComputer(int slot) {
    PlayerTable[slot].AI = true;
    PlayerTable[slot].SecondName.clear();
    UpdateDisplayName(PlayerTable[slot]);
    if (Session.isHost) ResetSide(slot);
}
