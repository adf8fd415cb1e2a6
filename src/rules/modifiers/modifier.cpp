/*
 * Sorts the numeric properties of a type by how much of their value can be worked out ahead, and
 * empties modifier lists. ComputeEvaluationKinds looks through the lists and stores a kind for
 * each property; HasPlayerValues and DependsOnPlayerAlone rely on it, so it has to run again after
 * the lists change.
 */
#include "rules/modifiers/modifier.h"

#include <algorithm>

// Anything but research depends on a unit.
static bool AsksMoreThanResearch(const std::vector<ModifierCondition>& conditions) {
    return std::ranges::any_of(conditions, [](const ModifierCondition& c) { return c.kind != TechnologyCondition; });
}

// Looks into nested cases as well. An empty list is static, which ends the recursion.
bool IsPlayerStatic(const std::vector<ModifierCase>& cases) {
    return std::ranges::none_of(cases, [](const ModifierCase& entry) {
        return AsksMoreThanResearch(entry.condition) || entry.modifier.useTableValue ||
               !IsPlayerStatic(entry.modifier.cases);
    });
}

static bool DependsOnUnit(const Modifier& modifier) {
    return !modifier.checkedName.empty() || modifier.useTableValue || AsksMoreThanResearch(modifier.unless) ||
           AsksMoreThanResearch(modifier.conditions) || !IsPlayerStatic(modifier.cases);
}

void ModifierSet::ComputeEvaluationKinds() {
    for (int property = 0; property < NumericPropertyCount; property++) {
        const ModifierList& technology = List(ImprovedByTechnology, property);
        const ModifierList& unit = List(ImprovedByUnit, property);
        bool situational = false;
        for (int family = 0; family < ModifierFamilyCount; family++)
            if (family != ImprovedByTechnology && family != ImprovedByUnit && !lists[family][property].empty())
                situational = true;

        // Terrain modifiers alone make a property Situational; with a plain technology modifier
        // besides, it is PerPlayerAndSituational. If that technology modifier has a terrain
        // condition, the whole property becomes PerUnit, and so it does when just one of many
        // depends on the unit.
        if (technology.empty() && unit.empty())
            kinds[property] = situational ? Situational : NoModifiers;
        else if (std::ranges::any_of(technology, DependsOnUnit) || std::ranges::any_of(unit, DependsOnUnit))
            kinds[property] = PerUnit;
        else
            kinds[property] = situational ? PerPlayerAndSituational : PerPlayer;
    }
}

bool ModifierSet::HasPlayerValues() const {
    return std::any_of(kinds.begin(), kinds.begin() + NumericPropertyCount,
                       [](uint8_t kind) { return kind == PerPlayer || kind == PerPlayerAndSituational; });
}

// What a unit carries may change with its situation.
bool ModifierSet::DependsOnPlayerAlone(int property) const {
    return kinds[property] == NoModifiers || (kinds[property] == PerPlayer && List(ImprovedByUnit, property).empty());
}

// Explosions have no list here, as they only occur among the AffectedBy families. The kinds stay
// as they were.
void ModifierSet::ClearImprovedBy() {
    for (ModifierFamily family : {ImprovedByTerrain, ImprovedByUnit, ImprovedByInRange, ImprovedByTechnology})
        for (ModifierList& list : lists[family]) list.clear();
}

void ModifierSet::ClearAffectedBy() {
    for (ModifierFamily family :
         {AffectedByTerrain, AffectedByExplosion, AffectedByUnit, AffectedByInRange, AffectedByTechnology})
        for (ModifierList& list : lists[family]) list.clear();
}
