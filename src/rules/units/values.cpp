/*
 * Gives the numeric properties of unit types, from the plain value of the definition to what a
 * player or a single unit has through modifiers. The named getters pass through GetProjectedValue
 * to BorneValue, or to the missile type where a companion stands for one. Values that depend on
 * the player are also kept in tables: AssignProjectedTableSlots must first give a type its tables,
 * then the recompute functions fill them. A recompute for all players may end by copying the
 * tables to the head world.
 */
#include "rules/units/values.h"

#include "core/failure.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/borne_value.h"
#include "rules/visit_stamps.h"
#include "state/player.h"
#include "state/units/unit.h"

// The city has a short list of its own. Production, science and espionage start from 1 here, while
// an ordinary type gives 0 for them; range and speed are 0 whatever the record holds.
static float GetCityBaseValue(const UnitType& type, int property) {
    switch (property) {
        case SizeProperty:
            return type.Size;
        case MaxNumberOnMapProperty:
            return float(type.MaxNumberOnMap);
        case RepairRangeProperty:
            return type.RepairRange;
        case PowerProperty:
            return type.Power;
        case ResupplyRangeProperty:
            return type.ResupplyRange;
        case ProductionProperty:
        case ScienceProperty:
        case EspionageProperty:
            return 1;
        default:
            return 0;
    }
}

float GetBaseValue(const UnitType& type, int property) {
    if (&type == CityUnitType) return GetCityBaseValue(type, property);
    switch (property) {
        case RangeProperty:
            return type.Range;
        case SizeProperty:
            return type.Size;
        case MaxNumberOnMapProperty:
            return float(type.MaxNumberOnMap);
        case VirtualSpeedProperty:
            // The global modifier is already part of the base value for both speeds, so a caller
            // must not apply it again. With a Speed of 20 and a modifier of 1.5 the base is 30.
            return type.VirtualSpeed * GlobalSpeedModifier;
        case SpeedProperty:
            return type.Speed * GlobalSpeedModifier;
        case TurnSpeedProperty:
            return type.TurnSpeed;
        case RepairRangeProperty:
            return type.RepairRange;
        case ProductionCostProperty:
            return type.ProductionCost;
        case MaxElevationProperty:
            return type.MaxElevation;
        case MinElevationProperty:
            return type.MinElevation;
        case PowerProperty:
            return type.Power;
        case DisassembleTimeProperty:
            return type.DisassembleTime;
        case AttackDelayProperty:
            return type.AttackDelay;
        case AttackOnMoveProperty:
            return type.AttackOnMove;
        case ResupplyRangeProperty:
            return type.ResupplyRange;
        case ModelLaunchTimeProperty:
            return type.ModelLaunchTime;
        case CanBeBuiltProperty:
            return type.CanBeBuilt;
        // A movie is no number, so asking for it here is an error of the caller and fatal, unlike
        // other properties without a value, which give 0.
        case MovieProperty:
            FatalError("Trying to access invalid projected value\n");
        default:
            return 0;
    }
}

static float GetModifierScale(const UnitType&, int property) {
    return property == SpeedProperty || property == VirtualSpeedProperty ? GlobalSpeedModifier : 1;
}

float GetProjectedValue(const UnitType& type, int property, int player) {
    return BorneValue(type, property).For(player);
}
float GetProjectedValue(const UnitType& type, int property, const Unit& unit, const Unit* other) {
    return BorneValue(type, property).For(unit, other);
}
float GetFullyImprovedValue(const UnitType& type, int property) { return BorneValue(type, property).AtBest(&type); }

// ---- The properties by name. A companion answers for its missile. ----

static float GetForPlayer(const UnitType& type, int property, int player) {
    // A companion's own record is bypassed, so for the getters built on this, changing its fields
    // has no effect on the result.
    return type.CompanionMissile ? GetProjectedValue(*type.CompanionMissile, property, player)
                                 : GetProjectedValue(type, property, player);
}

static float GetForUnit(const UnitType& type, int property, const Unit& unit) {
    // No target is given, so the missile's value is asked for without an opponent.
    return type.CompanionMissile ? GetValueAgainstTarget(*type.CompanionMissile, property, unit, nullptr, false)
                                 : GetProjectedValue(type, property, unit, nullptr);
}

// What missiles don't have.
static float GetUnlessMissile(const UnitType& type, int property, const Unit& unit) {
    return type.CompanionMissile ? 0 : GetProjectedValue(type, property, unit, nullptr);
}

float GetRange(const UnitType& type, int player) { return GetForPlayer(type, RangeProperty, player); }
float GetRangeForUnit(const UnitType& type, const Unit& unit) { return GetForUnit(type, RangeProperty, unit); }
// Size doesn't go through GetForPlayer: a companion answers from its own record here. The same
// holds for power, disassemble time, attack delay, attack on move and model launch time below.
float GetSize(const UnitType& type, int player) { return GetProjectedValue(type, SizeProperty, player); }
float GetVirtualSpeed(const UnitType& type, int player) {
    return type.CompanionMissile ? 0 : GetProjectedValue(type, VirtualSpeedProperty, player);
}
float GetVirtualSpeedForUnit(const UnitType& type, const Unit& unit) {
    return GetUnlessMissile(type, VirtualSpeedProperty, unit);
}
float GetSpeed(const UnitType& type, int player) { return GetForPlayer(type, SpeedProperty, player); }
float GetSpeedForUnit(const UnitType& type, const Unit& unit) { return GetForUnit(type, SpeedProperty, unit); }
float GetTurnSpeed(const UnitType& type, int player) { return GetForPlayer(type, TurnSpeedProperty, player); }
float GetTurnSpeedForUnit(const UnitType& type, const Unit& unit) { return GetForUnit(type, TurnSpeedProperty, unit); }
float GetRepairRangeForUnit(const UnitType& type, const Unit& unit) {
    return GetUnlessMissile(type, RepairRangeProperty, unit);
}
float GetProductionCost(const UnitType& type, int player) { return GetForPlayer(type, ProductionCostProperty, player); }
// The plain name stands for the maximum elevation; the minimum has its own getter.
float GetElevation(const UnitType& type, int player) { return GetForPlayer(type, MaxElevationProperty, player); }
float GetMinElevation(const UnitType& type, int player) { return GetForPlayer(type, MinElevationProperty, player); }
float GetPower(const UnitType& type, int player) { return GetProjectedValue(type, PowerProperty, player); }
float GetPowerForUnit(const UnitType& type, const Unit& unit) {
    return GetProjectedValue(type, PowerProperty, unit, nullptr);
}
float GetDisassembleTime(const UnitType& type, int player) {
    return GetProjectedValue(type, DisassembleTimeProperty, player);
}
float GetAttackDelay(const UnitType& type, int player) { return GetProjectedValue(type, AttackDelayProperty, player); }
float GetAttackDelayForUnit(const UnitType& type, const Unit& unit) {
    return GetProjectedValue(type, AttackDelayProperty, unit, nullptr);
}
// The property is a number that modifiers can change, so anything above 0 counts as yes.
bool HasAttackOnMove(const UnitType& type, int player) {
    return GetProjectedValue(type, AttackOnMoveProperty, player) > 0;
}
float GetResupplyRangeForUnit(const UnitType& type, const Unit& unit) {
    return GetUnlessMissile(type, ResupplyRangeProperty, unit);
}
float GetModelLaunchTimeForUnit(const UnitType& type, const Unit& unit) {
    return GetProjectedValue(type, ModelLaunchTimeProperty, unit, nullptr);
}
// Asks for no player or unit and therefore errs towards yes: a type whose two ranges are 0 still
// passes if it has a modifier of either, even one that nobody has gained yet.
bool MayServeOthers(const UnitType& type) {
    const ModifierSet* modifiers = type.ModifierSet.get();
    auto isModified = [&](int property) { return modifiers && modifiers->kinds[property] != NoModifiers; };
    return type.ResupplyRange > 0 || type.RepairRange > 0 || isModified(ResupplyRangeProperty) ||
           isModified(RepairRangeProperty);
}

// ---- Tables ----

void RecomputeProjectedValuesForPlayer(UnitType& type, int player) {
    // The first table belongs to the type itself only if its own modifiers have player values.
    // Without this test, the front table could be that of a radar or missile and would be
    // overwritten. Types that have no tables yet are passed over.
    if (type.ProjectedTables.empty() || !type.ModifierSet || !type.ModifierSet->HasPlayerValues()) return;
    for (int property = 0; property < NumericPropertyCount; property++) {
        const float value = BorneValue(type, property).WorkOutForTable(&type, player);
        WriteProjectedTableValue(type.ProjectedTables.front(), player, property, value);
    }
}

void RecomputeUnitTypeProjectedValues(int player) {
    // A negative player means all of them, from 0 to PlayerCount - 1.
    int first = player < 0 ? 0 : player;
    int last = player < 0 ? PlayerCount - 1 : player;
    for (int i = first; i <= last; i++) {
        for (UnitType* type : UnitTypes()) RecomputeProjectedValuesForPlayer(*type, i);
        // UnitTypes() leaves the city out, so it needs its own call, and may not exist.
        if (CityUnitType) RecomputeProjectedValuesForPlayer(*CityUnitType, i);
    }
}

void RecomputeProjectedValues(int player) {
    RecomputeUnitTypeProjectedValues(player);
    RecomputeRadarProjectedValues(player);
    RecomputeMissileProjectedValues(player);
    // Only a recompute for all players copies, and only while CurrentWorldHalf() gives zero. After
    // one for a single player, this function leaves the head world's tables as they were.
    if (player < 0 && !CurrentWorldHalf()) CopyProjectedValuesToHeadWorld();
}

void CopyProjectedValuesToHeadWorld() {
    CopyMissileTablesToHeadWorld();
    for (RadarType* radar : RadarTypes()) radar->OwnTable.CopyToHeadWorld();
    // Goes through the pool rather than UnitTypes(), because that list lacks companions, which
    // occupy slots in the pool too.
    for (int i = 0; i < GetUnitTypeCount(); i++)
        for (ProjectedTable& table : GetUnitTypeByPoolIndex(i)->ProjectedTables) table.CopyToHeadWorld();
}

constexpr int MaxProjectedTables = 254;  // a table's number is a byte; 255 means none

// Numbers the tables that a type needs: its own first, then one for each different radar and
// missile with player values. With own values, one such radar and three such missiles, the type
// has number 0, the radar 1 and the missiles 2 to 4, five tables in all.
void AssignProjectedTableSlots(UnitType& type) {
    HeldVisitStamps seen;
    // Becomes 1 or 0, so number 0 is reserved for the type's own table or else goes to the first
    // radar or missile that needs one.
    int count = type.ModifierSet && type.ModifierSet->HasPlayerValues();
    auto assign = [&](BorneModifiers& borne) {
        if (!borne.Modifiers || !borne.Modifiers->HasPlayerValues()) return;
        // Tested before the number is given, so 253 is the highest one and 255 stays free for its
        // special meaning.
        if (count >= MaxProjectedTables) FatalError("Too many cache indexes for unit type %s\n", type.Name.c_str());
        // Made on first need, with an entry for each type in the pool. All unit types must have
        // their slots by then, as PoolIndex is used as the position. Bearers without a number keep
        // OwnTableAlone.
        if (borne.TableOfBearer.empty()) borne.TableOfBearer.assign(GetUnitTypeCount(), BorneModifiers::OwnTableAlone);
        borne.TableOfBearer[type.PoolIndex] = uint8_t(count++);
    };
    // The stamps are shared by all configurations and variants, so a missile that occurs in
    // several of them takes one number.
    auto assignMissiles = [&](const MissileList& list) {
        for (const MissileLoadEntry& entry : list)
            if (seen->TestAndMarkMissileType(entry.type)) assign(*entry.type);
    };

    for (const RadarEntry& entry : type.RadarEntries) {
        for (const RadarReference& reference : entry.references) {
            RadarType& radar = *reference.radar;
            // A second number for the same radar would replace the first in TableOfBearer and
            // leave a table that nothing refers to.
            if (seen->IsRadarTypeMarked(&radar)) continue;
            seen->MarkRadarType(&radar);
            assign(radar);
        }
    }
    for (const WeaponConfig& config : type.WeaponConfigs) {
        assignMissiles(config.Missiles);
        for (const WeaponConfigVariant& variant : config.Variants) assignMissiles(variant.weapons);
    }
    // Replaces whatever tables there were with new ones, so the values must be worked out again
    // after this.
    type.ProjectedTables.assign(count, {});
}
