/*
 * Paints the coasts of a layer into a raster as walls and labels what lies between them.
 * RaiseWalls has to come first, because the flood fill in LabelPieces stops only at walls and at
 * cells already labelled. Each piece gets an area number and one terrain class, and Encode packs
 * the cells for the caller.
 */
#include <algorithm>
#include <atomic>
#include <cmath>
#include <vector>

#include "core/failure.h"
#include "core/threads/parallel.h"
#include "nav/arc_cells.h"
#include "nav/connection_grid.h"
#include "nav/layer_graph.h"
#include "nav/layer_making.h"
#include "seams/loading.h"
#include "state/map/raster.h"

namespace {

constexpr int32_t WallCell = 0;
constexpr int32_t UnlabelledCell = TerrainOther << 4;

class LayerCells {
  public:
    explicit LayerCells(const ConnectionGrid& grid, int width)
        : grid(grid), width(width), height(width / 2), cells(size_t(width) * height, UnlabelledCell) {}

    void RaiseWalls(const std::vector<GridSegment>& segments) {
        float nearby = 1.0f / width;
        ParallelFor(0, segments.size(), 16, [&](size_t first, size_t end) {
            for (size_t i = first; i < end; i++) {
                const GreatCircleArc& arc = segments[i].arc;
                VisitArcCells(arc, width, [&](RasterCell cell) {
                    SetWall(cell.column, cell.row);
                    // Cells that the arc doesn't visit become walls too when their corner lies
                    // closer to it than nearby. Columns wrap at the date line; rows stop at the
                    // poles.
                    for (int column = cell.column - 2; column <= cell.column + 2; column++)
                        for (int row = cell.row - 2; row <= cell.row + 2; row++) {
                            int c = (column + width) % width, r = std::clamp(row, 0, height - 1);
                            if (c == cell.column && r == cell.row) continue;
                            Vec3 corner = MapCoordsToVector(float(c) / width, float(r) / height);
                            if (arc.DistanceToPoint(corner) < nearby) SetWall(c, r);
                        }
                });
            }
        });
    }

    // Each piece gets the class that most of its cells have in the grid.
    void LabelPieces() {
        // Numbers start at 1 and may go up to 0xFFFF. The scan has a fixed order, so the same
        // walls give the same numbers.
        int area = 0;
        for (int column = 0; column < width; column++) {
            ShowLoadingPercent("Generating water fragments %d%%", column, width);
            for (int row = height - 1; row >= 0; row--) {
                if (At(column, row) != UnlabelledCell) continue;
                if (++area > 0xFFFF) FatalError("The map is too fragmented (>0xFFFF segments)!\n");
                Fill(column, row, area);
            }
        }
    }

    std::unique_ptr<EncodedMapRaster> Encode() const { return EncodedMapRaster::FromCells(width, cells); }

  private:
    struct Run {
        int row, first, end;
    };

    int32_t& At(int column, int row) { return cells[size_t(row) * width + column]; }
    // Several threads write the same value.
    void SetWall(int column, int row) { std::atomic_ref(At(column, row)).store(WallCell, std::memory_order_relaxed); }
    // Scaled to the grid and rounded down: with 8192 cells over 2048 columns, cell 4099 falls in
    // column 1024. The product is taken in 64 bits as it can outgrow 32.
    bool IsWater(int column, int row) const {
        return grid.IsWater(int(int64_t(column) * grid.Columns() / width), int(int64_t(row) * grid.Rows() / height));
    }

    // Works by whole runs of a row. The list of runs is the queue and later tells what to repaint:
    // cells first get the area number, which marks them as taken, and their class once all are
    // counted. Five water and three land cells give a balance of 2, so all eight become water; on
    // a tie the start cell decides.
    void Fill(int startColumn, int startRow, int area) {
        int32_t label = EncodeCellConnectionArea(UnlabelledCell, area);
        runs.clear();
        int64_t balance = 0;  // of water cells over land cells
        auto take = [&](int column, int row) {
            int first = column, end = column + 1;
            while (first > 0 && At(first - 1, row) == UnlabelledCell) first--;
            while (end < width && At(end, row) == UnlabelledCell) end++;
            std::fill(&At(first, row), &At(first, row) + (end - first), label);
            for (int c = first; c < end; c++) balance += IsWater(c, row) ? 1 : -1;
            runs.push_back({row, first, end});
        };
        take(startColumn, startRow);
        for (size_t i = 0; i < runs.size(); i++) {
            // A copy, since take appends to the list and may move it in memory.
            Run run = runs[i];
            for (int row : {run.row - 1, run.row + 1})
                if (row >= 0 && row < height)
                    for (int c = run.first; c < run.end; c++)
                        if (At(c, row) == UnlabelledCell) take(c, row);
            // take stops at the raster's edge, but the piece goes on across the date line.
            if (run.first == 0 && At(width - 1, run.row) == UnlabelledCell) take(width - 1, run.row);
            if (run.end == width && At(0, run.row) == UnlabelledCell) take(0, run.row);
        }
        bool water = balance == 0 ? IsWater(startColumn, startRow) : balance > 0;
        label = EncodeCellTerrainClass(label, water ? TerrainWater : TerrainLand);
        for (const Run& run : runs)
            std::fill(&At(run.first, run.row), &At(run.first, run.row) + (run.end - run.first), label);
    }

    const ConnectionGrid& grid;
    int width, height;
    std::vector<int32_t> cells;  // row by row
    std::vector<Run> runs;
};

}  // namespace

std::unique_ptr<EncodedMapRaster> GenerateConnectionAreas(const ConnectionGrid& grid, const CPGraph& graph) {
    ShowLoadingProgress("Generating borders");
    LayerCells cells(grid, graph.rasterWidth);
    cells.RaiseWalls(graph.coast.Segments());
    cells.LabelPieces();
    return cells.Encode();
}
