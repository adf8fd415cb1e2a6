#pragma once

struct MissileType;
struct Unit;
struct UnitType;

// One of the two types; a count of 0 or less takes away.
void SendReserveChange(int player, UnitType* unitType, MissileType* missileType, int count, bool request);
void ChangeMissileReserve(int player, MissileType& type, int count);
void ChangeUnitReserve(int player, UnitType& type, int count);  // the current world has them already
void SendUnitWithdrawn(int owner, Unit& unit);
void RequestTakeReserveUnit(int player, UnitType& type);  // the current world has given it out already
void SendTakeReserveUnit(int player, UnitType* type, bool taken, bool request);
