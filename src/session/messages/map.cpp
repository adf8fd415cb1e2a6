#include "net/messages/map.h"

#include "core/memory/bit_stream.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "players/economy/statistics.h"
#include "players/land/ownership_jobs.h"
#include "seams/turns.h"
#include "session/head_world.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"

namespace {

constexpr MessageKind MapKinds[] = {
    MessageRow<PrepareNewOwners>("ID_MAP_REGION_UPDATE", BlockingMessage | AuthorityMessage),
    MessageRow<NewOwnersReady>("ID_OWNERSHIP_MAP_READY", BlockingMessage | MemberMessage),
    MessageRow<SwitchToNewOwners>("ID_MAP_REBUILD", BlockingMessage | AuthorityMessage),
};

}  // namespace

constexpr MessageFamily MapMessages = MapKinds;

void PrepareNewOwners::Apply() {
    if (region != Several)
        SetPendingOwnershipJob({{{region, owner}}, false, false});
    else if (!changes.empty())
        SetPendingOwnershipJob({std::move(changes), true, alsoOriginal});
}

void SwitchToNewOwners::Apply() {
    ApplyOwnershipJob();
    if (GetCurrentWorld()->gameOver) UpdatePlayerStatistics();  // no tick does it any more
    if (!headWorld) return;
    HeadWorldScope scope;
    ResetOccupationContacts();  // cities have other enemies now
}

void NewOwnersReady::Answer(const MessageSender& sender) { AddOwnershipAck(sender.peerId); }

void SendOwnershipMapReady() {
    if (headWorld) return AddOwnershipAck(GetOwnPeerId());
    SendToHost(Encode(NewOwnersReady{GetOwnPeerId()}));
}

void SendMapRebuild() {
    HeadWorldScope scope;
    HoldHeadWorld();
    Tell(SwitchToNewOwners{});
}
