#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/geometry/great_circle.h"

// A piece of an outline that moves must not cross.
struct GridSegment {
    GreatCircleArc arc;
};

// Segments in an order in which neighbours mostly follow one another, with a fast and exact test for crossings.
// It never changes, so any thread may ask.
class SegmentGrid {
  public:
    SegmentGrid() = default;
    explicit SegmentGrid(std::vector<GridSegment> segments);

    const std::vector<GridSegment>& Segments() const { return segments; }

    // The first segment that the arc crosses; null when there is none.
    const GridSegment* FindCrossing(const GreatCircleArc& arc) const {
        return FindCrossing(arc, [](size_t) { return true; });
    }
    // Only segments count whose number `blocks` accepts.
    template <class Blocks>
    const GridSegment* FindCrossing(const GreatCircleArc& arc, Blocks&& blocks) const {
        for (size_t i = NextCrossing(arc, 0); i < segments.size(); i = NextCrossing(arc, i + 1))
            if (blocks(i)) return &segments[i];
        return nullptr;
    }

  private:
    // Circles around so many segments in a row, and around so many of those circles.
    static constexpr size_t BlockSize = 16, BlocksOfArea = 8;
    struct Circle {
        Vec3 centre;
        float sine, cosine;  // of its radius
    };
    std::vector<Circle> DrawCircles(size_t size) const;
    // The ends of a block's segments, side by side.
    struct Ends {
        using Numbers = std::array<float, BlockSize>;
        std::array<Numbers, 3> start, end;

        // Those whose ends lie on two sides of a plane.
        std::array<int32_t, BlockSize> PartedBy(const Vec3& normal) const;
    };
    std::vector<Ends> ListEnds() const;
    size_t NextCrossing(const GreatCircleArc& arc, size_t from) const;

    std::vector<GridSegment> segments;
    std::vector<Circle> blocks, areas;
    std::vector<Ends> ends;
};
