#pragma once

struct BigTexture;
struct MapStruct;
struct ALLEGRO_BITMAP;

// The ground of the flat map, with the bands above and below it.
void DrawFlatGround(MapStruct& map);

// Draws the tiles of the level that suits the view with the current shader, and asks for those that it lacks and may
// need next. Where one is missing, a coarser one or the picture of the whole map stands in.
void UpdateFlatTerrain(MapStruct& map);
// The same on the globe, where the whole map's picture lies below already. The top row is that of the screen's upper
// edge when the view is tilted.
void UpdateGlobeTerrain(MapStruct& map, float centreX, float centreY, float topY);

// The whole map's lights, with all damage.
ALLEGRO_BITMAP* GetLightBitmap(BigTexture& set);
