#pragma once

#include <cstdint>

#include "core/geometry/globe.h"

struct MissileType;
struct Unit;

// Launches a missile and leads a moving target. Null without a launcher.
Unit* LaunchMissile(Unit* launcher, MissileType* type, const GlobePoint& target, Unit* targetUnit, Unit* aimedUnit,
                    float distance, int missileNumber, int launchMode);
// How the missile leaves its launcher: a variant of its animation, -1 the usual one.
void BuildLaunchTrajectory(Unit& missile, int variant);
float GetTimeOnLauncher(const Unit& launcher, int variant);  // before the missile flies
float GetLaunchFraction(const Unit& missile, float later);   // of the way out, after so much time
