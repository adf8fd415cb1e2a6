/*
 * Moves a plan's transport orders forward by one step per call of StepTransports, which acts for
 * the cargo when the first order targets the plan itself, and for the carrier otherwise. Both
 * sides work on the same TransportOrder under the strategy's transportLock, and its Stage tells
 * each what the other has done: CarrierAssigned, Boarding, Aboard, UnderWay. Either side can give
 * an order up by setting TransportFinished, and a later step removes it. Members are sent aboard
 * from the cargo's side unless aircraft fetch them; unloading is the carrier's part.
 */
#include "ai/transport/steps.h"

#include "ai/plans/members.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/transport/queue.h"
#include "nav/path_search.h"
#include "rules/units/availability.h"
#include "rules/units/ground.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/units/unit_group.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/unit_queries.h"
#include "world/access.h"
#include "world/landing.h"

namespace {

bool IsOnMap(const Unit* unit) { return unit && IsOperational(*unit); }
const LandingPair* GetPort(const TransportOrder& order) { return GetLandingPairById(*CurrentMap, order.Board); }
bool IsWithinBoardingRange(const Unit& carrier, const Unit& cargo, const GlobePoint& point) {
    return DistanceKmToLocation(carrier, point) <= GetBoardTolerance(carrier, cargo);
}

// ---- Boarding ----

// True when there is no place to gather at.
bool Gather(Unit& unit, const TransportOrder& order) {
    const LandingPair* port = GetPort(order);
    // Compares where the unit is heading, not where it is, so a unit already on its way gets no
    // second move.
    if (port && !IsAtBerth(DestinationOf(unit), port->land, port->water))
        OrderMove(unit, PlaceInRing(ToGlobePoint(port->land), 0, CurrentMap->MIN_POSITIONING_DISTANCE, *unit.Type,
                                    unit.Owner, -1));
    return !port;
}

// True when the unit needs nothing more: it is aboard, or will have to stay behind.
bool StepMemberBoarding(const TransportOrder& order, Unit& unit) {
    if (!IsOperational(unit)) return true;
    const AIPlan& carriers = *order.Exec;
    const bool gathers = order.LaunchState == LaunchGather;
    const UnitOrder* boarding = gathers ? nullptr : FindOrderOfKind(unit, otBoard);
    const bool follows = unit.Group && unit.Group->leader != &unit;
    // Members that follow a group leader, already head for one of these carriers, have an attack
    // order or are suspended get no new order and count as not yet settled.
    if (follows || (boarding && HasMember(carriers, boarding->target)) || HasOrderOfKind(unit, otAttack) ||
        unit.AISuspended)
        return false;

    // A carrier may be coming for the unit by a board order of its own. That order is left to run,
    // except while gathering: then it is cancelled, and a unit that no carrier can host stays
    // unsettled for this step.
    bool awaited = false;
    for (Unit* carrier : carriers.Members) {
        if (!HasOrderOfKind(*carrier, otBoard, &unit)) continue;
        awaited = true;
        if (gathers) CancelOrders(*carrier, true);
    }
    if (awaited && !gathers) return false;
    const auto carrier =
        std::ranges::find_if(carriers.Members, [&](const Unit* host) { return CanHostUnit(*host, unit, true); });
    if (carrier == carriers.Members.end()) return !awaited;
    if (gathers) return Gather(unit, order);
    return !IssueBoardOrders(unit, **carrier, !(order.Opt & ByAir), GetPort(order), true);
}

// StepMemberBoarding stands first in the condition because it issues the orders, so each member is
// stepped even if it can't hold the order up. With nobody left to wait for, or no members at all,
// the order goes to Aboard in the same step.
void BoardMembers(TransportOrder& order, const auto& holdsUp) {
    AIPlan& cargo = *order.TargetPlan;
    cargo.TransportSettled = true;
    for (Unit* member : cargo.Members)
        if (!StepMemberBoarding(order, *member) && holdsUp(*member)) cargo.TransportSettled = false;
    if (cargo.TransportSettled) order.Stage = Aboard;
}

bool IsFetchedByAir(const TransportOrder& order) { return (order.Opt & ByAir) && (order.Opt & FetchedByAir); }

void StepCargoBoarding(TransportOrder& order, const AIPlan& cargo) {
    if (IsFetchedByAir(order) || !order.Exec || !IsOnMap(order.Exec->Leader)) return;
    auto isOnShore = [&](const Unit& unit) { return GetConnectionAreaId(unit) == order.BoardArea; };
    const LandingPair* port = GetPort(order);  // which a treaty may have closed since
    const bool isShut = port && !MaySendTroopsTo(cargo.Player, GetTerritoryOwnerAt(port->land.x, port->land.y));
    // A BoardArea of -1 skips the shore test, and so does a leader that is off the map, as it may
    // be aboard.
    if (isShut || (order.BoardArea != -1 && IsOperational(*cargo.Leader) && !isOnShore(*cargo.Leader))) {
        order.Stage = TransportFinished;
        return;
    }
    // The leader is always waited for; others only if they move by themselves and are on the
    // boarding shore, so a straggler elsewhere doesn't delay departure.
    BoardMembers(order, [&](const Unit& unit) {
        return &unit == cargo.Leader || (MovesByItself(*unit.Type) && isOnShore(unit));
    });
}

// Boards members only when aircraft fetch them. While gathering, an order acts only if no pending
// one stands before it: it brings the carrier to the port, and becomes Aboard once no member of
// the cargo is on the map.
void StepCarrierBoarding(TransportOrder& order, bool isNext) {
    AIPlan& cargo = *order.TargetPlan;
    Unit& leader = *order.Exec->Leader;
    if (!cargo.Leader || !IsOperational(leader)) return;
    if (order.LaunchState != LaunchGather) {
        if (IsFetchedByAir(order)) BoardMembers(order, [](const Unit&) { return true; });
    } else if (isNext && std::ranges::none_of(cargo.Members, IsOnMap)) {
        cargo.TransportSettled = true;
        order.Stage = Aboard;
    } else if (const LandingPair* port = isNext ? GetPort(order) : nullptr) {
        if (!IsAtBerth(DestinationOf(leader), port->water, port->land)) OrderMove(leader, ToGlobePoint(port->water));
    }
}

// ---- Unloading ----

bool IsDropRefused(const TransportOrder& order, const Unit* unit) {
    const GlobePoint& point = order.Destination;
    return !unit || !MaySendTroopsTo(unit->Owner, GetTerritoryOwnerAt(point.mapX, point.mapY)) ||
           !SuitsTerrainAt(point.mapX, point.mapY, *unit->Type);
}

// Searches on this thread: the transport lock must not be held while the world goes on.
float EstimateTimeOnWay(const Unit& unit, const GlobePoint& from, const GlobePoint& to) {
    Route way;
    if (!PathRequest(*CurrentMap, from, to, unit.Owner, unit.Type, true, true).Run(way)) return NoEstimate;
    return EstimateTravelTime(way.total * KmPerRadian, *unit.Type, unit.Owner);
}

// The shore that the ship lies off, if the cargo is there sooner from there than from the planned one.
const LandingPair& ChooseBeach(const Unit& ship, const Unit& cargo, const LandingPair& planned,
                               const GlobePoint& destination) {
    const LandingPair* nearest = FindNearestLandingPairAround(*CurrentMap, ship.Position, &planned);
    if (!nearest || nearest == &planned || !IsWithinBoardingRange(ship, cargo, ToGlobePoint(nearest->land)))
        return planned;
    const float fromHere = EstimateTimeOnWay(cargo, ToGlobePoint(nearest->land), destination);
    if (!IsEstimated(fromHere)) return planned;
    // If the way from here takes 5, and the plan 2 at sea plus 2 on land, the planned beach wins
    // with 4. At equal times the nearest one is taken.
    const float asPlanned = EstimateTimeOnWay(ship, ship.Position, ToGlobePoint(planned.water)) +
                            EstimateTimeOnWay(cargo, ToGlobePoint(planned.land), destination);
    return asPlanned < fromHere ? planned : *nearest;
}

UnitOrder MakeDelivery(const GlobePoint& point, Unit& subject, OrderOptions options) {
    UnitOrder order = InitTargetOrder(point, &subject, nullptr);
    order.opt = options;
    return order;
}

void IssueLandingOrders(Unit& ship, Unit& cargo, const TransportOrder& order) {
    // The list is built back to front, so the ship gets the water point, then the beach, then the
    // destination. The destination's landingPoint has to be set before the pushes, while it is
    // still the front. Without a landing pair, or with the destination in boarding range, this one
    // delivery is all.
    OrderList orders{MakeDelivery(order.Destination, cargo, {.nested = true})};
    const LandingPair* planned = GetLandingPairById(*CurrentMap, order.Land);
    if (planned && !IsWithinBoardingRange(ship, cargo, order.Destination)) {
        const LandingPair& beach = ChooseBeach(ship, cargo, *planned, order.Destination);
        orders.front().opt.landingPoint = true;
        orders.push_front(MakeDelivery(ToGlobePoint(beach.land), cargo, {.landingPoint = true}));
        orders.push_front(MakeDelivery(ToGlobePoint(beach.water), cargo, {.leadsLanding = true}));
    }
    GiveOrder(ship, orders, true);
}

bool CarriesMemberOf(const Unit& unit, const AIPlan& cargo) {
    return std::ranges::any_of(unit.Hosted, [&](const HostedEntry& guest) { return HasMember(cargo, guest.unit); });
}

// The aircraft aboard the unit, however deep, that carry members of the plan.
void CollectLoadedAircraft(const Unit& unit, const AIPlan& cargo, std::vector<Unit*>& aircraft) {
    // The search stops at the first unit that carries a member; what is stacked inside that one
    // isn't listed separately.
    for (Unit* guest : ListHosted(unit)) {
        if (CarriesMemberOf(*guest, cargo))
            aircraft.push_back(guest);
        else
            CollectLoadedAircraft(*guest, cargo, aircraft);
    }
}

// What the carrier has to send off.
std::vector<Unit*> ListDeliveries(const Unit& carrier, const TransportOrder& order) {
    std::vector<Unit*> subjects;
    if (order.Opt & ByAir) {
        CollectLoadedAircraft(carrier, *order.TargetPlan, subjects);
    } else {
        std::ranges::copy_if(ListHosted(carrier), std::back_inserter(subjects),
                             [&](const Unit* guest) { return HasMember(*order.TargetPlan, guest); });
    }
    // Subjects that already have an unload order are left out, so that repeated steps don't order
    // the same delivery twice.
    std::erase_if(subjects, [&](const Unit* subject) { return FindUnloadOrder(carrier, *subject); });
    return subjects;
}

void StepUnloading(TransportOrder& order) {
    const bool byAir = order.Opt & ByAir;
    for (Unit* carrier : order.Exec->Members) {
        for (Unit* subject : ListDeliveries(*carrier, order)) {
            // By air the subject is the aircraft, so the cargo's leader is tested in its place; by
            // sea each unit is tested itself. One refusal ends the whole order, and deliveries
            // given before it are not withdrawn here.
            if (IsDropRefused(order, byAir ? order.TargetPlan->Leader : subject)) {
                order.Stage = TransportFinished;
                return;
            }
            if (byAir)
                GiveOrder(*carrier, MakeDelivery(order.IntermediatePoint, *subject, {.nested = true}), true);
            else
                IssueLandingOrders(*carrier, *subject, order);
        }
    }
}

// ---- The two plans ----

void StepTransportedPlanOrder(AIPlan& cargo, TransportOrder& order) {
    if (order.Stage == CarrierAssigned) order.Stage = Boarding;
    // Members are on the map before departure too, so arrival also depends on the stage. A plan
    // with no members left passes all_of, counts as arrived and has its order removed.
    const bool arrived = order.Stage >= UnderWay && std::ranges::all_of(cargo.Members, IsOnMap);
    if (order.Stage == Boarding)
        StepCargoBoarding(order, cargo);
    else if (arrived || order.Stage == TransportFinished)
        RemoveTransportOrder(*cargo.Strategy, order);
}

// By air, each departed order unloads on its own. A ship unloads only for its front order, and the
// next gets its turn when that one has been removed.
void StepCarrierOrder(TransportOrder& order, bool isNextToBoard) {
    const bool byAir = order.Opt & ByAir;
    if (order.Stage == CarrierAssigned) order.Stage = Boarding;
    // An air order leaves as soon as its cargo is aboard; a sea order waits for
    // UpdateCarrierTransport to find none pending.
    if (order.Stage == Aboard && byAir) order.Stage = UnderWay;
    if (order.Stage == Boarding)
        StepCarrierBoarding(order, isNextToBoard);
    else if (HasDeparted(order) && (byAir || order.Exec->TransportOrders.front() == &order))
        StepUnloading(order);
}

void UpdateCarrierTransport(AIPlan& carrier) {
    // Loops over a copy because removal changes the list. This has to come first, as the steps
    // below dereference TargetPlan.
    for (TransportOrder* order : std::vector(carrier.TransportOrders))
        if (!order->TargetPlan || order->Stage == TransportFinished) RemoveTransportOrder(*carrier.Strategy, *order);
    bool isNextToBoard = true;
    for (TransportOrder* order : carrier.TransportOrders) {
        StepCarrierOrder(*order, isNextToBoard);
        // Evaluated after the step, so an order that has just stopped being pending passes the
        // turn to the next one in the same pass.
        isNextToBoard &= !IsTransportOrderPending(*order);
    }
    // Cargoes that share a ship leave together: while one order is pending the others stay Aboard,
    // then all become UnderWay at once. The max keeps a later stage from being lowered.
    if (std::ranges::none_of(carrier.TransportOrders,
                             [](const TransportOrder* order) { return IsTransportOrderPending(*order); }))
        for (TransportOrder* order : carrier.TransportOrders) order->Stage = std::max<int32_t>(order->Stage, UnderWay);
}

// Aircraft of which the base has fewer than it has cargoes for.
std::vector<UnitType*> ListLackingAircraft(const AIPlan& carrier) {
    constexpr size_t MostSlots = 16;
    std::vector<UnitType*> lacking;
    for (const HostedTypeCount& slot : ListHostingSlots(*carrier.Leader, MostSlots)) {
        // A slot with 1 aircraft, room for 4 and 3 cargoes that it can carry is lacking. It is
        // listed once although two are short, so a step makes one request for it.
        const auto cargoes = std::ranges::count_if(carrier.TransportOrders, [&](const TransportOrder* order) {
            const Unit* leader = order->TargetPlan->Leader;
            return leader && CanCarryType(*slot.type, *leader->Type);
        });
        if (slot.count < cargoes && slot.count < slot.capacity && IsAvailableToPlayer(*slot.type, carrier.Player))
            lacking.push_back(slot.type);
    }
    return lacking;
}

}  // namespace

void StepTransports(AIPlan& plan) {
    // Guards the orders, which the cargo's and the carrier's plan both change. The lacking types
    // are worked out before the unlock because that reads the orders.
    std::unique_lock hold(plan.Strategy->transportLock);
    if (plan.TransportOrders.empty()) return;
    if (TransportOrder& first = *plan.TransportOrders.front(); first.TargetPlan == &plan)
        return StepTransportedPlanOrder(plan, first);

    UpdateCarrierTransport(plan);
    const std::vector<UnitType*> lacking = ListLackingAircraft(plan);
    hold.unlock();  // making units waits for the world
    for (UnitType* type : lacking) RequestUnitType(*plan.Strategy, *type, &plan);
}
