#include "core/unbuilt.h"

#include "nav/border_set.h"
#include "nav/layer_graph.h"
#include "nav/path_search.h"
#include "nav/path_workers.h"
#include "world/region.h"

void MatchInternalBorderEdges(const std::vector<std::unique_ptr<Region>>&) { UNBUILT(); }

void RefreshGraphOwnership(MapStruct&) { UNBUILT(); }

void LoadLayerVectorMap(MapStruct&, int, const char*) { UNBUILT(); }

void ReadConditionalFile(MapStruct&, const char*) { UNBUILT(); }

void StopPathWorkers() { UNBUILT(); }

bool FindPath(Route&, const MapStruct&, const GlobePoint&, const GlobePoint&, int, const UnitType*, bool, bool) {
    UNBUILT();
    return false;
}

bool FindPathForUnit(Route&, const MapStruct&, const GlobePoint&, const GlobePoint&, const Unit*, bool, bool) {
    UNBUILT();
    return false;
}

const GridSegment* FindBlockingSegment(const MapStruct&, const GreatCircleArc&, int) {
    UNBUILT();
    return nullptr;
}

void TruncateToLength(Route&, float) { UNBUILT(); }
