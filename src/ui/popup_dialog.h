#pragma once

#include <string>
#include <string_view>

#include "core/color.h"

struct LazyImage;

// A framed box with a title, a wrapped text, an icon and up to four buttons on each side below. Its owner lays it out,
// draws it every frame and hands it presses and releases.

struct DialogButton {
    std::string label;
    int id = -1;  // what the dialog answers when it is chosen
    Color normalColor = Rgb(186, 216, 224);
    Color highlightedColor = Rgb(186, 216, 224);
    float width = 0, height = 0;
    float x = 0, y = 0;
    float labelOffsetX = 0;
    bool placed = false;
    bool inUse = false;
};

struct PopupDialogLayout {
    float x = 0, y = 0, width = 0, height = 0;
    float titleOffsetX = 0;
    int titleSize = 3;
    bool closeButton = false;

    friend bool operator==(const PopupDialogLayout&, const PopupDialogLayout&) = default;
};

struct PopupDialog {
    static constexpr int MaxButtons = 4;

    bool laidOut = false;
    int textSize = 5;
    int textAlignment = 1;  // 0 left, 1 centred, 2 right
    std::string title;
    std::string text;
    LazyImage* icon = nullptr;
    float textHeight = 0;
    float wrapWidth = 0;
    float x = 0, y = 0, width = 0, height = 0;  // the button row lies below
    float titleWidth = 0;
    float titleOffsetX = 0;
    int titleSize = 3;
    bool closeButton = false;
    int leftButtonCount = 0;
    DialogButton leftButtons[MaxButtons];
    int rightButtonCount = 0;
    DialogButton rightButtons[MaxButtons];
    DialogButton* pressedButton = nullptr;
    bool inputDisabled = false;
};

void ResetPopupDialog(PopupDialog& dialog);
void SetPopupDialogLayout(PopupDialog& dialog, std::string_view title, const PopupDialogLayout& layout);
void SetPopupDialogText(PopupDialog& dialog, std::string_view text);
// A width of 0 fits the label; gives the height. The caller counts the button.
float SetDialogButton(DialogButton& button, std::string_view label, int id, float width = 0);
void FinishPopupDialogLayout(PopupDialog& dialog);
float LayoutPopupDialogButtons(PopupDialog& dialog);

void DrawPopupDialog(PopupDialog& dialog);
void DrawDialogButton(const DialogButton& button, bool pressed);
bool IsMouseOverPopupCloseButton(const PopupDialog& dialog);
// The id of the button that was chosen, 0 for the close button; else -1, or -2 for a release beyond the body.
int HandlePopupDialogClick(PopupDialog& dialog, bool press, bool release);
