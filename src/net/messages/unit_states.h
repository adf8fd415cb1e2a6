#pragma once

#include <cstdint>

struct GlobePoint;
struct MissileType;
struct Unit;
struct WeaponConfig;

// What the head world changed about a unit.
void SendUnitLeaveHost(Unit& host, Unit& unit, WeaponConfig* config);
void SendUnitEnterHost(Unit& host, Unit& unit);
void SendUnitChangeHost(Unit& unit, Unit* newHost, bool keepPlace);
void SendUnitVisibility(Unit& unit, int player);
void SendDelays(Unit& unit);
void SendUnitFire(Unit& launcher, Unit& missile, int missileIndex, int trajectoryVariant, int launchPoint);
// At a unit or, without one, at a point.
void SendBeamStart(MissileType& type, Unit& source, Unit* target, const GlobePoint& point, int slot, float duration,
                   int parameter);
void SendInRangeChange(Unit& unit, int32_t inRange, int32_t inRangeAllies);
void SendBlockerChange(Unit& unit, Unit& blocker, bool add);
void SendOccupiedSince(Unit& unit, int64_t tick);
void SendHealth(Unit& unit);
void SendUnitMissileSetting(Unit& unit, MissileType& type, int value);
void SendCityOccupied(Unit& unit);

// Also asked for from other worlds.
void RequestDestroy(Unit& unit);
void PublishLastAttacked(Unit& unit);
void RequestKnownPosition(Unit& unit, int player, const GlobePoint& point);
void RequestForceWithdraw(int player, int other);

void SendUnitDestroy(Unit& unit, bool request);
void SendLastAttacked(Unit& unit, bool request);
void SendKnownPosition(Unit& unit, int player, const GlobePoint& point, bool request);
void SendForceWithdraw(int player, int other, bool request);
