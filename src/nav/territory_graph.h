#pragma once

#include <cstdint>
#include <vector>

#include "nav/layer_graph.h"

class EncodedMapRaster;

// The ways over land with the borders that they cross, made from the land layer's graph and raster. `regions` has the
// region of each of the raster's cells, row by row, NoRegion where there is none; those at a coast reach out to sea.
// Regions that share a border on land touch.
ConditionalGraph MakeConditionalGraph(const CPGraph& land, const EncodedMapRaster& raster,
                                      const std::vector<uint8_t>& regions, int regionCount);
