/*
 * Turns an sRGB colour into XYZ and that into CIELAB, where the straight distance between two
 * colours roughly follows how different they look.
 */
#include "world/color_match.h"

#include <cmath>

#include "state/map/map_view.h"

static float Linearise(float c) { return c > 0.04045f ? std::pow((c + 0.055f) / 1.055f, 2.4f) : c / 12.92f; }

XyzColor SrgbToXyz(const Color& color) {
    // Scaled to 100, as the divisors in XyzToLab expect.
    float r = Linearise(color.r) * 100, g = Linearise(color.g) * 100, b = Linearise(color.b) * 100;
    return {r * 0.4124f + g * 0.3576f + b * 0.1805f, r * 0.2126f + g * 0.7152f + b * 0.0722f,
            r * 0.0193f + g * 0.1192f + b * 0.9505f};
}

LabColor XyzToLab(const XyzColor& color) {
    // The line replaces the cube root near black; at 0 it gives 16 / 116, so l becomes 0.
    auto curve = [](float t) { return t > 0.008856f ? std::cbrt(t) : 7.787f * t + 16.0f / 116; };
    float x = curve(color.x / 94.811f), y = curve(color.y / 100), z = curve(color.z / 107.304f);
    return {116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

float LabDistance(const LabColor& a, const LabColor& b) {
    return std::sqrt((a.l - b.l) * (a.l - b.l) + (a.a - b.a) * (a.a - b.a) + (a.b - b.b) * (a.b - b.b));
}
