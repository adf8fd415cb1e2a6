#pragma once

#include <array>
#include <string>

#include "geography.h"
#include "nav/layer_making.h"
#include "world/raster.h"

// By number of the movement layer.
using MovementLayers = std::array<MadeLayer, 3>;
MovementLayers MakeMovementLayers(const Geography& geography);
// Path graphs and rasters, under the names that map texts give.
void WriteMovementLayers(const MovementLayers& layers, const std::string& folder);
