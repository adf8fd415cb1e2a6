/*
 * Puts a movement layer together from its grid: coast, then path graph, then raster. The order
 * matters, as the graph is made from the coast and the raster needs the graph.
 */
#include "nav/layer_making.h"

#include "nav/connection_grid.h"
#include "nav/layer_graph.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"

MadeLayer MakeLayer(const ConnectionGrid& grid, int layer, CoastList coast) {
    MadeLayer made;
    made.coast = std::move(coast);
    ShowLoadingProgress("Initializing Pathfinding hash");
    made.graph = GenerateLayerGraph(made.coast, layer, grid.Columns());
    made.raster = GenerateConnectionAreas(grid, *made.graph);
    return made;
}

// Smooths the coast, then hands over to the overload above.
MadeLayer MakeLayer(ConnectionGrid& grid, int layer, float smooth, float filter) {
    SmoothingRules rules{smooth, filter, false, layer == LandLayer};
    return MakeLayer(grid, layer, SeparateAndSmoothSegments(BuildConnectionMaps(grid), rules));
}
