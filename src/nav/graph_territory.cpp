/*
 * Works out what the present owners of regions mean for the nodes and edges of the land graph. A
 * maker builds a complete new territory from the graph and a copy of the owner table, and only
 * then is it put in place of the old one. Searches that hold the old one through its shared
 * pointer can finish with it.
 */
#include <algorithm>

#include "nav/layer_graph.h"
#include "state/map/map_struct.h"

std::shared_ptr<const CPTerritory> CPGraph::GetTerritory() const {
    std::lock_guard hold(territoryLock);
    return territory;
}

// The swap leaves the old territory in the parameter, which outlives the lock guard, so if this
// was its last holder it is freed after the lock is released.
void CPGraph::SetTerritory(std::shared_ptr<const CPTerritory> made) {
    std::lock_guard hold(territoryLock);
    territory.swap(made);
}

namespace {

class TerritoryMaker {
  public:
    TerritoryMaker(const CPGraph& graph, const OwnerTable& owners) : graph(graph) { made.regionOwners = owners; }

    // Good for one call, since the result is moved out. The owners of all nodes must be known
    // before the edges are judged, because an edge may lead to a node with a higher number.
    std::shared_ptr<const CPTerritory> Make() {
        for (size_t node = 0; node < graph.nodes.size(); node++) {
            uint8_t owner = OwnerOf(node);
            made.nodeOwners.push_back(owner);
            if (IsInOneRegion(node)) made.singleRegionNodes.push_back(int32_t(node));
            if (owner < NoOwner) made.ownerNodes[owner].push_back(int32_t(node));
        }
        made.edgeUses.reserve(graph.edges.size());
        for (size_t node = 0; node < graph.nodes.size(); node++)
            for (int i = graph.firstEdge[node]; i < graph.firstEdge[node + 1]; i++)
                made.edgeUses.push_back(UseOf(node, graph.edges[i]));
        return std::make_shared<const CPTerritory>(std::move(made));
    }

  private:
    uint8_t RegionOwner(int region) const {
        return region >= 0 && region < MaxRegions ? made.regionOwners[region] : uint8_t(NoOwner);
    }
    const CPOwnerRecord* RecordOf(size_t node) const {
        return node < graph.commonNodes ? nullptr : &graph.ownerRecords[node - graph.commonNodes];
    }
    bool IsInOneRegion(size_t node) const {
        const CPOwnerRecord* record = RecordOf(node);
        return record && record->b == -1;
    }

    // NoOwner also marks a node that is of no use now: if b and c both belong to player 2, that
    // border parts nobody and the corner needs no way around it. A pair of two -1 is no border and
    // doesn't count.
    uint8_t OwnerOf(size_t node) const {
        const CPOwnerRecord* record = RecordOf(node);
        if (!record || (record->b == -1 && record->a == -1)) return CPTerritory::AnyOwner;
        auto isOneOwners = [&](int a, int b) { return (a != -1 || b != -1) && RegionOwner(a) == RegionOwner(b); };
        if (record->b != -1 && (isOneOwners(record->b, record->c) || isOneOwners(record->d, record->e))) return NoOwner;
        return RegionOwner(record->a);
    }

    uint8_t UseOf(size_t node, const CPEdge& edge) const {
        bool toOneRegion = IsInOneRegion(edge.target);
        if (made.nodeOwners[node] == NoOwner)
            return toOneRegion && IsInOneRegion(node) ? CPTerritory::Neutral : CPTerritory::Border;
        const int16_t* regions = graph.edgeRegions.data() + edge.firstRegion;
        bool oneOwner = made.nodeOwners[edge.target] != NoOwner;
        // An edge with no pairs keeps oneOwner as it is. With regions 3, 4, 4, 7 owned by 1, 1, 1,
        // 2 the second pair differs, so the edge is not SameOwner.
        for (int i = 0; i + 1 < edge.regionCount; i += 2)
            oneOwner &= RegionOwner(regions[i]) == RegionOwner(regions[i + 1]);
        if (oneOwner) return CPTerritory::SameOwner;
        return toOneRegion ? CPTerritory::Neutral : CPTerritory::Border;
    }

    const CPGraph& graph;
    CPTerritory made;
};

}  // namespace

void RefreshGraphOwnership(MapStruct& map) {
    const std::shared_ptr<CPGraph>& graph = map.CPGraphSlots[LandLayer];
    if (graph && graph->hasTerritory) graph->SetTerritory(TerritoryMaker(*graph, map.RegionOwnerTable).Make());
}
