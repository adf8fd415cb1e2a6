#pragma once

#include "menus/screen_parts.h"

struct MissileType;
struct Technology;
struct UnitType;

// Unit types, missile types and technologies in a square slot, with a badge for a count above 0.
void DrawTypeSlot(const Box& slot, const UnitType& type, int player, int count, bool lit);
void DrawTypeSlot(const Box& slot, const MissileType& type, int player, int count, bool lit);
void DrawTypeSlot(const Box& slot, const Technology& technology, bool lit);

// The panel that describes a unit type lies left of the place that it is given, and needs so many units of the layout.
constexpr float UnitPanelRoom = 660;

const char* GetShownName(const UnitType& type);
const char* GetShownName(const MissileType& type);

// Hands out the squares of a grid, row by row.
class SlotGrid {
  public:
    SlotGrid(const Box& area, float side) : m_area(area), m_side(side) {}
    Box Next();
    float Height() const;  // of the rows so far

  private:
    int Columns() const;
    float Pitch() const { return m_side + MenuUnits(16); }

    Box m_area;
    float m_side;
    int m_count = 0;
};
