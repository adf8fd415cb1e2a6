#pragma once

#include <string>

struct GlobePoint;
struct Unit;
enum class PlacementObstacle;

// Why the player's units can't do on the map what the mouse asks of them, in a few words. See ShowRefusal.

std::string ExplainObstacle(PlacementObstacle obstacle, const GlobePoint& point);
// Empty when the unit could attack the target.
std::string ExplainNoAttack(const Unit& unit, const Unit& target);
// Empty when no treaty protects the land.
std::string ExplainTreatyAt(int player, const GlobePoint& point);
// Empty when the unit may be launched to the point.
std::string ExplainNoEntry(const Unit& unit, const GlobePoint& point);
// There is no order for the unit to go there, or to send there what it carries.
std::string ExplainNoMove(const Unit& unit, const GlobePoint& point, bool several);
// What the unit's first order waits for; empty when it doesn't.
std::string ExplainWait(const Unit& unit);
