#pragma once

struct MapStruct;

// The ground of the flat map, with the bands above and below it.
void DrawFlatGround(MapStruct& map);
