#pragma once

#include "core/color.h"

struct AtlasSprite;
struct LazyImage;
struct MapStruct;

// What lies on the ground of the flat map, below cities and units.

// All of it in its order: borders, values of regions, ownership, occupied areas and the grid.
void DrawFlatOverlays(MapStruct& map);
// The values of regions, or the kinds of terrain, when the player looks at them.
void DrawChosenOverlay(MapStruct& map, bool flat);
// The local player's alone, or everybody's; null without one.
LazyImage* GetPaintedOwnershipImage(MapStruct& map, bool localPlayer);
// The picture of who owns what on the flat map: the local player's alone, or everybody's.
void DrawOwnershipOverlay(MapStruct& map, bool localPlayer);
// Type 0 to 2 of the values by region.
void DrawRegionValueOverlay(MapStruct& map, bool flat, int type);
void DrawOccupationAreas(MapStruct& map);
// The outlines that a map hands to the editor, and the borders that were generated for it, with their triangles.
void DrawOutlinesForMapMakers(MapStruct& map);
void DrawGraticule(MapStruct& map);

// Shapes at a place on the screen. On the flat map they show again on the copies of the map beside it.
void DrawWrappedGlowSpot(const MapStruct& map, float x, float y, float z, float size, const Color& color);
void DrawWrappedArrowhead(const MapStruct& map, float x, float y, float z, float size, float angle, const Color& color);
void DrawWrappedSoftRing(const MapStruct& map, float x, float y, float z, float size, float width, const Color& color);
