#include "net/messages/departure.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_layer.h"
#include "net/network_session.h"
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
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"
#include "units/deferred_commands.h"

namespace {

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

void RemovePlayerFromSlot(uint64_t peerId) {
    NetPeer* peer = FindPeerById(peerId);
    if (!peer || peer->slot == -1 || !referenceWorld) return;
    int slot = std::exchange(peer->slot, -1);
    Happened.sideGivenUp(slot);
    QueueSideChange(slot, SideChange::Surrenders);
    if (Session.isHost) Tell(SideGivenUp{peerId});
}

constexpr MessageKind DepartureKinds[] = {
    MessageRow<PeerLeaves>("ID_CLIENT_DISCONNECTED", MemberMessage),
    MessageRow<PeerLags>("ID_PEER_LAGGING", AuthorityMessage),
    MessageRow<SideGivenUp>("ID_LEAVE_SLOT", MemberMessage),
    MessageRow<SideSurrenders>("ID_PLAYER_SURRENDER"),
    MessageRow<SideChanges>("ID_SIDE_CHANGE", AuthorityMessage),
    MessageRow<ReportedMaximum>("ID_REPORT_MAXIMUM", MemberMessage),
    MessageRow<SessionWord>("ID_SET_SESSION_WORD", AuthorityMessage),
    MessageRow<RetiredUnitsGo>("ID_DESTROY_RETIRED_UNITS", AuthorityMessage),
};

}  // namespace

constexpr MessageFamily DepartureMessages = DepartureKinds;

// ---- Processes ----

void PeerLeaves::Receive(const MessageSender&) { HandlePeerDeparture(peerId, isHost); }
void PeerLeaves::Answer(const MessageSender& sender) { HandlePeerDeparture(sender.peerId, false); }

void SendClientDisconnected() {
    if (!IsNetworkGame()) return;
    const PeerLeaves own{GetOwnPeerId(), Session.isHost != 0};
    Session.isHost ? Tell(own) : SendToHost(Encode(own));
}

void PeerLags::Receive(const MessageSender&) { MarkPeerLagging(peerId, lags); }

// ---- Sides ----

void SideGivenUp::Receive(const MessageSender&) { RemovePlayerFromSlot(peerId); }
void SideGivenUp::Answer(const MessageSender& sender) { RemovePlayerFromSlot(sender.peerId); }

void RequestLeaveSlot(uint64_t peerId) {
    if (IsNetworkGame()) Session.isHost ? RemovePlayerFromSlot(peerId) : SendToHost(Encode(SideGivenUp{peerId}));
}

void SideSurrenders::Receive(const MessageSender&) {
    if (referenceWorld) QueueSideChange(player, SideChange::Surrenders);
}
// He would keep his seat, and could come back to it.
void SideSurrenders::Answer(const MessageSender& sender) { RemovePlayerFromSlot(sender.peerId); }

void BroadcastPlayerSurrender(int player) {
    QueueSideChange(player, SideChange::Surrenders);
    Tell(SideSurrenders{player});
}

void SideChanges::Apply() { ChangeSide(player, change); }

bool IsGivingUp(int player) {
    return HasSurrendered(player) || IsMessageWaiting<SideChanges>([player](const SideChanges& side) {
               return side.player == player && side.change == SideChange::Surrenders;
           });
}

void QueueSideChange(int player, SideChange change) {
    if (!referenceWorld) return ChangeSide(player, change);
    WorldScope scope(referenceWorld);
    // Whoever leaves after the end has still played.
    if (referenceWorld->gameOver && change == SideChange::Leaves) return;
    if (referenceWorld->gameOver || IsWorldBeingReceived()) return ChangeSide(player, change);
    if (headWorld) HoldHeadWorld();
    BitStream record = Encode(SideChanges{player, change}, MakeTickKey(Session.AllowedTick, false));
    QueueGameMessage(record);
}

// ---- Small ones ----

void ReportedMaximum::Answer(const MessageSender&) {
    constexpr float Highest = 0.15f;
    if (value > Session.reportedMaximum) Session.reportedMaximum = std::min(value, Highest);
}

void SessionWord::Receive(const MessageSender&) { Session.sessionWord = word; }

void RetiredUnitsGo::Receive(const MessageSender&) {
    if (referenceWorld) DestroyRetiredUnits(*referenceWorld, false);
}
