#pragma once

#include <cstdint>
#include <vector>

#include "state/units/hosted_list.h"
#include "state/units/order.h"

// Fires at what the order is aimed at. True when a weapon fired, or when a cease-fire makes the order moot; `finished`
// when the order is done with it. `wait`: until the next weapon is ready.
bool FireAtOrderTarget(Unit& unit, UnitOrder& order, bool& finished, Unit* cityUnit, bool checkPermission, float& wait);
bool LaunchHostedForOrder(Unit& unit, UnitOrder& order);
bool LaunchBestHostedAt(Unit& unit, UnitOrder& order, const HostedList& candidates, bool checkEngageRange);
void SeparateWarheads(Unit& missile);

// What units do without orders. Each tells whether something was fired.
void NoteDefenders(const Unit& missile);  // who may want to stop it; before units prepare
void CountAsTarget(Unit& target);         // somebody takes aim at it
void PrepareEngagement(Unit& unit);       // before the steps of units; many may have their turn at once
// The parameter of an event about somebody in range: how long he stays too far for the unit's own weapons.
int32_t NoteDistance(const Unit& unit, const Unit& other, double km);
bool EngageAutomatically(Unit& unit);
bool FireAt(Unit& unit, Unit& target, bool useEngagementRange, bool skipAutoLaunchTest);

// ---- Launches and activation ----
void StartActivationDelays(Unit& unit);
float GetLongestActivationDelay(const Unit& unit);
void RecordLaunchFromOrder(Unit& launcher, int64_t tick, const Unit& missile);
void RecordLaunchAtPoint(Unit& launcher, int64_t tick, const GlobePoint& point);
// In how many ticks each of the orders will be done.
std::vector<int64_t> EstimateOrderTimes(const Unit& unit, const OrderList& orders);
