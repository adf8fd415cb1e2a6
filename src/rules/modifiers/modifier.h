#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/memory/deep_ptr.h"
#include "rules/modifiers/projected_property.h"

struct ExplosionType;
struct ImageVariants;
struct MissileType;
struct ModelSet;
struct MovieVariants;
struct Technology;
struct Unit;
struct UnitType;

// A modifier is a rule that changes one property of a unit, missile, radar or explosion type while a condition holds.

enum ModifierOperation : int32_t {
    SetOperation = 0,
    SetMaxOperation = 1,
    SetMinOperation = 2,
    AddOperation = 3,
    AddMinOperation = 4,
    AddMaxOperation = 5,
    AddMinMaxOperation = 6,
    SubOperation = 7,
    SubMinOperation = 8,
    SubMaxOperation = 9,
    SubMinMaxOperation = 10,
    MultiplyOperation = 11,
    MultiplyMinOperation = 13,
    MultiplyMaxOperation = 14,
    MultiplyMinMaxOperation = 15,
    ComplexOperation = 16,  // the first case that holds
    DeleteOperation = 17,
};

enum ModifierConditionKind : int32_t {
    TechnologyCondition = 0,       // the player has researched it
    UnitTechnologyCondition = 1,   // ... and the unit type carries it
    InRangeFriendlyCondition = 2,  // a missile of the type, own or allied, has the unit in range
    InRangeEnemyCondition = 3,
    ExplosionCondition = 4,  // an explosion of the type affects the unit
    TerrainCondition = 5,    // the unit stands on the terrain
};

struct ModifierCondition {
    int32_t kind = TechnologyCondition;
    bool negate = false;
    bool otherSide = false;  // asks about the other unit
    // What it asks for, by kind.
    Technology* technology = nullptr;
    ExplosionType* explosion = nullptr;
    MissileType* rangeMissileType = nullptr;
    std::string checkedName;  // the missile type's name until all definitions are read
    std::string terrainName;
    int32_t terrainIndex = 0;  // in the loaded map, from 1; 0 while unknown
};

struct ModifierCase;

struct Modifier {
    // What it depends on; at most one is set, by family.
    Technology* technology = nullptr;
    ExplosionType* explosion = nullptr;
    MissileType* rangeMissileType = nullptr;
    std::string checkedName;  // the missile type's name until all definitions are read
    std::string terrainName;
    int32_t terrainIndex = 0;

    int32_t operation = SetOperation;
    float value = 0;
    float minBound = 0;
    float maxBound = 0;
    bool useTableValue = false;             // the value that the unit carries for the technology counts, times `value`
    Technology* tableTechnology = nullptr;  // ModifierProperty: whose value it changes
    MissileType* weapon = nullptr;          // changes only the unit's entries of this weapon
    std::vector<ModifierCondition> conditions;  // all must hold
    std::vector<ModifierCondition> unless;      // none or one
    std::vector<ModifierCase> cases;

    // MovieProperty: the pictures that the type takes once the technology is researched. Null keeps the old one.
    std::shared_ptr<ImageVariants> movieIcon;
    std::shared_ptr<ImageVariants> icon;
    std::shared_ptr<ImageVariants> roundIcon;
    std::shared_ptr<MovieVariants> movie;
    std::shared_ptr<ModelSet> model;
};

struct ModifierCase {
    std::vector<ModifierCondition> condition;  // none or one; without one the case always holds
    Modifier modifier;
};

enum ModifierFamily {
    ImprovedByTerrain,
    AffectedByTerrain,
    AffectedByExplosion,
    ImprovedByUnit,
    AffectedByUnit,
    ImprovedByInRange,
    AffectedByInRange,
    ImprovedByTechnology,
    AffectedByTechnology,
    ModifierFamilyCount
};

// How much of a property can be worked out ahead.
enum EvaluationKind : uint8_t {
    NoModifiers = 0,
    Situational = 1,              // the base value, then what the unit's situation changes
    PerPlayer = 2,                // the player's table
    PerPlayerAndSituational = 3,  // the player's table, then the unit's situation
    PerUnit = 4,                  // everything on each read
};

using ModifierList = std::vector<Modifier>;

// The modifiers of one type, by family and property, in the order of the text.
struct ModifierSet {
    ModifierSet() { kinds.fill(PerUnit); }

    std::array<std::array<ModifierList, ProjectedPropertyCount>, ModifierFamilyCount> lists;
    std::array<uint8_t, ProjectedPropertyCount> kinds;  // EvaluationKind

    ModifierList& List(ModifierFamily family, int property) { return lists[family][property]; }
    const ModifierList& List(ModifierFamily family, int property) const { return lists[family][property]; }

    // The kinds of the numeric properties, once everything is read.
    void ComputeEvaluationKinds();
    // Whether some property has a table of its own.
    bool HasPlayerValues() const;
    // Whether all units of the type that a player owns have the same value.
    bool DependsOnPlayerAlone(int property) const;

    void ClearImprovedBy();
    void ClearAffectedBy();
};

// Of a weapon's or radar's type, whose values depend on the unit that bears it.
struct BorneModifiers {
    static constexpr uint8_t OwnTableAlone = 255;

    DeepPtr<ModifierSet> Modifiers;
    // What players see of its values stands in a table of the bearer's type, by that type's pool index, or in its own.
    std::vector<uint8_t> TableOfBearer;
    ProjectedTable OwnTable;
};

// No case asks about anything but research.
bool IsPlayerStatic(const std::vector<ModifierCase>& cases);
