#pragma once

#include <vector>

#include "state/units/order.h"

struct HostedTypeCount;
struct LandingPair;
struct Route;
struct Unit;

// What a click on the map means for a unit.
enum UnitCommand {
    CommandAttackUnit = -1,
    CommandMove = 0,
    CommandAttack = 1,
    CommandFollow = 2,
    CommandLaunchFirst = 3,  // the first of five types that it carries
    CommandStateUp = 8,
    CommandStateDown = 9,
};
// The types that the launch commands stand for.
std::vector<HostedTypeCount> ListCommandedHostedTypes(const Unit& unit);

struct CursorManner {
    bool rangeLimited = false;  // nothing beyond the way that the fuel allows
    bool append = false;        // to the orders that the unit has
    bool exact = false;         // a launch aims at the very unit
};

// Why a unit gets no order. Explain in session/view/refusals.h has the words.
enum class OrderRefusal {
    None,            // nothing was asked of it, or its leader takes it along
    CantMove,        // nor be set up elsewhere
    StandsThere,     // already
    CantStandThere,  // FindPlacementObstacle knows what is in the way
    NeedsLand,
    NeedsWater,
    NoWay,
    TooFar,  // for its fuel, out and back
    NoRoom,  // aboard the other unit
    NobodyToFollow,
    CantFollow,     // the other unit
    NoOtherForm,    // from its present one
    NobodyAboard,   // of that type
    AllAreOrdered,  // those aboard have their orders
    NoLanding,      // no shore there, or none that the ship gets to
    Peace,          // the first one, or a treaty with whom the target or the place belongs to
    Nobodys,        // the city belongs to no nation
    CantStrike,     // for lack of a weapon against it, of ammunition or of reach
};

// None or one order; of a landing the launch with its way. `why` tells of none, and is None with an order.
OrderList BuildOrderAtCursor(Unit& unit, const GlobePoint& cursor, int command, Unit* unitUnderCursor, Route& route,
                             const CursorManner& manner, OrderRefusal* why = nullptr);
// Whether the order of its chosen leader moves the unit as well. Aboard the other unit a whole group follows him, but
// when only some of it are chosen, those who find room go by themselves.
bool GoesWithChosenLeader(const Unit& unit, const Unit* other);
OrderList BuildRendezvousOrder(Unit& unit, Unit& other, Route& route, OrderRefusal* why = nullptr);
// Why the host can't send off one of the type that the launch command stands for, counted from 0.
OrderRefusal FindLackOfGuests(const Unit& host, size_t slot);
UnitOrder MakeRedeployOrder(const Unit& unit, const GlobePoint& start, const PatrolPoint& destination);
const LandingPair* LandingChoice(const Unit& host, const GlobePoint& destination, const Unit& subject, Route& route);
// Both parties get an order to meet; a launch at the unit itself goes to the host of its subject.
void GiveOrderToUnitOrHost(Unit& unit, OrderList orders, bool request);
void ExpandOrderToPatrolPoints(const UnitOrder& order, const Unit& unit, PatrolPointList& points);
void SetPatrolPointsFromOrders(Unit& unit, const Vec3& start);
