/*
 * Turns a grid of land and water into coastlines and tidies them. BuildConnectionMaps cleans the
 * grid, collects the land cells at the water, links points on their edges in pairs and makes a
 * segment of each pair. SeparateAndSmoothSegments orders such loose segments into outlines by
 * matching their end points, then simplifies, filters and marks the outlines in parallel.
 * SmoothSvgSegments takes outlines already in order, so it only sets their direction and marks
 * corners. Both return one flat list in which the segments of an outline stay together.
 */
#include "nav/coast_lines.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cmath>
#include <unordered_map>

#include "core/threads/parallel.h"
#include "nav/border_set.h"
#include "nav/connection_grid.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"

namespace {

// Sides W, N, E, S; corner k lies between side k and the next one.
constexpr int SideOffsets[4][2] = {{-1, 0}, {0, -1}, {1, 0}, {0, 1}};
// Rows grow southwards, so these are north-west, north-east, south-east and south-west. In both
// tables (k + 1) % 4 is a step clockwise, and the code below relies on that.
constexpr int CornerOffsets[4][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};

// The points of a cell through which coasts run: its corners 0 to 3, then the middles of its sides, 4 to 7.
constexpr int PointsPerCell = 8;
// Measured from the cell's centre, in cells: point 0 gives (-0.5, -0.5), point 4 gives (-0.5, 0).
// It is never zero, so its length can be divided by.
constexpr Vec2 PointOffset(int point) {
    const int(&offset)[2] = point < 4 ? CornerOffsets[point] : SideOffsets[point - 4];
    return {offset[0] * 0.5f, offset[1] * 0.5f};
}

struct CoastCell {
    int column, row;
    uint8_t points = 0;  // a bit for each that takes part
    std::array<uint8_t, PointsPerCell> linkCounts{};
    std::array<std::array<int, 2>, PointsPerCell> links{};  // numbers of points: cell * 8 + point
};

// Land cells at the water, by column and row.
class CoastCells {
  public:
    // Threads mark columns into separate lists, which are strung together in column order
    // afterwards, so the numbers of cells don't depend on timing. The extra entry of firstOfColumn
    // lets column c end where c + 1 begins, even for the last.
    explicit CoastCells(const ConnectionGrid& grid) : grid(grid), firstOfColumn(grid.Columns() + 1) {
        std::vector<std::vector<CoastCell>> columns(grid.Columns());
        std::atomic<size_t> done = 0;
        ParallelFor(0, columns.size(), 64, [&](size_t first, size_t end) {
            ShowLoadingPercent("Building connection maps %d%%", done.fetch_add(end - first), columns.size());
            for (size_t column = first; column < end; column++) columns[column] = Mark(int(column));
        });
        for (size_t column = 0; column < columns.size(); column++) {
            firstOfColumn[column] = int(cells.size());
            cells.insert(cells.end(), columns[column].begin(), columns[column].end());
        }
        firstOfColumn.back() = int(cells.size());
    }

    // Wraps by adding the size once, enough for neighbours at -1. The binary search needs each
    // column sorted by row, which Mark ensures by taking bits from the lowest up.
    int Find(int column, int row) const {  // -1 when it isn't one
        column = (column + grid.Columns()) % grid.Columns();
        row = (row + grid.Rows()) % grid.Rows();
        auto first = cells.begin() + firstOfColumn[column], end = cells.begin() + firstOfColumn[column + 1];
        auto found = std::ranges::lower_bound(first, end, row, {}, &CoastCell::row);
        return found != end && found->row == row ? int(found - cells.begin()) : -1;
    }

    std::vector<CoastCell> cells;

  private:
    bool IsWater(int column, int row) const {
        return grid.IsWater((column + grid.Columns()) % grid.Columns(), (row + grid.Rows()) % grid.Rows());
    }

    std::vector<CoastCell> Mark(int column) const {
        std::vector<CoastCell> marked;
        int words = grid.WordsPerColumn(), rows = grid.Rows(), columns = grid.Columns();
        const uint64_t* own = grid.Column(column);
        const uint64_t* west = grid.Column((column + columns - 1) % columns);
        const uint64_t* east = grid.Column((column + 1) % columns);
        for (int i = 0; i < words; i++) {
            // A set bit is water. After the shift, bit r tells of the row above r; the bit lost
            // between words is carried over, and row 0 looks at the last row, just as FindPoints
            // does through IsWater.
            uint64_t north = own[i] << 1 | (i > 0 ? own[i - 1] >> 63 : uint64_t(grid.IsWater(column, rows - 1)));
            uint64_t south = own[i] >> 1 | (i + 1 < words ? own[i + 1] << 63 : (own[0] & 1) << ((rows - 1) & 63));
            uint64_t atWater = ~own[i] & (west[i] | east[i] | north | south);
            if (rows < 64) atWater &= (uint64_t(1) << rows) - 1;
            for (; atWater; atWater &= atWater - 1) {
                CoastCell cell{column, i * 64 + std::countr_zero(atWater)};
                cell.points = FindPoints(cell.column, cell.row);
                if (cell.points) marked.push_back(cell);
            }
        }
        return marked;
    }

    // A corner takes part when both its sides and the diagonal cell are water, and it replaces the
    // middles of those sides. A lone land cell thus has four corners, 0x0F; a cell with water only
    // in the west has that side's middle, 0x10.
    uint8_t FindPoints(int column, int row) const {
        bool sides[4], corners[4];
        for (int k = 0; k < 4; k++) sides[k] = IsWater(column + SideOffsets[k][0], row + SideOffsets[k][1]);
        uint8_t points = 0;
        for (int k = 0; k < 4; k++) {
            corners[k] =
                sides[k] && sides[(k + 1) % 4] && IsWater(column + CornerOffsets[k][0], row + CornerOffsets[k][1]);
            points |= corners[k] << k;
        }
        for (int k = 0; k < 4; k++) points |= (sides[k] && !corners[(k + 3) % 4] && !corners[k]) << (4 + k);
        return points;
    }

    const ConnectionGrid& grid;
    std::vector<int> firstOfColumn;
};

// Where the coast may go on from a point, the likeliest first.
struct NextPoint {
    int column, row;  // of the cell, from the point's own
    int point;
};

// Everything is relative to side k, so one rule, turned, serves all four sides. For point 4 it
// offers points of the cell to the south-west, then corner 0 and the west side of the northern
// cell, by which a straight west coast goes on.
std::vector<NextPoint> ListNextPoints(int point) {
    std::vector<NextPoint> next;
    auto offer = [&](const int(&cell)[2], int corner, int side) {
        if (corner >= 0) next.push_back({cell[0], cell[1], corner % 4});
        if (side >= 0) next.push_back({cell[0], cell[1], 4 + side % 4});
    };
    constexpr int Own[2] = {0, 0};
    int k = point % 4;
    const auto &before = CornerOffsets[(k + 3) % 4], &after = CornerOffsets[(k + 1) % 4];
    if (point < 4) {
        offer(Own, -1, k);
        offer(Own, k + 1, k + 1);
        offer(before, -1, k);
        offer(before, k, k + 1);
        offer(after, k, k);
        offer(SideOffsets[(k + 2) % 4], k + 1, k + 1);
    } else {
        offer(before, -1, k);
        offer(before, k, k + 1);
        offer(SideOffsets[(k + 1) % 4], k, k);
    }
    return next;
}

// Joins the points in pairs; gives the numbers of both.
std::vector<std::array<int, 2>> LinkPoints(CoastCells& coast) {
    std::array<std::vector<NextPoint>, PointsPerCell> nextPoints;
    for (int point = 0; point < PointsPerCell; point++) nextPoints[point] = ListNextPoints(point);

    std::vector<std::array<int, 2>> pairs;
    for (size_t index = 0; index < coast.cells.size(); index++) {
        ShowLoadingPercent("creating segments %d%%", index, coast.cells.size());
        CoastCell& cell = coast.cells[index];
        for (int point = 0; point < PointsPerCell; point++) {
            int from = int(index) * PointsPerCell + point;
            if (!(cell.points >> point & 1)) continue;
            // Take two land cells side by side: corner 0 of the western one links to corner 1 of
            // the eastern, that to its corner 2, that to corner 3 of the western, and that to
            // corner 0 again. With two links at most for each point, lines can't branch.
            for (const NextPoint& next : nextPoints[point]) {
                if (cell.linkCounts[point] == 2) break;
                int otherIndex = coast.Find(cell.column + next.column, cell.row + next.row);
                if (otherIndex < 0) continue;
                CoastCell& other = coast.cells[otherIndex];
                uint8_t& otherCount = other.linkCounts[next.point];
                if (!(other.points >> next.point & 1) || otherCount == 2) continue;
                // The other point may have made this very link already; a second one would fill
                // both places with the same neighbour and leave the line unable to go on.
                if (otherCount == 1 && other.links[next.point][0] == from) continue;
                int to = otherIndex * PointsPerCell + next.point;
                cell.links[point][cell.linkCounts[point]++] = to;
                other.links[next.point][otherCount++] = from;
                pairs.push_back({from, to});
            }
        }
    }
    return pairs;
}

}  // namespace

CoastList BuildConnectionMaps(ConnectionGrid& grid) {
    grid.Clean();
    CoastCells coast(grid);
    std::vector<std::array<int, 2>> pairs = LinkPoints(coast);

    CoastList segments(pairs.size());
    float columns = static_cast<float>(grid.Columns()), rows = static_cast<float>(grid.Rows());
    ParallelFor(0, pairs.size(), 1024, [&](size_t first, size_t end) {
        for (size_t i = first; i < end; i++) {
            auto [from, to] = pairs[i];
            const CoastCell *a = &coast.cells[from / PointsPerCell], *b = &coast.cells[to / PointsPerCell];
            Vec2 atA = PointOffset(from % PointsPerCell), atB = PointOffset(to % PointsPerCell);
            // Land lies on the right of the segment, as the map shows it.
            auto step = [](int difference, int size) {
                // Linked cells are at most one column and row apart, so a larger difference means
                // that the link crosses the grid's edge: from column 99 of 100 to column 0 is -99,
                // which becomes 1.
                return float(difference > 1 ? difference - size : difference < -1 ? difference + size : difference);
            };
            Vec2 way =
                Vec2{step(b->column - a->column, grid.Columns()), step(b->row - a->row, grid.Rows())} + atB - atA;
            // Both offsets point towards the water, and so does their sum. On a north shore it is
            // (0, -1): a way of (1, 0) gives 1 and stays, (-1, 0) gives -1 and has its ends
            // swapped.
            Vec2 outwards = atA + atB;
            if (outwards.x * way.y - outwards.y * way.x < 0) {
                std::swap(a, b);
                std::swap(atA, atB);
            }
            // Two segments that meet work out the place from the same cell and offset, so x and y
            // agree exactly, as JoinSegments needs. An east corner in column 99 of 100 comes to x
            // = 1 and becomes 0; the south edge is pulled half a row inwards.
            auto place = [&](const CoastCell& cell, Vec2 offset, auto&& set) {
                float x = (cell.column + 0.5f + offset.x) / columns, y = (cell.row + 0.5f + offset.y) / rows;
                float length = std::hypot(offset.x, offset.y);
                set(x >= 1 ? x - 1 : x, y >= 1 ? 1 - 0.5f / rows : y, offset.x / length, offset.y / length);
            };
            ExtendedArc& arc = segments[i].arc;
            place(*a, atA, [&](float x, float y, float hx, float hy) { arc.SetStartWithHeading(x, y, hx, hy); });
            place(*b, atB, [&](float x, float y, float hx, float hy) { arc.SetEndWithHeading(x, y, hx, hy); });
        }
    });
    return segments;
}

// ---- Outlines ----

namespace {

struct PlaceHash {
    size_t operator()(const Vec3& v) const {
        auto bits = [](float f) { return uint64_t(std::bit_cast<uint32_t>(f + 0.0f)); };  // minus zero is zero
        return (bits(v.x) * 0x9E3779B97F4A7C15u) ^ (bits(v.y) * 0xC2B2AE3D27D4EB4Fu) ^
               (bits(v.z) * 0x165667B19E3779F9u);
    }
};

// An outline in order: number of the segment * 2, plus 1 when it is turned round.
using Chain = std::vector<int>;

// Grows each outline backwards, looking where a segment starts for an unused one to put before it,
// and reverses the chain at the end. With segment 0 from B to C, 1 from A to B and 2 from A to D,
// the walk finds links 0, 2, 5; reversed, they lead from D over A and B to C. Places are matched
// without tolerance.
std::vector<Chain> JoinSegments(const CoastList& segments) {
    std::unordered_map<Vec3, int, PlaceHash> places;
    std::vector<std::vector<int>> endsAt;  // segment * 2 + 1 for its start, + 0 for its end
    std::vector<int> startPlace(segments.size());
    auto placeOf = [&](const Vec3& point) {
        auto [found, isNew] = places.try_emplace(point, int(places.size()));
        if (isNew) endsAt.emplace_back();
        return found->second;
    };
    places.reserve(segments.size());
    for (size_t i = 0; i < segments.size(); i++) {
        startPlace[i] = placeOf(segments[i].arc.start);
        endsAt[startPlace[i]].push_back(int(i) * 2 + 1);
        endsAt[placeOf(segments[i].arc.end)].push_back(int(i) * 2);
    }
    auto otherPlace = [&](int link) {  // where a segment that joins the head this way round begins
        return link % 2 == 0 ? startPlace[link / 2] : places.at(segments[link / 2].arc.end);
    };

    std::vector<Chain> chains;
    std::vector<bool> used(segments.size());
    size_t placed = 0;
    for (size_t i = 0; i < segments.size(); i++) {
        if (used[i]) continue;
        ShowLoadingPercent("Separating segments %d%%", placed, segments.size());
        Chain chain;
        for (int link = int(i) * 2; link >= 0;) {
            used[link / 2] = true;
            chain.push_back(link);
            int head = otherPlace(link);
            link = -1;
            for (int candidate : endsAt[head])  // one that needn't be turned round comes first
                if (!used[candidate / 2] && (link < 0 || candidate % 2 < link % 2)) link = candidate;
        }
        placed += chain.size();
        std::ranges::reverse(chain);
        chains.push_back(std::move(chain));
    }
    return chains;
}

// An outline whose segments come from the pool and go back there.
class Outline {
  public:
    template <class Segments>
    explicit Outline(const Segments& segments) {
        CoastSegment** end = &polygon.head;
        for (const CoastSegment& segment : segments) {
            CoastSegment* copy = NewCoastSegment();
            *copy = segment;
            copy->next = nullptr;
            *end = copy;
            end = &copy->next;
        }
        polygon.UpdateClosure();
        polygon.ComputeCorners();
    }
    // Also serves outlines that are given up halfway, as by the area test.
    ~Outline() {
        while (CoastSegment* segment = polygon.head) {
            polygon.head = segment->next;
            FreeCoastSegment(segment);
        }
    }
    // A copy would hold the same segments and return them to the pool twice.
    Outline(const Outline&) = delete;
    Outline& operator=(const Outline&) = delete;

    // Gives copies, with next cleared because it points to segments that go back to the pool. An
    // open outline of one segment gets both marks on it.
    CoastList TakeSegments() const {
        CoastList list;
        for (const CoastSegment* segment = polygon.head; segment; segment = segment->next) {
            list.push_back(*segment);
            list.back().next = nullptr;
        }
        if (!list.empty() && !polygon.closing) list.front().chainStart = list.back().chainEnd = true;
        return list;
    }

    ArcPolygon polygon;
};

CoastList Concatenate(const std::vector<CoastList>& outlines) {
    CoastList all;
    for (const CoastList& outline : outlines) all.insert(all.end(), outline.begin(), outline.end());
    return all;
}

// The outline must not be empty. A ring's last end is its first point, so only an open outline has
// its end added.
BorderLine MakeBorderLine(const CoastList& outline) {
    BorderLine line;
    // Shifts x by whole turns to within half a turn of the previous point: after 0.98, 0.01
    // becomes 1.01.
    auto add = [&](const Vec3& vector) {
        const GlobePoint place(vector);
        int32_t cell = 0;
        if (CurrentMap) CurrentMap->SampleRaster(place.mapX, place.mapY, WaterLayer, cell);
        // Beyond the date line it goes on in one piece.
        const float x = place.mapX - (line.Points.empty() ? 0 : std::round(place.mapX - line.Points.back().point.x));
        line.Points.push_back({{x, place.mapY}, {}, {}, DecodeCellTerrainClass(cell) == TerrainWater});
    };
    for (const CoastSegment& segment : outline) add(segment.arc.start);
    line.Closed = !outline.back().chainEnd;
    if (!line.Closed) add(outline.back().arc.end);
    line.RemoveCollinearPoints();
    return line;
}

}  // namespace

CoastList SeparateAndSmoothSegments(const CoastList& segments, const SmoothingRules& rules, BorderSet* lineSet) {
    std::vector<Chain> chains = JoinSegments(segments);

    // The defaults give about 0.000087 and 0.000126. A divisor of 0 gives 0, which skips
    // simplifying; the area test then still drops outlines that enclose nothing, unless keepAll is
    // set.
    float minCost = rules.minCostDivisor > 0 ? Pi / rules.minCostDivisor : 0;
    float minArea = rules.minAreaDivisor > 0 ? Pi / rules.minAreaDivisor : 0;
    std::vector<CoastList> outlines(chains.size());
    std::atomic<size_t> done = 0;
    // Each chain writes only to its own slot, so the outlines need no lock and keep their order.
    ParallelFor(0, chains.size(), 16, [&](size_t first, size_t end) {
        ShowLoadingPercent("Smoothing segments %d%%", done.fetch_add(end - first), chains.size());
        for (size_t i = first; i < end; i++) {
            CoastList joined;
            for (int link : chains[i]) {
                joined.push_back(segments[link / 2]);
                if (link % 2) joined.back().Reverse();
            }
            Outline outline(joined);
            if (minCost > 0) outline.polygon.Simplify(minCost);
            if (!rules.keepAll) {
                // The sign only tells the direction, hence the absolute value. The slot of a
                // dropped outline stays empty and adds nothing below.
                if (std::fabs(outline.polygon.SignedArea()) <= minArea) continue;
                outline.polygon.MarkConvexCorners(false, rules.landLayer);
            }
            outlines[i] = outline.TakeSegments();
        }
    });
    // On one thread, since all outlines append to the same set.
    for (const CoastList& outline : outlines)
        if (lineSet && !outline.empty()) lineSet->Lines.push_back(MakeBorderLine(outline));
    return Concatenate(outlines);
}

// As the map shows it; the headings point to the water.
static bool HasLandOnRight(const ExtendedArc& arc) {
    // The remainder takes the short way across the date line: from 3.1 to -3.1 is about 0.08, not
    // -6.2. A heading of (0, -1) with an arc running east then gives a positive product: land on
    // the right.
    float east = std::remainder(arc.endPosition.longitude - arc.startPosition.longitude, 2 * Pi);
    float south = arc.endPosition.latitude - arc.startPosition.latitude;
    return arc.startHeading.x * south - arc.startHeading.y * east > 0;
}

CoastList SmoothSvgSegments(const std::vector<std::vector<ExtendedArc>>& drawn, bool landLayer) {
    std::vector<CoastList> outlines;
    for (const std::vector<ExtendedArc>& arcs : drawn) {
        ShowLoadingPercent("Smoothing segments %d%%", outlines.size(), drawn.size());
        if (arcs.empty()) continue;
        CoastList segments(arcs.size());
        for (size_t i = 0; i < arcs.size(); i++) segments[i].arc = arcs[i];
        Outline outline(segments);
        // The first arc decides for the whole outline. The constructor computed the corners for
        // the old direction, so they are computed anew before marking.
        if (!HasLandOnRight(segments.front().arc)) {
            outline.polygon.Reverse();
            outline.polygon.ComputeCorners();
        }
        outline.polygon.MarkConvexCorners(false, landLayer);
        outlines.push_back(outline.TakeSegments());
    }
    return Concatenate(outlines);
}
