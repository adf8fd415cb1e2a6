#include "net/messages/unit_settings.h"

#include <algorithm>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/messages/peer_forms.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/movement/motion.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

namespace {

void DecodeByte(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    uint8_t value = 0;
    stream.ReadByte(value);
    message.int0 = value;
}

void SendByte(GameMessageId id, const Unit& unit, uint8_t value, bool request) {
    BitStream stream;
    StartMessage(stream, id);
    stream.WriteUInt32(unit.UID);
    stream.WriteByte(value);
    DeliverMessage(stream, request);
}

// The panel may already ask for more than has been confirmed.
void ApplyPatrolEnabled(GameMessage& message) {
    Unit& unit = *message.unit;
    uint8_t old = unit.PatrolEnabledBitscale, now = static_cast<uint8_t>(message.int0);
    if (now & ~old)
        unit.RequestedPatrolBitscale |= now & ~old;
    else
        unit.RequestedPatrolBitscale &= static_cast<uint8_t>(now | ~old);
    unit.PatrolEnabledBitscale = now;
}

void HandlePatrolEnabledRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    auto patrols = static_cast<uint8_t>(message->int0);
    message->unit->PatrolEnabledBitscale = message->unit->RequestedPatrolBitscale = patrols;
    SendPatrolEnabled(*message->unit, patrols, false);
}

// ---- Patrol points: a request names one, the answer all ----

void DecodePatrolPoints(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    uint16_t count = 0;
    stream.ReadUInt16(count);
    for (int i = 0; i < count && !stream.Exhausted(); i++) {
        Vec3 vector{1, 0, 0};
        stream.ReadVec3(vector);
        message.patrolPoints.push_back({GlobePoint(vector)});
    }
}

void HandleUnitSetPatrolPointsRequest(BitStream& stream, const MessageSender&) {
    stream.SetReadPosition(72);
    uint32_t uid = 0;
    stream.ReadUInt32(uid);
    bool clear = stream.ReadBit();
    Vec3 vector{1, 0, 0};
    if (!clear) stream.ReadVec3(vector);
    Unit* unit = FindMessageUnit(uid, ID_UNIT_SET_PATROL_POINTS);
    if (!unit) return LogWarning("Unit not found in HandleUnitSetPatrolPointsRequest %d\n", static_cast<int>(uid));
    if (stream.Exhausted()) return;
    if (clear)
        unit->PatrolPoints.clear();
    else
        SetPatrolPointsFromOrders(*unit, vector);
    SendPatrolPoints(*unit, nullptr, false);
}

// ---- What the unit does by itself ----

void ApplyAutoState(GameMessage& message) {
    Unit& unit = *message.unit;
    const Unit* before = GetPatrolBase(unit, unit.Host);
    unit.AutoFlags = unit.RequestedAutoFlags = static_cast<uint8_t>(message.int0);
    KeepPatrolInPlace(unit, before, GetPatrolBase(unit, unit.Host));
}

void HandleAutoStateRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyAutoState(*message);
    SendAutoState(*message->unit, static_cast<uint8_t>(message->int0), false);
}

void ApplyUnitState(GameMessage& message) { message.unit->State = static_cast<uint8_t>(message.int0); }

void HandleUnitUpdateStateRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeUnitRequest(stream, sender, __func__);
    if (!message) return;
    ApplyUnitState(*message);
    SendUnitState(*message->unit, false);
}

// ---- Type and name ----

void DecodeChangeType(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    int32_t id = 0;
    stream.ReadInt32(id);
    message.unitType = FindUnitTypeById(id);
    if (!message.unitType || (message.unit && !CanTurnInto(*message.unit->Type, *message.unitType)))
        message.valid = false;
}

void ApplyChangeType(GameMessage& message) {
    Unit& unit = *message.unit;
    Happened.unitChangesType(unit, *message.unitType);
    ChangeType(unit, message.unitType);
}

void DecodeName(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    stream.ReadString(message.text);
    message.text = TakeLine(message.text, LongestPeerText);
}

void ApplyName(GameMessage& message) { message.unit->OwnName = message.text; }

void HandleUnitNameRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyName(*message);
    SendUnitName(*message->unit, false);
}

constexpr MessageKind UnitSettingKinds[] = {
    {.id = ID_UNIT_PATROL_ENABLED_STATE,
     .name = "ID_UNIT_PATROL_ENABLED_STATE",
     .decode = DecodeByte,
     .apply = ApplyPatrolEnabled,
     .onHost = HandlePatrolEnabledRequest,
     .speaker = OwnerOfFirstUnit},
    {.id = ID_UNIT_SET_AUTO_STATE,
     .name = "ID_UNIT_SET_AUTO_STATE",
     .decode = DecodeByte,
     .apply = ApplyAutoState,
     .onHost = HandleAutoStateRequest,
     .speaker = OwnerOfFirstUnit},
    {.id = ID_UNIT_UPDATE_STATE,
     .name = "ID_UNIT_UPDATE_STATE",
     .flags = BlockingMessage,
     .decode = DecodeByte,
     .apply = ApplyUnitState,
     .onHost = HandleUnitUpdateStateRequest,
     .speaker = OwnerOfFirstUnit},
    {.id = ID_UNIT_SET_PATROL_POINTS,
     .name = "ID_UNIT_SET_PATROL_POINTS",
     .decode = DecodePatrolPoints,
     .apply = [](GameMessage& message) { message.unit->PatrolPoints = std::move(message.patrolPoints); },
     .onHost = HandleUnitSetPatrolPointsRequest,
     .speaker = OwnerOfFirstUnit},
    {.id = ID_UNIT_CHANGE_TYPE,
     .name = "ID_UNIT_CHANGE_TYPE",
     .flags = AuthorityMessage,
     .decode = DecodeChangeType,
     .apply = ApplyChangeType},
    {.id = ID_UNIT_SET_NAME,
     .name = "ID_UNIT_SET_NAME",
     .decode = DecodeName,
     .apply = ApplyName,
     .onHost = HandleUnitNameRequest,
     .speaker = OwnerOfFirstUnit},
};

bool IsRequest() { return !GetCurrentWorld()->isHead; }

}  // namespace

constexpr MessageFamily UnitSettingMessages = UnitSettingKinds;

void RequestPatrolEnabled(Unit& unit, uint8_t patrols) {
    if (DefersUnitCommands()) {
        DeferredUnitCommand command;
        command.unit = &unit;
        command.code = DeferredUnitCommand::ChangePatrols;
        command.flag = patrols;
        AddDeferredCommand(std::move(command));
        return;
    }
    SendPatrolEnabled(unit, patrols, IsRequest());
}

void RequestPatrolPoints(Unit& unit, const GlobePoint* point) { SendPatrolPoints(unit, point, IsRequest()); }
void RequestAutoState(Unit& unit, uint8_t flags) { SendAutoState(unit, flags, IsRequest()); }
void RequestStateUpdate(Unit& unit) { SendUnitState(unit, IsRequest()); }
void RequestSetName(Unit& unit) { SendUnitName(unit, IsRequest()); }

void SendPatrolEnabled(Unit& unit, uint8_t patrols, bool request) {
    SendByte(ID_UNIT_PATROL_ENABLED_STATE, unit, patrols, request);
}
void SendAutoState(Unit& unit, uint8_t flags, bool request) { SendByte(ID_UNIT_SET_AUTO_STATE, unit, flags, request); }
void SendUnitState(Unit& unit, bool request) { SendByte(ID_UNIT_UPDATE_STATE, unit, unit.State, request); }

void SendPatrolPoints(Unit& unit, const GlobePoint* point, bool request) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_SET_PATROL_POINTS);
    stream.WriteUInt32(unit.UID);
    if (request) {
        stream.WriteBit(!point);
        if (point) stream.WriteVec3(point->vector);
    } else {
        size_t count = std::min<size_t>(unit.PatrolPoints.size(), UINT16_MAX);
        stream.WriteUInt16(static_cast<uint16_t>(count));
        for (size_t i = 0; i < count; i++) stream.WriteVec3(unit.PatrolPoints[i].point.vector);
    }
    DeliverMessage(stream, request);
}

void SendUnitChangeType(Unit& unit) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_CHANGE_TYPE);
    stream.WriteUInt32(unit.UID);
    stream.WriteUInt32(static_cast<uint32_t>(unit.Type->Id));
    BroadcastMessage(stream);
}

void SendUnitName(Unit& unit, bool request) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_SET_NAME);
    stream.WriteUInt32(unit.UID);
    stream.WriteString(unit.OwnName.c_str());
    DeliverMessage(stream, request);
}
