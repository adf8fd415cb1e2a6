/*
 * Creates, queries, cancels, saves and loads the orders by which one plan is carried by another.
 * An order lives in its strategy's TransportQ, while the cargo and the carrier hold pointers to it
 * in their TransportOrders, so a change to one side has to be matched on the other.
 * RequestTransport makes an order without a carrier; its Stage then tells how far the trip has
 * come. A cargo that gives up merely clears its own link, and the queue is tidied later. In a
 * saved game the plans must be read before the orders, which name them by ID.
 */
#include "ai/transport/order.h"

#include <cinttypes>

#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "core/files/file.h"
#include "core/log.h"
#include "core/text/parser.h"
#include "rules/units/ground.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "units/unit_queries.h"
#include "world/landing.h"

namespace {

const Unit* LeaderOf(const AIPlan* plan) { return plan ? plan->Leader : nullptr; }

int GetLandArea(int pairId) {
    const LandingPair* pair = GetLandingPairById(*CurrentMap, pairId);
    return pair ? GetConnectionAreaAt(pair->land.x, pair->land.y, LandLayer) : -1;
}

// ---- In saved games ----

struct SavedTime {
    const char* keyword;
    float TransportOrder::*time;
};
// Used for writing and for reading. The reader tries the keywords in this order, so a time that
// stood out of order in the line would not be recognised.
constexpr SavedTime Times[] = {{"start_time", &TransportOrder::StartTime},
                               {"transport_time", &TransportOrder::TransportTime},
                               {"finish_time", &TransportOrder::FinishTime}};

void WritePoint(const GlobePoint& point, FileStruct& file) {
    file.Printf("%f %f %f ", point.mapX, point.mapY, point.height);
}

// The order must have a cargo; WriteTransportQueue passes over those without. What follows the
// destination is written just for orders with a carrier.
void WriteTransportOrder(const TransportOrder& order, FileStruct& file) {
    file.Printf("    TransportQ %" PRId64 " stage %d ", order.TargetPlan->ID, order.Stage);
    WritePoint(order.Destination, file);
    if (order.Exec) {
        file.Printf("Exec %" PRId64 " Opt %d land %d board %d int ", order.Exec->ID, order.Opt, order.Land,
                    order.Board);
        WritePoint(order.IntermediatePoint, file);
        // A time without an estimate is left out, and keeps its default of NoEstimate when the
        // line is read.
        for (const auto& [keyword, time] : Times)
            if (IsEstimated(order.*time)) file.Printf("%s %f ", keyword, order.*time);
        // The second of three is written as "order 1 of 3". An order that its carrier doesn't list
        // comes out as "order 3 of 3", which ReadTurn rejects.
        const std::vector<TransportOrder*>& served = order.Exec->TransportOrders;
        if (!served.empty())
            file.Printf("order %d of %d ", int(std::ranges::find(served, &order) - served.begin()), int(served.size()));
    }
    file.Printf("\n");
}

int32_t ReadNamedInt(Parser& reader, const char* keyword) {
    reader.ExpectKeyword(keyword);
    return static_cast<int32_t>(reader.ReadInt());
}

// Reads on even when the cargo isn't found, so that the reader gets past the line. The result
// isn't in any plan's list yet; ReadTransportQueue sees to that.
TransportOrder ReadTransportOrder(AIStrategy& strategy, Parser& reader) {
    TransportOrder order;
    const int64_t cargo = reader.ReadInt();
    order.TargetPlan = FindPlanById(strategy, cargo);
    if (!order.TargetPlan) LogWarning("Transport target id not found %" PRId64 "\n", cargo);
    // Clamped, so that a number outside the enum can't get into Stage. Without the keyword the
    // order counts as waiting for a carrier.
    if (reader.MatchKeyword("stage"))
        order.Stage = static_cast<int32_t>(std::clamp<int64_t>(reader.ReadInt(), WaitingForCarrier, TransportFinished));
    reader.ReadGlobePosition(order.Destination);
    if (!reader.MatchKeyword("Exec")) return order;

    order.Exec = FindPlanById(strategy, reader.ReadInt());
    order.Opt = static_cast<uint8_t>(ReadNamedInt(reader, "Opt"));
    order.Land = ReadNamedInt(reader, "land");
    order.Board = ReadNamedInt(reader, "board");
    reader.ExpectKeyword("int");
    reader.ReadGlobePosition(order.IntermediatePoint);
    for (const auto& [keyword, time] : Times)
        if (reader.MatchKeyword(keyword)) order.*time = reader.ReadFloat();
    // A line that names a carrier can't still be waiting for one.
    if (order.Stage == WaitingForCarrier) order.Stage = CarrierAssigned;
    while (reader.MatchKeyword("add")) reader.ReadInt();
    return order;
}

// Its place in its carrier's list; at the end when the line names none that can be.
int64_t ReadTurn(Parser& reader) {
    // Sorts behind every turn that a line can validly name.
    constexpr int64_t Last = std::numeric_limits<int64_t>::max();
    if (!reader.MatchKeyword("order")) return Last;
    const int64_t turn = reader.ReadInt();
    const int32_t count = ReadNamedInt(reader, "of");
    return turn >= 0 && turn < count ? turn : Last;
}

}  // namespace

bool IsTransportOrderPending(const TransportOrder& order) { return order.Stage <= Boarding; }
// True for finished orders too, as long as they have a carrier.
bool HasDeparted(const TransportOrder& order) { return order.Exec && order.Stage >= UnderWay; }

// With a landing pair the area is that of its land point; without one it is taken from where the
// leader stands and from the destination. Call it again whenever Board, Land or Destination
// changes.
void UpdateTransportOrderAreas(TransportOrder& order) {
    const Unit* leader = LeaderOf(order.TargetPlan);
    order.BoardArea = order.Board != -1 ? GetLandArea(order.Board) : leader ? GetConnectionAreaId(*leader) : -1;
    order.LandArea = order.Land != -1 ? GetLandArea(order.Land)
                     : leader         ? GetAreaFor(*leader->Type, order.Destination)
                                      : -1;
}

void DetachTransportOrder(TransportOrder& order) {
    // Both links are cleared while the list is built, before the plans' lists are touched, so a
    // second call does nothing. The order itself stays in the queue for the caller to erase.
    for (AIPlan* plan : {std::exchange(order.TargetPlan, nullptr), std::exchange(order.Exec, nullptr)})
        if (plan) std::erase(plan->TransportOrders, &order);
}

bool IsAtBerth(const GlobePoint& point, const LandingStructWater& own, const LandingStructWater& other) {
    return GetGlobeDistanceToVectorInRangeUnits(point, own.vector) < CurrentMap->MIN_POSITIONING_DISTANCE ||
           GetGlobeDistanceToVectorInRangeUnits(point, other.vector) < CurrentMap->BOARD_TOLERANCE;
}

// The cargo's own point is the one on land, the carrier's the one on water. From stage Aboard on
// the answer is yes, even if the leader or the port is gone.
bool IsCargoAtBoardingPoint(const TransportOrder& order) {
    const Unit* leader = LeaderOf(order.TargetPlan);
    const LandingPair* port = GetLandingPairById(*CurrentMap, order.Board);
    if (order.Stage >= Aboard) return true;
    if (!leader || !port) return false;
    // Once the first has boarded, those who followed it must not hold everybody up again.
    return std::ranges::any_of(order.TargetPlan->Members,
                               [](const Unit* unit) { return unit->Host && !unit->OnMap; }) ||
           IsAtBerth(leader->Position, port->land, port->water);
}

bool IsCarrierAtBoardingPoint(const TransportOrder& order) {
    const Unit* leader = LeaderOf(order.Exec);
    const LandingPair* port = GetLandingPairById(*CurrentMap, order.Board);
    return order.Stage >= Aboard || (leader && port && IsAtBerth(leader->Position, port->water, port->land));
}

bool RequestTransport(AIPlan& plan, const GlobePoint& destination, bool airFirst) {
    if (PlayerTable[plan.Player].AITransportSuspended) return false;
    std::lock_guard hold(plan.Strategy->transportLock);
    // A plan that has an order already keeps it, even if that one leads to another destination;
    // WaitsForLiftElsewhere finds such cases.
    if (!plan.TransportOrders.empty()) return true;
    auto canGo = [&](int kinds) { return !FindTransportCompositions(*plan.Composition, plan.Player, kinds).empty(); };
    if (!canGo(BySeaOrLand) && !canGo(AirTransportKind)) return false;

    // Plans keep the address of this element, so TransportQ must be a container that leaves its
    // elements in place when it grows.
    TransportOrder& order = plan.Strategy->TransportQ.emplace_back();
    order.TargetPlan = &plan;
    order.Destination = destination;
    order.Opt = airFirst ? ByAir : 0;
    // Needs the cargo and the destination, and finds no ports yet, so both areas come from the
    // leader.
    UpdateTransportOrderAreas(order);
    plan.TransportOrders.push_back(&order);
    plan.TransportSettled = false;
    plan.TransportCutOffTime = NoEstimate;  // whoever could walk sets one
    return true;
}

void CancelCargoTransport(AIPlan& plan) {
    std::lock_guard hold(plan.Strategy->transportLock);
    // Takes out the orders in which this plan is the cargo and leaves those it carries out for
    // others. The order remains in the queue and with its carrier until PruneTransportQueue finds
    // it without cargo.
    auto giveUp = [&](TransportOrder* order) {
        return order->TargetPlan == &plan && std::exchange(order->TargetPlan, nullptr);
    };
    // Without an order to give up, the units must keep what they are doing.
    if (std::erase_if(plan.TransportOrders, giveUp) == 0) return;
    // A unit aboard can't stop by itself. Its host is halted instead, but just when it has an
    // order to unload this very unit.
    for (Unit* member : plan.Members) {
        if (IsOperational(*member))
            CancelOrders(*member, true);
        else if (member->Host && FindUnloadOrder(*member->Host, *member))
            CancelOrders(*member->Host, true);
    }
}

bool WaitsForLiftElsewhere(const AIPlan& plan, const GlobePoint& destination) {
    std::lock_guard hold(plan.Strategy->transportLock);
    const TransportOrder* order = plan.TransportOrders.empty() ? nullptr : plan.TransportOrders.front();
    return order && order->TargetPlan == &plan && !order->Exec &&
           !ArePointsNearlyEqual(order->Destination, destination);
}

// The pointer leads into the host's CurrentOrder, so it is good until that list changes.
const UnitOrder* FindUnloadOrder(const Unit& host, const Unit& cargo) {
    auto order = std::ranges::find_if(host.CurrentOrder, [&](const UnitOrder& other) {
        return other.kind == otLaunchAircraft && other.subject == &cargo && other.opt.nested;
    });
    return order == host.CurrentOrder.end() ? nullptr : &*order;
}

// Null for a plan whose first order is one that it carries out for another.
AIPlan* GetCarrierPlan(const AIPlan& plan) {
    std::lock_guard hold(plan.Strategy->transportLock);
    const TransportOrder* order = plan.TransportOrders.empty() ? nullptr : plan.TransportOrders.front();
    return order && order->TargetPlan == &plan ? order->Exec : nullptr;
}

void WriteTransportQueue(const AIStrategy& strategy, FileStruct& file) {
    std::lock_guard hold(strategy.transportLock);
    for (const TransportOrder& order : strategy.TransportQ)
        if (order.TargetPlan) WriteTransportOrder(order, file);
}

void ReadTransportQueue(AIStrategy& strategy, Parser& reader) {
    // The lines stand in the order of the queue, not in that of the carriers' lists, so the
    // carriers are linked after all lines are read.
    std::vector<std::pair<int64_t, TransportOrder*>> turns;
    while (reader.MatchKeyword("TransportQ")) {
        const TransportOrder read = ReadTransportOrder(strategy, reader);
        const int64_t turn = ReadTurn(reader);
        // Checked after ReadTurn, as the rest of the line has to be consumed either way.
        if (!read.TargetPlan) continue;
        TransportOrder& order = strategy.TransportQ.emplace_back(read);
        // Points to the element in the queue, not to the local copy, which is gone after this
        // pass.
        order.TargetPlan->TransportOrders.push_back(&order);
        if (order.Exec) turns.emplace_back(turn, &order);
    }
    // One sort serves all carriers, since each gets its orders by rising turn. Gaps do no harm:
    // turns 1 and 2 without a 0 still come out right. Orders without a valid turn keep the
    // sequence of the file.
    std::ranges::stable_sort(turns, {}, [](const auto& entry) { return entry.first; });
    for (const auto& [turn, order] : turns) order->Exec->TransportOrders.push_back(order);
}
