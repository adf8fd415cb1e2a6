/*
 * Decides where units may stand, finds random points for them, and tells who holds a place. The
 * checks read the current map's rasters for terrain, borders and shores, and walk the current
 * world's units for producers, neighbours and enemies. FindPlacementObstacle, MayHaveBeenPlacedAt
 * and CanPlaceAt combine the same small checks with different strictness. Both random searches
 * draw from RandomPointInRing. Enemy presence comes from GetDominantEnemyAt, which gathers units
 * with CollectOccupyingUnits and weighs them in GetDominantSideAt. The raster checks use
 * CurrentMap untested, so a map has to be loaded first.
 */
#include "units/placement.h"

#include <algorithm>
#include <array>

#include "core/geometry/near_places.h"
#include "core/random.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/awaited_answers.h"
#include "state/map/cell.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/queued_units.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"
#include "units/orders/approach.h"
#include "units/sieges/siege.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "world/access.h"
#include "world/map_edits.h"

namespace {

constexpr float RasterUnit = 1.0f / 4096;
constexpr int TriesPerPoint = 10;

int TerrainClassAt(float x, float y, int layer) {
    int32_t cell = 0;
    CurrentMap->SampleRaster(x, y, layer, cell);
    return DecodeCellTerrainClass(cell);
}

int LayerOf(const UnitType& type) { return GetTerrainDomain(type) == TerrainLand ? LandLayer : WaterLayer; }

// Nobody's land passes whatever the set holds, and a missing raster counts as a yes. The map's
// least border distance is added to the radius, so radius 0 still looks around the point: a
// MIN_BORDER_DIST of 2 makes it 2/4096 of the map's width.
bool HasOnlyOwners(float x, float y, PlayerSet owners, float radius) {
    const MapStruct& map = *CurrentMap;
    RasterReader raster = map.OwnershipRaster.Read();
    return !raster || !raster->FindOwnerOutsideMask(x, y + map.BORDER_VERTICAL_SHIFT * RasterUnit,
                                                    (radius + map.MIN_BORDER_DIST) * RasterUnit,
                                                    static_cast<int>(owners.bits | 1u << NoOwner));
}

bool StandsOnLand(const UnitType& type) { return type.UnitClass == GroundClass || type.UnitClass == CityClass; }

PlacementObstacle FindTerrainObstacle(const UnitType& type, float x, float y) {
    int terrain = TerrainClassAt(x, y, LayerOf(type));
    if (StandsOnLand(type)) return terrain == TerrainLand ? PlacementObstacle::None : PlacementObstacle::NeedsLand;
    return !IsShipClass(type.UnitClass) || terrain == TerrainWater ? PlacementObstacle::None
                                                                   : PlacementObstacle::NeedsWater;
}

// It must be the player's or an ally's, away from shores and borders, and not held by an enemy.
PlacementObstacle FindTerritoryObstacle(const UnitType& type, float x, float y, int player) {
    const int owner = GetTerritoryOwnerAt(x, y);
    if (!GetBaseOwners(player).Has(owner)) return PlacementObstacle::ForeignLand;
    // With shared bases an ally's border doesn't count as foreign, so the test then allows the
    // player's whole side. The radius of 0 below leaves the map's own least distances in force.
    const auto isFree = SharesBases(player) ? IsAreaFreeOfNonAlliedTerritory : IsAreaFreeOfForeignTerritory;
    if (StandsOnLand(type) && !IsShoreAreaOfClass(x, y, 0, WaterLayer)) return PlacementObstacle::NearShore;
    if (StandsOnLand(type) && !isFree(x, y, player, 0)) return PlacementObstacle::NearBorder;
    return GetDominantEnemyAt(x, y, player, owner) ? PlacementObstacle::EnemyTroops : PlacementObstacle::None;
}

bool IsNearProducer(const UnitType& type, float x, float y, int player) {
    const GlobePoint point(x, y);
    const PlayerSet hosts = GetBaseOwners(player);
    // A placement radius of 0 or less means no limit; otherwise the point must be nearer to the
    // producer than that radius.
    auto reaches = [&](const Unit* producer) {
        float radius = producer->Type->ProductionPlacementRadius;
        return radius <= 0 || DistanceKmToLocation(*producer, point) < radius;
    };
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit* unit = node.unit;
        if (hosts.Has(unit->Owner) && ProducesUnitType(*unit->Type, type) && reaches(unit)) return true;
    }
    if (ProducesUnitType(*CityUnitType, type)) {
        float radius = CityUnitType->ProductionPlacementRadius;
        if (radius <= 0 || !CurrentMap->CollectUnitsNear(point, radius, hosts).empty()) return true;
    }
    return HasProducer(type);
}

bool IsOnModifiedCell(const UnitType& type, float x, float y) {
    int32_t value = 0;
    int column = 0, row = 0;
    // Sampled for the cell's column and row; the value itself isn't used.
    CurrentMap->SampleRasterWithCell(x, y, LayerOf(type), value, column, row);
    return IsModifiedCell(*CurrentMap, column, row);
}

Vec2 RandomPointInRing(const GlobePoint& centre, float minRadius, float ringWidth) {
    float angle = 2 * Pi * RandomUnitFloat();
    // The distance is drawn evenly, not the area, so points crowd towards the inner edge. Of the
    // two coordinates just x wraps around the map.
    float distance = RandomUnitFloat() * ringWidth + minRadius;
    return {WrapMapX(centre.mapX + std::sin(angle) * distance), centre.mapY + std::cos(angle) * distance};
}

}  // namespace

PlacementObstacle FindPlacementObstacle(const Unit& unit, float x, float y, int player, const Unit* ignoredUnit) {
    const UnitType& type = *unit.Type;
    // Satellites pass before the player is looked at, so they may be put anywhere even for player
    // -1. For the rest the first obstacle found is the one reported: terrain, territory, own
    // units, then producers.
    if (type.UnitClass == SatelliteClass) return PlacementObstacle::None;
    if (player < 0) return PlacementObstacle::ForeignLand;
    PlacementObstacle obstacle = FindTerrainObstacle(type, x, y);
    if (obstacle == PlacementObstacle::None) obstacle = FindTerritoryObstacle(type, x, y, player);
    if (obstacle != PlacementObstacle::None) return obstacle;
    if (StandsOnLand(type) && !IsClearOfOwnUnits(x, y, player, ignoredUnit)) return PlacementObstacle::OwnUnits;
    return !type.ProducedByAnotherUnit || IsNearProducer(type, x, y, player) ? PlacementObstacle::None
                                                                             : PlacementObstacle::NoProducer;
}

bool MayHaveBeenPlacedAt(const UnitType& type, const GlobePoint& point, int player) {
    if (type.UnitClass == SatelliteClass) return true;
    if (FindTerrainObstacle(type, point.mapX, point.mapY) != PlacementObstacle::None) return false;
    if (type.ProducedByAnotherUnit && !IsNearProducer(type, point.mapX, point.mapY, player)) return false;
    const PlayerSet hosts = GetBaseOwners(player);
    const int owner = GetTerritoryOwnerAt(point.mapX, point.mapY);
    if (owner >= 0 && owner < PlayerCount) return hosts.Has(owner);
    // On land that is no player's the question is turned round: if the surroundings don't belong
    // solely to nobody and non-hosts, some host's land lies within the least border distance, and
    // the unit may stand just off it. Without an ownership raster this gives false.
    return !HasOnlyOwners(point.mapX, point.mapY, PlayerSet::Everybody - hosts, 0);
}

// Looks at neither own units nor producers, but rejects modified cells, which
// FindPlacementObstacle doesn't test.
bool CanPlaceAt(const UnitType& type, float x, float y, int player) {
    if (type.UnitClass == SatelliteClass) return true;
    return FindTerrainObstacle(type, x, y) == PlacementObstacle::None &&
           (player < 0 || FindTerritoryObstacle(type, x, y, player) == PlacementObstacle::None) &&
           !IsOnModifiedCell(type, x, y);
}

std::vector<const Unit*> ListSurfaceUnitsNear(const GlobePoint& point, int player, float km) {
    std::vector<std::pair<float, const Unit*>> found;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& unit = *node.unit;
        if (unit.Owner != player || IsFlyingClass(unit.Type->UnitClass)) continue;
        if (const float distance = DistanceKmToLocation(unit, point); distance < km)
            found.emplace_back(distance, &unit);
    }
    // Sorts by distance alone, so units equally far away come in no fixed order.
    std::ranges::sort(found, {}, &std::pair<float, const Unit*>::first);
    std::vector<const Unit*> units;
    for (const auto& [distance, unit] : found) units.push_back(unit);
    return units;
}

// Searches the units in the world, those waiting to be created, and taken units that will stand
// near. The ignored unit can be the one being placed, which would otherwise block itself. A unit
// exactly at the least distance isn't in the way.
bool IsClearOfOwnUnits(float x, float y, int player, const Unit* ignoredUnit) {
    const GlobePoint point(x, y);
    auto isInTheWay = [&](const Unit& unit) {
        return &unit != ignoredUnit && unit.Owner == player && !IsFlyingClass(unit.Type->UnitClass) &&
               DistanceKmToLocation(unit, point) < CurrentMap->MIN_POSITIONING_DISTANCE;
    };
    auto stands = [&](const UnitNode& node) { return isInTheWay(*node.unit); };
    return std::ranges::none_of(GetCurrentWorld()->units, stands) && !PendingCreatedUnits.Any(isInTheWay) &&
           !WillTakenUnitStandNear(player, point, CurrentMap->MIN_POSITIONING_DISTANCE);
}

bool IsAreaFreeOfForeignTerritory(float x, float y, int player, float radius) {
    return HasOnlyOwners(x, y, PlayerSet(player), radius);
}

bool IsAreaFreeOfNonAlliedTerritory(float x, float y, int player, float radius) {
    return HasOnlyOwners(x, y, GetSideMask(player), radius);
}

// Here a missing raster means no, unlike in HasOnlyOwners, so without it FindTerritoryObstacle
// refuses land units as too near a shore.
bool IsShoreAreaOfClass(float x, float y, float radius, int layer) {
    const MapStruct& map = *CurrentMap;
    RasterReader raster = map.GetLayerRaster(layer).Read();
    return raster && raster->AreaHasOnlyClasses(x, y + map.SHORE_VERTICAL_SHIFT * RasterUnit,
                                                (radius + map.MIN_SHORE_DIST) * RasterUnit, 1 << TerrainLand);
}

bool IsWaterAt(float x, float y) { return TerrainClassAt(x, y, WaterLayer) == TerrainWater; }

Region* GetRegionAtPoint(const GlobePoint& point) { return GetRegionByIndex(GetRegionIndexAtPoint(point)); }

bool FindRandomPlacementPoint(const GlobePoint& centre, float minRadius, float ringWidth, const UnitType* type,
                              int owner, int region, GlobePoint& point) {
    // Set first, so that a failed search leaves the centre in the result.
    point = centre;
    if (ringWidth <= 0 || !CurrentMap) return false;
    const int layer = LayerOf(*type), area = GetConnectionAreaAtPoint(centre, layer);
    for (int attempt = 0; attempt < TriesPerPoint; attempt++) {
        auto [x, y] = RandomPointInRing(centre, minRadius, ringWidth);
        if (owner >= 0 && GetTerritoryOwnerAt(x, y) != owner) continue;
        // A wanted region can't be confirmed without the region raster, so then each try fails.
        if (region >= 0 && (!CurrentMap->RegionRaster || GetRegionIndexAt(x, y) != region)) continue;
        if (GetConnectionAreaAt(x, y, layer) != area || !CanPlaceAt(*type, x, y, owner)) continue;
        point.SetFromMapCoords(x, y);
        return true;
    }
    return false;
}

// The least distance serves twice, as the inner edge of the ring and as the gap between points. A
// count of 5 allows at most 50 tries in all, so a crowded ring can return fewer points.
std::vector<Vec2> ScatterPlacementPoints(const GlobePoint& centre, float minDistance, float ringWidth, int terrainClass,
                                         int region, int owner, int count) {
    std::vector<Vec2> points;
    if (ringWidth <= 0 || !CurrentMap) return points;
    if (terrainClass == TerrainNone) terrainClass = TerrainLand;
    const int layer = terrainClass == TerrainLand ? LandLayer : WaterLayer;
    const int area = GetConnectionAreaAtPoint(centre, layer);
    for (int attempt = 0; attempt < count * TriesPerPoint && std::ssize(points) < count; attempt++) {
        const auto [x, y] = RandomPointInRing(centre, minDistance, ringWidth);
        if (TerrainClassAt(x, y, layer) != terrainClass || GetConnectionAreaAt(x, y, layer) != area) continue;
        // A given region replaces the owner test; the owner matters only when the region is
        // negative.
        if (region >= 0 ? GetRegionIndexAt(x, y) != region : owner >= 0 && GetTerritoryOwnerAt(x, y) != owner) continue;
        auto isTooNear = [&](Vec2 other) { return std::hypot(other.x - x, other.y - y) < minDistance; };
        if (std::ranges::none_of(points, isTooNear)) points.push_back({x, y});
    }
    return points;
}

static float GetPositioningDistance() { return CurrentMap ? CurrentMap->MIN_POSITIONING_DISTANCE : 100; }

bool FindPlacementPoint(const UnitType& type, const GlobePoint& position, int player, GlobePoint& point) {
    float radius = type.OccupationRadius, apart = GetPositioningDistance();
    float inner = 0, ring = radius > 0 ? radius : apart;
    // Keeps away from the centre and, where the radius has room for it, from the rim. With 100 km
    // apart, radius 500 gives a ring from 100 to 400 km, and radius 150 one from 100 to 150.
    if (radius > apart) {
        inner = apart;
        ring = radius > 2 * apart ? radius - 2 * apart : radius - apart;
    }
    return FindRandomPlacementPoint(position, inner / MapWidthKm, ring / MapWidthKm, &type, player, -1, point);
}

// Negative radii are derived from the type's occupation radius. The list isn't emptied first;
// copies of the centre fill it up to the count, and the result is how many were needed. With an
// empty list, a count of 5 and 3 points found, 2 copies are added and 2 is returned.
int FillPlacementPoints(const UnitType& type, const GlobePoint& centre, int count, int region, int owner,
                        float innerRadius, float outerRadius, std::vector<GlobePoint>& points, int layer) {
    float radius = type.OccupationRadius, apart = GetPositioningDistance();
    if (radius > apart) {
        if (outerRadius < 0) outerRadius = (radius - apart) / MapWidthKm;
        if (innerRadius < 0) innerRadius = apart / MapWidthKm;
    } else {
        innerRadius = std::max(innerRadius, 0.0f);
        if (outerRadius < 0) outerRadius = radius / MapWidthKm;
    }
    constexpr int LayerUnderCentre = 3;
    // What is passed on to ScatterPlacementPoints is a terrain class; 3 asks for the one under the
    // centre, read from the water raster.
    if (layer == LayerUnderCentre) layer = CurrentMap ? TerrainClassAt(centre.mapX, centre.mapY, WaterLayer) : 0;

    for (Vec2 place :
         ScatterPlacementPoints(centre, innerRadius, outerRadius - innerRadius, layer, region, owner, count))
        points.emplace_back(place.x, place.y);
    int copies = std::max(count - int(points.size()), 0);
    points.insert(points.end(), copies, centre);
    return copies;
}

// A unit aboard another is measured from its topmost carrier.
static bool MayHold(const Unit& unit, const GlobePoint& point) {
    return MayBeWithinKm(GetTopCarrier(unit).Position.vector, point.vector, unit.Type->OccupationRadius);
}

PlayerSet GetDominantSideAt(const GlobePoint& point, const std::vector<Unit*>& defenders,
                            const std::vector<Unit*>& attackers, bool wantAll) {
    // Below 1 within the unit's radius; what lies beyond doesn't matter.
    auto relativeDistance = [&](const Unit& unit) {
        const float radius = unit.Type->OccupationRadius;
        return radius > 0 && MayHold(unit, point) ? DistanceKmToLocation(unit, point) / radius : 1;
    };
    // Starting at 1 shuts out attackers beyond their own radius even when there are no defenders.
    // A defender 30 km away with radius 100 holds at 0.3; an attacker at 20 km with radius 50 has
    // 0.4 and doesn't count, one at 20 km with radius 100 has 0.2 and does. A tie favours the
    // defender.
    float held = 1;
    for (const Unit* defender : defenders) held = std::min(held, relativeDistance(*defender));
    ByPlayer<float> strength{};
    for (const Unit* attacker : attackers)
        if (attacker->Owner >= 0 && attacker->Owner < MaxPlayers && relativeDistance(*attacker) < held)
            strength[attacker->Owner] += attacker->power;
    PlayerSet all;
    for (int player = 0; player < MaxPlayers; player++)
        if (strength[player] > 0) all.Add(player);
    // With no strength above 0 this would point at player 0, so the empty set is returned as it
    // is. Among equals the lowest player number wins.
    const auto strongest = std::ranges::max_element(strength);
    return wantAll || !all ? all : PlayerSet(int(strongest - strength.begin()));
}

void CollectOccupyingUnits(int player, int territoryOwner, std::vector<Unit*>& allied, std::vector<Unit*>& inTerritory,
                           const GlobePoint* held) {
    allied.clear();
    inTerritory.clear();
    for (const UnitNode& node : GetCurrentWorld()->units) {
        Unit& unit = *node.unit;
        if (!Besieges(unit) || unit.Owner < 0 || (held && !MayHold(unit, *held))) continue;
        // Allies count wherever they stand; others have to be in the given owner's territory.
        if (IsAlliedWith(player, unit.Owner))
            allied.push_back(&unit);
        else if (GetTerritoryOwner(unit) == territoryOwner)
            inTerritory.push_back(&unit);
    }
}

PlayerSet GetDominantEnemyAt(float x, float y, int player, int territoryOwner, Unit* extraUnit) {
    std::vector<Unit*> defenders, attackers;
    const GlobePoint point(x, y);
    CollectOccupyingUnits(player, territoryOwner, defenders, attackers, &point);
    // The extra unit joins without the tests of CollectOccupyingUnits, so it counts whatever
    // territory it is in.
    if (extraUnit) (extraUnit->Owner == player ? defenders : attackers).push_back(extraUnit);
    return GetDominantSideAt(point, defenders, attackers, false);
}
