/*
 * Owns the unit types of a load and finds them by id, name or index. TakeSlot creates each record
 * with its identity and defaults; ListUnitType makes it visible to UnitTypes and the lookup maps
 * as a separate step. Companions of missiles are reached through their missile, and the city
 * through CityUnitType. FreeUnitTypeSlots ends the life of all records together.
 */
#include <algorithm>
#include <memory>
#include <unordered_map>

#include "core/failure.h"
#include "rules/units/pictures.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/units/unit_ids.h"

UnitType* CityUnitType = nullptr;
float GlobalSpeedModifier = 1;
float GlobalAircraftLaunchDelayModifier = 1;
float GlobalMissileLaunchDelayModifier = 1;
float GlobalCitySizeModifier = 1;
float MinTimeToOccupyCity = 0;
float MaxTimeToOccupyCity = 54000;
float MinTimeToOccupyUnit = 0;
float CityOccupationMultPerPercent = 3600;
bool UseAbsolutePopulationForOccupationTime = false;
int32_t MinMissilesPerTarget = 2;
int32_t MaxMissilesPerTarget = 1024;

// Every record of a load has a slot: defined types, the city, companions, and types named before their definition.
static std::vector<std::unique_ptr<UnitType>> UnitTypeSlots;
// This list and the two maps only borrow the records. The slots hold pointers, so a record keeps
// its address when the slot vector grows.
static std::vector<UnitType*> ListedUnitTypes;
static std::unordered_map<std::string, UnitType*> UnitTypesByName;
static std::unordered_map<int32_t, UnitType*> UnitTypesById;

static UnitType& TakeSlot(std::string_view name, int32_t id) {
    if (UnitTypeSlots.size() >= MaxUnitTypeSlots) FatalError("Too many unit types! Max = %d\n", MaxUnitTypeSlots);
    UnitType& type = *UnitTypeSlots.emplace_back(std::make_unique<UnitType>());
    type.Name = name.substr(0, 63);
    type.Id = id;
    // The position in UnitTypeSlots, from 0. Name, id and index have to be set before SetDefaults,
    // which carries them over.
    type.PoolIndex = int(UnitTypeSlots.size()) - 1;
    SetDefaults(type);
    return type;
}

UnitType& NewUnitType(std::string_view name) { return TakeSlot(name, MakeUnitTypeId()); }

UnitType& NewCompanionSlot(MissileType& missile) {
    UnitType& type = TakeSlot(missile.Name, missile.Id);
    // Set after TakeSlot, because SetDefaults would wipe it. The link from the missile back to
    // this type is left to the caller.
    type.CompanionMissile = &missile;
    return type;
}

// Call it once name and id are final, since the maps keep them as keys. For a duplicate key the
// maps keep the first type, while the list takes both.
void ListUnitType(UnitType& type) {
    ListedUnitTypes.push_back(&type);
    UnitTypesByName.emplace(type.Name, &type);
    UnitTypesById.emplace(type.Id, &type);
}

// The borrowed pointers go before their owners. Any UnitType pointer or reference kept elsewhere
// dangles after this.
void FreeUnitTypeSlots() {
    CityUnitType = nullptr;
    ListedUnitTypes.clear();
    UnitTypesByName.clear();
    UnitTypesById.clear();
    UnitTypeSlots.clear();
}

const std::vector<UnitType*>& UnitTypes() { return ListedUnitTypes; }

// Builds a fresh record and moves it over the old one, so any field not carried over here falls
// back to its default. The pixel sizes are computed once the draw sizes are back.
void SetDefaults(UnitType& type) {
    UnitType fresh;
    fresh.Name = std::move(type.Name);
    fresh.Id = type.Id;
    fresh.PoolIndex = type.PoolIndex;
    fresh.ModelDrawSize = type.ModelDrawSize;
    fresh.AbstractDrawSize = type.AbstractDrawSize;
    ComputePixelSizes(fresh);
    type = std::move(fresh);
}

// Takes everything from `source` except identity and the icon fields restored here.
// ProjectedTables, SupportType and NuclearType start empty.
void CopyFrom(UnitType& type, const UnitType& source) {
    UnitType copy = source;
    copy.Name = type.Name;
    copy.Id = type.Id;
    copy.PoolIndex = type.PoolIndex;
    copy.IconIDX = type.IconIDX;
    copy.LaunchMePathIcon = type.LaunchMePathIcon;
    copy.LaunchMePathIconElement = type.LaunchMePathIconElement;
    copy.ProjectedTables.clear();
    copy.SupportType = {};
    copy.NuclearType = {};
    type = std::move(copy);
}

UnitType* FindUnitTypeById(int32_t id) {
    auto found = UnitTypesById.find(id);
    if (found != UnitTypesById.end()) return found->second;
    if (const MissileType* missile = FindMissileTypeById(id)) return missile->CompanionUnitType;
    return CityUnitType && CityUnitType->Id == id ? CityUnitType : nullptr;
}

// Even with `fatal`, an unknown name yields the city type while MissingNamesTolerated is set.
UnitType* FindUnitTypeByName(std::string_view name, bool fatal) {
    if (name == "VirtualCity") return CityUnitType;
    auto found = UnitTypesByName.find(std::string(name));
    if (found != UnitTypesByName.end()) return found->second;
    if (const MissileType* missile = FindMissileTypeByName(name, false)) return missile->CompanionUnitType;
    if (!fatal) return nullptr;
    if (MissingNamesTolerated) return CityUnitType;
    WriteInfoDump("UT not found");
    FatalError("Unit Type not found %s\n", std::string(name).c_str());
}

constexpr int FirstMissileIndex = 256;
constexpr int FirstFurtherMissileIndex = 512;

// Packs three kinds into one number by dropping the low three bits of the id: 5 there gives 5 for
// a unit type, 261 for a missile and 517 for a further missile. Unit types must stay within 1 to
// 255 and missiles below 256, or TypeIdFromGlobalIndex cannot undo it.
int GetGlobalTypeIndex(const UnitType& type) {
    if (type.CompanionMissile) {
        int32_t id = type.CompanionMissile->Id;
        return (id >> 3) + (UIDKind(id) == MissileTypeKind ? FirstMissileIndex : FirstFurtherMissileIndex);
    }
    return &type == CityUnitType ? 0 : type.Id >> 3;
}

int32_t TypeIdFromGlobalIndex(int index) {
    if (index == 0) return CityKind;
    if (index < FirstMissileIndex) return UnitTypeIdFromIndex(index);
    if (index < FirstFurtherMissileIndex) return MissileTypeIdFromIndex(index - FirstMissileIndex);
    return (index - FirstFurtherMissileIndex) * 8 + FurtherMissileTypeKind;
}

UnitType* GetUnitTypeByPoolIndex(int index) {
    return index >= 0 && index < int(UnitTypeSlots.size()) ? UnitTypeSlots[index].get() : nullptr;
}

// Counts all slots, also unlisted ones, so it is the bound for pool indexes and not the size of
// UnitTypes().
int GetUnitTypeCount() { return int(UnitTypeSlots.size()); }

static const float* FindModifierValue(const UnitType& type, const Technology* technology) {
    for (const auto& [carried, value] : type.Modifiers)
        if (carried == technology) return &value;
    return nullptr;
}

// Leaves `value` alone when there is no modifier, so the result tells a missing one from a
// modifier of 0.
bool GetModifierValue(const UnitType& type, const Technology* technology, float& value) {
    const float* found = FindModifierValue(type, technology);
    if (found) value = *found;
    return found;
}

bool HasModifierFor(const UnitType& type, const Technology* technology) { return FindModifierValue(type, technology); }
