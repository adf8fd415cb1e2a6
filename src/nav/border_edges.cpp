/*
 * Finds the outline of a triangle list by looking for sides without a counterpart, links its
 * points to their neighbours, and then writes one record per index, so that corners shared by
 * triangles are repeated.
 */
#include "nav/border_edges.h"

#include <algorithm>

std::vector<EdgeRecord> BuildBorderEdgeVertices(const std::vector<BorderEdgePoint>& points,
                                                const std::vector<int32_t>& indices) {
    // A side that no other triangle walks the other way belongs to the outline.
    using Side = std::pair<int32_t, int32_t>;
    std::vector<Side> sides;
    // Triangle 4, 7, 9 gives the sides 4-7, 7-9 and 9-4. The number of indices must be a multiple
    // of 3, or i + 1 would read past the end.
    for (size_t i = 0; i < indices.size(); i++) sides.push_back({indices[i], indices[i % 3 == 2 ? i - 2 : i + 1]});
    std::ranges::sort(sides);
    struct Neighbours {
        int32_t before = -1, after = -1;
    };
    std::vector<Neighbours> neighbours(points.size());
    for (auto [from, to] : sides) {
        if (std::ranges::binary_search(sides, Side{to, from})) continue;
        neighbours[from].after = to;
        neighbours[to].before = from;
    }

    std::vector<EdgeRecord> records(indices.size());
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        EdgeRecord record;
        for (int corner = 0; corner < 3; corner++) {
            int32_t index = indices[i + corner];
            const BorderEdgePoint& point = points[index];
            auto [before, after] = neighbours[index];
            // Where the outline doesn't go on, the corner serves as its own neighbour.
            record.support[2 * corner] = points[before >= 0 ? before : index].position;
            record.support[2 * corner + 1] = points[after >= 0 ? after : index].position;
            // The mark travels in x: a border corner at 0.25 is written as 10.25.
            record.corners[corner] = point.position + Vec2{point.onBorder ? 10.0f : 0.0f, 0};
        }
        for (int corner = 0; corner < 3; corner++) {
            records[i + corner] = record;
            records[i + corner].own = points[indices[i + corner]].position;
        }
    }
    return records;
}
