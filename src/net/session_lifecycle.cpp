/*
 * Starts, joins, resets and leaves a network session by rewriting the global Session. Hosting
 * builds up in steps, from BecomeHost through ResumeHosting to StartHosting, while JoinSession
 * sends the host a wish to join or rejoin. Leaving ends in a reset that keeps the fields listed
 * there.
 */
#include <utility>

#include "core/memory/bit_stream.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/kinds.h"
#include "net/messages/peer_forms.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "net/own_account.h"
#include "state/world_events.h"

namespace {

void ForgetPeers() {
    Session.connectedPeers.clear();
    Session.laggingPeers.clear();
    Session.leftPeers.clear();
    Session.fullSyncRequests.clear();
}

}  // namespace

// Whatever isn't handed back from the old session starts over, so a new field that has to outlive
// a reset must be added here.
void ResetNetworkSession() {
    NetworkSession old;
    old = std::move(Session);
    InitNetworkSession();
    Session.layer = std::move(old.layer);
    Session.retiredLayer = std::move(old.retiredLayer);
    Session.arrival = std::move(old.arrival);
    Session.setup = std::move(old.setup);
    Session.gameMode = old.gameMode;
    Session.localChecksums = old.localChecksums;
    Session.loadedChecksums = old.loadedChecksums;
    Session.modeChecksums = old.modeChecksums;
    Session.modeRuleChecksums = old.modeRuleChecksums;
    Session.connectionLost = old.connectionLost;
}

void LeaveNetworkSession() {
    if (Session.layer) {
        Session.layer->Disconnect();
        // The layer has to be retired before the reset, which would otherwise carry it over as the
        // current one.
        Session.retiredLayer = std::move(Session.layer);
    }
    ResetNetworkSession();
}

// Each call also announces selfIntroduced, so this is more than a lookup.
NetPeer MakeOwnPeer() {
    NetPeer peer;
    peer.peerId = GetOwnPeerId();
    peer.name = OnlinePlayerName;
    peer.idText = PeerIdToText(peer.peerId);
    peer.baseRating = peer.rating = peer.shownRating = ThisAccount.rating;
    peer.gamesCount = ThisAccount.games;
    Happened.selfIntroduced(peer);
    return peer;
}

void BecomeHost() {
    Session.isHost = true;
    Session.gameInfoReceived = true;
    Session.keepAliveEnabled = true;
    Session.hostPeerId = GetOwnPeerId();
}

// Empties the peer lists and, unlike StartHosting, doesn't enter the own peer.
void ResumeHosting() {
    BecomeHost();
    ForgetPeers();
}

void StartHosting() {
    ResumeHosting();
    if (Session.layer) Session.connectedPeers.push_front(MakeOwnPeer());
}

void JoinSession(uint64_t hostPeerId, const char* reconnectName) {
    Session.isHost = false;
    ForgetPeers();
    Session.hostPeerId = hostPeerId;
    Session.joinPhase = reconnectName ? RejoinRequested : JoinedNormally;
    NetPeer own = MakeOwnPeer();
    if (reconnectName) own.idText = reconnectName;
    // A rejoin to the same lobby keeps the arrival noted earlier; a normal join or another lobby
    // replaces it.
    if (!reconnectName || Session.arrival.lobbyId != Session.lobbyId)
        Session.arrival = {own, Session.lobbyId, reconnectName != nullptr};
    SendToHost(reconnectName ? Encode(RejoinWish{{own}}) : Encode(JoinWish{{own}}));
}
