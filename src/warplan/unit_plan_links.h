#pragma once

#include <cstdint>
#include <list>
#include <vector>

struct Unit;
struct UnitOrder;

// The units that the war planner's state of a unit refers to.
std::vector<Unit*> GetUnitsOfPlanState(const Unit& unit);
// The orders that an open plan will give the unit; null without one.
const std::list<UnitOrder>* GetPlannedOrders(const Unit& unit);
void StampPlannedUnits(int slot, int64_t stamp);  // marks those that the war planner refers to
