#pragma once

#include <cstdint>
#include <vector>

#include "core/globe.h"

struct Unit;
struct UnitType;

// Where units may be put. Distances are in range units; region and owner -1 stand for any.

bool CanPlayerEnterTerritoryAt(int player, float x, float y);
// A random point in the ring around the centre that suits the type; false when some tries found none.
bool FindRandomPlacementPoint(const GlobePoint& centre, float minRadius, float ringWidth, const UnitType* type,
                              int owner, int region, GlobePoint& point);
// Up to `count` map points in the ring, in the centre's own connection area and apart from one another.
std::vector<Vec2> ScatterPlacementPoints(const GlobePoint& centre, float minDistance, float ringWidth, int terrainClass,
                                         int region, int owner, int count);

// Who holds a place: attackers within their occupation radius that stand relatively closer than every defender. A mask
// of all their players, or of the one with the most hit points there.
int32_t GetDominantSideAt(const GlobePoint& point, const std::vector<Unit*>& defenders,
                          const std::vector<Unit*>& attackers, bool wantAll);
