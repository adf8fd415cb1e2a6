#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "ai/transport/order.h"

struct TransportSurvey;

// One way to carry a plan. Times are game time.
struct TransportOption {
    // A job names the plans by their TransportJobIndex; the strategy looks them up.
    AIPlan* TargetPlan = nullptr;
    AIPlan* Carrier = nullptr;
    int32_t TargetIndex = 0;
    int32_t CarrierIndex = 0;
    float Cost = 0;        // the time that it takes
    float CostFactor = 1;  // below 1: its carrier goes that way anyway
    uint8_t Opt = 0;
    int32_t Board = -1;
    int32_t Land = -1;
    GlobePoint DropPoint{};
    UnitType* AircraftType = nullptr;  // null by sea
    float AircraftSpeed = 0;
    float ApproachTime = NoEstimate;         // until carrier and cargo are together
    float CarrierApproachTime = NoEstimate;  // the carrier's part of it
    float WaitTime = 0;                      // for a free aircraft
    float LegTime = NoEstimate;
    float FinishTime = NoEstimate;
    bool RecomputeWait = false;  // a relay of aircraft: only its wait can be estimated anew

    float GetWeight() const { return Cost * CostFactor; }  // the lowest is best
};

// All under the strategy's transport lock, for the first order of the cargo. The survey of its player is made when it
// is first needed.
std::optional<TransportOption> EstimateTransportOption(AIPlan& carrier, AIPlan& cargo,
                                                       std::optional<TransportSurvey>& survey);
float EstimateAircraftWait(float approachTime, const AIPlan& carrier, UnitType& aircraft, float speed);
void UpdateAirOptionWait(TransportOption& option);
// False when it must not be used. One that takes longer than the cargo would walk ends its order.
bool CheckTransportOption(const TransportOption& option);
void CommitTransportOption(const TransportOption& option);
bool CheckCarrierCapacity(const AIPlan& carrier, const AIPlan& cargo);  // beside what it has orders for
bool CheckCarrierCapacityForPlans(const AIPlan* carrier, const std::vector<AIPlan*>& cargo);
