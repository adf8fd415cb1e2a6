/*
 * Holds the one global Session and answers questions about who is in it. Most lookups search the
 * connected peers first and then those that left, whose players stay reserved. IdentifySender
 * decides whose messages count, and stamps the times at which the host or a peer was last heard.
 * MarkPeerLagging keeps a separate list of copies, which the host makes known to the others.
 */
#include "net/network_session.h"

#include <algorithm>
#include <utility>

#include "core/clock.h"
#include "net/message_queue.h"
#include "net/messages/departure.h"
#include "net/messages/kinds.h"
#include "net/network_layer.h"
#include "net/sender_account.h"
#include "state/game_parameters.h"
#include "state/player.h"
#include "state/world_events.h"
#include "state/world_state.h"

NetworkSession Session;
Relaxed<uint8_t> ResyncRequested;

namespace {

constexpr int64_t SessionSilenceBeforeLag = 90;

PeerList::iterator FindIn(PeerList& peers, uint64_t peerId) {
    return std::find_if(peers.begin(), peers.end(), [&](const NetPeer& peer) { return peer.peerId == peerId; });
}

// Stops at the first peer that passes, so a connected one wins over one that left. A test that
// returns false throughout visits them all, as CountSlotPeers does.
template <class Test>
NetPeer* FindAnyPeer(Test&& test) {
    for (PeerList* peers : {&Session.connectedPeers, &Session.leftPeers})
        for (NetPeer& peer : *peers)
            if (test(peer)) return &peer;
    return nullptr;
}

}  // namespace

// These stand here because the header only declares NetworkLayerLib, and a unique_ptr needs the
// complete type to delete it.
NetworkSession::NetworkSession() = default;
NetworkSession::~NetworkSession() = default;
NetworkSession& NetworkSession::operator=(NetworkSession&&) = default;

void InitNetworkSession() {
    // The queue and the accounts aren't members of Session, so a fresh Session alone would leave
    // them as they were.
    ClearMessageQueue();
    ForgetAccounts();
    Session = NetworkSession();
}

// The set-up is made on first use. The reference holds only until Session gets another one.
GameParameters& GetSessionSetup() {
    if (!Session.setup) Session.setup = MakeDeep<GameParameters>();
    return *Session.setup;
}

bool IsNetworkGame() { return Session.layer != nullptr; }

bool IsWorldBeingReceived() {
    int phase = Session.joinPhase;
    return phase == RejoinRequested || phase == RejoinAccepted || phase == AwaitingWorld;
}

uint64_t GetOwnPeerId() { return Session.layer ? Session.layer->ownPeerId : 0; }

// From the top, the id has 8 bits of universe, 4 of type, 20 of instance and 32 of account.
// 0x0110000100000005 gives universe 1, type 1, instance 1 and account 5, which is a valid person;
// 0 already fails at the universe.
bool IsValidPeerId(uint64_t id) {
    uint64_t universe = id >> 56, type = id >> 52 & 15, instance = id >> 32 & 0xFFFFF, account = id & 0xFFFFFFFF;
    if (universe < 1 || universe > 4 || type < 1 || type > 10) return false;
    enum { Person = 1, GameServer = 3, Clan = 7 };
    if (type == Person) return account && instance == 1;
    if (type == Clan) return account && instance == 0;
    return type != GameServer || account;
}

// The server counts whole seconds, so with a layer the time moves in steps of 1000. Without one it
// comes from another clock, so don't compare times across that change.
int64_t GetSessionTimeMs() {
    return Session.layer ? Session.layer->GetServerTime() * 1000 : SteadyClockNow() / 1'000'000;
}

std::string PeerIdToText(uint64_t id) { return std::to_string(id); }

std::string GetPeerName(uint64_t peerId) {
    if (const NetPeer* peer = FindConnectedPeer(peerId)) return peer->name;
    const NetPeer* left = FindPeerById(peerId);
    return left ? left->name + " (left)" : "???";
}

bool IsSlotReady(int slot) {
    auto peer = std::ranges::find(Session.connectedPeers, slot, &NetPeer::slot);
    return peer != Session.connectedPeers.end() && peer->ready;
}

NetPeer* FindHostPeer() { return FindConnectedPeer(Session.hostPeerId); }

// The list keeps its nodes in place, so the pointer stays good while other peers come and go,
// until this one is erased.
NetPeer* FindConnectedPeer(uint64_t peerId) {
    auto peer = FindIn(Session.connectedPeers, peerId);
    return peer == Session.connectedPeers.end() ? nullptr : &*peer;
}

NetPeer* FindPeerById(uint64_t peerId) {
    return FindAnyPeer([&](const NetPeer& peer) { return peer.peerId == peerId; });
}

// -1 marks peers that control nobody, so a negative slot must not be searched for.
NetPeer* FindPeerOfSlot(int slot) {
    return slot < 0 ? nullptr : FindAnyPeer([&](const NetPeer& peer) { return peer.slot == slot; });
}

// A peer with slot -1 and secondSlot 3 is found here for side 3, but not by FindPeerOfSlot(3).
NetPeer* FindPeerOfSide(int side) {
    return side < 0 ? nullptr : FindAnyPeer([&](const NetPeer& peer) { return peer.KnownSlot() == side; });
}

bool IdentifySender(int id, uint64_t peerId, MessageSender& sender) {
    NetPeer* peer = FindConnectedPeer(peerId);
    // Filled in before any check, so the sender is set even when the answer is false.
    sender = {.peerId = peerId, .slot = peer ? peer->slot : -1, .remote = true};
    // The host counts even when it isn't among the connected peers. On a client each of its
    // messages also shows that the connection lives.
    if (peerId == Session.hostPeerId) {
        if (!Session.isHost) Session.lastPingTick = GetRealTick();
        return true;
    }
    if (!Session.isHost) return false;  // a client hears from the host alone
    if (IsPutOut(peerId)) return false;
    if (peer) peer->lastHeard = GetRealTick();
    // A process that isn't a peer yet can only ask to be let in or to come back.
    return peer || id == ID_GAME_INFO_REQUEST || id == ID_RECONNECT_REQUEST;
}

void MarkPeerLagging(uint64_t peerId, bool lagging) {
    auto marked = FindIn(Session.laggingPeers, peerId);
    // Nothing changes when the mark is already as wanted, so the host doesn't tell the same twice.
    if (lagging == (marked != Session.laggingPeers.end())) return;
    if (lagging) {
        const NetPeer* peer = FindConnectedPeer(peerId);
        if (!peer) return;
        Session.laggingPeers.push_front(*peer);
        // A client doesn't hear from other clients and has no time of its own for them, so it
        // assumes the silence has just reached the limit: at tick 1000 it notes 910.
        if (!Session.isHost) Session.laggingPeers.front().lastHeard = GetRealTick() - SessionSilenceBeforeLag;
    } else {
        Session.laggingPeers.erase(marked);
    }
    if (Session.isHost) Tell(PeerLags{peerId, lagging});
}

int GetSlotBaseRating(int slot) {
    const NetPeer* peer = FindPeerOfSide(slot);
    return peer ? peer->baseRating : -1;
}

int CountSlotPeers() {
    int count = 0;
    FindAnyPeer([&](const NetPeer& peer) {
        count += peer.slot != -1;
        return false;
    });
    return count;
}

int CountValidPeers() {
    return static_cast<int>(std::count_if(Session.connectedPeers.begin(), Session.connectedPeers.end(),
                                          [](const NetPeer& peer) { return IsValidPeerId(peer.peerId); }));
}

int CountStartedPlayers() {
    return static_cast<int>(std::count_if(
        Session.connectedPeers.begin(), Session.connectedPeers.end(),
        [](const NetPeer& peer) { return IsValidPeerId(peer.peerId) && peer.started && peer.slot != -1; }));
}

bool ListWaitingPeerNames(std::string& names) {
    names.clear();
    auto add = [&](const NetPeer& peer) {
        // Watchers and the local player hold no place in this list, even if they haven't started.
        if (peer.slot == -1 || peer.slot == LocalPlayer) return;
        if (!names.empty()) names += ", ";
        names += peer.name;
    };
    for (const NetPeer& peer : Session.connectedPeers)
        if (!peer.started) add(peer);
    for (const NetPeer& peer : Session.leftPeers) add(peer);
    return names.empty();
}
