#pragma once

#include <vector>

#include "state/units/order.h"

struct HostedTypeCount;
struct LandingPair;
struct Route;
struct Unit;

// What a click on the map means for a unit.
enum CursorCommand {
    CursorAttackUnit = -1,
    CursorMove = 0,
    CursorAttack = 1,
    CursorFollowUnit = 2,
    CursorLaunchFirst = 3,  // the first of five types that it carries
    CursorStateUp = 8,
    CursorStateDown = 9,
};
// The types that the launch commands stand for.
std::vector<HostedTypeCount> ListCommandedHostedTypes(const Unit& unit);

struct CursorManner {
    bool rangeLimited = false;  // nothing beyond the way that the fuel allows
    bool append = false;        // to the orders that the unit has
    bool exact = false;         // a launch aims at the very unit
};
// None or one order; of a landing the launch with its way.
OrderList BuildOrderAtCursor(Unit& unit, const GlobePoint& cursor, int command, Unit* unitUnderCursor, Route& route,
                             const CursorManner& manner);
OrderList BuildRendezvousOrder(Unit& unit, Unit& other, Route& route);
UnitOrder MakeRedeployOrder(const Unit& unit, const GlobePoint& start, const PatrolPoint& destination);
const LandingPair* LandingChoice(const Unit& host, const GlobePoint& destination, const Unit& subject, Route& route);
// Both parties get an order to meet; a launch at the unit itself goes to the host of its subject.
void GiveOrderToUnitOrHost(Unit& unit, OrderList orders, bool request);
void ExpandOrderToPatrolPoints(const UnitOrder& order, const Unit& unit, PatrolPointList& points);
void SetPatrolPointsFromOrders(Unit& unit, const Vec3& start);
