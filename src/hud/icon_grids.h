#pragma once

#include <vector>

#include "hud/hud_drawing.h"
#include "state/unit_type_list.h"

struct Technology;

// Square icons in centred rows.
struct IconGrid {
    int count = 0;
    float width = 0;
    float side = 0;

    // With icons as large as the height allows, up to `largest`.
    static IconGrid Fit(int count, float width, float height, float largest);
    float GetHeight() const;
    Box GetCell(int position, float x, float y) const;
};

// Each gives what the mouse is over.
Technology* DrawIconGrid(const std::vector<Technology*>& technologies, const IconGrid& grid, float x, float y);
UnitType* DrawUnitCountGrid(const UnitTypeCountList& units, int player, const IconGrid& grid, float x, float y);
