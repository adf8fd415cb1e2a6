#pragma once

#include "core/color.h"

struct BorderLine;
struct BorderSet;
struct LayerKey;
class MapCells;
struct MapStruct;
struct Shader;
struct TerrainTypeMap;

// Borders and territories on the map. Main thread only. `wrap` draws the copies to the left and right of the map too,
// as the flat map needs them. What a set needs on the graphics card is made when it is first drawn.

// How far points of border strips move from the outline to their inner place; the renderer sets it each frame.
extern float SupportPointMultiplier;
// Added to the x of what goes into the 2D batch, in pixels.
extern float BatchShiftX;

// Makes the shader current, with the view. Whatever lies flat on the ground includes "map_place" in its vertex shader.
void SetMapProjectionUniforms(Shader* shader, const MapStruct& map, bool fakeZ);
// All of that, for a layer that shows it.
void DescribeMapView(LayerKey& key, const MapStruct& map);
void SetBorderFillUniforms(const MapStruct& map, bool fakeZ);
void SetBorderEdgeUniforms(const MapStruct& map, bool fakeZ);
void SetBorderEdgeDimmableUniforms(const MapStruct& map, bool fakeZ);
void SetBorderSplitPlainUniforms(const MapStruct& map, bool fakeZ);
void SetBorderSplitUniforms(const MapStruct& map, bool fakeZ);

// ---- Sets of triangles ----

// The outline of the list of edges: slot 0 crisp, slot 1 with a wide glow. Edges between regions of the set have the
// dimmed colour.
void DrawEdges(BorderSet& set, const MapStruct& map, const Color& border, const Color& dimmed, bool wrap, int slot);
// The glow of slot 1 in its colour and the outline of slot 0 over it, in one go where that is possible.
void DrawGlowingEdges(BorderSet& set, const MapStruct& map, const Color& border, const Color& dimmed, const Color& glow,
                      bool wrap);
void DrawFill(BorderSet& set, const MapStruct& map, const Color& color, bool wrap, bool fakeZ);
// The whole territory in one colour, up to its very edge, behind everything: a mask.
void DrawSplit(BorderSet& set, const MapStruct& map, const Color& color, bool wrap, int slot, const MapCells& where);
void BuildFillBuffer(BorderSet& set);
void BuildEdgeBuffer(BorderSet& set, int slot);

// ---- Sets of point lists ----

// Strips along the outline: main colour on land, second at the sea, third towards the inside and where regions of one
// owner meet. With `fill` the territory too.
void BuildStripBuffers(BorderSet& set, const MapStruct& map, const Color& main, const Color& second, const Color& third,
                       bool fill);
// With the current shader, see SetBorderFillUniforms.
void DrawStripBuffer(const BorderSet& set, const MapStruct& map, bool fill, bool wrap, int slot);

// ---- Into the 2D batch, for pictures of the map; for either kind ----

void BatchFillVertices(BorderSet& set, const MapStruct& map, const Color& color);
void BatchEdges(BorderSet& set, const MapStruct& map, const Color& main, const Color& second, const Color& third,
                int slot);

void DrawTerrainTypeAreas(const TerrainTypeMap& types, const MapStruct& map, bool withEdges);

// ---- For map makers ----

void DrawMapLine(const MapStruct& map, float x0, float y0, float x1, float y1, const Color& color);
void DrawDebugLines(const BorderSet& set, const MapStruct& map);
void DrawDebugTriangles(const BorderSet& set, const MapStruct& map);
