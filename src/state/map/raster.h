#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "state/map/cell.h"

class FileStruct;

// Map rasters are region quadtrees over a square of FixedMapSize units a side whose upper half is the map: x runs
// once around the globe, y from north to south. The lower half lies beyond the map and holds 0.
constexpr int FixedMapSize = 0x20000;

struct RasterCell {
    int column, row;
    bool operator==(const RasterCell&) const = default;
};
// The cell of a raster of this width that holds the map point. x wraps, y is clamped.
inline RasterCell MapToCell(float x, float y, int width) {
    // Towards zero; coordinates that are no number or out of all proportion count as 0.
    auto truncate = [](float value) { return value > -1e9f && value < 1e9f ? static_cast<int>(value) : 0; };
    int column = truncate(width * x);
    if (column < 0 || column >= width) column = std::max(0, (width + column) % width);
    return {column, std::clamp(truncate(width / 2 * y), 0, width / 2 - 1)};
}

struct FixedMapPoint {
    int x, y;
};
inline FixedMapPoint MapToFixed(float x, float y) {
    const RasterCell unit = MapToCell(x, y, FixedMapSize);
    return {unit.column, unit.row};
}

struct RasterQuadNode {
    int32_t Value = 0;
    std::unique_ptr<RasterQuadNode[]> Children;  // none in a leaf, else four: (x >= half) * 2 + (y >= half)

    void Split();
    // Becomes a leaf with the value of its first child.
    void ClearChildren();
    int CountInnerNodes() const;
};

class EncodedMapRaster;

// A raster that is being built or edited, by one thread. Equal siblings merge at once.
class MapRaster {
  public:
    // Width is a power of two, the height half of it.
    explicit MapRaster(int width, int32_t value = 0);
    // From the cells row by row; by far the quickest way to build a whole raster.
    static MapRaster FromCells(int width, std::span<const int32_t> cells);

    int Width() const { return width; }
    int Height() const { return width / 2; }
    int32_t SampleFixed(int fx, int fy) const;
    int32_t SampleAt(float x, float y) const;
    int32_t SampleCell(int column, int row) const;
    RasterCell NormalisedToCell(float x, float y) const { return MapToCell(x, y, width); }

    void SetCell(int column, int row, int32_t value);

    const RasterQuadNode& Root() const { return root; }
    // For builders that know the quadtree; call Merge when done with a node.
    RasterQuadNode& Root() { return root; }

  private:
    int width;
    RasterQuadNode root;
};

// Folds four equal leaves into their parent. True when the node is a leaf afterwards.
bool MergeRasterNode(RasterQuadNode& node);

// A leaf found by an area query; x, y and side are fractions of the root's side (so y runs to 0.5 on the map).
struct LeafSquare {
    float x, y, side;
    int32_t value;
};

// The compact form that files hold and the game samples. Read it through a PublishedRaster when other threads may
// replace it.
class EncodedMapRaster {
  public:
    // A slot is the value of a leaf, or minus the index of a child node. Node 0 is the root.
    using Node = std::array<int32_t, 4>;

    EncodedMapRaster() : nodes(1) {}
    static std::unique_ptr<EncodedMapRaster> FromMapRaster(const MapRaster& raster);
    static std::unique_ptr<EncodedMapRaster> FromCells(int width, std::span<const int32_t> cells);
    // File form: the number of nodes, then the nodes. A damaged one is the fatal error "Damaged raster in %s".
    static std::unique_ptr<EncodedMapRaster> Read(FileStruct& file);
    void Write(FileStruct& file) const;

    int Width() const { return width; }
    int Height() const { return width / 2; }
    std::span<const Node> Nodes() const { return nodes; }

    int32_t SampleFixed(int fx, int fy) const {
        int node = 0;
        for (int bit = 16;; bit--) {
            int32_t slot = nodes[node][((fx >> bit) & 1) * 2 + ((fy >> bit) & 1)];
            if (slot >= 0) return slot;
            node = -slot;
        }
    }
    int32_t SampleAt(float x, float y) const;
    int32_t SampleCell(int column, int row) const;
    RasterCell NormalisedToCell(float x, float y) const { return MapToCell(x, y, width); }

    // For a raster that is not published yet. Splits leaves, never merges them.
    void SetCell(float x, float y, int32_t value);
    void SetCell(RasterCell cell, int32_t value);

    // Over the square around (x, y) with this half side, all in fractions of the map's width; it wraps in x.
    bool AreaHasOnlyClasses(float x, float y, float halfSide, int classMask) const;
    void CollectOwnersInArea(float x, float y, float halfSide, uint8_t (&flags)[255]) const;
    // The bit of an owner below 16 that is missing in the mask; 0 when all are in it.
    int FindOwnerOutsideMask(float x, float y, float halfSide, int ownerMask) const;
    std::vector<LeafSquare> CollectLeavesInArea(float x, float y, float halfSide) const;

  private:
    friend std::unique_ptr<EncodedMapRaster> CombineRasters(const EncodedMapRaster&, const EncodedMapRaster*,
                                                            const std::function<int32_t(int32_t, int32_t)>&);
    void ComputeResolution();
    template <class Visit>
    bool VisitArea(float x, float y, float halfSide, Visit&& visit) const;

    std::vector<Node> nodes;
    int width = 2;
};

// A raster whose cells follow from those of two others; the second may be null, and then gives 0. What lies beyond the
// map holds 0.
std::unique_ptr<EncodedMapRaster> CombineRasters(const EncodedMapRaster& first, const EncodedMapRaster* second,
                                                 const std::function<int32_t(int32_t, int32_t)>& combine);

// The nodes of a raster file as they stand; nothing when there is no such file.
void AddRasterFileToCrc(const char* name, uint32_t& crc);
