/*
 * Puts ships that stand on land back onto water, and records the medium of subwater units.
 * SnapToWater searches growing squares of cells in the raster chosen for the unit, while
 * MoveToNearestWater uses the base water raster and also mends the rest of the unit's route.
 * Without a map or a readable raster, both leave the unit where it is.
 */
#include <cmath>

#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "units/movement/motion.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"
#include "world/nearest_ground.h"

// Ships that came onto land, as the rasters see it.

namespace {

// Calls `visit` for the cells of the square around the place, column by column; the map wraps around.
template <class Visit>
void VisitSquare(const EncodedMapRaster& raster, const GlobePoint& centre, int radius, Visit&& visit) {
    int width = raster.Width(), height = width / 2;
    int column = int(centre.mapX * float(width)), row = int(centre.mapY * float(height));
    // Rows beyond the top or bottom are dropped, not wrapped. Adding the width keeps the left side
    // of the remainder from going negative: column 2, x -5 and width 100 give column 97.
    for (int x = -radius; x <= radius; x++)
        for (int y = -radius; y <= radius; y++)
            if (std::max(std::abs(x), std::abs(y)) == radius && row + y >= 0 && row + y < height)
                visit((column + x + width) % width, row + y);
}

constexpr int NoArea = 0xFFFF;

bool IsNavigable(int32_t cell) {
    return DecodeCellTerrainClass(cell) == TerrainWater && DecodeCellConnectionArea(cell) != NoArea;
}

}  // namespace

void SnapToWater(Unit& unit) {
    int unitClass = unit.Type->UnitClass;
    if (!CurrentMap || !IsShipClass(unitClass)) return;
    const PublishedRaster* published = nullptr;
    CurrentMap->SelectWaterRasterForUnit(&unit, published);
    RasterReader raster = published->Read();
    if (!raster || IsNavigable(raster->SampleAt(unit.Position.mapX, unit.Position.mapY))) return;
    constexpr int reach = 9;
    bool found = false;
    GlobePoint place = unit.Position;
    for (int radius = 1; radius <= reach && !found; radius++)
        VisitSquare(*raster, unit.Position, radius, [&](int column, int row) {
            // The walk can't be broken off from here, so once a cell is found the remaining calls
            // return at once. The first hit in visiting order wins: it lies in the nearest ring
            // but isn't necessarily the nearest cell.
            if (found || !IsNavigable(raster->SampleCell(column, row))) return;
            found = true;
            float width = float(raster->Width());
            place.SetFromMapCoords(float(column) / width, float(row) / (width / 2));
        });
    if (!found) return;
    unit.Position = place;
    ResetPlaceCache(unit);
}

static void RejoinRoute(Unit& unit, const Vec3& passed) {
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    Route& route = *unit.Route;
    float gone = unit.Position.DistanceTo(passed);
    // Legs shorter than the gap between the unit and the passed point are dropped, and the total
    // shrinks with them. With a gap of 0.05 and legs of 0.02, 0.02 and 0.04, two go and the third
    // stays.
    while (!route.steps.empty() && gone > route.steps.front().arc.angle) {
        gone -= route.steps.front().arc.angle;
        route.total -= route.steps.front().arc.angle;
        route.steps.pop_front();
    }
    if (route.steps.empty()) return route.ResetToPoint(unit.Position);
    GreatCircleArc& arc = route.steps.front().arc;
    float before = arc.angle;
    // The first remaining leg now starts at the unit but keeps its end, so the later legs still
    // join on. The total is corrected by the change in this leg's length.
    arc.Set(unit.Position.vector, arc.end);
    route.total += arc.angle - before;
    route.start = unit.Position;
}

void MoveToNearestWater(Unit& unit, float mapX, float mapY) {
    const UnitType& type = *unit.Type;
    if (!CurrentMap || type.UnitClass != NavalClass || type.HighState || type.LowState) return;
    RasterReader raster = CurrentMap->BaseWaterRaster.Read();
    const Vec2 place{unit.Position.mapX, unit.Position.mapY};
    if (!raster || DecodeCellTerrainClass(raster->SampleAt(place.x, place.y)) == TerrainWater) return;
    std::optional<Vec2> water = FindNearestWaterPoint(*raster, place, Vec2{mapX, mapY});
    if (!water) return;
    SetPositionFromVector(unit, MapCoordsToVector(water->x, water->y));
    unit.NotifyFlags |= NotifyRoute;
    RejoinRoute(unit, MapCoordsToVector(mapX, mapY));
}

void UpdateMedium(Unit& unit) {
    if (unit.Type->UnitClass != SubwaterClass) {
        if (unit.Medium != NeverSubmerged) unit.Medium = NeverSubmerged;
    } else if ((unit.Medium == MediumUnknown || unit.Medium == NeverSubmerged) && CurrentMap) {
        // Decided once: later calls find a known medium and keep it, wherever the unit has gone
        // since.
        unit.Medium = IsOnWater(unit.Position) ? OpenWater : UnderIce;
    }
}
