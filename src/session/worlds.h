#pragma once

#include <vector>

struct UnitStateRecord;
struct WorldState;

// The worlds of a game, on the main thread. A client of a network game has the reference world alone.
void CreateReferenceWorld();
void TeardownWorlds();

// Killed units that nobody refers to any more. With `broadcast` the other processes do the same now.
void DestroyRetiredUnits(WorldState& world, bool broadcast);
void ApplyUnitStateRecords(WorldState& world, std::vector<UnitStateRecord>& records);
