#pragma once

#include <cstdint>

class FileStruct;
class Parser;

// Ids of everything that saves and messages name. Bits 0 to 2 are the kind, 3 to 10 the index of the type, the rest a
// serial number; definitions and cities have an index instead of both.
enum UIDKinds {
    UnitKind = 0,
    MissileKind = 1,
    CityKind = 2,
    UnitTypeKind = 3,
    MissileTypeKind = 4,
    ExplosionTypeKind = 5,
    UnitDatabaseKind = 6,
    FurtherMissileTypeKind = 7,  // missile types beyond the first 254
};

constexpr int UIDKind(uint32_t uid) { return uid & 7; }
constexpr int UIDTypeIndex(uint32_t uid) { return uid >> 3 & 0xFF; }
constexpr int UIDSerial(uint32_t uid) { return uid >> 11; }
constexpr int32_t UnitTypeIdFromIndex(int index) { return index * 8 + UnitTypeKind; }
constexpr int32_t MissileTypeIdFromIndex(int index) { return index * 8 + MissileTypeKind; }
constexpr bool IsUnitId(uint32_t uid) { return UIDKind(uid) == UnitKind; }
constexpr bool IsMissileId(uint32_t uid) { return UIDKind(uid) == MissileKind; }
constexpr bool IsCityId(uint32_t uid) { return UIDKind(uid) == CityKind; }
constexpr bool IsUnitTypeId(uint32_t uid) { return UIDKind(uid) == UnitTypeKind; }

// Ids of definitions are handed out in the order of the files, so that every load of the same files gives the same.
int32_t MakeUnitTypeId();
int32_t MakeMissileTypeId();
int32_t MakeExplosionTypeId();
int32_t MakeUnitDatabaseId();  // weapon configurations
void ResetTypeIdCounters();    // before the definitions are read

int32_t MakeCityUID();
void ResetCityIdCounter();

// Serials are counted in the calling thread's world.
uint32_t MakeUnitUID(int32_t unitTypeId);
uint32_t MakeMissileUID(int32_t missileTypeId);
void RaiseSerialCounterPast(uint32_t uid);  // so that no new object gets this id, which was read
void WriteUnitCounters(FileStruct& file);
void ReadUnitCounters(Parser& reader);
