#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/geometry/globe.h"

class EncodedMapRaster;
class FileStruct;

// Where a ship stops next to a coast.
struct LandingStructWater {
    float x = 0, y = 0;  // on the map
    Vec3 vector{1, 0, 0};
    int32_t area = 0;  // connection area of the point's cell, of the water layer or the land layer

    void Set(float mapX, float mapY, const EncodedMapRaster& raster);
    void Read(FileStruct& file);
    void Write(FileStruct& file) const;
};

// Where units stand ashore.
struct LandingStructLand : LandingStructWater {
    int32_t region = -1;
    uint32_t ReachableCityMask = 0;  // bit i % 32: the region's city i can be reached in a straight line

    void Set(float mapX, float mapY, const EncodedMapRaster& raster);
    void ReadVersioned(FileStruct& file, int version);
    void Write(FileStruct& file) const;
};

struct LandingPair {
    LandingStructWater water;
    LandingStructLand land;
};

// Where land units cross from one region into a neighbour.
struct LandCrossingPair {
    LandingStructLand first;
    LandingStructLand second;
};

// The landing pairs by cell of 1/128 of the map's width and height.
struct LandingGrid {
    static constexpr int Size = 128;
    std::array<std::vector<LandingPair>, Size * Size> cells;

    const std::vector<LandingPair>& At(int column, int row) const { return cells[column * Size + row]; }
    std::vector<LandingPair>& At(int column, int row) { return cells[column * Size + row]; }
};
