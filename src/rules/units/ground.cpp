/*
 * Tells the connection area, terrain type and height under a unit, and keeps the answers in its
 * Place so that repeated questions cost little. MovePlaceCache has to follow each step of the
 * unit: it forgets the areas outright, but leaves the last terrain and height cells as a start for
 * the next look-up. The questions take a const Unit and still write to its Place.
 */
#include "rules/units/ground.h"

#include <atomic>

#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/map/terrain_type_map.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"

namespace {

// Marks the column of a cell that the unit may have left, and tells it again.
constexpr int32_t LeftCell(int32_t column) { return -2 - column; }

// False where no heights are known.
bool SampleHeight(const GlobePoint& point, ElevationSample& sample) {
    if (!CurrentMap) {
        SampleElevation(nullptr, point.mapX, point.mapY, sample);
        return false;
    }
    RasterReader raster = CurrentMap->HeightRaster.Read();
    SampleElevation(raster.Get(), point.mapX, point.mapY, sample);
    return bool(raster);
}

}  // namespace

void MovePlaceCache(Unit& unit) {
    UnitPlaceCache& place = unit.Place;
    place.territoryOwner = place.regionIndex = place.connectionArea = UnitPlaceCache::NotLookedUp;
    place.heightIsKnown = false;
    // Only a valid column is marked, since LeftCell undoes itself: 5 becomes -7, and a second step
    // would turn it back into 5, which GetTerrainType takes for current. Column 0 becomes -2, so
    // it can be told apart too.
    if (place.terrain.x >= 0) place.terrain.x = LeftCell(place.terrain.x);
}

int GetConnectionAreaId(const Unit& unit) {
    // A unit with a city takes the city's area, wherever its own position lies.
    if (unit.City) return unit.City->LandArea;
    Relaxed<int32_t>& cached = unit.Place.connectionArea;
    if (cached == UnitPlaceCache::NotLookedUp)
        cached = GetConnectionAreaAtForType(unit.Position.mapX, unit.Position.mapY, *unit.Type);
    return cached;
}

int GetConnectionAreaAtForType(float mapX, float mapY, const UnitType& type) {
    if (!CurrentMap) return 0;
    const PublishedRaster* published = nullptr;
    CurrentMap->SelectWaterRasterForType(&type, published);
    RasterReader raster = published->Read();
    // 0 stands for no raster, as it does above for no map.
    return raster ? DecodeCellConnectionArea(raster->SampleAt(mapX, mapY)) : 0;
}

// Several threads may ask at once. The column is written last, so that whoever reads it finds the rest.
int GetTerrainType(const Unit& unit) {
    auto& cell = unit.Place.terrain;
    std::atomic_ref x(cell.x), y(cell.y);
    std::atomic_ref code(cell.code), type(cell.type);
    const int32_t column = x.load(std::memory_order_acquire);
    if (column >= 0) return type.load(std::memory_order_relaxed);

    constexpr int32_t noRow = -1;
    // For other classes, or without a terrain map, column 0 goes into the cache with type 0. The
    // next question then ends at the early return until the unit moves. Row -1 belongs to no cell.
    TerrainTypeMap::Sample sample{0, noRow, 0, 0};
    if (unit.Type->UnitClass == GroundClass && CurrentMap && CurrentMap->TerrainTypeMap) {
        sample = {};
        // The cell that was left goes along with its old answer, its column turned back by
        // LeftCell, so that SampleCached can compare it with the new position.
        if (column != UnitPlaceCache::NotLookedUp) {
            sample.column = LeftCell(column);
            sample.row = y.load(std::memory_order_acquire);
            sample.raw = code.load(std::memory_order_relaxed);
            sample.type = type.load(std::memory_order_relaxed);
        }
        CurrentMap->TerrainTypeMap->SampleCached(unit.Position.mapX, unit.Position.mapY, sample);
    }
    type.store(sample.type, std::memory_order_relaxed);
    code.store(sample.raw, std::memory_order_relaxed);
    y.store(sample.row, std::memory_order_release);
    x.store(sample.column, std::memory_order_release);
    return sample.type;
}

void UpdateCachedHeightCell(const Unit& unit) {
    UnitPlaceCache& place = unit.Place;
    if (unit.Type->UnitClass == GroundClass) {
        // Where no heights are known the flag stays false, so the next question tries again.
        if (!place.heightIsKnown) place.heightIsKnown = SampleHeight(unit.Position, place.heightCell);
        return;
    }
    // For the other classes the cell is set anew at each call and never counts as known.
    place.heightIsKnown = false;
    if (unit.MissileAnimationData && unit.Host) {
        // A unit in its launch animation stands on the ground of its host. It starts from a copy
        // of the host's cell, so the host's own cache is not touched.
        place.heightCell = unit.Host->Place.heightCell;
        SampleHeight(unit.Host->Position, place.heightCell);
    } else {
        place.heightCell = {0, 0, 0, 0};
    }
}

// Satellites are answered without touching the cache. Other units that are not ground units also
// get 0, except during a launch from a host.
int GetTerrainHeightCode(const Unit& unit) {
    if (unit.Type->UnitClass == SatelliteClass) return 0;
    UpdateCachedHeightCell(unit);  // samples only in another cell than before
    return unit.Place.heightCell.height;
}

float GetTerrainHeight(const Unit& unit) { return TerrainElevationFromCell(GetTerrainHeightCode(unit)); }
