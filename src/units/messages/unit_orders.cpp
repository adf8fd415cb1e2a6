/*
 * Keeps the orders, routes and movement of units alike in the players' programs, with one message
 * for the route, one for orders and one for the full state. RequestUnitOrder asks or tells; for a
 * request, UnitOrders::Answer prunes the orders in the head world and tells the result, which
 * Apply takes over. The full state is written by WriteMovementState and read by ReadMovement,
 * which must agree field by field, led by one byte of flags. UnitPathAndOrders first makes the
 * writer's own unit equal to what readers will get. ReadMovementState uses the same record for a
 * unit whose type is already known.
 */
#include "net/messages/unit_orders.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/snapshot_version.h"
#include "state/units/guest_changes.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/deferred_commands.h"
#include "units/movement/motion.h"
#include "units/orders/forms.h"
#include "units/orders/new_orders.h"
#include "units/stand_ins.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

constexpr size_t MostOrders = 255;  // their number takes one byte
// In ticks. Older attacks are sent as this old, which fits the 16 bits of an age: one from 10000
// ticks ago is read as 4000 ticks old.
constexpr int64_t MostAttackAge = 4000;

// ---- Orders ----

void WriteOrders(const OrderList& orders, BitStream& stream) {
    // The rest is cut off. Without this, 300 orders would be announced as 44 after the cast while
    // 300 were written, and the reader would take the remaining ones for the next field.
    size_t count = std::min(orders.size(), MostOrders);
    stream.WriteByte(static_cast<uint8_t>(count));
    for (auto order = orders.begin(); count > 0; ++order, --count) WriteOrderBits(*order, stream);
}

OrderList ReadOrders(BitStream& stream, int64_t tick, bool resolve) {
    OrderList orders;
    // Stays 0 if the read fails, which gives an empty list; the loop also stops when the stream
    // runs out before the announced count.
    uint8_t count = 0;
    stream.ReadByte(count);
    for (int i = 0; i < count && !stream.Exhausted(); i++)
        orders.push_back(ReadOrderBits(stream, nullptr, tick, resolve));
    return orders;
}

// ---- Movement state ----

enum MovementFlag : uint8_t {
    // The low four bits hold the state, the upper four are flags, so the byte is full. State 3
    // with the heading kept and orders present is 3 + 16 + 128 = 147.
    StateBits = 15,
    KeepsHeading = 16,  // the wanted heading is the current one
    StandsStill = 32,   // a place instead of a route
    WasAttacked = 64,
    HasOrders = 128,
};

// Collects a whole record before any unit is touched. Parts that the record leaves out keep the
// defaults given here, so a direction that isn't sent is still a unit vector.
struct MovementState {
    uint8_t state = 0;
    Vec3 heading{0, 0, 1}, targetHeading{0, 0, 1};
    GlobePoint position;
    Route route;
    struct Attack {
        uint32_t uid;
        // The absolute tick, worked out from the age that is sent.
        int64_t tick;
    };
    std::vector<Attack> attacks;
    OrderList orders;
    float rangeLeft = 0, attackReadiness = 0;
    float satelliteProgress = 0;
    Vec3 satelliteVector{0, 0, 1};
};

// This and HasAttackDelay decide whether a number is in the record at all. Writer and reader must
// come to the same answer, or everything after it is read from the wrong bits.
bool HasRange(const Unit& unit) { return unit.Type->Range > 0; }
bool HasAttackDelay(const Unit& unit) { return GetAttackDelayForUnit(*unit.Type, unit) > 0; }
// A route with steps but a total of 0 counts as none, and the unit is then sent as standing still.
bool HasRoute(const Unit& unit) { return unit.Route && !unit.Route->steps.empty() && unit.Route->total > 0; }

// True when the unit already faces the wanted way; one vector is then sent for both.
bool HasTurned(const Unit& unit) { return IsSameDirection(unit.HeadingNormal, unit.TargetHeadingNormal); }

// What a message leaves out its readers work out. Whoever writes one goes on with the same, or the worlds would differ
// by a rounding, and soon by more.
void GoOnAsRead(Unit& unit) {
    Route& route = UseRoute(unit);
    // Summed anew from the steps. It must come before HasRoute below, which looks at the total.
    route.total = 0;
    for (const RouteStep& step : route.steps) route.total += step.arc.angle;
    // The reader resets the route to the place as well when StandsStill is set.
    if (!HasRoute(unit)) route.ResetToPoint(unit.Position);
    route.end.UpdateMapCoords();
    // The two may differ slightly and still count as the same direction. Readers copy the heading
    // into the target, so the writer does too.
    if (HasTurned(unit)) unit.TargetHeadingNormal = unit.HeadingNormal;
    for (UnitOrder& order : unit.CurrentOrder) order.point.UpdateMapCoords();
}

void WritePlace(const GlobePoint& point, BitStream& stream) {
    stream.WriteVec3(point.vector);
    // A height of 0 costs one bit instead of a float.
    stream.WriteBit(point.height != 0);
    if (point.height != 0) stream.WriteFloat(point.height);
}

GlobePoint ReadPlace(BitStream& stream, uint8_t flags) {
    Vec3 vector{1, 0, 0};
    stream.ReadVec3(vector);
    GlobePoint point(vector);
    // Snapshots without the fourth state bit use bit 8 of the flags to say that a height follows,
    // and have no bit for it in the stream. There a byte of 43 = 32 + 8 + 3 means state 3,
    // standing still, with a height.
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
            // Turns the age back into a tick: 300 read at tick 5000 gives 4700. An entry cut off
            // halfway is left out.
            if (stream.ReadUInt32(uid) && stream.ReadUInt16(age)) movement.attacks.push_back({uid, tick - age});
        }
    }
    if (flags & HasOrders) movement.orders = ReadOrders(stream, tick, resolve);
    if (flags & StandsStill) {
        movement.position = ReadPlace(stream, flags);
        movement.route.ResetToPoint(movement.position);
    } else {
        movement.route.ReadBits(stream);
        // A moving unit's place isn't in the record; the start of its route stands for it.
        movement.position = movement.route.start;
    }
    stream.ReadVec3(movement.heading);
    movement.targetHeading = movement.heading;
    if (!(flags & KeepsHeading)) stream.ReadVec3(movement.targetHeading);
    // What follows depends on the unit's type. UnitPathAndOrders passes no unit and lets ReadEnd
    // work out the rest from the bits that are left.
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
    // Counts whole floats to the end of the stream, so nothing may follow this record in its
    // message; up to 31 odd bits vanish in the division. A satellite's last four are its progress
    // and vector: 160 bits are 5 floats, which leaves 1 number.
    const size_t numbers = stream.BitsLeft() / FloatBits - (ofSatellite ? SatelliteFloats : 0);
    if (numbers > 0) stream.ReadFloat(movement.rangeLeft);
    movement.attackReadiness = movement.rangeLeft;
    if (numbers > 1) stream.ReadFloat(movement.attackReadiness);
    if (!ofSatellite) return;
    stream.ReadFloat(movement.satelliteProgress);
    stream.ReadVec3(movement.satelliteVector);
}

// The host has his word. What the player has asked for since the request that it answers stands all the same: his next
// order joins it.
void TakeOrders(Unit& unit, OrderList& orders) {
    if (unit.PendingOrders && unit.Owner == LocalPlayer && IsAnswerAwaited(UnitOrders::Id, unit))
        DropEndedOrders(*unit.PendingOrders, unit.CurrentOrder, orders);
    else
        unit.PendingOrders.reset();
    unit.CurrentOrder = std::move(orders);
    if (!unit.OnMap) NoteGuestChange();
}

// Whoever asked may still have seen a leader who is gone: the unit goes on with the one whom it follows now, or leads.
void FollowNewLeader(const Unit& unit, OrderList& orders) {
    // The present leader comes from the unit's own orders, so call this before they are
    // overwritten.
    const UnitOrder* follow = FindOrderOfKind(unit, otFollow);
    orders.remove_if([&](UnitOrder& order) {
        // Other orders, and follow orders without a target or with an operational one, stay as
        // they are. A lost leader is replaced by the present one, or the order is removed if the
        // unit follows nobody.
        if (order.kind != otFollow || !order.target || IsOperational(*order.target)) return false;
        order.target = follow ? follow->target : nullptr;
        return !follow;
    });
}

constexpr MessageKind UnitOrderKinds[] = {
    MessageRow<UnitPath>("ID_UNIT_SET_PATH", AuthorityMessage),
    MessageRow<UnitOrders>("ID_UNIT_SET_ORDER", BlockingMessage),
    MessageRow<UnitPathAndOrders>("ID_UNIT_SET_PATH_AND_ORDER", AuthorityMessage),
};

}  // namespace

constexpr MessageFamily UnitOrderMessages = UnitOrderKinds;

void WriteMovementState(const Unit& unit, BitStream& stream, bool withRangeLeft, bool withAttackReadiness,
                        bool withUid) {
    int64_t tick = GetCurrentWorld()->tick;
    // Worked out once, because the flags and the parts written further down must agree.
    bool keepsHeading = HasTurned(unit), moves = HasRoute(unit);
    if (withUid) stream.WriteUInt32(unit.UID);
    stream.WriteByte(static_cast<uint8_t>((unit.State & StateBits) | (keepsHeading ? KeepsHeading : 0) |
                                          (moves ? 0 : StandsStill) | (unit.LastAttacked.empty() ? 0 : WasAttacked) |
                                          (unit.CurrentOrder.empty() ? 0 : HasOrders)));
    if (!unit.LastAttacked.empty()) {
        size_t count = std::min<size_t>(unit.LastAttacked.size(), UINT16_MAX);
        stream.WriteUInt16(static_cast<uint16_t>(count));
        for (size_t i = 0; i < count; i++) {
            const UnitRefNode& attack = unit.LastAttacked[i];
            // An attacker that is gone is written as UID 0.
            stream.WriteUInt32(GetUnitUIDOrZero(attack.unit));
            // The clamp also turns an attack dated after this tick into age 0 instead of letting
            // it wrap to a large number.
            stream.WriteUInt16(static_cast<uint16_t>(std::clamp<int64_t>(tick - attack.value, 0, MostAttackAge)));
        }
    }
    if (!unit.CurrentOrder.empty()) WriteOrders(unit.CurrentOrder, stream);
    if (moves)
        unit.Route->WriteBits(stream);
    else
        WritePlace(unit.Position, stream);
    stream.WriteVec3(unit.HeadingNormal);
    if (!keepsHeading) stream.WriteVec3(unit.TargetHeadingNormal);
    // The caller's choice must match what the reader derives from the type; UnitPathAndOrders
    // passes HasRange and HasAttackDelay for that reason.
    if (withRangeLeft) stream.WriteFloat(unit.RangeLeft);
    if (withAttackReadiness) stream.WriteFloat(unit.AttackReadiness);
    if (IsSatellite(unit)) {
        stream.WriteFloat(unit.SatelliteTraverseProgress);
        stream.WriteVec3(unit.SatelliteTraverseVector);
    }
}

void ReadMovementState(Unit& unit, BitStream& stream, bool withUid, int64_t tick) {
    if (withUid) stream.ReadUInt32(unit.UID);
    // The unit's type must be set by now, as it tells which numbers end the record. With resolve
    // false, orders are read without looking up their units.
    MovementState movement = ReadMovement(stream, &unit, tick, false);
    unit.State = movement.state;
    unit.LastAttacked.clear();
    // The attacker stays a bare UID with a null unit; nothing is looked up here.
    for (const MovementState::Attack& attack : movement.attacks)
        unit.LastAttacked.push_back({.unit = nullptr, .value = int32_t(attack.tick), .uid = attack.uid});
    unit.CurrentOrder = std::move(movement.orders);
    if (!unit.OnMap) NoteGuestChange();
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

// ---- The route alone ----

void UnitPath::Form(MessageForm& form) {
    form(unit);
    // Route must exist when writing; SendUnitPath creates one where there is none.
    if (form.Writing()) return unit->Route->WriteBits(form.Stream());
    route = std::make_unique<Route>();
    route->ReadBits(form.Stream());
}

// The route is moved out, so a message can be applied once.
void UnitPath::Apply() { unit->Route = std::move(route); }

void SendUnitPath(Unit& unit) {
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    // A unit without steps sends a route that is just its present place.
    if (unit.Route->steps.empty()) unit.Route->ResetToPoint(unit.Position);
    Tell(UnitPath{&unit});
}

// ---- Orders ----

void UnitOrders::Form(MessageForm& form) {
    form.Speaker(unit);
    if (form.Glances()) return;
    form(forgetsAttackers);
    if (form.Writing()) {
        // A request carries the wanted list, while the telling from Answer has none and so sends
        // the unit's own orders as they stand after pruning.
        WriteOrders(wanted ? *wanted : unit->CurrentOrder, form.Stream());
        place = unit->Position;
        heading = unit->HeadingNormal;
        targetHeading = unit->TargetHeadingNormal;
    } else {
        tick = TickOfKey(form.Stamp());
        orders = ReadOrders(form.Stream(), tick, true);
    }
    // Satellites send no place or headings, and Apply leaves theirs alone. Both sides must decide
    // this alike to stay in step in the stream.
    if (!unit || IsSatellite(*unit)) return;
    form.Direction(place);
    form(place.height, heading, targetHeading);
}

void UnitOrders::Apply() {
    if (!IsSatellite(*unit)) {
        unit->Position = place;
        unit->HeadingNormal = heading;
        unit->TargetHeadingNormal = targetHeading;
        ResetPlaceCache(*unit);
    }
    TakeOrders(*unit, orders);
    // After the new place is set, so that the route starts from there. The old route and the
    // queued ones belonged to the former orders.
    if (unit->Route) unit->Route->ResetToPoint(unit->Position);
    unit->QueuedRoutes.clear();
    if (forgetsAttackers) unit->LastAttacked.clear();
}

bool UnitOrders::Allows(int) {
    // Refuses nothing: orders are changed in place where the rules demand it, and the message goes
    // on with what remains.
    HoldToRules(*unit, orders);
    return true;
}

// Where the unit stands is for the head world to say.
void UnitOrders::Answer(const MessageSender&) {
    // The tick is the one in the request's stamp, so orders done between asking and answering can
    // be told apart. The place that came with the request isn't used.
    DropDoneOrders(*unit, orders, tick);
    FollowNewLeader(*unit, orders);
    // An aircraft may have landed since: the next launch would send it there.
    if (!unit->OnMap && unit->Type->UnitClass == AirborneClass)
        orders.remove_if([](const UnitOrder& order) { return order.kind == otGoto || order.kind == otPatrolPoint; });
    unit->CurrentOrder = std::move(orders);
    if (!unit->OnMap) NoteGuestChange();
    if (unit->Route) unit->Route->ResetToPoint(unit->Position);
    if (forgetsAttackers) unit->LastAttacked.clear();
    // Goes last, since Form writes the unit's CurrentOrder and place at that point.
    Tell(UnitOrders{unit, forgetsAttackers});
}

void RequestUnitOrder(Unit& unit, const OrderList& wanted, bool forgetLastAttacked) {
    if (DefersUnitCommands()) {
        AddDeferredCommand({.unit = &unit,
                            .orders = wanted,
                            .code = DeferredUnitCommand::RequestOrders,
                            .flag = forgetLastAttacked ? uint8_t(1) : uint8_t(0)});
        return;
    }
    // Kept until the answer comes; TakeOrders then strikes out what has ended and leaves later
    // wishes standing.
    if (IsRequest()) unit.PendingOrders = CloneOrderChain(wanted);
    if (!IsRequest() && GetCurrentWorld()->tickInProgress)
        unit.NotifyFlags |= NotifyOrders;  // sent after the unit's step
    else
        TellOrAsk(UnitOrders{&unit, forgetLastAttacked, &wanted});
}

// ---- Both ----

void UnitPathAndOrders::Form(MessageForm& form) {
    if (form.Writing()) {
        GoOnAsRead(*unit);
        return WriteMovementState(*unit, form.Stream(), HasRange(*unit), HasAttackDelay(*unit), true);
    }
    uint32_t uid = 0;
    form(uid);
    unit = FindUnitOrStandIn(uid, !InHeadWorld());  // which knows every unit
    // The unit isn't passed even if it was found, because its type may differ from the one it had
    // when this was written.
    MovementState movement = ReadMovement(form.Stream(), nullptr, TickOfKey(form.Stamp()), true);
    ReadEnd(movement, form.Stream(), unit && IsSatellite(*unit));
    state = movement.state;
    for (const MovementState::Attack& attack : movement.attacks)
        if (Unit* attacker = FindUnitByUID(attack.uid))
            attackers.push_back({.unit = attacker, .value = int32_t(attack.tick), .uid = 0});
    orders = std::move(movement.orders);
    route = std::make_unique<Route>(std::move(movement.route));
    place = movement.position;
    heading = movement.heading;
    targetHeading = movement.targetHeading;
    rangeLeft = movement.rangeLeft;
    attackReadiness = movement.attackReadiness;
    satelliteProgress = movement.satelliteProgress;
    satelliteVector = movement.satelliteVector;
}

void UnitPathAndOrders::Apply() {
    // Without its unit the message can't be followed: the worlds have drifted apart.
    if (!unit) {
        LogWarning("ID_UNIT_SET_PATH_AND_ORDER - unit not found!\n");
        ResyncRequested = true;
        return;
    }
    unit->Position = place;
    unit->HeadingNormal = heading;
    unit->TargetHeadingNormal = targetHeading;
    ResetPlaceCache(*unit);
    unit->Route = std::move(route);
    unit->QueuedRoutes.clear();
    // HasRoute looks at the route just moved in, so this has to come after it.
    if (unit->BBez && HasRoute(*unit)) PlaceOnFlightCurve(*unit);  // its route tells where it began
    if (IsSatellite(*unit)) {
        unit->SatelliteTraverseProgress = satelliteProgress;
        unit->SatelliteTraverseVector = satelliteVector;
    }
    unit->LastAttacked = std::move(attackers);
    auto hasTarget = [](const OrderList& list) { return !list.empty() && list.front().target; };
    // Compares the old orders with the new ones, so it must stand before TakeOrders, which
    // replaces the old.
    if (unit->MissileType && hasTarget(unit->CurrentOrder) && !hasTarget(orders)) unit->IsPardoned = true;  // it fell
    TakeOrders(*unit, orders);
    // If a single number came, ReadEnd put it into both fields; the present type decides which is
    // used. A unit with a range but no attack delay takes it as RangeLeft and ignores the other.
    if (HasRange(*unit)) unit->RangeLeft = rangeLeft;
    if (HasAttackDelay(*unit)) unit->AttackReadiness = attackReadiness;
    unit->State = state;
}
