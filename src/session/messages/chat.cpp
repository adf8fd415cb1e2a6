#include "net/messages/chat.h"

#include <algorithm>
#include <vector>

#include "core/clock.h"
#include "core/files/settings.h"
#include "core/log.h"
#include "core/text/text.h"
#include "net/common_pace.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/ratings.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "net/sender_account.h"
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
    Ping ping;
    for (int i = 0; i < PlayerCount; i++) {
        if (IsActiveHuman(i)) ping.humans.Add(i);
        ping.budgets[i] = GetPauseBudget(i);
    }
    Tell(ping);
}

// True when it has been silent for too long.
bool WatchPeer(NetPeer& peer) {
    const int64_t now = GetRealTick();
    if (peer.peerId == Session.hostPeerId || peer.lastHeard == -1 || !peer.started || !HasShareLeft(peer.peerId) ||
        (!peer.left && Session.layer->IsStillReceiving(peer.peerId)))
        peer.lastHeard = now;
    bool lagging = peer.left || peer.lastHeard + SilenceBeforeLag < now;
    MarkPeerLagging(peer.peerId, lagging);
    int timeout = Session.sessionState == InGame && peer.slot == -1 ? SpectatorConnectionTimeout : ConnectionTimeout;
    return peer.left || !IsValidPeerId(peer.peerId) || (lagging && peer.lastHeard + timeout + PingPeriod < now);
}

// ---- Chat ----

constexpr uint8_t FromTheGame = 255;  // the target of a host's line to all that nobody typed

void LogChatLine(const ChatLine& line) {
    const NetPeer* sender = FindConnectedPeer(line.senderId);
    if (!sender) return;
    if (line.senderId == Session.hostPeerId && line.channel == ChatToAll && line.target == FromTheGame) {
        AddChatLogEntry(ChatToAll, -1, {}, line.text);
        return;
    }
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
            return sender.slot != -1 && reader.slot == line.target;
        default:
            return true;
    }
}

// Nobody types faster. Who does would take the chat from all others.
bool MayChat(NetPeer& sender) {
    constexpr int64_t TicksOfALine = 30, LinesAtOnce = 20;
    const int64_t now = GetRealTick();
    if (sender.chatPaidUntil > now) return false;
    sender.chatPaidUntil = std::max(sender.chatPaidUntil, now - LinesAtOnce * TicksOfALine) + TicksOfALine;
    return true;
}

void RelayChatLine(ChatLine line) {
    const NetPeer* sender = FindConnectedPeer(line.senderId);
    if (!sender) return;
    RemoveUrls(line.text);
    BitStream stream = Encode(line);
    for (const NetPeer& peer : Session.connectedPeers) {
        if (!MayRead(peer, *sender, line)) continue;
        peer.peerId == Session.hostPeerId ? LogChatLine(line) : SendToPeer(peer.peerId, stream);
    }
}

constexpr MessageKind ChatKinds[] = {
    MessageRow<Ping>("ID_PING", AuthorityMessage),
    MessageRow<Pong>("ID_PONG", MemberMessage),
    MessageRow<ChatLine>("ID_CHAT", MemberMessage),
    MessageRow<GameEnds, GameEndWish>("ID_SAVE_REPLAY", BlockingMessage | MemberMessage),
    MessageRow<MapCellArea>("ID_MAP_CELL_AREA", AuthorityMessage),
};

}  // namespace

constexpr MessageFamily ChatMessages = ChatKinds;

// ---- Keeping alive ----

void Ping::Form(MessageForm& form) {
    form(humans);
    for (int i = 0; i < PlayerCount; i++)
        if (humans.Has(i)) form(budgets[i]);
}

void Ping::Receive(const MessageSender&) {
    for (int i = 0; i < PlayerCount; i++)
        if (humans.Has(i)) SetPauseBudget(i, budgets[i]);
    SendToHost(Encode(Pong{}));
}

void Pong::Form(MessageForm& form) {
    if (form.Writing() ? tick >= 0 : form.Stream().BitsLeft() > 0) form(tick);
}

void Pong::Answer(const MessageSender& sender) {
    if (tick >= 0) NoteReachedTick(sender.peerId, tick);
}

void SendKeepAlive() {
    if (!Session.isHost || !Session.keepAliveEnabled || GetRealTick() < Session.lastPingTick + PingPeriod) return;
    Session.lastPingTick = GetRealTick();
    SendPing();
    TidyAccounts();
    std::vector<uint64_t> gone;
    for (NetPeer& peer : Session.connectedPeers)
        if (IsPutOut(peer.peerId) || WatchPeer(peer) || CannotFollow(peer)) gone.push_back(peer.peerId);
    for (uint64_t peerId : gone) HandlePeerDeparture(peerId, false);
}

// ---- Chat ----

void ChatLine::Form(MessageForm& form) {
    form.Peer(senderId);
    form.Line(text, LongestChatText);
    form(channel, target);
    form.Require(channel >= ChatToAll && channel <= PrivateChat);
}

void ChatLine::Receive(const MessageSender&) { LogChatLine(*this); }

void ChatLine::Answer(const MessageSender& sender) {
    NetPeer* peer = FindConnectedPeer(sender.peerId);
    if (peer && sender.remote && !MayChat(*peer)) return;
    senderId = sender.peerId;
    RelayChatLine(std::move(*this));
}

void SendChat(int channel, int target, std::string_view text) {
    ChatLine line{GetOwnPeerId(), std::string(text), channel, static_cast<uint8_t>(target)};
    RemoveUrls(line.text);
    Session.isHost ? RelayChatLine(std::move(line)) : SendToHost(Encode(line));
}

void SendSystemChat(std::string_view text) {
    AddChatLogEntry(ChatToAll, -1, {}, text);
    if (Session.layer)
        Session.layer->SendToAll(Encode(ChatLine{Session.hostPeerId, std::string(text), ChatToAll, FromTheGame}));
}

// ---- The end of the game ----

void GameEnds::Form(MessageForm& form) {
    form(decided);
    tick = TickOfKey(form.Stamp());
}
void GameEnds::Arrive() { Session.AllowedTick = std::max<int64_t>(Session.AllowedTick, tick + 1); }
void GameEnds::Apply() {
    NetworkGameUnfinished = false;
    EndGameAndSaveReplay();
}

// Only the last human player may end it for everybody.
void GameEndWish::Answer(const MessageSender& sender) {
    if (!headWorld || sender.slot == -1) return;
    for (int i = 0; i < PlayerCount; i++)
        if (i != sender.slot && IsActiveHuman(i)) return;
    EndNetworkGame();
}

void SendGameOver(bool decided) {
    if (!std::exchange(GetCurrentWorld()->gameOver, true)) Tell(GameEnds{decided});
}

void RequestGameEnd() { SendToHost(Encode(GameEndWish{})); }

void EndNetworkGame() {
    if (!headWorld) return;
    RunFinalScripts();
    SendLastPlayersRating();
    HeadWorldScope scope;
    SendGameOver(false);
}

// ---- The map ----

void MapCellArea::Receive(const MessageSender&) {
    if (CurrentMap && referenceWorld && !IsGameLoading())
        CurrentMap->AddModification(sourceX, sourceY, targetX, targetY, layer);
}
