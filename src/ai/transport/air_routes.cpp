/*
 * Estimates how bases with aircraft can bring a cargo to its goal, also by handing it on from base
 * to base. The constructor works out the hops between the bases once; for a destination,
 * EstimateOptions gets the quickest ways from SolveRouteGraph and adds the pick-up. A way that
 * can't be used carries NoEstimate, and the comparisons count on that being larger than a real
 * time.
 */
#include "ai/transport/air_routes.h"

#include "ai/plans/tools.h"
#include "nav/path_search.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "world/landing.h"

AirRouteGraph::AirRouteGraph(const TransportSurvey& survey, const std::vector<PlanSnapshot>& bases,
                             const CargoSnapshot& cargo)
    : m_survey(survey), m_cargo(cargo) {
    for (const PlanSnapshot& base : bases) {
        UnitType* aircraft = FindHostFor(*base.type, survey.player, *cargo.type);
        if (!aircraft || !IsFlyingClass(aircraft->UnitClass)) continue;
        // Hop times are divided by this speed, so aircraft that don't move are left out.
        if (const float speed = GetMovementSpeed(*aircraft, survey.player); speed > 0)
            m_bases.push_back({&base, aircraft, speed, GetEffectiveAttackRadius(*aircraft, survey.player)});
    }
    // Needs the finished list of bases: a position in hops is the same position in m_bases, and
    // the base itself gets an unusable entry to keep the two in step.
    for (Base& from : m_bases)
        for (const Base& to : m_bases)
            from.hops.push_back(&from == &to ? Hop{} : EstimateHop(from, to.place->position, to.place->area));
}

bool AirRouteGraph::CanWalk(const GlobePoint& from, const GlobePoint& to) const {
    return m_survey.CanWalk(GetRegionByIndex(RegionIndexAt(from)), GetRegionByIndex(RegionIndexAt(to)));
}

// As far as the aircraft get straight towards the goal.
AirRouteGraph::Hop AirRouteGraph::DropOnTheLine(const Base& from, const GlobePoint& to, bool sameArea) const {
    const PlanSnapshot& base = *from.place;
    GlobePoint drop;
    if (!FindApproachPoint(*CurrentMap, base.type, m_survey.player, base.position, m_cargo.type, from.reach, to,
                           drop) ||
        !CanWalk(drop, to))
        return {};
    float walkKm = GetGlobeDistanceInRangeUnits(drop, to);
    // Within one area the straight distance is replaced by the length of a real path; without a
    // path there is no hop.
    if (sameArea) {
        Route way;
        if (!FindPath(way, *CurrentMap, drop, to, m_survey.player, m_cargo.type, true, true)) return {};
        walkKm = way.total * KmPerRadian;
    }
    // Flying 600 km at speed 300 and walking 20 km at speed 10 makes 2 + 2 = 4.
    return {GetGlobeDistanceInRangeUnits(base.position, drop) / from.speed + walkKm / m_cargo.speed, drop};
}

// As far as they get along the way that the cargo would walk.
AirRouteGraph::Hop AirRouteGraph::DropOnTheRoad(const Base& from, const GlobePoint& to) const {
    const PlanSnapshot& base = *from.place;
    GlobePoint drop;
    float walkKm = 0;
    if (!FindUnloadPointAlongPath(*CurrentMap, base.type, m_survey.player, base.position, m_cargo.type, from.reach, to,
                                  drop, walkKm) ||
        !CanWalk(drop, to))
        return {};
    return {GetGlobeDistanceInRangeUnits(base.position, drop) / from.speed + walkKm / m_cargo.speed, drop};
}

AirRouteGraph::Hop AirRouteGraph::EstimateHop(const Base& from, const GlobePoint& to, int area) const {
    const float km = GetGlobeDistanceInRangeUnits(from.place->position, to);
    if (km <= 0) return {};
    if (from.reach > km) return {km / from.speed, to};
    if (m_cargo.speed <= 0) return {};  // it would have to walk the rest
    const bool sameArea = from.place->area == area;
    // The road is tried within one area. When both ways fail, the unusable alongRoad is returned.
    const Hop straight = DropOnTheLine(from, to, sameArea), alongRoad = sameArea ? DropOnTheRoad(from, to) : Hop{};
    return straight.time < alongRoad.time ? straight : alongRoad;
}

// For each base its first drop and the time to the destination.
std::vector<AirRouteGraph::Hop> AirRouteGraph::SolveRouteGraph(const GlobePoint& destination) const {
    const int area = GetAreaFor(*m_cargo.type, destination);
    std::vector<Hop> best;
    std::vector<size_t> open;
    for (const Base& base : m_bases) {
        open.insert(open.begin(), best.size());
        best.push_back(EstimateHop(base, destination, area));
    }
    while (!open.empty()) {
        // Times don't fall below 0, so the nearest open base can't gain from the others and its
        // time is final.
        const auto nearest = std::ranges::min_element(open, {}, [&](size_t base) { return best[base].time; });
        const size_t relay = *nearest;
        open.erase(nearest);
        for (size_t base : open) {
            const Hop& hop = m_bases[base].hops[relay];
            // If a base needs 10 directly, but 4 to a relay that needs 3, it gets 7 and the drop
            // of that first flight.
            if (hop.time + best[relay].time < best[base].time) best[base] = {hop.time + best[relay].time, hop.drop};
        }
    }
    return best;
}

std::vector<TransportOption> AirRouteGraph::EstimateOptions(const CargoSnapshot& cargo) const {
    const std::vector<Hop> ways = SolveRouteGraph(cargo.destination);
    std::vector<TransportOption> options;
    for (size_t i = 0; i < m_bases.size(); i++) {
        MaybeOption option = EstimatePickUp(m_survey, *m_bases[i].place, cargo, *m_bases[i].aircraft, false);
        if (!option || !IsEstimated(ways[i].time)) continue;
        option->DropPoint = ways[i].drop;
        // A first flight that ends at a relay base is marked too.
        if (!ArePointsNearlyEqual(option->DropPoint, cargo.destination)) option->Opt |= DroppedShort;
        // Covers the whole way with later flights and walking, so FinishTime is set to 0: approach
        // 2 and way 7 cost 9.
        option->LegTime = ways[i].time;
        option->FinishTime = 0;
        option->Cost = option->ApproachTime + option->LegTime;
        option->RecomputeWait = true;
        options.push_back(*option);
    }
    return options;
}
