#pragma once

#include <vector>

struct Unit;
struct UnitOrder;

// How long planned orders take, in game time, and the waits by which they strike together.

// Notes each unit's PlannedTime. With `synchronise` its orders get waits so that they end together, and the result is
// the longest time; without, it is the shortest.
float SyncPlannedOrders(const std::vector<Unit*>& units, bool synchronise);
// The same, and every unit waits for the slowest.
float SyncSimultaneousStrike(const std::vector<Unit*>& units);
// An attack doesn't wait by itself, and aircraft that circled until it is time would lack the fuel: the unit gets
// orders to wait in front of those that have time.
void InsertWaits(Unit& unit);
// From where the unit fires.
float EstimateMissileFlight(const Unit& unit, const UnitOrder& attack);
