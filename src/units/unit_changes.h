#pragma once

#include <cstdint>

struct GlobePoint;
struct MissileType;
struct Technology;
struct Unit;
struct UnitOrder;
struct UnitType;
struct WeaponConfig;

// A new object with a new id, not yet in any world's lists.
Unit* NewUnit(UnitType* type, int owner, Unit* host);
// The orders of a missile are an attack on the point or target unless others are given.
Unit* NewMissile(MissileType* type, Unit* launcher, int launchIndex, const GlobePoint& point, Unit* target,
                 Unit* subject, UnitOrder* order);
void FreeUnit(Unit* unit);

// Keeps hit points and stock in proportion.
void ChangeType(Unit& unit, UnitType* type);
void SetWeaponConfig(Unit& unit, WeaponConfig* config, bool refill, bool redraw);
void SetHostedTypeWeaponConfig(Unit& host, UnitType* hostedType, WeaponConfig* config);
void ResetLoadedWeapons(Unit& unit);
bool CanReachWeaponStockpile(const Unit& unit);
void MoveToNearestWater(Unit& unit);
void RegisterAttacker(Unit& unit, Unit& attacker, MissileType* weapon);

void RebuildUnitGroups(int player);  // -1 for all players
void ResetContactSchedules();
void ResetContactsAfterResearch(const Technology* technology, int player);
void UpdateProducibleUnitTypes();
