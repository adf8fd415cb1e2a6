#include "core/unbuilt.h"

#include "core/globe.h"
#include "nav/border_set.h"
#include "nav/layer_graph.h"
#include "nav/path_search.h"
#include "nav/path_workers.h"
#include "nav/route.h"
#include "world/region.h"

void BorderLine::RemoveCollinearPoints() { UNBUILT(); }
void MatchInternalBorderEdges(const std::vector<std::unique_ptr<Region>>&) { UNBUILT(); }

void StartPathWorkers() { UNBUILT(); }
void StopPathWorkerThreads() { UNBUILT(); }
void StopPathWorkers() { UNBUILT(); }
void PurgePathJobs(bool, int64_t) { UNBUILT(); }
void QueueTransportJob(TransportJob&) { UNBUILT(); }

void Route::Draw(const MapStruct&, const RouteStyle&, const DrawOptions&) { UNBUILT(); }
void Route::DrawLegs(const MapStruct&, const RouteStyle&, const RouteStyle&, const DrawOptions&) const { UNBUILT(); }

bool FindPath(Route&, const MapStruct&, const GlobePoint&, const GlobePoint&, int, const UnitType*, bool, bool) {
    UNBUILT();
    return false;
}
bool FindPathForUnit(Route&, const MapStruct&, const GlobePoint&, const GlobePoint&, const Unit*, bool, bool) {
    UNBUILT();
    return false;
}
bool FindPathForRecord(Route&, const MapStruct&, const Unit*) {
    UNBUILT();
    return false;
}
const LandingPair* FindRouteViaLanding(Route&, const MapStruct&, const GlobePoint&, const GlobePoint&, const Unit&,
                                       bool) {
    UNBUILT();
    return nullptr;
}
const LandingPair* FindRouteViaLandingNearTarget(Route&, const MapStruct&, const GlobePoint&, const GlobePoint&,
                                                 const Unit&) {
    UNBUILT();
    return nullptr;
}
bool ReplanLandingRoute(Route&, const MapStruct&, const Vec3&, const Vec3&) {
    UNBUILT();
    return false;
}
const GridSegment* FindBlockingSegment(const MapStruct&, const GreatCircleArc&, int) {
    UNBUILT();
    return nullptr;
}
const GridSegment* FindBlockingSegmentForUnit(const MapStruct&, const GreatCircleArc&, const Unit*) {
    UNBUILT();
    return nullptr;
}
const GridSegment* FindBlockingSegmentBetween(const MapStruct&, const GlobePoint&, const GlobePoint&, int) {
    UNBUILT();
    return nullptr;
}
const GridSegment* FindBlockingSegmentBetweenForUnit(const MapStruct&, const GlobePoint&, const GlobePoint&,
                                                     const Unit*) {
    UNBUILT();
    return nullptr;
}
