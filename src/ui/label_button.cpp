#include "ui/label_button.h"

#include "core/text/language.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/skin_frame.h"

namespace {

// Tells the caller about the mouse. A button without a number always looks hovered.
bool LooksHovered(float x, float y, float width, float height, int stringNumber, int& out) {
    bool hovered = stringNumber == 0 || IsMouseOverRect(x, y, width, height);
    if (hovered) out = stringNumber;
    return hovered;
}

void QueueLabel(float x, float y, float width, float height, int stringNumber, int effect, int size) {
    const char* label = GetUIString(stringNumber);
    QueueTextWithEffect((width - float(GetTextWidth(label, size))) / 2 + x,
                        (height - float(GetFontLineHeight(size))) / 2 + y, effect, label, size);
    SetTextEffectColor(PaletteBlack);
}

}  // namespace

void DrawLabelButtonPlain(float x, float y, float width, int stringNumber, int idleSet, int hoverSet, int& out,
                          int size, float scale) {
    float height = float(GetSpriteHeight(SkinSpriteTable[idleSet])) * scale;
    bool hovered = LooksHovered(x, y, width, height, stringNumber, out);
    DrawThreeSlice(hovered ? hoverSet : idleSet, x, y, width, scale);
    QueueLabel(x, y, width, height, stringNumber, TextShadowDownRight, size);
}

void DrawLabelButton(float x, float y, float width, int stringNumber, int idleSet, int hoverSet, int& out, int size,
                     float scale) {
    SetDrawColor(PaletteText);
    SetTextEffectColor(PaletteBlack);
    DrawLabelButtonPlain(x, y, width, stringNumber, idleSet, hoverSet, out, size, scale);
}

void DrawMenuButton(float x, float y, float width, int stringNumber, bool emphasised, int& out, int size) {
    int idle = emphasised ? Message_Button_Left : Main2_Button_Left;
    int hovered = emphasised ? Message_Button_Blue_Left : Main2_Button_Selected_Left;
    DrawLabelButton(x, y, width, stringNumber, idle, hovered, out, size);
}

void DrawLabelButtonScaled(float x, float y, float width, float scale, int stringNumber, int& out, int size) {
    DrawLabelButton(x, y, width, stringNumber, Main2_Button_Left, Main2_Button_Selected_Left, out, size, scale);
}

void DrawColouredTextButton(float x, float y, float width, float height, int stringNumber, int size,
                            const Color& idleColor, const Color& hoverColor, int& out) {
    SetDrawColor(LooksHovered(x, y, width, height, stringNumber, out) ? hoverColor : idleColor);
    QueueLabel(x, y, width, height, stringNumber, TextShadowLeft, size);
}

void DrawSmallLabelButton(float x, float y, int stringNumber, int& out) {
    const AtlasSprite* idle = SkinSpriteTable[Start_Button_Small];
    float width = float(GetSpriteWidth(idle)), height = float(GetSpriteHeight(idle));
    bool hovered = LooksHovered(x, y, width, height, stringNumber, out);
    DrawSprite(hovered ? SkinSpriteTable[Start_Button_Small_Highlighted] : idle, x, y);
    SetDrawColor(PaletteText);
    SetTextEffectColor(PaletteBlack);
    QueueLabel(x, y, width, height, stringNumber, TextShadowDownRight, 1);
}
