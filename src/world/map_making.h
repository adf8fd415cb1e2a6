#pragma once

class MapRaster;
struct MapStruct;

// Traces the players' borders along the cells of a raster of owners, smooths them, and keeps them in a file.
void GeneratePlayerBorders(MapStruct& map, float smooth, float filter, const char* cacheName, MapRaster& owners);
