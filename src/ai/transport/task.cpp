/*
 * Prices the ways a cargo could travel: a ship's new route, a route shared with other cargoes, or
 * a lift by aircraft from a base. The Make functions copy what the estimates need out of live
 * plans, so that these work on snapshots instead of units. RunTransportJob prices a task's fixed
 * pairings first, then its waiting cargoes against the candidate carriers, and appends what it
 * finds to Results. An estimate that finds no way returns an empty option, which is dropped.
 */
#include "ai/transport/task.h"

#include "ai/missions/regions.h"
#include "ai/plans/tools.h"
#include "ai/transport/air_routes.h"
#include "ai/transport/job.h"
#include "rules/units/ground.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "units/unit_queries.h"
#include "world/landing.h"

namespace {

float Km(const GlobePoint& point, const LandingStructWater& place) {
    return GetGlobeDistanceToVectorInRangeUnits(point, place.vector);
}
float KmBySea(const LandingPair& from, const LandingPair& to) {
    return AngularDistance(from.water.vector, to.water.vector) * KmPerRadian;
}

// Only the id is kept. Callers look it up again with GetLandingPairById and take null to mean that
// there is no port.
int FindPort(const PlanSnapshot& ship, const GlobePoint& near) {
    const LandingPair* pair = nullptr;
    return CurrentMap->FindLandingPairFromPoint(ship.position, ship.area, near, pair, true, false);
}

TransportOption MakeOption(const PlanSnapshot& carrier, const CargoSnapshot& cargo, uint8_t way) {
    return {.TargetIndex = cargo.index, .CarrierIndex = carrier.index, .Opt = way, .DropPoint = cargo.destination};
}

// CarrierApproachTime is left out of the sum because both approaches run side by side and
// ApproachTime already covers the longer one.
TransportOption Priced(TransportOption option) {
    option.Cost = option.ApproachTime + option.LegTime + option.FinishTime;
    return option;
}

MaybeOption EstimatePairing(const TransportSurvey& survey, const TransportTask::Pairing& pairing) {
    const auto& [cargo, carrier, join, aircraft] = pairing;
    // A pairing without a join comes from cargo that is already aboard, hence the true for the new
    // sea route.
    if (!IsSeaworthy(*carrier.type)) return EstimateAirLift(survey, carrier, cargo, aircraft);
    return join ? EstimateJoinSeaRoute(carrier, cargo, *join) : EstimateNewSeaRoute(carrier, cargo, true);
}

}  // namespace

PlanSnapshot MakePlanSnapshot(const AIPlan& plan) {
    // The leader must exist. Position and region come from its topmost carrier, since a hosted
    // leader travels with it; type, area and speed are the leader's own.
    const Unit& leader = *plan.Leader;
    const Unit& onMap = GetTopCarrier(leader);
    return {plan.TransportJobIndex,      leader.Type,      onMap.Position,
            GetConnectionAreaId(leader), GetRegion(onMap), GetMovementSpeed(*leader.Type, plan.Player)};
}

CargoSnapshot MakeCargoSnapshot(const AIPlan& plan) {
    return {MakePlanSnapshot(plan), plan.TransportOrders.front()->Destination};
}

std::optional<RouteJoinInfo> MakeRouteJoinInfo(const AIPlan& carrier, const AIPlan& cargo) {
    constexpr float SameBeachKm = 200;
    if (carrier.TransportOrders.empty() || cargo.TransportOrders.empty()) return {};
    const TransportOrder &wish = *cargo.TransportOrders.front(), &first = *carrier.TransportOrders.front();
    const TransportOrder& last = *carrier.TransportOrders.back();
    if (wish.BoardArea == -1 || wish.LandArea == -1 || &first == &wish) return {};
    if (!(first.Opt & BySea) || first.BoardArea != wish.BoardArea || HasDeparted(first)) return {};

    RouteJoinInfo join{.Board = first.Board,
                       .Land = FindPort(MakePlanSnapshot(carrier), wish.Destination),
                       .LastLand = GetLandingPairById(*CurrentMap, last.Land) ? last.Land : first.Land,
                       .TransportTime = last.TransportTime};
    const LandingPair* beach = GetLandingPairById(*CurrentMap, join.Land);
    const LandingPair* lastBeach = GetLandingPairById(*CurrentMap, join.LastLand);
    if (!lastBeach || !GetLandingPairById(*CurrentMap, join.Board) || !CheckCarrierCapacity(carrier, cargo)) return {};
    // The ship's own beach is of no use on another land.
    const bool sameLands = last.BoardArea == wish.BoardArea && last.LandArea == wish.LandArea;
    if (!beach && !sameLands) return {};
    // On the same land, a last beach 150 km away is used again, while at 250 km the cargo keeps
    // its own. If it has no beach of its own, the check above has made sure that the lands match.
    if (!beach || (sameLands && KmBySea(*lastBeach, *beach) < SameBeachKm)) join.Land = join.LastLand;
    for (const TransportOrder* order : carrier.TransportOrders) {
        join.StartTime = std::max(join.StartTime, order->StartTime);
        join.FinishTime = std::max(join.FinishTime, order->FinishTime);
    }
    return join;
}

// Everything not copied here keeps the default of a new WorldState, so code that reads the copy
// must need no more than the tick, the peace timer, alliances, relations and cease-fires.
std::shared_ptr<WorldState> CopyNations() {
    const WorldState& world = *GetCurrentWorld();
    auto copy = std::make_shared<WorldState>();
    copy->tick = world.tick;
    copy->peaceTimer = world.peaceTimer;
    copy->alliances = world.alliances;
    for (int player = 0; player < MaxPlayers; player++) {
        copy->players[player].Relations = world.players[player].Relations;
        copy->players[player].CeaseFire = world.players[player].CeaseFire;
        copy->players[player].MyAlliance = world.players[player].MyAlliance;
    }
    return copy;
}

TransportSurvey::TransportSurvey(int player) : player(player) { BuildRegionClusters(blocks, player); }

bool TransportSurvey::CanWalk(const Region* from, const Region* to) const {
    return IsRegionReachableWithoutTransport(player, from, to, blocks);
}

MaybeOption EstimateNewSeaRoute(const PlanSnapshot& ship, const CargoSnapshot& cargo, bool aboard) {
    if (ship.speed <= 0 || cargo.speed <= 0) return {};
    TransportOption option = MakeOption(ship, cargo, BySea);
    option.Land = FindPort(ship, cargo.destination);
    // Cargo already aboard needs no port to board at, so Board repeats Land and the sea leg has no
    // length.
    option.Board = aboard ? option.Land : FindPort(ship, cargo.position);
    const LandingPair* port = GetLandingPairById(*CurrentMap, option.Board);
    const LandingPair* beach = GetLandingPairById(*CurrentMap, option.Land);
    if (!port || !beach || port->water.area != beach->water.area) return {};

    option.CarrierApproachTime = aboard ? 0 : Km(ship.position, port->water) / ship.speed;
    // Ship and cargo approach at the same time, so the slower one counts: a cargo needing 3 and a
    // ship needing 5 give 5. With a leg of 4 and a finish of 1 the cost is 10.
    option.ApproachTime = std::max(Km(cargo.position, port->land) / cargo.speed, option.CarrierApproachTime);
    option.LegTime = KmBySea(*port, *beach) / ship.speed;
    option.FinishTime = Km(cargo.destination, beach->land) / cargo.speed;
    return Priced(option);
}

MaybeOption EstimateJoinSeaRoute(const PlanSnapshot& ship, const CargoSnapshot& cargo, const RouteJoinInfo& join) {
    if (ship.speed <= 0 || cargo.speed <= 0) return {};
    // Dereferences without a test, because MakeRouteJoinInfo returns a join only if Board, Land
    // and LastLand all resolve to a pair.
    auto pair = [](int id) -> const LandingPair& { return *GetLandingPairById(*CurrentMap, id); };
    TransportOption option = MakeOption(ship, cargo, BySea | SharesCarrier);
    option.Board = join.Board;
    option.Land = join.Land;
    option.CarrierApproachTime = 0;
    // The ship's other orders set a floor: with a StartTime of 6, a cargo that needs 4 to the port
    // still counts 6. The leg below adds only the stretch from the last beach, which is 0 when
    // that beach is used again.
    option.ApproachTime = std::max(join.StartTime, Km(cargo.position, pair(join.Board).land) / cargo.speed);
    option.LegTime = join.TransportTime + KmBySea(pair(join.LastLand), pair(join.Land)) / ship.speed;
    option.FinishTime = std::max(join.FinishTime, Km(cargo.destination, pair(join.Land).land) / cargo.speed);
    return Priced(option);
}

MaybeOption EstimatePickUp(const TransportSurvey& survey, const PlanSnapshot& base, const CargoSnapshot& cargo,
                           UnitType& aircraft, bool aboard) {
    TransportOption option = MakeOption(base, cargo, ByAir);
    option.AircraftType = &aircraft;
    option.AircraftSpeed = GetMovementSpeed(aircraft, survey.player);
    if (option.AircraftSpeed <= 0) return {};
    const float km = aboard ? 0 : GetGlobeDistanceInRangeUnits(base.position, cargo.position);
    // An aircraft that can hang in the air and has a radius of 500 fetches a cargo 400 away, which
    // takes 2 at a speed of 200. A cargo 600 away has to reach the base by land, so it needs a
    // speed, the same area and a walkable way.
    if (aboard || (aircraft.CanHangInTheAir && GetEffectiveAttackRadius(aircraft, survey.player) > km)) {
        option.Opt |= FetchedByAir;
        option.ApproachTime = option.CarrierApproachTime = km / option.AircraftSpeed;
        return option;
    }
    if (cargo.speed <= 0 || cargo.area != base.area || !survey.CanWalk(cargo.region, base.region)) return {};
    option.ApproachTime = km / cargo.speed;
    return option;
}

MaybeOption EstimateAirLift(const TransportSurvey& survey, const PlanSnapshot& base, const CargoSnapshot& cargo,
                            UnitType* aboard) {
    UnitType* aircraft = aboard ? aboard : FindHostFor(*base.type, survey.player, *cargo.type);
    MaybeOption option = aircraft ? EstimatePickUp(survey, base, cargo, *aircraft, aboard) : std::nullopt;
    if (!option) return {};
    const float reach = GetEffectiveAttackRadius(*aircraft, survey.player);
    // With a reach of 500 and a destination 700 from the base, the cargo is dropped at the point
    // that FindApproachPoint gives and goes on by itself, so it needs a speed. Otherwise DropPoint
    // stays the destination, as MakeOption set it.
    if (reach <= GetGlobeDistanceInRangeUnits(base.position, cargo.destination)) {
        if (cargo.speed <= 0 || !FindApproachPoint(*CurrentMap, base.type, survey.player, base.position, cargo.type,
                                                   reach, cargo.destination, option->DropPoint))
            return {};
        option->Opt |= DroppedShort;
    }
    option->LegTime = GetGlobeDistanceInRangeUnits(base.position, option->DropPoint) / option->AircraftSpeed;
    const bool walksOn = option->Opt & DroppedShort;
    // Cargo without speed gets this far only when it isn't dropped short, so the division never
    // meets a zero.
    option->FinishTime = walksOn ? GetGlobeDistanceInRangeUnits(option->DropPoint, cargo.destination) / cargo.speed : 0;
    return Priced(*option);
}

void RunTransportJob(TransportJob& job) {
    job.JobState = TransportJob::Running;
    auto keep = [&](const MaybeOption& option) {
        if (option) job.Results.push_back(std::make_shared<TransportOption>(*option));
    };
    for (const auto& task : job.Tasks) {
        const WorldScope scope(task->Nations.get());
        // Pairings come before the test for waiting cargo, since a task may hold nothing else.
        for (const TransportTask::Pairing& pairing : task->Pairings) keep(EstimatePairing(task->survey, pairing));
        if (task->Cargo.empty()) continue;
        // The graph is built around the first cargo and serves the others too, as a task's cargoes
        // come from one request and share its composition.
        AirRouteGraph relays(task->survey, task->AirCarriers, task->Cargo.front());
        for (const CargoSnapshot& cargo : task->Cargo) {
            for (const TransportOption& option : relays.EstimateOptions(cargo)) keep(option);
            for (const PlanSnapshot& carrier : task->SeaCarriers)
                keep(IsSeaworthy(*carrier.type) ? EstimateNewSeaRoute(carrier, cargo, false)
                                                : EstimateAirLift(task->survey, carrier, cargo, nullptr));
        }
    }
}
