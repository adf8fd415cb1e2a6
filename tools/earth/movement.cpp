/*
 * Makes the path graphs and rasters on which ships, ground units and submarines move, and saves
 * them. For each layer the cells open to its mover are marked in a grid, less the exceptions for
 * shoals and the Caspian, and MakeLayer turns the grid into graph and raster.
 */
#include "movement.h"

#include "core/files/file.h"
#include "core/threads/parallel.h"
#include "nav/connection_grid.h"
#include "nav/layer_graph.h"

namespace {

// A coast keeps as many corners as its path graph bears: about a thousand.
struct LayerPlan {
    const char* name;
    // Tested as a bit mask against the numbers of geography.movers, so one cell can be open to
    // several movers.
    int mover;
    float smooth, filter;
};
// The position is the number of the layer, so the order must agree with constants such as
// LandLayer.
constexpr LayerPlan Plans[] = {
    {"water", SurfaceShips, 950, 42500}, {"land", GroundUnits, 1240, 142000}, {"deep", Submarines, 860, 42500}};

// Shallows between India and Sri Lanka that no ship passes.
constexpr Area Shoals{78.7, 9.5, 80.2, 8.9};

// The Caspian Sea, whose shores layers.png takes for land. Its ports keep some dry ground.
bool IsCaspian(const Geography& geography, int column, int row) {
    constexpr Area around{46, 48, 55, 36};
    constexpr int shore = 2;
    // Checked first, so the cells around are read only far from the map's edges and need no
    // wrapping.
    if (!around.Contains(column, row)) return false;
    // One cell of a region within 2 cells is enough to say no, which leaves a dry strip along the
    // shore.
    for (int y = -shore; y <= shore; y++)
        for (int x = -shore; x <= shore; x++)
            if (geography.land[CellIndex(column + x, row + y)] != NoRegion) return false;
    return true;
}

}  // namespace

bool Area::Contains(int column, int row) const {
    // Taken at the middle of the cell. West must be less than east: an area from 170 to -170 would
    // contain nothing.
    double longitude = (column + 0.5) * 360 / MapWidth - 180, latitude = 90 - (row + 0.5) * 180 / MapHeight;
    return longitude > west && longitude < east && latitude > south && latitude < north;
}

MovementLayers MakeMovementLayers(const Geography& geography, const Area& area) {
    MovementLayers layers;
    // Each layer has its own grid and its own slot in the result, so they can be made side by
    // side.
    ParallelFor(0, layers.size(), 1, [&](size_t first, size_t end) {
        for (size_t layer = first; layer < end; layer++) {
            const LayerPlan& plan = Plans[layer];
            bool onLand = plan.mover == GroundUnits;
            ConnectionGrid grid(MapWidth);
            for (int row = 0; row < MapHeight; row++)
                for (int column = 0; column < MapWidth; column++) {
                    bool passable = (geography.movers.At(column, row) & plan.mover) != 0 && area.Contains(column, row);
                    if (onLand ? IsCaspian(geography, column, row) : Shoals.Contains(column, row)) passable = false;
                    // For ships, open cells are the water. For ground units it is the other way
                    // round: whatever they can't pass is marked as water.
                    if (passable != onLand) grid.SetWater(column, row, true);
                }
            layers[layer] = MakeLayer(grid, int(layer), plan.smooth, plan.filter);
        }
    });
    return layers;
}

// The folder must end with a slash, since the names are simply appended.
void WriteMovementLayers(const MovementLayers& layers, const std::string& folder) {
    for (size_t layer = 0; layer < layers.size(); layer++) {
        std::string name = folder + Plans[layer].name;
        WriteVectorMap(*layers[layer].graph, name.c_str());
        FileStruct file;
        file.Open((name + ".cmap").c_str(), "wb", true);
        layers[layer].raster->Write(file);
        file.Close();
    }
}
