#include <algorithm>

#include "core/clock.h"
#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/paced_work.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "graph/sound.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/departure.h"
#include "net/messages/peer_forms.h"
#include "net/messages/ratings.h"
#include "net/messages/reconnect.h"
#include "net/network_layer.h"
#include "net/sender_account.h"
#include "seams/turns.h"
#include "session/achievements.h"
#include "session/files/saved_games.h"
#include "session/head_world.h"
#include "session/messages/game_info.h"
#include "session/peers.h"
#include "state/awaited_answers.h"
#include "state/game_parameters.h"
#include "state/units/queued_units.h"
#include "state/world_state.h"
#include "warplan/plan_files.h"

// Coming into a running game: the host accepts, sends the game information, and on request the whole world.

namespace {

constexpr size_t MostParticipants = 13;

// Only the one who proved to have the id can come back under it; any other name is a spectator's, who may have called
// himself anything.
PeerList::iterator FindReturningPeer(const std::string& rejoinName, uint64_t peerId) {
    return std::ranges::find_if(Session.leftPeers, [&](const NetPeer& peer) {
        return peer.peerId == peerId && peer.idText == rejoinName && rejoinName == PeerIdToText(peerId);
    });
}

// An id is short enough to be hit by trying keys, an account isn't. Games of older versions may not know it.
bool HasIdOfAnother(const NetPeer& request) {
    return std::ranges::any_of(Session.leftPeers, [&](const NetPeer& peer) {
        const bool known = !peer.accountId.empty() && peer.accountId != NetPeer().accountId;
        return peer.peerId == request.peerId && known && peer.accountId != request.accountId;
    });
}

NetPeer& WelcomeBack(PeerList::iterator peer, uint64_t peerId) {
    Session.connectedPeers.splice(Session.connectedPeers.begin(), Session.leftPeers, peer);
    peer->peerId = peerId;
    peer->lastHeard = GetRealTick();
    peer->started = peer->left = false;
    peer->confirmedTick = 0;  // no pause waits for it
    peer->reachedTick = peer->lastFollowed = -1;
    if (peer->slot != -1) {
        QueueSideChange(peer->slot, SideChange::Returns);
        GiveSlotToHuman(peer->slot, peer->name.c_str());
        peer->noticeUntil = GetRealTick() + PeerNoticeTicks;
        PlaySoundEffect(PeerSound);
    }
    return *peer;
}

NetPeer& WelcomeSpectator(uint64_t peerId, std::string_view name, std::string_view rejoinName) {
    std::erase_if(Session.leftPeers,
                  [&](const NetPeer& peer) { return peer.peerId == peerId && peer.KnownSlot() == -1; });
    NetPeer& peer = Session.connectedPeers.emplace_front();
    peer.peerId = peerId;
    peer.name = TakeLine(name, LongestPeerText);
    peer.idText = TakeLine(rejoinName, LongestPeerText);
    peer.lastHeard = GetRealTick();
    peer.confirmedTick = 0;
    return peer;
}

bool HasRoomForSpectator() {
    auto kept = std::ranges::count_if(Session.leftPeers, [](const NetPeer& peer) { return peer.slot != -1; });
    return GetSessionSetup().AllowObservers && Session.connectedPeers.size() + size_t(kept) < MostParticipants;
}

// ---- The host ----

PacedWork Snapshots;

void SendSnapshot(uint64_t peerId) {
    NetPeer* peer = FindConnectedPeer(peerId);
    if (!peer) return;
    const int64_t start = SteadyClockNow();
    Snapshots.Do([&] {
        BitStream stream;
        stream.WriteByte(ID_RECONNECT_FULL_SYNC);
        {
            const AnsweredEconomyScope answered(*GetCurrentWorld());  // the answers come to him too
            WriteGameSnapshot(stream);
        }
        SendToPeer(peerId, stream);
    });
    NoteWorldMade(peerId, SteadyClockNow() - start);
    peer->started = true;
    peer->lastHeard = GetRealTick();
}

void ReceiveWorld(BitStream& stream, const MessageSender&) {
    if (Session.replayPlayer || Session.joinPhase != AwaitingWorld) return;
    ClearMessageQueue();
    stream.SetReadPosition(StampBit);
    Session.joinPhase = Rejoined;
    if (!ReadGameSnapshot(stream)) {
        LogWarning("The game that the host sent can't be read\n");
        Session.joinPhase = RejoinDeclined;
        return;
    }
    ReadReconnectPlans();
    ReadReconnectAchievements();
    Session.AllowedTick = Session.lastHeartbeatTick = referenceWorld->tick;
    Session.EarliestHeartbeatTick = -1;
    Session.PausePending = false;
    for (NetPeer& peer : Session.connectedPeers) peer.started = true;
}

constexpr MessageKind WorldRow() {
    MessageKind row = MessageRow<NewcomerWaits, WorldWish>("ID_RECONNECT_FULL_SYNC", BlockingMessage | MemberMessage);
    row.onClient = ReceiveWorld;
    return row;
}

constexpr MessageKind RejoinKinds[] = {
    MessageRow<RejoinWish>("ID_RECONNECT_REQUEST", MemberMessage),
    MessageRow<RejoinAccepts>("ID_RECONNECT_ACCEPTED", AuthorityMessage),
    MessageRow<RejoinDeclines>("ID_RECONNECT_REQUEST_DECLINED", AuthorityMessage),
    WorldRow(),
};

}  // namespace

constexpr MessageFamily RejoinMessages = RejoinKinds;

// ---- Accepted or not ----

void RejoinWish::Answer(const MessageSender& sender) {
    if (Session.startPending || Session.sessionState != InGame || !headWorld) return DeclineRequest(sender);
    Identify(sender);
    if (HasIdOfAnother(peer)) return Session.layer->ClosePeer(sender.peerId);  // whom he would keep out
    if (NetPeer* former = FindConnectedPeer(sender.peerId)) {
        former->left = true;  // he is here anew, so the one that he was has gone
        HandlePeerDeparture(sender.peerId, false);
    }
    auto known = FindReturningPeer(peer.idText, sender.peerId);
    bool returning = known != Session.leftPeers.end();
    // Each coming and going makes all wait for a moment.
    const bool tooSoon = returning && known->noticeUntil > GetRealTick() + PeerNoticeTicks / 2;
    if (tooSoon || (!returning && !HasRoomForSpectator())) return DeclineRequest(sender);
    returning ? FollowAccountRating(*known, peer) : NumberNamesake(peer);
    const NetPeer& newcomer =
        returning ? WelcomeBack(known, sender.peerId) : WelcomeSpectator(sender.peerId, peer.name, peer.idText);
    Tell(RejoinAccepts{newcomer.idText, newcomer.peerId, returning ? "" : newcomer.name});
    SendGameInfoWithSlot(newcomer.peerId, newcomer.slot);
}

void RejoinAccepts::Form(MessageForm& form) {
    form(idText);
    form.Peer(peerId);
    if (form.Writing() ? !name.empty() : form.Stream().BitsLeft() > 0) form(name);
}

void RejoinAccepts::Receive(const MessageSender&) {
    auto known = FindReturningPeer(idText, peerId);
    if (known != Session.leftPeers.end())
        WelcomeBack(known, peerId).started = true;
    else if (!FindConnectedPeer(peerId) && !name.empty())
        WelcomeSpectator(peerId, name, idText).started = true;
}

void DeclineRequest(const MessageSender& sender) {
    BitStream stream = Encode(RejoinDeclines{});
    SendToPeer(sender.peerId, stream);
}

void RejoinDeclines::Receive(const MessageSender&) {
    if (IsWorldBeingReceived())
        Session.joinPhase = RejoinDeclined;
    else if (Session.joinPhase == JoinedNormally && !Session.gameInfoReceived)
        Session.joinPhase = JoinDeclined;
}

// ---- The whole world ----

void RequestWorldFromHost() {
    Session.joinPhase = AwaitingWorld;
    SendToHost(Encode(WorldWish{}));
}

// The head world waits until the reference world has caught up with it and has been sent.
void WorldWish::Answer(const MessageSender& sender) {
    const NetPeer* peer = FindConnectedPeer(sender.peerId);
    if (!headWorld || !peer || peer->started || Session.sessionState != InGame) return DeclineRequest(sender);
    if (IsMessageWaiting<NewcomerWaits>(
            [&](const NewcomerWaits& newcomer) { return newcomer.peerId == sender.peerId; }))
        return;
    if (!Snapshots.IsDue() || !MayHaveWorld(sender.peerId)) return AnswerLater(Encode(WorldWish{}), sender);
    if (headWorld->gameOver) return SendSnapshot(sender.peerId);
    BitStream record = Encode(NewcomerWaits{sender.peerId});
    SendToPeer(Session.hostPeerId, record);
    HoldHeadWorld();
}

void NewcomerWaits::Form(MessageForm& form) {
    form.Peer(peerId);
    if (!form.Writing()) form.Require(Session.isHost && IsNetworkGame());  // means nothing in a replay
}

void NewcomerWaits::Apply() {
    ApplyDueMessages();  // what was answered meanwhile has passed the newcomer by
    SendSnapshot(peerId);
}
