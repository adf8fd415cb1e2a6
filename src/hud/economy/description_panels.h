#pragma once

struct MissileType;
struct Technology;
struct UnitType;

constexpr int BannedByTreatyText = 3238;
bool IsBannedByTreaty(const MissileType* missile);  // or by the rules of the game; null is not

// With a technology the panel shows it; with null the last one fades.
void DrawTechnologyTooltip(Technology* technology, float x, float y, int player);
// With a type the panel shows it; with null the last one fades.
void DrawUnitTypeTooltip(UnitType* type, int player, float x, float y);
