/*
 * Shrinks the technologies' images to one size and packs them into a single square bitmap, of
 * which each packed technology holds a part. Building does nothing if the bitmap exists or the
 * setting is off, and freeing resets everything, so that it can be built again. Lookup doesn't
 * build: without a part, it falls back on the full image.
 */
#include "hud/economy/technology_icons.h"

#include <allegro5/allegro.h>

#include "core/files/settings.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "state/technology.h"

constexpr int AtlasSize = 2048;
static ALLEGRO_BITMAP* Atlas = nullptr;

void FreeTechnologyIconAtlas() {
    if (!Atlas) return;
    for (Technology* technology : Technologies.all) {
        // The parts go before the bitmap they belong to, and their pointers are cleared so that
        // lookup uses the full images.
        if (technology->atlasIcon) al_destroy_bitmap(technology->atlasIcon);
        technology->atlasIcon = nullptr;
    }
    DestroyVideoBitmap(Atlas);
    Atlas = nullptr;
}

void BuildTechnologyIconAtlas() {
    if (Atlas || !UseAtlasForTechIcons) return;
    // A new display has none; the next caller builds it.
    RegisterGpuResources(
        "technology icons", [] {}, FreeTechnologyIconAtlas);
    Atlas = CreateVideoBitmap(AtlasSize, AtlasSize);

    const LazyImage* missing = GetLazyImage("Images/Missing_Image.png");
    // With icons of 128 there are 16 columns and room for 256; technologies after that keep no
    // small icon.
    int size = Technologies.iconSize, columns = AtlasSize / size, placed = 0;
    for (Technology* technology : Technologies.all) {
        if (placed == columns * columns) break;
        if (technology->points <= 0 || !technology->image || technology->image == missing) continue;
        ALLEGRO_BITMAP* image = GetLazyImageBitmap(technology->image);
        if (!image) continue;
        // Filled row by row: with 16 columns, number 17 goes to column 1, row 1. Skipped
        // technologies use up no place.
        technology->atlasIcon =
            al_create_sub_bitmap(Atlas, placed % columns * size, placed / columns * size, size, size);
        ResizeBitmap(technology->atlasIcon, image);
        placed++;
    }
}

ALLEGRO_BITMAP* GetIconBitmap(Technology& technology, float size) {
    // The small icon may be enlarged by a quarter: one of 80 serves up to 100.
    if (technology.atlasIcon && size <= 1.25f * float(Technologies.iconSize)) return technology.atlasIcon;
    return technology.image ? GetLazyImageBitmap(technology.image) : nullptr;
}
