#pragma once

#include <cstdint>

#include "core/geometry/vector_math.h"

// The flames of engines. Eight of them flicker in one picture, which all engines share.

void RenderExhaustFlicker();  // in each frame that shows flames, before the first
// From the nozzle to the tip, in pixels. The half width is a share of the length; any index will do.
void BatchExhaustFlame(uint32_t index, Vec2 base, Vec2 tip, float halfWidth);
