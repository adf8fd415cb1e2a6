#include "net/messages/pause.h"

#include <algorithm>
#include <cmath>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/heartbeat.h"
#include "net/messages/kinds.h"
#include "net/messages/peer_forms.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "seams/turns.h"
#include "session/game_speed.h"
#include "state/world_state.h"

namespace {

// The next tick that the world hasn't begun.
int64_t NextTick(const WorldState& world) { return world.tick + world.tickInProgress; }

// No reference world gets beyond the head world, whatever tick a client names.
int64_t ReachableTick(int64_t named) { return std::min(named, NextTick(*headWorld)); }

// A client learns a budget at once, not at the message's tick.
void ReadBudget(const GameMessage& message, BitStream& stream) {
    int32_t budget = 0;
    if (stream.ReadInt32(budget) && message.valid && !headWorld) SetPauseBudget(message.int1, budget);
}

// ---- The pause itself ----

void DecodePlayerPaused(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    message.int2 = stream.ReadBit();
    ReadBudget(message, stream);
}

void ApplyPlayerPaused(GameMessage& message) {
    SetPlayerPause(true, message.int1, message.int2 != 0);
    Session.PausePending = false;
}

void DecodePlayerResumed(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    ReadBudget(message, stream);
    message.int2 = stream.ReadBit();
}

void ApplyPlayerResumed(GameMessage& message) { SetPlayerPause(false, message.int1, message.int2 != 0); }

void HandlePlayerResumed(BitStream& stream, const MessageSender& sender) {
    if (auto message = TakeRequest(stream, sender)) SendPlayerResumed(message->int1, message->int2 != 0, false);
}

void DecodePlayerGameSpeed(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    uint8_t speed = 0;
    stream.ReadByte(speed);
    message.int0 = std::min<int>(speed, SpeedDial::Steps);
    ReadBudget(message, stream);
}

void ApplyPlayerGameSpeed(GameMessage& message) { SetPlayerSpeed(message.int1, message.int0); }

void HandlePlayerGameSpeed(BitStream& stream, const MessageSender& sender) {
    if (auto message = TakeRequest(stream, sender)) SendPlayerGameSpeed(message->int1, message->int0, false);
}

// ---- Agreeing on its tick ----

int64_t PauseAskedAt = 0;  // UI tick

// The game has stood still since he asked.
void ChargeWait(int player) {
    const int64_t ms = (UITick - PauseAskedAt) * 1000 / 60;
    SetPauseBudget(player,
                   static_cast<int>(std::max<int64_t>(GetPauseBudget(player) - ms * GetPauseCostPerMs(0, 0), 0)));
}

void HandlePauseRequest(BitStream& stream, const MessageSender& sender) {
    uint8_t id = 0;
    int64_t requested = 0;
    uint32_t player = 0;
    if (!stream.ReadByte(id) || !stream.ReadInt64(requested) || !stream.ReadUInt32(player) || player >= MaxPlayers)
        return;
    if (!headWorld || (sender.remote && GetPauseTimeLeft(static_cast<int>(player)) < 1)) return;
    Session.PauseRequester = static_cast<int32_t>(player);
    Session.PauseLimited = stream.BitsLeft() ? stream.ReadBit() : false;
    int64_t tick = std::max(ReachableTick(requested), DelayPastBlockingMessages(NextTick(*referenceWorld)));
    Session.AllowedTick = tick;
    Session.PauseBarrierActive = true;
    Session.pauseAwaited = true;
    PauseAskedAt = UITick;
    // Who has no world yet gets the pause with it.
    for (NetPeer& peer : Session.connectedPeers)
        peer.confirmedTick = peer.steamId == GetOwnSteamId() || !peer.started ? tick : -1;
    BitStream reply;
    reply.WriteByte(ID_PAUSE_REPLY);
    reply.WriteInt64(tick);
    BroadcastMessage(reply);
    CompletePauseIfConfirmed();
}

void ConfirmPause(BitStream& stream, const MessageSender&) {
    uint8_t id = 0;
    int64_t tick = 0;
    if (!referenceWorld || !stream.ReadByte(id) || !stream.ReadInt64(tick)) return;
    tick = std::max(tick, NextTick(*referenceWorld));
    Session.AllowedTick = tick;
    Session.PausePending = true;
    BitStream answer;
    answer.WriteByte(ID_PAUSE_CONFIRM);
    answer.WriteInt64(static_cast<int64_t>(GetOwnSteamId()));
    answer.WriteInt64(tick);
    SendToHost(answer);
}

// The sender counts, not whom the message names.
void HandlePauseConfirm(BitStream& stream, const MessageSender& sender) {
    uint8_t id = 0;
    int64_t named = 0, tick = 0;
    if (!headWorld || !stream.ReadByte(id) || !stream.ReadInt64(named) || !stream.ReadInt64(tick)) return;
    if (NetPeer* peer = FindConnectedPeer(sender.steamId))
        peer->confirmedTick = std::max<int64_t>(ReachableTick(tick), 0);
    if (Session.pauseAwaited) CompletePauseIfConfirmed();
}

int PausingPlayer(BitStream& stream) {
    uint32_t player = 0;
    stream.SetReadPosition(72);
    return stream.ReadUInt32(player) ? static_cast<int>(player) : -1;
}

constexpr MessageKind PauseKinds[] = {
    {.id = ID_PLAYER_PAUSED,
     .name = "ID_PLAYER_PAUSED",
     .flags = AuthorityMessage,
     .decode = DecodePlayerPaused,
     .apply = ApplyPlayerPaused,
     .speaker = FirstPlayer},
    {.id = ID_PLAYER_RESUMED,
     .name = "ID_PLAYER_RESUMED",
     .decode = DecodePlayerResumed,
     .apply = ApplyPlayerResumed,
     .onHost = HandlePlayerResumed,
     .speaker = FirstPlayer},
    {.id = ID_PLAYER_GAME_SPEED,
     .name = "ID_PLAYER_GAME_SPEED",
     .decode = DecodePlayerGameSpeed,
     .apply = ApplyPlayerGameSpeed,
     .onHost = HandlePlayerGameSpeed,
     .speaker = FirstPlayer},
    {.id = ID_PAUSE_REQUEST,
     .name = "ID_PAUSE_REQUEST",
     .onHost = HandlePauseRequest,
     .onClient = IgnoreMessage,
     .speaker = PausingPlayer},
    {.id = ID_PAUSE_REPLY, .name = "ID_PAUSE_REPLY", .flags = AuthorityMessage, .onClient = ConfirmPause},
    {.id = ID_PAUSE_CONFIRM,
     .name = "ID_PAUSE_CONFIRM",
     .flags = MemberMessage,
     .onHost = HandlePauseConfirm,
     .onClient = IgnoreMessage},
};

}  // namespace

constexpr MessageFamily PauseMessages = PauseKinds;

void RequestPause(bool limited) {
    int threshold = static_cast<int>(std::round(GetFullPauseBudget() / 30 * 0.03));
    if (LocalPlayer < 0 || (limited && GetPauseTimeLeft(LocalPlayer) <= threshold)) return;
    const int64_t tick = NextTick(*referenceWorld);
    if (!headWorld) Session.AllowedTick = tick;  // a client stands still at once
    BitStream stream;
    stream.WriteByte(ID_PAUSE_REQUEST);
    stream.WriteInt64(tick);
    stream.WriteUInt32(static_cast<uint32_t>(LocalPlayer));
    stream.WriteBit(limited);
    DeliverMessage(stream, true);
}

void RequestResume(bool limited) {
    if (LocalPlayer < 0 && (limited || !IsNetworkGame())) return;
    SendPlayerResumed(LocalPlayer, limited, !GetCurrentWorld()->isHead);
}

void RequestGameSpeed(int speed) {
    if (LocalPlayer >= 0) SendPlayerGameSpeed(LocalPlayer, speed, !GetCurrentWorld()->isHead);
}

void SendPlayerPaused(int player, int64_t tick, bool limited) {
    BitStream stream;
    stream.WriteByte(ID_PLAYER_PAUSED);
    stream.WriteInt64(MakeTickKey(tick, false));
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteBit(limited);
    stream.WriteUInt32(static_cast<uint32_t>(GetPauseBudget(player)));
    BroadcastMessage(stream);
}

void SendPlayerResumed(int player, bool limited, bool request) {
    BitStream stream;
    StartMessage(stream, ID_PLAYER_RESUMED);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(GetPauseBudget(player)));
    stream.WriteBit(limited);
    DeliverMessage(stream, request);
}

void SendPlayerGameSpeed(int player, int speed, bool request) {
    BitStream stream;
    StartMessage(stream, ID_PLAYER_GAME_SPEED);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteByte(static_cast<uint8_t>(speed));
    stream.WriteUInt32(static_cast<uint32_t>(GetPauseBudget(player)));
    DeliverMessage(stream, request);
}

// What stays silent can't have gone beyond the head world, so it finds the pause before it.
void EndPauseWait() {
    constexpr int64_t LongestWait = 300;
    if (!Session.pauseAwaited || !headWorld || UITick < PauseAskedAt + LongestWait) return;
    HeadWorldScope scope;
    for (NetPeer& peer : Session.connectedPeers)
        if (peer.confirmedTick == -1) {
            LogWarning("%s has not confirmed the pause\n", peer.name.c_str());
            peer.confirmedTick = NextTick(*headWorld);
        }
    CompletePauseIfConfirmed();
}

void CompletePauseIfConfirmed() {
    int64_t tick = Session.AllowedTick;
    if (Session.layer)
        for (const NetPeer& peer : Session.connectedPeers) {
            if (!IsValidSteamId(peer.steamId)) continue;
            if (peer.confirmedTick == -1) return;
            tick = std::max(tick, peer.confirmedTick);
        }
    Session.pauseAwaited = false;
    ChargeWait(Session.PauseRequester);
    SetPlayerPause(true, Session.PauseRequester, Session.PauseLimited);
    tick = DelayPastBlockingMessages(tick);
    SendTickHeartbeat(tick, Session.SpeedMultiplier, -1);
    SendPlayerPaused(Session.PauseRequester, tick, Session.PauseLimited);
}
