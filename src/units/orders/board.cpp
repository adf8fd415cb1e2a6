/*
 * Gets a ground group aboard after its leader, and issues the paired orders by which a unit and
 * its carrier meet. HandOverGroupBoarding lists the host and the rest of its group as berths,
 * books the leader and those already on their way, then seeks a place for each ground member that
 * has no order to board. Each place found leads through SendAboard to IssueBoardOrders. Room is
 * judged by the bookings, so they must be complete before the search and grow with it.
 */
#include <algorithm>

#include "net/messages/events.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/deferred_commands.h"
#include "units/hosting/hosting.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

namespace {

GlobePoint PlaceOf(const LandingStructWater& landing) { return {landing.x, landing.y}; }

// A transport, with those who are on their way to it.
struct Berth {
    // Running and queued orders may name the same boarder; Book takes each unit once.
    explicit Berth(Unit& transport) : transport(&transport) {
        for (const UnitOrder& order : transport.CurrentOrder)
            if (order.kind == otBoard && order.target) Book(*order.target);
        for (Unit* unit : ListQueuedBoardTargets(transport)) Book(*unit);
    }

    void Book(Unit& unit) {
        if (std::ranges::find(boarders, &unit, &PlannedBoarders::value_type::first) == boarders.end())
            boarders.emplace_back(&unit, 1);
    }
    bool HasRoomFor(const Unit& unit) const {
        // CanHostUnit gets a mutable pointer, so it works on a copy and the bookings stay as they
        // are.
        PlannedBoarders others = boarders;
        return CanHostUnit(*transport, unit, false, &others);
    }

    Unit* transport;
    PlannedBoarders boarders;
};

// The host must come first: the caller books the leader at the front, and members try the berths
// in this order.
std::vector<Berth> ListBerths(Unit& host) {
    std::vector<Berth> berths{Berth(host)};
    if (!host.Group) return berths;
    if (host.Group->leader && host.Group->leader != &host) berths.emplace_back(*host.Group->leader);
    for (const UnitGroupMember& member : host.Group->members)
        if (member.unit != &host) berths.emplace_back(*member.unit);
    return berths;
}

bool SendAboard(Unit& unit, Unit& transport) {
    const int unitClass = transport.Type->UnitClass;
    const bool bySea = IsShipClass(unitClass);
    const LandingPair* port = nullptr;
    if (bySea) CurrentMap->FindLandingPairNearTarget(transport, unit.Position, port, false);
    return IssueBoardOrders(unit, transport, bySea, port, false);
}

}  // namespace

// Returns false, with no order given, if the two are apart and a carrier by sea has no port.
bool IssueBoardOrders(Unit& unit, Unit& carrier, bool bySea, const LandingPair* port, bool giveNow) {
    auto give = [&](Unit& to, const UnitOrder& order) {
        giveNow ? GiveOrder(to, order, true) : AppendTickUnitCommand(to, {order});
    };
    UnitOrder board = InitUnitOrder(otBoard, carrier.Position, &carrier);
    UnitOrder fetch = InitUnitOrder(otBoard, carrier.Position, &unit);
    fetch.opt.queued = !giveNow;
    fetch.opt.otherTravels = true;
    const bool areApart = DistanceKmToLocation(carrier, unit.Position) > GetBoardTolerance(carrier, unit);
    if (areApart) {
        if (bySea && !port) return false;
        // By land or air the unit travels to the meeting. By sea the carrier is the one that
        // travels, and the two halves get the water and the land point of one port.
        fetch.opt.meeting = board.opt.meeting = !bySea;
        fetch.opt.unitTravels = board.opt.otherTravels = bySea;
        fetch.opt.otherTravels = board.opt.unitTravels = !bySea;
        if (bySea) {
            fetch.point = PlaceOf(port->water);
            board.point = PlaceOf(port->land);
        }
    }
    // A carrier close by still gets its half if it has a move or follow order and the orders are
    // queued.
    const bool wouldLeave = HasOrderOfKind(carrier, otGoto) || HasOrderOfKind(carrier, otFollow);
    if (areApart || (!giveNow && wouldLeave)) give(carrier, fetch);
    give(unit, board);
    return true;
}

void HandOverGroupBoarding(Unit& leader, Unit& host) {
    if (!InHeadWorld() || !leader.Group || leader.Group->leader != &leader) return;
    std::vector<Berth> berths = ListBerths(host);
    berths.front().Book(leader);
    for (const UnitGroupMember& member : leader.Group->members)
        for (Berth& berth : berths)
            if (HasOrderOfKind(*member.unit, otBoard, berth.transport)) berth.Book(*member.unit);
    for (const UnitGroupMember& member : leader.Group->members) {
        Unit& unit = *member.unit;
        if (unit.Type->UnitClass != GroundClass || !IsOperational(unit) || HasOrderOfKind(unit, otBoard)) continue;
        // The search itself issues orders: it stops at the first berth that has room and to which
        // SendAboard succeeds.
        auto takes = [&](const Berth& berth) { return berth.HasRoomFor(unit) && SendAboard(unit, *berth.transport); };
        const auto berth = std::ranges::find_if(berths, takes);
        // The booking keeps the next member from counting on the same place. The notice is sent
        // only if no berth has room, not if the way to one is lacking.
        if (berth != berths.end())
            berth->Book(unit);
        else if (std::ranges::none_of(berths, [&](const Berth& full) { return full.HasRoomFor(unit); }))
            SendEventNotify(unit.Owner, OrdersDoneEvent, unit.Position.mapX, unit.Position.mapY, &unit, nullptr,
                            NoRoomAboard);
    }
}
