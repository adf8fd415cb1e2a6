#pragma once

#include "core/memory/player_set.h"

// How dangerous the world has become, 0 to 1.
float GetGlobalTension();
// The player's share of both sides' strength, 0 to 1. The tension says how much weapons of mass destruction count.
float GetPowerBalance(int player, int other, bool withAllies, float tension);
// Strength against another player, or in general with -1; worked out once a tick.
float GetCachedStrength(int player, int other, int which);

// Of some players together, in a region.
float RegionStrengthOf(PlayerSet players, int region);
int CountStrongUnitsIn(int owner, int territoryOwner);
