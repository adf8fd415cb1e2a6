#pragma once

#include "state/units/displays.h"

// What making rings and collecting them share. All in km.

constexpr float LongestPlannerRing = 20000;
float GetWeaponRingRadius(const Unit& unit, const MissileType& weapon);
// What a satellite's radar sweeps in one orbit, around the orbit's axis.
RangeDisplay GetOrbitBand(float radarRange, const Color& color);
