#pragma once

struct MapStruct;

// Whether the terrain of the cell was edited, in any layer. For every thread: the simulation goes on editing meanwhile.
bool IsModifiedCell(const MapStruct& map, int column, int row);
