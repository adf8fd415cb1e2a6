#pragma once

#include <vector>

#include "state/units/range_rings.h"

struct GlobePoint;
struct Unit;

// Rings of one colour are drawn together, so that they melt into one outline.
struct PlacedRing {
    RangeDisplay ring;
    float mapX = 0, mapY = 0;
};
using RingsOfAFrame = std::vector<std::vector<PlacedRing>>;
void CollectMapRangeRings();  // once a frame
void CollectRangeRings(Unit& unit);
void CollectRing(const RangeDisplay& ring, const GlobePoint& centre);
RingsOfAFrame TakeCollectedRings();
