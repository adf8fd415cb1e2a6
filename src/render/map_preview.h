#pragma once

#include <span>

#include "core/geometry/vector_math.h"
#include "graph/color.h"

struct MapStruct;
struct OwnerGrid;
struct Region;

// The flat map in a small rectangle, for menus and panels. All in pixels.
struct MapPreview {
    float x = 0, y = 0, width = 0, height = 0;
    float scrollX = 0, scrollY = 0;
    float zoom = 1;  // 1: the whole map fills the rectangle

    Vec2 ToScreen(float mapX, float mapY) const {
        return {x + scrollX + zoom * width * mapX, y + scrollY + zoom * height * mapY};
    }
};

struct PreviewMarks {
    int player = -1;    // whose land pulses
    bool pulse = true;  // false keeps that player secret
    Region* region = nullptr;
    std::span<Region* const> named = {};
};

// The ground with the players' lands. The grid is what a map without borders paints its owners from.
void DrawMapPreview(MapStruct& map, const MapPreview& preview, const OwnerGrid& owners, const PreviewMarks& marks = {});
void DrawPreviewBaseImage(const MapStruct& map, const MapPreview& preview, const Color& tint = PaletteWhite);
void DrawPreviewOwnership(MapStruct& map, const MapPreview& preview, const PreviewMarks& marks);

// What lies under the mouse in a preview.
struct PreviewPick {
    Vec2 point;                // on the map
    Region* region = nullptr;  // one of those that are shown
    bool elsewhere = false;    // on a region that is not shown
};
// In grey, with the regions of a plan at full strength and others at half. `selected` pulses unless the mouse picks.
PreviewPick DrawPlannerPreview(MapStruct& map, const MapPreview& preview, std::span<Region* const> planned,
                               std::span<Region* const> dimmed, const Region* selected, bool pick);
