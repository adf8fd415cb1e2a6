/*
 * Builds, edits and samples a raster as a quadtree in which a quadrant of one value is a single
 * leaf. Building splits the square down to cells and folds equal leaves on the way back up;
 * setting one cell splits only the leaves on its path and folds the same way. Sampling walks down
 * to the first leaf.
 */
#include "state/map/raster.h"

#include <algorithm>
#include <cmath>

namespace {

int Quadrant(int x, int y, int half) { return (x >= half) * 2 + (y >= half); }

bool AllLeavesEqual(const RasterQuadNode* children) {
    for (int i = 0; i < 4; i++)
        if (children[i].Children || children[i].Value != children[0].Value) return false;
    return true;
}

// A quadrant of the map as cells.
struct CellSquare {
    std::span<const int32_t> cells;
    int width;
    int column, row, side;

    bool IsOffMap() const { return row >= width / 2; }
    int32_t Cell() const { return cells[static_cast<size_t>(row) * width + column]; }
    CellSquare Quarter(int i) const {
        return {cells, width, column + (i >> 1) * side / 2, row + (i & 1) * side / 2, side / 2};
    }
};

void BuildNode(RasterQuadNode& node, const CellSquare& square) {
    // A quadrant beyond the map stays a leaf of 0, and the cells, which cover only width / 2 rows,
    // aren't read there. At width 4 the quarters that start at row 2 end here.
    if (square.IsOffMap()) return;
    if (square.side == 1) {
        node.Value = square.Cell();
        return;
    }
    node.Split();
    for (int i = 0; i < 4; i++) BuildNode(node.Children[i], square.Quarter(i));
    MergeRasterNode(node);
}

// Column and row count from the node's own corner. True when the node ends as a leaf; a parent
// tries to fold only then. At width 4, cell (3, 1) goes to quadrant 2, then as (1, 1) to quadrant
// 3.
bool SetNodeCell(RasterQuadNode& node, int column, int row, int side, int32_t value) {
    if (side == 1) {
        node.Value = value;
        return true;
    }
    if (!node.Children) {
        if (node.Value == value) return true;
        node.Split();
    }
    int half = side / 2, i = Quadrant(column, row, half);
    return SetNodeCell(node.Children[i], column % half, row % half, half, value) && MergeRasterNode(node);
}

}  // namespace

void RasterQuadNode::Split() {
    Children = std::make_unique<RasterQuadNode[]>(4);
    for (int i = 0; i < 4; i++) Children[i].Value = Value;
}

void RasterQuadNode::ClearChildren() {
    if (!Children) return;
    Value = Children[0].Value;
    Children.reset();
}

int RasterQuadNode::CountInnerNodes() const {
    if (!Children) return 0;
    int count = 1;
    for (int i = 0; i < 4; i++) count += Children[i].CountInnerNodes();
    return count;
}

bool MergeRasterNode(RasterQuadNode& node) {
    if (node.Children && AllLeavesEqual(node.Children.get())) node.ClearChildren();
    return !node.Children;
}

MapRaster::MapRaster(int width, int32_t value) : width(width) { root.Value = value; }

MapRaster MapRaster::FromCells(int width, std::span<const int32_t> cells) {
    MapRaster raster(width);
    BuildNode(raster.root, {cells, width, 0, 0, width});
    return raster;
}

int32_t MapRaster::SampleFixed(int fx, int fy) const {
    const RasterQuadNode* node = &root;
    for (int half = FixedMapSize / 2; node->Children; half /= 2) {
        node = &node->Children[Quadrant(fx, fy, half)];
        fx %= half;
        fy %= half;
    }
    return node->Value;
}

int32_t MapRaster::SampleAt(float x, float y) const {
    FixedMapPoint point = MapToFixed(x, y);
    return SampleFixed(point.x, point.y);
}

// Reads the first unit of the cell: at width 1024 a cell is 128 units wide, so column 3 is at 384.
// Columns are clamped here, not wrapped.
int32_t MapRaster::SampleCell(int column, int row) const {
    int side = FixedMapSize / width;
    return SampleFixed(std::clamp(column, 0, width - 1) * side, std::clamp(row, 0, width / 2 - 1) * side);
}

void MapRaster::SetCell(int column, int row, int32_t value) { SetNodeCell(root, column, row, width, value); }
