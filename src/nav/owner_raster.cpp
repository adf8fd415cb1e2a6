/*
 * Turns outlines of land into a raster with an owner in each cell, and finds the sides of one
 * owner's cells in such a raster. Painting goes owner by owner over one grid: the outline comes
 * first and takes whatever cell it touches, then the inside takes only cells that are still
 * unowned. Where two outlines touch the same cell, the owner later in the list therefore gets it.
 */
#include "nav/owner_raster.h"

#include <algorithm>
#include <cmath>

#include "nav/arc_cells.h"
#include "seams/loading.h"
#include "state/map/raster.h"

namespace {

struct OwnerCells {
    int width;
    std::vector<int32_t> cells;  // row by row

    int Height() const { return width / 2; }
    // Wraps the column in both directions, so that with a width of 8 column -1 is 7 and column 8
    // is 0. The row has to be in range already.
    int32_t& At(int column, int row) { return cells[size_t(row) * width + (column % width + width) % width]; }
};

void PaintBorderLine(const std::vector<Vec2>& ring, int32_t owned, OwnerCells& cells) {
    if (ring.size() < 3) return;
    for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
        GreatCircleArc arc(MapCoordsToVector(ring[last].x, ring[last].y), MapCoordsToVector(ring[i].x, ring[i].y));
        VisitArcCells(arc, cells.width, [&](RasterCell cell) { cells.At(cell.column, cell.row) = owned; });
    }
}

// Row by row between the crossings of the outline, so that a lake or another country inside it stays what it is.
void FillOwner(const TerritoryOutline& outline, int32_t owned, int32_t unowned, OwnerCells& cells) {
    std::vector<float> crossings;
    for (int row = 0; row < cells.Height(); row++) {
        const float y = (row + 0.5f) / cells.Height();
        crossings.clear();
        for (const std::vector<Vec2>& ring : outline.rings)
            for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
                const Vec2 a = ring[last], b = ring[i];
                // Half-open, so an outline that passes through a corner at exactly this height
                // crosses once, and a level side never gets to the division by zero.
                if ((a.y > y) != (b.y > y))
                    crossings.push_back((a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y)) * cells.width);
            }
        std::ranges::sort(crossings);
        // Crossings of all rings are sorted together, so the pairs leave inner rings out. A cell
        // counts when its centre lies within the pair: 2.3 to 5.1 gives columns 2, 3 and 4.
        for (size_t i = 0; i + 1 < crossings.size(); i += 2)
            for (int column = int(std::ceil(crossings[i] - 0.5f)); column + 0.5f < crossings[i + 1]; column++)
                if (int32_t& cell = cells.At(column, row); cell == unowned) cell = owned;
    }
}

}  // namespace

CoastList CollectOwnerCellEdges(int owner, const MapRaster& raster) {
    const int width = raster.Width(), height = raster.Height();
    auto isOwn = [&](int column, int row) {
        return DecodeCellOwner(raster.SampleCell((column + width) % width, (row + height) % height)) == owner;
    };
    CoastList edges;
    auto add = [&](int fromColumn, int fromRow, int toColumn, int toRow) {
        ExtendedArc& arc = edges.emplace_back().arc;
        // Only columns wrap: the right side of the last one lies at 0, while the lower side of the
        // last row stays at 1.
        arc.SetStartMapCoords(float(fromColumn % width) / width, float(fromRow) / height);
        arc.SetEndMapCoords(float(toColumn % width) / width, float(toRow) / height);
    };
    for (int i = 0; i < width; i++)
        for (int j = 0; j < height; j++) {
            if (!isOwn(i, j)) continue;
            if (!isOwn(i + 1, j)) add(i + 1, j, i + 1, j + 1);
            if (!isOwn(i - 1, j)) add(i, j, i, j + 1);
            if (!isOwn(i, j + 1)) add(i, j + 1, i + 1, j + 1);
            if (!isOwn(i, j - 1)) add(i, j, i + 1, j);
        }
    return edges;
}

MapRaster PaintOwnerRasterFromBorders(std::span<const TerritoryOutline> territories, int base, int width) {
    ShowLoadingProgress("Generating borders");
    const int32_t unowned = EncodeCellOwner(0, base);
    OwnerCells cells{width, std::vector<int32_t>(size_t(width) * (width / 2), unowned)};
    for (size_t owner = 0; owner < territories.size(); owner++) {
        const int32_t owned = EncodeCellOwner(0, int(owner));
        for (const std::vector<Vec2>& ring : territories[owner].rings) PaintBorderLine(ring, owned, cells);
        FillOwner(territories[owner], owned, unowned, cells);
    }
    return MapRaster::FromCells(width, cells.cells);
}
