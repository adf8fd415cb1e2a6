#pragma once

#include <array>
#include <cstdint>

#include "core/memory/by_world.h"
#include "rules/modifiers/modifier.h"

// How modifiers change a value: a player's research, the unit's situation, the opponent's effects. Every pass changes
// `value` and leaves the context's own side at the local player.

// A missile in flight counts as the unit that launched it...
const Unit& ActingUnit(const Unit& unit);

// ... but not while one of these lives on the calling thread.
class MissilesStandAlone {
  public:
    MissilesStandAlone();
    ~MissilesStandAlone();
    MissilesStandAlone(const MissilesStandAlone&) = delete;
    MissilesStandAlone& operator=(const MissilesStandAlone&) = delete;

  private:
    bool m_outer;
};

// Who asks about whom.
struct ModifierContext {
    int32_t selfPlayer = -1;
    const Unit* selfUnit = nullptr;
    const UnitType* selfType = nullptr;
    float scale = 1;  // for additive operands and all bounds
    WorldHalf half = WorldHalf::Reference;
    int32_t otherPlayer = -1;  // -1: there is no other side
    const Unit* otherUnit = nullptr;
    const UnitType* otherType = nullptr;

    // The local player in the calling thread's world.
    static ModifierContext InitForLocalPlayer(float scale = 1);
    void SetSelf(int player, const Unit* unit, const UnitType* type);
    void SetSelfUnit(const Unit& unit);
    void SetOther(int player, const Unit* unit, const UnitType* type);
    void SetOther(const Unit* unit);  // null: a copy of the own side
};

// The technologies that one unit carries, with their values.
struct UnitTechnologyTable {
    struct Entry {
        const Technology* technology;  // null once deleted
        float value;
    };
    std::array<Entry, 32> entries;
    int count = 0;

    Entry* Find(const Technology* technology);
    bool Find(const Technology* technology, float& value) const;
};

bool Test(const ModifierCondition& condition, const ModifierContext& context);
bool TestAll(const std::vector<ModifierCondition>& conditions, const ModifierContext& context);
// Whether one may stand for the other.
bool IsSame(const ModifierCondition& a, const ModifierCondition& b);

void Apply(const Modifier& modifier, float& value, float operand, const ModifierContext& context);
// No evaluation gives more than this, whatever is researched and wherever the sides stand. Infinite when it can't be
// told. Give the weapon where the property is one of a unit's entry of it.
float GetUpperBound(const ModifierSet* set, int property, float value, const MissileType* weapon = nullptr);
// Modifiers that depend on a technology which the type, or the unit, carries.
void ApplyUnitTechnologyForType(const Modifier& modifier, float& value, const UnitType& type,
                                const ModifierContext& context);
void ApplyUnitTechnologyForUnit(const Modifier& modifier, float& value, const Unit& unit,
                                const ModifierContext& context);
void ApplyToTechnologyTable(const Modifier& modifier, UnitTechnologyTable& table, const ModifierContext& context);

// The technologies that the unit carries after the set's modifiers; starts from the entries that the table holds.
void BuildUnitTechnologyTable(const ModifierSet& set, const Unit& unit, UnitTechnologyTable& table);

// Whether the unit carries the technology and its owner has researched it in that world; then also its value.
bool GetTechnologyBonus(const Unit& unit, const Technology* technology, WorldHalf half, float& value);

// For a player.
void ApplyTechnologyImprovements(const ModifierSet& set, int property, float& value, int player,
                                 ModifierContext& context);

// For a unit.
void ApplySituationForUnit(const ModifierSet& set, int property, float& value, const Unit& unit,
                           ModifierContext& context);
void EvaluateForUnit(const ModifierSet& set, int property, float& value, const Unit* unit, ModifierContext& context);
void ApplySituationAndOpponent(const ModifierSet& set, int property, float& value, const Unit& unit, const Unit* other,
                               ModifierContext& context);
void EvaluateModifierTreeForUnit(const ModifierSet& set, int property, float& value, const Unit& unit,
                                 const Unit* other, ModifierContext& context);

// For a type, perhaps against a unit or another type.
void ApplyAllImprovements(const ModifierSet& set, int property, float& value, const UnitType* type,
                          ModifierContext& context);
void ApplyImprovementsForType(const ModifierSet& set, int property, float& value, const UnitType* type, int player,
                              ModifierContext& context);
void ApplyOpponentEffects(const ModifierSet& set, int property, float& value, const UnitType* type, int player,
                          const Unit* other, ModifierContext& context);
void EvaluateForTypeAgainstUnit(const ModifierSet& set, int property, float& value, const UnitType* type, int player,
                                const Unit* other, ModifierContext& context);
void ApplyOpponentTypeEffects(const ModifierSet& set, int property, float& value, const UnitType* type, int player,
                              const UnitType* otherType, int otherPlayer, ModifierContext& context);
void EvaluateForTypeAgainstType(const ModifierSet& set, int property, float& value, const UnitType* type, int player,
                                const UnitType* otherType, int otherPlayer, ModifierContext& context);

// For one weapon of a unit or type: its launch count and launch time.
void EvaluateWeaponForUnit(const ModifierSet& set, int property, float& value, const MissileType* weapon,
                           const Unit* unit, ModifierContext& context);
void EvaluateWeaponAgainstUnit(const ModifierSet& set, int property, float& value, const MissileType* weapon,
                               const Unit* unit, const Unit* other, ModifierContext& context);
void EvaluateWeaponForTypes(const ModifierSet& set, int property, float& value, const MissileType* weapon,
                            const UnitType* type, int player, const UnitType* otherType, int otherPlayer,
                            ModifierContext& context);
