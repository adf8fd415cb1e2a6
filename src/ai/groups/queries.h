#pragma once

struct GlobePoint;
struct Unit;

// Where the computer player's force group that holds the unit is going; false when it has no destination.
bool GetForceGroupDestination(const Unit& unit, GlobePoint& point);
