#pragma once

#include <string_view>

struct AtlasSprite;

// Small square controls and captions. They keep nothing; those that return bool tell whether the mouse is over them.
// Icon and overlay may be null. `fit` squeezes the icon into 95 % of the background.

// Set by the HUD before it draws its buttons.
extern bool IconPulse;       // a red pulse
extern float IconAlphaMult;  // 1 is opaque

bool DrawIconButton(float x, float y, const AtlasSprite* icon, const AtlasSprite* background,
                    const AtlasSprite* overlay = nullptr, float scale = 1, bool drawBackground = true, bool fit = true);
bool DrawIconButtonCore(float x, float y, float z, const AtlasSprite* icon, const AtlasSprite* background,
                        const AtlasSprite* overlay, float scale, bool drawBackground, bool fit);
// Queued, in a grey level that also fades.
void DrawIconButtonTinted(float x, float y, float z, float grey, const AtlasSprite* icon, const AtlasSprite* background,
                          const AtlasSprite* overlay, float scale, bool drawBackground, bool fit);
void DrawIconButtonTwoIcons(float x, float y, float z, float grey, const AtlasSprite* icon,
                            const AtlasSprite* background, const AtlasSprite* secondIcon, float scale,
                            bool drawBackground, bool fit);
void DrawIconButtonSized(float x, float y, const AtlasSprite* icon, const AtlasSprite* background,
                         const AtlasSprite* overlay, float overlayFactor, float scale, float fitFactor);
void DrawIconButtonTintedFit(float x, float y, float z, float grey, const AtlasSprite* icon,
                             const AtlasSprite* background, const AtlasSprite* overlay, float overlayFactor,
                             float scale, float fitFactor);
// In a nine-slice frame of the skin; none for a set below 0.
bool DrawIconInFrame(float x, float y, float z, const AtlasSprite* icon, int frameSet, float width, float height,
                     const AtlasSprite* overlay);
void DrawIconOnBackground(float x, float y, float z, const AtlasSprite* icon, const AtlasSprite* background,
                          bool backgroundFirst, float scale, bool exactFit);

// Gives the width used.
float DrawIconTextBar(float x, float y, float z, float width, float height, const AtlasSprite* icon,
                      std::string_view text, int barElement, int size);
// A number in a small plate whose lower right corner is x, y.
void DrawTintedNumberLabel(float x, float y, std::string_view text, bool red, float scale, int size);
// A caption centred on x, y.
void DrawTintedFramedLabel(float x, float y, std::string_view text, int skinSet, int size, float grey);
// How to switch the radar view, until the player has seen it often enough.
void DrawUsageHint(float x, float y);
