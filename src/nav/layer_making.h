#pragma once

#include <memory>

#include "nav/coast_lines.h"

class EncodedMapRaster;
struct ConnectionGrid;
struct CPGraph;
struct MapStruct;

// Everything that a movement layer consists of. The same grid gives the same layer, whatever number of threads works.
struct MadeLayer {
    CoastList coast;
    std::shared_ptr<CPGraph> graph;
    std::unique_ptr<EncodedMapRaster> raster;
};
// The grid tells water from land; layer 1 is for those who move on land. `smooth` and `filter` are the divisors of
// SmoothingRules.
MadeLayer MakeLayer(ConnectionGrid& grid, int layer, float smooth, float filter);
// From a coast that is ready.
MadeLayer MakeLayer(const ConnectionGrid& grid, int layer, CoastList coast);

// The coast as walls between connected pieces, each with its terrain class and a number, from 1.
std::unique_ptr<EncodedMapRaster> GenerateConnectionAreas(const ConnectionGrid& grid, const CPGraph& graph);
