/*
 * Builds routes that go over water to a landing place and on over land. A landing pair from the
 * map gives the water and land points; the water leg is searched first, a landing step is added,
 * and a land leg follows unless the target is within boarding distance. Steps are tagged by leg.
 * When a leg can't be found, the route is cut back to a single point and the caller gets false or
 * null.
 */
#include "core/threads/thread_settings.h"
#include "nav/path_search.h"
#include "nav/path_workers.h"
#include "state/map/map_struct.h"
#include "state/units/route.h"
#include "state/units/unit.h"

enum LegTag { WaterLeg = 0, LandingLeg = 1, LandLeg = 2 };

// A layer without a raster falls back to water. A thread with no search context of its own (-1)
// hands the search to a worker; others run it themselves.
static bool SearchLeg(Route& route, const MapStruct& map, int layer, const GlobePoint& from, const GlobePoint& to) {
    if (!map.MovementRasters[layer]) layer = WaterLayer;
    if (ThreadSettings().pathSearchContext == -1) return SearchGraphOnWorker(route, map, layer, from, to);
    return PathRequest(map, from, to, layer).Run(route);
}

static bool IsWithinBoarding(const MapStruct& map, const GlobePoint& a, const GlobePoint& b) {
    return GetGlobeDistanceInRangeUnits(a, b) <= map.BOARD_TOLERANCE;
}

// To the water point, which becomes the start when the landing place is in reach from there already.
static bool BuildWaterLeg(Route& route, const MapStruct& map, const GlobePoint& from, GlobePoint& waterPoint,
                          const GlobePoint& landPoint) {
    // No water has to be crossed to reach the boarding point here. Changing waterPoint matters to
    // the callers, which start the landing step from it and measure the distance to the target
    // from it.
    if (IsWithinBoarding(map, from, landPoint)) {
        route.ResetToPoint(from);
        waterPoint = from;
    } else if (!SearchLeg(route, map, WaterLayer, from, waterPoint)) {
        route.ResetToPoint(from);
        return false;
    }
    route.SetStepTags(WaterLeg);
    return true;
}

// The leg is searched into a route of its own so that the steps already in `route` survive.
static bool AppendLandLeg(Route& route, const MapStruct& map, const GlobePoint& from, const GlobePoint& to) {
    Route leg;
    if (!SearchLeg(leg, map, LandLayer, from, to)) {
        route.ResetToPoint(route.start);
        return false;
    }
    leg.SetStepTags(LandLeg);
    // Splicing moves the steps without copying them but knows nothing of the route's other fields,
    // so total and end are brought up to date by hand.
    route.steps.splice(route.steps.end(), leg.steps);
    route.total += leg.total;
    route.end = leg.end;
    return true;
}

bool BuildLandingRouteWithPoints(Route& route, const MapStruct& map, const GlobePoint& start,
                                 const GlobePoint& boardingPoint, const GlobePoint& landPoint,
                                 const GlobePoint& destination) {
    GlobePoint from = start, target = destination, waterPoint = boardingPoint;  // they may be the route's own
    if (!BuildWaterLeg(route, map, from, waterPoint, landPoint)) return false;
    // Tested after the water leg, as that may have moved waterPoint to the start. The landing step
    // then goes straight to the target, and landPoint is not visited.
    if (IsWithinBoarding(map, waterPoint, target)) {
        route.AppendStep(waterPoint, target, LandingLeg);
        return true;
    }
    route.AppendStep(waterPoint, landPoint, LandingLeg);
    return AppendLandLeg(route, map, landPoint, target);
}

// Chooses its legs as BuildLandingRouteWithPoints does, but lays the part after the water leg the
// other way round: the landing step runs from land to water, and the land leg is searched from the
// target to landPoint.
bool BuildReverseLandingRoute(Route& route, const MapStruct& map, const GlobePoint& start,
                              const GlobePoint& boardingPoint, const GlobePoint& landPoint,
                              const GlobePoint& destination) {
    GlobePoint from = start, target = destination, waterPoint = boardingPoint;
    if (!BuildWaterLeg(route, map, from, waterPoint, landPoint)) return false;
    if (IsWithinBoarding(map, waterPoint, target)) {
        route.AppendStep(target, waterPoint, LandingLeg);
        return true;
    }
    route.AppendStep(landPoint, waterPoint, LandingLeg);
    return AppendLandLeg(route, map, target, landPoint);
}

using RouteBuilder = decltype(BuildLandingRouteWithPoints);

// Returns the pair only if the whole route was built, so a result that isn't null means that
// `route` can be used. If no pair was found, the route is left untouched.
static const LandingPair* BuildVia(int id, const LandingPair* pair, RouteBuilder& build, Route& route,
                                   const MapStruct& map, const GlobePoint& from, const GlobePoint& target) {
    if (id < 0 || !pair) return nullptr;
    GlobePoint waterPoint(pair->water.x, pair->water.y), landPoint(pair->land.x, pair->land.y);
    return build(route, map, from, waterPoint, landPoint, target) ? pair : nullptr;
}

const LandingPair* FindRouteViaLanding(Route& route, const MapStruct& map, const GlobePoint& from,
                                       const GlobePoint& target, const Unit& unit, bool aroundUnit) {
    const LandingPair* pair = nullptr;
    int id = map.FindLandingPair(unit, target, pair, false, aroundUnit);
    return BuildVia(id, pair, BuildLandingRouteWithPoints, route, map, from, target);
}

const LandingPair* FindRouteViaLandingNearTarget(Route& route, const MapStruct& map, const GlobePoint& from,
                                                 const GlobePoint& target, const Unit& unit) {
    const LandingPair* pair = nullptr;
    int id = map.FindLandingPairNearTarget(unit, target, pair, false);
    return BuildVia(id, pair, BuildReverseLandingRoute, route, map, from, target);
}
