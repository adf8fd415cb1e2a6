#include "ui/cursors.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <list>

#include <allegro5/allegro.h>

#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "hud/hud_skin.h"
#include "ui/input.h"
#include "ui/message_popup.h"
#include "ui/timed_message.h"
#include "units/unit.h"

const AtlasSprite* DragIcon = nullptr;

namespace {

constexpr Color DefaultColor1 = PaletteRed;
constexpr Color DefaultColor2 = PaletteCold;
constexpr int FrameTicks = 5;
constexpr int LabelTicks = 20;
constexpr int TextLabel = CursorShapeCount;  // in place of a cursor's number

struct MouseCursor {
    std::array<const AtlasSprite*, 20> frames{};
    int frameCount = 1;
    float hotX = 0, hotY = 0;  // as parts of the first frame

    const AtlasSprite* First() const { return frames[0]; }
};

std::array<MouseCursor, CursorShapeCount> cursorTable;
int currentCursor = CursorStandard;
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

void SetFrames(int shape, std::initializer_list<int> elements, float hot) {
    MouseCursor& cursor = cursorTable[shape];
    cursor = {.frameCount = int(elements.size()), .hotX = hot, .hotY = hot};
    std::transform(elements.begin(), elements.end(), cursor.frames.begin(),
                   [](int element) { return SkinSpriteTable[element]; });
}

void UpdateHotSpot() {
    const MouseCursor& cursor = cursorTable[currentCursor];
    hotX = int(float(int(GetSpriteNaturalWidth(cursor.First()) * cursor.hotX)) * UIScale.x);
    hotY = int(float(int(GetSpriteNaturalHeight(cursor.First()) * cursor.hotY)) * UIScale.y);
}

void DrawCursor() {
    const AtlasSprite* frame = GetShownCursorPicture();
    float width = float(GetSpriteWidth(frame)), height = float(GetSpriteHeight(frame));
    float x = float(Input.mouse.x), y = float(Input.mouse.y);
    DrawSpriteQuad(frame, x - float(hotX), y - float(hotY), 0, width, height);
    if (DragIcon && GetSpriteNaturalWidth(DragIcon) > 0) {
        float iconHeight = GetSpriteNaturalHeight(DragIcon) * width / GetSpriteNaturalWidth(DragIcon);
        DrawSpriteQuad(DragIcon, x, y - iconHeight, 0, 1.5f * width, 1.5f * iconHeight);
    }
}

void DrawLabel(const FloatingLabel& label) {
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
        if (!UITickAdvanced) continue;
        label.y -= 5 * UIScale.y;
        label.x += UIScale.x;
    }
}

}  // namespace

CursorTooltipLines CursorTooltip{{}, {}, {}, DefaultColor1, DefaultColor2};

void ClearCursorTooltip() { CursorTooltip = {{}, {}, {}, DefaultColor1, DefaultColor2}; }

void InitMouseCursors() {
    SetFrames(0, {cursor_Standard}, 0);
    SetFrames(CursorStandard, {cursor_Standard}, 0);
    SetFrames(CursorLaunch, {cursor_Launch}, 0.5f);
    SetFrames(CursorSelectPath,
              {cursor_SelectPath_0, cursor_SelectPath_1, cursor_SelectPath_2, cursor_SelectPath_3, cursor_SelectPath_4,
               cursor_SelectPath_5, cursor_SelectPath_6, cursor_SelectPath_7, cursor_SelectPath_8, cursor_SelectPath_9},
              0.5f);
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
    frameIndex = 0;
    UpdateHotSpot();
}

void SetMouseCursor(int shape) {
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
    if (UITick <= nextFrameTick) return;
    nextFrameTick = UITick + FrameTicks;
    if (++frameIndex >= cursorTable[currentCursor].frameCount) frameIndex = 0;
}

float DrawCursorTooltip(float x, float y) {
    if (CursorTooltip.line1.empty() && CursorTooltip.line2.empty()) return 0;
    constexpr int Size = 2;
    float lineHeight = 1.1f * float(GetFontLineHeight(Size)), offset = 0;
    auto draw = [&](const std::string& line, const Color& color) {
        SetDrawColor(color);
        QueueOutlinedText(x, y + offset, line, Size);
    };
    if (!CursorTooltip.line1.empty()) {
        draw(CursorTooltip.line1, CursorTooltip.color1);
        offset += lineHeight;
    }
    if (!CursorTooltip.line2.empty()) {
        draw(CursorTooltip.line2, CursorTooltip.color2);
        offset += lineHeight;
    }
    draw(CursorTooltip.line3, DefaultColor2);
    FlushAllTextLayers();
    return offset;
}

void DrawCursorAndOverlays() {
    FlushSpriteBatch();
    UpdateHoverTexts();
    DrawMessagePopup();
    UpdateTimedMessages();
    DrawCursor();
    // Beside the picture, level with its top.
    float pictureRight = float(Input.mouse.x - hotX + GetSpriteWidth(cursorTable[currentCursor].First()));
    DrawCursorTooltip(pictureRight + 6 * UIScale.x, float(Input.mouse.y - hotY));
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
    labels.push_front({cursorShape, UITick + LabelTicks, x - float(hotX), y - float(hotY), {}, 0, PaletteWhite});
}

void AddFloatingText(std::string_view text, int fontSize, const Color& color) {
    float x = float(Input.mouse.x - hotX) - float(GetTextWidth(text, fontSize)) / 2;
    float y = float(Input.mouse.y - hotY - GetFontLineHeight(fontSize));
    labels.push_front({TextLabel, UITick + LabelTicks, x, y, std::string(text), fontSize, color});
}
