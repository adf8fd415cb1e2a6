/*
 * Lays out a panel as rows that run downwards, with an InfoPanelBuilder as the cursor that they
 * share. With drawPass off the rows measure: WidenPanel lets the width grow and EndPanel stores
 * the height. With it on they draw within the width found before but move panel.y in the same way,
 * so both passes must go through the same rows. BeginPanel comes first and gives the top that
 * EndPanel needs, and the pair also switches the font and back.
 */
#include "hud/units/info_panel.h"

#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "graph/fonts.h"
#include "hud/units/info_panel_rows.h"
#include "hud/units/selection.h"
#include "state/map/city.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "ui/check_box.h"
#include "ui/icon_button.h"
#include "ui/skin_frame.h"

using namespace hudkit;

namespace {

constexpr int SelectedOfTypeText = 2904, WorldOfTypeText = 2885;
constexpr int BodySize = 2, LargestRowSize = 10;

int GetSize(const InfoPanelBuilder& panel, int delta) { return std::clamp(panel.sizeIndex + delta, 0, LargestRowSize); }

}  // namespace

InfoPanelBuilder SetUpUnitInfoPanel(Unit* unit, int startIndex, float magnification, float width) {
    // At least 1, because the result is used as a divisor.
    auto lineHeight = [](int size) { return float(std::max(GetFontTable(FontAlt).sizes[size].lineHeight, 1)); };
    const float wanted = magnification * lineHeight(startIndex);
    InfoPanelBuilder panel;
    panel.sizeIndex = startIndex;
    while (panel.sizeIndex + 1 < FontSizeCount && wanted > lineHeight(panel.sizeIndex + 1)) panel.sizeIndex++;
    // The loop goes up to the largest font still smaller than the wanted height, and the scale
    // makes up the rest. With heights 10, 14, 18, 24 and 30, a start at 2 and a magnification of
    // 1.5, 27 is wanted: size 3 is stretched by 27 / 24 = 1.125, while the art, measured against
    // size 2, grows by 1.5. A magnification below 1 keeps the start size and shrinks it.
    panel.textScale = wanted / lineHeight(panel.sizeIndex);
    panel.scale = wanted / lineHeight(BodySize);
    panel.width = width;
    panel.unit = unit;
    // Without a unit, an owner or a local player there is no detail, and IsPermanentAllyOf isn't
    // asked.
    panel.detail = unit && unit->Owner >= 0 && LocalPlayer >= 0 && IsPermanentAllyOf(unit->Owner, LocalPlayer);
    if (unit && unit->City) panel.region = GetRegionByIndex(unit->City->RegionIndex);
    return panel;
}

// ---- Building blocks ----

float GetPanelLineHeight(const InfoPanelBuilder& panel, int sizeDelta) {
    return panel.textScale * LineHeight(GetSize(panel, sizeDelta));
}
float GetRowUnit(const InfoPanelBuilder& panel) { return GetPanelLineHeight(panel); }
void AddGap(InfoPanelBuilder& panel, float rowUnits) { panel.y += rowUnits * GetRowUnit(panel); }
void AddTextGap(InfoPanelBuilder& panel) { AddGap(panel, panel.compact ? 0.05f : 0.25f); }

void WidenPanel(InfoPanelBuilder& panel, float right) {
    // The right edge counts from panel.x, not from the edge of the screen. While drawing the width
    // is fixed, so rows that spread over it don't shift.
    if (!panel.drawPass) panel.width = std::max(panel.width, right);
}

float MeasurePanelText(const InfoPanelBuilder& panel, std::string_view text, int sizeDelta) {
    // Uses the same clamped size and scale as PutText, so measured and drawn text agree.
    return panel.textScale * TextWidth(text, GetSize(panel, sizeDelta));
}

Box GetCursorBox(const InfoPanelBuilder& panel, int element, float factor) {
    return SkinBox(element, panel.x + panel.cursorX, panel.y, panel.scale * factor);
}

void PutText(const InfoPanelBuilder& panel, float x, float y, std::string_view text, const Color& color,
             int sizeDelta) {
    if (panel.drawPass)
        QueueTextColored(x, y, panel.z, text, ScaledColor(color, panel.alpha), GetSize(panel, sizeDelta),
                         panel.textScale);
}

void PutSprite(const InfoPanelBuilder& panel, const AtlasSprite* sprite, const Box& box, float alpha) {
    if (panel.drawPass) Paint(sprite, box, Faded(panel.alpha * alpha), panel.z);
}

void PutIcon(const InfoPanelBuilder& panel, const Box& box, int frame, const AtlasSprite* icon,
             const AtlasSprite* overlay) {
    if (!panel.drawPass) return;
    DrawIconButtonTwoIcons(box.x, box.y, panel.z, panel.alpha, icon, Skin(frame), overlay, GetScaleOf(frame, box), true,
                           true);
}

void PutBadge(const InfoPanelBuilder& panel, float right, float top, int count, bool red) {
    if (!panel.drawPass) return;
    // Must stand before the text is measured, since the width depends on the face.
    FontFaceScope face(FontAlt);
    const std::string text = std::to_string(count);
    const float textWidth = MeasurePanelText(panel, text, -2), width = textWidth + Sx(14) * panel.scale;
    const float height = SkinHeight(Main2_WeaponNumberTint_Left) * panel.scale;
    BatchThreeSliceScaledTinted(red ? Main2_WeaponNumberRedTint_Left : Main2_WeaponNumberTint_Left, right - width, top,
                                panel.z, width, panel.scale, Faded(panel.alpha));
    // The badge grows leftwards from its right edge. With text 20 wide and a badge of 34 the text
    // starts at right - 27, which leaves 7 on either side.
    PutText(panel, right - (width + textWidth) / 2, top + (height - GetPanelLineHeight(panel, -2)) / 2, text,
            PaletteBlack, -2);
}

// False while measuring, so hover effects come from the draw pass.
bool IsPointerOver(const InfoPanelBuilder& panel, const Box& box) { return panel.drawPass && box.HasMouse(); }

int GetShiftHintText() { return GetSelectedUnitList().empty() ? WorldOfTypeText : SelectedOfTypeText; }

void ShowShiftHint(UsageCounter counter) {
    if (IsHintShown(counter)) WriteHint(MouseX() + Sx(16), MouseY() - Sy(36), GetShiftHintText(), Left);
}

float BeginPanel(InfoPanelBuilder& panel) {
    SelectCondensedFont();
    panel.cursorX = 0;
    return panel.y;
}

float EndPanel(InfoPanelBuilder& panel, float top) {
    SelectBasicFont();
    // While drawing the height stays as measured and is returned unchanged.
    if (!panel.drawPass) panel.height = panel.y - top;
    return panel.height;
}

// ---- Plain rows ----

void AddTextLine(InfoPanelBuilder& panel, std::string_view text, const Color& color, int sizeDelta) {
    const float height = GetPanelLineHeight(panel, sizeDelta);
    // Text of another size is centred on a normal line, but panel.y then moves on by the text's
    // own height.
    PutText(panel, panel.x + panel.cursorX, panel.y + (GetRowUnit(panel) - height) / 2, text, color, sizeDelta);
    WidenPanel(panel, panel.cursorX + MeasurePanelText(panel, text, sizeDelta));
    panel.y += height;
}

float AddLabelValueLine(InfoPanelBuilder& panel, std::string_view label, std::string_view value,
                        const Color& labelColor, const Color& valueColor, int sizeDelta) {
    // No space is put between the two: a label must bring its own, as in AddNumberLine.
    const float valueX = panel.cursorX + MeasurePanelText(panel, label, sizeDelta);
    const float right = valueX + MeasurePanelText(panel, value, sizeDelta);
    PutText(panel, panel.x + panel.cursorX, panel.y, label, labelColor, sizeDelta);
    PutText(panel, panel.x + valueX, panel.y, value, valueColor, sizeDelta);
    WidenPanel(panel, right);
    panel.y += GetPanelLineHeight(panel, sizeDelta) * (panel.compact ? 1.05f : 1.25f);
    return right;
}

float AddNumberLine(InfoPanelBuilder& panel, int label, float value) {
    return AddLabelValueLine(panel, std::string(GetUIString(label)) + "  ", std::to_string(std::lround(value)));
}

void AddWrappedText(InfoPanelBuilder& panel, std::string_view text, const Color& color, float maxWidth) {
    const int size = GetSize(panel, 0);
    if (panel.drawPass) {
        SetDrawColor(ScaledColor(color, panel.alpha));
        QueueWrappedTextScaled(panel.x + panel.cursorX, panel.y, panel.z, text, maxWidth, size, false, panel.textScale);
    }
    WidenPanel(panel, panel.cursorX + std::min(maxWidth, MeasurePanelText(panel, text)));
    // Wrapping is reckoned in unscaled font units: a limit of 300 at a scale of 1.2 wraps at 250,
    // and the height found is scaled up again.
    panel.y += panel.textScale * WrappedHeight(maxWidth / panel.textScale, text, size);
}

bool AddCheckboxRow(InfoPanelBuilder& panel, std::string_view text, bool checked) {
    AddGap(panel, 0.25f);
    Box box = GetCursorBox(panel, Main2_CheckboxEmpty);
    const float height = std::max(box.height, GetRowUnit(panel)), textX = panel.cursorX + 1.5f * box.width;
    // The box and the text are each centred in the taller of their two heights. The box has to be
    // moved before it is drawn and tested for the pointer.
    box.y += (height - box.height) / 2;
    PutSprite(panel, Skin(Main2_BackgroundHighlight),
              {box.x, box.y + 0.05f * box.height, 0.8f * (panel.width - panel.cursorX), 0.9f * box.height});
    if (panel.drawPass) BatchCheckBox(box, TickIf(checked), Faded(panel.alpha), panel.z);
    PutText(panel, panel.x + textX, panel.y + (height - GetRowUnit(panel)) / 2, text, InfoLabelColour);
    WidenPanel(panel, textX + MeasurePanelText(panel, text));
    panel.y += height;
    // Tells that the pointer is over the tick box itself, not over the text beside it, and says
    // nothing of a click.
    return IsPointerOver(panel, box);
}

Box AddImage(InfoPanelBuilder& panel, const AtlasSprite* image, float width, float alpha) {
    // Without an image the box is empty and takes no room, and GetSpriteAspect isn't called on
    // null.
    const Box box{panel.x, panel.y, image ? width : 0, image ? width / GetSpriteAspect(image) : 0};
    PutSprite(panel, image, box, alpha);
    WidenPanel(panel, box.width);
    panel.y += box.height;
    return box;
}

Box AddUnitWindow(InfoPanelBuilder& panel, const AtlasSprite* icon) {
    const Box window = SkinBox(Main2_UnitWindow, panel.x, panel.y, panel.scale);
    if (panel.drawPass)
        DrawIconButtonTinted(window.x, window.y, panel.z, panel.alpha, icon, Skin(Main2_UnitWindow), nullptr,
                             panel.scale, true, true);
    WidenPanel(panel, window.width);
    panel.y += window.height;
    return window;
}
