/*
 * Finds the arcs in a long list that a given arc crosses without testing each one. Every 16 arcs
 * in a row get a bounding circle on the sphere, and every eight such blocks a larger one. A search
 * drops areas and blocks by their circles, then compares a block's ends with the arc's plane, and
 * leaves the last word to the exact intersection. The constructor computes it all once, and
 * `segments` must be filled first since the rest is derived from it.
 */
#include "nav/segment_grid.h"

#include <algorithm>
#include <cmath>
#include <utility>

SegmentGrid::SegmentGrid(std::vector<GridSegment> list)
    : segments(std::move(list)),
      blocks(DrawCircles(BlockSize)),
      areas(DrawCircles(BlockSize * BlocksOfArea)),
      ends(ListEnds()) {}

std::vector<SegmentGrid::Circle> SegmentGrid::DrawCircles(size_t size) const {
    std::vector<Circle> circles;
    for (size_t first = 0; first < segments.size(); first += size) {
        size_t end = std::min(first + size, segments.size());
        Vec3 sum{0, 0, 0};
        for (size_t i = first; i < end; i++) sum = sum + segments[i].arc.GetMiddle();
        Vec3 centre = NormalizeVec3(sum);
        float radius = 0;
        for (size_t i = first; i < end; i++)
            for (const Vec3& point : {segments[i].arc.start, segments[i].arc.end})
                radius = std::max(radius, AngularDistance(centre, point));
        // The ends alone can vouch for the whole arc only below a quarter turn, where a circle
        // holds any short arc between two of its points.
        if (radius < Pi / 2 && LengthVec3(sum) > 0)
            circles.push_back({centre, std::sin(radius), std::cos(radius)});
        else
            circles.push_back({centre, 2, -1});  // not small enough to rule anything out
    }
    return circles;
}

std::vector<SegmentGrid::Ends> SegmentGrid::ListEnds() const {
    std::vector<Ends> list(blocks.size());
    for (size_t i = 0; i < segments.size(); i++) {
        Ends& block = list[i / BlockSize];
        const GreatCircleArc& arc = segments[i].arc;
        for (auto [numbers, point] : {std::pair{&block.start, arc.start}, std::pair{&block.end, arc.end}}) {
            (*numbers)[0][i % BlockSize] = point.x;
            (*numbers)[1][i % BlockSize] = point.y;
            (*numbers)[2][i % BlockSize] = point.z;
        }
    }
    return list;
}

std::array<int32_t, SegmentGrid::BlockSize> SegmentGrid::Ends::PartedBy(const Vec3& normal) const {
    const Vec3 n = normal;
    std::array<int32_t, BlockSize> parted;
    for (size_t i = 0; i < BlockSize; i++)
        parted[i] = (start[0][i] * n.x + start[1][i] * n.y + start[2][i] * n.z >= 0) !=
                    (end[0][i] * n.x + end[1][i] * n.y + end[2][i] * n.z >= 0);
    return parted;
}

size_t SegmentGrid::NextCrossing(const GreatCircleArc& arc, size_t from) const {
    constexpr float Rounding = 1e-6f;
    const float sine = std::sin(arc.angle / 2), cosine = std::cos(arc.angle / 2);
    const Vec3 middle = arc.GetMiddle();
    auto passesBy = [&](const Circle& circle) {
        // The dot product is the sine of the centre's distance from the arc's plane; beyond the
        // radius, no point inside can touch it.
        if (std::fabs(DotVec3(circle.centre, arc.normal)) > circle.sine + Rounding) return true;
        // This is the cosine of half the arc plus the radius. With sine 2 and cosine -1 neither
        // test can succeed, so such a circle is always searched.
        const float farthest = cosine * circle.cosine - sine * circle.sine;
        return DotVec3(circle.centre, middle) < farthest - Rounding;
    };
    for (size_t block = from / BlockSize; block < blocks.size(); block++) {
        // Asked only at an area's first block: a search resumed at segment 40 starts in block 2
        // and goes block by block until block 8.
        if (block % BlocksOfArea == 0 && passesBy(areas[block / BlocksOfArea])) {
            block += BlocksOfArea - 1;
            continue;
        }
        if (passesBy(blocks[block])) continue;
        const auto parted = ends[block].PartedBy(arc.normal);
        size_t end = std::min((block + 1) * BlockSize, segments.size());
        for (size_t i = std::max(from, block * BlockSize); i < end; i++) {
            Vec3 crossing;
            if (parted[i % BlockSize] && GreatCircleArc::Intersect(arc, segments[i].arc, crossing)) return i;
        }
    }
    return segments.size();
}
