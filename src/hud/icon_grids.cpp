#include "hud/icon_grids.h"

#include <algorithm>

#include "graph/batch2d.h"
#include "hud/economy/research_tree.h"
#include "rules/units/pictures.h"
#include "rules/units/unit_type.h"
#include "ui/icon_button.h"

using namespace hudkit;

static constexpr float Pitch = 1.2f;  // of an icon's side

static int CountInRow(const IconGrid& grid) { return std::max(int(grid.width / (Pitch * grid.side)), 1); }

IconGrid IconGrid::Fit(int count, float width, float height, float largest) {
    IconGrid grid{count, width, largest};
    while (grid.GetHeight() > height && grid.side > Sy(8)) grid.side *= 0.95f;
    return grid;
}

float IconGrid::GetHeight() const {
    const int rows = (count + CountInRow(*this) - 1) / CountInRow(*this);
    return rows > 0 ? side * (Pitch * float(rows - 1) + 1) : 0;
}

Box IconGrid::GetCell(int position, float x, float y) const {
    const int full = CountInRow(*this), row = position / full, inRow = std::min(full, count - row * full);
    const float left = x + (width - side * (Pitch * float(inRow - 1) + 1)) / 2;
    return {left + Pitch * side * float(position % full), y + Pitch * side * float(row), side, side};
}

Technology* DrawIconGrid(const std::vector<Technology*>& technologies, const IconGrid& grid, float x, float y) {
    Technology* hovered = nullptr;
    for (int i = 0; i < std::ssize(technologies); i++) {
        PaintTechnology(*technologies[i], grid.GetCell(i, x, y));
        if (grid.GetCell(i, x, y).HasMouse()) hovered = technologies[i];
    }
    return hovered;
}

UnitType* DrawUnitCountGrid(const UnitTypeCountList& units, int player, const IconGrid& grid, float x, float y) {
    UnitType* hovered = nullptr;
    FlushSpriteBatch();
    for (int i = 0; i < std::ssize(units); i++) {
        const Box cell = grid.GetCell(i, x, y);
        UnitType& type = *units[i].type;
        const AtlasSprite* icon = GetIconForPlayer(type, player);
        if (type.CompanionMissile)
            DrawIconInFrame(cell.x, cell.y, 0, icon, Main2_NuclearWindowTop_Left, cell.width, cell.height, nullptr);
        else
            DrawIconButton(cell.x, cell.y, icon, Skin(Main2_HostedBackground), nullptr,
                           GetScaleOf(Main2_HostedBackground, cell));
        WriteCountBadge(cell, units[i].count);
        if (cell.HasMouse()) hovered = &type;
    }
    return hovered;
}
