#pragma once

#include "core/memory/player_set.h"

struct UnitType;

// Where units may go and stand: by the terrain, and by whose land it is.
bool SharesBases(int player);         // its alliance lets members build on each other's land
PlayerSet GetBaseOwners(int player);  // whose land and producers the player may use
bool CanPlayerEnterTerritoryAt(int player, float x, float y);
bool SuitsTerrainAt(float mapX, float mapY, const UnitType& type);
bool CanBePlacedAt(int player, float mapX, float mapY, const UnitType& type, int extraOwner);
