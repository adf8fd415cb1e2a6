#pragma once

#include <vector>

#include "units/unit_order.h"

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

// None or one order; of a landing the launch with its way.
OrderList BuildOrderAtCursor(Unit& unit, const GlobePoint& cursor, int command, Unit* unitUnderCursor, Route& route,
                             bool rangeLimited, bool append);
OrderList BuildRendezvousOrder(Unit& unit, Unit& other, Route& route);
UnitOrder MakeRedeployOrder(const Unit& unit, const GlobePoint& start, const PatrolPoint& destination);
const LandingPair* ChooseLanding(const Unit& host, const GlobePoint& destination, const Unit& subject, Route& route);
void ExpandOrderToPatrolPoints(const UnitOrder& order, const Unit& unit, std::vector<PatrolPoint>& points);
void SetPatrolPointsFromOrders(Unit& unit, const Vec3& start);
