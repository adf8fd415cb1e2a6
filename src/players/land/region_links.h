#pragma once

struct MapStruct;

// Rebuilds what is derived from the cities and the landing pairs, once a map is read.
void BuildRegionLinks();
// After every change of owners.
void UpdateSharedLandOwnerMasks(MapStruct& map);
