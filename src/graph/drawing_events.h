#pragma once

#include <string_view>

#include "core/event.h"

struct AtlasSprite;
struct Color;

// What comes to the screen, for whoever wants to know it without looking at pixels. Places are in pixels.
struct DrawingEvents {
    Event<std::string_view, float, float, const Color&> text;  // of one line, and only where it can be seen
    Event<const AtlasSprite&, float, float, float, float, const Color&> picture;  // with its size
};
extern DrawingEvents Drawn;
