#pragma once

#include <vector>

#include "core/color.h"

struct LazyImage;
struct MapStruct;

// A projected point of a line on the screen.
struct PolylinePoint {
    float x, y, z;
};

// The one buffer in which lines are gathered, emptied. Main thread only.
std::vector<PolylinePoint>& ResetThickPolylineBuffer();

// Queues the line with joins and round caps in the 2D batch. The pattern runs along it, as long as it is wide times the
// scale, and starts at the offset (in patterns); without one the line is plain. Fewer than two points draw nothing.
void BatchThickPolyline(const std::vector<PolylinePoint>& points, const Color& color, float width,
                        float patternOffset = 0, float patternScale = 1, LazyImage* pattern = nullptr,
                        bool closed = false);
// The same for a line on the map: the width grows with the map's zoom, and a flat map shows a copy beyond each seam.
void AppendThickPolyline(const MapStruct* map, const std::vector<PolylinePoint>& points, const Color& color,
                         float width, float patternOffset = 0, float patternScale = 1, LazyImage* pattern = nullptr,
                         bool closed = false);
