#include "nav/territory_making.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_map>

#include "core/threads/parallel.h"
#include "nav/border_edges.h"
#include "nav/border_set.h"
#include "nav/plane.h"
#include "nav/triangulation.h"

namespace {

// A point's place on the globe: the same for both sides of the date line.
uint64_t KeyOf(PlanePoint point) { return uint64_t(uint32_t(point.y)) << 32 | uint32_t(point.x & (PlaneWidth - 1)); }

// The points where more than two lines meet, of all outlines together. Between them run lines that either one outline
// has, or two, in opposite directions.
class Junctions {
  public:
    explicit Junctions(const std::vector<PlaneArea>& areas) {
        for (const PlaneArea& area : areas)
            for (const PlaneRing& ring : area)
                for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
                    Add(ring[last], ring[i]);
                    Add(ring[i], ring[last]);
                }
    }
    bool Contains(PlanePoint point) const { return neighbours.at(KeyOf(point)).many; }

  private:
    struct Neighbours {
        uint64_t first = ~0ull, second = ~0ull;
        bool many = false;
    };
    void Add(PlanePoint point, PlanePoint neighbour) {
        Neighbours& known = neighbours[KeyOf(point)];
        uint64_t key = KeyOf(neighbour);
        if (known.first == key || known.second == key) return;
        if (known.first == ~0ull)
            known.first = key;
        else if (known.second == ~0ull)
            known.second = key;
        else
            known.many = true;
    }
    std::unordered_map<uint64_t, Neighbours> neighbours;
};

// Takes the last unevenness of the cells out of a line: each point moves towards its neighbours, the ends stay.
void SmoothLine(std::vector<PlanePoint>& line, int passes) {
    std::vector<PlanePoint> before;
    for (int pass = 0; pass < passes; pass++) {
        before = line;
        for (size_t i = 1; i + 1 < line.size(); i++) {
            line[i].x = int32_t((int64_t(before[i - 1].x) + 2 * int64_t(before[i].x) + before[i + 1].x) >> 2);
            line[i].y = int32_t((int64_t(before[i - 1].y) + 2 * int64_t(before[i].y) + before[i + 1].y) >> 2);
        }
    }
}

// Both owners of a line treat it in the same direction and so get the same points.
void AppendSimplified(std::vector<PlanePoint>& line, double tolerance, int smoothing, PlaneRing& ring) {
    uint64_t first = KeyOf(line.front()), last = KeyOf(line.back());
    if (first == last) {
        first = KeyOf(line[1]);
        last = KeyOf(line[line.size() - 2]);
    }
    bool turned = first > last;
    if (turned) std::ranges::reverse(line);
    SmoothLine(line, smoothing);
    std::vector<PlanePoint> simple = SimplifyLine(line, tolerance);
    if (turned) std::ranges::reverse(simple);
    ring.insert(ring.end(), simple.begin(), simple.end() - 1);
}

double EnclosedArea(const PlaneRing& ring) {
    double area = 0;
    for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++)
        area += double(ring[last].x) * ring[i].y - double(ring[i].x) * ring[last].y;
    return std::fabs(area) / 2;
}

// Simplifies outlines so that neighbours still fit together. Rings that enclose less than the least area go.
std::vector<PlaneArea> SimplifyTogether(const std::vector<PlaneArea>& areas, double tolerance, double leastArea,
                                        int smoothing = 0) {
    Junctions junctions(areas);
    std::vector<PlaneArea> result(areas.size());
    ParallelFor(0, areas.size(), 1, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; i++)
            for (const PlaneRing& ring : areas[i]) {
                if (EnclosedArea(ring) < leastArea) continue;
                auto start = std::ranges::find_if(ring, [&](PlanePoint point) { return junctions.Contains(point); });
                if (start == ring.end()) start = std::ranges::min_element(ring, {}, KeyOf);
                std::vector<PlanePoint> line{*start};
                PlaneRing simple;
                for (size_t step = 1; step <= ring.size(); step++) {
                    PlanePoint point = ring[(size_t(start - ring.begin()) + step) % ring.size()];
                    line.push_back(point);
                    if (step < ring.size() && !junctions.Contains(point)) continue;
                    AppendSimplified(line, tolerance, smoothing, simple);
                    line = {point};
                }
                if (simple.size() >= 3) result[i].push_back(std::move(simple));
            }
    });
    return result;
}

// ---- Tracing ----

struct CellEdge {
    int32_t fromX, fromY, toX, toY;  // corners of cells; the area lies on the right as one looks along y downwards
};

class AreaTracer {
  public:
    AreaTracer(const std::vector<uint8_t>& cells, int width, int count)
        : cells(cells), width(width), height(width / 2), count(count), edges(count) {}

    std::vector<PlaneArea> Trace() {
        FindStarts();
        CollectEdges();
        std::vector<PlaneArea> areas(count);
        ParallelFor(0, areas.size(), 1, [&](size_t begin, size_t end) {
            for (size_t area = begin; area < end; area++) areas[area] = JoinEdges(int(area));
        });
        return areas;
    }

  private:
    static constexpr int None = 255;

    int CellAt(int x, int y) const {
        if (y < 0 || y >= height) return None;
        int cell = cells[size_t(y) * width + (x + width) % width];
        return cell < count ? cell : None;
    }

    // Each area's first column, after the widest gap that it leaves around the globe.
    void FindStarts() {
        std::vector<std::vector<bool>> used(count, std::vector<bool>(width));
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
                if (int cell = CellAt(x, y); cell != None) used[cell][x] = true;
        starts.assign(count, 0);
        for (int area = 0; area < count; area++) {
            int longest = 0, gap = 0;
            for (int x = 0; x < 2 * width; x++) {
                gap = used[area][x % width] ? 0 : gap + 1;
                if (gap > longest && gap <= width) {
                    longest = gap;
                    starts[area] = (x + 1) % width;
                }
            }
        }
    }

    void CollectEdges() {
        for (int y = 0; y <= height; y++)
            for (int x = 0; x < width; x++) {
                int cell = CellAt(x, y), above = CellAt(x, y - 1), left = CellAt(x - 1, y);
                if (cell != above) {
                    if (cell != None) Add(cell, x, x, y, x + 1, y);
                    if (above != None) Add(above, x, x + 1, y, x, y);
                }
                if (y == height) continue;
                // An area that runs all around the globe is cut open at its start.
                if (cell != left || (cell != None && starts[cell] == x)) {
                    if (cell != None) Add(cell, x, x, y + 1, x, y);
                    if (left != None) Add(left, x - 1, x, y, x, y + 1);
                }
            }
    }

    // `column` is that of the area's cell beside the edge.
    void Add(int area, int column, int fromX, int fromY, int toX, int toY) {
        int shift = column < 0 ? width : 0;
        if (column + shift < starts[area]) shift += width;
        edges[area].push_back({fromX + shift, fromY, toX + shift, toY});
    }

    // How many sides of the four cells around a corner separate areas.
    bool IsJunction(int x, int y) const {
        int around[4] = {CellAt(x - 1, y - 1), CellAt(x, y - 1), CellAt(x, y), CellAt(x - 1, y)};
        int sides = 0, lands = 0;
        for (int i = 0; i < 4; i++) {
            sides += around[i] != around[(i + 1) % 4];
            lands += around[i] != None;
        }
        // Two cells of one area that touch across a corner, in the sea, are kept apart.
        return sides >= 3 && !(sides == 4 && lands == 2);
    }

    PlanePoint Place(int doubledX, int doubledY) const {
        return {int32_t(int64_t(doubledX) * PlaneWidth / (2 * width)),
                int32_t(int64_t(doubledY) * PlaneWidth / (2 * width))};
    }

    // Rings through the middles of the cells' sides, which takes the steps out of slanting borders. Junctions stay.
    PlaneArea JoinEdges(int area) {
        std::vector<CellEdge>& list = edges[area];
        auto start = [](const CellEdge& edge) { return std::pair(edge.fromY, edge.fromX); };
        std::ranges::sort(list, {}, start);
        std::vector<bool> used(list.size());
        PlaneArea rings;
        for (size_t first = 0; first < list.size(); first++) {
            if (used[first]) continue;
            PlaneRing ring;
            size_t at = first;
            do {
                used[at] = true;
                const CellEdge& edge = list[at];
                ring.push_back(Place(edge.fromX + edge.toX, edge.fromY + edge.toY));
                if (IsJunction(edge.toX, edge.toY)) ring.push_back(Place(2 * edge.toX, 2 * edge.toY));
                size_t next = std::ranges::lower_bound(list, std::pair(edge.toY, edge.toX), {}, start) - list.begin();
                // Where two edges go on, the one that stays at the same cell.
                if (next + 1 < list.size() && start(list[next + 1]) == start(list[next])) {
                    int turn = (edge.toX - edge.fromX) * (list[next].toY - list[next].fromY) -
                               (edge.toY - edge.fromY) * (list[next].toX - list[next].fromX);
                    if (turn < 0) next++;
                }
                at = next;
            } while (at < list.size() && !used[at]);
            if (ring.size() >= 3) rings.push_back(std::move(ring));
        }
        return rings;
    }

    const std::vector<uint8_t>& cells;
    const int width, height, count;
    std::vector<int> starts;
    std::vector<std::vector<CellEdge>> edges;
};

}  // namespace

std::vector<TerritoryOutline> TraceTerritories(const std::vector<uint8_t>& cells, int width, int count,
                                               float tolerance) {
    double cell = double(PlaneWidth) / width;
    std::vector<PlaneArea> areas =
        SimplifyTogether(AreaTracer(cells, width, count).Trace(), tolerance * cell, 3 * cell * cell, 4);
    std::vector<TerritoryOutline> outlines(areas.size());
    for (size_t i = 0; i < areas.size(); i++)
        for (const PlaneRing& ring : areas[i]) {
            std::vector<Vec2>& points = outlines[i].rings.emplace_back();
            for (PlanePoint point : ring) points.push_back(FromPlane(point));
        }
    return outlines;
}

// ---- Border sets ----

namespace {

// Lengths in parts of the map's width. The first edges are for crisp lines, the second for the whole map and its glow.
struct EdgeRules {
    double tolerance;  // of the outline
    double width;      // how far the strip reaches inwards
};
constexpr EdgeRules FineEdges{0, 9.0 / 8192}, CoarseEdges{1.0 / 2000, 5.0 / 512};
constexpr double FillTolerance = 1.0 / 4096;
constexpr double LongestSide = 1.0 / 128;  // longer ones would cut through the globe
constexpr int EdgeTiles = 16;              // by which edges are kept apart, so that those in view can be drawn alone

// Which lines have a side of an outline, whatever its direction.
class SharedSides {
  public:
    explicit SharedSides(const std::vector<PlaneArea>& areas) {
        for (size_t line = 0; line < areas.size(); line++)
            for (const PlaneRing& ring : areas[line])
                for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++)
                    sides.push_back({SideOf(ring[last], ring[i]), int(line)});
        std::ranges::sort(sides);
    }
    // Another line than the given one, or the line itself where it touches itself; -1 for none.
    int FindOther(Vec2 from, Vec2 to, int line) const {
        PlanePoint a = ToPlane(from), b = ToPlane(to);
        auto side = SideOf(a, b);
        auto at = std::ranges::lower_bound(sides, std::pair(side, 0));
        int found = 0;
        for (; at != sides.end() && at->first == side; ++at)
            if (at->second != line || found++) return at->second;
        return -1;
    }

  private:
    using Side = std::pair<uint64_t, uint64_t>;
    static Side SideOf(PlanePoint a, PlanePoint b) { return std::minmax(KeyOf(a), KeyOf(b)); }
    std::vector<std::pair<Side, int>> sides;
};

void SplitLongSides(PlaneArea& area) {
    for (PlaneRing& ring : area) {
        PlaneRing split;
        for (size_t i = 0; i < ring.size(); i++) {
            PlanePoint a = ring[i], b = ring[(i + 1) % ring.size()];
            split.push_back(a);
            int parts = int(std::hypot(double(b.x) - a.x, double(b.y) - a.y) / (LongestSide * PlaneWidth)) + 1;
            for (int part = 1; part < parts; part++) {
                // Counted from the same end for both neighbours.
                bool turned = KeyOf(a) > KeyOf(b);
                PlanePoint from = turned ? b : a, to = turned ? a : b;
                int64_t step = turned ? parts - part : part;
                split.push_back({int32_t(from.x + (int64_t(to.x) - from.x) * step / parts),
                                 int32_t(from.y + (int64_t(to.y) - from.y) * step / parts)});
            }
        }
        ring = std::move(split);
    }
}

// Triangles of an area; one whose outline crosses itself is mended first.
TriangleMesh Triangulate(const PlaneArea& area, const PlaneRing& innerPoints = {}) {
    if (auto mesh = TriangulateArea(area, innerPoints)) return std::move(*mesh);
    if (auto mesh = TriangulateArea(RepairArea(area), innerPoints)) return std::move(*mesh);
    return {};
}

std::vector<int32_t> FlatIndices(const TriangleMesh& mesh) {
    std::vector<int32_t> indices;
    for (const auto& triangle : mesh.triangles) indices.insert(indices.end(), triangle.begin(), triangle.end());
    return indices;
}

// The strip along the inside of an outline.
std::vector<EdgeRecord> MakeStrip(const PlaneArea& outline, double width) {
    PlaneArea strip = outline;
    for (const PlaneRing& ring : OffsetArea(UniteAreas(outline), -width))
        if (PlaneRing inner = SimplifyRing(ring, width / 6); inner.size() >= 3) strip.push_back(std::move(inner));
    TriangleMesh mesh = Triangulate(strip);

    std::vector<PlanePoint> border;
    for (const PlaneRing& ring : outline) border.insert(border.end(), ring.begin(), ring.end());
    std::ranges::sort(border);
    std::vector<BorderEdgePoint> points;
    for (PlanePoint point : mesh.points)
        points.push_back({FromPlane(point), std::ranges::binary_search(border, point)});
    return BuildBorderEdgeVertices(points, FlatIndices(mesh));
}

// Marks the edges of three records, a triangle, that other lines share.
void MarkSharedSides(BorderLine& line, size_t first, const SharedSides& shared, int number) {
    const EdgeRecord& record = line.Edges[first];
    for (uint32_t pair = 0; pair < 6; pair++) {
        Vec2 corner = record.corners[pair / 2], end = record.support[pair];
        if (corner.x < 5) continue;
        corner = line.Edges[first + pair / 2].own;
        if (corner == end) continue;
        int other = shared.FindOther(corner, end, number);
        if (other < 0 || other > int(EdgeMark::MaxLine)) continue;
        for (uint32_t vertex = uint32_t(first); vertex < first + 3; vertex++)
            line.Marks.push_back(PackEdgeMark({vertex, pair, uint32_t(other)}));
    }
}

std::vector<BorderLine> MakeEdgeLines(const PlaneArea& outline, const EdgeRules& rules, const SharedSides& shared,
                                      int number) {
    std::map<std::pair<int, int>, BorderLine> tiles;
    std::vector<EdgeRecord> strip = MakeStrip(outline, rules.width * PlaneWidth);
    for (size_t i = 0; i < strip.size(); i += 3) {
        BorderLine& line = tiles[{int(strip[i].own.y * EdgeTiles / 2), int(strip[i].own.x * EdgeTiles)}];
        size_t first = line.Edges.size();
        line.Edges.insert(line.Edges.end(), &strip[i], &strip[i] + 3);
        MarkSharedSides(line, first, shared, number);
    }
    std::vector<BorderLine> lines;
    for (auto& [tile, line] : tiles) {
        line.Number = number;
        line.ComputeExtents();
        lines.push_back(std::move(line));
    }
    return lines;
}

}  // namespace

BorderSet MakeBorderSet(const std::vector<TerritoryOutline>& outlines) {
    std::vector<PlaneArea> fine(outlines.size());
    for (size_t i = 0; i < outlines.size(); i++)
        for (const std::vector<Vec2>& ring : outlines[i].rings) {
            PlaneRing& points = fine[i].emplace_back();
            for (Vec2 point : ring) points.push_back(ToPlane(point));
        }
    auto simplified = [&](double tolerance) {
        tolerance *= PlaneWidth;
        return SimplifyTogether(fine, tolerance, 4 * tolerance * tolerance);
    };
    std::vector<PlaneArea> fill = simplified(FillTolerance), coarse = simplified(CoarseEdges.tolerance);
    for (std::vector<PlaneArea>* level : {&fine, &fill, &coarse})
        for (PlaneArea& area : *level) SplitLongSides(area);
    SharedSides fineSides(fine), coarseSides(coarse);

    BorderSet set;
    set.Kind = 3;
    set.Lines.resize(outlines.size());
    ParallelFor(0, outlines.size(), 1, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; i++) {
            BorderLine& line = set.Lines[i];
            line.Number = int(i);
            TriangleMesh mesh = Triangulate(fill[i], MakeFillPoints(fill[i]));
            for (PlanePoint point : mesh.points) line.Vertices.push_back(FromPlane(point));
            line.Indices = FlatIndices(mesh);
            std::ranges::reverse(line.Indices);  // hit tests expect them turned this way
            line.ComputeExtents();
            line.EdgeLines[0] = MakeEdgeLines(fine[i], FineEdges, fineSides, int(i));
            line.EdgeLines[1] = MakeEdgeLines(coarse[i], CoarseEdges, coarseSides, int(i));
        }
    });
    for (const BorderLine& line : set.Lines) {
        set.MinX = std::min(set.MinX, line.MinX);
        set.MaxX = std::max(set.MaxX, line.MaxX);
    }
    return set;
}
