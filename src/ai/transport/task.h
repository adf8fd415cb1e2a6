#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "ai/transport/options.h"
#include "state/map/region.h"

struct WorldState;

// Estimates of transports work on copies, so that a worker can make them while the game goes on.

// A plan, by its leader.
struct PlanSnapshot {
    int32_t index = -1;  // the plan's TransportJobIndex
    UnitType* type = nullptr;
    GlobePoint position;
    int32_t area = -1;
    const Region* region = nullptr;
    float speed = 0;
};
struct CargoSnapshot : PlanSnapshot {
    GlobePoint destination;
};
PlanSnapshot MakePlanSnapshot(const AIPlan& plan);
CargoSnapshot MakeCargoSnapshot(const AIPlan& plan);  // with its first order

// How a cargo would fit into the voyage that a ship is going to make anyway.
struct RouteJoinInfo {
    int32_t Board = -1;  // ids of landing pairs
    int32_t Land = -1;
    int32_t LastLand = -1;  // of the ship's last order
    float StartTime = 0;    // the latest of its orders
    float FinishTime = 0;
    float TransportTime = 0;  // of the last one
};
// None when the ship is full, has sailed, or boards on another land.
std::optional<RouteJoinInfo> MakeRouteJoinInfo(const AIPlan& carrier, const AIPlan& cargo);

// Whose transports are estimated, and which regions its troops can walk between.
struct TransportSurvey {
    explicit TransportSurvey(int player);

    bool CanWalk(const Region* from, const Region* to) const;

    int player;
    RegionClusterCache blocks;
};

// Of the thread's world: the time, and how the nations stand to each other. Nothing is on its map.
std::shared_ptr<WorldState> CopyNations();

struct TransportTask {
    // One cargo with the one carrier that it has boarded, or whose voyage it could join.
    struct Pairing {
        CargoSnapshot cargo;
        PlanSnapshot carrier;
        std::optional<RouteJoinInfo> join{};
        UnitType* aircraft = nullptr;  // that the cargo is aboard
    };

    TransportSurvey survey;
    std::shared_ptr<WorldState> Nations = CopyNations();
    std::vector<Pairing> Pairings{};
    // Every cargo with every carrier.
    std::vector<CargoSnapshot> Cargo{};
    std::vector<PlanSnapshot> AirCarriers{};
    std::vector<PlanSnapshot> SeaCarriers{};
};

// Each gives the plans by their indexes, and no wait for aircraft.
using MaybeOption = std::optional<TransportOption>;
MaybeOption EstimateNewSeaRoute(const PlanSnapshot& ship, const CargoSnapshot& cargo, bool aboard);
MaybeOption EstimateJoinSeaRoute(const PlanSnapshot& ship, const CargoSnapshot& cargo, const RouteJoinInfo& join);
MaybeOption EstimateAirLift(const TransportSurvey& survey, const PlanSnapshot& base, const CargoSnapshot& cargo,
                            UnitType* aboard);
// The cargo and the base's aircraft come together; the flight is still to be filled in.
MaybeOption EstimatePickUp(const TransportSurvey& survey, const PlanSnapshot& base, const CargoSnapshot& cargo,
                           UnitType& aircraft, bool aboard);
