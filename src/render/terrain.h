#pragma once

struct BigTexture;
struct BigTextureLevel;
struct MapStruct;
struct ALLEGRO_BITMAP;

// The ground of the flat map, with the bands above and below it.
void DrawFlatGround(MapStruct& map);

// Draws the tiles of the level that suits the view with the current shader, and asks for those that it lacks and may
// need next. Where one is missing, a coarser one or the picture of the whole map stands in.
void UpdateFlatTerrain(MapStruct& map);

// The same on the globe in two steps: where tiles are missing, the whole map's picture must lie below.
struct GlobeTiles {
    float centreX = 0, centreY = 0;          // the map point below the screen's centre
    float northY = 0, southY = 0;            // how far the screen reaches
    bool seesPole = false;                   // and so all of the rows around it
    bool complete = false;                   // no tile is missing
    const BigTextureLevel* level = nullptr;  // null from afar, where the whole map's picture is fine enough
    const BigTextureLevel* coarser = nullptr;
};
GlobeTiles NeedGlobeTiles(MapStruct& map);
void DrawGlobeTiles(MapStruct& map, const GlobeTiles& tiles);

// The whole map's lights, with all damage.
ALLEGRO_BITMAP* GetLightBitmap(BigTexture& set);
