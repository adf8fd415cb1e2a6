#pragma once

#include "core/geometry/globe.h"
#include "core/memory/by_world.h"
#include "rules/units/unit_type.h"

// What a player may build, and how many.
bool IsAvailableToPlayer(const UnitType& type, int player);
bool IsAvailableToPlayerInWorld(const UnitType& type, int player, WorldHalf half);
bool IsProducibleNow(const UnitType& type, int player);  // for those that only other units can build
bool CanBeBuilt(const UnitType& type, int player);
int GetBuildState(const UnitType& type, int player);  // 0 to 3
int32_t GetRemainingBuildCount(const UnitType& type, int player);
int32_t CountRemainingBuildable(const UnitType& type, int player, bool& exhaustedOnMap);
// Of the local player with -1.
bool HasAchievementProperty(const UnitType& type, int achievement, int player);
