#pragma once

struct DistributionLists;
struct GameParameters;

// What the units, missiles and technologies cost a side in points.
float ComputeDistributionCost(const DistributionLists& lists, int side);
void ClearDistribution(GameParameters& setup);
// From the copy that the set-up keeps, if it keeps one.
void RestoreDistributionSnapshot(GameParameters& setup);
