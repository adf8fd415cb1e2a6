#pragma once

#include <string>

struct MissileType;
struct Technology;
struct UnitType;
struct WeaponConfig;

constexpr int BannedByTreatyText = 3238;
bool IsBannedByTreaty(const MissileType* missile);  // or by the rules of the game; null is not

bool IsYetToResearch(const MissileType& weapon, int player);
// What the type, or one loadout of it, could carry besides. An enemy of the same type may know it already.
std::string NameWeaponsToResearch(const UnitType& type, int player, const WeaponConfig* only = nullptr);

// With a technology the panel shows it; with null the last one fades.
void DrawTechnologyTooltip(Technology* technology, float x, float y, int player);
// With a type the panel shows it; with null the last one fades.
void DrawUnitTypeTooltip(UnitType* type, int player, float x, float y);
