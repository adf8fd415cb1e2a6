/*
 * Turns the map's viewing limits into a zoom and scroll, and turns the mouse position back into a
 * place in the world. Places are fractions of the world's width and height. Hit testing has to
 * undo the same zoom and scroll that drawing applies.
 */
#include "menus/setup/preview.h"

#include <algorithm>

#include "nav/border_set.h"
#include "state/map/map_struct.h"
#include "ui/input.h"

MapPreview FitPreviewToMap(const MapStruct& map, const Box& place) {
    MapPreview preview{place.x, place.y, place.width, place.height};
    if (map.OwnershipSourceImage) return preview;  // painted owners can't be zoomed
    // Restrictions give half the width and height of what may be looked at.
    preview.zoom = std::clamp(0.5f / std::max({map.ShiftX, map.ShiftY, 0.01f}), 1.0f, 8.0f);
    auto scroll = [&](float centre, float size) {
        // Centre 0.5 at zoom 2 gives -0.5, so half a rectangle's width is scrolled off. The bounds
        // keep the picture covering the rectangle.
        return size * std::clamp(0.5f - centre * preview.zoom, 1 - preview.zoom, 0.0f);
    };
    preview.scrollX = scroll(map.CenterX, place.width);
    preview.scrollY = scroll(map.CenterY, place.height);
    return preview;
}

Region* FindRegionUnderMouse(const RegionList& regions, const MapPreview& preview) {
    if (!Box{preview.x, preview.y, preview.width, preview.height}.HasMouse()) return nullptr;
    const float x = (float(Input.mouse.x) - preview.x - preview.scrollX) / (preview.zoom * preview.width);
    const float y = (float(Input.mouse.y) - preview.y - preview.scrollY) / (preview.zoom * preview.height);
    // Trying one turn either way also finds regions whose borders run past the world's edge.
    for (const auto& region : regions)
        for (float turn : {0.0f, 1.0f, -1.0f})
            if (region->Borders && region->Borders->ContainsPoint(x + turn, y, true)) return region.get();
    return nullptr;
}
