/*
 * Lets Boost build the Voronoi diagram of integer points and copies it into flat arrays, where
 * indices replace Boost's pointers. The edges that leave a corner stand together, from firstEdge
 * on.
 */
#include "nav/voronoi.h"

#include <boost/polygon/voronoi.hpp>

template <>
struct boost::polygon::geometry_concept<PlanePoint> {
    using type = point_concept;
};
template <>
struct boost::polygon::point_traits<PlanePoint> {
    using coordinate_type = int;
    static int get(const PlanePoint& point, orientation_2d axis) { return axis == HORIZONTAL ? point.x : point.y; }
};

VoronoiDiagram MakeVoronoiDiagram(const std::vector<PlanePoint>& points) {
    boost::polygon::voronoi_diagram<double> source;
    boost::polygon::construct_voronoi(points.begin(), points.end(), &source);
    VoronoiDiagram diagram;
    diagram.corners.reserve(source.num_vertices());
    diagram.edges.reserve(source.num_edges());
    // The vertices lie in one block of memory, so a pointer's distance from the first is its
    // index.
    const auto* firstCorner = source.vertices().data();
    for (const auto& vertex : source.vertices()) {
        VoronoiDiagram::Corner corner{vertex.x(), vertex.y(), int32_t(diagram.edges.size()), 0};
        const auto* edge = vertex.incident_edge();
        do {
            // Null when the edge runs on without end. The cell's source index is the point's place
            // in the input.
            const auto* end = edge->vertex1();
            diagram.edges.push_back({end ? int32_t(end - firstCorner) : -1, int32_t(edge->cell()->source_index())});
            corner.edgeCount++;
            edge = edge->rot_next();
        } while (edge != vertex.incident_edge());
        diagram.corners.push_back(corner);
    }
    return diagram;
}
