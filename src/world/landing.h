#pragma once

#include <cstdint>
#include <vector>

#include "state/map/landing.h"

class FileStruct;
struct GlobePoint;
struct MapStruct;
struct Unit;
struct UnitType;

void ReadLandingPairs(MapStruct& map, const char* name);
// The file form; the version is 1. Values are by region, in the order of its cities.
void WriteLandingPairs(FileStruct& file, const LandingGrid& grid, const std::vector<LandCrossingPair>& crossings,
                       const std::vector<std::vector<int32_t>>& values);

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
