#pragma once

#include <array>
#include <cstdint>

#include "rules/missiles/missile_type.h"

// What computer players take missiles for.
enum AIWeaponCategory {
    ConventionalCategory,
    TacticalCategory,
    StrategicCategory,
    ChemicalCategory,
    BiologicalCategory,
    EMPCategory,
    ASATCategory,
    AACategory,
    AMCategory,
    AIWeaponCategoryCount,
};
// The categories of the missile definitions that each stands for; the computer players' files say it.
inline std::array<uint32_t, AIWeaponCategoryCount> AICategoryMasks;
inline bool IsInAICategory(const MissileType& type, AIWeaponCategory category) {
    return type.AICategories & AICategoryMasks[category];
}
