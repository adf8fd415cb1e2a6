#pragma once

struct Unit;
struct UnitType;

// The ground under a unit, as its type sees it. The answers are kept until the unit moves.
int GetConnectionAreaId(const Unit& unit);
int GetConnectionAreaAtForType(float mapX, float mapY, const UnitType& type);
int GetTerrainType(const Unit& unit);  // from 1; 0 none
int GetTerrainHeightCode(const Unit& unit);
float GetTerrainHeight(const Unit& unit);
void UpdateCachedHeightCell(const Unit& unit);
void MovePlaceCache(Unit& unit);  // after a step: what hangs on the cell stays for as long as the unit is in it
