/*
 * Registers the names that rules test for, puts missile types and terrain indices in the place of
 * names, answers which technology or explosion type a rule depends on, and feeds rules into a
 * checksum stream. Resolving walks a whole set and goes down into conditions, Unless clauses and
 * nested cases. A missile type's name is erased once it is settled, while a terrain's name stays,
 * so that it can be looked up again in another map's table. The registers and their counter are
 * plain statics without a lock.
 */
#include "rules/modifiers/references.h"

#include <algorithm>

#include "core/failure.h"
#include "core/memory/bit_stream.h"
#include "core/text/text.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "state/map/terrain_type_map.h"
#include "state/technology.h"

// ---- Names that rules test for ----

static std::vector<CheckedMissileType> CheckedMissiles;
static std::vector<CheckedMissileType> CheckedTerrains;
// One counter serves both registers, so an index isn't the position in either vector. Missile type
// A, terrain B and missile type C, registered in this order, get 0, 1 and 2, though C is the
// second entry of CheckedMissiles.
static int NextCheckedIndex = 0;

// Returns the entry of a known name, compared without regard to case, or appends one. The
// reference points into the vector, so a later registration in the same register may move the
// entry; copy what is needed before that.
static const CheckedMissileType& Register(std::vector<CheckedMissileType>& names, std::string_view name) {
    for (const CheckedMissileType& known : names)
        if (EqualNoCase(known.name, name)) return known;
    // Indices serve as bit positions in 32-bit masks, so 31 is the last to be given out. The limit
    // counts both registers together: 20 missile types leave room for 12 terrains.
    if (NextCheckedIndex >= MaxCheckedMissileTypes)
        FatalError("Too many checked missile types, max = %d\n", MaxCheckedMissileTypes);
    return names.emplace_back(CheckedMissileType{std::string(name.substr(0, 63)), NextCheckedIndex++});
}

const CheckedMissileType& RegisterCheckedMissileType(std::string_view name) { return Register(CheckedMissiles, name); }
void RegisterCheckedTerrainName(std::string_view name) { Register(CheckedTerrains, name); }
const std::vector<CheckedMissileType>& CheckedMissileTypes() { return CheckedMissiles; }

// The lists and the counter belong together: a list that survived the reset would hold indices
// that are then given out a second time.
void ClearCheckedMissileTypes() {
    CheckedMissiles.clear();
    CheckedTerrains.clear();
    NextCheckedIndex = 0;
}

// ---- Resolution ----

// The families in the order in which names are settled.
template <class Visit>
static void ForEachModifier(ModifierSet& set, Visit&& visit) {
    // Visits the modifiers that stand directly in the lists. Those nested in cases are left to the
    // visitor, which has to go down into them itself.
    for (auto& lists : set.lists)
        for (int property = 0; property < ProjectedPropertyCount; property++)
            for (Modifier& modifier : lists[property]) visit(modifier, property);
}

static bool IsRangeOrSpeed(int property) { return property == RangeProperty || property == SpeedProperty; }

// The type must not be null, since its Tech is read on a match. The name must not be a view into a
// rule's own checkedName, for that string is cleared while later rules are still being compared.
void ResolveCheckedType(std::vector<ModifierCondition>& conditions, std::string_view name, MissileType* type) {
    for (ModifierCondition& condition : conditions) {
        if (condition.checkedName.empty() || condition.checkedName != name) continue;
        condition.checkedName.clear();
        condition.rangeMissileType = type;
        condition.technology = type->Tech;
    }
}

void ResolveCheckedType(Modifier& modifier, std::string_view name, MissileType* type) {
    if (!modifier.checkedName.empty() && modifier.checkedName == name) {
        modifier.checkedName.clear();
        modifier.rangeMissileType = type;
    }
    ResolveCheckedType(modifier.conditions, name, type);
    ResolveCheckedType(modifier.unless, name, type);
    for (ModifierCase& entry : modifier.cases) {
        ResolveCheckedType(entry.condition, name, type);
        ResolveCheckedType(entry.modifier, name, type);
    }
}

void ResolveCheckedType(ModifierSet& set, std::string_view name, MissileType* type) {
    ForEachModifier(set, [&](Modifier& modifier, int) { ResolveCheckedType(modifier, name, type); });
}

// Returns whether there was a name to look up, not whether the table knows it.
static bool ResolveTerrainName(const std::string& name, int32_t& index, TerrainTypeMap& terrains, bool markUsed) {
    if (name.empty()) return false;
    index = markUsed ? terrains.FindAndMark(name.c_str()) : terrains.Find(name.c_str());
    return true;
}

// The results are gathered with |= because || would stop at the first hit and leave the later
// conditions with their old index.
bool ResolveTerrain(std::vector<ModifierCondition>& conditions, TerrainTypeMap& terrains, bool markUsed) {
    bool looked = false;
    for (ModifierCondition& condition : conditions)
        looked |= ResolveTerrainName(condition.terrainName, condition.terrainIndex, terrains, markUsed);
    return looked;
}

bool ResolveTerrain(Modifier& modifier, TerrainTypeMap& terrains, bool markUsed) {
    bool looked = ResolveTerrainName(modifier.terrainName, modifier.terrainIndex, terrains, markUsed);
    looked |= ResolveTerrain(modifier.conditions, terrains, markUsed);
    looked |= ResolveTerrain(modifier.unless, terrains, markUsed);
    for (ModifierCase& entry : modifier.cases) {
        looked |= ResolveTerrain(entry.condition, terrains, markUsed);
        looked |= ResolveTerrain(entry.modifier, terrains, markUsed);
    }
    return looked;
}

// The property in whose list a modifier stands decides about marking: under Range or Speed even a
// terrain that is named just in an Unless clause or a case gets marked.
void ResolveTerrainNames(ModifierSet& set, TerrainTypeMap& terrains) {
    ForEachModifier(
        set, [&](Modifier& modifier, int property) { ResolveTerrain(modifier, terrains, IsRangeOrSpeed(property)); });
}

// ---- Questions ----

void CollectCheckedMissileTypes(const ModifierSet& set, MissileList& list, bool& enemy, bool& friendly) {
    // Looks at the modifiers' own missile types, not at those in conditions or cases. A type that
    // isn't resolved yet is null and is passed over, as is one with a negative index, which has no
    // bit in the masks.
    auto collect = [&](ModifierFamily family, bool& flag) {
        for (const ModifierList& modifiers : set.lists[family]) {
            for (const Modifier& modifier : modifiers) {
                if (!modifier.rangeMissileType || modifier.rangeMissileType->CheckedIndex < 0) continue;
                AddMissilesToList(list, modifier.rangeMissileType, 1);
                flag = true;
            }
        }
    };
    collect(AffectedByInRange, enemy);
    collect(ImprovedByInRange, friendly);
}

static const void* SubjectOf(const auto& rule) {
    return rule.technology ? static_cast<const void*>(rule.technology) : rule.explosion;
}

static bool AskAbout(const std::vector<ModifierCondition>& conditions, const void* subject) {
    return std::ranges::any_of(conditions, [subject](const ModifierCondition& c) { return SubjectOf(c) == subject; });
}

bool RefersTo(const Modifier& modifier, const void* subject) {
    // SubjectOf yields null for rules with neither technology nor explosion type, so without this
    // test a null subject would match them.
    if (!subject) return false;
    return SubjectOf(modifier) == subject || AskAbout(modifier.unless, subject) ||
           std::ranges::any_of(modifier.cases, [subject](const ModifierCase& entry) {
               return AskAbout(entry.condition, subject) || RefersTo(entry.modifier, subject);
           });
}

static bool AnyRefersTo(const ModifierList& list, const void* subject) {
    return std::ranges::any_of(list, [subject](const Modifier& modifier) { return RefersTo(modifier, subject); });
}

static bool FamilyRefersTo(const ModifierSet& set, ModifierFamily family, const void* subject) {
    return std::ranges::any_of(set.lists[family], [subject](const ModifierList& l) { return AnyRefersTo(l, subject); });
}

// The families by unit and by terrain aren't asked: a technology that is named just under
// ImprovedByUnit gives false.
bool RefersTo(const ModifierSet& set, const void* subject) {
    for (ModifierFamily family :
         {AffectedByExplosion, ImprovedByTechnology, AffectedByTechnology, ImprovedByInRange, AffectedByInRange})
        if (FamilyRefersTo(set, family, subject)) return true;
    return false;
}

bool IsImprovedByTechnology(const ModifierSet& set, const Technology* technology) {
    return FamilyRefersTo(set, ImprovedByTechnology, technology);
}

bool HasOverrideFor(const ModifierSet& set, const Technology* technology) {
    return std::ranges::any_of(set.List(ImprovedByTechnology, MovieProperty),
                               [technology](const Modifier& modifier) { return modifier.technology == technology; });
}

// ---- Checksums ----

void Write(const ModifierCondition& condition, BitStream& stream) {
    stream.WriteUInt32(condition.kind);
    stream.WriteBit(condition.negate);
    stream.WriteBit(condition.otherSide);
    switch (condition.kind) {
        case TechnologyCondition:
        case UnitTechnologyCondition:
            stream.WriteUInt16(condition.technology ? condition.technology->uid : 0);
            break;
        case InRangeFriendlyCondition:
        case InRangeEnemyCondition:
            stream.WriteString(condition.checkedName);
            break;
        case ExplosionCondition:
            stream.WriteUInt32(condition.explosion ? condition.explosion->id : 0);
            break;
        case TerrainCondition:
            stream.WriteString(condition.terrainName);
            break;
    }
}

// Optional parts are written without a mark of their absence, so the stream serves for comparison
// and can't be read back. A missile type goes in by name until it is settled and by Id afterwards,
// so peers have to write at the same stage to get equal sums.
void Write(const Modifier& modifier, int property, BitStream& stream) {
    stream.WriteByte(uint8_t(property));
    if (modifier.technology) stream.WriteUInt16(modifier.technology->uid);
    if (modifier.explosion) stream.WriteUInt32(modifier.explosion->id);
    if (!modifier.terrainName.empty()) stream.WriteString(modifier.terrainName);
    if (!modifier.checkedName.empty()) stream.WriteString(modifier.checkedName);
    if (modifier.rangeMissileType) stream.WriteUInt32(modifier.rangeMissileType->Id);
    stream.WriteUInt32(modifier.operation);
    stream.WriteFloatMilli(modifier.value);
    stream.WriteFloatMilli(modifier.minBound);
    stream.WriteFloatMilli(modifier.maxBound);
    if (modifier.tableTechnology) stream.WriteUInt16(modifier.tableTechnology->uid);
    if (!modifier.cases.empty()) stream.WriteUInt32(uint32_t(modifier.cases.size()));
    for (const ModifierCase& entry : modifier.cases) {
        for (const ModifierCondition& condition : entry.condition) Write(condition, stream);
        // The 0 takes the place of the property, which the enclosing modifier has already written.
        Write(entry.modifier, 0, stream);
    }
    for (const ModifierCondition& condition : modifier.unless) Write(condition, stream);
}

void Write(const ModifierSet& set, BitStream& stream) {
    // The order of the families is part of the result: peers that walked them differently would
    // get different sums from the same rules.
    for (ModifierFamily family :
         {ImprovedByTechnology, ImprovedByUnit, ImprovedByTerrain, ImprovedByInRange, AffectedByTechnology,
          AffectedByUnit, AffectedByTerrain, AffectedByInRange, AffectedByExplosion})
        for (int property = 0; property < ProjectedPropertyCount; property++)
            for (const Modifier& modifier : set.List(family, property)) Write(modifier, property, stream);
}
