/*
 * Draws the common pieces of menu screens, scrolls lists and runs a screen's modal loop. The
 * drawing functions take boxes in pixels, and fixed layout lengths pass through MenuUnits first. A
 * scroll list has to be drawn before it handles input, since Draw stores the area that Handle and
 * Reveal measure against. RunMenuLoop draws, remembers where the mouse was at that moment, and
 * draws again before it hands on a click or wheel turn if the mouse has moved since.
 */
#include "menus/screen_parts.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "core/text/language.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sound.h"
#include "graph/text.h"
#include "ui/event_pump.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/modal_loop.h"
#include "ui/skin_frame.h"

void PlayMenuSound(int sound) { PlayButtonSound(sound); }

// Rounds to whole pixels: at a UIScale.y of 1.5, 5 units are 7.5 and become 8. Widths go by the
// vertical scale too.
float MenuUnits(float layoutUnits) { return std::round(layoutUnits * UIScale.y); }

float MenuButtonHeight() { return float(GetSpriteHeight(SkinSpriteTable[Main2_Button_Left])); }

// ---- Drawing ----

void DrawMenuText(const Box& place, std::string_view text, int size, const Color& color, TextAlign align) {
    // The size is settled first, because the spare width and the line height below are measured
    // with it.
    size = FindFontSizeForWidth(text, place.width + 1, size, 0);
    float spare = place.width - float(GetTextWidth(text, size));
    float x = place.x + (align == TextAlign::Left ? 0 : align == TextAlign::Centre ? spare / 2 : spare);
    SetDrawColor(color);
    SetTextEffectColor(PaletteBlack);
    QueueShadowedText(std::round(x), std::round(place.y + (place.height - float(GetFontLineHeight(size))) / 2), text,
                      size);
}

float DrawMenuParagraph(const Box& place, std::string_view text, int size, const Color& color, TextAlign align) {
    SetDrawColor(color);
    float x = std::round(place.x), y = std::round(place.y);
    return float(align == TextAlign::Left     ? QueueWrappedText(x, y, text, place.width, size)
                 : align == TextAlign::Centre ? QueueWrappedTextCentered(x, y, text, place.width, size)
                                              : QueueWrappedTextRight(x, y, text, place.width, size));
}

Color MenuRowColor(bool hovered, bool selected) {
    // Hovering wins over selection here, while DrawMenuRowMark lets selection win.
    return hovered ? PaletteHovered : selected ? PaletteTitle : PaletteText;
}

void DrawMenuWindow(const Box& inner) { DrawWindowFrame(inner.x, inner.y, inner.width, inner.height); }

void DrawMenuInset(const Box& inner) {
    // Its corner pieces are larger than its line lies out.
    Box outer = inner.Inset(-MenuUnits(8));
    DrawInsetFrame(outer.x, outer.y, outer.width, outer.height, 1);
}

void DrawMenuCaption(const Box& bar, std::string_view text, int size) {
    DrawTitleBarFitted(bar.x, bar.y, bar.width, bar.height);
    FontFaceScope bold(FontBold);
    DrawMenuText(bar.Inset(MenuUnits(12), 0), text, size, PaletteText, TextAlign::Centre);
}

void DrawMenuRowMark(const Box& row, bool hovered, bool selected) {
    if (!hovered && !selected) return;
    int set = selected ? Green_Line_Left : Blue_Line_Left;
    // The sprite is stretched by row height over its scaled height: a row of 60 over 40 gives 1.5.
    // A height of 0 would divide by zero, so then nothing is drawn.
    float natural = GetSpriteNaturalHeight(SkinSpriteTable[set]) * UIScale.y;
    if (natural > 0) DrawThreeSlice(set, row.x, row.y, row.width, row.height / natural);
}

void DrawMenuSeparator(const Box& place) {
    // At small scales 2.5 units round to 0, so one pixel is kept as the least thickness.
    Box line = place.Centred(place.width, std::max(1.0f, MenuUnits(2.5f)));
    DrawSpriteSized(SkinSpriteTable[Main2_SeparatorLine], line.x, line.y, line.width, line.height);
}

void DrawMenuSprite(const AtlasSprite* sprite, const Box& place, const Color& tint) {
    if (!sprite) return;
    float width = GetSpriteNaturalWidth(sprite), height = GetSpriteNaturalHeight(sprite);
    if (width <= 0 || height <= 0) return;
    // The smaller ratio keeps the whole sprite inside: 100 by 50 in a place of 200 by 200 takes
    // min(2, 4) = 2 and shows 200 by 100, centred.
    float scale = std::min(place.width / width, place.height / height);
    Box fitted = place.Centred(width * scale, height * scale);
    DrawSpriteQuadTinted(sprite, fitted.x, fitted.y, 0, fitted.width, fitted.height, tint);
}

void DrawMenuImage(LazyImage* image, const Box& place, const Color& tint) {
    if (!image) return;
    int width, height;
    GetLazyImageSize(image, width, height);
    // The larger ratio covers the place, and the excess is cut equally at both sides. A 400 by 200
    // image in a place of 100 by 100 takes 0.5, so the region shown is 200 by 200 from x 100.
    float scale = std::max(place.width / float(width), place.height / float(height));
    float shownWidth = place.width / scale, shownHeight = place.height / scale;
    DrawLazyImageRegion(image, (float(width) - shownWidth) / 2, (float(height) - shownHeight) / 2, shownWidth,
                        shownHeight, place.x, place.y, 0, place.width, place.height, tint);
}

void FillMenuRect(const Box& place, const Color& color) {
    BatchFilledRect(place.x, place.y, place.Right(), place.Bottom(), color);
    FlushSpriteBatch();
}

void DrawColourSwatch(const Box& place, const Color& color, bool hovered) {
    float strength = hovered ? 1 : 0.8f;
    DrawMenuSprite(SkinSpriteTable[Blue_Box], place, hovered ? PaletteHovered : PaletteFrame);
    FillMenuRect(place.Inset(std::round(0.14f * place.height)),
                 {color.r * strength, color.g * strength, color.b * strength, 1});
}

// ---- Scrolling ----

float MenuScrollList::BarWidth() { return float(GetSpriteWidth(SkinSpriteTable[Unit_Scroll_Background_Middle])); }

void MenuScrollList::Draw(const Box& area, const std::function<float(Box)>& content) {
    m_area = area;
    Box page = area;
    bool overflows = m_list.bar.contentSize > area.height;
    // The bar narrows the content only when it overflows; otherwise it is taken from a copy and
    // the page keeps its full width. The content size was read before this drawing, so a change in
    // it affects the width one drawing later.
    Box track = overflows ? page.TakeRight(BarWidth(), MenuUnits(12)) : Box(page).TakeRight(BarWidth());
    m_list.Begin(track);
    float height;
    {
        // The clip has to end before DrawBar, since the bar of an overflowing list lies outside
        // the page.
        ClipScope clip(page);
        height = content({page.x, page.y - std::round(m_list.offset), page.width, page.height});
    }
    m_list.End(height);
    m_list.DrawBar();
}

bool MenuScrollList::Handle(const InputRecord& record) {
    if (record.Is(LeftDown) && m_list.GrabBar()) return true;
    if (record.Is(LeftUp) && m_list.bar.dragging) {
        EndScrollBarDrag(m_list.bar);
        return true;
    }
    if (!record.Is(WheelTurned) || !m_area.HasMouse()) return false;
    // A step of the wheel always moves a list by about a row.
    float step = ScaleScrollDelta(record.wheelZ) / 2;
    // A notch moves at least 64 units, or more if the scaled step is larger. fabs drops the
    // direction for the comparison and copysign brings it back.
    m_list.Scroll(std::copysign(std::max(std::fabs(step), MenuUnits(64) * float(std::abs(record.wheelZ))), step));
    return true;
}

void MenuScrollList::Reveal(float top, float bottom) {
    // Moves no further than needed. With an area 300 high and offset 0, showing 350 to 400 gives
    // max(0, 100) = 100. The top is applied last, so it stays in sight when the range is taller
    // than the area.
    m_list.offset = std::min(std::max(m_list.offset, bottom - m_area.height), top);
}

// ---- Loops ----

void RunMenuLoop(const std::function<bool(const InputRecord* record)>& handle, const std::function<void()>& draw) {
    std::optional<ScreenPoint> drawnAt;  // none: the screen has changed since
    bool pressed = false, scrolled = false;
    auto drawAndNote = [&] {
        draw();
        drawnAt = Input.mouse;
        scrolled = false;
    };
    auto judge = [&](const InputRecord* original) {
        if (!original) return handle(nullptr);
        const InputRecord record = *original;                                  // what it opens may take further ones
        if (record.Is(LeftUp) && !std::exchange(pressed, false)) return true;  // the press opened this screen
        const bool click = record.Is(LeftDown | LeftUp | RightUp | MiddleDown), wheel = record.Is(WheelTurned);
        if (wheel) Input.mouse = ToInterfacePoint(record.x, record.y);
        // An empty drawnAt equals no point, so it forces a drawing as well. After a wheel turn a
        // click needs one even with the mouse at rest, because the content may have moved beneath
        // it.
        if (((click || wheel) && drawnAt != Input.mouse) || (click && scrolled)) {
            drawAndNote();
            FinishLayer();
        }
        pressed |= record.Is(LeftDown);
        scrolled |= wheel;
        // These may change the screen, so the next click is judged by a new drawing. A left press
        // is not among them, and its release at the same spot can use the same drawing.
        if (record.Is(LeftUp | RightUp | KeyDown)) drawnAt.reset();
        return handle(&record);
    };
    RunModalLoop(judge, drawAndNote);
}
