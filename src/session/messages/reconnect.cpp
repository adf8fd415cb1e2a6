#include "net/messages/reconnect.h"

#include <algorithm>
#include <cmath>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "session/simulation_thread.h"
#include "session/worlds.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"
#include "units/movement/motion.h"

namespace {

bool CanMove(const Unit& unit) {
    return IsSatellite(unit) || unit.Type->Speed > 0 ||
           GetProjectedValue(*unit.Type, DisassembleTimeProperty, unit.Owner) > 0;
}

// Which parts of a unit's record follow.
struct RecordParts {
    bool targetHeading = false, noRoute = false, tilt = false, satellite = false;
};

void WriteRecord(Unit& unit, BitStream& stream) {
    RecordParts parts{.targetHeading = !IsSameDirection(unit.HeadingNormal, unit.TargetHeadingNormal),
                      .noRoute = !unit.Route || unit.Route->steps.empty(),
                      .tilt = unit.Tilt != 0,
                      .satellite = IsSatellite(unit)};
    stream.WriteUInt32(unit.UID);
    stream.WriteVec3(unit.HeadingNormal);
    for (bool part : {parts.targetHeading, parts.noRoute, parts.tilt, parts.satellite}) stream.WriteBit(part);
    if (parts.targetHeading) stream.WriteVec3(unit.TargetHeadingNormal);
    if (parts.tilt) stream.WriteFloat(unit.Tilt);
    if (parts.satellite) {
        stream.WriteFloat(unit.SatelliteTraverseProgress);
        stream.WriteVec3(unit.SatelliteTraverseVector);
    }
    if (parts.noRoute) {
        // Every copy of the unit gets a route that begins here.
        if (!unit.Route) unit.Route = std::make_unique<Route>();
        unit.Route->ResetToPoint(unit.Position);
        stream.WriteVec3(unit.Position.vector);
        stream.WriteBit(unit.Position.height != 0);
        if (unit.Position.height != 0) stream.WriteFloat(unit.Position.height);
    } else {
        unit.Route->WriteBits(stream);
    }
    bool usedRange = unit.Type->Range > 0 && unit.RangeLeft != GetRangeForUnit(*unit.Type, unit);
    stream.WriteBit(usedRange);
    if (usedRange) stream.WriteFloat(unit.RangeLeft);
}

UnitStateRecord ReadRecord(uint32_t uid, BitStream& stream) {
    UnitStateRecord record;
    RecordParts parts;
    record.UID = uid;
    stream.ReadVec3(record.heading);
    for (bool* part : {&parts.targetHeading, &parts.noRoute, &parts.tilt, &parts.satellite}) *part = stream.ReadBit();
    record.targetHeading = record.heading;
    if (parts.targetHeading) stream.ReadVec3(record.targetHeading);
    if (parts.tilt) stream.ReadFloat(record.tilt);
    if (parts.satellite) {
        stream.ReadFloat(record.satelliteProgress);
        stream.ReadVec3(record.satelliteVector);
    }
    if (parts.noRoute) {
        Vec3 position{1, 0, 0};
        stream.ReadVec3(position);
        GlobePoint point(position);
        if (stream.ReadBit()) stream.ReadFloat(point.height);
        record.route.ResetToPoint(point);
    } else {
        record.route.ReadBits(stream);
    }
    if (stream.ReadBit()) stream.ReadFloat(record.rangeLeft);
    return record;
}

constexpr uint32_t EndOfRecords = UINT32_MAX;

void DecodeFullSync(GameMessage& message, BitStream& stream) {
    uint32_t uid = 0;
    while (stream.ReadUInt32(uid) && uid != EndOfRecords) message.unitSyncRecords.push_back(ReadRecord(uid, stream));
}

void ApplyFullSync(GameMessage& message) {
    WorldState& world = *GetCurrentWorld();
    world.tick = TickOfKey(message.stamp) - world.tickInProgress;
    ApplyUnitStateRecords(world, message.unitSyncRecords);
    Session.DesyncCount = 0;
    Session.FullSyncRequested = false;
}

void QueueFullSync(BitStream& stream, const MessageSender&) {
    QueueGameMessage(stream);
    Session.DesyncCount = 0;
}

void AddFullSyncRequest(uint64_t steamId) {
    auto& waiting = Session.fullSyncRequests;
    if (std::ranges::find(waiting, steamId) == waiting.end()) waiting.push_back(steamId);
}

// Whoever asks gets the answer, whatever id the message names.
void HandleFullSyncRequest(BitStream&, const MessageSender& sender) {
    LogWarning("Resynchronisation of %s\n", GetPeerName(sender.steamId).c_str());
    AddFullSyncRequest(sender.steamId);
}

constexpr MessageKind ReconnectKinds[] = {
    {.id = ID_FULL_SYNC_REQUEST,
     .name = "ID_FULL_SYNC_REQUEST",
     .flags = MemberMessage,
     .onHost = HandleFullSyncRequest},
    {.id = ID_FULL_SYNC,
     .name = "ID_FULL_SYNC",
     .flags = AuthorityMessage,
     .decode = DecodeFullSync,
     .apply = ApplyFullSync,
     .onClient = QueueFullSync},
};

}  // namespace

constexpr MessageFamily ReconnectMessages = ReconnectKinds;

void RequestFullSync() {
    if (Session.FullSyncRequested) return;
    LogWarning("Resynchronisation at tick %lld: the units have drifted\n",
               static_cast<long long>(referenceWorld->tick));
    if (Session.isHost) return AddFullSyncRequest(Session.hostSteamId);
    Session.FullSyncRequested = true;
    BitStream stream;
    stream.WriteByte(ID_FULL_SYNC_REQUEST);
    stream.WriteInt64(static_cast<int64_t>(GetOwnSteamId()));
    SendToHost(stream);
}

void WriteUnitSync(BitStream& stream) {
    StartMessage(stream, ID_FULL_SYNC);
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (CanMove(*node.unit)) WriteRecord(*node.unit, stream);
    stream.WriteUInt32(EndOfRecords);
}

void SendUnitSyncToPeer(uint64_t steamId) {
    BitStream stream;
    WriteUnitSync(stream);
    SendToPeer(steamId, stream);
}
