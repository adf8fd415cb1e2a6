/*
 * Hands out ids by counting up: definitions and cities from counters shared by the whole program,
 * units and missiles from the world of the calling thread, which must have one. The index of the
 * type is copied from its id into each uid, so a type needs its id before its units get theirs.
 */
#include "state/units/unit_ids.h"

#include <algorithm>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "state/world_state.h"

namespace {

constexpr int MaxUnitTypes = 256;
constexpr int MaxMissileTypesOfAKind = 256;

// Raised before use, so the first index is 2; only furtherMissileTypes is used first and raised
// after, from 0.
struct DefinitionCounters {
    int city = 1;
    int unitType = 1;
    int missileType = 1;
    int furtherMissileTypes = 0;
    int explosionType = 1;
    int unitDatabase = 1;
} counters;

constexpr uint32_t TypeIndexBits = 0x7F8;

}  // namespace

int32_t MakeUnitTypeId() {
    if (++counters.unitType >= MaxUnitTypes) FatalError("Too many unit types! Max = %d\n", MaxUnitTypes);
    return UnitTypeIdFromIndex(counters.unitType);
}

int32_t MakeMissileTypeId() {
    // Indices 2 to 255 give 254 types; the next one gets index 0 of the further kind, so its id is
    // 0 * 8 + 7 = 7.
    if (counters.missileType < MaxMissileTypesOfAKind - 1) return MissileTypeIdFromIndex(++counters.missileType);
    if (counters.furtherMissileTypes >= MaxMissileTypesOfAKind)
        FatalError("Too many missile types! Max = %d\n", 2 * MaxMissileTypesOfAKind);
    return counters.furtherMissileTypes++ * 8 + FurtherMissileTypeKind;
}

int32_t MakeExplosionTypeId() { return ++counters.explosionType * 8 + ExplosionTypeKind; }
int32_t MakeUnitDatabaseId() { return ++counters.unitDatabase * 8 + UnitDatabaseKind; }
void ResetTypeIdCounters() { counters = {}; }

int32_t MakeCityUID() { return ++counters.city * 8 + CityKind; }
void ResetCityIdCounter() { counters.city = 1; }

uint32_t MakeUnitUID(int32_t unitTypeId) {
    uint32_t serial = ++GetCurrentWorld()->UnitCounter;
    // The mask drops the kind bits of the type id, which leaves UnitKind: serial 5 of type id 19
    // gives 10240 + 16 = 10256.
    return serial << 11 | (unitTypeId & TypeIndexBits);
}

uint32_t MakeMissileUID(int32_t missileTypeId) {
    uint32_t serial = ++GetCurrentWorld()->MissileCounter;
    return serial << 11 | (missileTypeId & TypeIndexBits) | MissileKind;
}

void RaiseSerialCounterPast(uint32_t uid) {
    WorldState& world = *GetCurrentWorld();
    int32_t& counter = IsMissileId(uid) ? world.MissileCounter : world.UnitCounter;
    // With serial 5 read and the counter at 5 or less, it becomes 6, and the next new object gets
    // 7.
    if (UIDSerial(uid) >= counter) counter = UIDSerial(uid) + 1;
}

void WriteUnitCounters(FileStruct& file) {
    const WorldState& world = *GetCurrentWorld();
    file.Printf("UnitCounter %d  MissileCounter %d\n", world.UnitCounter, world.MissileCounter);
}

void ReadUnitCounters(Parser& reader) {
    WorldState& world = *GetCurrentWorld();
    reader.ExpectKeyword("UnitCounter");
    world.UnitCounter = static_cast<int32_t>(reader.ReadInt());
    reader.ExpectKeyword("MissileCounter");
    world.MissileCounter = static_cast<int32_t>(reader.ReadInt());
}
