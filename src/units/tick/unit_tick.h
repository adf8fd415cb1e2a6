#pragma once

#include <cstddef>

struct StepOutlook;
struct Unit;

// One tick of the calling thread's world.
void PerformAll(float dt);

void HeadWorldStep(Unit& unit, const StepOutlook& outlook, float dt);
bool IsAtRest(const Unit& unit);      // as StepOutlook tells it
bool OnlyFlies(const Unit& missile);  // its step is one of its flight, and changes nothing but what that does
void ReferenceWorldStep(Unit& unit, float dt);
// What explosions go on doing to a unit; in both worlds.
void ApplyLastingExplosionEffects(Unit& unit, float dt);
