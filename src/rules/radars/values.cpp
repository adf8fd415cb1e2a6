#include "rules/modifiers/values.h"

#include <algorithm>

#include "rules/modifiers/references.h"
#include "rules/radars/radar_type.h"
#include "rules/technologies/research.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/units/unit.h"

constexpr uint8_t NoBlock = 255;

// ---- The radars that apply ----

static const RadarReferenceList* SelectEntry(const RadarEntryList& entries, int player, const ModifierContext& context,
                                             const Technology* ignored) {
    for (const RadarEntry& entry : entries) {
        if (!entry.technology) return &entry.references;
        if (entry.technology != ignored && MayUseTechnology(*entry.technology, player, context.headWorld) &&
            TestAll(entry.clauses, context))
            return &entry.references;
    }
    return entries.empty() ? nullptr : &entries.front().references;
}

const RadarReferenceList* GetRadarTypeForUnitIgnoringTechnology(const Unit* unit, const Technology* technology) {
    if (!unit || !unit->Type) return nullptr;
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    context.SetSelfUnit(*unit);
    return SelectEntry(unit->Type->RadarEntries, unit->Owner, context, technology);
}

const RadarReferenceList* GetRadarTypeForUnit(const Unit* unit) {
    return GetRadarTypeForUnitIgnoringTechnology(unit, nullptr);
}

const RadarReferenceList* SelectRadarEntryForPlayer(const RadarEntryList& entries, int player) {
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    context.SetSelf(player, nullptr, nullptr);
    return SelectEntry(entries, player, context, nullptr);
}

const RadarReferenceList* SelectRadarEntryForPlayer(const UnitType& type, int player) {
    return SelectRadarEntryForPlayer(type.RadarEntries, player);
}

// ---- What they see ----

bool CanDetectClass(const RadarType& radar, int unitClass) {
    return radar.CanDetect[unitClass] || std::ranges::any_of(radar.detectableTypes, [=](const UnitTypeCountNode& node) {
               return node.type->UnitClass == unitClass;
           });
}

bool CanDetectUnitType(const RadarType& radar, const UnitType& type) {
    return (type.UnitClass < UnitClassCount && radar.CanDetect[type.UnitClass]) ||
           radar.detectableTypeSet[GetGlobalTypeIndex(type)];
}

constexpr float NotSeen = -1;
constexpr int UnderIce = 1;  // Unit::Medium

static bool CanSee(const RadarType& radar, int property, const Unit* observer, const UnitType* type, int player,
                   const Unit& target) {
    if (!CanDetectUnitType(radar, *GetEffectiveType(target))) return false;
    if (!radar.CanSeeUnderIce && target.Medium == UnderIce) return false;
    if (property == MaxElevationProperty) return true;
    float maxHeight = observer ? GetValueForUnitPair(radar, MaxElevationProperty, observer, &target)
                               : GetValueForTypeAgainstUnit(radar, MaxElevationProperty, type, player, &target);
    return maxHeight >= target.Position.height;
}

// ---- Values ----

float GetBaseValue(const RadarType& radar, int property) {
    switch (property) {
        case RangeProperty:
            return radar.Range;
        case MaxElevationProperty:
            return radar.MaxHeight;
        default:
            return 0;
    }
}

float GetTableValue(const RadarType& radar, int property, const UnitType& type, int player) {
    if (player < 0 || player >= ProjectedTable::Players) {  // nobody's units have no row
        float value = GetBaseValue(radar, property);
        ModifierContext context = ModifierContext::InitForLocalPlayer();
        ApplyImprovementsForType(*radar.Modifiers, property, value, &type, player, context);
        return value;
    }
    size_t index = type.PoolIndex;
    if (index < radar.unitTypeBlocks.size() && radar.unitTypeBlocks[index] != NoBlock)
        return ReadProjectedTableValue(type.ProjectedTables[radar.unitTypeBlocks[index]], player, property);
    return ReadProjectedTableValue(radar.projectedTable, player, property);
}

// The value from which an evaluation by kind starts; `apply` and `evaluate` finish it.
template <class Apply, class Evaluate>
static float Project(const RadarType& radar, int property, const UnitType* type, int player, Apply&& apply,
                     Evaluate&& evaluate) {
    int kind = radar.Modifiers && type ? radar.Modifiers->kinds[property] : int(NoModifiers);
    bool tabulated = kind == PerPlayer || kind == PerPlayerAndSituational;
    float value = tabulated ? GetTableValue(radar, property, *type, player) : GetBaseValue(radar, property);
    if (kind == NoModifiers || kind == PerPlayer) return value;
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    if (kind == PerUnit)
        evaluate(*radar.Modifiers, value, context);
    else
        apply(*radar.Modifiers, value, context);
    return value;
}

float GetProjectedValueForUnit(const RadarType& radar, int property, const Unit* unit) {
    if (!unit) return GetBaseValue(radar, property);
    return Project(
        radar, property, unit->Type, unit->Owner,
        [&](auto& set, float& value, auto& context) { ApplySituationForUnit(set, property, value, *unit, context); },
        [&](auto& set, float& value, auto& context) { EvaluateForUnit(set, property, value, unit, context); });
}

float GetProjectedValueForUnitType(const RadarType& radar, int property, const UnitType* type, int player) {
    return Project(
        radar, property, type, player, [](auto&, float&, auto&) {},
        [&](auto& set, float& value, auto& context) {
            ApplyImprovementsForType(set, property, value, type, player, context);
        });
}

float GetValueForUnitPair(const RadarType& radar, int property, const Unit* observer, const Unit* target) {
    if (!observer) return GetBaseValue(radar, property);
    return Project(
        radar, property, observer->Type, observer->Owner,
        [&](auto& set, float& value, auto& context) {
            context.SetOther(target ? target : observer);
            ApplySituationAndOpponent(set, property, value, *observer, target, context);
        },
        [&](auto& set, float& value, auto& context) {
            EvaluateModifierTreeForUnit(set, property, value, *observer, target, context);
        });
}

float GetValueAgainstUnit(const RadarType& radar, int property, const Unit* observer, const Unit* target) {
    if (!CanSee(radar, property, observer, nullptr, -1, *target)) return NotSeen;
    return GetValueForUnitPair(radar, property, observer, target);
}

float GetValueAgainstUnitType(const RadarType& radar, int property, const Unit* observer, const UnitType* targetType,
                              int targetOwner) {
    const UnitType* type = observer ? observer->Type : nullptr;
    return GetValueForTypeAgainstType(radar, property, type, observer ? observer->Owner : -1, targetType, targetOwner);
}

float GetValueForTypeAgainstType(const RadarType& radar, int property, const UnitType* type, int player,
                                 const UnitType* targetType, int targetOwner) {
    if (!CanDetectUnitType(radar, *targetType)) return NotSeen;
    return Project(
        radar, property, type, player,
        [&](auto& set, float& value, auto& context) {
            ApplyOpponentTypeEffects(set, property, value, type, player, targetType, targetOwner, context);
        },
        [&](auto& set, float& value, auto& context) {
            EvaluateForTypeAgainstType(set, property, value, type, player, targetType, targetOwner, context);
        });
}

float GetValueForTypeAgainstUnit(const RadarType& radar, int property, const UnitType* type, int player,
                                 const Unit* target) {
    if (!CanSee(radar, property, nullptr, type, player, *target)) return NotSeen;
    return Project(
        radar, property, type, player,
        [&](auto& set, float& value, auto& context) {
            ApplyOpponentEffects(set, property, value, type, player, target, context);
        },
        [&](auto& set, float& value, auto& context) {
            EvaluateForTypeAgainstUnit(set, property, value, type, player, target, context);
        });
}

// ---- Tables ----

void SetUnitTypeBlock(RadarType& radar, int unitTypePoolIndex, uint8_t block) {
    if (radar.unitTypeBlocks.empty()) radar.unitTypeBlocks.assign(GetUnitTypeCount(), NoBlock);
    radar.unitTypeBlocks[unitTypePoolIndex] = block;
}

static void FillRow(ProjectedTable& table, const RadarType& radar, const UnitType* type, int player) {
    for (int property = 0; property < NumericPropertyCount; property++) {
        float value = GetBaseValue(radar, property);
        int kind = radar.Modifiers->kinds[property];
        if (kind == PerPlayer || kind == PerPlayerAndSituational) {
            ModifierContext context = ModifierContext::InitForLocalPlayer();
            if (type)
                ApplyImprovementsForType(*radar.Modifiers, property, value, type, player, context);
            else
                ApplyTechnologyImprovements(*radar.Modifiers, property, value, player, context);
        }
        WriteProjectedTableValue(table, player, property, value);
    }
}

void RecomputeProjectedValues(RadarType& radar, int player) {
    if (!radar.Modifiers) return;
    for (size_t i = 0; i < radar.unitTypeBlocks.size(); i++) {
        UnitType* type = GetUnitTypeByPoolIndex(int(i));
        if (radar.unitTypeBlocks[i] != NoBlock && type)
            FillRow(type->ProjectedTables[radar.unitTypeBlocks[i]], radar, type, player);
    }
    FillRow(radar.projectedTable, radar, nullptr, player);
}

void RecomputeRadarProjectedValues(int player) {
    int first = player < 0 ? 0 : player;
    int last = player < 0 ? PlayerCount - 1 : player;
    for (RadarType* radar : RadarTypes())
        for (int i = first; i <= last; i++) RecomputeProjectedValues(*radar, i);
}

// ---- References ----

bool ReferencesTechnology(const RadarType& radar, const void* subject) {
    return radar.Modifiers && RefersTo(*radar.Modifiers, subject);
}
