#pragma once

#include <vector>

#include "state/units/explosion_hit.h"

struct Explosion;
struct Unit;

// What an explosion or a beam did in the head world. The target is whom the strike was aimed at, or null.
void SendExplosionResult(Unit& unit, const Explosion& explosion, const std::vector<ExplosionHit>& hits, Unit* target,
                         bool beam);
