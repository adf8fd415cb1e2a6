#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "core/color.h"

struct LazyImage;

// A button made of pictures; only their opaque pixels react.
struct SpriteButton {
    LazyImage* normalImage = nullptr;
    LazyImage* pressedImage = nullptr;
    LazyImage* hoverImage = nullptr;
    std::vector<uint8_t> alphaMask;  // the normal image's opacity; empty: the whole rectangle reacts
    int maskWidth = 0, maskHeight = 0;

    float x = 0, y = 0, width = 0, height = 0;
    float pressedWidth = 0, pressedHeight = 0;
    float hoverWidth = 0, hoverHeight = 0;
    bool centred = false;  // x, y is the middle
    bool additive = false;
    bool pressed = false;
    bool forcePressedLook = false;
    bool hoverLabelColorOn = false;
    bool baseUnderPressed = false;
    bool tutorialBlocked = false;
    bool disabledLook = false;
    bool noMask = false;  // the whole rectangle reacts

    std::string label, secondLabel;
    float labelX = 0, labelY = 0, secondLabelX = 0, secondLabelY = 0;
    int labelSize = 0;
    Color labelColor = Rgb(128, 128, 128);
    Color pressedLabelColor;
    Color hoverLabelColor = Rgb(128, 128, 128);
    bool outlinedLabel = false;
    Color outlineColor = Rgb(128, 128, 128);

    LazyImage* icon = nullptr;
    float iconX = 0, iconY = 0;
    std::string tooltip;
    std::string caption;  // beside the button while the mouse is over it
    int captionSize = 6;
    int captionSide = 0;  // 0 above, 1 below, 2 left, 3 right, 4 below and left
};

// In units of the layout. The size is the image's own times the scale; without a scale the one given, where a side of 0
// is the image's own.
void InitSpriteButton(SpriteButton& button, const char* normalImage, const char* pressedImage, float x, float y,
                      float width = 0, float height = 0, float scale = 0, const char* hoverImage = nullptr);
// In units of the layout; 0 keeps a side.
void SetSpriteButtonSize(SpriteButton& button, float width, float height);
void SetSpriteButtonLabel(SpriteButton& button, std::string_view text, int size);
void SetSpriteButtonPosition(SpriteButton& button, float x, float y);
bool IsMouseOverSpriteButton(const SpriteButton& button);
// Whether the mouse is over it.
bool UpdateSpriteButton(SpriteButton& button, bool press, bool release);
void DrawSpriteButton(SpriteButton& button, float dx = 0, float dy = 0);
// A running tutorial forbids it; with `show` the player is told so.
bool IsSpriteButtonTutorialBlocked(const SpriteButton& button, bool show);
void MakeSpriteButtonFullyClickable(SpriteButton& button);
