#include "net/messages/heartbeat.h"

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/events.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "players/offers.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "world/scenario_info.h"

namespace {

void NoteHeartbeat(int64_t tick, int32_t checksum) {
    if (!referenceWorld || tick <= referenceWorld->tick || checksum == -1) return;
    if (Session.EarliestHeartbeatTick != -1 && Session.EarliestHeartbeatTick <= tick) return;
    Session.EarliestHeartbeatTick = tick;
    Session.EarliestHeartbeatChecksum = checksum;
}

void ReceiveHeartbeat(BitStream& stream, const MessageSender&) {
    uint8_t id = 0;
    int64_t tick = 0;
    int32_t checksum = 0;
    float multiplier = 1;
    if (!stream.ReadByte(id) || !stream.ReadInt64(tick) || !stream.ReadInt32(checksum) || !stream.ReadFloat(multiplier))
        return;
    Session.SpeedMultiplier = multiplier;
    if (tick <= Session.AllowedTick) return;
    Session.AllowedTick = tick;
    NoteHeartbeat(tick, checksum);
}

void ReceiveRollback(BitStream& stream, const MessageSender&) {
    uint8_t id = 0;
    int64_t key = 0;
    if (!stream.ReadByte(id) || !stream.ReadInt64(key)) return;
    // Who has heard more or less of the old host than the new one has can't go on from there.
    const bool fromNewHost = std::exchange(Session.newHostAwaited, false);
    if (fromNewHost && TickOfKey(key) != Session.AllowedTick) ResyncRequested = true;
    DropQueuedMessagesAfter(key);
    if (!fromNewHost) return;
    ForgetOffers();  // he sends his
    TellPauseChoices();
    AskNewHost();
}

void DecodeNothing(GameMessage&, BitStream&) {}

constexpr MessageKind HeartbeatKinds[] = {
    {.id = ID_TICK_HEARTBEAT, .name = "ID_TICK_HEARTBEAT", .flags = AuthorityMessage, .onClient = ReceiveHeartbeat},
    {.id = ID_ROLLBACK, .name = "ID_ROLLBACK", .flags = AuthorityMessage, .onClient = ReceiveRollback},
    {.id = ID_START_END_COUNTDOWN,
     .name = "ID_START_END_COUNTDOWN",
     .flags = AuthorityMessage,
     .decode = DecodeNothing,
     .apply = [](GameMessage&) { StartEndCountdown(); }},
};

}  // namespace

constexpr MessageFamily HeartbeatMessages = HeartbeatKinds;

void SendTickHeartbeat(int64_t tick, float speedMultiplier, int32_t checksum) {
    BitStream stream;
    stream.WriteByte(ID_TICK_HEARTBEAT);
    stream.WriteInt64(tick);
    stream.WriteUInt32(static_cast<uint32_t>(checksum));
    stream.WriteFloat(speedMultiplier);
    NoteHeartbeat(tick, checksum);
    BroadcastMessage(stream);
    if (headWorld) Session.AllowedTick = tick;
}

void SendRollback(TickKey key) {
    BitStream stream;
    stream.WriteByte(ID_ROLLBACK);
    stream.WriteInt64(key);
    BroadcastMessage(stream);
}

void StartEndCountdown() {
    WorldState& world = *GetCurrentWorld();
    world.EndGameCountdown = world.tick + CurrentMap->TimeToFinish;
}

void SendStartEndCountdown() {
    StartEndCountdown();
    BitStream stream;
    StartMessage(stream, ID_START_END_COUNTDOWN);
    BroadcastMessage(stream);
}
