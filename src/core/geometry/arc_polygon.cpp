/*
 * Treats a coast line or outline as a linked list of great circle arcs: finds whether it closes,
 * gives its corners outward directions, thins out its points, measures its area and reverses it.
 * The corner, convexity and area code relies on `closing` as UpdateClosure last left it, so that
 * must run after a change to the list; Simplify and Reverse do so themselves. Segments come from
 * one shared pool, and Simplify returns those it drops, so pointers to them die there.
 */
#include "core/geometry/arc_polygon.h"

#include <queue>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/memory/pool.h"

namespace {

ObjectPool<CoastSegment>& Segments() {
    // Never deleted, so that segments can still be given back while other static objects are
    // destroyed.
    static auto* pool = new ObjectPool<CoastSegment>(1024);
    return *pool;
}

// Coordinates above 0.125 in size are more than 1e-8 apart as neighbouring floats, so for them
// this asks for equality.
bool Meet(const Vec3& a, const Vec3& b) {
    return std::fabs(a.x - b.x) <= 1e-8f && std::fabs(a.y - b.y) <= 1e-8f && std::fabs(a.z - b.z) <= 1e-8f;
}

// The way out of the corner at `corner`, on the right of who goes from `before` to `after`. Land lies on the left.
Vec3 CornerDirection(const Vec3& before, const Vec3& corner, const Vec3& after, bool& recomputed) {
    // The part of the way to the point that is tangent to the globe at the corner. Dividing by the
    // corner's squared length makes it work for corners that aren't quite unit vectors.
    auto towards = [&](const Vec3& point) {
        return NormalizeVec3(point - corner * (DotVec3(point, corner) / DotVec3(corner, corner)));
    };
    Vec3 back = towards(before);
    Vec3 on = towards(after);
    Vec3 right = NormalizeVec3(CrossVec3(on - back, corner));
    Vec3 direction = (back + on) * -1;
    recomputed = false;
    if (LengthVec3(direction) < 1e-4f) return right;  // straight on
    direction = NormalizeVec3(direction);
    // Going east and then north, the sum of both ways negated points south-east, which is on the
    // right. Going east and then south it points north-east, on the land side, and is turned to
    // south-west.
    if (DotVec3(direction, right) < 0) {  // the corner turns the other way
        recomputed = true;
        direction = direction * -1;
    }
    return direction;
}

bool TurnsLeft(const CoastSegment& segment, const CoastSegment& following) {
    return DotVec3(CrossVec3(segment.arc.start, following.arc.end), segment.arc.end) < 0;
}

std::vector<CoastSegment*> ToVector(CoastSegment* head) {
    std::vector<CoastSegment*> segments;
    for (; head; head = head->next) segments.push_back(head);
    return segments;
}

}  // namespace

CoastSegment* NewCoastSegment() { return Segments().Alloc(); }
void FreeCoastSegment(CoastSegment* segment) { Segments().Free(segment); }

void CoastSegment::Reverse() {
    arc.Reverse();
    std::swap(startCornerDirection, endCornerDirection);
    // Who walks the other way has the old right on the left, so the directions must be negated as
    // well as swapped.
    startCornerDirection = -startCornerDirection;
    endCornerDirection = -endCornerDirection;
}

void ArcPolygon::UpdateClosure() {
    closing = nullptr;
    count = 0;
    CoastSegment* last = nullptr;
    for (CoastSegment* segment = head; segment; segment = segment->next) {
        last = segment;
        ++count;
    }
    if (count > 1 && Meet(last->arc.end, head->arc.start)) closing = last;
}

void ArcPolygon::ComputeCorners() {
    CoastSegment* before = closing;
    for (CoastSegment* segment = head; segment; segment = segment->next) {
        const GreatCircleArc& arc = segment->arc;
        // An open line has nothing before its head. The mirrored end makes the corner there a
        // straight one, so the direction is plainly to the right.
        Vec3 previous = before ? before->arc.start : arc.start * 2 - arc.end;
        segment->startCornerDirection = CornerDirection(previous, arc.start, arc.end, segment->startCornerRecomputed);
        if (before) before->endCornerDirection = segment->startCornerDirection;
        before = segment;
    }
    if (before && !closing) {
        bool recomputed;
        const GreatCircleArc& arc = before->arc;
        before->endCornerDirection = CornerDirection(arc.start, arc.end, arc.end * 2 - arc.start, recomputed);
    }
}

int ArcPolygon::MarkConvexCorners(bool mode, bool landLayer) {
    int convexCorners = 0;
    for (CoastSegment* segment = head; segment; segment = segment->next) {
        CoastSegment* following = segment->next ? segment->next : closing ? head : nullptr;
        if (!following) break;
        // When `mode` equals `landLayer` a left turn is convex, otherwise one that isn't left. The
        // mark goes to the segment that starts at the corner; the head of an open line has no such
        // corner and keeps its old mark.
        following->convex = TurnsLeft(*segment, *following) != (mode != landLayer);
        convexCorners += following->convex;
    }
    return convexCorners;
}

void ArcPolygon::Simplify(float limit) {
    UpdateClosure();
    // Short lists keep their corner directions as they were; only the closure is fresh.
    if (count < 5) return;
    std::vector<CoastSegment*> segments = ToVector(head);
    int total = count;
    std::vector<int> previous(total), following(total), version(total);
    for (int i = 0; i < total; ++i) {
        previous[i] = i > 0 ? i - 1 : closing ? total - 1 : -1;
        following[i] = i + 1 < total ? i + 1 : closing ? 0 : -1;
    }
    // The start point of segment i goes at the price of its distance from the arc that would stand in its place.
    auto cost = [&](int i) {
        return GreatCircleArc(segments[previous[i]]->arc.start, segments[i]->arc.end)
            .DistanceToPoint(segments[i]->arc.start);
    };
    struct Candidate {
        float cost;
        int segment;
        int version;
        bool operator<(const Candidate& other) const {
            // Turned round, because the queue gives its greatest element first: the cheapest comes
            // out, and at equal cost the lowest index.
            return std::pair(cost, segment) > std::pair(other.cost, other.segment);
        }
    };
    std::priority_queue<Candidate> candidates;
    auto offer = [&](int i) {
        if (i < 0 || previous[i] < 0) return;
        segments[i]->simplifyCost = cost(i);
        // The queue can't change an entry, so a new one is pushed with a higher version and the
        // older ones are skipped when they surface.
        candidates.push({segments[i]->simplifyCost, i, ++version[i]});
    };
    for (int i = 0; i < total; ++i) offer(i);

    while (count > 4 && !candidates.empty() && candidates.top().cost < limit) {
        Candidate cheapest = candidates.top();
        candidates.pop();
        int i = cheapest.segment;
        if (!segments[i] || version[i] != cheapest.version) continue;
        // Segment i takes in the one before it, so the head of an open line stays where it was.
        int gone = previous[i];
        ExtendedArc& arc = segments[i]->arc;
        arc.start = segments[gone]->arc.start;
        arc.startPosition = segments[gone]->arc.startPosition;
        arc.startHeading = segments[gone]->arc.startHeading;
        arc.Compute();
        FreeCoastSegment(segments[gone]);
        segments[gone] = nullptr;
        previous[i] = previous[gone];
        if (previous[i] >= 0) following[previous[i]] = i;
        --count;
        // The start of segment i has moved, which changes its own price and that of its follower,
        // measured from that start. The price of the one before depends on neither.
        offer(i);
        offer(following[i]);
    }
    CoastSegment** end = &head;
    for (CoastSegment* segment : segments) {
        if (!segment) continue;
        *end = segment;
        end = &segment->next;
    }
    *end = nullptr;
    UpdateClosure();
    ComputeCorners();
}

float ArcPolygon::SignedArea() const {
    if (!closing) return -1;
    if (count < 3) return 0;
    double area = 0;
    double turn = 0;  // around the poles
    double sumLatitude = 0;
    for (const CoastSegment* segment = head; segment; segment = segment->next) {
        const CoastSegment* following = segment->next ? segment->next : head;
        LatLon a = segment->arc.start.ToLatLon();
        LatLon b = following->arc.start.ToLatLon();
        // The short way round: from longitude 3.1 to -3.1 is a step of 0.083, not -6.2.
        double step = std::remainder(b.longitude - a.longitude, 2 * std::numbers::pi);
        // Positive when the outline runs anticlockwise with north up. A square from 0 to 0.1 both
        // ways adds 0.01 on its way back west along latitude 0.1.
        area -= (a.latitude + b.latitude) / 2 * step;
        turn += step;
        sumLatitude += a.latitude;
    }
    // An outline around a pole encloses what lies between it and that pole.
    if (std::fabs(turn) > std::numbers::pi) area += (sumLatitude < 0 ? -1 : 1) * std::numbers::pi / 2 * turn;
    return static_cast<float>(area);
}

void ArcPolygon::Reverse() {
    CoastSegment* reversed = nullptr;
    while (CoastSegment* segment = head) {
        head = segment->next;
        segment->Reverse();
        segment->next = reversed;
        reversed = segment;
    }
    head = reversed;
    // Another segment is last now, so `closing` has to move.
    UpdateClosure();
}
