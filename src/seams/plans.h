#pragma once

#include <cstdint>
#include <vector>

#include "state/units/order.h"

class VisitStamps;
struct MissileType;

// The units that the war planner's state of a unit refers to.
std::vector<Unit*> GetUnitsOfPlanState(const Unit& unit);
// The orders that an open plan will give the unit; null without one.
const OrderList* GetPlannedOrders(const Unit& unit);
void SetPlannedOrders(Unit& unit, const OrderList& orders);
void StampPlannedUnits(int slot, int64_t stamp);  // marks those that the war planner refers to

// For the map. Marks the attacking types of the plan that is open or under the mouse and gives its slot, -1 for none.
int MarkOpenPlanAttackerTypes(VisitStamps& stamps);
// The editor highlights the units of its plan in every frame; the map shows their targets and clears the mark.
bool IsHighlightedByPlan(const Unit& unit);
void ClearPlanHighlight(Unit& unit);
const MissileType* ChooseLongestRangeWeaponForUnit(const Unit& unit, const Unit* target);
