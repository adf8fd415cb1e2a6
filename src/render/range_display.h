#pragma once

#include "render/range_collection.h"

struct MapStruct;

// Circles on the globe, as the view shows them: on the flat map they bulge, wrap and may take in a pole.

// Each group as one tinted area.
void DrawRangeDisplays(MapStruct& map, const RingsOfAFrame& groups);
// Over whatever lies there, in the current blend mode and without holes.
void DrawLooseRanges(const MapStruct& map, const std::vector<PlacedRing>& ranges);
