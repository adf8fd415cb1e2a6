#include "net/messages/departure.h"

#include <algorithm>

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/peer_forms.h"
#include "net/network_layer.h"
#include "players/relation_changes.h"
#include "seams/scripts.h"
#include "seams/turns.h"
#include "session/head_world.h"
#include "session/peers.h"
#include "session/worlds.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/queued_units.h"
#include "state/units/schedule.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/selection_group.h"

namespace {

BitStream AboutPeer(GameMessageId id, uint64_t steamId) {
    BitStream stream;
    stream.WriteByte(id);
    stream.WriteInt64(static_cast<int64_t>(steamId));
    return stream;
}

// A client speaks only about itself, whomever it names. 0 for a message that is cut short.
uint64_t ReadPeerId(BitStream& stream, const MessageSender& sender) {
    int64_t named = 0;
    SkipMessageId(stream);
    if (!stream.ReadInt64(named)) return 0;
    return Session.isHost ? sender.steamId : static_cast<uint64_t>(named);
}

void ReceiveDeparture(BitStream& stream, const MessageSender& sender) {
    uint64_t steamId = ReadPeerId(stream, sender);
    HandlePeerDeparture(steamId, !Session.isHost && stream.ReadBit());
}

void ReceiveLagging(BitStream& stream, const MessageSender& sender) {
    uint64_t steamId = ReadPeerId(stream, sender);
    MarkPeerLagging(steamId, stream.ReadBit());
}

// ---- Giving up ----

void SurrenderSide(int slot) {
    if (!PlayerTable[slot].Active && PlayerTable[slot].SurrenderTick != -1) return;
    Surrender(slot);
    ClearDeferredCommands(slot);
    if (slot == LocalPlayer && IsNetworkGame()) {
        Happened.ownSideFalls();
        LocalPlayer = -1;
    }
    if (!headWorld) return;
    HeadWorldScope scope;
    Surrender(slot);
    ResetOccupationContacts();  // anybody may take what is left
    PostSurrenderEvent(slot);
}

void ChangeSide(int slot, SideChange change) {
    if (change == SideChange::Surrenders) return SurrenderSide(slot);
    PlayerTable[slot].Active = change == SideChange::Returns;
    if (change == SideChange::Returns) PlayerTable[slot].SurrenderTick = -1;
}

void DecodeSideChange(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    uint8_t change = 0;
    stream.ReadByte(change);
    message.int0 = change;
}

void RemovePlayerFromSlot(uint64_t steamId) {
    NetPeer* peer = FindConnectedPeer(steamId);
    if (!peer || peer->slot == -1 || !referenceWorld) return;
    int slot = std::exchange(peer->slot, -1);
    Happened.sideGivenUp(slot);
    QueueSideChange(slot, SideChange::Surrenders);
    BitStream stream = AboutPeer(ID_LEAVE_SLOT, steamId);
    if (Session.isHost) BroadcastMessage(stream);
}

void ReceiveLeaveSlot(BitStream& stream, const MessageSender& sender) {
    RemovePlayerFromSlot(ReadPeerId(stream, sender));
}

void ReceiveSurrender(BitStream& stream, const MessageSender&) {
    int slot = LeadingSlot(stream);
    if (slot >= PlayerCount || !referenceWorld) return;
    Session.isHost ? BroadcastPlayerSurrender(slot) : QueueSideChange(slot, SideChange::Surrenders);
}

// ---- Small ones ----

void ReceiveSelectionGroup(BitStream& stream, const MessageSender&) {
    int slot = LeadingSlot(stream);
    int32_t number = 0;
    if (slot >= PlayerCount || !referenceWorld || !stream.ReadInt32(number)) return;
    WorldScope scope(referenceWorld);
    ApplyReceivedSelectionGroup(slot, number, stream);
}

void ReceiveReportedMaximum(BitStream& stream, const MessageSender&) {
    constexpr float Highest = 0.15f;
    float value = 0;
    SkipMessageId(stream);
    if (stream.ReadFloat(value) && value > Session.reportedMaximum) Session.reportedMaximum = std::min(value, Highest);
}

void ReceiveSessionWord(BitStream& stream, const MessageSender&) {
    SkipMessageId(stream);
    stream.ReadInt64(Session.sessionWord);
}

void ReceiveDestroyRetired(BitStream&, const MessageSender&) {
    if (referenceWorld) DestroyRetiredUnits(*referenceWorld, false);
}

constexpr MessageKind DepartureKinds[] = {
    {.id = ID_CLIENT_DISCONNECTED,
     .name = "ID_CLIENT_DISCONNECTED",
     .flags = MemberMessage,
     .onHost = ReceiveDeparture,
     .onClient = ReceiveDeparture},
    {.id = ID_PEER_LAGGING, .name = "ID_PEER_LAGGING", .flags = AuthorityMessage, .onClient = ReceiveLagging},
    {.id = ID_LEAVE_SLOT,
     .name = "ID_LEAVE_SLOT",
     .flags = MemberMessage,
     .onHost = ReceiveLeaveSlot,
     .onClient = ReceiveLeaveSlot},
    {.id = ID_PLAYER_SURRENDER,
     .name = "ID_PLAYER_SURRENDER",
     .onHost = ReceiveSurrender,
     .onClient = ReceiveSurrender,
     .speaker = LeadingSlot},
    {.id = ID_SIDE_CHANGE,
     .name = "ID_SIDE_CHANGE",
     .flags = AuthorityMessage,
     .decode = DecodeSideChange,
     .apply = [](GameMessage& message) { ChangeSide(message.int1, SideChange(message.int0)); },
     .onClient = IgnoreMessage},
    {.id = ID_SELECTION_GROUP,
     .name = "ID_SELECTION_GROUP",
     .onHost = ReceiveSelectionGroup,
     .onClient = ReceiveSelectionGroup,
     .speaker = LeadingSlot},
    {.id = ID_REPORT_MAXIMUM, .name = "ID_REPORT_MAXIMUM", .flags = MemberMessage, .onHost = ReceiveReportedMaximum},
    {.id = ID_SET_SESSION_WORD,
     .name = "ID_SET_SESSION_WORD",
     .flags = AuthorityMessage,
     .onClient = ReceiveSessionWord},
    {.id = ID_DESTROY_RETIRED_UNITS,
     .name = "ID_DESTROY_RETIRED_UNITS",
     .flags = AuthorityMessage,
     .onClient = ReceiveDestroyRetired},
};

}  // namespace

constexpr MessageFamily DepartureMessages = DepartureKinds;

void NotifyDeparture(uint64_t steamId, bool hostLeft, bool local) {
    BitStream stream = AboutPeer(ID_CLIENT_DISCONNECTED, steamId);
    stream.WriteBit(hostLeft);
    local ? SendToHost(stream) : BroadcastMessage(stream);
}

void SendClientDisconnected() {
    if (IsNetworkGame()) NotifyDeparture(GetOwnSteamId(), Session.isHost, !Session.isHost);
}

void SendPeerLagging(uint64_t steamId, bool lagging) {
    BitStream stream = AboutPeer(ID_PEER_LAGGING, steamId);
    stream.WriteBit(lagging);
    BroadcastMessage(stream);
}

void RequestLeaveSlot(uint64_t steamId) {
    if (IsNetworkGame()) Session.isHost ? RemovePlayerFromSlot(steamId) : SendToHost(AboutPeer(ID_LEAVE_SLOT, steamId));
}

void BroadcastPlayerSurrender(int player) {
    QueueSideChange(player, SideChange::Surrenders);
    BitStream stream;
    stream.WriteByte(ID_PLAYER_SURRENDER);
    stream.WriteUInt32(static_cast<uint32_t>(player));
    BroadcastMessage(stream);
}

bool IsGivingUp(int player) {
    auto isMeant = [player](const GameMessage& message) {
        return message.int1 == player && message.int0 == int(SideChange::Surrenders);
    };
    return HasSurrendered(player) || IsMessageWaiting(ID_SIDE_CHANGE, isMeant);
}

void QueueSideChange(int player, SideChange change) {
    if (!referenceWorld) return ChangeSide(player, change);
    WorldScope scope(referenceWorld);
    // Whoever leaves after the end has still played.
    if (referenceWorld->gameOver && change == SideChange::Leaves) return;
    if (referenceWorld->gameOver || IsWorldBeingReceived()) return ChangeSide(player, change);
    if (headWorld) HoldHeadWorld();
    BitStream record;
    record.WriteByte(ID_SIDE_CHANGE);
    record.WriteInt64(MakeTickKey(Session.AllowedTick, false));
    record.WriteByte(static_cast<uint8_t>(player));
    record.WriteByte(static_cast<uint8_t>(change));
    QueueGameMessage(record);
}
