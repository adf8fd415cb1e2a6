#pragma once

#include <cstdint>

// What one cell of a map raster holds: an owner (a player or a region), a terrain class and a connection area.
// A cell is never negative.

// The owner of land that no player holds, in rasters and owner tables.
constexpr int NoOwner = 10;
// What the region raster holds where there is no region.
constexpr int NoRegion = 255;

enum TerrainClass { TerrainNone = 0, TerrainLand = 1, TerrainWater = 2, TerrainOther = 3 };

constexpr int DecodeCellOwner(int32_t cell) { return (cell & 0xF) | ((cell >> 20) & 0xFF0); }
constexpr int DecodeCellTerrainClass(int32_t cell) { return (cell >> 4) & 3; }
constexpr int DecodeCellConnectionArea(int32_t cell) { return (cell >> 6) & 0xFFFF; }

// Each gives the cell with one field replaced.
[[nodiscard]] constexpr int32_t EncodeCellOwner(int32_t cell, int owner) {
    return (cell & 0x00FFFFF0) | (owner & 0xF) | ((owner & 0x7F0) << 20);
}
[[nodiscard]] constexpr int32_t EncodeCellTerrainClass(int32_t cell, int terrainClass) {
    return (cell & ~0x30) | ((terrainClass << 4) & 0x30);
}
[[nodiscard]] constexpr int32_t EncodeCellConnectionArea(int32_t cell, int area) {
    return (cell & ~0x3FFFC0) | ((area & 0xFFFF) << 6);
}
