#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/color.h"
#include "core/geometry/vector_math.h"
#include "rules/modifiers/modifier.h"
#include "state/unit_type_list.h"
#include "state/units/unit_class.h"

struct AtlasSprite;
class BitStream;
class Parser;
struct ImageVariants;

// One bit for each unit and missile type, see GetGlobalTypeIndex.
constexpr int GlobalTypeCount = 768;
using GlobalTypeSet = std::bitset<GlobalTypeCount>;

// A kind of sensor. Ranges are in km, heights as those of units.
struct RadarType : BorneModifiers {
    std::string name;
    int32_t PoolIndex = -1;
    bool PreciseTargeting = false;
    bool CanCalculateLaunchPosition = false;
    bool CanSeeUnderIce = false;
    std::array<bool, UnitClassCount> CanDetect{};
    std::vector<std::string> CanDetectNames;  // unit types, until they are all read
    UnitTypeCountList detectableTypes;
    GlobalTypeSet detectableTypeSet;

    float Range = 20;
    float MaxHeight = 100;
    float MinRange = 0, Sector = 2 * Pi, Precision = 1;  // of these only the checksum knows

    Color RadarColor{0, 0, 0.15f, 0.15f};
    bool shown = true;
    uint32_t GlobalShowType = 0;  // the range displays that show it
    Technology* Tech = nullptr;
    std::shared_ptr<ImageVariants> icon;
};

struct RadarReference {
    RadarType* radar = nullptr;
    bool DefaultOff = false;
};
using RadarReferenceList = std::vector<RadarReference>;

// Radars of a unit type: those without a technology are the standard ones, the others replace them while theirs is
// researched and the clauses hold.
struct RadarEntry {
    RadarReferenceList references;
    Technology* technology = nullptr;
    std::vector<ModifierCondition> clauses;
};
using RadarEntryList = std::vector<RadarEntry>;

// The standard ones stand last; null without any.
inline RadarEntry* FindStandardRadars(RadarEntryList& entries) {
    return entries.empty() || entries.back().technology ? nullptr : &entries.back();
}

const std::vector<RadarType*>& RadarTypes();  // in the order of the file
void LoadRadarTypes(Parser& reader);
void FreeRadarTypes();
// Letter case counts. A missing one is null, or fatal if asked for.
RadarType* FindRadarTypeByName(std::string_view name, bool fatal);
inline int GetRadarTypePoolIndex(const RadarType& radar) { return radar.PoolIndex; }
RadarReference ReadRadarReference(Parser& reader);  // "NAME" [DefaultOff]
void LinkDetectableTypes(RadarType& radar);
void SerializeRadarEntry(const RadarEntry& entry, BitStream& stream);
bool HasSameClauses(const RadarEntry& entry, const std::vector<ModifierCondition>& clauses);

// The radars that apply; null without any.
const RadarReferenceList* GetRadarTypeForUnit(const Unit* unit);
const RadarReferenceList* GetRadarTypeForUnitIgnoringTechnology(const Unit* unit, const Technology* technology);
const RadarReferenceList* SelectRadarEntryForPlayer(const RadarEntryList& entries, int player);
const RadarReferenceList* SelectRadarEntryForPlayer(const UnitType& type, int player);

const AtlasSprite* GetIconForPlayer(const RadarType& radar, int player);
bool CanDetectClass(const RadarType& radar, int unitClass);
bool CanDetectUnitType(const RadarType& radar, const UnitType& type);

// The radar's values for its bearer. Those against a target are -1 when the radar can't see it.
float GetBaseValue(const RadarType& radar, int property);
float GetProjectedValue(const RadarType& radar, int property, const Unit* unit);
float GetProjectedValue(const RadarType& radar, int property, const UnitType* type, int player);
float GetProjectedValue(const RadarType& radar, int property, const Unit& observer, const Unit& target);
float GetProjectedValue(const RadarType& radar, int property, const UnitType* type, int player,
                        const UnitType* targetType, int targetOwner);
float GetProjectedValue(const RadarType& radar, int property, const UnitType* type, int player, const Unit* target);

void RecomputeProjectedValues(RadarType& radar, int player);
void RecomputeRadarProjectedValues(int player);  // -1 for every player

bool ReferencesTechnology(const RadarType& radar, const void* subject);  // or an explosion type
