/*
 * Converts colours from and to hexadecimal text, a byte for each component.
 */
#include "core/color.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace {

int HexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

// Up to two digits; reading stops at the first other character.
float HexComponent(const char* text) {
    // "80" gives 128 / 255, about 0.5, while a lone "8" gives 8 / 255. The closing zero is no
    // digit, so reading stops there too.
    int value = 0;
    for (int i = 0; i < 2; i++) {
        int digit = HexDigit(text[i]);
        if (digit < 0) break;
        value = value * 16 + digit;
    }
    return float(value) / 255;
}

}  // namespace

bool ParseHexColour(const char* text, Color& color, float defaultAlpha) {
    if (!text) return false;
    if (*text == '#') text++;
    size_t length = strlen(text);
    if (length < 6) return false;
    color = {HexComponent(text), HexComponent(text + 2), HexComponent(text + 4), defaultAlpha};
    // A seventh digit alone is enough to replace defaultAlpha; digits after the eighth are
    // ignored.
    if (length > 6) color.a = HexComponent(text + 6);
    return true;
}

std::string ColorToHexText(const Color& color) {
    // Clamping keeps each part to two digits, so the text fits.
    auto byte = [](float part) { return unsigned(std::lround(std::clamp(part, 0.f, 1.f) * 255)); };
    char text[9];
    snprintf(text, sizeof text, "%02X%02X%02X%02X", byte(color.r), byte(color.g), byte(color.b), byte(color.a));
    return text;
}
