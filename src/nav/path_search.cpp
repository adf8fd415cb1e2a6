/*
 * Finds the shortest way over a graph of nodes that see one another, with straight steps joining
 * both ends to it. A request picks the layer and the players whose land is open; the search then
 * runs under one of two sets of rules, which say what nodes, edges and straight lines count. If
 * the restricted search fails, the general one may follow. For lengths alone, one pass from a
 * place serves many ends. Searches on one thread share their memory, so only one may be under way
 * there at a time.
 */
#include "nav/path_search.h"

#include <algorithm>
#include <limits>
#include <queue>
#include <vector>

#include "core/threads/thread_settings.h"
#include "nav/layer_graph.h"
#include "nav/path_workers.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/route.h"
#include "state/units/unit.h"

namespace {

struct NodeState {
    uint32_t search = 0;  // the rest counts for this one alone
    enum : uint8_t { Untouched, Open, Closed } state = Untouched;
    bool seesGoal = false;  // the way to the goal may be tried from here
    float g = 0;            // the way from the start; f is that and h, the distance to the goal
    float h = 0;
    int32_t parent = -1;
    // An entry with another order is out of date: the node was reached by a shorter way after that
    // entry went in.
    int64_t order = 0;  // of its entry in the open list
};

// What a search needs to remember, by node. Each thread keeps one for all its searches; nothing is cleared between.
struct SearchMemory {
    std::vector<NodeState> nodes;
    uint32_t search = 0;

    void Begin(size_t nodeCount) {
        if (nodes.size() < nodeCount) nodes.resize(nodeCount);
        // Numbers start at 1, so a new node with its 0 never looks current. When the counter runs
        // over to 0, old numbers could come up again, so all nodes are wiped and counting
        // restarts.
        if (++search == 0) {
            nodes.assign(nodes.size(), {});
            search = 1;
        }
    }
};
thread_local SearchMemory ThreadMemory;

struct OpenEntry {
    float f;
    int64_t order;
    int32_t node;
    // The cheapest first, of equal ones the lowest order.
    bool operator<(const OpenEntry& other) const { return f != other.f ? f > other.f : order > other.order; }
};

// An entry node not yet tested for sight from the start. Its f is the least that a way through it
// can cost; the node number settles ties the same way each time.
struct StartCandidate {
    float f, g;
    int32_t node;
    bool operator<(const StartCandidate& other) const { return f != other.f ? f > other.f : node < other.node; }
};

// Territory doesn't matter: any node off a coast serves, and any way that only crosses borders.
struct GeneralRules {
    // Takes the territory once and holds it, so that a whole search works with the same one.
    explicit GeneralRules(const CPGraph& graph) : graph(graph), territory(graph.GetTerritory()) {}

    bool IsBlocked(const GreatCircleArc& arc) const { return graph.coast.FindCrossing(arc); }
    bool IsUsable(int32_t, int edge) const { return !territory || territory->edgeUses[edge] != CPTerritory::Border; }
    template <class Visit>
    void VisitEntryNodes(Visit&& visit) const {
        size_t common = territory ? graph.commonNodes : graph.nodes.size();
        for (size_t node = 0; node < common; node++) visit(int32_t(node));
        if (territory) std::ranges::for_each(territory->singleRegionNodes, visit);
    }

    const CPGraph& graph;
    std::shared_ptr<const CPTerritory> territory;
};

// Only over land of some players.
struct RestrictedRules {
    // The other methods read the territory without a check, so the caller has to make sure that
    // there is one before it searches.
    RestrictedRules(const CPGraph& graph, PlayerSet owners)
        : graph(graph), territory(graph.GetTerritory()), owners(owners) {}

    bool IsOpen(int owner) const { return owners.Has(owner); }
    bool IsBlocked(const GreatCircleArc& arc) const {
        // A border blocks only where just one of its two regions is open. With players 1 and 2
        // open, a line from land of 1 to land of 2 passes, but one that goes on to land of 3
        // doesn't.
        return graph.coast.FindCrossing(arc) || graph.borderSegments.FindCrossing(arc, [&](size_t border) {
            auto [a, b] = graph.borders[border];
            return IsRegionOpen(a) != IsRegionOpen(b);
        });
    }
    // A closed owner of the node rules the edge out unless the edge is neutral, and an edge marked
    // SameOwner needs no further test. The others need every region in their list open; an empty
    // list passes.
    bool IsUsable(int32_t node, int edge) const {
        CPTerritory::EdgeUse use = CPTerritory::EdgeUse(territory->edgeUses[edge]);
        uint8_t owner = territory->nodeOwners[node];
        if (use != CPTerritory::Neutral && owner != CPTerritory::AnyOwner && !IsOpen(owner)) return false;
        if (use == CPTerritory::SameOwner) return true;
        const CPEdge& way = graph.edges[edge];
        const int16_t* regions = graph.edgeRegions.data() + way.firstRegion;
        return std::all_of(regions, regions + way.regionCount, [&](int16_t region) { return IsRegionOpen(region); });
    }
    template <class Visit>
    void VisitEntryNodes(Visit&& visit) const {
        for (size_t node = 0; node < graph.commonNodes; node++) visit(int32_t(node));
        for (int owner : owners) std::ranges::for_each(territory->ownerNodes[owner], visit);
    }

    const CPGraph& graph;
    std::shared_ptr<const CPTerritory> territory;
    PlayerSet owners;

  private:
    bool IsRegionOpen(int region) const {
        return region >= 0 && region < MaxRegions && IsOpen(territory->regionOwners[region]);
    }
};

// A* over nodes that see one another. Straight lines from the start and to the goal, which cost most, are tested only
// when their turn comes.
template <class Rules>
class Search {
  public:
    Search(const Rules& rules, const Vec3& start, const Vec3& goal)
        : rules(rules), graph(rules.graph), start(start), goal(goal) {
        memory.Begin(graph.nodes.size());
    }

    // The nodes on the way, in order; false without a way.
    bool Run(std::vector<int32_t>& way) {
        ListCandidates();
        while (true) {
            TakeCandidates();
            if (open.empty()) return false;
            int32_t node = open.front().node;
            std::pop_heap(open.begin(), open.end());
            open.pop_back();
            NodeState& state = memory.nodes[node];
            // h is the straight distance to the goal, so when that line is free, f is the true
            // length. No other entry or candidate has a lower f by now, so the first hit is the
            // shortest way.
            if (state.seesGoal && !rules.IsBlocked(GreatCircleArc(graph.nodes[node], goal))) {
                for (; node >= 0; node = memory.nodes[node].parent) way.push_back(node);
                std::ranges::reverse(way);
                return true;
            }
            // Not tested again if a shorter way opens the node once more, as the line to the goal
            // stays blocked.
            state.seesGoal = false;
            state.state = NodeState::Closed;
            for (int edge = graph.firstEdge[node]; edge < graph.firstEdge[node + 1]; edge++)
                if (rules.IsUsable(node, edge)) Reach(graph.edges[edge].target, state.g + graph.edges[edge].cost, node);
        }
    }

  private:
    NodeState& Touch(int32_t node) {
        NodeState& state = memory.nodes[node];
        if (state.search != memory.search) {
            state = {memory.search};
            state.h = AngularDistance(graph.nodes[node], goal);
        }
        return state;
    }

    void ListCandidates() {
        rules.VisitEntryNodes([&](int32_t node) {
            NodeState& state = Touch(node);
            state.seesGoal = true;
            float g = AngularDistance(start, graph.nodes[node]);
            candidates.push_back({g + state.h, g, node});
        });
        std::make_heap(candidates.begin(), candidates.end());
    }

    // Those that may lie on a shorter way than the open nodes.
    void TakeCandidates() {
        while (!candidates.empty()) {
            // Entries out of date are dropped first, since the front of the heap has to be a live
            // one for the comparison with the best candidate.
            while (!open.empty() && memory.nodes[open.front().node].order != open.front().order) {
                std::pop_heap(open.begin(), open.end());
                open.pop_back();
            }
            StartCandidate best = candidates.front();
            // An open node at f 0.50 goes before a candidate at 0.52, whose line needn't be tested
            // yet. A candidate at 0.48 is tested now and opened if its line is free.
            if (!open.empty() && open.front().f <= best.f) return;
            std::pop_heap(candidates.begin(), candidates.end());
            candidates.pop_back();
            if (!rules.IsBlocked(GreatCircleArc(start, graph.nodes[best.node]))) Reach(best.node, best.g, -1);
        }
        // The loop above may end, or not run at all, with old entries in front, but Run takes the
        // front as it is.
        while (!open.empty() && memory.nodes[open.front().node].order != open.front().order) {
            std::pop_heap(open.begin(), open.end());
            open.pop_back();
        }
    }

    void Reach(int32_t node, float g, int32_t parent) {
        NodeState& state = Touch(node);
        if (state.state != NodeState::Untouched && g >= state.g) return;
        // Of nodes that look equal the one found last goes first; one that a longer way had found before goes last.
        count++;
        // The count never repeats, so the order also tells live entries from old ones. At equal f,
        // a node with -3 goes before one with -2. An open node reached anew from another node
        // gets, say, +4 and goes after both.
        state.order = state.state == NodeState::Open && parent >= 0 ? count : -count;
        state.state = NodeState::Open;
        state.g = g;
        state.parent = parent;
        open.push_back({g + state.h, state.order, node});
        std::push_heap(open.begin(), open.end());
    }

    // Bound to the memory of the thread that constructs the search, so Run has to happen on that
    // same thread.
    SearchMemory& memory = ThreadMemory;
    const Rules& rules;
    const CPGraph& graph;
    Vec3 start, goal;
    std::vector<StartCandidate> candidates;
    std::vector<OpenEntry> open;
    int64_t count = 0;
};

constexpr int NoArea = 0xFFFF;

void BeginRoute(Route& route, const GlobePoint& from, const GlobePoint& to) {
    route.Clear();
    route.start = from;
    route.end = to;
}

template <class Rules>
bool SearchWay(Route& route, const Rules& rules, const EncodedMapRaster& raster, const GlobePoint& from,
               const GlobePoint& to) {
    BeginRoute(route, from, to);
    int area = DecodeCellConnectionArea(raster.SampleAt(from.mapX, from.mapY));
    // Without this, a search between separate areas would go through all nodes it can reach before
    // giving up.
    if (area == NoArea || area != DecodeCellConnectionArea(raster.SampleAt(to.mapX, to.mapY))) return false;

    std::vector<int32_t> way;
    // If the straight line is free, `way` stays empty and the route is a single step. With nodes 4
    // and 9 on the way there are three: start to 4, 4 to 9, and 9 to the end.
    if (rules.IsBlocked(GreatCircleArc(from.vector, to.vector)) &&
        !Search<Rules>(rules, from.vector, to.vector).Run(way))
        return false;
    Vec3 point = from.vector;
    auto go = [&](const Vec3& next) {
        route.steps.push_back({0, GreatCircleArc(point, next)});
        route.total += route.steps.back().arc.angle;
        point = next;
    };
    for (int32_t node : way) go(rules.graph.nodes[node]);
    go(to.vector);
    return true;
}

constexpr float NoWay = std::numeric_limits<float>::infinity();

// The players over whose land the way may lead; nobody when territory doesn't matter.
PlayerSet CollectOpenTerritory(const MapStruct& map, const GlobePoint& from, const GlobePoint& to, int player,
                               bool includeEnemies) {
    const PlayerSet allies = GetAllyMask(player);
    PlayerSet owners = GetSideMask(player);
    if (includeEnemies) owners |= GetEnemyMask(player);
    for (const GlobePoint* point : {&from, &to}) {
        int32_t cell = EncodeCellOwner(0, NoOwner);
        map.SampleOwnershipRaster(point->mapX, point->mapY, cell);
        int owner = DecodeCellOwner(cell);
        if (owner < NoOwner) {
            owners.Add(owner);
            continue;
        }
        PlayerSet sharers = map.GetRegionOwnerMaskAt(point->mapX, point->mapY);
        // Nobody holds this end: the empty set drops the restriction for the whole request,
        // including the players gathered so far.
        if (!sharers) return {};
        // Shared land at the start adds its holders only if none of them is an ally; at the end it
        // always does. If an allied player 2 shares the region with player 5, starting there
        // doesn't open the land of 5, but going there does.
        if (point == &to || !(sharers & allies)) owners |= sharers;
    }
    return owners;
}

}  // namespace

bool SearchGeneral(Route& route, const CPGraph& graph, const EncodedMapRaster& raster, const GlobePoint& from,
                   const GlobePoint& to) {
    return SearchWay(route, GeneralRules(graph), raster, from, to);
}

bool SearchRestricted(Route& route, const CPGraph& graph, const EncodedMapRaster& raster, const GlobePoint& from,
                      const GlobePoint& to, PlayerSet owners) {
    RestrictedRules rules(graph, owners);
    if (!rules.territory) return SearchGeneral(route, graph, raster, from, to);
    return SearchWay(route, rules, raster, from, to);
}

PathRequest::PathRequest(const MapStruct& map, const GlobePoint& from, const GlobePoint& to, int player,
                         const UnitType* type, bool allowGeneral, bool includeEnemies)
    : map(map), from(from), to(to), allowGeneral(allowGeneral) {
    const PublishedRaster* raster;
    layer = map.SelectWaterRasterForUnitType(type, raster);
    const std::shared_ptr<CPGraph>& graph = map.CPGraphSlots[layer];
    // The territory stays empty for other layers, for player -1 and for a graph without territory,
    // which makes Run search generally.
    if (player >= 0 && player < MaxMapPlayers && layer == LandLayer && graph && graph->hasTerritory)
        territory = CollectOpenTerritory(map, from, to, player, includeEnemies);
}

bool PathRequest::Run(Route& route) const {
    const std::shared_ptr<CPGraph>& graph = map.CPGraphSlots[layer];
    RasterReader raster = map.GetLayerRaster(layer).Read();
    if (!graph || !raster) {
        BeginRoute(route, from, to);
        return false;
    }
    if (territory) {
        if (SearchRestricted(route, *graph, *raster, from, to, territory)) return true;
        if (!allowGeneral) return false;
    }
    return SearchGeneral(route, *graph, *raster, from, to);
}

bool FindPath(Route& route, const MapStruct& map, const GlobePoint& from, const GlobePoint& to, int player,
              const UnitType* type, bool allowGeneral, bool includeEnemies) {
    PathRequest query(map, from, to, player, type, allowGeneral, includeEnemies);
    return ThreadSettings().pathSearchContext == -1 ? FindPathOnWorker(query, route) : query.Run(route);
}

bool FindPathForUnit(Route& route, const MapStruct& map, const GlobePoint& from, const GlobePoint& to, const Unit* unit,
                     bool allowGeneral, bool includeEnemies) {
    // Player -1 keeps the territory empty, so `includeEnemies` has no effect here.
    if (!unit) return FindPath(route, map, from, to, -1, nullptr, true, includeEnemies);
    return FindPath(route, map, from, to, unit->Owner, unit->Type, allowGeneral, includeEnemies);
}

bool FindPathForRecord(Route& route, const MapStruct& map, const Unit* unit) {
    // The request copies both points before the search clears the route, so the route can supply
    // its own ends.
    return FindPathForUnit(route, map, route.start, route.end, unit, true, true);
}

// ---- How long many ways are ----

WaysEnd::WaysEnd(const CPGraph& graph, const EncodedMapRaster& raster, const GlobePoint& to)
    : place(to), area(DecodeCellConnectionArea(raster.SampleAt(to.mapX, to.mapY))) {
    const GeneralRules rules(graph);
    // Costs a line test for each entry node, but only once for this end, however many starts are
    // measured against it.
    rules.VisitEntryNodes([&](int32_t node) {
        const GreatCircleArc step(graph.nodes[node], to.vector);
        if (!rules.IsBlocked(step)) lastSteps.push_back({node, step.angle});
    });
}

// Spreads out from the place, shortest length first, until no node can be reached by a shorter
// way. The object keeps only a reference to the graph, which has to outlive it.
WaysFrom::WaysFrom(const CPGraph& graph, const EncodedMapRaster& raster, const GlobePoint& from)
    : m_graph(graph),
      m_place(from),
      m_area(DecodeCellConnectionArea(raster.SampleAt(from.mapX, from.mapY))),
      m_lengths(graph.nodes.size(), NoWay) {
    using Reached = std::pair<float, int32_t>;  // the length, and the node
    std::priority_queue<Reached, std::vector<Reached>, std::greater<>> open;
    auto reach = [&](int32_t node, float length) {
        if (length >= m_lengths[node]) return;
        m_lengths[node] = length;
        open.emplace(length, node);
    };
    const GeneralRules rules(graph);
    rules.VisitEntryNodes([&](int32_t node) {
        const GreatCircleArc step(from.vector, graph.nodes[node]);
        if (!rules.IsBlocked(step)) reach(node, step.angle);
    });
    while (!open.empty()) {
        const auto [length, node] = open.top();
        open.pop();
        // A shorter way to this node was found after the entry went in, and that one has been
        // handled already.
        if (length > m_lengths[node]) continue;
        for (int edge = graph.firstEdge[node]; edge < graph.firstEdge[node + 1]; edge++)
            if (rules.IsUsable(node, edge)) reach(graph.edges[edge].target, length + graph.edges[edge].cost);
    }
}

float WaysFrom::LengthTo(const WaysEnd& end) const {
    if (m_area == NoArea || m_area != end.area) return NoWay;
    const GreatCircleArc straight(m_place.vector, end.place.vector);
    // A free straight line is shorter than any way over nodes, so the lengths aren't needed.
    if (!GeneralRules(m_graph).IsBlocked(straight)) return straight.angle;
    float shortest = NoWay;
    // The start and the end must be built from the same graph, as they meet by node number. Sums
    // of 0.30 + 0.10 and 0.25 + 0.20 give 0.40. Unreached nodes are infinite and stay so in the
    // sum, so they can't win.
    for (const WaysEnd::LastStep& step : end.lastSteps)
        shortest = std::min(shortest, m_lengths[step.node] + step.length);
    return shortest;
}

// ---- Straight moves ----

const GridSegment* FindBlockingSegment(const MapStruct& map, const GreatCircleArc& arc, int layer) {
    const std::shared_ptr<CPGraph>& graph = map.CPGraphSlots[layer];
    // A layer without a graph gives null too, which callers read as a free line.
    return graph ? graph->coast.FindCrossing(arc) : nullptr;
}

const GridSegment* FindBlockingSegmentForUnit(const MapStruct& map, const GreatCircleArc& arc, const Unit* unit) {
    const PublishedRaster* raster;
    // Only the layer matters here; the raster that comes with it isn't used.
    return FindBlockingSegment(map, arc, map.SelectWaterRasterForUnit(unit, raster));
}

const GridSegment* FindBlockingSegmentBetween(const MapStruct& map, const Vec3& from, const Vec3& to, int layer) {
    return FindBlockingSegment(map, GreatCircleArc(from, to), layer);
}

const GridSegment* FindBlockingSegmentBetweenForUnit(const MapStruct& map, const GlobePoint& from, const GlobePoint& to,
                                                     const Unit* unit) {
    return FindBlockingSegmentForUnit(map, GreatCircleArc(from.vector, to.vector), unit);
}
