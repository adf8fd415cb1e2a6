#pragma once

#include <vector>

#include "core/geometry/arc_polygon.h"

struct BorderSet;
struct Color;
struct ConnectionGrid;
struct MapStruct;

// Coasts as lists of segments. Those of one outline follow one another; chainStart and chainEnd mark open ones.
using CoastList = std::vector<CoastSegment>;

// The outlines of the grid's land, cell by cell, not yet joined. Cleans the grid first. Land lies on the same side of
// every segment.
CoastList BuildConnectionMaps(ConnectionGrid& grid);

struct SmoothingRules {
    // Corners go whose removal moves the coast by less than pi / minCostDivisor, and outlines that enclose less than
    // pi / minAreaDivisor; 0 keeps all.
    float minCostDivisor = 36000;
    float minAreaDivisor = 25000;
    bool keepAll = false;    // whatever an outline encloses; convex corners are not marked
    bool landLayer = false;  // those who move are on land, so its corners turn the other way
};
// Joins segments into outlines and makes them simple. The set gets a line for each.
CoastList SeparateAndSmoothSegments(const CoastList& segments, const SmoothingRules& rules,
                                    BorderSet* lineSet = nullptr);
// The same from outlines that somebody drew.
CoastList SmoothSvgSegments(const std::vector<std::vector<ExtendedArc>>& outlines, bool landLayer);
