#pragma once

#include "core/color.h"

struct Explosion;
struct MapLights;
struct MapStruct;
struct WorldState;

// Flashes, animations, blasts and waves, in this order.
void DrawExplosionPass(const WorldState& world, const MapStruct& map);
void DrawLaunchSmokes(const WorldState& world, const MapStruct& map);
// The greatest lights that reach the screen.
MapLights CollectExplosionLights(const WorldState& world, const MapStruct& map);

float GetFlashIntensity(const Explosion& explosion);  // 0 to 1, in this UI tick
// A ring that runs outwards and fades while the progress goes from 0 to 1. Into the batch, to be added as light.
void DrawWaveRing(float x, float y, float z, float radius, float progress, const Color& color);
