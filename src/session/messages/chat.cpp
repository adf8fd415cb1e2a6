#include "net/messages/chat.h"

#include <algorithm>
#include <vector>

#include "core/clock.h"
#include "core/files/settings.h"
#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/text/text.h"
#include "net/common_pace.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/peer_forms.h"
#include "net/messages/ratings.h"
#include "net/network_layer.h"
#include "script/script_steps.h"
#include "seams/loading.h"
#include "seams/turns.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/peers.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/world_state.h"

namespace {

// ---- Keeping alive ----

constexpr int64_t PingPeriod = 90, SilenceBeforeLag = 180;  // real ticks

void SendPing() {
    uint16_t humans = 0;
    for (int i = 0; i < PlayerCount; i++) humans |= IsActiveHuman(i) << i;
    BitStream stream;
    stream.WriteByte(ID_PING);
    stream.WriteUInt16(humans);
    for (int i = 0; i < PlayerCount; i++)
        if (IsActiveHuman(i)) stream.WriteUInt32(static_cast<uint32_t>(GetPauseBudget(i)));
    BroadcastMessage(stream);
}

void AnswerPing(BitStream& stream, const MessageSender&) {
    uint16_t humans = 0;
    int32_t budget = 0;
    SkipMessageId(stream);
    stream.ReadUInt16(humans);
    for (int i = 0; i < PlayerCount; i++)
        if (humans >> i & 1 && stream.ReadInt32(budget)) SetPauseBudget(i, budget);
    BitStream answer;
    answer.WriteByte(ID_PONG);
    SendToHost(answer);
}

// Having come is all that it says, unless the tick follows that its sender's world has reached.
void HandlePong(BitStream& stream, const MessageSender& sender) {
    int64_t tick = 0;
    SkipMessageId(stream);
    if (stream.BitsLeft() >= 64 && stream.ReadInt64(tick)) NoteReachedTick(sender.steamId, tick);
}

// Who asks for what nobody may have, again and again.
bool MustLeave(NetPeer& peer) {
    if (std::exchange(peer.refusals, 0) <= MostRefusals) return false;
    LogWarning("%s is put out of the game\n", peer.name.c_str());
    Session.putOut.push_back(peer.steamId);
    return true;
}

// True when it has been silent for too long.
bool WatchPeer(NetPeer& peer) {
    const int64_t now = GetRealTick();
    if (peer.steamId == Session.hostSteamId || peer.lastHeard == -1 || !peer.started ||
        (!peer.left && Session.layer->IsStillReceiving(peer.steamId)))
        peer.lastHeard = now;
    bool lagging = peer.left || peer.lastHeard + SilenceBeforeLag < now;
    MarkPeerLagging(peer.steamId, lagging);
    int timeout = Session.sessionState == InGame && peer.slot == -1 ? SpectatorConnectionTimeout : ConnectionTimeout;
    return peer.left || !IsValidSteamId(peer.steamId) || (lagging && peer.lastHeard + timeout + PingPeriod < now);
}

// ---- Chat ----

struct ChatLine {
    uint64_t senderId = 0;
    std::string text;
    int32_t channel = ChatToAll;
    uint8_t target = 0;

    void Exchange(BitExchange form) {
        form.As<int64_t>(senderId);
        form(text);
        form(channel);
        form(target);
    }
    BitStream Encode() {
        BitStream stream;
        stream.WriteByte(ID_CHAT);
        Exchange(BitExchange::Writer(stream));
        return stream;
    }
    bool Decode(BitStream& stream) {
        SkipMessageId(stream);
        Exchange(BitExchange::Reader(stream));
        text = TakeLine(text, LongestChatText);
        return !stream.Exhausted() && channel >= ChatToAll && channel <= PrivateChat;
    }
};

void LogChatLine(const ChatLine& line) {
    const NetPeer* sender = FindConnectedPeer(line.senderId);
    if (!sender) return;
    ChatLogEntry& entry = AddChatLogEntry(line.channel, sender->slot, sender->name, line.text);
    if (line.channel == PrivateChat) entry.recipient = line.target;
}

bool MayRead(const NetPeer& reader, const NetPeer& sender, const ChatLine& line) {
    if (&reader == &sender) return true;
    switch (line.channel) {
        case ChatToAllies:
            return reader.slot != -1 && sender.slot != -1 && GetCurrentWorld() &&
                   IsAlliedWith(sender.slot, reader.slot);
        case ChatToPlayers:
            return reader.slot != -1;
        case ChatToSpectators:
            return reader.slot == -1;
        case PrivateChat:
            return reader.slot == line.target;
        default:
            return true;
    }
}

void RelayChatLine(ChatLine line) {
    const NetPeer* sender = FindConnectedPeer(line.senderId);
    if (!sender) return;
    RemoveUrls(line.text);
    BitStream stream = line.Encode();
    for (const NetPeer& peer : Session.connectedPeers) {
        if (!MayRead(peer, *sender, line)) continue;
        peer.steamId == Session.hostSteamId ? LogChatLine(line) : SendToPeer(peer.steamId, stream);
    }
}

void HandleChat(BitStream& stream, const MessageSender& sender) {
    ChatLine line;
    if (!line.Decode(stream)) return;
    if (!Session.isHost) return LogChatLine(line);
    line.senderId = sender.steamId;
    RelayChatLine(std::move(line));
}

// ---- The end of the game ----

void DecodeGameOver(GameMessage& message, BitStream& stream) {
    if (stream.ReadInt32(message.int0))
        Session.AllowedTick = std::max<int64_t>(Session.AllowedTick, TickOfKey(message.stamp) + 1);
}

void ApplyGameOver(GameMessage&) {
    NetworkGameUnfinished = false;
    EndGameAndSaveReplay();
}

// Only the last human player may end it for everybody.
void HandleGameEndRequest(BitStream&, const MessageSender& sender) {
    if (!headWorld || sender.slot == -1) return;
    for (int i = 0; i < PlayerCount; i++)
        if (i != sender.slot && IsActiveHuman(i)) return;
    EndNetworkGame();
}

// ---- The map ----

void ReceiveMapCellArea(BitStream& stream, const MessageSender&) {
    int32_t sourceX = 0, sourceY = 0, targetX = 0, targetY = 0, layer = 0;
    SkipMessageId(stream);
    for (int32_t* field : {&sourceX, &sourceY, &targetX, &targetY, &layer}) stream.ReadInt32(*field);
    if (!stream.Exhausted() && CurrentMap && referenceWorld && !IsGameLoading())
        CurrentMap->AddModification(sourceX, sourceY, targetX, targetY, layer);
}

constexpr MessageKind ChatKinds[] = {
    {.id = ID_PING, .name = "ID_PING", .flags = AuthorityMessage, .onClient = AnswerPing},
    {.id = ID_PONG, .name = "ID_PONG", .flags = MemberMessage, .onHost = HandlePong},
    {.id = ID_CHAT, .name = "ID_CHAT", .flags = MemberMessage, .onHost = HandleChat, .onClient = HandleChat},
    {.id = ID_SAVE_REPLAY,
     .name = "ID_SAVE_REPLAY",
     .flags = BlockingMessage | MemberMessage,
     .decode = DecodeGameOver,
     .apply = ApplyGameOver,
     .onHost = HandleGameEndRequest},
    {.id = ID_MAP_CELL_AREA, .name = "ID_MAP_CELL_AREA", .flags = AuthorityMessage, .onClient = ReceiveMapCellArea},
};

}  // namespace

constexpr MessageFamily ChatMessages = ChatKinds;

void SendKeepAlive() {
    if (!Session.isHost || !Session.keepAliveEnabled || GetRealTick() < Session.lastPingTick + PingPeriod) return;
    Session.lastPingTick = GetRealTick();
    SendPing();
    std::vector<uint64_t> gone;
    for (NetPeer& peer : Session.connectedPeers)
        if (MustLeave(peer) || WatchPeer(peer) || CannotFollow(peer)) gone.push_back(peer.steamId);
    for (uint64_t steamId : gone) HandlePeerDeparture(steamId, false);
}

void SendChat(int channel, int target, std::string_view text) {
    ChatLine line{GetOwnSteamId(), std::string(text), channel, static_cast<uint8_t>(target)};
    RemoveUrls(line.text);
    Session.isHost ? RelayChatLine(std::move(line)) : SendToHost(line.Encode());
}

void SendSystemChat(std::string_view text) {
    AddChatLogEntry(ChatToAll, -1, {}, text);
    if (Session.layer) Session.layer->SendToAll(ChatLine{Session.hostSteamId, std::string(text)}.Encode());
}

static BitStream EncodeGameOver(int value) {
    BitStream stream;
    StartMessage(stream, ID_SAVE_REPLAY);
    stream.WriteUInt32(static_cast<uint32_t>(value));
    return stream;
}

void SendGameOver(int value) {
    if (std::exchange(GetCurrentWorld()->gameOver, true)) return;
    BitStream stream = EncodeGameOver(value);
    BroadcastMessage(stream);
}

void RequestGameEnd() { SendToHost(EncodeGameOver(0)); }

void EndNetworkGame() {
    if (!headWorld) return;
    RunFinalScripts();
    SendLastPlayersRating();
    HeadWorldScope scope;
    SendGameOver(0);
}

void SendMapCellArea(int sourceX, int sourceY, int targetX, int targetY, int layer) {
    BitStream stream;
    stream.WriteByte(ID_MAP_CELL_AREA);
    for (int field : {sourceX, sourceY, targetX, targetY, layer}) stream.WriteUInt32(static_cast<uint32_t>(field));
    if (Session.layer) Session.layer->SendToAll(stream);
}
