/*
 * Saves the units of the calling thread's world and restores them, either as text in bracketed
 * sections or as a bit stream. Both readers fill the world's lists first, while units still name
 * each other by id. Then they rebuild the id hash, turn the ids into pointers, and rebuild the
 * unit groups from the result. The order matters, since each of these steps relies on the one
 * before. The text keeps killed units as full records, the stream only as short headers.
 */
#include "session/files/sections.h"

#include <algorithm>
#include <unordered_set>

#include "core/files/file.h"
#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/text/text_exchange.h"
#include "core/threads/world_slot.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/visit_stamps.h"
#include "seams/turns.h"
#include "seams/units.h"
#include "session/head_world.h"
#include "state/count_limits.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/dummy_units.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"
#include "units/movement/motion.h"
#include "units/traversal.h"
#include "units/unit_copy.h"
#include "units/unit_forms.h"
#include "units/unit_group.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"

namespace {

// ---- Text ----

void WriteRecords(const UnitList& units, FileStruct& file) {
    for (const UnitNode& node : units) WriteText(*node.unit, file);
}

// What a killed unit was about is forgotten.
void WriteKilled(const UnitList& killed, FileStruct& file) {
    for (const UnitNode& node : killed) {
        // The reset works on the world's own unit, not on a copy, so writing a save changes the
        // killed units of the running game too.
        ResetDerivedState(*node.unit, false);
        WriteText(*node.unit, file);
    }
}

bool NextIsRecord(Parser& reader) { return reader.MatchEitherKeyword("unit", "missile", false); }

// Puts the unit's supply and repair circles into the staging lists of its owner; they count only
// once PublishCoverageTables has run. The tables are indexed by owner, so a unit without a valid
// one must be turned away first. A range of 0 adds nothing, and a unit with both ranges goes into
// both tables.
void AddCoverage(WorldState& world, const Unit& unit) {
    if (unit.Type->CompanionMissile || unit.Owner < 0 || unit.Owner >= PlayerCount) return;
    const float resupply = GetResupplyRangeForUnit(*unit.Type, unit), repair = GetRepairRangeForUnit(*unit.Type, unit);
    if (resupply > 0) world.resupplyCoverage[unit.Owner].staging.push_back({unit.Position, resupply});
    if (repair > 0) world.repairCoverage[unit.Owner].staging.push_back({unit.Position, repair});
}

void ReadUnits(Parser& reader, WorldState& world, bool activePlayersOnly) {
    if (reader.MatchKeyword("timestamp_counter")) RaiseTimestampCounter(reader.ReadInt());
    // The writer puts a plain 0 here. The number is read and dropped, so that the loop below
    // starts at the first unit.
    if (reader.MatchKeyword("ut_timestamp_counter")) reader.ReadInt();
    ResetVisitStamps();
    while (reader.MatchKeyword("unit", false)) {
        Unit* unit = ReadUnitText(reader);
        // Units without an owner (-1) stay even when only active players are wanted. A unit of
        // inactive player 3 is freed before it reaches the list or the coverage.
        if (activePlayersOnly && unit->Owner >= 0 && !PlayerTable[unit->Owner].Active) {
            FreeUnit(unit);
            continue;
        }
        world.units.push_back({unit});
        AddCoverage(world, *unit);
    }
}

// Cities are written with the map; what clings to their objects stands here.
void ExchangeCities(TextExchange& form, WorldHalf half) {
    if (form.Writing()) {
        for (const auto& city : CurrentMap->Cities) {
            Unit* unit = city->CityUnit[half];
            // Only cities with something to tell get an entry. The reader goes by the city's UID
            // and not by position, so gaps do no harm.
            if (!unit || (unit->AffectedByExplosion.list.empty() && unit->PotentialBlockers.empty())) continue;
            form.Line("  City %\n", city->UID);
            ExchangeLastingExplosions(form, *unit);
            if (form.Optional(!unit->PotentialBlockers.empty(), "  PotentialBlockers "))
                ExchangeReferences(form, unit->PotentialBlockers, false);
        }
        return;
    }
    uint32_t uid = 0;
    while (form.Optional(false, "City %", uid)) {
        // Takes in the entry's data so that the reader gets past them to the next city, and goes
        // away at the end of the round.
        Unit unknown;  // for a city that the map no longer has
        Unit* found = FindUnitByUID(uid);
        Unit& unit = found ? *found : unknown;
        ExchangeLastingExplosions(form, unit);
        if (form.Optional(false, "PotentialBlockers")) ExchangeReferences(form, unit.PotentialBlockers, false);
    }
}

void ResolveAll(const UnitList& units, bool createDummy) {
    for (const UnitNode& node : units) ResolveUIDReferences(*node.unit, createDummy);
}

// RebuildUnitHash has to run before this, as the ids are looked up there. Killed units are the one
// list resolved without createDummy.
void ResolveWorld(WorldState& world) {
    ResolveAll(world.units, true);
    ResolveAll(world.killedUnits, false);
    ResolveAll(world.killedMissiles, true);
    ResolveAll(world.missiles, true);
}

// A city has one unit for each world. The reference units are resolved in the world that the
// caller has set, the head units inside a scope of their own, so that their ids are looked up
// among the head world's units.
void ResolveCities() {
    if (!CurrentMap) return;
    for (const auto& city : CurrentMap->Cities)
        if (city->CityUnit.reference) ResolveUIDReferences(*city->CityUnit.reference, true);
    if (!headWorld) return;
    WorldScope scope(headWorld);
    for (const auto& city : CurrentMap->Cities)
        if (city->CityUnit.head) ResolveUIDReferences(*city->CityUnit.head, true);
}

// ---- Streams ----

constexpr size_t FewestUnitBits = 64;
// Shares a byte with the owner in a killed unit's header: 0x83 is player 3 with a host id after
// it, 0x03 the same player without one.
constexpr uint8_t HasHost = 0x80;

void WriteLiving(const UnitList& units, BitStream& stream) {
    stream.WriteUInt32(uint32_t(units.size()));
    for (const UnitNode& node : units) WriteBits(*node.unit, stream, false);
}

void WriteHeaders(const UnitList& killed, BitStream& stream) {
    stream.WriteUInt32(uint32_t(killed.size()));
    for (const UnitNode& node : killed) WriteHeaderBits(*node.unit, stream);
}

// The count is checked against MostUnits before the first unit is made. On failure the units read
// so far stay in the list, so the caller must give up the world.
bool ReadLiving(UnitList& units, BitStream& stream) {
    uint32_t count = 0;
    if (!stream.ReadCount(count, FewestUnitBits) || count > MostUnits) return false;
    for (; count > 0; count--) {
        Unit* unit = ReadUnitBits(stream, false);
        if (!unit) return false;
        units.push_back({ResolveDummyUnit(unit)});
    }
    return true;
}

// A killed unit's header doesn't say whether it was a missile; that follows from its type. An
// unknown type id gives false, which the caller treats as damage.
bool FindKilledType(int32_t id, Unit& unit) {
    unit.Type = FindUnitTypeById(id);
    if (unit.Type) unit.MissileType = unit.Type->CompanionMissile;
    return unit.Type;
}

// An id that stands there twice stays with the first: the other couldn't be named.
void KeepIdsApart(Unit& unit, std::unordered_set<uint32_t>& taken) {
    // The new id goes into the set as well, so that units visited later are held against it.
    // Missiles and units draw their ids from separate makers.
    if (const uint32_t uid = unit.UID; !taken.insert(uid).second) {
        unit.UID = unit.MissileType ? MakeMissileUID(unit.MissileType->Id) : MakeUnitUID(unit.Type->Id);
        taken.insert(unit.UID);
        LogWarning("The id %u stands there twice; one of the two is now %u\n", uid, unit.UID);
    }
    // Units aboard share the one set, so a clash between cargo and a listed unit is found too.
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) KeepIdsApart(*hosted.unit, taken);
}

// Units come before missiles, so where the two clash the unit keeps its id.
void KeepIdsApart(const WorldState& world) {
    std::unordered_set<uint32_t> taken;
    for (const UnitList* list : {&world.units, &world.missiles})
        for (const UnitNode& node : *list) KeepIdsApart(*node.unit, taken);
}

// They only serve those who still refer to them.
bool ReadHeaders(UnitList& killed, BitStream& stream) {
    uint32_t count = 0;
    if (!stream.ReadCount(count, FewestUnitBits)) return false;
    for (; count > 0; count--) {
        Unit* unit = NewBareUnit();
        int32_t typeId = 0;
        uint8_t owner = 0;
        stream.ReadUInt32(unit->UID);
        stream.ReadInt32(typeId);
        stream.ReadByte(owner);
        if (owner & HasHost) stream.ReadUInt32(unit->HostUID);
        const uint8_t player = owner & ~HasHost;
        // The low seven bits can hold numbers beyond the player table; those become -1, no owner.
        unit->Owner = player < MaxPlayers ? player : -1;
        // One test covers all the reads above. The unit isn't in a list yet, so it has to be freed
        // here.
        if (stream.Exhausted() || !FindKilledType(typeId, *unit)) {
            FreeUnit(unit);
            return false;
        }
        // Kept aside and put back after the reset, because ResolveWorld needs the id later to find
        // the host.
        const uint32_t host = unit->HostUID;
        unit = ResolveDummyUnit(unit);
        ResetDerivedState(*unit, true);
        unit->HostUID = host;
        unit->power = -1;
        killed.push_back({unit});
    }
    return true;
}

// A launcher that was lost aboard another unit isn't listed. What stands in for it belongs to whoever fired.
void GiveStandInsOwners(const UnitList& missiles) {
    const std::vector<Unit*>& standIns = DummyUnits[CurrentWorldHalf()];
    for (const UnitNode& node : missiles)
        if (Unit* host = node.unit->Host; host && std::ranges::count(standIns, host)) host->Owner = node.unit->Owner;
}

}  // namespace

void WriteUnitSections(FileStruct& file) {
    const WorldState& world = *GetCurrentWorld();
    file.Printf("UID ");
    WriteUnitCounters(file);
    file.Printf("[UNITS]\ntimestamp_counter %lld  ut_timestamp_counter 0\n",
                static_cast<long long>(GetTimestampCounter()));
    WriteRecords(world.units, file);
    file.Printf("[KILLED]\n");
    WriteKilled(world.killedUnits, file);
    WriteKilled(world.killedMissiles, file);
    file.Printf("[MISSILES]\n");
    WriteRecords(world.missiles, file);
    const std::vector<Unit*>& dummies = DummyUnits[world.Half()];
    if (!dummies.empty()) file.Printf("[DUMMY]\n");
    for (const Unit* dummy : dummies) WriteText(*dummy, file);
    file.Printf("[VIRTUAL_CITY]\n");
    TextExchange form(file);
    if (CurrentMap) ExchangeCities(form, world.Half());
}

// Takes the sections in the order in which WriteUnitSections puts them down. Each may be absent,
// but one out of its place isn't recognised.
void ReadUnitSections(Parser& reader, bool activePlayersOnly) {
    WorldState& world = *GetCurrentWorld();
    ResetContactSchedules();
    if (reader.MatchKeyword("UID")) ReadUnitCounters(reader);
    if (reader.MatchKeyword("[UNITS]")) ReadUnits(reader, world, activePlayersOnly);
    PublishCoverageTables(world);
    if (reader.MatchKeyword("[KILLED]"))
        while (NextIsRecord(reader)) {
            // The writer puts killed units and killed missiles into one section, so MissileType
            // sorts them again.
            Unit* unit = ReadUnitText(reader);
            (unit->MissileType ? world.killedMissiles : world.killedUnits).push_back({unit});
        }
    if (reader.MatchKeyword("[MISSILES]"))
        while (reader.MatchKeyword("missile", false)) world.missiles.push_back({ReadUnitText(reader)});
    if (reader.MatchKeyword("[DUMMY]"))
        while (NextIsRecord(reader)) DummyUnits[world.Half()].push_back(ReadUnitText(reader));
    if (reader.MatchKeyword("[VIRTUAL_CITY]")) {
        TextExchange form(reader);
        ExchangeCities(form, world.Half());
    }
    // Comes before the hash, so that the hash is built from distinct ids and a reference to a
    // doubled id leads to the unit that kept it.
    KeepIdsApart(world);
    RebuildUnitHash(world);
    ResolveWorld(world);
    for (Unit* dummy : std::vector(DummyUnits[world.Half()])) ResolveUIDReferences(*dummy, true);
    ResolveCities();
    RebuildUnitGroups(-1);
    for (const UnitNode& node : world.units) SnapToWater(*node.unit);
}

// ReadUnitListsStream reads in exactly this order and nothing in the stream marks the parts, so
// both must change together, and SnapshotDataVersion with them.
void WriteUnitListsStream(BitStream& stream) {
    const WorldState& world = *GetCurrentWorld();
    WriteLiving(world.units, stream);
    WriteHeaders(world.killedUnits, stream);
    WriteHeaders(world.killedMissiles, stream);
    WriteLiving(world.missiles, stream);
    stream.WriteUInt32(world.UnitCounter);
    stream.WriteUInt32(world.MissileCounter);
    stream.WriteInt64(GetTimestampCounter());
    stream.WriteInt64(0);
}

bool ReadUnitListsStream(BitStream& stream) {
    WorldState& world = *GetCurrentWorld();
    if (!ReadLiving(world.units, stream) || !ReadHeaders(world.killedUnits, stream) ||
        !ReadHeaders(world.killedMissiles, stream) || !ReadLiving(world.missiles, stream))
        return false;
    RebuildUnitHash(world);
    ResolveWorld(world);
    GiveStandInsOwners(world.killedMissiles);
    GiveStandInsOwners(world.missiles);
    // The text reader collects coverage while it reads; here it waits until the references are
    // resolved. Missiles add none.
    for (const UnitNode& node : world.units) AddCoverage(world, *node.unit);
    PublishCoverageTables(world);
    if (CurrentMap) RebuildUnitGroups(-1);
    int64_t timestamps = 0, unused = 0;
    stream.ReadInt32(world.UnitCounter);
    stream.ReadInt32(world.MissileCounter);
    stream.ReadInt64(timestamps);
    stream.ReadInt64(unused);
    // The world's counters are already overwritten by now, but the timestamp counter is raised
    // only by a stream that was read to its end.
    if (stream.Exhausted()) return false;
    RaiseTimestampCounter(timestamps);
    ResetVisitStamps();
    ResetContactSchedules();
    KeepIdsApart(world);
    return true;
}
