#pragma once

#include "core/color.h"

// The trail that a missile leaves.
struct TrailSettings {
    bool Enabled = false;
    int MaxPoints = 100;
    float MaxLength = 2147483648.0f;  // radians
    float WidthMult = 1;
    Color StartColor{1, 1, 1, 1};
    Color EndColor{0, 0, 0, 0};
    float BlendR = 1;
    float BlendG = 2;
    float BlendB = 4;
};
