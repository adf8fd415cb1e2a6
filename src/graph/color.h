#pragma once

#include <string>

#include "core/color.h"

// Multiplies all four components, which fades the colour.
void ScaleColor(Color& color, float factor);
inline Color ScaledColor(Color color, float factor) {
    ScaleColor(color, factor);
    return color;
}
Color LerpColor(const Color& from, const Color& to, float t);
inline float GetLuminance(const Color& color) { return 0.299f * color.r + 0.587f * color.g + 0.114f * color.b; }

inline constexpr Color PaletteWhite = Rgb(255, 255, 255);
inline constexpr Color PaletteBlack = Rgb(0, 0, 0);
inline constexpr Color PaletteClear = Rgb(0, 0, 0, 0);
inline constexpr Color PaletteRed = Rgb(255, 74, 60);
inline constexpr Color PaletteDarkRed = Rgb(120, 0, 0);
inline constexpr Color PaletteText = Rgb(186, 216, 224);
inline constexpr Color PaletteHovered = Rgb(220, 255, 255);
inline constexpr Color PaletteSand = Rgb(194, 184, 115);
inline constexpr Color PaletteTitle = Rgb(255, 253, 239);
inline constexpr Color PaletteCold = Rgb(160, 209, 235);
inline constexpr Color PaletteDim = Rgb(156, 179, 188);
inline constexpr Color PaletteFrame = Rgb(90, 138, 151);
inline constexpr Color PaletteEdge = Rgb(61, 131, 159);
inline constexpr Color PaletteInk = Rgb(4, 8, 11);
inline constexpr Color PaletteWarning = Rgb(255, 148, 0);
inline constexpr Color PaletteGood = Rgb(37, 255, 69);

// The colours of cities that belong to nobody, and of the silhouettes of cities.
struct CityColorSet {
    Color neutral = Rgb(156, 179, 188);
    Color silhouette = Rgb(10, 18, 24);
};
extern CityColorSet CityColors;

// The colour of the fills and queued texts that follow. PresentFrame makes it white again.
void SetDrawColor(const Color& color);
const Color& GetDrawColor();
// The colour of outlines and shadows of queued texts, black at first.
void SetTextEffectColor(const Color& color);
const Color& GetTextEffectColor();
// Fades everything that the batch and the text queue take in. Starts as 1.
void SetGlobalAlpha(float alpha);
float GetGlobalAlpha();
