#pragma once

#include <vector>

struct Explosion;
struct Unit;

// For the unit of a city its casualties, for others the hit points that are left.
struct ExplosionHit {
    Unit* unit = nullptr;
    double value = 0;
};
// What an explosion or a beam did in the head world. The target is whom the strike was aimed at, or null.
void SendExplosionResult(Unit& unit, const Explosion& explosion, const std::vector<ExplosionHit>& hits, Unit* target,
                         bool beam);
