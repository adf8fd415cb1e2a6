#pragma once

#include <string_view>

#include "rules/modifiers/modifier.h"
#include "state/missile_list.h"

class BitStream;
struct TerrainTypeMap;

// What modifiers refer to: names that are settled after reading, and questions about them.

// A missile type that some rule tests for by name gets an index, and with it a bit in the masks of units. Names of
// terrains that modifiers depend on take indices from the same 32.
struct CheckedMissileType {
    std::string name;
    int32_t index = 0;
};
constexpr int MaxCheckedMissileTypes = 32;
const CheckedMissileType& RegisterCheckedMissileType(std::string_view name);
void RegisterCheckedTerrainName(std::string_view name);
const std::vector<CheckedMissileType>& CheckedMissileTypes();  // in the order of their first mention
void ClearCheckedMissileTypes();                               // both registers and the counter

// Puts the missile type in the place of its name.
void ResolveCheckedType(Modifier& modifier, std::string_view name, MissileType* type);
void ResolveCheckedType(std::vector<ModifierCondition>& conditions, std::string_view name, MissileType* type);
void ResolveCheckedType(ModifierSet& set, std::string_view name, MissileType* type);

// Looks up the names of terrains in the loaded map's table. Terrains on which Range or Speed depend are marked there.
bool ResolveTerrain(Modifier& modifier, TerrainTypeMap& terrains, bool markUsed);
bool ResolveTerrain(std::vector<ModifierCondition>& conditions, TerrainTypeMap& terrains, bool markUsed);
void ResolveTerrainNames(ModifierSet& set, TerrainTypeMap& terrains);
void ResolveTerrainNames(TerrainTypeMap& terrains);  // of all loaded rules

// Adds the checked missile types that the set's InRange modifiers name; the flags are only ever set.
void CollectCheckedMissileTypes(const ModifierSet& set, MissileList& list, bool& enemy, bool& friendly);

// The subject is a technology or an explosion type.
bool RefersTo(const Modifier& modifier, const void* subject);
bool RefersTo(const ModifierSet& set, const void* subject);
bool IsImprovedByTechnology(const ModifierSet& set, const Technology* technology);
bool HasOverrideFor(const ModifierSet& set, const Technology* technology);

// For the checksums by which peers compare their rules.
void Write(const ModifierSet& set, BitStream& stream);
void Write(const Modifier& modifier, int property, BitStream& stream);
void Write(const ModifierCondition& condition, BitStream& stream);
