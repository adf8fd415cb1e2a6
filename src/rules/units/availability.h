#pragma once

#include "core/geometry/globe.h"
#include "rules/units/unit_type.h"

// What a player may build, how many, and where it may stand.
bool IsAvailableToPlayer(const UnitType& type, int player);
bool IsAvailableToPlayerInWorld(const UnitType& type, int player, int world);
bool IsProducibleNow(const UnitType& type, int player);
bool CanBeBuilt(const UnitType& type, int player);
int GetBuildState(const UnitType& type, int player);  // 0 to 3
int32_t GetRemainingBuildCount(const UnitType& type, int player);
int32_t CountRemainingBuildable(const UnitType& type, int player, bool& exhaustedOnMap);
// Of the local player with -1.
bool HasAchievementProperty(const UnitType& type, int achievement, int player);

bool SuitsTerrainAt(float mapX, float mapY, const UnitType& type);
bool CanBePlacedAt(int player, float mapX, float mapY, const UnitType& type, int extraOwner);
bool FindPlacementPoint(const UnitType& type, const GlobePoint& position, int player, GlobePoint& point);
int FillPlacementPoints(const UnitType& type, const GlobePoint& centre, int count, int region, int owner,
                        float innerRadius, float outerRadius, std::vector<GlobePoint>& points, int layer);
bool IsZeroVector(const Vec3& vector);
