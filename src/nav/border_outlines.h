#pragma once

struct BorderSet;

// What makes traced lines of points into a territory that can be drawn.

// Those with fewer than two points.
void RemoveShortLines(BorderSet& set);
// Gives each point its inner point, so many 4096ths of the map inside. Lines across the date line come out in one
// piece.
void ComputeInnerOffsets(BorderSet& set, float width);
// Fills each line with triangles, up to this far from it, in map coordinates.
void GenerateOutlines(BorderSet& set, float inset);
