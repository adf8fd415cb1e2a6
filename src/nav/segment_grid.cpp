#include "nav/segment_grid.h"

#include <algorithm>
#include <cmath>
#include <utility>

SegmentGrid::SegmentGrid(std::vector<GridSegment> list)
    : segments(std::move(list)), blocks(DrawCircles(BlockSize)), areas(DrawCircles(BlockSize * BlocksOfArea)) {}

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
        if (radius < Pi / 2 && LengthVec3(sum) > 0)
            circles.push_back({centre, std::sin(radius), std::cos(radius)});
        else
            circles.push_back({centre, 2, -1});  // not small enough to rule anything out
    }
    return circles;
}

size_t SegmentGrid::NextCrossing(const GreatCircleArc& arc, size_t from) const {
    constexpr float Rounding = 1e-6f;
    const float sine = std::sin(arc.angle / 2), cosine = std::cos(arc.angle / 2);
    const Vec3 middle = arc.GetMiddle();
    auto passesBy = [&](const Circle& circle) {
        if (std::fabs(DotVec3(circle.centre, arc.normal)) > circle.sine + Rounding) return true;
        const float farthest = cosine * circle.cosine - sine * circle.sine;
        return DotVec3(circle.centre, middle) < farthest - Rounding;
    };
    for (size_t block = from / BlockSize; block < blocks.size(); block++) {
        if (block % BlocksOfArea == 0 && passesBy(areas[block / BlocksOfArea])) {
            block += BlocksOfArea - 1;
            continue;
        }
        if (passesBy(blocks[block])) continue;
        size_t end = std::min((block + 1) * BlockSize, segments.size());
        for (size_t i = std::max(from, block * BlockSize); i < end; i++) {
            Vec3 crossing;
            if (segments[i].arc.IsPartedBy(arc.normal) && GreatCircleArc::Intersect(arc, segments[i].arc, crossing))
                return i;
        }
    }
    return segments.size();
}
