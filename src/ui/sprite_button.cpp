/*
 * Runs picture buttons: it sizes them, tells whether the mouse is over them and draws picture,
 * icon, label and caption for their state. InitSpriteButton comes first, as it resets the button,
 * finds its pictures and reads the alpha mask for the hit test. UpdateSpriteButton keeps the
 * pressed flag, which DrawSpriteButton turns into a look. A label is centred for the size the
 * button has at that moment, so the size has to be set before it.
 */
#include "ui/sprite_button.h"

#include <algorithm>
#include <cmath>

#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/pixels.h"
#include "graph/text.h"
#include "menus/tutorial/tutorial.h"
#include "state/lesson.h"
#include "ui/input.h"
#include "ui/timed_message.h"

namespace {

constexpr uint8_t ClearOpacity = 10;
constexpr float TooltipUnits = 512;

// Optional pictures may come as null or as an empty name; both give null, and DrawPictures then
// falls back on another picture.
LazyImage* FindImage(const char* name) { return name && *name ? GetLazyImage(name) : nullptr; }

// If the picture is painted or cannot be loaded, the mask stays empty and the whole rectangle
// takes the mouse.
void ReadAlphaMask(SpriteButton& button) {
    if (button.normalImage->name.starts_with('#')) return;  // painted: there is no file
    std::optional<Pixels> pixels = LoadPixels(button.normalImage->name);
    if (!pixels) return;
    button.maskWidth = pixels->width;
    button.maskHeight = pixels->height;
    button.alphaMask.resize(pixels->data.size() / 4);
    // Four bytes a pixel with the opacity last, so pixel 2 is read from byte 11.
    for (size_t i = 0; i < button.alphaMask.size(); i++) button.alphaMask[i] = pixels->data[i * 4 + 3];
}

// Another picture's size at the scale that the button gives its normal one.
void MeasureLikeButton(const SpriteButton& button, LazyImage* image, float& width, float& height) {
    width = height = 0;
    if (!image) return;
    int imageWidth, imageHeight, normalWidth, normalHeight;
    GetLazyImageSize(image, imageWidth, imageHeight);
    GetLazyImageSize(button.normalImage, normalWidth, normalHeight);
    // If a normal picture 100 wide is shown at 150, one 120 wide gets 180. The button's own size
    // must therefore be set before this runs.
    width = float(imageWidth) * button.width / float(normalWidth);
    height = float(imageHeight) * button.height / float(normalHeight);
}

// x and y name either the centre or the upper left corner; these two hide the difference from the
// rest of the code.
float LeftOf(const SpriteButton& button) { return button.centred ? button.x - button.width / 2 : button.x; }
float TopOf(const SpriteButton& button) { return button.centred ? button.y - button.height / 2 : button.y; }

void DrawPictures(const SpriteButton& button, float dx, float dy, bool hovered) {
    // A larger picture reaches beyond the button on all sides.
    float x = LeftOf(button) + button.width / 2 + dx, y = TopOf(button) + button.height / 2 + dy;
    auto draw = [&](LazyImage* image, float width, float height) {
        DrawLazyImageQuad(image, x - width / 2, y - height / 2, 0, width, height);
    };
    // Pressed goes before hovered, but only with a picture for it; without one, a pressed button
    // still shows its hover or normal picture.
    if (button.pressedImage && (button.pressed || button.forcePressedLook)) {
        if (button.baseUnderPressed) draw(button.normalImage, button.width, button.height);
        draw(button.pressedImage, button.pressedWidth, button.pressedHeight);
    } else if (button.hoverImage && hovered) {
        draw(button.hoverImage, button.hoverWidth, button.hoverHeight);
    } else {
        draw(button.normalImage, button.width, button.height);
    }
}

Color ChooseLabelColor(const SpriteButton& button, bool hovered) {
    // A button without a pressed picture takes the pressed label colour at all times, so its hover
    // colour is never used.
    bool pressed = button.pressed || button.forcePressedLook || !button.pressedImage;
    Color color = pressed                               ? button.pressedLabelColor
                  : button.hoverLabelColorOn && hovered ? button.hoverLabelColor
                                                        : button.labelColor;
    return button.disabledLook ? ScaledColor(color, 0.5f) : color;
}

void DrawLabel(const SpriteButton& button, const std::string& label, float x, float y, const Color& color) {
    if (label.empty()) return;
    if (button.outlinedLabel) {
        DrawOutlinedTextScaled(x, y, label, color, button.outlineColor, button.labelSize);
    } else {
        DrawTextTransformed(x, y, label, color, button.labelSize);
    }
}

// Beside the button, but always on the screen.
void DrawCaption(const SpriteButton& button) {
    float centreX = LeftOf(button) + button.width / 2, centreY = TopOf(button) + button.height / 2;
    float width = float(GetTextWidth(button.caption, button.captionSize));
    float height = float(GetFontLineHeight(button.captionSize)), em = float(GetFontEmWidth(button.captionSize));
    float x = centreX - width / 2, y = centreY - height / 2;
    // The distances come from the hover picture. Above, 1.5 line heights leave half a line free;
    // at the sides, 0.6 of the width leaves a tenth of it free beyond the picture's edge.
    switch (button.captionSide) {
        case 0:
            y = centreY - button.hoverHeight / 2 - 1.5f * height;
            break;
        case 1:
            y = centreY + button.hoverHeight / 2;
            break;
        case 2:
            x = centreX - button.hoverWidth * 0.6f - width - em;
            break;
        case 4:
            x = centreX - button.hoverHeight / 4;
            y = centreY + button.hoverHeight / 2;
            break;
        default:
            x = centreX + button.hoverWidth * 0.6f;
    }
    // With a screen 800 wide, a caption of 200 and an em of 10, x stays between 10 and 590. The
    // lower bound is applied last, so a caption too wide for the screen keeps its beginning in
    // view.
    x = std::max(std::min(x, float(DisplaySize.width) - width - em), em);
    y = std::max(std::min(y, float(DisplaySize.height) - height), 0.f);
    DrawShadowedTextScaled(x, y, 0, button.caption, PaletteText, PaletteBlack, button.captionSize);
}

}  // namespace

void InitSpriteButton(SpriteButton& button, const char* normalImage, const char* pressedImage, float x, float y,
                      float width, float height, float scale, const char* hoverImage) {
    button = SpriteButton();
    button.normalImage = GetLazyImage(normalImage);
    button.pressedImage = FindImage(pressedImage);
    button.hoverImage = FindImage(hoverImage);
    button.x = x * UIScale.x;
    button.y = y * UIScale.y;
    int imageWidth, imageHeight;
    GetLazyImageSize(button.normalImage, imageWidth, imageHeight);
    button.width = float(imageWidth) * UIScale.x;
    button.height = float(imageHeight) * UIScale.y;
    // A scale replaces the given width and height. The result is still in layout units: a picture
    // 100 wide at 0.5 gives 50, which SetSpriteButtonSize turns into 100 pixels at a UIScale of 2.
    if (scale != 0) {
        width = float(imageWidth) * scale;
        height = float(imageHeight) * scale;
    }
    ReadAlphaMask(button);
    SetSpriteButtonSize(button, width, height);
}

// A width or height of 0 or less keeps the present one. The other pictures are measured last
// because they follow the button's new size.
void SetSpriteButtonSize(SpriteButton& button, float width, float height) {
    if (width > 0) button.width = width * UIScale.x;
    if (height > 0) button.height = height * UIScale.y;
    MeasureLikeButton(button, button.pressedImage, button.pressedWidth, button.pressedHeight);
    MeasureLikeButton(button, button.hoverImage, button.hoverWidth, button.hoverHeight);
}

void SetSpriteButtonLabel(SpriteButton& button, std::string_view text, int size) {
    button.label = text;
    button.labelSize = size;
    // Relative to the button's corner, so the label moves along with the button but is not centred
    // anew when the size changes.
    button.labelX = std::round((button.width - float(GetTextWidth(text, size))) / 2);
    button.labelY = std::round((button.height - float(GetFontLineHeight(size))) / 2);
}

// Takes pixels, unlike InitSpriteButton, which scales its position from layout units.
void SetSpriteButtonPosition(SpriteButton& button, float x, float y) {
    button.x = x;
    button.y = y;
}

bool IsMouseOverSpriteButton(const SpriteButton& button) {
    float x = float(Input.mouse.x) - LeftOf(button), y = float(Input.mouse.y) - TopOf(button);
    if (x <= 0 || x >= button.width || y < 0 || y >= button.height) return false;
    if (button.noMask || button.alphaMask.empty()) return true;
    // The mask keeps the size of the picture file, so the position is scaled to it: 120 on a
    // button 200 wide falls in column 30 of a mask 50 wide.
    int column = int(x / button.width * float(button.maskWidth));
    int row = int(y / button.height * float(button.maskHeight));
    return button.alphaMask[size_t(row) * size_t(button.maskWidth) + size_t(column)] > ClearOpacity;
}

// Returns whether the mouse is over the button, not whether it was clicked. Leaving the button
// drops the press, and coming back with the mouse still held does not restore it; if press and
// release come together, release wins.
bool UpdateSpriteButton(SpriteButton& button, bool press, bool release) {
    if (!IsMouseOverSpriteButton(button)) {
        button.pressed = false;
        return false;
    }
    if (press) button.pressed = true;
    if (release) button.pressed = false;
    return true;
}

void DrawSpriteButton(SpriteButton& button, float dx, float dy) {
    if (!button.normalImage) return;
    // With neither press nor release this just finds the hover state and drops a press that the
    // mouse has left. The shift by dx and dy does not move the area tested.
    bool hovered = UpdateSpriteButton(button, false, false);
    BlendMode blending = GetBlendMode();
    if (button.additive) SetBlendMode(BlendMode::Additive);
    DrawPictures(button, dx, dy, hovered);
    // The former blending returns before icon and labels are drawn, so additive light stays with
    // the pictures.
    if (button.additive) SetBlendMode(blending);

    float x = LeftOf(button), y = TopOf(button);
    if (button.icon) {
        int width, height;
        GetLazyImageSize(button.icon, width, height);
        DrawLazyImageQuad(button.icon, x + button.iconX, y + button.iconY, 0, float(width) * UIScale.x,
                          float(height) * UIScale.y);
    }
    Color color = ChooseLabelColor(button, hovered);
    DrawLabel(button, button.label, x + button.labelX + dx, y + button.labelY + dy, color);
    DrawLabel(button, button.secondLabel, x + button.secondLabelX + dx, y + button.secondLabelY + dy, color);
    if (!button.tooltip.empty() && hovered) {
        RequestHoverText(x + dx, y + dy, button.width, button.height, button.tooltip, TooltipUnits * UIScale.x,
                         &button);
    }
    // A caption needs the hover picture, whose size sets its distance and would be 0 without one.
    if (button.hoverImage && hovered && !button.caption.empty() && !button.disabledLook) DrawCaption(button);
}

// `show` merely adds the message; the answer is the same without it.
bool IsSpriteButtonTutorialBlocked(const SpriteButton& button, bool show) {
    if (!button.tutorialBlocked || !IsTutorialRunning()) return false;
    if (show) ShowTutorialBlockedMessage();
    return true;
}

// An empty mask makes the hit test accept the whole rectangle, until InitSpriteButton reads the
// mask again.
void MakeSpriteButtonFullyClickable(SpriteButton& button) { button.alphaMask.clear(); }
