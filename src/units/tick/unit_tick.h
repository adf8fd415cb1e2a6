#pragma once

#include <cstddef>

struct Unit;

// One tick of the calling thread's world.
void PerformAll(float dt);

void HeadWorldStep(Unit& unit, float dt);
// Whether all that the coming step does in the head world is to count and to tidy, unless something befalls the unit
// before. Several threads may ask at once.
bool IsAtRest(const Unit& unit);
void StepAtRest(Unit& unit, float dt);  // in place of the whole step, for who was at rest as the steps began
void ReferenceWorldStep(Unit& unit, float dt);
// What explosions go on doing to a unit; in both worlds.
void ApplyLastingExplosionEffects(Unit& unit, float dt, int worldMode);
