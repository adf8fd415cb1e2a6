/*
 * Builds the path graph of a movement layer from its coast. Nodes are set off the convex corners,
 * then every pair of them is tested against the coast and joined if the arc between them crosses
 * nothing. The coast grid has to be complete before the pairs are tested, as the worker threads
 * search it.
 */
#include <algorithm>
#include <cmath>

#include "core/geometry/arc_polygon.h"
#include "core/threads/parallel.h"
#include "nav/graph_nodes.h"
#include "nav/layer_graph.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"

constexpr float LeastNodeDistance = RadiansPerKm;

// The first node of a cluster wins: a later one less than LeastNodeDistance from a node already
// kept is dropped, so the result depends on the order of the coast.
static std::vector<Vec3> PlaceNodes(const std::vector<CoastSegment>& coast, int layer) {
    std::vector<Vec3> nodes;
    for (const CoastSegment& segment : coast) {
        if (!segment.convex) continue;
        Vec3 node = PlaceGraphNode(segment, layer == LandLayer);
        auto isNear = [&](const Vec3& other) { return AngularDistance(node, other) < LeastNodeDistance; };
        if (std::ranges::none_of(nodes, isNear)) nodes.push_back(node);
    }
    return nodes;
}

std::shared_ptr<CPGraph> GenerateLayerGraph(const std::vector<CoastSegment>& coast, int layer, int rasterWidth) {
    ShowLoadingProgress("Generating CP Graph");
    auto graph = std::make_shared<CPGraph>();
    graph->layer = layer;
    graph->rasterWidth = rasterWidth;
    std::vector<GridSegment> segments(coast.size());
    for (size_t i = 0; i < coast.size(); i++) segments[i].arc.Set(coast[i].arc.start, coast[i].arc.end);
    graph->coast = SegmentGrid(std::move(segments));
    graph->nodes = PlaceNodes(coast, layer);
    graph->commonNodes = graph->nodes.size();

    ShowLoadingProgress("Adding connections to CP Graph");
    const std::vector<Vec3>& nodes = graph->nodes;
    // Each pair is tested once, by its first node; the second takes the result over.
    std::vector<std::vector<CPEdge>> following(nodes.size());
    // Each node has a list of its own to fill, so the tasks need no lock and their timing can't
    // change the order of edges.
    ParallelFor(0, nodes.size(), 8, [&](size_t first, size_t end) {
        for (size_t a = first; a < end; a++)
            for (size_t b = a + 1; b < nodes.size(); b++) {
                GreatCircleArc arc(nodes[a], nodes[b]);
                if (!graph->coast.FindCrossing(arc)) following[a].push_back({int32_t(b), arc.angle});
            }
    });
    // An edge from 2 to 5 stands in following[2] and is mirrored here into preceding[5]. With the
    // preceding part put first, a node's edges are sorted by target.
    std::vector<std::vector<CPEdge>> preceding(nodes.size());
    for (size_t a = 0; a < nodes.size(); a++)
        for (const CPEdge& edge : following[a]) preceding[edge.target].push_back({int32_t(a), edge.cost});
    for (size_t a = 0; a < nodes.size(); a++) {
        graph->firstEdge.push_back(int(graph->edges.size()));
        for (const auto* part : {&preceding[a], &following[a]})
            graph->edges.insert(graph->edges.end(), part->begin(), part->end());
    }
    graph->firstEdge.push_back(int(graph->edges.size()));
    return graph;
}
