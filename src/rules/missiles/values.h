#pragma once

#include <cstdint>

#include "rules/missiles/missile_type.h"
#include "state/missile_list.h"

struct AtlasSprite;
struct UnitModel;

// A missile's values as modifiers change them for a player, a launcher or a target.
float GetBaseValue(const MissileType& type, int property);
float GetProjectedValue(const MissileType& type, int property, int player);
float GetProjectedValue(const MissileType& type, int property, const Unit* launcher);
float GetProjectedValue(const MissileType& type, int property, const UnitType* unitType, int player);
float GetProjectedValue(const MissileType& type, int property, const UnitType* unitType, int player,
                        const UnitType* targetType, int targetPlayer);
float GetProjectedValue(const MissileType& type, int property, const UnitType* unitType, int player,
                        const Unit* target);
float GetProjectedValue(const MissileType& type, int property, const Unit& launcher, const Unit* target);
float GetFullyImprovedValue(const MissileType& type, int property, const UnitType* unitType);  // researched or not

void RecomputeProjectedValues(MissileType& type, int player);
void RecomputeMissileProjectedValues(int player);  // -1 for every player
void CopyMissileTablesToHeadWorld();

// Explosions of a missile from this launcher, perhaps at this target.
float GetExplosionDamage(const MissileType& type, const Unit& launcher, const Unit* target,
                         const ExplosionType& explosion);
float GetExplosionAffectedRange(const MissileType& type, const Unit& launcher, const Unit* target,
                                const ExplosionType& explosion);
float GetExplosionFullEffectRange(const MissileType& type, const Unit& launcher, const Unit* target,
                                  const ExplosionType& explosion);
float GetBlastRange(const MissileType& type, const Unit& launcher);  // of the widest explosion
int32_t GetTotalKilotons(const MissileType& type, int player);       // of all warheads

float GetDisplayedProductionCost(const MissileType& type, int player);
bool CanBeBuilt(const MissileType& type, int player);

bool HasExplosionKinds(const MissileType& type, uint32_t kinds);  // bit 0: any missile will do
bool HasNuclearExplosion(const MissileType& type);
bool HasChemicalExplosion(const MissileType& type);
bool HasChemicalOrBiologicalExplosion(const MissileType& type);
bool HasTriggerResponseExplosion(const MissileType& type);
void AddExplosionKindFlags(const MissileType& type, uint64_t& flags);
bool TriggersNuclearAlert(const MissileType& type);

bool HasModifierReferringTo(const MissileType& type, const void* subject);  // a technology or explosion type
bool RefersToTechnology(const MissileType& type, const Technology* technology);
// It must be built, and is kept in stock.
inline bool IsCostly(const MissileType& type, int player) {
    return GetProjectedValue(type, ProductionCostProperty, player) > 0;
}
bool HasOverrideForTechnology(const MissileType& type, const Technology* technology);
// Of the local player with -1.
bool HasAchievementProperty(const MissileType& type, int achievement, int player);
UnitModel* GetModelForUnit(const MissileType& type, const Unit& unit);
const AtlasSprite* GetIconForPlayer(const MissileType& type, int player);
const AtlasSprite* GetIconForTechnology(const MissileType& type, int player, const Technology* technology);
