#pragma once

#include "core/geometry/vector_math.h"

// A panel that slides in from beyond an edge of the screen, and slows down as it arrives.
struct SlidePanel {
    static constexpr int FullMoveTicks = 30;

    bool open = false;  // or opening
    Vec2 position, start, target;
    int totalTicks = 0, ticksLeft = 0;

    bool IsShown() const { return open || ticksLeft > 0; }
    bool StandsOpen() const { return open && ticksLeft == 0; }

    void PlaceAt(Vec2 place) { position = start = target = place; }
    // A way of `fullLength` takes FullMoveTicks.
    void MoveTo(Vec2 place, bool opens, float fullLength);
    void Advance();  // by a UI tick
    void Rescale(float factorX, float factorY);
};
