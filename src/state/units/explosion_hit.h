#pragma once

struct Unit;

// Whom an explosion reached. For the unit of a city its casualties, for others the hit points that are left.
struct ExplosionHit {
    Unit* unit = nullptr;
    double value = 0;
};
