/*
 * Holds no state of its own: layout, drawing and clicks all work on a PopupDialog that the owner
 * keeps. SetPopupDialogLayout comes first because it wipes the dialog; the icon, text and buttons
 * follow. FinishPopupDialogLayout then settles the height and LayoutPopupDialogButtons hangs the
 * buttons below it, and DrawPopupDialog makes up for either step if the owner left it out. A
 * button is chosen over two calls of HandlePopupDialogClick, with pressedButton carrying the press
 * to the release.
 */
#include "ui/popup_dialog.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "core/text/text.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sound.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/skin_frame.h"

namespace {

constexpr size_t DialogTitleBytes = 255, LabelBytes = 127, DialogTextBytes = 8191;
constexpr int LabelSize = 4;
constexpr int ClickSound = 3;

bool IsMouseOver(const DialogButton& button) {
    return button.inUse && IsMouseOverRect(button.x, button.y, button.width, button.height);
}

DialogButton* FindButtonUnderMouse(PopupDialog& dialog) {
    for (std::span<DialogButton> row : {std::span(dialog.leftButtons), std::span(dialog.rightButtons)}) {
        auto found = std::find_if(row.begin(), row.end(), IsMouseOver);
        if (found != row.end()) return &*found;
    }
    return nullptr;
}

// The size of the dialog's icon on the screen.
void MeasureIcon(const PopupDialog& dialog, float& width, float& height) {
    width = height = 0;
    if (!dialog.icon) return;
    int imageWidth, imageHeight;
    GetLazyImageSize(dialog.icon, imageWidth, imageHeight);
    width = float(imageWidth) * UIScale.x;
    height = float(imageHeight) * UIScale.y;
}

void DrawTitle(const PopupDialog& dialog) {
    FontFaceScope bold(FontBold);
    QueueTextWithEffect((dialog.width - dialog.titleWidth) / 2 + dialog.x + dialog.titleOffsetX, dialog.y,
                        TextShadowDownRight, dialog.title, dialog.titleSize);
}

void DrawText(const PopupDialog& dialog) {
    if (dialog.text.empty()) return;
    float iconWidth, iconHeight;
    MeasureIcon(dialog, iconWidth, iconHeight);
    // In the middle of what the title leaves.
    float titleHeight = dialog.title.empty() ? 0 : 1.25f * float(GetFontLineHeight(dialog.titleSize));
    float x = dialog.x + iconWidth;
    // A body 200 high with a title of 40 and a text of 60 leaves 100, so the text starts 40 + 50
    // below the top. A text too tall for the room starts right under the title and runs past the
    // bottom.
    float y = dialog.y + titleHeight + std::max((dialog.height - titleHeight - dialog.textHeight) / 2, 0.f);
    auto queue = dialog.textAlignment == 0   ? QueueWrappedText
                 : dialog.textAlignment == 2 ? QueueWrappedTextRight
                                             : nullptr;
    if (queue) {
        queue(x, y, dialog.text, dialog.wrapWidth, dialog.textSize, false);
    } else {
        QueueWrappedTextCentered(x, y, dialog.text, dialog.wrapWidth, dialog.textSize);
    }
}

}  // namespace

void ResetPopupDialog(PopupDialog& dialog) { dialog = PopupDialog(); }

void SetPopupDialogLayout(PopupDialog& dialog, std::string_view title, const PopupDialogLayout& layout) {
    // What was set before is lost, the icon, text size and buttons too, so those are set after
    // this call.
    ResetPopupDialog(dialog);
    dialog.title = CutText(title, DialogTitleBytes);
    dialog.titleSize = layout.titleSize;
    dialog.titleOffsetX = layout.titleOffsetX;
    dialog.closeButton = layout.closeButton;
    float titleWidth = float(GetTextWidthInFace(dialog.title, dialog.titleSize, FontBold));
    dialog.x = layout.x;
    dialog.y = layout.y;
    // A long title widens the box: at a scale of 1, a title of 300 turns a requested 256 into 430.
    // Code that needs the width reads it from the dialog, not from the layout.
    dialog.width = std::max(layout.width, titleWidth + 130 * UIScale.y);
    dialog.height = layout.height;
}

// Needs the final width, icon and text size, since the wrap width and the text's height are worked
// out here and not again when drawing.
void SetPopupDialogText(PopupDialog& dialog, std::string_view text) {
    dialog.text = CutText(text, DialogTextBytes);
    float iconWidth, iconHeight;
    MeasureIcon(dialog, iconWidth, iconHeight);
    dialog.wrapWidth = dialog.width - iconWidth;
    dialog.textHeight = float(CountWrappedTextHeight(dialog.wrapWidth, dialog.text, dialog.textSize));
}

float SetDialogButton(DialogButton& button, std::string_view label, int id, float width) {
    button.label = CutText(label, LabelBytes);
    button.id = id;
    float labelWidth = float(GetTextWidth(button.label, LabelSize));
    // One em of room on each side, but at least 200 scaled units: with an em of 20, a label of 90
    // gets 200 and one of 180 gets 220.
    if (width <= 0) width = std::max(2 * float(GetFontEmWidth(LabelSize)) + labelWidth, 200 * UIScale.x);
    button.width = width;
    button.height = float(GetSpriteHeight(SkinSpriteTable[Main2_Button_Selected_Left]));
    button.labelOffsetX = (width - labelWidth) / 2;
    button.inUse = true;
    return button.height;
}

void FinishPopupDialogLayout(PopupDialog& dialog) {
    // A height of 0 asks for one that fits the text. The text is wrapped a little narrower than
    // the box for this, and a text 100 high gives 252 at a scale of 1.
    if (dialog.height == 0) {
        dialog.height = float(CountWrappedTextHeight(dialog.width - 60 * UIScale.y, dialog.text, dialog.textSize)) +
                        4 * 38 * UIScale.y;
    }
    dialog.titleWidth = float(GetTextWidthInFace(dialog.title, dialog.titleSize, FontBold));
    dialog.laidOut = true;
}

float LayoutPopupDialogButtons(PopupDialog& dialog) {
    float top = dialog.y + dialog.height + 16 * UIScale.y, tallest = 0;
    auto place = [&](DialogButton& button, float x) {
        // Counted before the early return, so that the row keeps its height on later calls, when
        // the buttons are already placed.
        tallest = std::max(tallest, button.height);
        // A button keeps its first place. DrawPopupDialog can thus call this every frame, but
        // moving the dialog afterwards leaves the buttons behind.
        if (button.placed) return;
        button.x = x;
        button.y = top;
        button.placed = true;
    };
    float left = dialog.x + 30 * UIScale.x;
    for (DialogButton& button : dialog.leftButtons) {
        if (!button.inUse) continue;
        place(button, left);
        left += 26 * UIScale.x + button.width;
    }
    float right = dialog.x + dialog.width - 30 * UIScale.x;
    for (DialogButton& button : dialog.rightButtons) {
        if (!button.inUse) continue;
        // The row grows leftwards, so the first right button stands outermost. From 870, with
        // widths of 200 and a scale of 1, the buttons start at 650 and 424, which leaves 26
        // between them.
        place(button, right - 20 * UIScale.x - button.width);
        right -= 26 * UIScale.x + button.width;
    }
    return tallest + 32 * UIScale.y;
}

void DrawPopupDialog(PopupDialog& dialog) {
    if (!dialog.laidOut) FinishPopupDialogLayout(dialog);
    float rowHeight = LayoutPopupDialogButtons(dialog);
    DrawNineSliceFrame(Main2_WindowTop_Left, dialog.x, dialog.y, 0, dialog.width, dialog.height + rowHeight);

    SelectBasicFont();
    SetDrawColor(PaletteText);
    SetTextEffectColor(PaletteBlack);
    DrawTitle(dialog);
    DrawText(dialog);
    if (dialog.icon) {
        float width, height;
        MeasureIcon(dialog, width, height);
        // Drawn at 95% of the size that the text makes room for, which leaves a small gap between
        // the two.
        DrawLazyImageQuad(dialog.icon, std::round(dialog.x),
                          std::round(dialog.y + (dialog.height - height * 0.95f) / 2), 0, width * 0.95f,
                          height * 0.95f);
    }
    for (const DialogButton& button : dialog.leftButtons) DrawDialogButton(button, &button == dialog.pressedButton);
    for (const DialogButton& button : dialog.rightButtons) DrawDialogButton(button, &button == dialog.pressedButton);
    FlushAllTextLayers();
}

void DrawDialogButton(const DialogButton& button, bool pressed) {
    if (!button.inUse) return;
    bool lit = pressed || IsMouseOver(button);
    DrawThreeSlice(lit ? Main2_Button_Selected_Left : Main2_Button_Left, button.x, button.y, button.width);
    SetDrawColor(lit ? button.highlightedColor : button.normalColor);
    QueueTextWithEffect(button.x + button.labelOffsetX,
                        (button.height - float(GetFontLineHeight(LabelSize))) / 2 + button.y, TextShadowDownRight,
                        button.label, LabelSize);
    SetTextEffectColor(PaletteBlack);
}

bool IsMouseOverPopupCloseButton(const PopupDialog& dialog) {
    if (!dialog.closeButton) return false;
    float radius = 27 * UIScale.y;
    // The circle's centre lies beyond the right edge: with a radius of 27 it reaches 16 scaled
    // units into the box and 38 out of it.
    float dx = float(Input.mouse.x) - (dialog.x + dialog.width + 11 * UIScale.y);
    float dy = float(Input.mouse.y) - (dialog.y + radius);
    return dx * dx + dy * dy < radius * radius;
}

int HandlePopupDialogClick(PopupDialog& dialog, bool press, bool release) {
    if (dialog.inputDisabled) return -1;
    // A release off the pressed button chooses nothing, even if it lands on another button.
    if (dialog.pressedButton && !IsMouseOver(*dialog.pressedButton)) dialog.pressedButton = nullptr;
    if (press) {
        dialog.pressedButton = FindButtonUnderMouse(dialog);
        return -1;
    }
    if (!release) return -1;
    if (dialog.pressedButton) {
        int id = dialog.pressedButton->id;
        dialog.pressedButton = nullptr;
        PlayButtonSound(ClickSound);
        return id;
    }
    // Tested before the outside check, since much of the circle lies beyond the body. A button
    // with the id 0 gives the same answer.
    if (IsMouseOverPopupCloseButton(dialog)) {
        PlayButtonSound(ClickSound);
        return 0;
    }
    float x = float(Input.mouse.x), y = float(Input.mouse.y);
    // The button row lies under the body, so a release between the buttons counts as outside too.
    bool outside = x < dialog.x || y < dialog.y || x > dialog.x + dialog.width || y > dialog.y + dialog.height;
    return outside ? -2 : -1;
}
