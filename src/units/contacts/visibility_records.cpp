/*
 * Stores what one player knows of a unit as text and as a bit stream, and lets attacks and
 * pursuits that were broken off start again. The text form holds the whole record with its two
 * reference lists; the stream form holds flags, a level and, for a ghost, what differs from the
 * unit itself. Readers must take the values in the order in which their writers put them.
 * AddAttacker and AddFollower fill the lists with units and expiry ticks; Update goes through
 * them, gives orders in the head world and drops entries that are done or too old.
 */
#include "units/contacts/visibility_records.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "state/relations.h"
#include "state/units/guest_changes.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/target_search.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"

namespace {

// The flag byte of a record in a stream. Its low four bits say which values of a ghost follow, or name the player.
enum RecordFlag : uint8_t {
    PositionFollows = 0x02,
    HeightFollows = 0x04,
    HeadingFollows = 0x08,
    KnowsItExists = 0x10,
    IsPrecise = 0x20,
    IsGhost = 0x40,
    LevelFollows = 0x80,
    LowBits = 0x0F,
};

// A level of zero sets no flag and is not sent, so the reader has to put the zero there itself.
uint8_t GetFlags(const VisibilityRecord& record) {
    return (record.vis ? LevelFollows : 0) | (record.ghost ? IsGhost : 0) | (record.precise ? IsPrecise : 0) |
           (record.know_exists ? KnowsItExists : 0);
}

void WriteFlags(const VisibilityRecord& record, BitStream& stream, uint8_t lowBits) {
    stream.WriteByte(GetFlags(record) | lowBits);
    if (record.vis) stream.WriteUInt32(record.vis);
}

// An empty list leaves no keyword behind, so the reader takes it as optional. Entries without a
// unit are left out.
void WriteReferences(const char* name, const UnitRefList& list, FileStruct& file) {
    if (list.empty()) return;
    file.Printf(" %s", name);
    for (const UnitRefNode& node : list)
        if (node.unit) file.Printf(" u %d %lld", int32_t(node.unit->UID), static_cast<long long>(node.value));
}

// Only the UID is known here and the unit stays null. UpdateReferences drops entries without a
// unit, so the pointers have to be filled in before Update runs.
void ReadReferences(const char* name, UnitRefList& list, Parser& reader) {
    list.clear();
    if (!reader.MatchKeyword(name)) return;
    while (reader.MatchKeyword("u")) {
        const uint32_t uid = uint32_t(reader.ReadInt());
        list.push_back({nullptr, int32_t(reader.ReadInt()), uid});
    }
}

Vec3 ReadSeenVector(Parser& reader) {
    const float x = reader.ReadFloat(), y = reader.ReadFloat();
    return {x, y, reader.ReadFloat()};
}

// Nobody begins a war by himself. What the attacker would spare by itself it was told to attack, and still is.
void ResumeAttack(Unit& attacker, const VisibilityRecord& record, Unit& target) {
    // Reach is measured to where the target really is, while the order below gets the place that
    // the record gives.
    if (HasOrderOfKind(attacker, otAttack) ||
        !CanReachAndReturnWithExtra(attacker, DistanceKmToPoint(attacker, target.Position.vector)))
        return;
    const bool attacksByItself = MayAttack(attacker, target);
    if (!attacksByItself && !IsAtWarWith(attacker.Owner, target.Owner)) return;
    attacker.CurrentOrder.push_front(InitUnitOrder(otAttack, GetSeenPosition(target, record), &target));
    // An attack that it would not have begun by itself counts as ordered by hand, which
    // WasOrderedSince then respects.
    attacker.CurrentOrder.front().automatic = attacksByItself;
    attacker.NotifyFlags |= NotifyOrders;
}

void ResumeFollowing(Unit& follower, const VisibilityRecord& record, Unit& target) {
    if (HasOrderOfKind(follower, otFollow) || HasOrderOfKind(follower, otAttack)) return;
    // Unlike a resumed attack, which goes in front of the other orders, following replaces them
    // all.
    follower.CurrentOrder = {InitUnitOrder(otFollow, GetSeenPosition(target, record), &target)};
    if (!follower.OnMap) NoteGuestChange();
    follower.NotifyFlags |= NotifyOrders;
}

// Looks at the front order alone; one created on the tick itself does not count.
bool WasOrderedSince(const Unit& unit, int64_t tick) {
    const OrderList& orders = unit.CurrentOrder;
    return !orders.empty() && !orders.front().automatic && orders.front().created > tick;
}

// Who follows goes along when its leader is sent on.
bool WasSentOnSince(const Unit& unit, int64_t tick) {
    const UnitOrder* follow = FindOrderOfKind(unit, otFollow);
    const Unit* leader = follow ? follow->target : nullptr;
    auto goes = [&](const Unit& other) { return HasOrderOfKind(other, otGoto) && WasOrderedSince(other, tick); };
    return goes(unit) || (leader && goes(*leader));
}

// Each entry acts once, when its player knows again where the unit is; until then it grows old. Who is sent somewhere
// else in the meantime goes there, and stays there.
template <class Resume>
void UpdateReferences(UnitRefList& list, const VisibilityRecord& record, Unit& target, Resume resume) {
    if (list.empty()) return;
    const WorldState& world = *GetCurrentWorld();
    erase_if(list, [&](const UnitRefNode& node) {
        // Turns the expiry tick back into the tick of the loss, which holds if the entry was added
        // with TicksToResume on top. If that were 600, an expiry of 1600 would mean lost at 1000,
        // and an order by hand from tick 1001 would count as later.
        const int64_t lostAt = node.value - TicksToResume;
        if (!node.unit || !IsOperational(*node.unit) || WasSentOnSince(*node.unit, lostAt)) return true;
        // Outside the head world entries just wait for their expiry. In it an owned unit waits
        // until the record has a ghost; one with owner -1 does not wait.
        if (!world.isHead || (node.unit->Owner != -1 && !record.ghost)) return node.value <= world.tick;
        // This runs while the list is being filtered, so resume must not change that list.
        if (!WasOrderedSince(*node.unit, lostAt)) resume(*node.unit, record, target);
        return true;
    });
}

}  // namespace

void WriteVisibilityRecord(const VisibilityRecord& record, const Unit& unit, FileStruct& file) {
    auto text = [](bool value) { return value ? "true" : "false"; };
    const GlobePoint& seen = GetSeenPosition(unit, record);
    // While the unit is seen its real heading is written, otherwise the remembered one.
    const Vec3 &at = seen.vector, &head = record.vis ? unit.HeadingNormal : record.head;
    file.Printf("visinfo vis %d ghost %s precise %s know_exists %s pos %f %f %f %f head %f %f %f ftseen %f", record.vis,
                text(record.ghost), text(record.precise), text(record.know_exists), at.x, at.y, at.z, seen.height,
                head.x, head.y, head.z, record.ftseen);
    WriteReferences("rattack", record.rattack, file);
    WriteReferences("rfollow", record.rfollow, file);
    file.Printf("\n");
}

void ReadVisibilityRecord(VisibilityRecord& record, Parser& reader) {
    reader.ExpectKeyword("visinfo");
    reader.ExpectKeyword("vis");
    record.vis = int32_t(reader.ReadInt());
    reader.ExpectKeyword("ghost");
    record.ghost = reader.ReadBoolValue();
    reader.ExpectKeyword("precise");
    record.precise = reader.ReadBoolValue();
    if (reader.MatchKeyword("know_exists")) record.know_exists = reader.ReadBoolValue();
    // A ghost implies knowledge, even where the keyword is absent or says false.
    if (record.ghost) record.know_exists = true;
    if (reader.MatchKeyword("pos")) {
        record.pos.SetFromVector(ReadSeenVector(reader));
        record.pos.height = reader.ReadFloat();
    }
    reader.ExpectKeyword("head");
    record.head = ReadSeenVector(reader);
    reader.ExpectKeyword("ftseen");
    record.ftseen = reader.ReadFloat();
    ReadReferences("rattack", record.rattack, reader);
    ReadReferences("rfollow", record.rfollow, reader);
}

// Sends a ghost as its differences from the unit. The reader fills the gaps from its own copy of
// the unit, so that copy needs the same position and heading beforehand.
void WriteVisibilityStream(const VisibilityRecord& record, BitStream& stream, const Unit& unit) {
    constexpr float SamePlace = 3.5762787e-7f, SameHeading = 1e-8f;
    uint8_t following = 0;
    if (!record.vis && record.ghost) {
        if (std::abs(record.pos.mapX - unit.Position.mapX) > SamePlace ||
            std::abs(record.pos.mapY - unit.Position.mapY) > SamePlace)
            following |= PositionFollows;
        if (!IsWithinManhattanDistance(record.head, unit.HeadingNormal, SameHeading)) following |= HeadingFollows;
        if (record.pos.height != unit.Position.height) following |= HeightFollows;
    }
    WriteFlags(record, stream, following);
    if (following & PositionFollows) stream.WriteVec3(record.pos.vector);
    if (following & HeadingFollows) stream.WriteVec3(record.head);
    if (following & HeightFollows) stream.WriteFloat(record.pos.height);
}

// Gives false when the stream ran out; the record has been changed by then.
bool ReadVisibilityStream(VisibilityRecord& record, BitStream& stream, const Unit& unit) {
    const uint8_t following = ReadVisibilityFlags(stream, record);
    if (record.ghost) {
        record.pos = unit.Position;
        record.head = unit.HeadingNormal;
    }
    if (following & PositionFollows) {
        Vec3 vector = record.pos.vector;
        stream.ReadVec3(vector);
        record.pos.SetFromVector(vector);
    }
    if (following & HeadingFollows) stream.ReadVec3(record.head);
    if (following & HeightFollows) stream.ReadFloat(record.pos.height);
    return !stream.Exhausted();
}

// Players 0 to 15 fit into the four bits; -1 arrives as 15.
void WriteVisibilityFlags(const VisibilityRecord& record, BitStream& stream, int player) {
    WriteFlags(record, stream, player & LowBits);
}

// A byte of 0x52 gives a ghost that is known to exist, without level or precision, and returns 2:
// a position follows.
uint8_t ReadVisibilityFlags(BitStream& stream, VisibilityRecord& record) {
    uint8_t flags = 0;
    stream.ReadByte(flags);
    record.vis = 0;
    if (flags & LevelFollows) stream.ReadInt32(record.vis);
    record.precise = (flags & IsPrecise) != 0;
    record.ghost = flags & IsGhost;
    record.know_exists = flags & KnowsItExists;
    return flags & LowBits;
}

void Reset(VisibilityRecord& record) { record = VisibilityRecord(); }

void AddAttacker(VisibilityRecord& record, Unit* unit, int64_t expiryTick) {
    UnitRefList& list = record.rattack;
    list.insert(list.begin(), {unit, int32_t(expiryTick)});
}

void AddFollower(VisibilityRecord& record, Unit* unit, int64_t expiryTick) {
    UnitRefList& list = record.rfollow;
    list.insert(list.begin(), {unit, int32_t(expiryTick)});
}

void Update(VisibilityRecord& record, Unit& unit) {
    // Attackers come first: a unit in both lists that gets its attack back is then not made to
    // follow.
    UpdateReferences(record.rattack, record, unit, ResumeAttack);
    UpdateReferences(record.rfollow, record, unit, ResumeFollowing);
}
