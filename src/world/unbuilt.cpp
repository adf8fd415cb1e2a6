#include "core/unbuilt.h"

#include "world/map_making.h"
#include "world/map_struct.h"

void GeneratePlayerBorders(MapStruct&, float, float, const char*, MapRaster&) { UNBUILT(); }
