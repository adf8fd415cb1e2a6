/*
 * Finds lines along the middle of a territory and lays the letters of its name on them. When a
 * set's label is dirty, its outer outline is cut into points, whose Voronoi diagram gives a
 * skeleton of places inside the territory. The longest way through each connected piece of it is
 * smoothed and kept in the set as a path. Each call of LayoutRegionLabel then fits the name to the
 * kept paths. Outline and skeleton are reckoned in whole-map units of 1/65536 of the width, paths
 * in map widths.
 */
#include "render/region_labels.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <queue>

#include <allegro5/allegro_font.h>

#include "core/text/text.h"
#include "graph/fonts.h"
#include "nav/border_edges.h"
#include "nav/border_set.h"
#include "nav/voronoi.h"

namespace {

// Vertical coordinates are multiplied by half of this, as the map is half as high as it is wide.
// So a unit is equally long in both directions, and distances and angles come out right.
constexpr float Scale = 65536;        // whole units in the map's width
constexpr float SampleSpacing = 500;  // units
constexpr float ShortestPath = 300;   // units between its ends
constexpr float SmoothingSigma = 5;   // samples
constexpr int SmoothingRadius = 20;   // samples
constexpr int NameSize = 10;          // of the font whose proportions count

// The order by both ends lets equal segments be sorted together and dropped.
struct Segment {
    PlanePoint a, b;
    friend auto operator<=>(const Segment&, const Segment&) = default;
};

// ---- The outline ----

void AppendSegments(std::vector<Segment>& segments, const BorderLine& edges,
                    const bool (&ofSet)[EdgeMark::MaxLine + 1]) {
    std::vector<uint8_t> shared(edges.Edges.size());  // a bit for each support pair
    for (uint32_t code : edges.Marks) {
        EdgeMark mark = UnpackEdgeMark(code);
        // Flags a side whose neighbour across the border belongs to the same set, so that it is
        // left out of the outline below. The vertex is checked first, as it indexes the list.
        if (mark.vertex < shared.size() && ofSet[mark.line]) shared[mark.vertex] |= uint8_t(1 << mark.pair);
    }
    auto place = [](Vec2 point) {
        // Rounding to whole units makes corners that differ by a hair the same point. The map
        // point 0.25, 0.5 becomes 16384, 16384.
        return PlanePoint{int32_t(std::lround(point.x * Scale)), int32_t(std::lround(point.y * Scale / 2))};
    };
    // The three records of a triangle say the same.
    for (size_t i = 0; i < edges.Edges.size(); i += 3)
        for (int pair = 0; pair < 6; pair++) {
            // Each corner has two support points: pairs 0 and 1 belong to the first corner, 2 and
            // 3 to the second, 4 and 5 to the third.
            Vec2 corner = edges.Edges[i].corners[pair / 2];
            // Corners that count carry 10 on top of their x, which is taken off again below: 10.25
            // stands for 0.25. An x under 5 means that there is nothing to add.
            if (corner.x < 5 || shared[i] >> pair & 1) continue;
            PlanePoint a = place({corner.x - 10, corner.y}), b = place(edges.Edges[i].support[pair]);
            // The smaller end goes first, so that a side met in both directions gives one segment.
            // Sides that shrink to a point in rounding are dropped.
            if (a != b) segments.push_back({std::min(a, b), std::max(a, b)});
        }
}

// The outer outline of a set, without the borders between its own lines. The list with fewer edges will do.
std::vector<Segment> SampleOutlineSegments(const BorderSet& set) {
    bool ofSet[EdgeMark::MaxLine + 1] = {};
    size_t edges[2] = {};
    for (const BorderLine& line : set.Lines) {
        // The check keeps the write within the array, which is indexed by the line numbers that a
        // mark can hold.
        if (line.Number >= 0 && line.Number <= int(EdgeMark::MaxLine)) ofSet[line.Number] = true;
        for (int list : {0, 1})
            for (const BorderLine& part : line.EdgeLines[list]) edges[list] += part.Edges.size();
    }
    // The second list is taken only if it has edges and fewer than the first: 900 and 300 choose
    // it, 300 and 0 don't.
    int list = edges[1] > 0 && edges[1] < edges[0];
    std::vector<Segment> segments;
    for (const BorderLine& line : set.Lines)
        for (const BorderLine& part : line.EdgeLines[list]) AppendSegments(segments, part, ofSet);
    std::ranges::sort(segments);
    segments.erase(std::unique(segments.begin(), segments.end()), segments.end());
    return segments;
}

// Turns the outline into the sites of the Voronoi diagram. Long sides get points in between, as
// their two ends alone would not hold the skeleton in the middle.
std::vector<PlanePoint> SamplePoints(const std::vector<Segment>& segments) {
    std::vector<PlanePoint> points;
    for (auto [a, b] : segments) {
        points.push_back(a);
        points.push_back(b);
        double dx = double(b.x) - a.x, dy = double(b.y) - a.y, length = std::hypot(dx, dy);
        // A side of 1200 units gets two points, at 400 and 800. No gap is left wider than the
        // spacing, apart from rounding.
        int between = length > SampleSpacing ? int(length / SampleSpacing) : 0;
        for (int i = 1; i <= between; i++)
            points.push_back({int32_t(std::lround(a.x + dx * i / (between + 1))),
                              int32_t(std::lround(a.y + dy * i / (between + 1)))});
    }
    // Neighbouring segments share their ends, so most of the outline's corners would otherwise be
    // listed more than once.
    std::ranges::sort(points);
    points.erase(std::unique(points.begin(), points.end()), points.end());
    return points;
}

// Items in the squares of a grid that they touch.
template <class Item>
class Squares {
  public:
    static constexpr int Size = 512;  // units

    // The grid covers the bounding box of the outline, which must not be empty, or the limits
    // would keep their starting values. FindLabelPaths sees to that by giving up on fewer than
    // three segments.
    explicit Squares(const std::vector<Segment>& outline) {
        for (auto [a, b] : outline) {
            left = std::min({left, a.x, b.x});
            right = std::max({right, a.x, b.x});
            top = std::min({top, a.y, b.y});
            bottom = std::max({bottom, a.y, b.y});
        }
        // The extra column holds the right edge itself: a width of 1024 needs the columns 0, 1 and
        // 2.
        columns = (right - left) / Size + 1;
        squares.resize(size_t(columns) * size_t((bottom - top) / Size + 1));
    }
    // The item is copied into each square that its bounding rectangle touches, so a search over
    // several squares may test it more than once. For a yes or no that does no harm.
    void Add(const Item& item, Vec2 low, Vec2 high) {
        Visit(low, high, [&](std::vector<Item>& square) {
            square.push_back(item);
            return false;
        });
    }
    // Calls test(item) near a rectangle until one gives true; says whether one did.
    template <class Test>
    bool Any(Vec2 low, Vec2 high, Test&& test) {
        return Visit(low, high, [&](std::vector<Item>& square) { return std::ranges::any_of(square, test); });
    }

  private:
    template <class Visitor>
    bool Visit(Vec2 low, Vec2 high, Visitor&& visitor) {
        auto square = [](float value, int32_t first, int32_t last) {
            // Clamping puts whatever lies beyond the box into the squares at its edge, so the
            // index stays in range and such items can still be found there. With the first value
            // at 1000, 1600 falls into square 1.
            return int(std::clamp(value, float(first), float(last)) - float(first)) / Size;
        };
        for (int row = square(low.y, top, bottom); row <= square(high.y, top, bottom); row++)
            for (int column = square(low.x, left, right); column <= square(high.x, left, right); column++)
                if (visitor(squares[size_t(row) * columns + column])) return true;
        return false;
    }

    // The limits start the wrong way round, so that the first segment sets all four. The vertical
    // ones copy the horizontal ones and must be declared after them.
    int32_t left = std::numeric_limits<int32_t>::max(), right = std::numeric_limits<int32_t>::min();
    int32_t top = left, bottom = right;
    int columns = 0;
    std::vector<std::vector<Item>> squares;
};

Vec2 Lowest(Vec2 a, Vec2 b) { return {std::min(a.x, b.x), std::min(a.y, b.y)}; }
Vec2 Highest(Vec2 a, Vec2 b) { return {std::max(a.x, b.x), std::max(a.y, b.y)}; }
Vec2 ToVec2(PlanePoint point) { return {float(point.x), float(point.y)}; }

// Answers what lies within a territory, and which ways cross its outline.
class Territory {
  public:
    // The area is made up of two kinds of triangles: those along the border, three edge records
    // each, and those of the indexed mesh. Both are needed for Contains to see the whole
    // territory.
    Territory(const BorderSet& set, const std::vector<Segment>& outline) : triangles(outline), sides(outline) {
        for (const BorderLine& line : set.Lines) {
            for (size_t i = 0; i + 2 < line.Edges.size(); i += 3)
                Add(line.Edges[i].own, line.Edges[i + 1].own, line.Edges[i + 2].own);
            if (line.Vertices.empty()) continue;
            for (size_t i = 0; i + 2 < line.Indices.size(); i += 3)
                Add(line.Vertices[line.Indices[i]], line.Vertices[line.Indices[i + 1]],
                    line.Vertices[line.Indices[i + 2]]);
        }
        for (auto [a, b] : outline) {
            Vec2 from = ToVec2(a), to = ToVec2(b);
            sides.Add({from, to}, Lowest(from, to), Highest(from, to));
        }
    }
    bool Contains(Vec2 point) {
        return triangles.Any(point, point, [&](const Triangle& triangle) {
            auto [a, b, c] = triangle;
            // A point is inside when it lies on the same side of all three edges, whichever way
            // the triangle winds; the edges themselves count as inside. For the corners 0,0 4,0
            // 0,4 the point 1,1 gives 4, 8 and 4, while 3,3 gives 12, -8 and 12.
            float ab = Cross(a, b, point), bc = Cross(b, c, point), ca = Cross(c, a, point);
            return (ab >= 0 && bc >= 0 && ca >= 0) || (ab <= 0 && bc <= 0 && ca <= 0);
        });
    }
    // Looking near the way's own rectangle is enough, since a crossing point lies within the
    // rectangles of both lines and so in a square they share.
    bool IsCrossed(Vec2 from, Vec2 to) {
        return sides.Any(Lowest(from, to), Highest(from, to),
                         [&](const Side& side) { return SegmentsIntersect(from, to, side.from, side.to); });
    }

  private:
    struct Triangle {
        Vec2 a, b, c;
    };
    struct Side {
        Vec2 from, to;
    };
    static float Cross(Vec2 a, Vec2 b, Vec2 point) {
        return (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x);
    }
    void Add(Vec2 a, Vec2 b, Vec2 c) {
        // Triangles arrive in map coordinates and must be brought to the units of the outline,
        // which the grid and the questions use.
        for (Vec2* corner : {&a, &b, &c}) *corner = {corner->x * Scale, corner->y * Scale / 2};
        triangles.Add({a, b, c}, Lowest(a, Lowest(b, c)), Highest(a, Highest(b, c)));
    }
    Squares<Triangle> triangles;
    Squares<Side> sides;
};

// ---- The skeleton: places as far as can be from the outline on both sides, and the ways between them ----

struct Skeleton {
    struct Place {
        Vec2 position;
        // Distance to the nearest sample of the outline, so about half the territory's width here.
        float clearance;
        std::vector<int32_t> neighbours;
    };
    std::vector<Place> places;
};

float Distance(Vec2 a, Vec2 b) { return std::hypot(a.x - b.x, a.y - b.y); }

// Every edge of a Voronoi diagram is equally far from two sites, so the edges within the territory
// run along its middle. They become the ways of the skeleton, their corners its places.
Skeleton MakeSkeleton(const BorderSet& set, const std::vector<Segment>& segments) {
    std::vector<PlanePoint> points = SamplePoints(segments);
    VoronoiDiagram diagram = MakeVoronoiDiagram(points);
    Territory territory(set, segments);

    Skeleton skeleton;
    auto position = [&](int32_t corner) {
        return Vec2{float(diagram.corners[corner].x), float(diagram.corners[corner].y)};
    };
    // Holds -1 until a corner gets its first way, so corners without one never become places.
    std::vector<int32_t> placeOf(diagram.corners.size(), -1);
    std::vector<bool> inside(diagram.corners.size());
    for (size_t i = 0; i < inside.size(); i++) inside[i] = territory.Contains(position(int32_t(i)));
    auto place = [&](int32_t corner, PlanePoint site) {
        if (placeOf[corner] < 0) {
            placeOf[corner] = int32_t(skeleton.places.size());
            Vec2 here = position(corner);
            // A Voronoi corner is equally far from all sites around it, so the site of whichever
            // edge comes first gives the clearance.
            skeleton.places.push_back({here, Distance(here, ToVec2(site)), {}});
        }
        return placeOf[corner];
    };
    for (int32_t from = 0; from < int32_t(diagram.corners.size()); from++) {
        if (!inside[from]) continue;
        const VoronoiDiagram::Corner& corner = diagram.corners[from];
        for (int32_t i = corner.firstEdge; i < corner.firstEdge + corner.edgeCount; i++) {
            auto [to, site] = diagram.edges[i];
            // Takes an edge only from its lower corner, so that it isn't added twice. This test
            // must come first, as it also stops a negative corner from being used as an index. Two
            // corners inside may still be joined across a bay, hence the test for a crossing,
            // which comes last because it costs most.
            if (to <= from || !inside[to] || territory.IsCrossed(position(from), position(to))) continue;
            int32_t a = place(from, points[site]), b = place(to, points[site]);
            skeleton.places[a].neighbours.push_back(b);
            skeleton.places[b].neighbours.push_back(a);
        }
    }
    return skeleton;
}

constexpr float Unreached = std::numeric_limits<float>::max();

// The way to each place that can be reached: the place before it. Adds those places to `reached`.
void FindWays(const Skeleton& skeleton, int32_t start, std::vector<int32_t>& before, std::vector<int32_t>& reached) {
    // Dijkstra's search by length. Afterwards, following `before` from a reached place leads back
    // to the start, which has -1 itself, as do places out of reach.
    std::vector<float> distances(skeleton.places.size(), Unreached);
    before.assign(skeleton.places.size(), -1);
    std::priority_queue<std::pair<float, int32_t>, std::vector<std::pair<float, int32_t>>, std::greater<>> open;
    distances[start] = 0;
    open.push({0, start});
    while (!open.empty()) {
        auto [distance, at] = open.top();
        open.pop();
        // A shorter way was found after this entry was queued. Skipping it also keeps a place from
        // entering `reached` twice.
        if (distance > distances[at]) continue;
        reached.push_back(at);
        for (int32_t next : skeleton.places[at].neighbours) {
            float further = distance + Distance(skeleton.places[at].position, skeleton.places[next].position);
            if (further >= distances[next]) continue;
            distances[next] = further;
            before[next] = at;
            open.push({further, next});
        }
    }
}

// ---- Paths ----

using LabelPath = std::vector<LabelPathPoint>;

// The weighted mean around each point; beyond an end the path is mirrored.
void SmoothLabelPath(LabelPath& path) {
    constexpr int Radius = SmoothingRadius;
    // The kernel spans 41 points, so a shorter path is divided first, or smoothing would draw it
    // together. Ten points get five steps between neighbours and become 46. The path must have at
    // least one point.
    if (path.size() < 2 * Radius + 1) {
        int steps = int((2 * Radius + 2 + path.size() - 1) / path.size());
        LabelPath finer{path.front()};
        for (size_t i = 1; i < path.size(); i++)
            for (int step = 1; step <= steps; step++) {
                float t = float(step) / float(steps);
                const LabelPathPoint &a = path[i - 1], &b = path[i];
                finer.push_back({LerpFloat(a.x, b.x, t), LerpFloat(a.y, b.y, t), LerpFloat(a.width, b.width, t)});
            }
        path = std::move(finer);
    }
    static const std::vector<float> weights = [] {
        std::vector<float> kernel;
        float sum = 0;
        for (int k = -Radius; k <= Radius; k++) {
            kernel.push_back(std::exp(-0.5f * float(k * k) / (SmoothingSigma * SmoothingSigma)));
            sum += kernel.back();
        }
        // The weights add up to 1, so that the mean doesn't shift the path towards the origin.
        for (float& weight : kernel) weight /= sum;
        return kernel;
    }();
    // The means need the unsmoothed neighbours, which the loop overwrites in the path.
    const LabelPath source = path;
    const int count = int(path.size());
    for (int i = 0; i < count; i++) {
        float x = 0, y = 0;
        for (int k = -Radius; k <= Radius; k++) {
            int from = i + k;
            // Index -1 reads point 0 and -2 reads point 1; at the far end of 46 points, 46 reads
            // 45 and 47 reads 44.
            if (from < 0) from = -1 - from;
            if (from >= count) from = 2 * count - 1 - from;
            // On a very short path the mirrored index may still fall outside; the point itself
            // then takes that weight.
            if (from < 0 || from >= count) from = i;
            x += weights[k + Radius] * source[from].x;
            y += weights[k + Radius] * source[from].y;
        }
        // The width stays that of the unsmoothed place.
        path[i].x = x;
        path[i].y = y;
    }
}

// From one end of a piece of territory to the farthest other one. Nothing when they lie too near.
LabelPath FindLongestPath(const Skeleton& skeleton, const std::vector<int32_t>& ends) {
    // Starting from the least length rules out pairs that are 300 units apart or nearer. Distances
    // are straight lines here, not the length of the way between the ends.
    float longest = ShortestPath;
    std::pair<int32_t, int32_t> best{-1, -1};
    for (size_t i = 0; i < ends.size(); i++)
        for (size_t j = i + 1; j < ends.size(); j++) {
            float distance = Distance(skeleton.places[ends[i]].position, skeleton.places[ends[j]].position);
            if (distance <= longest) continue;
            longest = distance;
            best = {ends[i], ends[j]};
        }
    LabelPath path;
    if (best.first < 0) return path;
    std::vector<int32_t> before, reached;
    FindWays(skeleton, best.first, before, reached);
    // Goes backwards from the second end until the -1 of the first. Both ends must be of one
    // connected piece, or the path would stop after a single point.
    for (int32_t at = best.second; at >= 0; at = before[at]) {
        const Skeleton::Place& place = skeleton.places[at];
        path.push_back({place.position.x, place.position.y, place.clearance});
    }
    SmoothLabelPath(path);
    // Both coordinates are divided by the full scale, so y is in map widths too and runs from 0 to
    // 0.5.
    for (LabelPathPoint& point : path) point = {point.x / Scale, point.y / Scale, point.width / Scale};
    return path;
}

// ---- Letters ----

// The part of a path that is wide enough for letters of this height.
struct Stretch {
    // Indices of the first and last point of the stretch. When no part is wide enough they may
    // meet or pass each other, and the length is 0.
    int start = 0, end = 0;
    float length = 0;
};
Stretch FindLabelStretch(const LabelPath& path, float height) {
    int last = int(path.size()) - 1;
    // Leaves out the first and last point where the path has enough of them. The stretch is then
    // narrowed from both ends only, so a narrow place in its middle remains.
    Stretch stretch{std::min(1, last), std::max(last - 1, 0)};
    while (stretch.start < last && path[stretch.start].width < height) stretch.start++;
    while (stretch.end > 0 && path[stretch.end].width < height) stretch.end--;
    for (int i = stretch.start; i < stretch.end; i++)
        stretch.length += std::hypot(path[i + 1].x - path[i].x, path[i + 1].y - path[i].y);
    return stretch;
}

struct Letter {
    int32_t codepoint;
    float width, advance;  // in heights of a line
};

std::vector<Letter> MeasureLetters(std::string_view name) {
    EnsureFontsLoaded();
    const FontTable& font = GetFontTable();
    // Turns widths of the master font into shares of a line's height, so that LayLetters can
    // multiply them by any height.
    float scale = font.sizes[NameSize].scale / float(std::max(1, font.sizes[NameSize].lineHeight));
    std::vector<int32_t> codepoints;
    while (!name.empty()) codepoints.push_back(int32_t(TakeUtf8(name)));
    std::vector<Letter> letters;
    for (size_t i = 0; i < codepoints.size(); i++) {
        // The advance includes the kerning with the next letter; the last letter has none.
        int next = i + 1 < codepoints.size() ? codepoints[i + 1] : ALLEGRO_NO_KERNING;
        letters.push_back({codepoints[i], float(al_get_glyph_width(font.masterFont, codepoints[i])) * scale,
                           float(al_get_glyph_advance(font.masterFont, codepoints[i], next)) * scale});
    }
    return letters;
}

// Walks along a path and gives the place and direction at each distance.
class PathWalk {
  public:
    // The stretch must hold at least one segment, as the point after the start is read at once.
    PathWalk(const LabelPath& path, const Stretch& stretch) : path(path), at(stretch.start), end(stretch.end) {
        length = SegmentLength();
    }
    LabelGlyph PlaceAt(int32_t codepoint, float distance) {
        // The walk only goes forwards, so distances must not decrease from one call to the next.
        // It stops at the last segment, which serves all distances beyond it.
        while (distance > passed + length && at + 1 < end) {
            passed += length;
            at++;
            length = SegmentLength();
        }
        const LabelPathPoint &a = path[at], &b = path[at + 1];
        float t = length > 0 ? (distance - passed) / length : 0, dy = b.y - a.y;
        float slope = std::asin(std::clamp(length > 0 ? dy / length : dy, -1.0f, 1.0f));
        // Doubling y turns map widths into a share of the map's height. The angle counts y
        // upwards: a segment going left and down at 45 degrees has a slope of 45 and gets -135.
        return {codepoint, LerpFloat(a.x, b.x, t), 2 * LerpFloat(a.y, b.y, t), b.x >= a.x ? -slope : slope - Pi};
    }

  private:
    float SegmentLength() const { return std::hypot(path[at + 1].x - path[at].x, path[at + 1].y - path[at].y); }
    const LabelPath& path;
    int at, end;
    float passed = 0, length = 0;
};

LabelLayout LayLetters(const LabelPath& path, const std::vector<Letter>& letters) {
    float nameLength = 0, height = 0;
    for (const Letter& letter : letters) nameLength += letter.advance;
    // The mean clearance of the path is the first height to be tried.
    for (const LabelPathPoint& point : path) height += point.width / float(path.size());

    // As high as the territory allows, but low enough for the whole name.
    constexpr float LowestLetters = 1e-6f;
    Stretch stretch = FindLabelStretch(path, height);
    // Lower letters need less length and may also gain a longer stretch. A name 6 heights long on
    // a stretch of 0.05 fails at 0.01 and 0.009, which need 0.06 and 0.054, and fits at 0.0081
    // with 0.0486.
    while (stretch.length < height * nameLength) {
        height *= 0.9f;
        // Ends the search on paths where no height will do, such as one without length.
        if (height < LowestLetters) return {};
        stretch = FindLabelStretch(path, height);
    }
    // A name without any advance passes the loop even on an empty stretch, which PathWalk can't
    // take.
    if (stretch.start >= stretch.end) return {};

    // Spreads the name over the whole stretch. In the example above, five letters share the
    // remaining 0.0014 as four gaps of 0.00035.
    float gap = letters.size() > 1 ? (stretch.length - height * nameLength) / float(letters.size() - 1) : 0;
    LabelLayout layout{height, {}};
    PathWalk walk(path, stretch);
    float distance = 0;
    for (const Letter& letter : letters) {
        // Glyphs are placed by their middle, so half the letter's width is added to where it
        // begins.
        layout.glyphs.push_back(walk.PlaceAt(letter.codepoint, distance + letter.width * height / 2));
        distance += letter.advance * height + gap;
    }
    return layout;
}

}  // namespace

std::vector<LabelPath> FindLabelPaths(const BorderSet& set) {
    std::vector<LabelPath> paths;
    std::vector<Segment> segments = SampleOutlineSegments(set);
    if (segments.size() < 3) return paths;
    Skeleton skeleton = MakeSkeleton(set, segments);
    std::vector<bool> done(skeleton.places.size());
    std::vector<int32_t> before, piece;
    for (int32_t start = 0; start < int32_t(skeleton.places.size()); start++) {
        // Each piece is entered through an end, a place with a single neighbour, and then marked
        // as a whole, so it gives one path at most. A piece that is a closed ring has no end and
        // gets no path.
        if (done[start] || skeleton.places[start].neighbours.size() != 1) continue;
        piece.clear();
        FindWays(skeleton, start, before, piece);
        std::vector<int32_t> ends;
        for (int32_t place : piece) {
            done[place] = true;
            if (skeleton.places[place].neighbours.size() == 1) ends.push_back(place);
        }
        if (LabelPath path = FindLongestPath(skeleton, ends); !path.empty()) paths.push_back(std::move(path));
    }
    return paths;
}

void LayoutRegionLabel(BorderSet& set, std::string_view name) {
    // Returns before the dirty flag is touched, so the paths are still found once there is a name.
    if (name.empty()) return;
    if (set.LabelDirty) {
        set.LabelDirty = false;
        set.LabelPaths = FindLabelPaths(set);
        // Makes each path run from left to right, so that the name isn't laid upside down.
        for (LabelPath& path : set.LabelPaths)
            if (path.front().x > path.back().x) std::ranges::reverse(path);
    }
    if (set.LabelPaths.empty()) return;
    // Paths depend on the territory alone and are kept, while letters are measured and laid at
    // each call. Paths that can't take the name add no layout.
    std::vector<Letter> letters = MeasureLetters(name);
    for (const LabelPath& path : set.LabelPaths)
        if (LabelLayout layout = LayLetters(path, letters); !layout.glyphs.empty())
            set.LabelLayouts.push_back(std::move(layout));
}
