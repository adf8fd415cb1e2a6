#pragma once

#include <memory>

class EncodedMapRaster;
struct City;
struct MapStruct;
struct OwnershipMapJob;

// What follows on the map when regions change hands. The raster is that of the new owners. Main thread.

// Players, computer players and scripts are told.
void ChangeRegionOwners(const OwnershipMapJob& job, std::unique_ptr<EncodedMapRaster> raster);
// The regions have their owners already.
void FollowRegionOwners(std::unique_ptr<EncodedMapRaster> raster, bool resetLabels);
// With its units.
void SetCityOwner(City& city, int owner);
// What the players hold and have lost, without telling that a score has changed. Any thread.
void CountOccupationScores(const MapStruct& map);
