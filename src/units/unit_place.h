#pragma once

#include <cstdint>

struct GlobePoint;
struct Region;
struct Unit;
struct UnitType;

// What stands under a unit. The answers are kept until the unit moves or the tick ends.
int GetTerritoryOwner(const Unit& unit);  // 0 to 9 a player, 10 unowned
int GetRegionIndex(const Unit& unit);     // negative outside of regions
Region* GetRegion(const Unit& unit);
void ResetPlaceCache(Unit& unit);  // after a change of place

bool IsInOwnTerritory(const Unit& unit);
bool IsInSupplyArea(const Unit& unit);
bool IsSupplied(int player, const GlobePoint& place);
bool IsInTerritoryAccessibleTo(const Unit& unit, int player);
// What closes the land there to the unit. A treaty stops neither computer players nor who is inside.
enum class Closure { Open, FirstPeace, Treaty, NotOurs };
Closure FindClosure(const Unit& unit, const GlobePoint& point);
bool CanEnterTerritoryAt(const Unit& unit, const GlobePoint& point, const UnitType& type);
bool UnitCanEnterTerritoryHere(const Unit& unit, const UnitType& type);
bool CanOperateAsType(const Unit& unit, const UnitType& type);
// Whether the unit is on land that the first peace closes to it, where its way only touches the border.
bool TouchesClosedBorder(const Unit& unit);
// Borders, cease-fires and hostile occupiers stop a move, but only of units that may be stopped.
bool IsMoveBlocked(const Unit& unit, const GlobePoint& from, const GlobePoint& to);
bool MayBeStopped(const Unit& unit);

int GetHangarSlotOfType(const Unit& unit, UnitType& type);
float GetAltitudeFraction(const Unit& unit);  // 0 up to half the usual height, 1 at it
int32_t GetDrawSortKey(const Unit& unit);
int32_t GetLowestDrawSortKey(UnitType& type);  // that a unit of the type ever has
bool IsUnitOwnedByLocalPlayer(const Unit& unit);
