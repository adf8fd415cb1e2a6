/*
 * Clears a strategy's transport queue of orders that no longer make sense, and decides which
 * orders to the same region leave together. Removals go through RemoveTransportOrdersIf, which
 * unlinks an order from both plans before it is destroyed. GroupTransportOrders sorts the orders
 * by destination region and sets each LaunchState: who is ready either boards or is held back
 * until the others arrive.
 */
#include "ai/transport/queue.h"

#include <map>

#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "rules/units/states.h"
#include "state/map/map_struct.h"
#include "units/unit_queries.h"

namespace {

// An order without a carrier is kept as long as its cargo is assembled and led. With a carrier,
// that one must list the order, have a leader and not be about to destroy itself.
bool IsStillWanted(const TransportOrder& order) {
    const AIPlan *cargo = order.TargetPlan, *carrier = order.Exec;
    if (!cargo || !cargo->Leader || !cargo->Assembled || order.Stage == TransportFinished) return false;
    if (!carrier) return true;
    return IsListed(carrier->TransportOrders, &order) && carrier->Leader &&
           !HasOrderOfKind(*carrier->Leader, otSelfDestruct);
}

// ---- Leaving together ----

using OrderGroup = std::vector<TransportOrder*>;

// Orders without a carrier belong to the group too, since the others may have to wait for them.
bool CanLeaveWithOthers(const TransportOrder& order) {
    return order.TargetPlan && (!order.Exec || order.Opt & BySea) && IsTransportOrderPending(order);
}

// Marks who is ready; gives the time in which the first of the others will have arrived.
float MarkReadyOrders(const OrderGroup& group) {
    float othersArrive = NoEstimate;
    size_t withoutCarrier = 0;
    for (TransportOrder* order : group) {
        const bool ready = order->Exec && IsCargoAtBoardingPoint(*order) && IsCarrierAtBoardingPoint(*order);
        order->LaunchState = ready ? LaunchBoard : LaunchGather;
        // Set once and then kept, so that HasWaitedLongEnough measures from the first time both
        // were there.
        if (ready && order->ReadySince == -1) order->ReadySince = GetCurrentWorld()->tick;
        if (order->Exec && !ready) othersArrive = std::min(othersArrive, order->StartTime + order->TransportTime);
        // As soon as more than a third have no carrier, the time drops to 0, which makes the ready
        // ones wait. The division rounds down: in a group of five it takes two, in a group of two
        // a single one.
        if (!order->Exec && ++withoutCarrier > group.size() / 3) othersArrive = 0;
    }
    return othersArrive;
}

// A carrier that has more to fetch elsewhere goes on with its first order.
bool MustFetchMore(const TransportOrder& order) {
    // The order must have a carrier. True just for the first order that the carrier has pending,
    // and if it still has to go to the boarding point of another that gathers.
    const std::vector<TransportOrder*>& served = order.Exec->TransportOrders;
    auto first = std::ranges::find_if(served, [](const auto* other) { return IsTransportOrderPending(*other); });
    return first != served.end() && *first == &order && std::ranges::any_of(served, [](const TransportOrder* other) {
               return other->LaunchState == LaunchGather && !IsCarrierAtBoardingPoint(*other);
           });
}

// New orders come all the time, and who has no carrier may need this very one: there would always be somebody to wait
// for.
bool HasWaitedLongEnough(const AIPlan& carrier) {
    constexpr int64_t LongestWait = 7200;  // ticks
    // One order that has waited that long is enough to release the others of its carrier as well.
    return std::ranges::any_of(carrier.TransportOrders, [](const TransportOrder* order) {
        return order->ReadySince != -1 && GetCurrentWorld()->tick - order->ReadySince >= LongestWait;
    });
}

void DecideLaunches(const OrderGroup& group) {
    const float othersArrive = MarkReadyOrders(group);
    OrderGroup ready = group;
    std::erase_if(ready, [](const TransportOrder* order) { return order->LaunchState != LaunchBoard; });
    // Everybody boards if the others would arrive too late to be worth the wait. With a trip of
    // 100, others expected in 250 are left behind, while 150 is waited for. If nobody is ready,
    // there is nothing to decide.
    if (std::ranges::all_of(ready, [&](const auto* order) { return othersArrive >= 2 * order->TransportTime; })) return;
    // MustFetchMore reads the launch states, so this has to be finished before the next line
    // changes them.
    std::erase_if(ready, [](const auto* order) { return MustFetchMore(*order) || HasWaitedLongEnough(*order->Exec); });
    for (TransportOrder* order : ready) order->LaunchState = LaunchGather;
}

}  // namespace

void RemoveTransportOrdersIf(AIStrategy& strategy, const std::function<bool(const TransportOrder&)>& goes) {
    std::lock_guard lock(strategy.transportLock);
    for (auto order = strategy.TransportQ.begin(); order != strategy.TransportQ.end();) {
        if (!goes(*order)) {
            ++order;
            continue;
        }
        // Plans hold pointers to the order, which would dangle if it were erased first.
        DetachTransportOrder(*order);
        order = strategy.TransportQ.erase(order);
    }
}

void ClearTransportQueue(AIStrategy& strategy) {
    RemoveTransportOrdersIf(strategy, [](const TransportOrder&) { return true; });
}

void PruneTransportQueue(AIStrategy& strategy) { RemoveTransportOrdersIf(strategy, std::not_fn(IsStillWanted)); }

void DropTransportOrdersInRegions(AIStrategy& strategy, const RegionFlags& regions) {
    RemoveTransportOrdersIf(strategy, [&](const TransportOrder& order) {
        const Unit* base = order.Exec ? order.Exec->Leader : nullptr;
        // Concerns carriers that can't move, such as a fixed base; a carrier that is mobile keeps
        // its orders, and so does an order without one.
        const Region* region = base && !IsMobile(*base->Type) ? GetRegion(*base) : nullptr;
        return region && regions[region->Index];
    });
}

// Compares addresses, so it must be given the element of the queue and not a copy. The reference
// is dead afterwards.
void RemoveTransportOrder(AIStrategy& strategy, TransportOrder& order) {
    RemoveTransportOrdersIf(strategy, [&](const TransportOrder& other) { return &other == &order; });
}

void GroupTransportOrders(AIStrategy& strategy) {
    std::lock_guard lock(strategy.transportLock);
    std::map<int, OrderGroup> byRegion;
    // States are reset for the whole queue before any group is decided, because a carrier's orders
    // may lie in several groups and MustFetchMore looks at them all.
    for (TransportOrder& order : strategy.TransportQ) {
        const bool groups = CanLeaveWithOthers(order);
        order.LaunchState = groups ? LaunchUndecided : LaunchAlone;
        order.DestinationRegion = groups ? GetRegionIndexAtPoint(order.Destination) : -1;
        if (groups) byRegion[order.DestinationRegion].push_back(&order);
    }
    for (const auto& [region, group] : byRegion) DecideLaunches(group);
}
