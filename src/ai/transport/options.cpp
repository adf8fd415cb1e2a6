/*
 * Works out how long a carrier plan would take to transport a cargo plan, and writes the chosen
 * option into the cargo's order. EstimateTransportOption takes the sea or the air path by the type
 * of the carrier's leader, then adds the wait for a free aircraft. CheckTransportOption turns down
 * options that take too long and may end the order itself, so it has to run before
 * CommitTransportOption, which ties the order to its carrier. The capacity checks load the cargo
 * on paper, on top of what is aboard already.
 */
#include "ai/transport/options.h"

#include "ai/plans/tools.h"
#include "ai/transport/task.h"
#include "core/threads/world_slot.h"
#include "players/player_status.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/world_state.h"
#include "units/combat/weapon_ranges.h"
#include "units/hosting/hosting.h"
#include "units/unit_queries.h"

namespace {

// The room aboard the units of a carrier plan.
class Stowage {
  public:
    // Launched guests count as well as hosted ones, so the place of a unit that is out stays
    // taken.
    explicit Stowage(const AIPlan& carrier) {
        for (const Unit* member : carrier.Members) m_holds.push_back({member, ListHostedAndLaunched(*member)});
    }

    // False when one of those that are still ashore fits nowhere.
    bool Take(const AIPlan& cargo) {
        // Counting, unlike a search for the first failure, tries each unit that is ashore, so
        // those that do fit take up their room even when another doesn't.
        return std::ranges::count_if(cargo.Members, [&](Unit* unit) { return IsOperational(*unit) && !Take(*unit); }) ==
               0;
    }

  private:
    struct Hold {
        const Unit* host;
        std::vector<Unit*> guests;
    };

    // First fit: the unit goes to the first host that accepts it beside the guests noted so far.
    // The order of the members can therefore decide whether a tight load fits.
    bool Take(Unit& unit) {
        auto hold = std::ranges::find_if(
            m_holds, [&](const Hold& h) { return CanHostUnitInBatch(*h.host, unit, true, h.guests); });
        if (hold != m_holds.end()) hold->guests.push_back(&unit);
        return hold != m_holds.end();
    }

    std::vector<Hold> m_holds;
};

// An idle ship gets a route of its own, while one with orders has to take the cargo into its
// route. Reads the cargo's first order, so there must be one.
MaybeOption EstimateBySea(const AIPlan& carrier, const AIPlan& cargo) {
    const PlanSnapshot ship = MakePlanSnapshot(carrier);
    if (carrier.TransportOrders.empty()) {
        if (cargo.TransportOrders.front()->Exec || !CheckCarrierCapacity(carrier, cargo)) return {};
        return EstimateNewSeaRoute(ship, MakeCargoSnapshot(cargo), false);
    }
    const std::optional<RouteJoinInfo> join = MakeRouteJoinInfo(carrier, cargo);
    return join ? EstimateJoinSeaRoute(ship, MakeCargoSnapshot(cargo), *join) : std::nullopt;
}

MaybeOption EstimateByAir(const AIPlan& carrier, const AIPlan& cargo, std::optional<TransportSurvey>& survey) {
    const Unit& leader = *cargo.Leader;
    UnitType* aboard = !IsOperational(leader) && leader.Host ? leader.Host->Type : nullptr;
    // The caller keeps the survey for its next estimates, so it must not pass the same one for
    // cargo of another player.
    if (!survey) survey.emplace(cargo.Player);
    MaybeOption option = EstimateAirLift(*survey, MakePlanSnapshot(carrier), MakeCargoSnapshot(cargo), aboard);
    if (option) option->Opt |= SharesCarrier;
    return option;
}

// When each of the base's aircraft of the type will be there.
std::vector<float> ListAircraftReturns(const Unit& base, const UnitType& aircraft, float speed) {
    // Zero stands for an aircraft that is at the base now; EstimateAircraftWait counts the zeros
    // as free.
    std::vector<float> times;
    for (const Unit* guest : ListHosted(base))
        if (guest->Type == &aircraft) times.push_back(0);
    for (const Unit* away : ListLaunched(base))
        if (away->Type == &aircraft) times.push_back(EstimateRouteTime(*away, speed));
    return times;
}

}  // namespace

std::optional<TransportOption> EstimateTransportOption(AIPlan& carrier, AIPlan& cargo,
                                                       std::optional<TransportSurvey>& survey) {
    if (!carrier.Leader || !cargo.Leader || cargo.TransportOrders.empty()) return {};
    MaybeOption option =
        IsSeaworthy(*carrier.Leader->Type) ? EstimateBySea(carrier, cargo) : EstimateByAir(carrier, cargo, survey);
    if (!option) return {};
    option->Carrier = &carrier;
    option->TargetPlan = &cargo;
    // Has to follow the assignment of Carrier, which the wait is estimated from.
    UpdateAirOptionWait(*option);
    return option;
}

// Plays through the carrier's orders, giving each the aircraft that is free first. With aircraft
// back at 0 and 30, an approach of 10 and one order that starts at 5 with a round trip of 40, the
// first is busy until 45; the second is back at 30, which leaves a wait of 20. The carrier must
// have a leader.
float EstimateAircraftWait(float approachTime, const AIPlan& carrier, UnitType& aircraft, float speed) {
    const Unit& base = *carrier.Leader;
    std::vector<float> returns = ListAircraftReturns(base, aircraft, speed);
    // Three at home and two orders leave one free at once; with two and two the orders have to be
    // played through.
    if (std::ranges::count(returns, 0.0f) > std::ssize(carrier.TransportOrders)) return 0;
    if (returns.empty()) {
        if (IsUnitTypeAvailableToPlayer(*GetCurrentWorld(), base.Owner, &aircraft)) return 0;
        return std::min(1.5f * EstimateProductionTime(aircraft, base.Owner), NoEstimate);
    }
    for (const TransportOrder* order : carrier.TransportOrders) {
        // An order that has left no longer takes an aircraft from the base, and one that starts
        // after this approach doesn't compete with it.
        if (HasDeparted(*order) || order->StartTime > approachTime) continue;
        float& next = *std::ranges::min_element(returns);
        const float roundTrip =
            speed > 0 ? 2 * DistanceKmToLocation(base, order->Destination) / speed : order->TransportTime;
        next = std::max(next, order->StartTime) + roundTrip;
    }
    const float wait = std::max(0.0f, std::ranges::min(returns) - approachTime);
    return IsEstimated(wait) ? wait : 0;
}

void UpdateAirOptionWait(TransportOption& option) {
    if (!option.AircraftType) return;
    const float wait =
        EstimateAircraftWait(option.ApproachTime, *option.Carrier, *option.AircraftType, option.AircraftSpeed);
    // Swaps the old wait for the new one, so that repeated calls don't add up: a cost of 100 with
    // a wait of 20 in it becomes 115 when the wait is now 35.
    option.Cost += wait - std::exchange(option.WaitTime, wait);
    if (wait > 0) option.Opt |= SharesCarrier;
}

bool CheckTransportOption(const TransportOption& option) {
    AIPlan& cargo = *option.TargetPlan;
    if (cargo.TransportOrders.empty() || !IsEstimated(option.GetWeight())) return false;
    if (option.GetWeight() >= cargo.TransportCutOffTime && (!cargo.Leader || IsOperational(*cargo.Leader))) {
        // Marked before the list is emptied, as the plan has no pointer to the order afterwards.
        // PruneTransportQueue removes it from the queue by this stage.
        cargo.TransportOrders.front()->Stage = TransportFinished;
        cargo.TransportOrders.clear();
        cargo.TransportSuggestion = 0;
        return false;
    }
    // Rather than wait for a ship from the other side of the world, a new one is built.
    const Unit* ship = option.Carrier->Leader;
    if (!ship || !IsSeaworthy(*ship->Type) || !IsEstimated(option.CarrierApproachTime)) return true;
    const float buildTime = EstimateProductionTime(*ship->Type, ship->Owner);
    // With a build time of 50 a ship may take up to 500 to arrive. Beyond that just this option is
    // refused; the order stays and can get another carrier.
    return buildTime <= 0 || option.CarrierApproachTime <= 10 * buildTime;
}

void CommitTransportOption(const TransportOption& option) {
    if (option.TargetPlan->TransportOrders.empty()) return;
    TransportOrder& order = *option.TargetPlan->TransportOrders.front();
    // The former carrier must let go of the order before Exec changes, or the order would stay in
    // two carriers' lists.
    if (order.Exec) std::erase(order.Exec->TransportOrders, &order);
    order.Exec = option.Carrier;
    order.Board = option.Board;
    order.Land = option.Land;
    order.IntermediatePoint = option.DropPoint;
    order.Opt = option.Opt;
    order.Stage = CarrierAssigned;
    order.StartTime = option.WaitTime + option.ApproachTime;
    order.TransportTime = option.LegTime;
    order.FinishTime = option.FinishTime;
    // Reads Board and Land, so both must be set by now.
    UpdateTransportOrderAreas(order);
    option.Carrier->TransportOrders.push_back(&order);
    option.Carrier->TransportSettled = false;
}

bool CheckCarrierCapacity(const AIPlan& carrier, const AIPlan& cargo) {
    Stowage stowage(carrier);
    // What the carrier has promised to others takes its room first. The cargo itself is left out
    // here, as it would otherwise be loaded twice if it had an order with this carrier.
    for (const TransportOrder* order : carrier.TransportOrders)
        if (order->TargetPlan && order->TargetPlan != &cargo) stowage.Take(*order->TargetPlan);
    return stowage.Take(cargo);
}

// The plans share one stowage, so each has to fit beside those before it. An empty list fits.
bool CheckCarrierCapacityForPlans(const AIPlan* carrier, const std::vector<AIPlan*>& cargo) {
    if (!carrier) return false;
    Stowage stowage(*carrier);
    return std::ranges::all_of(cargo, [&](const AIPlan* plan) { return stowage.Take(*plan); });
}
