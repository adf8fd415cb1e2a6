#pragma once

#include "core/color.h"

// A ring that runs outwards and fades while the progress goes from 0 to 1. Into the batch, to be added as light.
void DrawWaveRing(float x, float y, float radius, float progress, const Color& color);
