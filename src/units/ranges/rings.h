#pragma once

#include "state/units/range_rings.h"

struct Color;
struct MissileType;
struct Unit;

// Units of the head world have no rings.
RangeDisplays MakeRangeDisplays(const Unit& unit);  // as they are before the player switches any
RangeDisplays& GetRangeDisplays(Unit& unit);        // made when first asked for
void RebuildWeaponRangeDisplay(Unit& unit);
void RebuildRangeDisplays(Unit& unit);
void RebuildRadarRings(Unit& unit);    // when its radar changed
void RefreshWeaponRanges(Unit& unit);  // when a weapon's range changed

// What making rings and collecting them share. All in km.

constexpr float LongestPlannerRing = 20000;
float GetWeaponRingRadius(const Unit& unit, const MissileType& weapon);
// What a satellite's radar sweeps in one orbit, around the orbit's axis.
RangeDisplay GetOrbitBand(float radarRange, const Color& color);
