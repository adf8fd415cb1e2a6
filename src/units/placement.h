#pragma once

#include <vector>

#include "core/geometry/globe.h"
#include "core/memory/player_set.h"

struct Region;
struct Unit;
struct UnitType;

// Where units may be put. Distances are parts of the map's width; region and owner -1 stand for any.

// Why a unit can't be put at a point.
enum class PlacementObstacle {
    None,
    NeedsLand,
    NeedsWater,
    ForeignLand,
    NearShore,
    NearBorder,
    EnemyTroops,
    OwnUnits,  // stand too near
    NoProducer,
};
PlacementObstacle FindPlacementObstacle(const Unit& unit, float x, float y, int player,
                                        const Unit* ignoredUnit = nullptr);
inline bool CanPlaceUnitAt(const Unit& unit, float x, float y, int player, const Unit* ignoredUnit = nullptr) {
    return FindPlacementObstacle(unit, x, y, player, ignoredUnit) == PlacementObstacle::None;
}
// As FindPlacementObstacle, but for who stands there now, and how near the border is: also on nobody's land just off
// it, where a formation may have put the unit.
bool MayHaveBeenPlacedAt(const UnitType& type, const GlobePoint& point, int player);
bool CanPlaceAt(const UnitType& type, float x, float y, int player);  // player -1: by the terrain alone
// The player's units on the surface within so many km, the nearest first.
std::vector<const Unit*> ListSurfaceUnitsNear(const GlobePoint& point, int player, float km);
// None of them, nor one that is on its way into the world, stands too near.
bool IsClearOfOwnUnits(float x, float y, int player, const Unit* ignoredUnit);
// Within the map's least distance from borders or shores and the radius, which counts 4096ths of the map.
bool IsAreaFreeOfForeignTerritory(float x, float y, int player, float radius);
bool IsAreaFreeOfNonAlliedTerritory(float x, float y, int player, float radius);
bool IsShoreAreaOfClass(float x, float y, float radius, int layer);  // land alone
bool IsWaterAt(float x, float y);
Region* GetRegionAtPoint(const GlobePoint& point);

// A random point in the ring around the centre that suits the type; false when some tries found none.
bool FindRandomPlacementPoint(const GlobePoint& centre, float minRadius, float ringWidth, const UnitType* type,
                              int owner, int region, GlobePoint& point);
// Up to `count` map points in the ring, in the centre's own connection area and apart from one another.
std::vector<Vec2> ScatterPlacementPoints(const GlobePoint& centre, float minDistance, float ringWidth, int terrainClass,
                                         int region, int owner, int count);
bool FindPlacementPoint(const UnitType& type, const GlobePoint& position, int player, GlobePoint& point);
int FillPlacementPoints(const UnitType& type, const GlobePoint& centre, int count, int region, int owner,
                        float innerRadius, float outerRadius, std::vector<GlobePoint>& points, int layer);

// Who holds a place: attackers within their occupation radius that stand relatively closer than every defender. All
// their players, or the one with the most hit points there.
PlayerSet GetDominantSideAt(const GlobePoint& point, const std::vector<Unit*>& defenders,
                            const std::vector<Unit*>& attackers, bool wantAll);
// Units that can take land: those of the player and its allies, and the others in the owner's territory. With a point
// only those that may hold it from where they stand.
void CollectOccupyingUnits(int player, int territoryOwner, std::vector<Unit*>& allied, std::vector<Unit*>& inTerritory,
                           const GlobePoint* held = nullptr);
// The strongest of those in the owner's territory against the player and its allies; the extra unit counts too.
PlayerSet GetDominantEnemyAt(float x, float y, int player, int territoryOwner, Unit* extraUnit = nullptr);
