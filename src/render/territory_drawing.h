#pragma once

struct BorderSet;
struct Color;
struct LabelLayout;
struct MapStruct;

// All players' borders and the names of their lands, on the flat map or on the globe; they hardly cost anything while
// they and the view stay as they are. Sets the projection and the depth test for itself. Gives the kind of borders that
// MapStruct::GetPlayerBorderKind chose.
int DrawPlayerBorders(MapStruct& map, bool flat);
// Base factor 0: it follows the zoom.
void DrawBorderSet(MapStruct& map, bool flat, BorderSet& borders, int kind, const Color& color, float baseFactor,
                   bool filled, float highlight);
// A name in a picture of the map; its letters are as high as the scale says, in widths of the map.
void DrawTerritoryLetters(const MapStruct& map, const LabelLayout& letters, float scale, const Color& color,
                          const Color& outline);
