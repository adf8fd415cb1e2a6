/*
 * Packs the start value, end value and blend of each colour channel into one float.
 */
#include "rules/trail_settings.h"

#include <cmath>

static float Pack(float start, float end, float blend) {
    // For inputs from 0 to 1 the sum stays below 2^24, so a float holds it exactly.
    return float(std::lround(end * 245) * 256 + std::lround(start * 245) + std::lround(blend * 100) * 65536);
}

void TrailSettings::PackBlend() {
    PackedRed = Pack(StartColor.r, EndColor.r, BlendR);
    PackedGreen = Pack(StartColor.g, EndColor.g, BlendG);
    PackedBlue = Pack(StartColor.b, EndColor.b, BlendB);
    PackedAlpha = 0;
}
