#pragma once

#include <cstddef>

struct StepOutlook;
struct Unit;

// One tick of the calling thread's world.
void PerformAll(float dt);

void HeadWorldStep(Unit& unit, const StepOutlook& outlook, float dt);
bool IsAtRest(const Unit& unit);  // as StepOutlook tells it
void ReferenceWorldStep(Unit& unit, float dt);
// What explosions go on doing to a unit; in both worlds.
void ApplyLastingExplosionEffects(Unit& unit, float dt, int worldMode);
