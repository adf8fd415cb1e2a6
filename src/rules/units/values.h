#pragma once

#include "rules/units/unit_type.h"

// A unit type's values: as defined, as a player sees them, as a unit sees them.
float GetBaseValue(const UnitType& type, int property);
float GetProjectedValue(const UnitType& type, int property, int player);
float GetProjectedValue(const UnitType& type, int property, const Unit& unit, const Unit* other);
float GetFullyImprovedValue(const UnitType& type, int property);  // researched or not

float GetRange(const UnitType& type, int player);
float GetRangeForUnit(const UnitType& type, const Unit& unit);
float GetSize(const UnitType& type, int player);
float GetVirtualSpeed(const UnitType& type, int player);
float GetVirtualSpeedForUnit(const UnitType& type, const Unit& unit);
float GetSpeed(const UnitType& type, int player);
float GetSpeedForUnit(const UnitType& type, const Unit& unit);
float GetTurnSpeed(const UnitType& type, int player);
float GetTurnSpeedForUnit(const UnitType& type, const Unit& unit);
float GetRepairRangeForUnit(const UnitType& type, const Unit& unit);
float GetProductionCost(const UnitType& type, int player);
float GetElevation(const UnitType& type, int player);
float GetMinElevation(const UnitType& type, int player);
float GetPower(const UnitType& type, int player);
float GetPowerForUnit(const UnitType& type, const Unit& unit);
float GetDisassembleTime(const UnitType& type, int player);
float GetAttackDelay(const UnitType& type, int player);
float GetAttackDelayForUnit(const UnitType& type, const Unit& unit);
bool HasAttackOnMove(const UnitType& type, int player);
float GetResupplyRangeForUnit(const UnitType& type, const Unit& unit);
float GetModelLaunchTimeForUnit(const UnitType& type, const Unit& unit);
bool MayServeOthers(const UnitType& type);  // resupply or repair them, whatever is researched

// Works out the players' values anew after research changed, in the half of the calling thread's world.
void RecomputeProjectedValuesForPlayer(UnitType& type, int player);
void RecomputeUnitTypeProjectedValues(int player);  // -1 for every player
void RecomputeProjectedValues(int player);          // of units, radars and missiles
// While the simulation stands still.
void CopyProjectedValuesToHeadWorld();

// Gives the type's tables their places, once everything is read.
void AssignProjectedTableSlots(UnitType& type);
