#pragma once

#include "state/missile_list.h"

struct GameParameters;
struct MapStruct;

// What the set-up of a new game lays over the map and the calling thread's world.

void ApplySetupOptions(const GameParameters& setup, MapStruct& map);  // with the scoring and the timers
void ApplyStartingRelations(const GameParameters& setup);
void GiveStartingForces(const GameParameters& setup);  // reserves, stockpiles and technologies
void TakeBansFromSetup(const GameParameters& setup, MapStruct& map);
void ApplyBans(const MapStruct& map);         // of technologies and weapons, to both worlds
void BanMissiles(const MissileList& banned);  // these and no others, in both worlds
void ClearMissileBans();
