#pragma once

#include <span>
#include <vector>

#include "rules/modifiers/modifier.h"

class Parser;
struct WeaponConfigVariant;

// The properties that a kind of type has. What clauses set, add and limit is written in the same measure as the
// property itself; `unit` is the factor from there to what the game computes with.
struct ModifiedProperty {
    ProjectedProperty property;
    float unit = 1;
};
using ModifiedProperties = std::span<const ModifiedProperty>;

// The clauses that definition files share. Each continues behind the words that its name says.

// "ImprovedBy". The frame is the one from which a new movie's icon is cut; the type is null but in unit definitions.
void ImprovedBy(ModifierSet& set, Parser& reader, int iconFrame, UnitType* type, ModifiedProperties properties = {});
void AddAffected(ModifierSet& set, Parser& reader, ModifiedProperties properties = {});  // "AffectedBy"
void DeleteImprovedBy(ModifierSet& set, Parser& reader);                                 // "delete ImprovedBy"
void DeleteAffectedBy(ModifierSet& set, Parser& reader);                                 // "delete AffectedBy"
// "ImprovedBy" inside a weapon configuration.
void ReadWeaponConfigImprovedBy(Parser& reader, std::vector<WeaponConfigVariant>& variants);

int ReadModifierOperation(Parser& reader, float& minBound, float& maxBound);
// The flag says whether a condition is asked of the unit itself (true) or of its opponent unless it says otherwise.
ModifierCondition ReadModifierCondition(Parser& reader, bool asksSelf);
std::vector<ModifierCondition> ReadUnlessClause(Parser& reader, bool asksSelf);
std::vector<ModifierCase> ReadComplexCases(Parser& reader, float unit, bool asksSelf);
