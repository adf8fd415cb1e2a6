/*
 * Chooses the radar references that apply to a unit or player, and computes a radar's range and
 * maximum elevation with modifiers applied. Selection walks a unit type's entries in order and
 * tests technology and clauses. Queries that involve a target first ask whether the radar can
 * detect it and answer NotSeen if not; the others go straight to BorneValue or the base value.
 * Tables for one player or for all of them are refilled by the recompute functions.
 */
#include <algorithm>

#include "rules/modifiers/borne_value.h"
#include "rules/modifiers/references.h"
#include "rules/radars/radar_type.h"
#include "rules/technologies/research.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/units/unit.h"

// ---- The radars that apply ----

static const RadarReferenceList* SelectEntry(const RadarEntryList& entries, int player, const ModifierContext& context,
                                             const Technology* ignored) {
    // The first fit wins, so order matters. An entry without technology ends the search with its
    // clauses untested: of A (not available), B (no technology) and C, B is taken and C never
    // looked at.
    for (const RadarEntry& entry : entries) {
        if (!entry.technology) return &entry.references;
        // `ignored` may be null, which excludes nothing, as entries that get here have a
        // technology.
        if (entry.technology != ignored && MayUseTechnology(*entry.technology, player, context.headWorld) &&
            TestAll(entry.clauses, context))
            return &entry.references;
    }
    // When nothing fits, the first entry serves even if its technology is the ignored one. Null
    // means the list is empty.
    return entries.empty() ? nullptr : &entries.front().references;
}

// Tells what the unit would use without that technology. The result points into the unit's type
// and isn't the caller's to free.
const RadarReferenceList* GetRadarTypeForUnitIgnoringTechnology(const Unit* unit, const Technology* technology) {
    if (!unit || !unit->Type) return nullptr;
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    context.SetSelfUnit(*unit);
    return SelectEntry(unit->Type->RadarEntries, unit->Owner, context, technology);
}

const RadarReferenceList* GetRadarTypeForUnit(const Unit* unit) {
    return GetRadarTypeForUnitIgnoringTechnology(unit, nullptr);
}

// There is no unit here, so the clauses are tested against the player alone.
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
    // One listed unit type is enough for its class, so true doesn't mean that the whole class is
    // seen. `unitClass` has to be a valid index.
    return radar.CanDetect[unitClass] || std::ranges::any_of(radar.detectableTypes, [=](const UnitTypeCountNode& node) {
               return node.type->UnitClass == unitClass;
           });
}

bool CanDetectUnitType(const RadarType& radar, const UnitType& type) {
    // The bound is tested before indexing. A type whose class lies beyond the array can still be
    // detected as a listed type.
    return (type.UnitClass < UnitClassCount && radar.CanDetect[type.UnitClass]) ||
           radar.detectableTypeSet[GetGlobalTypeIndex(type)];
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

static float GetModifierScale(const RadarType&, int) { return 1; }

// Negative, so that callers can tell an unseen target from a value of 0.
constexpr float NotSeen = -1;

// Serves observers given as a unit or as a type with its player; `bearer` is passed on to
// BorneValue as it comes.
template <class... Bearer>
static float GetValueIfSeen(const RadarType& radar, int property, const Unit& target, const Bearer&... bearer) {
    if (!CanDetectUnitType(radar, *GetEffectiveType(target))) return NotSeen;
    if (!radar.CanSeeUnderIce && target.Medium == UnderIce) return NotSeen;
    // Computed for this pair, because modifiers can change the maximum elevation as well as the
    // range.
    const float maxHeight = BorneValue(radar, MaxElevationProperty).For(bearer..., &target);
    if (property == MaxElevationProperty) return maxHeight;
    // With a maximum of 500, a target at 500 is in reach and one at 501 is NotSeen. The maximum
    // itself is returned above without this test.
    return maxHeight >= target.Position.height ? BorneValue(radar, property).For(bearer..., &target) : NotSeen;
}

// Without a unit there is nobody to apply modifiers for, so the plain base value is returned.
float GetProjectedValue(const RadarType& radar, int property, const Unit* unit) {
    return unit ? BorneValue(radar, property).For(*unit) : GetBaseValue(radar, property);
}

float GetProjectedValue(const RadarType& radar, int property, const UnitType* type, int player) {
    return BorneValue(radar, property).For(type, player);
}

float GetProjectedValue(const RadarType& radar, int property, const Unit& observer, const Unit& target) {
    return GetValueIfSeen(radar, property, target, observer);
}

float GetProjectedValue(const RadarType& radar, int property, const UnitType* type, int player,
                        const UnitType* targetType, int targetOwner) {
    // Only types are known here, so neither ice nor height is tested.
    if (!CanDetectUnitType(radar, *targetType)) return NotSeen;
    return BorneValue(radar, property).For(type, player, targetType, targetOwner);
}

// `target` must not be null, although it comes as a pointer.
float GetProjectedValue(const RadarType& radar, int property, const UnitType* type, int player, const Unit* target) {
    return GetValueIfSeen(radar, property, *target, type, player);
}

// ---- Tables ----

void RecomputeProjectedValues(RadarType& radar, int player) { FillTables(radar, nullptr, player); }

void RecomputeRadarProjectedValues(int player) {
    // A negative player means all of them: -1 runs from 0 to PlayerCount - 1, while 3 runs from 3
    // to 3.
    int first = player < 0 ? 0 : player;
    int last = player < 0 ? PlayerCount - 1 : player;
    for (RadarType* radar : RadarTypes())
        for (int i = first; i <= last; i++) RecomputeProjectedValues(*radar, i);
}

// ---- References ----

bool ReferencesTechnology(const RadarType& radar, const void* subject) {
    return radar.Modifiers && RefersTo(*radar.Modifiers, subject);
}
