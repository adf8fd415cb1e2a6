/*
 * Computes the ground that sources hold and turns it into triangles on the globe. The constructor
 * of AreaBuilder first gives sources a disc on a plane of their own, cuts it against their enemies
 * and stores it back on the globe, noting who was cut against whom. After that, BuildGroups
 * follows the ally links, brings the rings of a group onto one common plane, unites them, and
 * makes a fill and a toothed band. A group takes the areas out of the claims, so an area ends up
 * in one group at most. Contested edges travel as flags on points and become segments again on the
 * common plane.
 */
#include "render/occupation_shapes.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "core/geometry/globe.h"
#include "nav/polygons.h"
#include "nav/triangulation.h"

namespace {

// Plane units.
constexpr float UnitsPerKm = 256, UnitsPerRadian = UnitsPerKm * KmPerRadian;
// At 256 units to the km these are 0.25 km, 0.125 km and 100 km.
constexpr double OutlineTolerance = 64, BandTolerance = 32, LongestEdge = 25600;
// The band is 5 km wide, with a tooth every 20 km that is 4 km long and 6 km deep.
constexpr double BandWidth = 1280, ToothSpacing = 5120, ToothLength = 1024, ToothDepth = 1536;
// Slack for testing points against an edge after they were rounded to whole units.
constexpr double Rounding = 4;

PlanePoint Rounded(Vec2 point) { return {int32_t(std::lround(point.x)), int32_t(std::lround(point.y))}; }
Vec2 AsVector(PlanePoint point) { return {float(point.x), float(point.y)}; }
float LengthOf(Vec2 vector) { return std::hypot(vector.x, vector.y); }

// The plane that touches the globe at a centre.
class TangentFrame {
  public:
    // The centre must have length 1. At a pole the cross product with the axis is zero and can't
    // be normalised, so a fixed direction takes its place.
    explicit TangentFrame(const Vec3& centre) : m_centre(centre) {
        const bool atPole = std::fabs(centre.z) >= 1;
        m_first = atPole ? Vec3{1, 0, 0} : NormalizeVec3(CrossVec3(centre, {0, 0, -1}));
        m_second = NormalizeVec3(CrossVec3(centre, m_first));
    }

    // The direction comes from the tangent plane, the length from the angle on the globe, so
    // distances from the centre are true ones. The centre itself has no direction and stays at the
    // origin.
    Vec2 ToPlane(const Vec3& place) const {
        Vec2 direction{DotVec3(place - m_centre, m_first), DotVec3(place - m_centre, m_second)};
        float length = LengthOf(direction);
        return length > 0 ? direction * (AngularDistance(m_centre, place) * UnitsPerRadian / length) : direction;
    }
    Vec3 ToGlobe(PlanePoint point) const {
        return NormalizeVec3(m_centre + m_first * (float(point.x) / UnitsPerRadian) +
                             m_second * (float(point.y) / UnitsPerRadian));
    }

  private:
    Vec3 m_centre, m_first, m_second;
};

// Contested edges. Cutting and joining areas makes new points; those that lie on such an edge belong to the front.
class Fronts {
  public:
    void Add(PlanePoint from, PlanePoint to) { m_edges.emplace_back(from, to); }
    void AddRing(const PlaneRing& ring) {
        for (size_t i = 0; i < ring.size(); i++) Add(ring[i], ring[(i + 1) % ring.size()]);
    }
    bool Touch(PlanePoint point, double tolerance) const {
        return std::ranges::any_of(m_edges, [&](const auto& edge) {
            return SquaredDistanceToSegment(point, edge.first, edge.second) <= tolerance * tolerance;
        });
    }

  private:
    std::vector<std::pair<PlanePoint, PlanePoint>> m_edges;
};

// ---- A source's own area ----

PlaneRing MakeDisc(float radius) {
    constexpr int corners = 32;
    PlaneRing ring;
    for (int i = 0; i < corners; i++) {
        float angle = 2 * Pi * float(i) / corners;
        ring.push_back(Rounded(Vec2{std::cos(angle), std::sin(angle)} * radius));
    }
    return ring;
}

// The disc of `radius` that lies `distance` along `towards` from a rival's centre, pressed back to where both have the
// same share of their radius.
PlaneRing BuildContestShape(Vec2 rival, float rivalRadius, Vec2 towards, float distance, float radius) {
    // Inside the rival's disc a corner moves along `towards` to where distance / radius is equal
    // for both centres, which is a quadratic in `along`. With a rival's radius of 100, a radius of
    // 200 and a distance of 150, the corner at across 0 and along -50 has ratio 3 and root 600,
    // and lands at (600 - 300) / 6 = 50. That is half of 100 and, being 100 from the other centre,
    // half of 200.
    constexpr int corners = 64;
    const Vec2 sideways{-towards.y, towards.x};
    const double ratio = double(radius) * radius / (double(rivalRadius) * rivalRadius) - 1, apart = distance;
    PlaneRing ring;
    for (int i = 0; i < corners; i++) {
        const float angle = 2 * Pi * float(i) / corners;
        const double across = radius * std::cos(angle);
        double along = distance - radius * std::sin(angle);
        if (std::hypot(across, along) < rivalRadius) {
            const double discriminant = 4 * apart * apart - 4 * ratio * (ratio * across * across - apart * apart);
            // No point at this distance across has equal shares, so the corner is left out.
            if (discriminant < 0) continue;
            // Of the two solutions a corner takes the one for its own side of the disc's centre.
            // With equal radii the square term vanishes and the division by the ratio would fail;
            // the border then lies halfway.
            const double root = along < apart ? std::sqrt(discriminant) : -std::sqrt(discriminant);
            along = std::fabs(ratio) < 0.0001 ? apart / 2 : (root - 2 * apart) / (2 * ratio);
        }
        ring.push_back(Rounded(rival + towards * float(along) + sideways * float(across)));
    }
    return ring;
}

// The area lies around the origin.
void CutOccupationArea(PlaneArea& area, Fronts& fronts, float radius, Vec2 enemy, float enemyRadius) {
    const float distance = LengthOf(enemy);
    if (distance < 1) return;  // no side is nearer to either
    const Vec2 towards = enemy * (1 / distance);
    PlaneRing shape;
    const bool insideEnemy = radius != enemyRadius && distance <= enemyRadius;
    if (radius == enemyRadius) {
        // For radius 100 and an enemy at 120 the rectangle runs from 60 to 220, and 200 to each
        // side, well past the disc's edge at 100.
        const Vec2 near = enemy * 0.5f, far = enemy + towards * radius,
                   side = Vec2{-towards.y, towards.x} * (2 * radius);
        shape = {Rounded(near - side), Rounded(far - side), Rounded(far + side), Rounded(near + side)};
    } else if (insideEnemy) {
        // The extra 1% puts the uncontested side just outside the disc, so that the disc's own
        // edge survives there and doesn't count as front.
        shape = BuildContestShape(enemy, enemyRadius, towards * -1, distance, 1.01f * radius);
    } else {
        shape = BuildContestShape({0, 0}, radius, towards, distance, enemyRadius);
    }
    area = insideEnemy ? IntersectAreas(area, {shape}) : SubtractArea(area, {shape});
    // The whole ring goes in, even where it lies outside the area, because just points of the area
    // are tested against it later.
    fronts.AddRing(shape);
}

// ---- Meshes ----

PlaneArea Simplified(PlaneArea area, double tolerance) {
    for (PlaneRing& ring : area) ring = SimplifyRing(ring, tolerance);
    return area;
}

// Long edges get further points, so that they follow the globe.
PlaneArea DensifyPaths(const PlaneArea& area) {
    PlaneArea dense;
    for (const PlaneRing& ring : area) {
        PlaneRing& points = dense.emplace_back();
        for (size_t i = 0; i < ring.size(); i++) {
            const Vec2 from = AsVector(ring[i]), edge = AsVector(ring[(i + 1) % ring.size()]) - from;
            // An edge of 60000 gets 2 further points and falls into pieces of 20000.
            const int further = LengthOf(edge) > LongestEdge ? int(LengthOf(edge) / LongestEdge) : 0;
            for (int k = 0; k <= further; k++) points.push_back(Rounded(from + edge * (float(k) / float(further + 1))));
        }
    }
    return dense;
}

// The band's inner side, with teeth where it runs along a front; these stretches are added to `bandFronts`.
PlaneRing CrenellateFrontEdges(const PlaneRing& ring, const Fronts& fronts, Fronts& bandFronts) {
    // The ring lies BandWidth inside the outline, and simplifying may have moved both by their
    // tolerances.
    auto isFront = [&](PlanePoint point) { return fronts.Touch(point, BandWidth + OutlineTolerance + BandTolerance); };
    PlaneRing toothed;
    double nextTooth = 0;  // from the start of the edge
    for (size_t i = 0; i < ring.size(); i++) {
        const PlanePoint start = ring[i], end = ring[(i + 1) % ring.size()];
        const float length = LengthOf(AsVector(end) - AsVector(start));
        if (length == 0) continue;
        // Left of the direction of travel, so the ring must run with its inside on the left for
        // the teeth to point inward.
        const Vec2 forward = (AsVector(end) - AsVector(start)) * (1 / length), inward{-forward.y, forward.x};
        auto at = [&](double along, double depth) {
            return Rounded(AsVector(start) + forward * float(along) + inward * float(depth));
        };
        // The middle is tested too, since an edge can begin and end near fronts and still leave
        // them in between.
        const bool front = isFront(start) && isFront(end) && isFront(at(length / 2, 0));
        const size_t first = toothed.size();
        toothed.push_back(start);
        for (; nextTooth < length; nextTooth += ToothSpacing) {
            const double toothEnd = nextTooth + ToothLength;
            if (!front)
                toothed.push_back(at(nextTooth, 0));
            else
                toothed.insert(toothed.end(), {at(nextTooth, 0), at(nextTooth, ToothDepth), at(toothEnd, ToothDepth),
                                               at(toothEnd, 0)});
        }
        // Carries the spacing round the corner: on an edge of 7000, teeth start at 0 and 5120, and
        // the next is due 3240 into the following edge.
        nextTooth -= length;
        // Teeth lie too far from the outline to touch its fronts within the tolerance used for
        // triangles, so their edges have to be added as fronts themselves.
        for (size_t k = first; front && k < toothed.size(); k++)
            bandFronts.Add(toothed[k], k + 1 < toothed.size() ? toothed[k + 1] : end);
    }
    return toothed;
}

// With fronts, only the triangles that touch one.
OccupationMesh TriangulateOccupationPaths(const PlaneArea& area, const TangentFrame& frame,
                                          const PlaneRing& innerPoints, const Fronts* fronts) {
    const std::optional<TriangleMesh> plane = TriangulateArea(DensifyPaths(RepairArea(area)), innerPoints);
    OccupationMesh mesh;
    if (!plane) return mesh;
    std::vector<bool> front;
    for (PlanePoint point : plane->points) front.push_back(fronts && fronts->Touch(point, OutlineTolerance + Rounding));
    // A point gets its number when a kept triangle first uses it, so the mesh has no unused
    // vertices and shares the others between triangles.
    std::vector<int32_t> numbers(plane->points.size(), -1);
    for (const auto& triangle : plane->triangles) {
        if (fronts && std::ranges::none_of(triangle, [&](int32_t corner) { return bool(front[corner]); })) continue;
        for (int32_t corner : triangle) {
            if (numbers[corner] < 0) {
                numbers[corner] = int32_t(mesh.vertices.size());
                mesh.vertices.push_back({frame.ToGlobe(plane->points[corner]), front[corner]});
            }
            mesh.indices.push_back(numbers[corner]);
        }
    }
    return mesh;
}

OccupationMesh BuildFrontBand(const PlaneArea& outline, const TangentFrame& frame, const Fronts& fronts) {
    // A copy, because the rings are still tested against the original fronts; tooth edges among
    // those could turn later edges into front as well.
    Fronts bandFronts = fronts;
    PlaneArea inside;
    // An area too narrow for the offset leaves no ring, and nothing is then taken out of the
    // outline.
    for (const PlaneRing& ring : Simplified(OffsetArea(outline, -BandWidth), BandTolerance))
        if (ring.size() >= 3) inside.push_back(CrenellateFrontEdges(ring, fronts, bandFronts));
    return TriangulateOccupationPaths(SubtractArea(outline, inside), frame, {}, &bandFronts);
}

// ---- Groups ----

class AreaBuilder {
  public:
    explicit AreaBuilder(const std::vector<OccupationSource>& sources) : m_sources(sources), m_claims(sources.size()) {
        // The areas must be cut before any group is made, as BuildOwnArea also writes to the
        // claims of the enemies. A defender without enemies gets no area.
        for (size_t i = 0; i < sources.size(); i++)
            if (!sources[i].defender || !sources[i].enemies.empty()) BuildOwnArea(int(i));
    }

    std::vector<OccupationGroup> BuildGroups() {
        std::vector<OccupationGroup> groups;
        for (size_t i = 0; i < m_sources.size(); i++) {
            if (m_claims[i].area.empty() || (m_sources[i].defender && m_claims[i].cutBy.empty())) continue;
            // Starting with the first source's own enemies lets a defender pass the test in
            // CollectOccupationGroup, which would otherwise turn it away at once.
            Gathering gathering{{}, m_claims[i].cutBy};
            CollectOccupationGroup(gathering, int(i));
            groups.push_back(BuildGroup(gathering, int(i)));
        }
        return groups;
    }

  private:
    using GlobeRing = std::vector<OccupationVertex>;
    struct Claim {
        std::vector<GlobeRing> area;  // until a group takes it
        std::set<int> cutBy;          // the sources that have cut their area against this one
    };
    struct Gathering {
        std::vector<std::pair<int, GlobeRing>> rings;  // with their sources
        std::set<int> enemies;
    };

    void BuildOwnArea(int index) {
        const OccupationSource& source = m_sources[index];
        const TangentFrame frame(source.position);
        PlaneArea area{MakeDisc(source.radius * UnitsPerKm)};
        Fronts fronts;
        for (int other : source.enemies) {
            const OccupationSource& enemy = m_sources[other];
            CutOccupationArea(area, fronts, source.radius * UnitsPerKm, frame.ToPlane(enemy.position),
                              enemy.radius * UnitsPerKm);
            m_claims[other].cutBy.insert(index);
        }
        for (const PlaneRing& ring : area) {
            GlobeRing& onGlobe = m_claims[index].area.emplace_back();
            for (PlanePoint point : ring) onGlobe.push_back({frame.ToGlobe(point), fronts.Touch(point, Rounding)});
        }
    }

    // Along the allies: every occupier, and defenders that face one of the group's enemies.
    void CollectOccupationGroup(Gathering& gathering, int index) {
        Claim& claim = m_claims[index];
        auto isEnemy = [&](int source) { return gathering.enemies.contains(source); };
        // A defender turned away here keeps its area, and may still join through another ally or
        // begin a group of its own.
        if (m_sources[index].defender && std::ranges::none_of(claim.cutBy, isEnemy)) return;
        gathering.enemies.insert(claim.cutBy.begin(), claim.cutBy.end());
        for (GlobeRing& ring : claim.area) gathering.rings.emplace_back(index, std::move(ring));
        // Emptied before the allies are visited, which is what ends the walk when A and B name
        // each other.
        claim.area.clear();
        for (int ally : m_sources[index].allies)
            if (!m_claims[ally].area.empty()) CollectOccupationGroup(gathering, ally);
    }

    OccupationGroup BuildGroup(const Gathering& gathering, int first) const {
        Vec3 sum;
        // There is at least one ring, since the first source had an area. A source whose area fell
        // into several rings counts once for each.
        for (const auto& [source, ring] : gathering.rings) sum = sum + m_sources[source].position;
        const TangentFrame frame(NormalizeVec3(sum));

        PlaneArea areas;
        PlaneRing centres;
        Fronts fronts;
        for (const auto& [source, ring] : gathering.rings) {
            centres.push_back(Rounded(frame.ToPlane(m_sources[source].position)));
            PlaneRing& points = areas.emplace_back();
            for (const OccupationVertex& vertex : ring) points.push_back(Rounded(frame.ToPlane(vertex.position)));
            // An edge is contested if both its ends are. The first round joins the last point to
            // the first.
            for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++)
                if (ring[last].front && ring[i].front) fronts.Add(points[last], points[i]);
        }
        const PlaneArea outline = Simplified(UniteAreas(areas), OutlineTolerance);

        OccupationGroup group;
        group.firstSource = first;
        if (!gathering.enemies.empty()) group.band = BuildFrontBand(outline, frame, fronts);
        if (!m_sources[first].defender) group.fill = TriangulateOccupationPaths(outline, frame, centres, nullptr);
        return group;
    }

    const std::vector<OccupationSource>& m_sources;
    std::vector<Claim> m_claims;
};

}  // namespace

std::vector<OccupationGroup> BuildOccupationAreas(const std::vector<OccupationSource>& sources) {
    return AreaBuilder(sources).BuildGroups();
}
