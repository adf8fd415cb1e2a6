#pragma once

#include "state/player_world_state.h"

// Levels of alert: indexes of the list of DEFCON technologies. A new one takes effect after some time.
void StepDefcon(PlayerWorldState& state);            // once a tick
void ResearchDefconLevels(const WorldState& world);  // once the levels are read; the projected values follow them
void SetTargetDefcon(PlayerWorldState& state, int level);
bool CanSetDefcon(const PlayerWorldState& state);  // has a unit that may
bool IsInConstructionQueue(const WorldState& world, int player, const UnitType* type);
bool IsInConstructionQueue(const WorldState& world, int player, const MissileType* type);
bool IsUnitTypeAvailableToPlayer(const WorldState& world, int player, const UnitType* type);
