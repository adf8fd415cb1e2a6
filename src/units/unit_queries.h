#pragma once

#include <cstdint>

#include "core/color.h"
#include "core/globe.h"

struct ExplosionType;
struct MissileType;
struct Technology;
struct Unit;
struct UnitType;

// In the calling thread's world, also inside hosts. With createDummy an unknown unit gets a stand-in that the real one
// takes over when it arrives.
Unit* FindUnitByUID(uint32_t uid, bool createDummy = false);

bool IsOperational(const Unit& unit);  // alive and on the map

// What it is in its present state.
const UnitType* GetEffectiveType(const Unit& unit);
int GetEffectiveClass(const Unit& unit);

// The place under it. These remember what they found until the unit moves.
int GetTerritoryOwner(Unit& unit);  // 0 to 9 a player, 10 unowned
int GetRegionIndex(Unit& unit);
int GetConnectionAreaId(Unit& unit);
int GetTerrainType(Unit& unit);  // from 1; 0 none

// Distances are measured from the outermost carrier.
float DistanceKmToPoint(const Unit& unit, const Vec3& vector);
float DistanceKmToLocation(const Unit& unit, const GlobePoint& point);
float AngleToLocation(const Unit& unit, const GlobePoint& point);

bool HasOrderOfKind(const Unit& unit, int kind, const Unit* target = nullptr);
// The besiegers of a city, once they have stood there long enough.
int32_t GetOccupierMask(const Unit& unit, bool wantAll);
bool CanReachAndReturnWithExtra(const Unit& unit, float extraKm);
bool IsMoveBlocked(const Unit& unit, const GlobePoint& from, const GlobePoint& to);
// Whether the unit carries the technology and its owner has researched it; `value` is what modifiers make of it.
bool EvaluateTechCondition(const Unit& unit, const Technology* technology, bool headWorld, float* value);
bool IsAffectedByExplosion(const Unit& unit, const ExplosionType* type);

// A unit whose owner the player can't tell.
bool HidesOwnershipFrom(const Unit& unit, int player);
// The owner's, turning into the besieger's during a siege.
Color GetDrawColor(const Unit& unit);
float GetAnimationFraction(const Unit& unit);
float GetAltitudeFraction(const Unit& unit);
