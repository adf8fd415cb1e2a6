#include "graph/color.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

CityColorSet CityColors;

namespace {
Color drawColor;
Color textEffectColor = PaletteBlack;
float globalAlpha = 1;
}  // namespace

void ScaleColor(Color& color, float factor) {
    color.r *= factor;
    color.g *= factor;
    color.b *= factor;
    color.a *= factor;
}

Color LerpColor(const Color& from, const Color& to, float t) {
    return {std::lerp(from.r, to.r, t), std::lerp(from.g, to.g, t), std::lerp(from.b, to.b, t),
            std::lerp(from.a, to.a, t)};
}

void SetDrawColor(const Color& color) { drawColor = color; }
const Color& GetDrawColor() { return drawColor; }
void SetTextEffectColor(const Color& color) { textEffectColor = color; }
const Color& GetTextEffectColor() { return textEffectColor; }
void SetGlobalAlpha(float alpha) { globalAlpha = alpha; }
float GetGlobalAlpha() { return globalAlpha; }
