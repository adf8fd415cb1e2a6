#pragma once

#include <memory>
#include <vector>

#include "core/geometry/great_circle.h"
#include "core/geometry/vector_math.h"

struct BorderSet;
struct SvgPath;

// Outlines drawn as SVG pictures, as map makers keep them. The map's width in pixels is twice the picture's height
// unless one above 0 is given.

// A line for each path; with `normalise` in map coordinates.
std::shared_ptr<BorderSet> LoadSvgBorderSet(const char* name, bool normalise, float& width, float& mapWidth,
                                            float& mapHeight);
// Whether the path runs the way that outer outlines do.
bool IsSvgPathPositive(const SvgPath& path);

// The arcs of an outline, in order, with the headings across them. Outer outlines and holes run in opposite directions.
using ArcOutline = std::vector<ExtendedArc>;
std::vector<ArcOutline> LoadSvgArcPolygons(const char* name, bool normalise, float& mapWidth);
