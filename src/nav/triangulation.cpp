/*
 * Splits the plane around a set of points into triangles, works the sides of an area's rings into
 * them and keeps the triangles inside. TriangulateArea sorts the points and adds a frame; its Mesh
 * then goes through Build, FixSide, MakeDelaunay and CollectInside, in this order. The Voronoi
 * diagram gives the first triangles, and later steps change them by flipping the side that two
 * neighbours share. Links, side flags and triangleAt must agree after a flip, since the walks
 * through the mesh rely on them.
 */
#include "nav/triangulation.h"

#include <algorithm>
#include <deque>

#include "nav/voronoi.h"

namespace {

// Above 0 when c lies to the left of the way from a to b.
int64_t Turn(PlanePoint a, PlanePoint b, PlanePoint c) {
    // Widened before subtracting, so that 32 bits can't overflow. For (0, 0), (10, 0) and (0, 5)
    // it gives 50; points on one line give exactly 0.
    return (int64_t(b.x) - a.x) * (int64_t(c.y) - a.y) - (int64_t(b.y) - a.y) * (int64_t(c.x) - a.x);
}

// Whether d lies within the circle through a, b and c, which turn left.
bool IsInCircle(PlanePoint a, PlanePoint b, PlanePoint c, PlanePoint d) {
    int64_t ax = a.x - d.x, ay = a.y - d.y, bx = b.x - d.x, by = b.y - d.y, cx = c.x - d.x, cy = c.y - d.y;
    // The sum is of fourth degree in the distances, which 64 bits can't hold once these pass some
    // tens of thousands.
    __extension__ using Wide = __int128;
    // For a = (0, 0), b = (4, 0), c = (0, 4) and d = (1, 1) it is 16 + 40 + 40 = 96: inside. For d
    // = (4, 4), on the circle, it is -512 + 256 + 256 = 0: outside, so a square isn't flipped back
    // and forth.
    return Wide(ax * ax + ay * ay) * (bx * cy - cx * by) + Wide(bx * bx + by * by) * (cx * ay - ax * cy) +
               Wide(cx * cx + cy * cy) * (ax * by - bx * ay) >
           0;
}

constexpr int Next(int i) { return i == 2 ? 0 : i + 1; }
constexpr int Previous(int i) { return i == 0 ? 2 : i - 1; }

// Triangles that know their neighbours. Side i lies across from corner i.
class Mesh {
  public:
    enum SideFlags : uint8_t { Fixed = 1, Border = 2 };  // of the outline; with the inside on one side of it
    // The corners turn left; a neighbour of -1 marks the rim. Both triangles at a side hold its
    // flags, and the two copies must stay equal.
    struct Triangle {
        int32_t corners[3];
        int32_t neighbours[3];
        uint8_t sides[3];
    };
    struct Side {
        int32_t triangle;
        int index;
    };

    // Keeps a reference: the points must outlive the mesh.
    explicit Mesh(const std::vector<PlanePoint>& points) : points(points), triangleAt(points.size(), -1) {}

    // Points whose cells meet at a Voronoi corner lie on one circle around it, so they enclose a
    // piece of a Delaunay mesh. The four points of a square share one corner and give a ring of
    // four, cut into two triangles.
    bool Build() {
        VoronoiDiagram diagram = MakeVoronoiDiagram(points);
        std::vector<int32_t> ring;
        for (const VoronoiDiagram::Corner& corner : diagram.corners) {
            ring.clear();
            for (int i = 0; i < corner.edgeCount; i++) ring.push_back(diagram.edges[corner.firstEdge + i].site);
            if (!CutIntoTriangles(ring)) return false;
        }
        return JoinNeighbours();
    }

    // Makes the straight way between two points a side. False when it crosses an earlier one.
    bool FixSide(int32_t from, int32_t to) {
        // A point on the way splits it: from (0, 0) to (4, 0) past (2, 0) takes two rounds and
        // makes two sides.
        while (from != to) {
            int32_t reached = FixFirstPart(from, to);
            if (reached < 0) return false;
            from = reached;
        }
        return true;
    }

    void MakeDelaunay() {
        std::vector<Side> open;
        // Takes a shared side once, from the triangle with the lower number; the -1 of the rim
        // never passes.
        for (int32_t t = 0; t < int32_t(triangles.size()); t++)
            for (int i = 0; i < 3; i++)
                if (triangles[t].neighbours[i] > t) open.push_back({t, i});
        while (!open.empty()) {
            auto [t, i] = open.back();
            open.pop_back();
            const Triangle& triangle = triangles[t];
            int32_t u = triangle.neighbours[i];
            if (u < 0 || triangle.sides[i] & Fixed) continue;
            int32_t across = triangles[u].corners[IndexOfNeighbour(u, t)];
            // A corner within the circle means that the two triangles form a convex shape, so Flip
            // can go ahead.
            if (!IsInCircle(points[triangle.corners[0]], points[triangle.corners[1]], points[triangle.corners[2]],
                            points[across]))
                continue;
            Flip({t, i});
            // The new diagonal is side 1 of t and side 2 of u. The four outer sides now belong to
            // changed triangles and need another test.
            for (int side : {0, 2}) open.push_back({t, side});
            for (int side : {0, 1}) open.push_back({u, side});
        }
    }

    // The triangles that an odd number of outlines separates from the one at the given point.
    std::vector<std::array<int32_t, 3>> CollectInside(int32_t outerPoint) const {
        // -1: not reached yet, 0: outside, 1: inside.
        std::vector<int8_t> inside(triangles.size(), -1);
        std::vector<int32_t> open{triangleAt[outerPoint]};
        inside[open.front()] = 0;
        std::vector<std::array<int32_t, 3>> result;
        while (!open.empty()) {
            int32_t t = open.back();
            open.pop_back();
            const Triangle& triangle = triangles[t];
            if (inside[t]) result.push_back({triangle.corners[0], triangle.corners[1], triangle.corners[2]});
            for (int i = 0; i < 3; i++) {
                int32_t u = triangle.neighbours[i];
                if (u < 0 || inside[u] >= 0) continue;
                // An outer ring turns 0 into 1, a hole within it 1 into 0 again. As rings are
                // closed, the route to a triangle doesn't matter.
                inside[u] = inside[t] ^ (triangle.sides[i] & Border ? 1 : 0);
                open.push_back(u);
            }
        }
        return result;
    }

  private:
    // Cuts off the first corner that turns left until two points remain: n points give n - 2
    // triangles, and the ring is used up. Corners on a straight line are passed over, as they
    // would give flat triangles.
    bool CutIntoTriangles(std::vector<int32_t>& ring) {
        while (ring.size() >= 3) {
            size_t count = ring.size(), ear = 0;
            while (ear < count && Turn(points[ring[(ear + count - 1) % count]], points[ring[ear]],
                                       points[ring[(ear + 1) % count]]) <= 0)
                ear++;
            if (ear == count) return false;
            triangles.push_back(
                {{ring[(ear + count - 1) % count], ring[ear], ring[(ear + 1) % count]}, {-1, -1, -1}, {}});
            ring.erase(ring.begin() + ear);
        }
        return true;
    }

    bool JoinNeighbours() {
        struct Entry {
            int32_t low, high;
            Side side;
        };
        std::vector<Entry> entries;
        entries.reserve(triangles.size() * 3);
        for (int32_t t = 0; t < int32_t(triangles.size()); t++)
            for (int i = 0; i < 3; i++) {
                triangleAt[triangles[t].corners[i]] = t;
                int32_t a = triangles[t].corners[Next(i)], b = triangles[t].corners[Previous(i)];
                entries.push_back({std::min(a, b), std::max(a, b), {t, i}});
            }
        // Sorting brings the two triangles at a side together, as 5 to 9 and 9 to 5 both become
        // (5, 9). A side without a partner keeps its -1.
        std::ranges::sort(entries, {}, [](const Entry& entry) { return std::pair(entry.low, entry.high); });
        for (size_t i = 0; i + 1 < entries.size(); i++) {
            const Entry &a = entries[i], &b = entries[i + 1];
            if (a.low != b.low || a.high != b.high) continue;
            // A third triangle at the same side, which no flat mesh can have.
            if (triangles[a.side.triangle].neighbours[a.side.index] >= 0) return false;
            triangles[a.side.triangle].neighbours[a.side.index] = b.side.triangle;
            triangles[b.side.triangle].neighbours[b.side.index] = a.side.triangle;
        }
        // VisitAround needs a triangle to start from at whatever point it is given.
        return std::ranges::none_of(triangleAt, [](int32_t t) { return t < 0; });
    }

    // Falls back to 2 unchecked, so the two must really be neighbours.
    int IndexOfNeighbour(int32_t t, int32_t neighbour) const {
        return triangles[t].neighbours[0] == neighbour ? 0 : triangles[t].neighbours[1] == neighbour ? 1 : 2;
    }
    int IndexOfCorner(int32_t t, int32_t corner) const {
        return triangles[t].corners[0] == corner ? 0 : triangles[t].corners[1] == corner ? 1 : 2;
    }

    // Swaps the side for the other diagonal of the two triangles. Afterwards sides 1 and 2 of them meet there.
    void Flip(Side side) {
        // The side needs a neighbour and must not be Fixed, as the new diagonal starts without
        // flags.
        int32_t t = side.triangle, u = triangles[t].neighbours[side.index];
        int i = side.index, j = IndexOfNeighbour(u, t);
        Triangle a = triangles[t], b = triangles[u];
        int32_t near = a.corners[i], right = a.corners[Next(i)], left = a.corners[Previous(i)], far = b.corners[j];
        triangles[t] = {{near, right, far},
                        {b.neighbours[Next(j)], u, a.neighbours[Previous(i)]},
                        {b.sides[Next(j)], 0, a.sides[Previous(i)]}};
        triangles[u] = {{near, far, left},
                        {b.neighbours[Previous(j)], a.neighbours[Next(i)], t},
                        {b.sides[Previous(j)], a.sides[Next(i)], 0}};
        // The side between right and far passes from u to t, the one between left and near from t
        // to u. The triangles beyond them must learn of it; the other two outer sides stay where
        // they were.
        if (int32_t moved = b.neighbours[Next(j)]; moved >= 0)
            triangles[moved].neighbours[IndexOfNeighbour(moved, u)] = t;
        if (int32_t moved = a.neighbours[Next(i)]; moved >= 0)
            triangles[moved].neighbours[IndexOfNeighbour(moved, t)] = u;
        // t has lost the corner left and u the corner right, so entries naming them would be
        // stale.
        triangleAt[near] = triangleAt[right] = triangleAt[far] = t;
        triangleAt[left] = u;
    }

    // Calls visit(triangle, index of the corner) for all triangles around a point, until it gives true.
    template <class Visit>
    void VisitAround(int32_t point, Visit&& visit) const {
        // Steps across the side that joins the point to corner Previous(i). A visitor that changes
        // the mesh must return true, since the walk goes on from the old index.
        int32_t first = triangleAt[point], t = first;
        do {
            int i = IndexOfCorner(t, point);
            if (visit(t, i)) return;
            t = triangles[t].neighbours[Next(i)];
        } while (t != first && t >= 0);
        if (t == first) return;
        // The point lies on the rim: the rest is on the other side of the first triangle.
        t = triangles[first].neighbours[Previous(IndexOfCorner(first, point))];
        while (t >= 0) {
            int i = IndexOfCorner(t, point);
            if (visit(t, i)) return;
            t = triangles[t].neighbours[Previous(i)];
        }
    }

    void Mark(int32_t from, int32_t to) {
        VisitAround(from, [&](int32_t t, int i) {
            if (triangles[t].corners[Next(i)] != to) return false;
            int32_t u = triangles[t].neighbours[Previous(i)];
            // Border is switched, not set: a side that two rings share loses it again, as crossing
            // both changes nothing, but stays Fixed.
            for (uint8_t* flags : {&triangles[t].sides[Previous(i)], &triangles[u].sides[IndexOfNeighbour(u, t)]})
                *flags = (*flags ^ Border) | Fixed;
            return true;
        });
    }

    // Fixes the way up to the first point that lies on it, and gives that point; -1 when something is in the way.
    int32_t FixFirstPart(int32_t from, int32_t to) {
        PlanePoint a = points[from], b = points[to];
        int32_t reached = -1;
        Side crossed{-1, 0};
        VisitAround(from, [&](int32_t t, int i) {
            int32_t right = triangles[t].corners[Next(i)], left = triangles[t].corners[Previous(i)];
            int64_t rightTurn = Turn(a, b, points[right]), leftTurn = Turn(a, b, points[left]);
            PlanePoint p = points[right];
            // Turn is 0 behind the start too: with a = (0, 0) and b = (10, 0), a corner at (-3, 0)
            // gives -30 here and is passed over.
            bool ahead = (int64_t(p.x) - a.x) * (int64_t(b.x) - a.x) + (int64_t(p.y) - a.y) * (int64_t(b.y) - a.y) > 0;
            if (rightTurn == 0 && ahead) {
                reached = right;
                return true;
            }
            // The way leaves this triangle through the side across from the start. In a triangle
            // behind the start the signs are reversed.
            if (rightTurn < 0 && leftTurn > 0) {
                crossed = {t, i};
                return true;
            }
            return false;
        });
        if (reached >= 0) {
            Mark(from, reached);
            return reached;
        }
        if (crossed.triangle < 0) return -1;

        // Triangle and side numbers go stale with the flips below; the ends of a side don't.
        std::deque<std::pair<int32_t, int32_t>> inTheWay;  // sides by their ends, the right one first
        while (reached < 0) {
            const Triangle& triangle = triangles[crossed.triangle];
            // No flip has been made yet, so giving up here leaves the mesh as this call found it.
            if (triangle.sides[crossed.index] & Fixed) return -1;
            int32_t right = triangle.corners[Next(crossed.index)], left = triangle.corners[Previous(crossed.index)];
            inTheWay.push_back({right, left});
            int32_t u = triangle.neighbours[crossed.index];
            int j = IndexOfNeighbour(u, crossed.triangle);
            int64_t turn = Turn(a, b, points[triangles[u].corners[j]]);
            if (turn == 0)
                reached = triangles[u].corners[j];
            else  // the next side in the way lies across from the corner on the same side as the new one
                crossed = {u, turn > 0 ? IndexOfCorner(u, left) : IndexOfCorner(u, right)};
        }
        while (!inTheWay.empty()) {
            auto [right, left] = inTheWay.front();
            inTheWay.pop_front();
            VisitAround(right, [&, right = right, left = left](int32_t t, int i) {
                if (triangles[t].corners[Next(i)] != left) return false;
                Side side{t, Previous(i)};
                int32_t u = triangles[t].neighbours[side.index];
                int32_t near = triangles[t].corners[side.index], far = triangles[u].corners[IndexOfNeighbour(u, t)];
                // If right and left weren't strictly on opposite sides of the line from near to
                // far, the flip would make a flat or overturned triangle.
                bool convex = (Turn(points[near], points[far], points[right]) < 0) !=
                                  (Turn(points[near], points[far], points[left]) < 0) &&
                              Turn(points[near], points[far], points[right]) != 0 &&
                              Turn(points[near], points[far], points[left]) != 0;
                if (!convex) {
                    // Waits until flips of other sides have changed its surroundings.
                    inTheWay.push_back({right, left});
                    return true;
                }
                Flip(side);
                // The new diagonal may still cross the way and then queues again, right end first.
                // One that ends at from or reached gives 0 and is done.
                int64_t nearTurn = Turn(a, b, points[near]), farTurn = Turn(a, b, points[far]);
                if (nearTurn < 0 && farTurn > 0) inTheWay.push_back({near, far});
                if (nearTurn > 0 && farTurn < 0) inTheWay.push_back({far, near});
                return true;
            });
        }
        Mark(from, reached);
        return reached;
    }

    const std::vector<PlanePoint>& points;
    std::vector<Triangle> triangles;
    std::vector<int32_t> triangleAt;  // one that has the point as a corner
};

}  // namespace

// Fewer than three different points give an empty mesh; nullopt means that Build failed or that a
// side couldn't be fixed.
std::optional<TriangleMesh> TriangulateArea(const PlaneArea& area, const PlaneRing& innerPoints) {
    TriangleMesh mesh;
    std::vector<PlanePoint> points = innerPoints;
    for (const PlaneRing& ring : area) points.insert(points.end(), ring.begin(), ring.end());
    // The Voronoi diagram needs different points, and find needs sorted ones. Rings that touch get
    // the same number for their common point.
    std::ranges::sort(points);
    points.erase(std::unique(points.begin(), points.end()), points.end());
    if (points.size() < 3) return mesh;

    auto find = [&](PlanePoint point) { return int32_t(std::ranges::lower_bound(points, point) - points.begin()); };
    // Looked up before the frame's corners are appended, which ends the sorted order. An empty
    // ring adds no side.
    std::vector<std::pair<int32_t, int32_t>> sides;
    for (const PlaneRing& ring : area)
        for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++)
            sides.push_back({find(ring[last]), find(ring[i])});

    // A wide frame around all keeps every point off the rim.
    auto [lowY, highY] = std::ranges::minmax_element(points, {}, &PlanePoint::y);
    int32_t left = points.front().x, right = points.back().x, top = lowY->y, bottom = highY->y;
    // An area 100 wide and 40 high gets a margin of 50. The 16 keeps it at 8 or more, so even
    // points on one line get a frame with width.
    int32_t margin = std::max({right - left, bottom - top, 16}) / 2;
    int32_t frame = int32_t(points.size());
    for (PlanePoint corner : {PlanePoint{left - margin, top - margin},
                              {right + margin, top - margin},
                              {right + margin, bottom + margin},
                              {left - margin, bottom + margin}})
        points.push_back(corner);

    Mesh builder(points);
    if (!builder.Build()) return std::nullopt;
    // FixSide's flips can leave pointed triangles, so MakeDelaunay has to come after the last
    // side.
    for (auto [from, to] : sides)
        if (!builder.FixSide(from, to)) return std::nullopt;
    builder.MakeDelaunay();
    mesh.triangles = builder.CollectInside(frame);

    // Numbers corners as they turn up, which drops the frame and inner points outside the area.
    std::vector<int32_t> newIndex(points.size(), -1);
    for (auto& triangle : mesh.triangles)
        for (int32_t& corner : triangle) {
            if (newIndex[corner] < 0) {
                newIndex[corner] = int32_t(mesh.points.size());
                mesh.points.push_back(points[corner]);
            }
            corner = newIndex[corner];
        }
    return mesh;
}
