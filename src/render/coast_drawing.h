#pragma once

#include "nav/coast_lines.h"

struct Color;
struct MapStruct;

// For map makers: segments, corners that carry path nodes, ends of open coasts, and the segment next to the mouse.
void DrawCoastSegments(const MapStruct& map, const CoastList& segments, bool landLayer, const Color& highlight);
