#pragma once

// "warplan" answers. Planned orders hold on to units: who frees a unit, ends a war or asks where a unit is bound must
// know of them.

#include <cstdint>
#include <vector>

class OrderList;
struct Technology;
struct Unit;

// The units that the war planner's state of a unit refers to.
std::vector<Unit*> GetUnitsOfPlanState(const Unit& unit);
// The orders that an open plan will give the unit; null without one.
const OrderList* GetPlannedOrders(const Unit& unit);
void SetPlannedOrders(Unit& unit, const OrderList& orders);
void StampPlannedUnits(int slot, int64_t stamp);  // marks those that the war planner refers to
void ResetWarPlanState(Unit& unit, bool attach);
// The local player's plans that aim at the other player end.
void StopPlansAgainstPlayer(int player);
// The local player's research turns unit types into others, also among the attackers.
void FollowResearchInPlans(const Technology& done);

// Whether the player has a live unit that produces, or refills its weapons, by itself.
bool PlayerHasAutoProductionUnit(int player);
bool PlayerHasAutoRefillUnit(int player);
// So many missiles have reached the local player's stockpile.
void RequestRefillFromStockpile(int count);
