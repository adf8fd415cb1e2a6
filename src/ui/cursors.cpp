/*
 * Draws the mouse cursor and what hangs on it: a tooltip, the answer to the last click, and labels
 * that rise and fade. InitMouseCursors fills a table of pictures from the skin; SetMouseCursor
 * picks an entry and derives the hot spot by which the rest is placed. During a frame callers set
 * the shape, the tooltip and new labels, and DrawCursorAndOverlays then draws them and clears the
 * tooltip. Expiry times are counted in UITick.
 */
#include "ui/cursors.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <list>
#include <vector>

#include <allegro5/allegro.h>

#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "state/units/unit.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/message_popup.h"
#include "ui/timed_message.h"

const AtlasSprite* DragIcon = nullptr;

namespace {

constexpr Color DefaultColor1 = PaletteRed;
constexpr Color DefaultColor2 = PaletteCold;
constexpr int FrameTicks = 5;
constexpr int LabelTicks = 20;
// One past the last valid shape, so a label's kind is an index into cursorTable unless it equals
// this.
constexpr int TextLabel = CursorShapeCount;  // in place of a cursor's number
constexpr int TooltipSize = 2;
constexpr int RefusalTicks = 240;

struct MouseCursor {
    std::array<const AtlasSprite*, 20> frames{};
    int frameCount = 1;
    float hotX = 0, hotY = 0;  // as parts of the first frame

    const AtlasSprite* First() const { return frames[0]; }
};

std::array<MouseCursor, CursorShapeCount> cursorTable;
int currentCursor = CursorStandard;
// Not reset when the shape changes, so it can lie beyond the new cursor's frames until the next
// advance.
int frameIndex = 0;
int64_t nextFrameTick = 0;
int hotX = 0, hotY = 0;

struct FloatingLabel {
    int kind;
    int64_t expiry;
    float x, y;
    std::string text;
    int fontSize;
    Color color;
};
std::list<FloatingLabel> labels;  // the newest first

// Of the last click that could do nothing, or not all that one may expect.
struct {
    std::string reason;
    Color color;
    ScreenPoint place;
    int64_t expiry = 0;
} refusal;

void SetFrames(int shape, std::initializer_list<int> elements, float hot) {
    MouseCursor& cursor = cursorTable[shape];
    // Replaces the whole entry, which also empties frames left from a longer animation. The array
    // holds 20 pictures and the copy below does not check, so no list may be longer.
    cursor = {.frameCount = int(elements.size()), .hotX = hot, .hotY = hot};
    std::transform(elements.begin(), elements.end(), cursor.frames.begin(),
                   [](int element) { return SkinSpriteTable[element]; });
}

void UpdateHotSpot() {
    const MouseCursor& cursor = cursorTable[currentCursor];
    // Truncated before scaling as well as after: a natural width of 33 with hotX 0.5 gives 16, and
    // at scale 2 a hot spot of 32, not 33.
    hotX = int(float(int(GetSpriteNaturalWidth(cursor.First()) * cursor.hotX)) * UIScale.x);
    hotY = int(float(int(GetSpriteNaturalHeight(cursor.First()) * cursor.hotY)) * UIScale.y);
}

void DrawCursor() {
    const AtlasSprite* frame = GetShownCursorPicture();
    float width = float(GetSpriteWidth(frame)), height = float(GetSpriteHeight(frame));
    float x = float(Input.mouse.x), y = float(Input.mouse.y);
    DrawSpriteQuad(frame, x - float(hotX), y - float(hotY), 0, width, height);
    if (DragIcon && GetSpriteNaturalWidth(DragIcon) > 0) {
        // Keeps the icon's proportions at the cursor's width, then draws it half as large again. A
        // 64 by 32 icon with a cursor 40 wide gives iconHeight 20 and a picture 60 by 30, from 20
        // above the mouse to 10 below it. The width test above prevents a division by zero.
        float iconHeight = GetSpriteNaturalHeight(DragIcon) * width / GetSpriteNaturalWidth(DragIcon);
        DrawSpriteQuad(DragIcon, x, y - iconHeight, 0, 1.5f * width, 1.5f * iconHeight);
    }
}

// The words keep clear of the name of what the pointer is on, which stands level with it.
Vec2 PlaceBesidePointer(ScreenPoint pointer) {
    // The first frame, not the shown one, so that the words stay still while the cursor is
    // animated.
    const AtlasSprite* picture = cursorTable[currentCursor].First();
    return {float(pointer.x - hotX + GetSpriteWidth(picture)),
            float(pointer.y - hotY + GetSpriteHeight(picture)) + 12 * UIScale.y};
}

struct TooltipLine {
    std::string_view text;
    Color color;
};

// Gives the height of a line.
float DrawTooltipLines(const std::vector<TooltipLine>& lines, float x, float y) {
    const float lineHeight = 1.1f * float(GetFontLineHeight(TooltipSize));
    const float marginX = 12 * UIScale.x, marginY = 6 * UIScale.y;
    float width = 0;
    for (const TooltipLine& line : lines) width = std::max(width, float(GetTextWidth(line.text, TooltipSize)));
    const float height = lineHeight * float(lines.size());
    // The left and top limits are applied last, so they win when the text is too large for the
    // screen.
    x = std::max(marginX, std::min(x, float(DisplaySize.width) - width - marginX));
    y = std::max(marginY, std::min(y, float(DisplaySize.height) - height - marginY));
    BatchFilledRect(x - marginX, y - marginY, x + width + marginX, y + height + marginY,
                    ScaledColor(PaletteInk, 0.82f));
    // The plate has to be drawn before the texts are flushed, or it could cover them.
    FlushSpriteBatch();
    for (const TooltipLine& line : lines) {
        SetDrawColor(line.color);
        QueueOutlinedText(x, y, line.text, TooltipSize);
        y += lineHeight;
    }
    FlushAllTextLayers();
    return lineHeight;
}

// There the last click is answered, and no word is said of the next one.
bool IsPointerOnRefusal() {
    const float reach = 40 * UIScale.y;
    return UITick < refusal.expiry && std::abs(float(Input.mouse.x - refusal.place.x)) < reach &&
           std::abs(float(Input.mouse.y - refusal.place.y)) < reach;
}

void DrawRefusal() {
    // Frames of several ticks shorten the remaining time: one of 3 ticks brings the expiry 2
    // nearer, one of a single tick leaves it alone.
    refusal.expiry -= GetTicksOfLastFrame() - 1;
    if (UITick >= refusal.expiry || refusal.reason.empty()) return;
    const Vec2 place = PlaceBesidePointer(refusal.place);
    DrawTooltipLines({{refusal.reason, refusal.color}}, place.x, place.y);
}

void DrawLabel(const FloatingLabel& label) {
    // Falls from 255 with 20 ticks left through 127 with 10 to 12 with 1. Expired labels are
    // removed before drawing, so it never gets to zero or below. The colour parts shrink together
    // with the alpha.
    int alpha = int(label.expiry - UITick) * 255 / LabelTicks;
    Color fade = Rgb(alpha, alpha, alpha, alpha);
    if (label.kind == TextLabel) {
        Color color = {fade.r * label.color.r, fade.g * label.color.g, fade.b * label.color.b, fade.a};
        DrawOutlinedTextScaled(label.x, label.y, label.text, color, Rgb(0, 0, 0, alpha), label.fontSize);
    } else {
        const AtlasSprite* icon = cursorTable[label.kind].First();
        DrawSpriteQuadTinted(icon, label.x, label.y, 0, float(GetSpriteWidth(icon)), float(GetSpriteHeight(icon)),
                             fade);
    }
}

// Labels rise by the time that passed, the same at every frame rate.
void DrawFloatingLabels() {
    labels.remove_if([](const FloatingLabel& label) { return label.expiry <= UITick; });
    for (FloatingLabel& label : labels) {
        DrawLabel(label);
        // Frames between two ticks draw the label again without moving it.
        if (!UITickAdvanced) continue;
        label.y -= 5 * UIScale.y;
        label.x += UIScale.x;
    }
}

}  // namespace

CursorTooltipLines CursorTooltip{{}, {}, {}, DefaultColor1, DefaultColor2};

void ClearCursorTooltip() { CursorTooltip = {{}, {}, {}, DefaultColor1, DefaultColor2}; }

void ShowRefusal(std::string_view reason) {
    // Removes the second line and the hint too, and brings back the default colours, so the reason
    // stands alone in red.
    ClearCursorTooltip();
    CursorTooltip.line1 = reason;
}

static void AnswerClick(std::string_view words, const Color& color) {
    // One answer is kept at a time: a new one replaces the last, wherever that was. The place is
    // that of the mouse now, so the words stay there when it moves on.
    refusal = {std::string(words), color, Input.mouse, UITick + RefusalTicks};
}
void RefuseClick(std::string_view reason) { AnswerClick(reason, PaletteRed); }
void CommentClick(std::string_view words) { AnswerClick(words, PaletteHovered); }

ClickAnswer GetClickAnswer() {
    ClickAnswer answer{.words = refusal.reason};
    // Every label other than the disabled sign counts as accepted, floating texts included.
    for (const FloatingLabel& label : labels) (label.kind == CursorDisabled ? answer.refused : answer.accepted) = true;
    return answer;
}

void InitMouseCursors() {
    SetFrames(0, {cursor_Standard}, 0);
    // SetMouseCursor lets 0 through, so that entry needs a picture too. The hot spot 0 is the
    // upper left corner; 0.5 is the middle.
    SetFrames(CursorStandard, {cursor_Standard}, 0);
    SetFrames(CursorLaunch, {cursor_Launch}, 0.5f);
    SetFrames(CursorSelectPath,
              {cursor_SelectPath_0, cursor_SelectPath_1, cursor_SelectPath_2, cursor_SelectPath_3, cursor_SelectPath_4,
               cursor_SelectPath_5, cursor_SelectPath_6, cursor_SelectPath_7, cursor_SelectPath_8, cursor_SelectPath_9},
              0.5f);
    // Runs down from 9 to 0 and up again, which fills all 20 places of a cursor.
    SetFrames(CursorSelect, {cursor_Select_9, cursor_Select_8, cursor_Select_7, cursor_Select_6, cursor_Select_5,
                             cursor_Select_4, cursor_Select_3, cursor_Select_2, cursor_Select_1, cursor_Select_0,
                             cursor_Select_0, cursor_Select_1, cursor_Select_2, cursor_Select_3, cursor_Select_4,
                             cursor_Select_5, cursor_Select_6, cursor_Select_7, cursor_Select_8, cursor_Select_9},
              0.5f);
    SetFrames(CursorTarget,
              {cursor_Target_0, cursor_Target_1, cursor_Target_2, cursor_Target_3, cursor_Target_4, cursor_Target_5,
               cursor_Target_6, cursor_Target_7},
              0.5f);
    SetFrames(CursorReturn, {cursor_Return}, 0.5f);
    SetFrames(CursorFollow, {cursor_Follow}, 0.5f);
    SetFrames(CursorSubmerge, {cursor_Submerge}, 0.5f);
    SetFrames(CursorSurface, {cursor_Surface}, 0.5f);
    SetFrames(CursorDisabled, {cursor_Disabled}, 0.5f);
    SetFrames(CursorDisassemble, {cursor_Disassemble}, 0.5f);
    ClearCursorTooltip();
    labels.clear();
    refusal = {};
    frameIndex = 0;
    // Reads the table, so it comes after the pictures are set. The chosen shape survives a new
    // skin, but its size may differ.
    UpdateHotSpot();
}

void SetMouseCursor(int shape) {
    // Comes before the range check: even a shape such as -1, which leaves the cursor as it was,
    // takes the icon away.
    DragIcon = nullptr;
    if (shape < 0 || shape >= CursorShapeCount) return;
    currentCursor = shape;
    UpdateHotSpot();
}

const AtlasSprite* GetCursorPicture(int shape) {
    return shape >= 0 && shape < CursorShapeCount ? cursorTable[shape].First() : nullptr;
}

const AtlasSprite* GetShownCursorPicture() {
    const MouseCursor& cursor = cursorTable[currentCursor];
    return cursor.frames[frameIndex < cursor.frameCount ? frameIndex : 0];
}

int GetMouseCursor() { return currentCursor; }

void GetCursorHotSpot(int& x, int& y) {
    x = hotX;
    y = hotY;
}

void AdvanceCursorAnimation() {
    // After a change at tick 10 the next one is due at 16, the first tick beyond 10 + 5.
    if (UITick <= nextFrameTick) return;
    nextFrameTick = UITick + FrameTicks;
    if (++frameIndex >= cursorTable[currentCursor].frameCount) frameIndex = 0;
}

float DrawCursorTooltip(float x, float y) {
    const CursorTooltipLines& tooltip = CursorTooltip;
    std::vector<TooltipLine> lines{{tooltip.line1, tooltip.color1}, {tooltip.line2, tooltip.color2}};
    // The hint is used only while line2 is empty, and takes the default colour, not color2.
    if (tooltip.line2.empty()) lines[1] = {tooltip.hint, DefaultColor2};
    std::erase_if(lines, [](const TooltipLine& line) { return line.text.empty(); });
    // Zero means that nothing was drawn, which DrawCursorAndOverlays relies on. The margins of the
    // plate are not in the height.
    return lines.empty() ? 0 : float(lines.size()) * DrawTooltipLines(lines, x, y);
}

void DrawCursorAndOverlays() {
    // Puts the screen's own queued sprites below everything that follows.
    FlushSpriteBatch();
    UpdateHoverTexts();
    DrawMessagePopup();
    UpdateTimedMessages();
    if (DoesMessagePopupHoldMouse()) {  // the pointer tells nothing of what lies behind it
        SetMouseCursor(CursorStandard);
        ClearCursorTooltip();
    }
    DrawCursor();
    // Near the refused click the tooltip is not even tried, so the two never overlap. Elsewhere
    // the refusal is drawn only if the tooltip had nothing to say.
    if (const Vec2 words = PlaceBesidePointer(Input.mouse);
        IsPointerOnRefusal() || DrawCursorTooltip(words.x, words.y) == 0)
        DrawRefusal();
    DrawFloatingLabels();
    ClearCursorTooltip();
}

void AddFloatingIcon(int cursorShape, const Unit* unit) {
    if (cursorShape < 0 || cursorShape >= CursorShapeCount) return;
    float x = float(Input.mouse.x), y = float(Input.mouse.y);
    if (unit) {
        x = unit->DrawState.projectedX + unit->DrawState.width * unit->DrawState.nearness / 2;
        y = unit->DrawState.projectedY;
    }
    // Shifted by the hot spot of the current cursor, not by that of the icon's shape.
    labels.push_front({cursorShape, UITick + LabelTicks, x - float(hotX), y - float(hotY), {}, 0, PaletteWhite});
}

void AddFloatingText(std::string_view text, int fontSize, const Color& color) {
    // Centres the text on the left edge of the cursor's picture, one line above its top: with the
    // mouse at 400, hotX 16 and a text 80 wide, x is 344.
    float x = float(Input.mouse.x - hotX) - float(GetTextWidth(text, fontSize)) / 2;
    float y = float(Input.mouse.y - hotY - GetFontLineHeight(fontSize));
    labels.push_front({TextLabel, UITick + LabelTicks, x, y, std::string(text), fontSize, color});
}
