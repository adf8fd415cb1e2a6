#pragma once

#include <array>
#include <string>

#include "geography.h"
#include "nav/layer_making.h"
#include "state/map/raster.h"

// A part of the Earth in degrees.
struct Area {
    double west = -180, north = 90, east = 180, south = -90;
    bool Contains(int column, int row) const;
};

// By number of the movement layer.
using MovementLayers = std::array<MadeLayer, 3>;
MovementLayers MakeMovementLayers(const Geography& geography, const Area& area);
// Path graphs and rasters, under the names that map texts give.
void WriteMovementLayers(const MovementLayers& layers, const std::string& folder);
