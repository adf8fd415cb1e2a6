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

int HexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

// Up to two digits; reading stops at the first other character.
float HexComponent(const char* text) {
    int value = 0;
    for (int i = 0; i < 2; i++) {
        int digit = HexDigit(text[i]);
        if (digit < 0) break;
        value = value * 16 + digit;
    }
    return float(value) / 255;
}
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

bool ParseHexColour(const char* text, Color& color, float defaultAlpha) {
    if (!text) return false;
    if (*text == '#') text++;
    size_t length = strlen(text);
    if (length < 6) return false;
    color = {HexComponent(text), HexComponent(text + 2), HexComponent(text + 4), defaultAlpha};
    if (length > 6) color.a = HexComponent(text + 6);
    return true;
}

std::string ColorToHexText(const Color& color) {
    auto byte = [](float part) { return unsigned(std::lround(std::clamp(part, 0.f, 1.f) * 255)); };
    char text[9];
    snprintf(text, sizeof text, "%02X%02X%02X%02X", byte(color.r), byte(color.g), byte(color.b), byte(color.a));
    return text;
}

void SetDrawColor(const Color& color) { drawColor = color; }
void ScaleDrawColor(float factor) { ScaleColor(drawColor, factor); }
const Color& GetDrawColor() { return drawColor; }
void SetTextEffectColor(const Color& color) { textEffectColor = color; }
const Color& GetTextEffectColor() { return textEffectColor; }
void SetGlobalAlpha(float alpha) { globalAlpha = alpha; }
float GetGlobalAlpha() { return globalAlpha; }
