#pragma once

#include <cstdint>
#include <vector>

#include "core/geometry/vector_math.h"

// The flames of engines. Eight of them flicker in one picture, which all engines share.

struct ExhaustFlame {
    uint32_t index;   // any will do
    Vec2 base, tip;   // from the nozzle, in pixels
    float halfWidth;  // in its lengths
};

void RenderExhaustFlicker(const std::vector<ExhaustFlame>& flames);  // all of a frame, before the first is drawn
void BatchExhaustFlame(const ExhaustFlame& flame);
