#pragma once

#include <cstdint>
#include <vector>

#include "ai/plans/update.h"
#include "ai/transport/job.h"

// The plans of one composition that wait for a carrier, and who could carry them.
struct TransportRequest {
    struct Waiting {
        AIPlan* plan = nullptr;
        uint8_t opt = 0;  // of its order
    };

    // The strategy gives these two.
    const AIGroupComposition* Composition = nullptr;
    std::vector<Waiting> WaitingPlans;

    std::vector<const AIGroupComposition*> SeaCompositions;
    std::vector<const AIGroupComposition*> AirCompositions;
    std::vector<AIPlan*> SeaCarrierPlans;
    std::vector<AIPlan*> AirCarrierPlans;
    std::vector<UnitType*> SeaCarrierTypes;  // to be built, when there is no ship
};

// Bases that stand in one of the marked regions are not used.
void FillTransportRequest(TransportRequest& request, const AIStrategy& strategy, const RegionFlags& fronts);
// The job's tasks, from plans that have their TransportJobIndex.
void BuildTransportTasks(const std::vector<TransportRequest>& requests, TransportJob& job);

bool IsTransportJobDue(const TransportJob& job);
void ArmTransportJob(TransportJob& job);  // unless it is armed
void QueueTransportJob(int player, TransportJob& job);
