#include "nav/segment_grid.h"

#include <algorithm>
#include <cmath>
#include <utility>

SegmentGrid::SegmentGrid(std::vector<GridSegment> list) : segments(std::move(list)) {
    for (size_t first = 0; first < segments.size(); first += BlockSize) {
        size_t end = std::min(first + BlockSize, segments.size());
        Vec3 sum{0, 0, 0};
        for (size_t i = first; i < end; i++) sum = sum + segments[i].arc.middle;
        Vec3 centre = NormalizeVec3(sum);
        float radius = 0;
        for (size_t i = first; i < end; i++)
            for (const Vec3& point : {segments[i].arc.start, segments[i].arc.end})
                radius = std::max(radius, AngularDistance(centre, point));
        if (radius < Pi / 2)
            blocks.push_back({centre, std::sin(radius), std::cos(radius)});
        else
            blocks.push_back({centre, 2, -1});  // not small enough to rule anything out
    }
}

size_t SegmentGrid::NextCrossing(const GreatCircleArc& arc, size_t from) const {
    constexpr float Rounding = 1e-6f;
    float sine = std::sin(arc.angle / 2), cosine = std::cos(arc.angle / 2);
    for (size_t block = from / BlockSize; block < blocks.size(); block++) {
        const Block& circle = blocks[block];
        if (std::fabs(DotVec3(circle.centre, arc.normal)) > circle.sine + Rounding) continue;
        float farthest = cosine * circle.cosine - sine * circle.sine;
        if (DotVec3(circle.centre, arc.middle) < farthest - Rounding) continue;
        size_t end = std::min((block + 1) * BlockSize, segments.size());
        for (size_t i = std::max(from, block * BlockSize); i < end; i++) {
            Vec3 crossing;
            if (GreatCircleArc::Intersect(arc, segments[i].arc, crossing)) return i;
        }
    }
    return segments.size();
}
