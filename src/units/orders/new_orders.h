#pragma once

#include <cstdint>
#include <string_view>

#include "state/units/order.h"

struct Unit;
struct UnitType;

// ---- New orders; each is stamped with the tick of the calling thread's world ----
UnitOrder InitUnitOrder(OrderKind kind, const GlobePoint& point, Unit* target = nullptr);
UnitOrder InitMoveOrder(const GlobePoint& point);
UnitOrder InitMoveOrderAtMapCoords(float mapX, float mapY);
UnitOrder InitTargetOrder(const GlobePoint& point, Unit* subject, Unit* target);  // launches the subject
// What makes an order: not who gave it and when.
UnitOrder InitOrderCopy(const UnitOrder& source);
OrderList CloneOrderChain(const OrderList& source);

// ---- What a list holds ----
UnitOrder* FindOrderOfKind(Unit& unit, OrderKind kind);
const UnitOrder* FindOrderOfKind(const Unit& unit, OrderKind kind);
const UnitOrder* FindOrderOfKindAnyList(const Unit& unit, OrderKind kind);  // in the pending orders when there are any
bool HasOrderOfKind(const Unit& unit, OrderKind kind, const Unit* target = nullptr);
bool HasOrderOfKind(const OrderList& orders, OrderKind kind, const Unit* target = nullptr);
bool HasOrderOfKindWithSubject(const Unit& unit, OrderKind kind, const Unit* subject);
UnitType* GetTypeAfterStateOrders(const Unit& unit);  // once its queued changes of form are done
UnitType* GetTypeAfterStateOrders(UnitType& type, const OrderList& orders);
bool AreOrderChainsEqual(const OrderList& a, const OrderList& b);
int FindOrderKindByName(std::string_view name);  // letter case counts; -1 for none
uint32_t CountAttackOrdersOn(const Unit& unit, const Unit& target);
bool HasAttackOrderOnAllyOf(const Unit& unit, int player);
bool HasPendingMove(const Unit& unit);
int GetStruckPlayer(const UnitOrder& order);  // whose unit it is aimed at, or else whose land
// There an aircraft's list ends, whatever comes behind.
bool LeadsHome(const Unit& unit, const UnitOrder& order);
// An order may begin a war, but not while a treaty runs. Who looks for a target by himself needs a war (IsAtWarWith).
bool IsForbiddenByTreaty(const Unit& unit, const UnitOrder& order);
// None for the leader himself, and for whom has been told to follow him no longer: while time stands still it stays in
// the group.
Unit* GetLeaderToFollow(const Unit& unit);

// Forgets dead units; false when nothing worth doing is left of the order.
bool ValidateOrderUnits(UnitOrder& order);
bool DropInvalidOrders(Unit& unit);  // gives whether the list has changed

// ---- Changes of a list in place, as the rules of giving orders use them ----
// Into the unit's list, or into the one that is asked for in its place. Null when the order is refused.
UnitOrder* InsertLaunchOrder(const Unit& unit, OrderList& orders, const UnitOrder& order);
UnitOrder* InsertStateChangeOrder(const Unit& unit, OrderList& orders, const UnitOrder& order);
// For a list that another player's program asks for: what has begun goes on as it is, and whatever begins takes its
// whole time.
void HoldToRules(const Unit& unit, OrderList& asked);
bool RemoveOrdersAgainstPlayer(Unit& unit, int player);  // tells whether there were any
// An order has been carried out: gives the one behind it. The head world remembers it for a while, since others still
// show it, and ask for it again with whatever they add.
OrderList::iterator FinishOrder(Unit& unit, OrderList::iterator order);
// Drops from what was asked for at that tick the orders that have been carried out since.
void DropDoneOrders(const Unit& unit, OrderList& wanted, int64_t askedAt);
void DropEndedOrders(OrderList& wanted, const OrderList& before, OrderList now);  // those that stand no longer
// The points of a patrol that travels with a carrier are told from there. They stay where they are when it is another
// one, or none.
bool KeepPatrolInPlace(Unit& unit, const Unit* before, const Unit* after);

// ---- Giving orders ----
// A request leaves the unit's own list alone: the wanted list goes to whoever decides and comes back to all. Without,
// the list changes at once. On the thread of the computer players the call waits for the simulation.
void GiveOrder(Unit& unit, const OrderList& orders, bool request);
void GiveOrder(Unit& unit, const UnitOrder& order, bool request);
// Of its own accord, or its base's. What a person has told it to do it goes on with afterwards.
void AttackUnasked(Unit& unit, Unit& target, OrderOptions options = {});
void CancelOrders(Unit& unit, bool request);
// All of the kind, or those aimed at the target.
bool RemoveOrdersOfKind(Unit& unit, OrderKind kind, const Unit* target = nullptr);
// Asks for the unit's list without the orders of the kind, if it has any; those that it has asked for already count.
void RequestOrderRemoval(Unit& unit, OrderKind kind);
// The attack joins those that lead the list, before what the unit attacks by itself.
bool KeepsEarlierAttacks(const Unit& unit, const UnitOrder& attack);

// When a leader stops attacking so do its followers, and those that a unit has launched.
void StopFollowerAttacks(Unit& unit, bool request);
void StopLaunchedAttacks(Unit& unit, bool request);
void RequestStopKeepingFollow(Unit& unit);
