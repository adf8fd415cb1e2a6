// The unit that is being placed hangs on the mouse.
#include <algorithm>
#include <cmath>
#include <string>

#include <allegro5/allegro.h>

#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/movie.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "render/map_camera.h"
#include "rules/units/pictures.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/input.h"
#include "ui/message_popup.h"
#include "ui/timed_message.h"

namespace {

constexpr float LeastWidth = 128;  // a model in the size that it has on the map may be a speck

// The space that the picture takes, by which badge, cursor and tooltip are placed. It is 0 by 0
// when there is no type or no map.
struct CursorBox {
    float width, height;
};

// Centred on the point.
CursorBox DrawUnit(const Unit& unit, float x, float y) {
    if (!unit.Type || !CurrentMap) return {0, 0};
    float width = std::clamp(GetScreenDrawSize(*unit.Type, *CurrentMap), LeastWidth * UIScale.x, 512 * UIScale.x);
    const AtlasSprite* sprite = GetMovieIconForPlayer(*unit.Type, unit.Owner);
    // Without a picture nothing is drawn, but a box of 4 to 3 is still returned, and the division
    // below never meets a width of 0.
    if (GetSpriteNaturalWidth(sprite) <= 0) return {width, 0.75f * width};
    float height = GetSpriteNaturalHeight(sprite) * width / GetSpriteNaturalWidth(sprite);
    DrawSpriteQuad(sprite, x - width / 2, y - height / 2, 0, width, height);
    if (const Movie* movie = GetUnitMovie(unit); movie && movie->overlay.image) {
        DrawRotatingSprite(movie, x - width / 2, y - height / 2 + height * sprite->anchorY, 0, width, height,
                           int(UITick));
    }
    return {width, height};
}

void DrawGroup(const Unit& unit, const Unit* const* further, int count, float x, float y) {
    // The widest radius in the whole group sets the ring, the unit on the mouse included.
    float followRadius = unit.Type ? unit.Type->FollowRadius : 0;
    for (int i = 0; i < count; i++) {
        if (further[i]->Type) followRadius = std::max(followRadius, further[i]->Type->FollowRadius);
    }
    float radius = CurrentMap ? LengthToScreenPixels(*CurrentMap, followRadius * ALLEGRO_PI / 3 / 1500, false) : 0;
    BatchSoftEllipseRing(x, y, 0, radius, radius, Rgb(0, 64, 0, 32), 3 * UIScale.x);
    // Sends the ring off first, so that the units are drawn over it.
    FlushSpriteBatch();
    for (int i = 0; i < count; i++) {
        // Evenly round the ring, starting at the lower right: four units stand at -45, 45, 135 and
        // 225 degrees. The sine is subtracted because y grows downwards on the screen.
        float angle = -ALLEGRO_PI / 4 + 2 * ALLEGRO_PI * float(i) / float(count);
        DrawUnit(*further[i], x + std::cos(angle) * radius, y - std::sin(angle) * radius);
    }
}

// How many more of its type can be placed, at the lower right corner of the picture.
void DrawStockBadge(const Unit& unit, float right, float bottom) {
    WorldState* world = GetCurrentWorld();
    if (!world || LocalPlayer < 0) return;
    int count = 0;
    // A type may have several entries, so their counts are added up.
    for (const UnitTypeCountNode& entry : world->players[LocalPlayer].AvailableUnits) {
        if (entry.type == unit.Type) count += entry.count;
    }
    // A single one needs no number.
    if (count <= 1) return;
    float radius = float(GetFontLineHeight(5)) / 2;
    // The centre lies one radius inside the corner, so the ring touches the picture's right and
    // lower edges.
    float x = right - radius, y = bottom - radius;
    BatchSoftEllipseRing(x, y, 0, radius, radius, PaletteText, 3 * UIScale.x);
    FlushSpriteBatch();
    SetDrawColor(PaletteSand);
    SetTextEffectColor(PaletteDarkRed);
    std::string number = std::to_string(count);
    QueueTextWithEffect(x - float(GetTextWidth(number, 4)) / 2, y - float(GetFontLineHeight(4)) / 2,
                        TextShadowDownRight, number, 4);
    // The effect colour is shared state, so black is put back for the texts that follow.
    SetTextEffectColor(PaletteBlack);
    FlushAllTextLayers();
}

}  // namespace

const Movie* GetUnitMovie(const Unit& unit) { return unit.Type ? GetMovieForPlayer(*unit.Type, unit.Owner) : nullptr; }

// Hover texts, popup and timed messages are drawn before the unit, which therefore lies above
// them. The result is what DrawCursorTooltip returned.
float DrawPlacementCursor(const Unit& unit, const Unit* const* further, int furtherCount, int cursorShape) {
    FlushSpriteBatch();
    UpdateHoverTexts();
    DrawMessagePopup();
    UpdateTimedMessages();
    float x = float(Input.mouse.x), y = float(Input.mouse.y);
    CursorBox box = DrawUnit(unit, x, y);
    // Further units take the place of the badge; without them it appears only while Shift is held.
    if (furtherCount > 0) {
        DrawGroup(unit, further, furtherCount, x, y);
    } else if (IsShiftDown()) {
        DrawStockBadge(unit, x + box.width / 2, y + box.height / 2);
    }
    if (const AtlasSprite* icon = GetCursorPicture(cursorShape); GetSpriteNaturalWidth(icon) > 0) {
        // Never wider than half the unit's picture, so that the cursor doesn't hide it. With an
        // empty box the width is 0.
        const float iconWidth = std::min(64 * UIScale.x, box.width / 2);
        DrawSpriteQuad(icon, x, y, 0, iconWidth,
                       GetSpriteNaturalHeight(icon) * iconWidth / GetSpriteNaturalWidth(icon));
    }
    const float height = DrawCursorTooltip(x - box.width / 2, y + box.height / 2 + 8 * UIScale.y);
    // Cleared after drawing, so whoever wants a tooltip must set it again for the next frame.
    ClearCursorTooltip();
    return height;
}
