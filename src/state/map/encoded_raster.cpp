/*
 * Stores a map raster as a quadtree in one flat array of nodes. A slot of 0 or more is a leaf's
 * value, and a negative one is minus the index of a child; the root has index 0, which no slot can
 * name. Slot bit 1 chooses the right half and bit 0 the lower half. As a map is half as high as
 * wide, the root's slots 1 and 3 lie below it. Children stand after their parents, which the loops
 * over levels rely on. Whoever builds a tree calls ComputeResolution last, as access by cell needs
 * the width.
 */
#include <algorithm>
#include <cmath>

#include "core/failure.h"
#include "core/files/crc32.h"
#include "core/files/file.h"
#include "state/map/raster.h"

namespace {

using Node = EncodedMapRaster::Node;

// Each gives the slot for what it has encoded: a leaf's value, or minus the index of a new node. A node whose four
// slots are equal leaves takes itself back.
template <class EncodeQuarter>
int32_t EncodeNode(std::vector<Node>& nodes, EncodeQuarter&& encodeQuarter) {
    // The node is reserved before its quarters are encoded, which puts it ahead of its children.
    size_t index = nodes.size();
    nodes.emplace_back();
    for (int i = 0; i < 4; i++) {
        // Kept in a local first, because encoding the quarter can grow the vector and move the
        // node.
        int32_t slot = encodeQuarter(i);
        nodes[index][i] = slot;
    }
    const Node& node = nodes[index];
    int32_t first = node[0];
    // The root stays even when its slots are equal, since the walks start from a node. Its own
    // result, 0, means nothing to the callers.
    if (index == 0 || first < 0 || node != Node{first, first, first, first}) return -static_cast<int32_t>(index);
    // Four equal leaves leave no nodes behind them, so this one is the last and can be cut off.
    // Four quarters of 7 thus become a single 7 in the parent's slot.
    nodes.resize(index);
    return first;
}

int32_t EncodeTree(std::vector<Node>& nodes, const RasterQuadNode& tree) {
    // A tree that is one leaf still gets a root, with its value in all four slots.
    if (!tree.Children && !nodes.empty()) return tree.Value;
    return EncodeNode(nodes, [&](int i) { return tree.Children ? EncodeTree(nodes, tree.Children[i]) : tree.Value; });
}

struct CellEncoder {
    std::vector<Node>& nodes;
    std::span<const int32_t> cells;
    int width;

    // The side is halved down to 1, so the width must be a power of two, at least 2. The cells
    // come row by row, width times width / 2 of them.
    int32_t Encode(int column, int row, int side) {
        // The lower half of the square has no cells to read and is filled with 0.
        if (row >= width / 2) return 0;
        if (side == 1) return cells[static_cast<size_t>(row) * width + column];
        int half = side / 2;
        return EncodeNode(nodes, [&](int i) { return Encode(column + (i >> 1) * half, row + (i & 1) * half, half); });
    }
};

// Walks two trees at once, down to where both are leaves.
struct Combiner {
    std::vector<Node>& nodes;
    std::span<const Node> first, second;
    const std::function<int32_t(int32_t, int32_t)>& combine;

    static int32_t Quarter(std::span<const Node> nodes, int32_t slot, int i) {
        // A leaf facing a node acts as four quarters of its own value, so the walk can go on down
        // the other tree.
        return slot < 0 ? nodes[-static_cast<int64_t>(slot)][i] : slot;
    }
    int32_t Combine(int32_t a, int32_t b) {
        // The combined value goes into a slot as a leaf, so it must not be negative.
        if (a >= 0 && b >= 0) return combine(a, b);
        return EncodeNode(nodes, [&](int i) { return Combine(Quarter(first, a, i), Quarter(second, b, i)); });
    }
};

// A rectangle in fixed units, half open.
struct FixedArea {
    int left, top, right, bottom;

    // Squares that only touch the area's edge don't meet it.
    bool Meets(int x, int y, int side) const { return x < right && x + side > left && y < bottom && y + side > top; }
    bool Contains(int x, int y, int side) const {
        return x >= left && x + side <= right && y >= top && y + side <= bottom;
    }
};

// True as soon as the visitor says that it has seen enough.
template <class Visit>
bool VisitLeaves(std::span<const Node> nodes, int index, int x, int y, int side, const FixedArea& area, bool inside,
                 Visit& visit) {
    side /= 2;
    for (int i = 0; i < 4; i++) {
        int qx = x + (i >> 1) * side, qy = y + (i & 1) * side;
        if (!inside && !area.Meets(qx, qy, side)) continue;
        int32_t slot = nodes[index][i];
        if (slot >= 0 ? visit(slot, qx, qy, side)
                      : VisitLeaves(nodes, -slot, qx, qy, side, area, inside || area.Contains(qx, qy, side), visit))
            return true;
    }
    return false;
}

}  // namespace

std::unique_ptr<EncodedMapRaster> EncodedMapRaster::FromMapRaster(const MapRaster& raster) {
    auto encoded = std::make_unique<EncodedMapRaster>();
    encoded->nodes.clear();
    EncodeTree(encoded->nodes, raster.Root());
    encoded->ComputeResolution();
    return encoded;
}

std::unique_ptr<EncodedMapRaster> EncodedMapRaster::FromCells(int width, std::span<const int32_t> cells) {
    auto encoded = std::make_unique<EncodedMapRaster>();
    encoded->nodes.clear();
    CellEncoder{encoded->nodes, cells, width}.Encode(0, 0, width);
    encoded->ComputeResolution();
    return encoded;
}

namespace {

// Every node but the root has one parent, which stands before it, and no leaf is smaller than a fixed unit.
bool IsSound(std::span<const Node> nodes) {
    // Holds 0 for a node that no parent has named yet. As children must come later, one pass
    // forward settles each node's level before the node is looked at.
    std::vector<uint8_t> level(nodes.size());
    level[0] = 1;
    for (size_t i = 0; i < nodes.size(); i++) {
        if (level[i] == 0 || level[i] > 17) return false;
        for (int32_t slot : nodes[i]) {
            if (slot >= 0) continue;
            // Widened before the minus sign, because the lowest 32-bit number has no positive
            // counterpart in 32 bits.
            size_t child = -static_cast<int64_t>(slot);
            // An index at or before the parent's could form a loop, and a level already set means
            // a second parent.
            if (child <= i || child >= nodes.size() || level[child] != 0) return false;
            level[child] = level[i] + 1;
        }
    }
    return true;
}

}  // namespace

std::unique_ptr<EncodedMapRaster> EncodedMapRaster::Read(FileStruct& file) {
    int32_t count;
    file.Read(&count, sizeof count);
    // Checked against what is left of the file before the vector is resized, so that a damaged
    // count can't demand a huge amount of memory. At least the root must be there.
    if (count < 1 || count > (file.Size() - file.Tell()) / static_cast<int64_t>(sizeof(Node)))
        FatalError("Damaged raster in %s\n", file.Name().c_str());
    auto raster = std::make_unique<EncodedMapRaster>();
    raster->nodes.resize(count);
    file.Read(raster->nodes.data(), count * sizeof(Node));
    // The walks use slots as indices without checking them, so the whole tree is checked here
    // once.
    if (!IsSound(raster->nodes)) FatalError("Damaged raster in %s\n", file.Name().c_str());
    raster->ComputeResolution();
    return raster;
}

// The count and then the raw nodes, just as Read takes them.
void EncodedMapRaster::Write(FileStruct& file) const {
    int32_t count = static_cast<int32_t>(nodes.size());
    file.Write(&count, sizeof count);
    file.Write(nodes.data(), nodes.size() * sizeof(Node));
}

// Two to the power of the number of node levels on the deepest branch. Children stand after their parents.
void EncodedMapRaster::ComputeResolution() {
    // A root alone gives a width of 2; one more level of nodes below it gives 4.
    std::vector<uint8_t> level(nodes.size(), 1);
    uint8_t deepest = 1;
    for (size_t i = 0; i < nodes.size(); i++) {
        deepest = std::max(deepest, level[i]);
        for (int32_t slot : nodes[i])
            if (slot < 0) level[-slot] = level[i] + 1;
    }
    width = 1 << deepest;
}

int32_t EncodedMapRaster::SampleAt(float x, float y) const {
    FixedMapPoint point = MapToFixed(x, y);
    return SampleFixed(point.x, point.y);
}

int32_t EncodedMapRaster::SampleCell(int column, int row) const {
    // A cell beyond the edge is answered by the nearest one inside; columns don't wrap round here.
    int side = FixedMapSize / width;
    return SampleFixed(std::clamp(column, 0, width - 1) * side, std::clamp(row, 0, width / 2 - 1) * side);
}

void EncodedMapRaster::SetCell(float x, float y, int32_t value) { SetCell(NormalisedToCell(x, y), value); }

// Walks down to the single cell, splitting leaves on its way. With a width of 4, cell (3, 1) lies
// in the root's slot 2, and there in slot 3. Quarters that become equal are not merged again, so
// the tree can only grow.
void EncodedMapRaster::SetCell(RasterCell cell, int32_t value) {
    int node = 0;
    for (int half = width / 2;; half /= 2) {
        int32_t& slot = nodes[node][(cell.column >= half) * 2 + (cell.row >= half)];
        cell.column %= half;
        cell.row %= half;
        // The leaf covering the cell has the value already, so nothing needs splitting.
        if (slot == value) return;
        if (slot >= 0 && half == 1) {
            slot = value;
            return;
        }
        if (slot >= 0) {
            int32_t old = slot;
            // Written before push_back, which can move the nodes and leave the reference dangling.
            // The new node repeats the old value, so the three other quarters keep it.
            slot = -static_cast<int32_t>(nodes.size());
            node = static_cast<int>(nodes.size());
            nodes.push_back({old, old, old, old});
        } else {
            node = -slot;
        }
    }
}

template <class Visit>
bool EncodedMapRaster::VisitArea(float x, float y, float halfSide, Visit&& visit) const {
    // Columns wrap round: an area that reaches 10 units past the left edge is visited as the piece
    // from 0 to its right side and the map's last 10 columns. Rows don't wrap. If the first piece
    // stops the visit, the second is skipped, and a very wide area can meet the same leaf in both.
    FixedMapPoint centre = MapToFixed(x, y);
    int half = static_cast<int>(std::lround(std::clamp(halfSide, 0.0f, 1.0f) * FixedMapSize));
    int left = centre.x - half, right = centre.x + half, top = centre.y - half, bottom = centre.y + half;
    auto visitPiece = [&](int from, int to) {
        FixedArea area{from, top, to, bottom};
        return VisitLeaves(nodes, 0, 0, 0, FixedMapSize, area, false, visit);
    };
    if (left < 0) return visitPiece(0, right) || visitPiece(left + FixedMapSize, FixedMapSize);
    if (right > FixedMapSize) return visitPiece(left, FixedMapSize) || visitPiece(0, right - FixedMapSize);
    return visitPiece(left, right);
}

bool EncodedMapRaster::AreaHasOnlyClasses(float x, float y, float halfSide, int classMask) const {
    // The visitor stops at the first class whose bit is missing, hence the negation. A mask of 2
    // allows only land, which is class 1.
    return !VisitArea(x, y, halfSide, [&](int32_t cell, int, int, int) {
        return (classMask >> DecodeCellTerrainClass(cell) & 1) == 0;
    });
}

void EncodedMapRaster::CollectOwnersInArea(float x, float y, float halfSide, uint8_t (&flags)[255]) const {
    VisitArea(x, y, halfSide, [&](int32_t cell, int, int, int) {
        int owner = DecodeCellOwner(cell);
        // The array ends at 254, so NoRegion is left out. Flags are set but not cleared, so the
        // caller provides zeros or gathers several areas in one array.
        if (owner < 255) flags[owner] = 1;
        return false;
    });
}

// Gives a bit and not a number: owner 3, when absent from the mask, yields 8. The search ends with
// the first such owner, and 0 means that there is none.
int EncodedMapRaster::FindOwnerOutsideMask(float x, float y, float halfSide, int ownerMask) const {
    int found = 0;
    VisitArea(x, y, halfSide, [&](int32_t cell, int, int, int) {
        int owner = DecodeCellOwner(cell) % 32;
        if (owner < 16 && !(ownerMask >> owner & 1)) found = 1 << owner;
        return found != 0;
    });
    return found;
}

std::vector<LeafSquare> EncodedMapRaster::CollectLeavesInArea(float x, float y, float halfSide) const {
    std::vector<LeafSquare> leaves;
    // Turns fixed units into shares of the map's width, for the vertical values too.
    constexpr float unit = 1.0f / FixedMapSize;
    VisitArea(x, y, halfSide, [&](int32_t cell, int left, int top, int side) {
        leaves.push_back({left * unit, top * unit, side * unit, cell});
        return false;
    });
    return leaves;
}

std::unique_ptr<EncodedMapRaster> CombineRasters(const EncodedMapRaster& first, const EncodedMapRaster* second,
                                                 const std::function<int32_t(int32_t, int32_t)>& combine) {
    static const EncodedMapRaster zero;
    // A default raster takes the place of a missing one, so the code below can read two roots.
    if (!second) second = &zero;
    auto result = std::make_unique<EncodedMapRaster>();
    result->nodes.clear();
    Combiner combiner{result->nodes, first.nodes, second->nodes, combine};
    // The root is encoded here and not by Combine, which would take its index 0 for a leaf of
    // value 0. The two lower quarters get 0 without a call to combine.
    EncodeNode(result->nodes,
               [&](int i) { return i & 1 ? 0 : combiner.Combine(first.nodes[0][i], second->nodes[0][i]); });
    result->ComputeResolution();
    return result;
}

void AddRasterFileToCrc(const char* name, uint32_t& crc) {
    FileStruct file;
    // A file that can't be opened leaves the checksum as it was, while a damaged one is fatal in
    // Read. The nodes go in, but not their count.
    if (!file.Open(name, "rb")) return;
    std::unique_ptr<EncodedMapRaster> raster = EncodedMapRaster::Read(file);
    std::span<const Node> nodes = raster->Nodes();
    UpdateCrc32(nodes.data(), nodes.size_bytes(), crc);
}
