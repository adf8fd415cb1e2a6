/*
 * Answers what lies at a point of a map by sampling its rasters, and derives a few rule values
 * from the current map. The MapStruct samplers write to the caller's variable only if the raster
 * can be read, so callers set a default first. The free functions supply that default, cope with a
 * null CurrentMap and decode the packed cell value.
 */
#include "state/map/map_struct.h"

#include "state/world_state.h"

MapStruct* CurrentMap = nullptr;
bool MissingNamesTolerated = false;
bool UseIntermediatePointForInvasion = false;
bool UnitMips = false;

int GetGameDifficulty() { return CurrentMap ? CurrentMap->Difficulty.Value : 2; }

float GetDegradedCostFactor(int player) {
    if (!CurrentMap || !CurrentMap->ProductionDegradesWithLosses || !GetCurrentWorld()) return 1;
    float degradation = GetProductionDegradation(player);
    // At a degradation of 0.5 the factor is 2; at 0 or below it is 0, which avoids the division.
    return degradation > 0 ? 1 / degradation : 0;
}

// ---- What lies at a point ----

int MapStruct::GetRasterLayer(int layer) const {
    // The range tests come first because they guard the index. Layer 3 falls back to water, whose
    // own raster may be absent too.
    bool exists = layer >= 0 && layer < MovementLayerCount && MovementRasters[layer];
    return exists ? layer : WaterLayer;
}

void MapStruct::SampleRaster(float x, float y, int layer, int32_t& value) const {
    if (RasterReader raster = GetLayerRaster(layer).Read()) value = raster->SampleAt(x, y);
}

void MapStruct::SampleRasterWithCell(float x, float y, int layer, int32_t& value, int& column, int& row) const {
    // One reader serves both value and cell, so the two describe the same raster.
    RasterReader raster = GetLayerRaster(layer).Read();
    if (!raster) return;
    value = raster->SampleAt(x, y);
    RasterCell cell = raster->NormalisedToCell(x, y);
    column = cell.column;
    row = cell.row;
}

void MapStruct::SampleRasterCell(int column, int row, int layer, int32_t& value) const {
    if (RasterReader raster = GetLayerRaster(layer).Read()) value = raster->SampleCell(column, row);
}

void MapStruct::SampleOwnershipRaster(float x, float y, int32_t& value) const {
    if (RasterReader raster = OwnershipRaster.Read()) value = raster->SampleAt(x, y);
}

int GetTerritoryOwnerAt(float x, float y) {
    int32_t value = 0;
    if (CurrentMap) CurrentMap->SampleOwnershipRaster(x, y, value);
    return DecodeCellOwner(value);
}

int GetRegionIndexAt(float x, float y) {
    if (!CurrentMap) return 0;
    RasterReader raster = CurrentMap->RegionRaster.Read();
    // Region cells are packed like ownership cells, with the region index in the owner's place.
    return raster ? DecodeCellOwner(raster->SampleAt(x, y)) : 0;
}

int GetRegionIndexAtPoint(const GlobePoint& point) { return GetRegionIndexAt(point.mapX, point.mapY); }

int GetConnectionAreaAt(float x, float y, int layer) {
    int32_t value = 0;
    // A layer without a raster is answered from the water layer.
    if (CurrentMap) CurrentMap->SampleRaster(x, y, layer, value);
    return DecodeCellConnectionArea(value);
}

int GetConnectionAreaAtPoint(const GlobePoint& point, int layer) {
    return GetConnectionAreaAt(point.mapX, point.mapY, layer);
}
