#pragma once

#include <vector>

#include "core/color.h"
#include "core/geometry/vector_math.h"

struct AtlasSprite;

// Queues the line with joins and round ends in the 2D batch. The pattern runs along it from left to right, each copy as
// high as the line is wide, times the scale along it; the offset, in patterns, moves it forwards. Without a pattern the
// line is plain. Fewer than two points draw nothing.
void BatchThickPolyline(const std::vector<Vec2>& points, const Color& color, float width, float patternOffset = 0,
                        float patternScale = 1, const AtlasSprite* pattern = nullptr, bool closed = false);
