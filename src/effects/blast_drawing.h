#pragma once

#include <cstddef>
#include <vector>

struct Explosion;
struct MapStruct;
struct WorldState;

// The explosions that have a shape.

constexpr size_t MostBlasts = 512;

float GetBlastPhase(const Explosion& explosion);  // 0 to 2 over its life
// Those that are to be drawn, from north to south. Of blasts that hide one another one stands for all; beyond the
// greatest number, old ones and those beside younger ones go for good.
std::vector<Explosion*> ChooseBlasts(WorldState& world);
void DrawBlasts(WorldState& world, const MapStruct& map);
