#include "session/peers.h"

#include <algorithm>
#include <utility>

#include "core/clock.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "graph/sound.h"
#include "net/messages/departure.h"
#include "net/messages/pause.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "players/land/ownership_jobs.h"
#include "players/player_names.h"
#include "seams/turns.h"
#include "state/player.h"
#include "state/world_events.h"
#include "state/world_state.h"

void HandlePeerDeparture(uint64_t peerId, bool hostLeft) {
    std::erase_if(Session.laggingPeers, [&](const NetPeer& peer) { return peer.peerId == peerId; });
    auto found = std::ranges::find(Session.connectedPeers, peerId, &NetPeer::peerId);
    if (found == Session.connectedPeers.end()) return;
    // Who led nobody is forgotten once his notice is over.
    std::erase_if(Session.leftPeers,
                  [](const NetPeer& left) { return left.KnownSlot() == -1 && left.lastHeard < GetRealTick(); });
    Session.leftPeers.splice(Session.leftPeers.begin(), Session.connectedPeers, found);
    NetPeer& peer = *found;
    peer.lastHeard = GetRealTick() + PeerNoticeTicks;
    const bool coming = IsWorldBeingReceived() || Session.joinPhase == Rejoined;  // this process, into a running game
    const bool inGame = Session.sessionState == InGame || Session.startReceived || coming;
    if (inGame && peer.slot != -1) QueueSideChange(peer.slot, SideChange::Leaves);
    if (Session.isHost) {
        // One that the lobby reported as gone may be in it again by now.
        if (Session.layer && !peer.left) Session.layer->ClosePeer(peerId);
        Tell(PeerLeaves{peerId, peerId == GetOwnPeerId()});
        Happened.roomChanged();
        RemoveOwnershipAck(peerId);
    }
    if (hostLeft && !Session.isHost && Session.sessionState != InGame) return LeaveNetworkSession();
    if (peer.slot != -1) {
        if (GetCurrentWorld() && !GetCurrentWorld()->gameOver) PlaySoundEffect(PeerSound);
        if (!inGame) {
            peer.secondSlot = -1;
            Happened.seatLeft(std::exchange(peer.slot, -1));
        }
    }
    // A pause no longer waits for it.
    if (Session.isHost && headWorld && Session.pauseAwaited) {
        HeadWorldScope scope;
        CompletePauseIfConfirmed();
    }
}

void NumberNamesake(NetPeer& newcomer) {
    constexpr size_t LongestName = 240;
    auto withoutBlanks = [](std::string name) {
        std::erase(name, ' ');
        return name;
    };
    auto isTaken = [&](const std::string& name) {
        const auto isNamesake = [&](const NetPeer& peer) {
            return peer.peerId != newcomer.peerId && EqualNoCase(withoutBlanks(peer.name), withoutBlanks(name));
        };
        return std::ranges::any_of(Session.connectedPeers, isNamesake) ||
               std::ranges::any_of(Session.leftPeers, isNamesake);
    };
    const std::string name(CutText(newcomer.name, LongestName));
    for (int i = 2; isTaken(newcomer.name); i++) newcomer.name = name + " (" + std::to_string(i) + ")";
}

void GiveSlotToHuman(int slot, const char* name) {
    PlayerTable[slot].AI = false;
    PlayerTable[slot].SecondName = name;
    UpdateDisplayName(PlayerTable[slot]);
}

void RemoveLeftPeers() {
    for (const NetPeer& peer : PeerList(Session.connectedPeers))
        if (peer.left) HandlePeerDeparture(peer.peerId, false);
}
