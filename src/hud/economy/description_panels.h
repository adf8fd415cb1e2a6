#pragma once

struct Technology;
struct UnitType;

// With a technology the panel shows it; with null the last one fades.
void DrawTechnologyTooltip(Technology* technology, float x, float y, int player);
// With a type the panel shows it; with null the last one fades.
void DrawUnitTypeTooltip(UnitType* type, int player, float x, float y);
