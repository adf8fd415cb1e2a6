#pragma once

// Red, green, blue and opacity from 0 to 1; not multiplied by opacity.
struct Color {
    float r = 1, g = 1, b = 1, a = 1;

    friend constexpr bool operator==(const Color&, const Color&) = default;
};

// A colour from components of 0 to 255.
constexpr Color Rgb(int r, int g, int b, int a = 255) {
    return {float(r) / 255, float(g) / 255, float(b) / 255, float(a) / 255};
}
