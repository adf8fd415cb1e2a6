#pragma once

struct MapStruct;
struct WorldState;

void DrawBeams(const WorldState& world, const MapStruct& map);
void RescaleBeamWidths();  // of the current world, after the display changed its size
