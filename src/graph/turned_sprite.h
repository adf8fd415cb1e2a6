#pragma once

#include "core/color.h"

struct AtlasSprite;

// Into the batch, with its anchor applied and turned to the right about the centre of the rectangle.
void BatchTurnedSprite(const AtlasSprite* sprite, float x, float y, float width, float height, float turn,
                       const Color& color, float z = 0);
