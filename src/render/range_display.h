#pragma once

#include "units/range_displays.h"

struct MapStruct;

// Circles on the globe, as the view shows them: on the flat map they bulge, wrap and may take in a pole.

// Each group as one tinted area with a dashed rim.
void DrawRangeDisplays(MapStruct& map, const RingsOfAFrame& groups);
// Into the batch: the colour at the centre fades to nothing at the radius, in km.
void BatchFadingRange(const MapStruct& map, float mapX, float mapY, float radius, const Color& color);
