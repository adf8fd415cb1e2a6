#pragma once

#include <cstdint>

#include "state/missile_list.h"

// Missiles that a player has, in stock and loaded, in the calling thread's world.
int32_t CountPlayerMissilesSelected(int player);  // of the types that the game's set-up limits
int32_t CountPlayerMissilesOfClass(int player, int category);
int32_t CountPlayerMissilesOfType(int player, const MissileType& type);
MissileList TallyPlayerMissilesSelected(int player);  // by type, in the order in which they were met

// Missiles that the units would carry which a computer player's plans still lack.
int32_t CountPlansMissingMissileClass(int player, int category);
int32_t CountPlansMissingMissileType(int player, const MissileType& type);
