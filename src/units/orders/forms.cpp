#include "units/orders/forms.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "state/snapshot_version.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/stand_ins.h"
#include "units/unit_queries.h"

namespace {

enum OrderStreamFlag : uint8_t {
    SmallOptions = 0x03,  // these bits are the options themselves
    HasHeight = 0x04,
    HasOptions = 0x08,
    HasCompletion = 0x10,
    IsAutomatic = 0x20,
    HasSubject = 0x40,
    HasTarget = 0x80,
};
constexpr int64_t OldestAge = 255;

// The options of a kind, each with its bit. `bit` takes what an option is and gives what it is to be.
template <class Bit>
void VisitOptions(OrderKind kind, OrderOptions& opt, Bit&& bit) {
    opt.beyondReturnRange = bit(0x01, opt.beyondReturnRange);
    if (kind != otLaunchAircraftModDestination) opt.queued = bit(0x02, opt.queued);
    switch (kind) {
        case otGoto:
            opt.toBase = bit(0x04, opt.toBase);
            opt.wayBlocked = bit(0x08, opt.wayBlocked);
            opt.keepsPatrol = bit(0x10, opt.keepsPatrol);
            opt.exactly = bit(0x80, opt.exactly);
            break;
        case otAttack:
            opt.joinsAttacks = bit(0x08, opt.joinsAttacks);
            opt.replacesAttacks = bit(0x10, opt.replacesAttacks);
            opt.rebuildsMissile = bit(0x20, opt.rebuildsMissile);
            opt.retreatsAfter = bit(0x40, opt.retreatsAfter);
            opt.once = bit(0x80, opt.once);
            break;
        case otLaunchAircraft:
            opt.leadsLanding = bit(0x04, opt.leadsLanding);
            opt.nested = bit(0x08, opt.nested);
            opt.landingPoint = bit(0x10, opt.landingPoint);
            opt.rebuildsMissile = bit(0x20, opt.rebuildsMissile);
            opt.meeting = bit(0x40, opt.meeting);
            opt.keepsStriking = bit(0x80, opt.keepsStriking);
            break;
        case otDisassemble:
            opt.keepsPatrol = bit(0x10, opt.keepsPatrol);
            break;
        case otPatrolPoint:
            opt.toBase = bit(0x04, opt.toBase);
            opt.wayBlocked = bit(0x08, opt.wayBlocked);
            break;
        case otLaunchAircraftModDestination:
            opt.awaitsLaunch = bit(0x02, opt.awaitsLaunch);
            opt.nested = bit(0x08, opt.nested);
            break;
        case otBoard:
            opt.unitTravels = bit(0x04, opt.unitTravels);
            opt.otherTravels = bit(0x10, opt.otherTravels);
            opt.meeting = bit(0x40, opt.meeting);
            break;
        case otChangeAttackState:
            opt.standsDown = bit(0x04, opt.standsDown);
            break;
        case otSelfDestruct:
            opt.disbands = bit(0x04, opt.disbands);
            break;
        case otFollow:
        case otStateUp:
        case otStateDown:
        case otTraverse:
        case otWait:
        case otNone:
            break;
    }
}

void UnpackOptions(UnitOrder& order, uint8_t options) {
    order.opt = {};
    if (order.kind == otFollow)
        order.FormationSlot = options;
    else
        VisitOptions(order.kind, order.opt, [=](uint8_t bit, bool) { return (options & bit) != 0; });
}

uint8_t GetFlags(const UnitOrder& order, uint8_t options) {
    return (options <= SmallOptions ? options : uint8_t(HasOptions)) | (order.point.height > 0 ? HasHeight : 0) |
           (order.compl_ != 0 ? HasCompletion : 0) | (order.automatic ? IsAutomatic : 0) |
           (order.subjectUID ? HasSubject : 0) | (order.targetUID ? HasTarget : 0);
}

// The order names its units by UID.
void ExchangeOrder(BitExchange& form, UnitOrder& order, uint8_t& age) {
    uint8_t options = PackOptions(order), flags = GetFlags(order, options);
    form.As<uint8_t>(order.kind);
    if (!form.Writing() && order.kind >= otNone) {
        form.Stream().Fail();
        order.kind = otGoto;
    }
    form(age);
    form(flags);
    order.automatic = flags & IsAutomatic;
    if (flags & HasOptions)
        form(options);
    else
        options = flags & SmallOptions;
    if (!form.Writing()) UnpackOptions(order, options);
    if (order.kind == otAttack || order.kind == otLaunchAircraft) form(order.ConfigID);
    if (order.kind == otAttack && order.ConfigID && !AbsentSnapshotFields[SnapshotOrderHostedType])
        form(order.HostedTypeID);
    if (flags & HasTarget) form(order.targetUID);
    form(order.point.vector);
    if (flags & HasHeight) form(order.point.height);
    if (flags & HasSubject) form(order.subjectUID);
    if (flags & HasCompletion) form(order.compl_);
    if (!AbsentSnapshotFields[SnapshotOrderOfPlan]) form.Bit(order.wp);
}

Vec3 ReadVector(Parser& reader) {
    const float x = reader.ReadFloat(), y = reader.ReadFloat();
    return {x, y, reader.ReadFloat()};
}

}  // namespace

// Follow orders have no options: their place in the formation is written instead.
uint8_t PackOptions(const UnitOrder& order) {
    if (order.kind == otFollow) return order.FormationSlot;
    uint8_t options = 0;
    OrderOptions opt = order.opt;
    VisitOptions(order.kind, opt, [&](uint8_t bit, bool option) {
        if (option) options |= bit;
        return option;
    });
    return options;
}

void WriteOrderText(const UnitOrder& order, FileStruct& file) {
    auto text = [](bool value) { return value ? "true" : "false"; };
    const Vec3& at = order.point.vector;
    file.Printf("uo %d pos %f %f %f %f opt %d compl %f auto %s wp %s", order.kind, at.x, at.y, at.z, order.point.height,
                PackOptions(order), order.compl_, text(order.automatic), text(order.wp));
    if (order.target) file.Printf(" Target %d", int32_t(order.target->UID));
    if (order.subject) file.Printf(" Subject %d", int32_t(order.subject->UID));
    if (order.TimeToRecalc) file.Printf(" TimeToRecalc %lld", static_cast<long long>(order.TimeToRecalc));
    if (order.ConfigID) {
        file.Printf(" ConfigID %d", order.ConfigID);
        if (order.kind == otAttack && order.HostedTypeID) file.Printf(" HostedTypeID %d", order.HostedTypeID);
    }
    file.Printf("\n");
}

UnitOrder ReadOrderText(Parser& reader) {
    UnitOrder order;
    reader.ExpectKeyword("uo");
    const int64_t kind = reader.ReadInt();
    if (kind < 0 || kind >= otNone) ReportParseError(reader, "There is no order %lld\n", static_cast<long long>(kind));
    order.kind = kind < 0 || kind >= otNone ? otGoto : OrderKind(kind);
    reader.ExpectKeyword("pos");
    order.point.SetFromVector(ReadVector(reader));
    order.point.height = reader.ReadFloat();
    reader.ExpectKeyword("opt");
    UnpackOptions(order, uint8_t(reader.ReadInt()));
    reader.ExpectKeyword("compl");
    order.compl_ = reader.ReadFloat();
    reader.ExpectKeyword("auto");
    order.automatic = reader.ReadBoolValue();
    if (reader.MatchKeyword("wp")) order.wp = reader.ReadBoolValue();
    if (reader.MatchKeyword("Target")) order.targetUID = uint32_t(reader.ReadInt());
    if (reader.MatchKeyword("Subject")) order.subjectUID = uint32_t(reader.ReadInt());
    if (reader.MatchKeyword("TimeToRecalc")) order.TimeToRecalc = reader.ReadInt();
    if (reader.MatchKeyword("ConfigID")) order.ConfigID = uint8_t(reader.ReadInt());
    if (order.kind == otAttack && order.ConfigID && reader.MatchKeyword("HostedTypeID"))
        order.HostedTypeID = uint8_t(reader.ReadInt());
    order.created = CurrentWorldTick();
    return order;
}

void WriteOrderBits(const UnitOrder& order, BitStream& stream) {
    const int64_t now = CurrentWorldTick();
    order.TimeToRecalc = std::max(order.TimeToRecalc, now - OldestAge);
    UnitOrder written = order;
    written.targetUID = GetUnitUIDOrZero(order.target);
    written.subjectUID = GetUnitUIDOrZero(order.subject);
    uint8_t age = uint8_t(now - order.TimeToRecalc);
    BitExchange form = BitExchange::Writer(stream);
    ExchangeOrder(form, written, age);
}

UnitOrder ReadOrderBits(BitStream& stream, Unit* followed, int64_t baseTick, bool resolve) {
    UnitOrder order;
    uint8_t age = 0;
    BitExchange form = BitExchange::Reader(stream);
    ExchangeOrder(form, order, age);
    order.created = baseTick;
    order.TimeToRecalc = baseTick - age;
    order.point.UpdateMapCoords();
    // First, or a stand-in would be made for a leader that is not yet in the world.
    if (followed && order.kind == otFollow) {
        order.target = followed;
        order.targetUID = 0;
    }
    if (resolve && !form.Failed()) {
        const bool mayCome = !InHeadWorld();  // which knows every unit that there is
        if (order.targetUID) order.target = FindUnitOrStandIn(order.targetUID, mayCome && order.kind == otFollow);
        if (order.subjectUID)
            order.subject = FindUnitOrStandIn(order.subjectUID, mayCome && !IsCityId(order.subjectUID));
        order.targetUID = order.subjectUID = 0;
    }
    return order;
}

void WritePatrolPointText(const PatrolPoint& point, FileStruct& file) {
    const Vec3& at = point.point.vector;
    file.Printf("pp %f %f %f ", at.x, at.y, at.z);
}

PatrolPoint ReadPatrolPointText(Parser& reader) {
    reader.ExpectKeyword("pp");
    return {GlobePoint(ReadVector(reader))};
}

void WritePatrolPointBits(const PatrolPoint& point, BitStream& stream) { stream.WriteVec3(point.point.vector); }

PatrolPoint ReadPatrolPointBits(BitStream& stream) {
    Vec3 vector{1, 0, 0};
    stream.ReadVec3(vector);
    return {GlobePoint(vector)};
}
