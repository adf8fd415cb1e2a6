#pragma once

#include <functional>

#include "ai/plans/update.h"

struct AIStrategy;
struct TransportOrder;

// A strategy's side of transport: the upkeep of its orders, and the cycle that finds carriers for them.

void RemoveTransportOrdersIf(AIStrategy& strategy, const std::function<bool(const TransportOrder&)>& goes);
void ClearTransportQueue(AIStrategy& strategy);
void PruneTransportQueue(AIStrategy& strategy);
// Those whose carrier stands still in one of the regions.
void DropTransportOrdersInRegions(AIStrategy& strategy, const RegionFlags& regions);
void RemoveTransportOrder(AIStrategy& strategy, TransportOrder& order);

void RunTransportPlanning(AIStrategy& strategy);
// Tells each order whether to leave now or to wait for the others with the same goal.
void GroupTransportOrders(AIStrategy& strategy);
