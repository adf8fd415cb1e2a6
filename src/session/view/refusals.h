#pragma once

#include <string>

#include "state/units/order.h"

struct Route;
struct Unit;
enum class OrderRefusal;
enum class PlacementObstacle;

// Why the player's units can't do on the map what the mouse asks of them, in a few words. See ShowRefusal.

std::string ExplainObstacle(PlacementObstacle obstacle, const GlobePoint& point);
// Of a new unit, aboard one that could carry it.
std::string ExplainNoBoarding(const Unit& host, const Unit& guest);
// Empty when the unit could attack the target.
std::string ExplainNoAttack(const Unit& unit, const Unit& target);
// Empty when the unit may be launched to the point.
std::string ExplainNoEntry(const Unit& unit, const GlobePoint& point);
// Empty where the land is open to the unit.
std::string ExplainClosedLand(const Unit& unit, const GlobePoint& point);
// Empty when the host can send its guest there.
std::string ExplainNoLaunch(const Unit& host, const UnitOrder& launch, const Route& route);
// Why BuildOrderAtCursor gave the unit no order there; `other` was under the cursor.
std::string Explain(OrderRefusal refusal, const Unit& unit, const GlobePoint& point, const Unit* other);
// What the unit's first order waits for; empty when it doesn't.
std::string ExplainWait(const Unit& unit);
// Why its aircraft don't start by themselves where it stands; empty where they do.
std::string ExplainGroundedAircraft(const Unit& host);
