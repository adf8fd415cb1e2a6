/*
 * Turns a picture into one movement layer of the map. Its pixels mark water in a grid, from which
 * the graph, the coast and the raster are made, with the coast smoothed from separate outlines if
 * the source names any. The results replace the layer's slots and are also written to files; bad
 * input ends in a fatal error.
 */
#include <utility>

#include "core/failure.h"
#include "core/files/file.h"
#include "graph/pixels.h"
#include "nav/connection_grid.h"
#include "nav/layer_graph.h"
#include "nav/layer_making.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"
#include "world/outlines.h"

// Bright pixels are water, or dark ones. Where a picture that is wider than the map overlaps itself, both must agree.
static void MarkWater(const Pixels& picture, const MapStruct::LayerSource& source, ConnectionGrid& grid) {
    // The remainder of a negative value is negative, hence the second step: -3 in a size of 8
    // gives -3, then 5.
    auto wrap = [](int64_t value, int size) { return int((value % size + size) % size); };
    for (int y = 0; y < picture.height; y++)
        for (int x = 0; x < picture.width; x++) {
            const uint8_t* pixel = picture.At(x, y);
            int brightness = pixel[0] + pixel[1] + pixel[2];
            bool marked = source.black ? brightness < 3 * 56 : brightness > 3 * 200;
            const bool overlaps = x >= grid.Columns();
            // In the first columns only marked pixels write, setting water; in the overlap only
            // unmarked ones do, clearing it. This relies on a new grid starting without water.
            if (marked != overlaps)
                grid.SetWater(wrap(int64_t(source.shiftX) + x, grid.Columns()),
                              wrap(int64_t(source.shiftY) + y, grid.Rows()), marked);
        }
}

void MapStruct::GenerateWaterLayer(int layer, const LayerSource& source) {
    ShowLoadingProgress("Generating maps...");
    std::optional<Pixels> picture = LoadPixels(source.picture);
    if (!picture) FatalError("Can't load %s\n", source.picture.c_str());
    int size = source.mapSize == -1 ? 2 * picture->height : source.mapSize;
    if (size < 2 || size > FixedMapSize || (size & (size - 1)) != 0) FatalError("MapSize must be power of 2!\n");

    ConnectionGrid = std::make_shared<::ConnectionGrid>(size);
    MarkWater(*picture, source, *ConnectionGrid);
    picture.reset();
    MadeLayer made;
    if (source.outlines.empty()) {
        made = MakeLayer(*ConnectionGrid, layer, source.smooth, source.filter);
    } else {
        float width = static_cast<float>(size);
        std::vector<ArcOutline> outlines = LoadSvgArcPolygons(source.outlines.c_str(), true, width);
        made = MakeLayer(std::as_const(*ConnectionGrid), layer, SmoothSvgSegments(outlines, layer == LandLayer));
    }

    ShowLoadingProgress("Saving Vector Map");
    // The graph has to be written before the next line moves it away.
    WriteVectorMap(*made.graph, VectorMapNames[layer].c_str());
    CPGraphSlots[layer] = std::move(made.graph);
    Coasts[layer] = std::move(made.coast);
    WriteLayerRasterCache(std::move(made.raster), layer);
}
