/*
 * Turns a map of regions into a graph of ways over land that knows which borders each way crosses.
 * Outlines are first cut into numbered pieces, then nodes are gathered at the corners of coasts
 * and borders, and last each pair of nodes is joined where the great circle between them stays
 * clear of the coast. The steps share the maker's members and must run in this order: border
 * corners need `points` and `pieces`, and ways need `corners`, `made.borders` and `borderIndex`.
 */
#include "nav/territory_graph.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>

#include "core/threads/parallel.h"
#include "nav/graph_nodes.h"
#include "nav/plane.h"
#include "nav/territory_making.h"
#include "state/map/raster.h"

namespace {

constexpr float BorderTolerance = 0.15f * Pi / 180;
constexpr float LongestBorder = 3 * Pi / 180;  // a parallel is no great circle
// Two lines within this angle of a straight one make no corner.
constexpr float LeastTurn = 1 * Pi / 180;

// A piece of border, from the point with the lower number to the other.
struct BorderPiece {
    int from, to;
    int right = NoRegion, left = NoRegion;  // as the map shows it
};

struct Corner {
    Vec3 node;
    Vec3 point;
    Vec3 before, after;  // where the two lines at the corner lead to
    CPOwnerRecord record;
    std::array<int, 2> closed{-1, -1};  // the regions inside; who may enter them needn't go round the corner
};

class TerritoryGraphMaker {
  public:
    TerritoryGraphMaker(const CPGraph& land, const EncodedMapRaster& raster, const std::vector<uint8_t>& regions)
        : land(land), raster(raster), regions(regions) {}

    ConditionalGraph Make(int regionCount) {
        CollectBorders(regionCount);
        AddCoastCorners();
        AddBorderCorners();
        JoinNodes();
        // Moves the result out, so a maker serves for one call.
        return std::move(made);
    }

  private:
    int32_t CellAt(const Vec3& point) const {
        GlobePoint place(point);
        return raster.SampleAt(place.mapX, place.mapY);
    }
    bool IsOnLand(const Vec3& point) const { return DecodeCellTerrainClass(CellAt(point)) == TerrainLand; }
    int RegionAt(const Vec3& point) const {
        GlobePoint place(point);
        RasterCell cell = MapToCell(place.mapX, place.mapY, land.rasterWidth);
        return regions[size_t(cell.row) * land.rasterWidth + cell.column];
    }

    // ---- Borders ----

    int PointNumber(PlanePoint place) {
        // The mask wraps x around the globe, so a point on the date line gets one number from both
        // sides. A number is also the index into `points`, which is why both grow together.
        auto [found, isNew] = numbers.try_emplace({place.y, place.x & (PlaneWidth - 1)}, int(points.size()));
        if (isNew) {
            Vec2 onMap = FromPlane(place);
            points.push_back(MapCoordsToVector(onMap.x, onMap.y));
        }
        return found->second;
    }

    void CollectBorders(int regionCount) {
        std::vector<TerritoryOutline> outlines = TraceTerritories(regions, land.rasterWidth, regionCount,
                                                                  BorderTolerance * float(land.rasterWidth) / (2 * Pi));
        std::map<std::pair<int, int>, BorderPiece> sides;
        for (int region = 0; region < regionCount; region++)
            for (const std::vector<Vec2>& ring : outlines[region].rings)
                for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
                    // A side that spans 10 degrees gives int(3.33) + 1 = 4 parts of 2.5 degrees
                    // each.
                    PlanePoint a = ToPlane(ring[last]), b = ToPlane(ring[i]);
                    // Both neighbours cut a long side at the same places.
                    int parts =
                        int(std::hypot(double(b.x) - a.x, double(b.y) - a.y) * 2 * Pi / PlaneWidth / LongestBorder) + 1;
                    int from = PointNumber(a);
                    bool turned = from > PointNumber(b);
                    // Division rounds, so cuts counted from opposite ends could differ by a unit
                    // and the neighbours' pieces would no longer match. Both therefore count from
                    // the end with the lower number; a turned side of 4 parts takes the steps 3,
                    // 2, 1, 0.
                    if (turned) std::swap(a, b);
                    for (int part = 1; part <= parts; part++) {
                        int step = turned ? parts - part : part;
                        int to = PointNumber({int32_t(a.x + (int64_t(b.x) - a.x) * step / parts),
                                              int32_t(a.y + (int64_t(b.y) - a.y) * step / parts)});
                        if (from == to) continue;
                        // `low` and `high` refer to `from` and `to` themselves, so `from` may only
                        // move on after their last use.
                        auto [low, high] = std::minmax(from, to);
                        // Rings run with their region on the right. If region 2 goes from point 4
                        // to 9 and region 5 from 9 to 4, both find the piece {4, 9}, and it ends
                        // up with right = 2 and left = 5.
                        BorderPiece& piece = sides.try_emplace({low, high}, BorderPiece{low, high}).first->second;
                        (from < to ? piece.right : piece.left) = region;
                        from = to;
                    }
                }
        made.adjacency.assign(MaxRegionRows, {});
        std::map<std::pair<int, int>, float> common;  // length on land
        for (auto& [key, piece] : sides) {
            // A region that has both sides, as where an area around the whole globe is cut open,
            // has no border there.
            if (piece.left == piece.right) continue;
            float onLand = LengthOnLand(points[piece.from], points[piece.to]);
            if (onLand == 0) continue;
            // `pieces`, `made.borders` and the segments of `borderIndex` share their numbering;
            // FindWay looks up a crossed segment's regions by it, so nothing may be added to or
            // left out of just one of them.
            pieces.push_back(piece);
            // The lower region comes first, so that equal borders compare equal whichever side was
            // traced first.
            auto [low, high] = std::minmax(piece.left, piece.right);
            made.borders.push_back({points[piece.from], points[piece.to], {int16_t(low), int16_t(high)}});
            if (piece.left != NoRegion && piece.right != NoRegion)
                common[std::minmax(piece.left, piece.right)] += onLand;
        }
        // Regions touch only if their common border on land is at least two cells long, measured
        // at the equator; a mere meeting at a corner is not enough.
        float least = 2 * 2 * Pi / land.rasterWidth;
        for (auto& [pair, length] : common)
            if (length >= least) made.adjacency[pair.first][pair.second] = made.adjacency[pair.second][pair.first] = 1;
        std::vector<GridSegment> segments(made.borders.size());
        for (size_t i = 0; i < segments.size(); i++) segments[i].arc.Set(made.borders[i].start, made.borders[i].end);
        borderIndex = SegmentGrid(std::move(segments));
    }

    // Samples the arc at both ends and at steps of at most half a cell, and returns the share of
    // its length that hit land. With 3 steps there are 4 samples; if 2 are on land, half the
    // length counts. The result is exactly 0 when no sample hits.
    float LengthOnLand(const Vec3& from, const Vec3& to) const {
        GreatCircleArc arc(from, to);
        int steps = int(arc.angle * land.rasterWidth / Pi) + 1, onLand = 0;  // half a cell each
        for (int i = 0; i <= steps; i++) onLand += IsOnLand(arc.PointAt(float(i) / steps));
        return arc.angle * onLand / (steps + 1);
    }

    // ---- Nodes ----

    void AddCoastCorners() {
        const std::vector<GridSegment>& coast = land.coast.Segments();
        auto order = [](const Vec3& v) { return std::tuple(v.x, v.y, v.z); };
        std::map<std::tuple<float, float, float>, Vec3> startByEnd;
        // Finds the segment that leads to a corner by its exact coordinates, so segments that
        // follow one another must share the very same floats.
        for (const GridSegment& segment : coast) startByEnd[order(segment.arc.end)] = segment.arc.start;
        for (const Vec3& node : land.nodes) {
            auto distance = [&](const GridSegment& segment) { return -DotVec3(segment.arc.start, node); };
            // The nearest start of a coast segment is taken as the node's corner: the largest dot
            // product means the smallest angle.
            const GreatCircleArc& arc = std::ranges::min_element(coast, {}, distance)->arc;
            auto before = startByEnd.find(order(arc.start));
            int region = RegionAt(node);
            // `closed` stays at -1 here: a coast is in everyone's way, whatever regions they may
            // enter.
            corners.push_back({node,
                               arc.start,
                               before == startByEnd.end() ? arc.start : before->second,
                               arc.end,
                               {int16_t(region == NoRegion ? -1 : region)}});
        }
    }

    // Where two lines of border meet at an angle, a node stands on its outer side. It counts while both part owners.
    void AddBorderCorners() {
        struct Line {
            float direction;
            Vec3 towards;
            int end;
            int next, last;  // the regions beside it, as the directions grow and shrink
        };
        std::vector<std::vector<Line>> lines(points.size());
        for (size_t i = 0; i < pieces.size(); i++)
            for (bool back : {false, true}) {
                // Each piece leaves from both of its ends, and seen from the other end its two
                // regions change places.
                const BorderPiece& piece = pieces[i];
                int from = back ? piece.to : piece.from, to = back ? piece.from : piece.to;
                const Vec3& point = points[from];
                Vec3 east = PerpendicularAxis({0, 0, 1}, point), north = CrossVec3(point, east);
                Vec3 towards = GreatCircleArc(point, points[to]).GetTangent();
                lines[from].push_back({std::atan2(DotVec3(towards, north), DotVec3(towards, east)), towards, to,
                                       back ? piece.left : piece.right, back ? piece.right : piece.left});
            }
        for (size_t at = 0; at < points.size(); at++) {
            std::vector<Line>& around = lines[at];
            // The sorting makes neighbours in the list neighbours around the point, on which the
            // choice of regions below relies.
            std::ranges::sort(around, {}, &Line::direction);
            for (size_t i = 0; i < around.size(); i++)
                for (size_t j = i + 1; j < around.size(); j++) {
                    float angle = around[j].direction - around[i].direction;
                    if (std::fabs(angle - Pi) < LeastTurn) continue;
                    // Points away from the smaller angle between the lines: with one going east
                    // and one north, the node stands to the south-west.
                    Vec3 outwards = NormalizeVec3((around[i].towards + around[j].towards) * -1);
                    Vec3 node = NormalizeVec3(points[at] + outwards * NodeDistance);
                    // Corners count only where the node is on land and no coast parts it from its
                    // point.
                    if (!IsOnLand(node) || land.coast.FindCrossing(GreatCircleArc(points[at], node))) continue;
                    // Puts the lines in such an order that growing directions lead from `first` to
                    // `second` through the smaller angle. Lines at 10 and 60 degrees keep their
                    // order; at 10 and 350 they swap, as the short way runs from 350 through 0 to
                    // 10.
                    const Line &first = angle < Pi ? around[i] : around[j],
                               &second = angle < Pi ? around[j] : around[i];
                    // Other lines may meet the corner from outside.
                    float middle = std::atan2(std::sin(first.direction) + std::sin(second.direction),
                                              std::cos(first.direction) + std::cos(second.direction)) +
                                   Pi;
                    // Brings the angle back into the range of atan2, in which the lines are
                    // sorted.
                    if (middle > Pi) middle -= 2 * Pi;
                    auto after = std::ranges::upper_bound(around, middle, {}, &Line::direction);
                    // The node lies in the region after the last line at or before its direction.
                    // For lines at 10 and 60 degrees it stands at 215, that is -145; no line comes
                    // before that, so the search wraps to the one at 60.
                    int region = (after == around.begin() ? around.back() : after[-1]).next;
                    corners.push_back({node,
                                       points[at],
                                       points[first.end],
                                       points[second.end],
                                       {int16_t(region), int16_t(first.next), int16_t(first.last), int16_t(second.next),
                                        int16_t(second.last)},
                                       {first.next, second.last}});
                }
        }
    }

    // ---- Ways ----

    // A shortest way only turns at a corner whose lines both lie on one side of it.
    static bool Touches(const GreatCircleArc& way, const Corner& corner) {
        float before = DotVec3(way.normal, corner.before), after = DotVec3(way.normal, corner.after);
        // The way runs through the node, not through the corner itself, so a line's end this close
        // to its plane counts as lying on either side.
        constexpr float Slack = 2 * NodeDistance;
        return !((before > Slack && after < -Slack) || (before < -Slack && after > Slack));
    }

    struct Way {
        CPEdge edge;
        std::vector<int16_t> regions;
    };

    std::optional<Way> FindWay(int from, int to) const {
        GreatCircleArc arc(corners[from].node, corners[to].node);
        // The cheap tests come first, as this runs for every pair of corners; nodes in the same
        // place give no way.
        if (arc.angle == 0 || !Touches(arc, corners[from]) || !Touches(arc, corners[to])) return {};
        if (land.coast.FindCrossing(arc)) return {};
        Way way{{to, arc.angle}, {}};
        auto isClosed = [&](int region) {
            return std::ranges::count(corners[from].closed, region) || std::ranges::count(corners[to].closed, region);
        };
        // The callback does two jobs: true ends the search and discards the way, while false goes
        // on, so that all borders crossed are collected. A border of a region inside either corner
        // makes the way useless, because whoever may enter that region has no need to turn there.
        const GridSegment* useless = borderIndex.FindCrossing(arc, [&](size_t border) {
            auto [a, b] = made.borders[border].regions;
            if (isClosed(a) || isClosed(b)) return true;
            // Regions are stored flat, two for each border, and each pair once: crossing 2|5, 5|7
            // and 2|5 again gives 2, 5, 5, 7.
            for (size_t i = 0; i < way.regions.size(); i += 2)
                if (way.regions[i] == a && way.regions[i + 1] == b) return false;
            way.regions.push_back(a);
            way.regions.push_back(b);
            return false;
        });
        if (useless) return {};
        return way;
    }

    void JoinNodes() {
        int count = int(corners.size());
        std::vector<std::vector<Way>> following(count), all(count);
        // Each task writes only to the lists of its own nodes and reads members that no longer
        // change, so no lock is needed.
        ParallelFor(0, corners.size(), 8, [&](size_t first, size_t end) {
            for (int from = int(first); from < int(end); from++)
                for (int to = from + 1; to < count; to++)
                    if (std::optional<Way> way = FindWay(from, to)) following[from].push_back(std::move(*way));
        });
        for (int from = 0; from < count; from++)
            for (Way& way : following[from]) {
                // Ways were sought only towards higher numbers; the way back has the same length
                // and borders.
                Way back = way;
                back.edge.target = from;
                all[way.edge.target].push_back(std::move(back));
            }
        for (int from = 0; from < count; from++) {
            made.nodes.push_back(corners[from].node);
            made.ownerRecords.push_back(corners[from].record);
            // The edges of node n run from firstEdge[n] up to firstEdge[n + 1], which is why one
            // more entry follows the loop. Ways 0-1 and 1-2 among three nodes give 0, 1, 3, 4.
            made.firstEdge.push_back(int(made.edges.size()));
            // Lower targets come before higher ones, so each node's edges are sorted by target.
            for (auto* part : {&all[from], &following[from]})
                for (const Way& way : *part) {
                    CPEdge edge = way.edge;
                    edge.firstRegion = int32_t(made.edgeRegions.size());
                    // Counts single regions, not pairs: a way over two different borders has 4.
                    edge.regionCount = int32_t(way.regions.size());
                    made.edgeRegions.insert(made.edgeRegions.end(), way.regions.begin(), way.regions.end());
                    made.edges.push_back(edge);
                }
        }
        made.firstEdge.push_back(int(made.edges.size()));
    }

    // Enough for any region number, since `regions` holds bytes.
    static constexpr int MaxRegionRows = 256;
    // The three inputs are only referred to and must outlive the maker.
    const CPGraph& land;
    const EncodedMapRaster& raster;
    const std::vector<uint8_t>& regions;
    std::map<std::pair<int32_t, int32_t>, int> numbers;
    std::vector<Vec3> points;
    std::vector<BorderPiece> pieces;
    SegmentGrid borderIndex;
    std::vector<Corner> corners;
    ConditionalGraph made;
};

}  // namespace

ConditionalGraph MakeConditionalGraph(const CPGraph& land, const EncodedMapRaster& raster,
                                      const std::vector<uint8_t>& regions, int regionCount) {
    return TerritoryGraphMaker(land, raster, regions).Make(regionCount);
}
