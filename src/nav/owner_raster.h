#pragma once

#include <span>

#include "nav/coast_lines.h"
#include "nav/territory_making.h"

class MapRaster;

// Between a raster of owners and the outlines of their land, for maps whose countries come from a picture.

// The sides of an owner's cells towards other cells, not yet joined.
CoastList CollectOwnerCellEdges(int owner, const MapRaster& raster);

// Each outline gives its owner, who is its position in the list, the cells that it touches and those that it encloses
// and nobody has yet. The rest gets the owner `base`, which is no player's number.
MapRaster PaintOwnerRasterFromBorders(std::span<const TerritoryOutline> territories, int base, int width);
