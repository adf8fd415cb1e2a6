#pragma once

#include <optional>

#include "core/geometry/vector_math.h"

class EncodedMapRaster;
struct MapStruct;

// For things that stand on the wrong kind of ground. Places are map coordinates.

// Water that doesn't lie behind the origin, as seen on the way from there to the place.
std::optional<Vec2> FindNearestWaterPoint(const EncodedMapRaster& raster, Vec2 place, Vec2 origin);
// Cities that stand in water move to the nearest land of their region, and are marked.
void MoveCitiesOntoLand(MapStruct& map);
