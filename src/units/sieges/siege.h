#pragma once

#include <cstdint>

#include "core/memory/player_set.h"

struct GlobePoint;
struct Unit;
struct WorldState;

// Who takes a city, or another unit that can be taken, by standing around it. In the calling thread's world.

int64_t GetOccupationTime(const Unit& unit);                // ticks that a siege must last
PlayerSet GetBesiegerMask(const Unit& unit, bool wantAll);  // without wantAll the strongest one
PlayerSet GetOccupierMask(const Unit& unit, bool wantAll);  // the besiegers, once they have stood there long enough
bool IsOccupiedByOrAlliesOf(const Unit& unit, int player);
bool HasHostileIntentToward(const Unit& unit, int player);

void SiegeTick(Unit& unit, bool full);
void StartSiege(Unit& unit, PlayerSet players);
void EndSiege(Unit& unit);
void CaptureCity(Unit& unit, PlayerSet players);
// Where a guest that is set down near besiegers comes to stand.
void FindSiegeDeployPoint(const Unit& unit, const GlobePoint& releasePoint, const GlobePoint& target,
                          GlobePoint& point);
