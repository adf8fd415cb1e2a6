#pragma once

#include <cstdint>

struct Explosion;
struct ExplosionType;
struct Unit;

// An explosion in the current world, with what it leaves behind. Those of one carrier's warheads share a light. The
// variant serves where the type has it. Null without a type.
Explosion* CreateExplosion(int32_t lightGroup, float mapX, float mapY, float height, ExplosionType* type, int variant);
// Whoever sees the unit, which may be null, sees the explosion.
void AddExplosionViewers(Explosion& explosion, const Unit* unit);
