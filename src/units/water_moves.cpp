/*
 * Puts ships that stand on land back onto water. Both searches walk the square rings that
 * VisitSquare yields, outward from the unit's own cell. SnapToWater stops at the first navigable
 * cell of the raster chosen for the unit, while MoveToNearestWater compares real distances in the
 * base water layer, shifts the ship and then mends its route to start where it now lies.
 * UpdateMedium stands apart and settles a unit's Medium from the terrain class at its place.
 */
#include <cmath>
#include <limits>

#include "rules/unit_type.h"
#include "units/motion.h"
#include "units/unit.h"
#include "units/unit_queries.h"
#include "world/map_struct.h"

// Ships that came onto land, as the rasters see it.

namespace {

// Calls `visit` for the cells of the square around the place, column by column; the map wraps around.
template <class Visit>
void VisitSquare(const EncodedMapRaster& raster, const GlobePoint& centre, int radius, Visit&& visit) {
    // Just the rim of the square is visited, so calls with growing radius never repeat a cell:
    // radius 1 gives 8 cells, radius 2 gives 16. Columns wrap, as from 0 to width - 1, but rows
    // beyond the top or bottom are skipped.
    int width = raster.Width(), height = width / 2;
    int column = int(centre.mapX * float(width)), row = int(centre.mapY * float(height));
    for (int x = -radius; x <= radius; x++)
        for (int y = -radius; y <= radius; y++)
            if (std::max(std::abs(x), std::abs(y)) == radius && row + y >= 0 && row + y < height)
                visit((column + x + width) % width, row + y);
}

constexpr int NoArea = 0xFFFF;

// Water without a connection area is refused as well.
bool IsNavigable(int32_t cell) {
    return DecodeCellTerrainClass(cell) == TerrainWater && DecodeCellConnectionArea(cell) != NoArea;
}

// `part` picks the point within the cell: 0 is its corner, 0.5 its middle. With a width of 100,
// column 10 and 0.5 give mapX 0.105.
Vec3 CellPlace(const EncodedMapRaster& raster, int column, int row, float part) {
    float width = float(raster.Width());
    return MapCoordsToVector((float(column) + part) / width, (float(row) + part) / (width / 2));
}

}  // namespace

// The unit stays put if there is no raster, if its cell is navigable already or if nine rings hold
// no navigable cell. The route isn't touched here.
void SnapToWater(Unit& unit) {
    int unitClass = unit.Type->UnitClass;
    if (!CurrentMap || (unitClass != NavalClass && unitClass != SubwaterClass)) return;
    const PublishedRaster* published = nullptr;
    CurrentMap->SelectWaterRasterForUnit(&unit, published);
    RasterReader raster = published->Read();
    if (!raster || IsNavigable(raster->SampleAt(unit.Position.mapX, unit.Position.mapY))) return;
    constexpr int reach = 9;
    bool found = false;
    GlobePoint place = unit.Position;
    for (int radius = 1; radius <= reach && !found; radius++)
        VisitSquare(*raster, unit.Position, radius, [&](int column, int row) {
            // The walk can't be broken off from inside, so the cells after the first hit are
            // ignored. Within a ring the first in column order wins, not the nearest.
            if (found || !IsNavigable(raster->SampleCell(column, row))) return;
            found = true;
            float width = float(raster->Width());
            place.SetFromMapCoords(float(column) / width, float(row) / (width / 2));
        });
    if (!found) return;
    unit.Position = place;
    ResetPlaceCache(unit);
}

// The nearest water in the water layer as it was read; with `from` only what doesn't lie behind the unit on its way
// from there.
static bool FindNearestWater(const Unit& unit, const Vec3* from, Vec3& place) {
    // `place` is written only when water is found; on false it is as the caller left it.
    RasterReader raster = CurrentMap->BaseWaterRaster.Read();
    if (!raster) return false;
    constexpr int reach = 64;
    const Vec3& here = unit.Position.vector;
    float nearest = std::numeric_limits<float>::max();
    for (int radius = 1; radius <= reach; radius++) {
        // Taken before the ring is walked, so it tells of earlier rings: after a first hit in ring
        // 3, ring 4 is still searched and then the search ends.
        bool further = nearest < std::numeric_limits<float>::max();
        VisitSquare(*raster, unit.Position, radius, [&](int column, int row) {
            if (DecodeCellTerrainClass(raster->SampleCell(column, row)) != TerrainWater) return;
            Vec3 water = CellPlace(*raster, column, row, 0.5f);
            // A negative product means that, seen from `from`, the water lies more than 90 degrees
            // off the direction to the unit. If the unit is at `from` itself, the product is 0 and
            // nothing is left out.
            if (from && DotVec3(water - *from, here - *from) < 0) return;
            float distance = AngularDistance(here, water);
            if (distance >= nearest) return;
            nearest = distance;
            place = water;
        });
        if (further) return true;  // the next ring may hold a nearer cell than a corner of the first one
    }
    // Reached without any water, or with the first hit in the very last ring.
    return nearest < std::numeric_limits<float>::max();
}

static void RejoinRoute(Unit& unit, const Vec3& passed) {
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    Route& route = *unit.Route;
    float gone = unit.Position.DistanceTo(passed);
    while (!route.steps.empty() && gone > route.steps.front().arc.angle) {
        gone -= route.steps.front().arc.angle;
        route.total -= route.steps.front().arc.angle;
        route.steps.pop_front();
    }
    if (route.steps.empty()) return route.ResetToPoint(unit.Position);
    GreatCircleArc& arc = route.steps.front().arc;
    float before = arc.angle;
    // The arc is drawn anew from the ship to its old end, and the total changes by the difference
    // in length, which is why the old angle is saved first.
    arc.Set(unit.Position.vector, arc.end);
    route.total += arc.angle - before;
    route.start = unit.Position;
}

void MoveToNearestWater(Unit& unit, bool keepAhead, float mapX, float mapY) {
    const UnitType& type = *unit.Type;
    if (!CurrentMap || type.UnitClass != NavalClass || type.HighState || type.LowState) return;
    {
        // The block ends this reader's life before FindNearestWater opens its own on the same
        // raster.
        RasterReader raster = CurrentMap->BaseWaterRaster.Read();
        if (!raster) return;
        int32_t cell = raster->SampleAt(unit.Position.mapX, unit.Position.mapY);
        if (DecodeCellTerrainClass(cell) == TerrainWater) return;
    }
    Vec3 passed = MapCoordsToVector(mapX, mapY), place;
    if (!FindNearestWater(unit, keepAhead ? &passed : nullptr, place)) return;
    SetPositionFromVector(unit, place);
    unit.NotifyFlags |= NotifyRoute;
    RejoinRoute(unit, passed);
}

// The ship's old place serves as the one passed, so the route loses about as much length as the
// ship is shifted.
void MoveToNearestWater(Unit& unit) { MoveToNearestWater(unit, false, unit.Position.mapX, unit.Position.mapY); }

// A value once set for a submersible unit stays; 0 means undecided, and without a map it remains
// so until a later call.
void UpdateMedium(Unit& unit) {
    constexpr int32_t underIce = 1, openWater = 2, neverSubmerged = 3;
    if (unit.Type->UnitClass != SubwaterClass) {
        unit.Medium = neverSubmerged;
    } else if (unit.Medium == 0 && CurrentMap) {
        int32_t cell = 0;
        CurrentMap->SampleRaster(unit.Position.mapX, unit.Position.mapY, WaterLayer, cell);
        unit.Medium = DecodeCellTerrainClass(cell) == TerrainWater ? openWater : underIce;
    }
}
