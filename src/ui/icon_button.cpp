/*
 * Draws icons on button backgrounds, in frames and in bars with text, and also small framed
 * labels. The button functions share one scheme: MakeBox takes its size from the background
 * sprite, Fit and the Place functions lay the icon and the overlay into that box, and Draw or
 * BatchGrey bring them out from back to front. DrawIconButtonCore and DrawIconInFrame draw through
 * DrawWithPulse and tell whether the mouse is on the box; the grey variants go into the sprite
 * batch and bypass the pulse.
 */
#include "ui/icon_button.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/ui_clock.h"
#include "core/usage_counters.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/shader.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "ui/box.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/skin_frame.h"

bool IconPulse = false;
float IconAlphaMult = 1;

namespace {

constexpr float UsualFit = 0.95f;
constexpr int HintText = 2831;
constexpr float LabelMargins = 8;

Box MakeBox(float x, float y, const AtlasSprite* background, float scale) {
    return {std::round(x), std::round(y), float(GetSpriteWidth(background)) * scale,
            float(GetSpriteHeight(background)) * scale};
}

// As large as it goes into this part of the box, in its own shape.
Box Fit(const AtlasSprite* sprite, const Box& box, float part) {
    // The tighter direction decides. At a UIScale of 1 a sprite of 64 x 32 in a box of 100 x 100
    // with a part of 0.95 gets the scale 0.95 * 100 / 64, about 1.48, and becomes 95 x 47.5. An
    // empty sprite would divide by zero, hence the early return.
    float width = GetSpriteNaturalWidth(sprite) * UIScale.x, height = GetSpriteNaturalHeight(sprite) * UIScale.y;
    if (width <= 0 || height <= 0) return box.Resized(0, 0);
    float scale = part * std::min(box.width / width, box.height / height);
    return box.Resized(width * scale, height * scale);
}

Box PlaceIcon(const AtlasSprite* icon, const Box& box, bool fit) {
    // An icon that isn't fitted keeps its own size, whatever the scale of the button.
    return fit ? Fit(icon, box, UsualFit) : box.Resized(float(GetSpriteWidth(icon)), float(GetSpriteHeight(icon)));
}

Box PlaceOverlay(const AtlasSprite* overlay, const Box& box, float scale) {
    return box.Resized(float(GetSpriteWidth(overlay)) * scale, float(GetSpriteHeight(overlay)) * scale);
}

void Draw(const AtlasSprite* sprite, const Box& box, float z) {
    if (sprite) DrawSpriteQuad(sprite, box.x, box.y, z, box.width, box.height);
}

void BatchGrey(const AtlasSprite* sprite, const Box& box, float z, float grey) {
    // The grey goes into all four components, alpha included.
    if (sprite) BatchSpriteQuadTinted(sprite, box.x, box.y, z, box.width, box.height, {grey, grey, grey, grey});
}

// Runs the drawing with the HUD's pulse and opacity.
template <class Function>
void DrawWithPulse(Function draw) {
    if (!IconPulse && IconAlphaMult >= 1) return draw();
    ShaderScope shader(ShaderSet.multiplier);
    // Rises from 0 through 0.5 at tick 15 to 1 at tick 45 and falls back by tick 90, which takes a
    // second and a half at 60 ticks a second. The shader scope lasts to the end of the function,
    // so it covers the drawing.
    float pulse = std::abs(std::sin(std::numbers::pi_v<float> * float(UITick % 90) / 90));
    SetShaderUniform("tint", IconPulse ? Color{1, 0, 0, pulse} : PaletteWhite);
    SetShaderUniform("alpha_mult", IconAlphaMult);
    draw();
}

}  // namespace

bool DrawIconButton(float x, float y, const AtlasSprite* icon, const AtlasSprite* background,
                    const AtlasSprite* overlay, float scale, bool drawBackground, bool fit) {
    return DrawIconButtonCore(x, y, 0, icon, background, overlay, scale, drawBackground, fit);
}

bool DrawIconButtonCore(float x, float y, float z, const AtlasSprite* icon, const AtlasSprite* background,
                        const AtlasSprite* overlay, float scale, bool drawBackground, bool fit) {
    Box box = MakeBox(x, y, background, scale);
    DrawWithPulse([&] {
        if (drawBackground) Draw(background, box, z);
        Draw(overlay, PlaceOverlay(overlay, box, scale), z);
        Draw(icon, PlaceIcon(icon, box, fit), z);
    });
    // The box has the background's size, so the mouse is found there even when the background
    // isn't drawn.
    return box.HasMouse();
}

void DrawIconButtonTinted(float x, float y, float z, float grey, const AtlasSprite* icon, const AtlasSprite* background,
                          const AtlasSprite* overlay, float scale, bool drawBackground, bool fit) {
    Box box = MakeBox(x, y, background, scale);
    if (drawBackground) BatchGrey(background, box, z, grey);
    BatchGrey(overlay, PlaceOverlay(overlay, box, scale), z, grey);
    BatchGrey(icon, PlaceIcon(icon, box, fit), z, grey);
}

void DrawIconButtonTwoIcons(float x, float y, float z, float grey, const AtlasSprite* icon,
                            const AtlasSprite* background, const AtlasSprite* secondIcon, float scale,
                            bool drawBackground, bool fit) {
    Box box = MakeBox(x, y, background, scale);
    if (drawBackground) BatchGrey(background, box, z, grey);
    BatchGrey(icon, PlaceIcon(icon, box, fit), z, grey);
    // The second icon is fitted in any case; `fit` only governs the first.
    BatchGrey(secondIcon, Fit(secondIcon, box, UsualFit), z, grey);
}

void DrawIconButtonSized(float x, float y, const AtlasSprite* icon, const AtlasSprite* background,
                         const AtlasSprite* overlay, float overlayFactor, float scale, float fitFactor) {
    Box box = MakeBox(x, y, background, scale);
    Draw(background, box, 0);
    Draw(icon, Fit(icon, box, fitFactor), 0);
    // Here the overlay covers the icon, while in DrawIconButtonCore it lies beneath.
    Draw(overlay, PlaceOverlay(overlay, box, scale * overlayFactor), 0);
}

void DrawIconButtonTintedFit(float x, float y, float z, float grey, const AtlasSprite* icon,
                             const AtlasSprite* background, const AtlasSprite* overlay, float overlayFactor,
                             float scale, float fitFactor) {
    Box box = MakeBox(x, y, background, scale);
    BatchGrey(background, box, z, grey);
    BatchGrey(icon, Fit(icon, box, fitFactor), z, grey);
    BatchGrey(overlay, PlaceOverlay(overlay, box, scale * overlayFactor), z, grey);
}

bool DrawIconInFrame(float x, float y, float z, const AtlasSprite* icon, int frameSet, float width, float height,
                     const AtlasSprite* overlay) {
    Box box{std::round(x), std::round(y), width, height};
    DrawWithPulse([&] {
        if (frameSet >= 0) DrawNineSliceFrame(frameSet, box.x, box.y, z, width, height, 1);
        if (GetSpriteWidth(overlay) > 0) {
            // The overlay spans the full width in its own shape: one of 50 x 20 in a frame 100
            // wide becomes 40 high.
            float overlayHeight = GetSpriteNaturalHeight(overlay) * width / GetSpriteNaturalWidth(overlay);
            Draw(overlay, box.Resized(width, overlayHeight), z);
        }
        Draw(icon, Fit(icon, box, UsualFit), z);
    });
    return box.HasMouse();
}

void DrawIconOnBackground(float x, float y, float z, const AtlasSprite* icon, const AtlasSprite* background,
                          bool backgroundFirst, float scale, bool exactFit) {
    Box box = MakeBox(x, y, background, scale), place = Fit(icon, box, 1);
    if (!exactFit) {
        place = Fit(icon, box.Resized(0.85f * box.width, 0.66f * box.height), 1);
        // Puts the icon's middle at 60% of the box's height. In a box 100 high, an icon that fills
        // its 66 reaches from 27 to 93.
        place.y = box.y + 0.6f * box.height - place.height / 2;
    }
    if (backgroundFirst) Draw(background, box, z);
    Draw(icon, place, z);
    if (!backgroundFirst) Draw(background, box, z);
}

float DrawIconTextBar(float x, float y, float z, float width, float height, const AtlasSprite* icon,
                      std::string_view text, int barElement, int size) {
    // At least 1, so that an empty text doesn't divide by zero below.
    float textWidth = std::max(float(GetTextWidth(text, size)), 1.f), lineHeight = float(GetFontLineHeight(size));
    float barHeight = 1.2f * height, scale = std::min(width / textWidth, height / lineHeight);
    Box place{};
    if (GetSpriteWidth(icon) > 0) {
        // Beside an icon the text shrinks to 0.7 of its size. With a width of 200, a height and
        // line height of 20, a text 20 wide and a square icon at a UIScale of 1, scale is 1, room
        // 186 and the icon 24 x 24. The bar then shrinks to 20 + 24 = 44, and the text, now 14
        // wide, starts at x + 28.6.
        float room = width - 0.7f * scale * textWidth;
        place = Fit(icon, {x, y - barHeight / 2, room, barHeight}, 1);
        place.x = x;
        // An icon narrower than 20 scaled pixels, or than the text at full size, is left out; the
        // text then keeps its full size and is centred.
        if (place.width < 20 * UIScale.x || place.width < scale * textWidth) {
            icon = nullptr;
        } else {
            if (room > place.width) width = scale * textWidth + place.width;
            scale *= 0.7f;
        }
    }
    DrawSpriteQuad(SkinSpriteTable[barElement], x, y - barHeight / 2, z, width, barHeight);
    Draw(icon, place, z);
    float textX = icon ? x + width - 1.1f * scale * textWidth : x + (width - scale * textWidth) / 2;
    QueueTextAtDepth(textX, y - scale * lineHeight / 2, z, text, size, scale);
    // The width may have shrunk to fit the icon and the text, so the caller gets the one that was
    // drawn.
    return width;
}

void DrawTintedNumberLabel(float x, float y, std::string_view text, bool red, float scale, int size) {
    float textWidth = float(GetTextWidth(text, size)) * scale, lineHeight = float(GetFontLineHeight(size)) * scale;
    // x and y are the label's lower right corner. At scales of 1 a text 20 wide makes a label 28
    // wide, with the text starting at x - 24.
    float width = LabelMargins * UIScale.x * scale + textWidth;
    float height = float(GetSpriteHeight(SkinSpriteTable[Main2_WeaponNumberTint_Left])) * scale;
    BatchThreeSliceScaled(red ? Main2_WeaponNumberRedTint_Left : Main2_WeaponNumberTint_Left, x - width, y - height, 1,
                          width, scale);
    QueueTextColored(x - width + (width - textWidth) / 2, y - height + (height - lineHeight) / 2, 1, text, PaletteBlack,
                     size, scale);
}

void DrawTintedFramedLabel(float x, float y, std::string_view text, int skinSet, int size, float grey) {
    float frameHeight = float(std::max(GetSpriteHeight(SkinSpriteTable[skinSet]), 1));
    float lineHeight = float(GetFontLineHeight(size)), textWidth = float(GetTextWidth(text, size));
    float scale = lineHeight / (0.8f * frameHeight), height = lineHeight / 0.8f;
    float width = LabelMargins * UIScale.x * scale + textWidth;
    BatchThreeSliceScaledTinted(skinSet, x - width / 2, y - height / 2, 1, width, scale, {grey, grey, grey, grey});
    QueueTextAtDepth(x - textWidth / 2, y - lineHeight / 2, 1, text, size);
}

void DrawUsageHint(float x, float y) {
    if (!IsHintShown(UsageCounter::DetectionSwitch)) return;
    // Cut before it is measured, so that the centring goes by the text that is drawn.
    std::string_view text = CutText(GetUIString(HintText), 127);
    SetDrawColor(PaletteWhite);
    QueueOutlinedText(x - float(GetTextWidth(text, 0)) / 2, y - 2 * UIScale.y - float(GetFontLineHeight(0)), text, 0);
}
