#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/geometry/globe.h"

class EncodedMapRaster;
class FileStruct;
struct MapStruct;
struct Region;
struct RegionLink;
struct Route;
struct Unit;
struct UnitType;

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

void ReadLandingPairs(MapStruct& map, const char* name);
// The file form; the version is 1. Values are by region, in the order of its cities.
void WriteLandingPairs(FileStruct& file, const LandingGrid& grid, const std::vector<LandCrossingPair>& crossings,
                       const std::vector<std::vector<int32_t>>& values);

// All bytes of a file; a missing one is a fatal error.
void UpdateFileCrc32(const char* name, uint32_t& crc);

// A landing pair's id: column | row << 7 | position in the cell << 14; -1 for none.
const LandingPair* GetLandingPairById(const MapStruct& map, int id);
const LandingPair* FindLandingPairByWaterPoint(const MapStruct& map, const GlobePoint& point);
const LandingPair* FindLandingPairByLandPoint(const MapStruct& map, const GlobePoint& point);
// Of the cells around the point; with a reference only pairs that share its land area and region.
const LandingPair* FindNearestLandingPairAround(const MapStruct& map, const GlobePoint& point,
                                                const LandingPair* reference);

// The first point, from `start` to `end`, not farther than `distance` from the end at which the type may stand.
// Distances are range units.
bool FindApproachPoint(const MapStruct& map, const UnitType* type, int owner, const GlobePoint& end,
                       const UnitType* otherType, float distance, const GlobePoint& start, GlobePoint& out);
bool FindUnloadPointAlongPath(const MapStruct& map, const UnitType* type, int owner, const GlobePoint& start,
                              const UnitType* otherType, float maxDistance, const GlobePoint& destination,
                              GlobePoint& out, float& walkedBack);

// A crossing's id: region | link << 10 | pair << 20; -1 for none.
// `allowed` has a byte for each region index, or is null.
int FindLandCrossingFromRegion(const GlobePoint& point, const GlobePoint& end, int region, int area,
                               const uint8_t* allowed, bool ignoreBlocking, const LandCrossingPair*& out);
int FindLandRouteCrossing(const Unit& unit, const GlobePoint& destination, int region, int area, const uint8_t* allowed,
                          const LandCrossingPair*& out, LandCrossingPair* crossing);
