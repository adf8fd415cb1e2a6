#pragma once

struct MapStruct;

// The world as a ball before the stars, with the borders and grid on it.
void DrawGlobe(MapStruct& map);
// The picture of who owns what on the ball: the local player's alone, or everybody's.
void DrawGlobeOwnershipOverlay(MapStruct& map, bool localPlayer);
void DrawStarfield(MapStruct& map);
// What lies beyond the globe's rim fails the depth test from now on.
void HideFarSide(const MapStruct& map);
