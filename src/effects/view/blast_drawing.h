#pragma once

struct MapStruct;
struct WorldState;

// The explosions that have a shape. A thread builds their triangles; a frame draws the latest that are ready.

void StartExplosionEffectThread();
void StopExplosionEffectThread();

void RequestBlasts(WorldState& world, const MapStruct& map);  // once a frame, and early in it
void DrawEffectBatches(const MapStruct& map);
bool AreBlastsOnTheirWay();
// When a map goes: the thread lets go of the explosions' types.
void ForgetBlasts();
// Decodes their pictures ahead of the first blast.
void PrepareBlastImages();
