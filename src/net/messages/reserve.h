#pragma once

#include <cstdint>

struct MissileType;
struct Unit;
struct UnitType;

// One of the two types; a count of 0 or less takes away.
void SendReserveChange(int player, UnitType* unitType, MissileType* missileType, int count, bool request);
void ChangeMissileReserve(int player, MissileType& type, int count);
void ChangeUnitReserve(int player, UnitType& type, int count);  // the current world has them already
void SendUnitWithdrawn(int owner, Unit& unit);
// The caller takes it out of the current world's reserve. Gives the players who knew of it there.
uint32_t RequestTakeReserveUnit(int player, UnitType& type);
void SendTakeReserveUnit(int player, UnitType* type, bool taken, bool request);
