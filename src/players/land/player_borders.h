#pragma once

class MapRaster;
struct MapStruct;

// Traces the players' borders in a raster of owners and keeps them in the map's ownership file. `smooth` and `filter`
// are divisors of pi: how far, on a globe of radius 1, a border may leave its course, and what area is too small to
// count. The raster becomes what the borders enclose.
void GeneratePlayerBorders(MapStruct& map, float smooth, float filter, MapRaster& owners);
