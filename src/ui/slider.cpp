/*
 * Draws a scroll bar as a slider and lets a drag set the value. Each call dresses the bar, takes
 * the mouse into the value while it is dragged, snaps and clamps it, and turns it into the scroll
 * offset that places the knob. Starting and ending the drag is left to the caller.
 */
#include "ui/slider.h"

#include <algorithm>
#include <cmath>

#include "graph/batch2d.h"
#include "ui/hud_skin.h"
#include "ui/input.h"

static void DressSlider(ScrollBar& bar) {
    bar.horizontal = bar.HorizontalSprites = true;
    bar.contentSize = 6000;
    bar.pageSize = 1;
    bar.trackStart = SkinSpriteTable[Settings_Scroll_Background_Top];
    bar.trackMiddle = SkinSpriteTable[Settings_Scroll_Background_Middle];
    bar.trackEnd = SkinSpriteTable[Settings_Scroll_Background_Bottom];
    bar.thumbStart = SkinSpriteTable[Settings_Scroll_Filler_Top];
    bar.thumbMiddle = SkinSpriteTable[Settings_Scroll_Filler_Middle];
    bar.thumbEnd = SkinSpriteTable[Settings_Scroll_Filler_Bottom];
    bar.knob = SkinSpriteTable[Settings_Scroll_Handler];
}

bool DrawSlider(ScrollBar& bar, const Box& place, float& value, float left, float right, float step) {
    DressSlider(bar);
    const float halfKnob = SkinWidth(Settings_Scroll_Handler) / 2;
    const Box track = place.Inset(halfKnob, 0);
    bar.x = track.x;
    bar.y = track.y;
    bar.width = track.width;
    bar.height = track.height;

    const float before = value;
    if (bar.dragging)
        value = std::lerp(left, right, std::clamp((float(Input.mouse.x) - track.x) / track.width, 0.f, 1.f));
    // Steps count from 0, not from the left value, so the clamp must follow: in a range of 1 to 10
    // with a step of 4, 10 rounds to 12 and returns to 10.
    if (step > 0) value = std::round(value / step) * step;
    value = std::clamp(value, std::min(left, right), std::max(left, right));

    const float share = left == right ? 0 : (value - left) / (right - left);
    UpdateScrollBar(bar, -halfKnob, bar.contentSize, share * (bar.contentSize - bar.pageSize));
    FlushSpriteBatch();
    DrawScrollBar(bar);
    return bar.dragging && value != before;
}
