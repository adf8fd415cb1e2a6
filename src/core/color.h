#pragma once

#include <string>

// Red, green, blue and opacity from 0 to 1. The first three are multiplied by the opacity already, as the screen wants
// them: half-transparent white is 0.5 of each, and with an opacity of 0 a colour only adds light.
struct Color {
    float r = 1, g = 1, b = 1, a = 1;

    friend constexpr bool operator==(const Color&, const Color&) = default;
};

// A colour from components of 0 to 255.
constexpr Color Rgb(int r, int g, int b, int a = 255) {
    return {float(r) / 255, float(g) / 255, float(b) / 255, float(a) / 255};
}

// "RRGGBB" or "RRGGBBAA" with or without a leading "#". Returns false, with the colour untouched, for shorter texts.
bool ParseHexColour(const char* text, Color& color, float defaultAlpha = 1);
// Eight hexadecimal digits.
std::string ColorToHexText(const Color& color);
