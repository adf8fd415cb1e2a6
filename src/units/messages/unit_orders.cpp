#include "net/messages/unit_orders.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/snapshot_version.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/movement/motion.h"
#include "units/orders/forms.h"
#include "units/orders/new_orders.h"
#include "units/stand_ins.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

constexpr size_t MostOrders = 255;  // their number takes one byte
constexpr int64_t MostAttackAge = 4000;

// ---- Orders ----

void WriteOrders(const Unit& unit, BitStream& stream) {
    size_t count = std::min(unit.CurrentOrder.size(), MostOrders);
    stream.WriteByte(static_cast<uint8_t>(count));
    for (auto order = unit.CurrentOrder.begin(); count > 0; ++order, --count) WriteOrderBits(*order, stream);
}

OrderList ReadOrders(BitStream& stream, int64_t tick, bool resolve) {
    OrderList orders;
    uint8_t count = 0;
    stream.ReadByte(count);
    for (int i = 0; i < count && !stream.Exhausted(); i++)
        orders.push_back(ReadOrderBits(stream, nullptr, tick, resolve));
    return orders;
}

// ---- Movement state ----

enum MovementFlag : uint8_t {
    StateBits = 15,
    KeepsHeading = 16,  // the wanted heading is the current one
    StandsStill = 32,   // a place instead of a route
    WasAttacked = 64,
    HasOrders = 128,
};

struct MovementState {
    uint8_t state = 0;
    Vec3 heading{0, 0, 1}, targetHeading{0, 0, 1};
    GlobePoint position;
    Route route;
    struct Attack {
        uint32_t uid;
        int64_t tick;
    };
    std::vector<Attack> attacks;
    OrderList orders;
    float rangeLeft = 0, attackReadiness = 0;
    float satelliteProgress = 0;
    Vec3 satelliteVector{0, 0, 1};
};

bool HasRange(const Unit& unit) { return unit.Type->Range > 0; }
bool HasAttackDelay(const Unit& unit) { return GetAttackDelayForUnit(*unit.Type, unit) > 0; }
bool HasRoute(const Unit& unit) { return unit.Route && !unit.Route->steps.empty() && unit.Route->total > 0; }

void WritePlace(const GlobePoint& point, BitStream& stream) {
    stream.WriteVec3(point.vector);
    stream.WriteBit(point.height != 0);
    if (point.height != 0) stream.WriteFloat(point.height);
}

GlobePoint ReadPlace(BitStream& stream, uint8_t flags) {
    Vec3 vector{1, 0, 0};
    stream.ReadVec3(vector);
    GlobePoint point(vector);
    if (AbsentSnapshotFields[SnapshotFourStateBits] ? (flags & 8) != 0 : stream.ReadBit())
        stream.ReadFloat(point.height);
    return point;
}

// `unit` tells what the record holds at its end; an unknown one ends it early.
MovementState ReadMovement(BitStream& stream, const Unit* unit, int64_t tick, bool resolve) {
    MovementState movement;
    uint8_t flags = 0;
    stream.ReadByte(flags);
    movement.state = flags & (AbsentSnapshotFields[SnapshotFourStateBits] ? 7 : StateBits);
    if (flags & WasAttacked) {
        uint16_t count = 0;
        stream.ReadUInt16(count);
        for (int i = 0; i < count && !stream.Exhausted(); i++) {
            uint32_t uid = 0;
            uint16_t age = 0;
            if (stream.ReadUInt32(uid) && stream.ReadUInt16(age)) movement.attacks.push_back({uid, tick - age});
        }
    }
    if (flags & HasOrders) movement.orders = ReadOrders(stream, tick, resolve);
    if (flags & StandsStill) {
        movement.position = ReadPlace(stream, flags);
        movement.route.ResetToPoint(movement.position);
    } else {
        movement.route.ReadBits(stream);
        movement.position = movement.route.start;
    }
    stream.ReadVec3(movement.heading);
    movement.targetHeading = movement.heading;
    if (!(flags & KeepsHeading)) stream.ReadVec3(movement.targetHeading);
    if (!unit || !unit->Type) return movement;
    if (HasRange(*unit)) stream.ReadFloat(movement.rangeLeft);
    if (HasAttackDelay(*unit)) stream.ReadFloat(movement.attackReadiness);
    if (IsSatellite(*unit)) {
        stream.ReadFloat(movement.satelliteProgress);
        stream.ReadVec3(movement.satelliteVector);
    }
    return movement;
}

// The type that the unit has when the message counts may be another one than now, and tells which of the two numbers
// there are. When there is one it is read as both.
void ReadEnd(MovementState& movement, BitStream& stream, bool ofSatellite) {
    constexpr size_t FloatBits = 32, SatelliteFloats = 4;
    const size_t numbers = stream.BitsLeft() / FloatBits - (ofSatellite ? SatelliteFloats : 0);
    if (numbers > 0) stream.ReadFloat(movement.rangeLeft);
    movement.attackReadiness = movement.rangeLeft;
    if (numbers > 1) stream.ReadFloat(movement.attackReadiness);
    if (!ofSatellite) return;
    stream.ReadFloat(movement.satelliteProgress);
    stream.ReadVec3(movement.satelliteVector);
}

// ---- Messages ----

uint32_t ReadUid(BitStream& stream) {
    uint32_t uid = 0;
    stream.ReadUInt32(uid);
    return uid;
}

// Without its unit a message can't be followed: the worlds have drifted apart.
bool HasUnit(const GameMessage& message, const char* name) {
    if (message.unit) return true;
    LogWarning("%s - unit not found!\n", name);
    ResyncRequested = true;
    return false;
}

void PlaceUnit(Unit& unit, const GameMessage& message) {
    unit.Position = message.point;
    unit.HeadingNormal = message.vec;
    unit.TargetHeadingNormal = message.vec2;
    ResetPlaceCache(unit);
}

void DecodePath(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    message.path = std::make_unique<Route>();
    message.path->ReadBits(stream);
}

void ApplyPath(GameMessage& message) {
    if (HasUnit(message, "ID_UNIT_SET_PATH")) message.unit->Route = std::move(message.path);
}

void DecodeOrder(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    message.int0 = stream.ReadBit();
    message.orders = ReadOrders(stream, TickOfKey(message.stamp), true);
    if (!message.unit || IsSatellite(*message.unit)) return;
    Vec3 position{1, 0, 0};
    stream.ReadVec3(position);
    message.point.SetFromVector(position);
    stream.ReadFloat(message.point.height);
    stream.ReadVec3(message.vec);
    stream.ReadVec3(message.vec2);
}

void ApplyOrder(GameMessage& message) {
    if (!HasUnit(message, "ID_UNIT_SET_ORDER")) return;
    Unit& unit = *message.unit;
    unit.PendingOrders.reset();
    if (!IsSatellite(unit)) PlaceUnit(unit, message);
    unit.CurrentOrder = std::move(message.orders);
    if (unit.Route) unit.Route->ResetToPoint(unit.Position);
    unit.QueuedRoutes.clear();
    if (message.int0) unit.LastAttacked.clear();
}

bool HoldOrdersToRules(GameMessage& message, int) {
    HoldToRules(*message.unit, message.orders);
    return true;
}

// Where the unit stands is for the head world to say.
void HandleUnitOrderRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeUnitRequest(stream, sender, __func__);
    if (!message) return;
    Unit& unit = *message->unit;
    DropDoneOrders(unit, message->orders, TickOfKey(message->stamp));
    unit.CurrentOrder = std::move(message->orders);
    if (unit.Route) unit.Route->ResetToPoint(unit.Position);
    if (message->int0) unit.LastAttacked.clear();
    SendUnitOrder(unit, false, message->int0 != 0);
}

void DecodePathAndOrder(GameMessage& message, BitStream& stream) {
    ReadMovementState(message, stream, true, TickOfKey(message.stamp));
}

void ApplyPathAndOrder(GameMessage& message) {
    if (!HasUnit(message, "ID_UNIT_SET_PATH_AND_ORDER")) return;
    Unit& unit = *message.unit;
    PlaceUnit(unit, message);
    unit.Route = std::move(message.path);
    unit.QueuedRoutes.clear();
    if (unit.BBez && HasRoute(unit)) PlaceOnFlightCurve(unit);  // its route tells where it began
    if (IsSatellite(unit)) {
        unit.SatelliteTraverseProgress = message.point2.height;
        unit.SatelliteTraverseVector = message.point2.vector;
    }
    unit.LastAttacked = std::move(message.unitRefs);
    unit.PendingOrders.reset();
    unit.CurrentOrder = std::move(message.orders);
    if (HasRange(unit)) unit.RangeLeft = message.real1;
    if (HasAttackDelay(unit)) unit.AttackReadiness = message.real0;
    unit.State = static_cast<uint8_t>(message.int0);
}

constexpr MessageKind UnitOrderKinds[] = {
    {.id = ID_UNIT_SET_PATH,
     .name = "ID_UNIT_SET_PATH",
     .flags = AuthorityMessage,
     .decode = DecodePath,
     .apply = ApplyPath},
    {.id = ID_UNIT_SET_ORDER,
     .name = "ID_UNIT_SET_ORDER",
     .flags = BlockingMessage,
     .decode = DecodeOrder,
     .apply = ApplyOrder,
     .onHost = HandleUnitOrderRequest,
     .speaker = OwnerOfFirstUnit,
     .allows = HoldOrdersToRules},
    {.id = ID_UNIT_SET_PATH_AND_ORDER,
     .name = "ID_UNIT_SET_PATH_AND_ORDER",
     .flags = AuthorityMessage,
     .decode = DecodePathAndOrder,
     .apply = ApplyPathAndOrder},
};

}  // namespace

constexpr MessageFamily UnitOrderMessages = UnitOrderKinds;

void WriteMovementState(Unit& unit, BitStream& stream, bool withRangeLeft, bool withAttackReadiness, bool withUid) {
    int64_t tick = GetCurrentWorld()->tick;
    bool keepsHeading = IsSameDirection(unit.HeadingNormal, unit.TargetHeadingNormal), moves = HasRoute(unit);
    if (withUid) stream.WriteUInt32(unit.UID);
    stream.WriteByte(static_cast<uint8_t>((unit.State & StateBits) | (keepsHeading ? KeepsHeading : 0) |
                                          (moves ? 0 : StandsStill) | (unit.LastAttacked.empty() ? 0 : WasAttacked) |
                                          (unit.CurrentOrder.empty() ? 0 : HasOrders)));
    if (!unit.LastAttacked.empty()) {
        size_t count = std::min<size_t>(unit.LastAttacked.size(), UINT16_MAX);
        stream.WriteUInt16(static_cast<uint16_t>(count));
        for (size_t i = 0; i < count; i++) {
            UnitRefNode& attack = unit.LastAttacked[i];
            attack.value = std::max(attack.value, tick - MostAttackAge);
            stream.WriteUInt32(GetUnitUIDOrZero(attack.unit));
            stream.WriteUInt16(static_cast<uint16_t>(std::max<int64_t>(0, tick - attack.value)));
        }
    }
    if (!unit.CurrentOrder.empty()) WriteOrders(unit, stream);
    if (moves) {
        unit.Route->WriteBits(stream);
    } else {
        // Every copy of the unit gets a route that begins here.
        if (!unit.Route) unit.Route = std::make_unique<Route>();
        unit.Route->ResetToPoint(unit.Position);
        WritePlace(unit.Position, stream);
    }
    stream.WriteVec3(unit.HeadingNormal);
    if (!keepsHeading) stream.WriteVec3(unit.TargetHeadingNormal);
    if (withRangeLeft) stream.WriteFloat(unit.RangeLeft);
    if (withAttackReadiness) stream.WriteFloat(unit.AttackReadiness);
    if (IsSatellite(unit)) {
        stream.WriteFloat(unit.SatelliteTraverseProgress);
        stream.WriteVec3(unit.SatelliteTraverseVector);
    }
}

void ReadMovementState(Unit& unit, BitStream& stream, bool withUid, int64_t tick) {
    if (withUid) stream.ReadUInt32(unit.UID);
    MovementState movement = ReadMovement(stream, &unit, tick, false);
    unit.State = movement.state;
    unit.LastAttacked.clear();
    for (const MovementState::Attack& attack : movement.attacks)
        unit.LastAttacked.push_back({.unit = nullptr, .value = attack.tick, .uid = attack.uid});
    unit.CurrentOrder = std::move(movement.orders);
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    *unit.Route = std::move(movement.route);
    unit.Position = movement.position;
    ResetPlaceCache(unit);
    unit.HeadingNormal = movement.heading;
    unit.TargetHeadingNormal = movement.targetHeading;
    if (HasRange(unit)) unit.RangeLeft = movement.rangeLeft;
    if (HasAttackDelay(unit)) unit.AttackReadiness = movement.attackReadiness;
    if (!IsSatellite(unit)) return;
    unit.SatelliteTraverseProgress = movement.satelliteProgress;
    unit.SatelliteTraverseVector = movement.satelliteVector;
}

void ReadMovementState(GameMessage& message, BitStream& stream, bool withUid, int64_t tick) {
    if (withUid) message.unit = FindUnitOrStandIn(ReadUid(stream), !InHeadWorld());  // which knows every unit
    MovementState movement = ReadMovement(stream, nullptr, tick, true);
    ReadEnd(movement, stream, message.unit && IsSatellite(*message.unit));
    message.int0 = movement.state;
    for (const MovementState::Attack& attack : movement.attacks)
        if (Unit* attacker = FindUnitByUID(attack.uid))
            message.unitRefs.push_back({.unit = attacker, .value = attack.tick, .uid = 0});
    message.orders = std::move(movement.orders);
    message.path = std::make_unique<Route>(std::move(movement.route));
    message.point = movement.position;
    message.point2.height = movement.satelliteProgress;
    message.point2.vector = movement.satelliteVector;
    message.vec = movement.heading;
    message.vec2 = movement.targetHeading;
    message.real1 = movement.rangeLeft;
    message.real0 = movement.attackReadiness;
}

void RequestUnitOrder(Unit& unit, bool forgetLastAttacked) {
    if (DefersUnitCommands()) {
        AddDeferredCommand({.unit = &unit,
                            .orders = {},
                            .code = DeferredUnitCommand::RequestOrders,
                            .flag = forgetLastAttacked ? uint8_t(1) : uint8_t(0)});
        return;
    }
    const WorldState& world = *GetCurrentWorld();
    if (!world.isHead) {
        unit.PendingOrders = CloneOrderChain(unit.CurrentOrder);
        SendUnitOrder(unit, true, forgetLastAttacked);
    } else if (world.tickInProgress) {
        unit.NotifyFlags |= NotifyOrders;  // sent after the unit's step
    } else {
        SendUnitOrder(unit, false, forgetLastAttacked);
    }
}

void SendUnitOrder(Unit& unit, bool request, bool forgetLastAttacked) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_SET_ORDER);
    stream.WriteUInt32(unit.UID);
    stream.WriteBit(forgetLastAttacked);
    WriteOrders(unit, stream);
    if (!IsSatellite(unit)) {
        stream.WriteVec3(unit.Position.vector);
        stream.WriteFloat(unit.Position.height);
        stream.WriteVec3(unit.HeadingNormal);
        stream.WriteVec3(unit.TargetHeadingNormal);
    }
    DeliverMessage(stream, request);
}

void SendUnitPathAndOrders(Unit& unit) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_SET_PATH_AND_ORDER);
    WriteMovementState(unit, stream, HasRange(unit), HasAttackDelay(unit), true);
    BroadcastMessage(stream);
}

void SendUnitPath(Unit& unit) {
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    if (unit.Route->steps.empty()) unit.Route->ResetToPoint(unit.Position);
    BitStream stream;
    StartMessage(stream, ID_UNIT_SET_PATH);
    stream.WriteUInt32(unit.UID);
    unit.Route->WriteBits(stream);
    BroadcastMessage(stream);
}
