#pragma once

struct MapStruct;

// The path graph of a movement layer takes the place of the one that the map has.
void LoadLayerVectorMap(MapStruct& map, int layer, const char* name);
// Where the land's ways meet borders, and which regions touch.
void ReadConditionalFile(MapStruct& map, const char* name);
