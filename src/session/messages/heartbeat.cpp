#include "net/messages/heartbeat.h"

#include "core/threads/world_slot.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/events.h"
#include "net/network_session.h"
#include "players/offers.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "world/scenario_info.h"

namespace {

void NoteHeartbeat(int64_t tick, int32_t checksum) {
    // While the reference world follows a batch it is behind it.
    if (checksum == -1 || !referenceWorld || (!KeepsSentMessages() && tick <= referenceWorld->tick)) return;
    if (Session.EarliestHeartbeatTick != -1 && Session.EarliestHeartbeatTick <= tick) return;
    Session.EarliestHeartbeatTick = tick;
    Session.EarliestHeartbeatChecksum = checksum;
}

constexpr MessageKind HeartbeatKinds[] = {
    MessageRow<Heartbeat>("ID_TICK_HEARTBEAT", AuthorityMessage),
    MessageRow<Rollback>("ID_ROLLBACK", AuthorityMessage),
    MessageRow<EndCountdown>("ID_START_END_COUNTDOWN", AuthorityMessage),
};

}  // namespace

constexpr MessageFamily HeartbeatMessages = HeartbeatKinds;

void Heartbeat::Receive(const MessageSender&) {
    Session.SpeedMultiplier = speedMultiplier;
    Session.lastHeartbeatTick = tick;
    if (tick <= Session.AllowedTick) return;
    Session.AllowedTick = tick;
    NoteHeartbeat(tick, checksum);
}

void SendTickHeartbeat(int64_t tick, float speedMultiplier, int32_t checksum) {
    NoteHeartbeat(tick, checksum);
    Tell(Heartbeat{tick, checksum, speedMultiplier});
    if (headWorld) Session.AllowedTick = tick;
}

void Rollback::Receive(const MessageSender&) {
    // Who has heard more or less of the old host than the new one has can't go on from there.
    const bool fromNewHost = std::exchange(Session.newHostAwaited, false);
    if (fromNewHost && TickOfKey(key) != Session.AllowedTick) ResyncRequested = true;
    DropQueuedMessagesAfter(key);
    if (!fromNewHost) return;
    ForgetOffers();  // he sends his
    TellPauseChoices();
    AskNewHost();
}

void EndCountdown::Apply() {
    WorldState& world = *GetCurrentWorld();
    world.EndGameCountdown = world.tick + CurrentMap->TimeToFinish;
}

void SendStartEndCountdown() {
    EndCountdown countdown;
    countdown.Apply();
    Tell(countdown);
}
