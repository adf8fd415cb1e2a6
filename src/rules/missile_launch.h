#pragma once

#include <cstdint>

#include "core/globe.h"

struct MissileType;
struct Unit;

// Launches a missile and leads a moving target. Null without a launcher.
Unit* LaunchMissile(Unit* launcher, MissileType* type, const GlobePoint& target, Unit* targetUnit, Unit* aimedUnit,
                    float distance, int missileNumber, int launchMode);
// How the missile leaves its launcher: a variant of its animation, -1 the usual one.
void StartMissileAnimation(Unit& missile, int variant);
float GetLaunchFraction(const Unit& missile);  // of the way out, in the frame that is being drawn
// One step with its launcher. True when it is off; `dt` is the rest of the step then.
bool AdvanceLaunchAnimation(Unit& missile, float& dt);
