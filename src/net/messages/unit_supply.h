#pragma once

struct MissileType;
struct Unit;
struct UnitType;
struct WeaponConfig;

// What a unit carries and fires. A counted request is one of those in flight of the player.
void RequestUnitWeaponConfig(Unit& unit, UnitType* hostedType, WeaponConfig* config, bool counted = false);
void RequestRefillStorage(Unit& unit, bool counted = false);
void RequestRefill(Unit& unit, bool mode, bool refreshDisplay);
void RequestSwitchMissile(Unit& unit, MissileType& type, bool on);
// Whether new units of the type carry the missiles switched on.
void RequestDefaultMissile(int player, UnitType& unitType, MissileType& missileType, bool on);

void SendUnitWeaponConfig(Unit& unit, UnitType* hostedType, WeaponConfig* config, bool counted, bool request);
void SendRefillStorage(Unit& unit, bool counted, bool request);
void SendRefill(Unit& unit, bool mode, bool refreshDisplay, bool request);
void SendSwitchMissile(Unit& unit, MissileType& type, bool on, bool request);
void SendDefaultMissile(int player, UnitType& unitType, MissileType& missileType, bool on, bool request);
