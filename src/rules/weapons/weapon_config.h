#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "rules/modifiers/modifier.h"
#include "state/missile_list.h"

class Parser;
struct AtlasSprite;

// Takes the place of a configuration's weapons while its technology is researched and its conditions hold.
struct WeaponConfigVariant {
    Technology* technology = nullptr;
    std::vector<ModifierCondition> conditions;
    MissileList weapons;
};

// A loadout of a unit type: a bomber carries conventional or nuclear bombs.
struct WeaponConfig {
    WeaponConfig() = default;
    explicit WeaponConfig(std::string_view name);  // takes a new id
    // Reads the loadout. With a technology the weapons are there only once it is researched.
    WeaponConfig(std::string_view name, Parser& reader, Technology* technology);

    std::string Name;
    std::string DisplayName;
    int32_t Id = 0;
    MissileList Missiles;
    bool Default = false;
    bool OnlyFull = false;
    bool Special = false;
    std::vector<WeaponConfigVariant> Variants;  // newest first, which is the order in which they are tried
};

// { Weapon "TYPE" COUNT options } or NULL.
void ReadWeaponEntries(Parser& reader, MissileList& list);

// The weapons that apply.
const MissileList& GetMissilesForPlayer(const WeaponConfig& config, int player);
const MissileList& GetMissilesForUnitType(const WeaponConfig& config, int player, const UnitType& type);
const MissileList& GetMissilesForUnit(const WeaponConfig& config, const Unit& unit);

bool IsAvailableToPlayer(const WeaponConfig& config, int player);
bool AreAllMissilesAvailable(const WeaponConfig& config, int player);
MissileType* GetFirstBuildableMissile(const WeaponConfig& config, int player);
bool FindBuildableMissile(const WeaponConfig& config, int player);  // whether there is one
MissileType* FindAvailableBuildableMissile(const WeaponConfig& config, int player);
bool HasAvailableMissiles(const WeaponConfig& config, int player);
bool HasNuclearMissile(const WeaponConfig& config, int player);
bool HasChemicalOrBiologicalMissile(const WeaponConfig& config, int player);
bool HasMissileWithExplosionKinds(const WeaponConfig& config, int player, uint32_t kinds);
int32_t CountGenevaCategoryEntries(const WeaponConfig& config, int category);
int32_t CountMissileTypeEntries(const WeaponConfig& config, const MissileType* type);
float GetCost(const WeaponConfig& config, int player);
void AddMissilesToList(const WeaponConfig& config, int player, MissileList& list, int32_t count, bool buildableOnly);
void RemoveMissileType(WeaponConfig& config, const MissileType* type);
bool HasVariantForTechnology(const WeaponConfig& config, const Technology* technology);

WeaponConfig* FindWeaponConfig(UnitType& type, std::string_view name);  // without regard to letter case
// Orders, messages and saves name a type's configurations by number, from 1; 0 is none.
int32_t GetWeaponConfigNumber(const UnitType& type, const WeaponConfig* config);
WeaponConfig* GetWeaponConfigByNumber(UnitType& type, int32_t number);
WeaponConfig* ChooseDefaultWeaponConfig(const UnitType& type, int player);
WeaponConfig* FindMatchingWeaponConfig(const UnitType& type, int player, WeaponConfig* config,
                                       const MissileList& missiles);
// Down the list until `stop`, which may be null.
WeaponConfig* GetPreferredWeaponConfig(const UnitType& type, int player, const WeaponConfig* stop);
WeaponConfig* GetPreferredWeaponConfig(const Unit& unit, const WeaponConfig* stop);

bool CarriesMissileType(const UnitType& type, const MissileType* missile, int player, bool& usableNow);
bool HasMissileUsableAgainstClass(const UnitType& type, int player, int unitClass);
