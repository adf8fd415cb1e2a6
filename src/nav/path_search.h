#pragma once

#include <cstdint>
#include <vector>

#include "core/geometry/globe.h"
#include "core/memory/player_set.h"

class EncodedMapRaster;
struct CPGraph;
struct GreatCircleArc;
struct GridSegment;
struct LandingPair;
struct MapStruct;
struct Route;
struct Unit;
struct UnitType;

// Ways over a movement layer. Any thread may search at any time. A route without a way keeps its start and end and has
// no steps; the answer is then false.

// Land units of a player stay on ground that is open to them if they can. `allowGeneral` lets them cross any territory
// when there is no such way; `includeEnemies` opens enemy land from the start. Player -1 and no type: what anybody may
// pass.
bool FindPath(Route& route, const MapStruct& map, const GlobePoint& from, const GlobePoint& to, int player,
              const UnitType* type, bool allowGeneral, bool includeEnemies);
bool FindPathForUnit(Route& route, const MapStruct& map, const GlobePoint& from, const GlobePoint& to, const Unit* unit,
                     bool allowGeneral, bool includeEnemies);
// Anew from the route's own start to its end.
bool FindPathForRecord(Route& route, const MapStruct& map, const Unit* unit);

// A search with everything that it takes from the world; it can then run on any thread while the world goes on.
struct PathRequest {
    PathRequest(const MapStruct& map, const GlobePoint& from, const GlobePoint& to, int layer)
        : map(map), from(from), to(to), layer(layer) {}
    PathRequest(const MapStruct& map, const GlobePoint& from, const GlobePoint& to, int player, const UnitType* type,
                bool allowGeneral, bool includeEnemies);
    bool Run(Route& route) const;

    const MapStruct& map;
    GlobePoint from, to;
    int layer;
    PlayerSet territory;  // players whose land is open; nobody when it doesn't matter
    bool allowGeneral = true;
};

// Territory doesn't matter.
bool SearchGeneral(Route& route, const CPGraph& graph, const EncodedMapRaster& raster, const GlobePoint& from,
                   const GlobePoint& to);
// Over territory of these owners alone.
bool SearchRestricted(Route& route, const CPGraph& graph, const EncodedMapRaster& raster, const GlobePoint& from,
                      const GlobePoint& to, PlayerSet owners);

// ---- How long many ways are, where territory doesn't matter ----

// A place to go to, and the nodes that see it.
struct WaysEnd {
    WaysEnd(const CPGraph& graph, const EncodedMapRaster& raster, const GlobePoint& to);

    GlobePoint place;
    int area;
    struct LastStep {
        int32_t node;
        float length;
    };
    std::vector<LastStep> lastSteps;
};

// Finds the ways from a place to all nodes in the time of a few searches, and then tells at once how far any other is.
class WaysFrom {
  public:
    WaysFrom(const CPGraph& graph, const EncodedMapRaster& raster, const GlobePoint& from);
    const GlobePoint& Place() const { return m_place; }
    float LengthTo(const WaysEnd& end) const;  // in radians, as the route's total; infinite without a way

  private:
    const CPGraph& m_graph;
    GlobePoint m_place;
    int m_area;
    std::vector<float> m_lengths;  // by node
};

// ---- Over water to a landing place and on over land ----

// Null when there is no such way. The pair stays where it is while the map lives.
const LandingPair* FindRouteViaLanding(Route& route, const MapStruct& map, const GlobePoint& from,
                                       const GlobePoint& target, const Unit& unit, bool aroundUnit);
// The ship sails to a landing place near a unit ashore, which comes to meet it. The steps stand in the order ship's
// way, boarding, unit's way, so they don't all follow one another.
const LandingPair* FindRouteViaLandingNearTarget(Route& route, const MapStruct& map, const GlobePoint& from,
                                                 const GlobePoint& target, const Unit& unit);
bool BuildLandingRouteWithPoints(Route& route, const MapStruct& map, const GlobePoint& from,
                                 const GlobePoint& waterPoint, const GlobePoint& landPoint, const GlobePoint& target);
bool BuildReverseLandingRoute(Route& route, const MapStruct& map, const GlobePoint& from, const GlobePoint& waterPoint,
                              const GlobePoint& landPoint, const GlobePoint& target);

// ---- Straight moves ----

// What stands in the way in a movement layer; null when it is free. Borders never do.
const GridSegment* FindBlockingSegment(const MapStruct& map, const GreatCircleArc& arc, int layer);
const GridSegment* FindBlockingSegmentForUnit(const MapStruct& map, const GreatCircleArc& arc, const Unit* unit);
const GridSegment* FindBlockingSegmentBetween(const MapStruct& map, const Vec3& from, const Vec3& to, int layer);
const GridSegment* FindBlockingSegmentBetweenForUnit(const MapStruct& map, const GlobePoint& from, const GlobePoint& to,
                                                     const Unit* unit);
