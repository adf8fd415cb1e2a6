/*
 * Colours in XYZ and Lab, and the distance between two Lab colours.
 */
#pragma once

struct Color;

struct XyzColor {
    float x, y, z;
};
struct LabColor {
    float l, a, b;
};
XyzColor SrgbToXyz(const Color& color);
LabColor XyzToLab(const XyzColor& color);
float LabDistance(const LabColor& a, const LabColor& b);
