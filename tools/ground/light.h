#pragma once

#include <cmath>

// Between the numbers in picture files and amounts of light, both from 0 to 1.
inline float ToLinear(float value) {
    if (value <= 0) return 0;
    return value <= 0.04045f ? value / 12.92f : std::pow((value + 0.055f) / 1.055f, 2.4f);
}
inline float FromLinear(float light) {
    if (light <= 0) return 0;
    return light <= 0.0031308f ? light * 12.92f : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
}
inline float Luminance(float r, float g, float b) { return 0.2126f * r + 0.7152f * g + 0.0722f * b; }
