/*
 * Draws a box of wrapped words beside the mouse. The words are measured first, since the box size
 * decides where it fits on the screen; then panel, heading and text go down in that order. All
 * gaps and margins are multiplied by UIScale.
 */
#include "ui/tooltip.h"

#include <algorithm>
#include <cmath>

#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "ui/box.h"
#include "ui/cursors.h"
#include "ui/input.h"

namespace {

constexpr Color PanelCentre = Rgb(47, 80, 100);

// Under the cursor's picture, or over it where the screen ends.
Box PlaceByMouse(float width, float height) {
    const float gap = 10 * UIScale.y, mouseX = float(Input.mouse.x), mouseY = float(Input.mouse.y);
    int hotX, hotY;
    GetCursorHotSpot(hotX, hotY);
    // The mouse less the hot spot is the picture's top, so with the mouse at 100, a height of 32,
    // a hot spot of 4 and a gap of 10 the box starts at 138.
    float y = mouseY + float(GetSpriteHeight(GetCursorPicture(GetMouseCursor())) - hotY) + gap;
    if (y + height + gap >= float(DisplaySize.height)) y = std::max(0.0f, mouseY - float(hotY) - gap - height);
    // The outer max wins for a box wider than the screen, which then keeps its left edge in sight.
    const float x = std::max(0.0f, std::min(mouseX, float(DisplaySize.width) - 1 - width));
    return {std::round(x), std::round(y), width, height};
}

void DrawPanel(const Box& box) {
    static LazyImage* const texture = GetLazyImage("Images/VB/map_bg.png");
    const float u = 8 * UIScale.x, v = 8 * UIScale.y;
    // The shadow goes first, moved right and down, so that the panel covers all but its edge.
    BatchRoundedRect(box.x + u, box.y + v, box.Right() + u, box.Bottom() + v, u, v, {0, 0, 0, 0.5f});
    BatchGradientPanel(box.x, box.y, box.Right(), box.Bottom(), u, v, PanelCentre, PaletteEdge,
                       GetLazyImageBitmap(texture));
}

}  // namespace

void DrawTooltip(const TooltipWords& words) {
    FontFaceScope face(FontBasic);
    const int headingSize = words.size + 1;
    // Empty words measure as zero, so a tooltip without a heading gives it no room.
    auto measure = [&](std::string_view text, int size) {
        return text.empty() ? Box{}
                            : Box{0, 0, std::min(words.width, float(GetTextWidth(text, size)) + 1),
                                  float(CountWrappedTextHeight(words.width, text, size))};
    };
    const Box heading = measure(words.heading, headingSize), text = measure(words.text, words.size);
    const float gap = words.heading.empty() ? 0 : 8 * UIScale.y;
    const float marginX = 16 * UIScale.x, marginY = 12 * UIScale.y, width = std::max(heading.width, text.width);
    const Box box = PlaceByMouse(width + 2 * marginX, heading.height + gap + text.height + 2 * marginY);

    FinishLayer();
    DrawPanel(box);
    const float x = box.x + marginX, y = box.y + marginY;
    SetDrawColor(PaletteTitle);
    if (!words.heading.empty()) QueueWrappedText(x, y, words.heading, words.width, headingSize);
    SetDrawColor(words.color);
    QueueWrappedText(x, y + heading.height + gap, words.text, words.width, words.size);
    FinishLayer();
}
