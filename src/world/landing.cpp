/*
 * Fills landing points from the map and moves landing pairs and land crossings between memory and
 * a binary file. A water point is a place with its connected area; a land point adds its region
 * and the cities reachable from it. Reading and writing go field by field in the same order, so a
 * change to one needs the same change in the other, and in the sizes that ReadCount is given.
 */
#include "world/landing.h"

#include "core/failure.h"
#include "core/files/file.h"
#include "core/geometry/great_circle.h"
#include "nav/path_search.h"
#include "state/map/map_struct.h"

// ---- Points ----

void LandingStructWater::Set(float mapX, float mapY, const EncodedMapRaster& raster) {
    x = mapX;
    y = mapY;
    vector = MapCoordsToVector(x, y);
    area = DecodeCellConnectionArea(raster.SampleAt(x, y));
}

void LandingStructLand::Set(float mapX, float mapY, const EncodedMapRaster& raster) {
    // Comes first, because the region, the area test and the search for blocked ways below use
    // what it sets.
    LandingStructWater::Set(mapX, mapY, raster);
    region = GetRegionIndexAt(x, y);
    ReachableCityMask = 0;
    const Region* land = GetRegionByIndex(region);
    if (!land) return;
    for (size_t i = 0; i < land->Cities.size(); i++) {
        const City& city = *land->Cities[i];
        // The cheap area test spares the search for a blocked way. Bits repeat after 32 cities, so
        // cities 1 and 33 share bit 1.
        if (city.LandArea == area && land->IsCityReachableFrom(*this, city.Position)) ReachableCityMask |= 1u << i % 32;
    }
}

// Without a current map no city counts as reachable.
bool Region::IsCityReachableFrom(const LandingStructLand& point, const GlobePoint& city) const {
    return CurrentMap && !FindBlockingSegmentBetween(*CurrentMap, point.vector, city.vector, LandLayer);
}

void LandingStructWater::Read(FileStruct& file) {
    file.Read(&x, sizeof x);
    file.Read(&y, sizeof y);
    file.Read(&area, sizeof area);
    // Written as a negated range so that NaN fails too. The vector isn't in the file and is worked
    // out from x and y.
    if (!(x >= 0 && x <= 1 && y >= 0 && y <= 1)) FatalError("Damaged landing points in %s\n", file.Name().c_str());
    vector = MapCoordsToVector(x, y);
}

void LandingStructWater::Write(FileStruct& file) const {
    file.Write(&x, sizeof x);
    file.Write(&y, sizeof y);
    file.Write(&area, sizeof area);
}

// Outside version 1 the file has just the bare point, and region and mask keep the values they
// had.
void LandingStructLand::ReadVersioned(FileStruct& file, int version) {
    Read(file);
    if (version != 1) return;
    file.Read(&region, sizeof region);
    file.Read(&ReachableCityMask, sizeof ReachableCityMask);
}

void LandingStructLand::Write(FileStruct& file) const {
    LandingStructWater::Write(file);
    file.Write(&region, sizeof region);
    file.Write(&ReachableCityMask, sizeof ReachableCityMask);
}

// ---- The file ----

namespace {

// A count can't be negative, so -1 at the start can't be mistaken for the first cell's count in a
// file without a version.
constexpr int32_t VersionMark = -1;

// Tests the count against the bytes left before the caller allocates for it: 1000 items of 24
// bytes need 24000 more bytes in the file.
int32_t ReadCount(FileStruct& file, size_t itemSize) {
    int32_t count;
    file.Read(&count, sizeof count);
    if (count < 0 || static_cast<int64_t>(count * itemSize) > file.Size() - file.Tell())
        FatalError("Damaged landing points in %s\n", file.Name().c_str());
    return count;
}

void WriteNumber(FileStruct& file, size_t number) {
    auto value = static_cast<int32_t>(number);
    file.Write(&value, sizeof value);
}

}  // namespace

// The numbers for each region's cities at the end of the file are left alone: nothing asks for them.
void ReadLandingPairs(MapStruct& map, const char* name) {
    FileStruct file;
    file.Open(name, "rb", true);
    int32_t head, version = 0;
    file.Read(&head, sizeof head);
    if (head == VersionMark)
        file.Read(&version, sizeof version);
    else
        file.Seek(0);
    // The bare point: x, y and area. Land points are longer in version 1, so the size given to
    // ReadCount is the least an item can take.
    constexpr size_t pointSize = 12;
    for (std::vector<LandingPair>& cell : map.LandingGrid.cells) {
        cell.clear();
        cell.resize(ReadCount(file, 2 * pointSize));
        for (LandingPair& pair : cell) {
            pair.water.Read(file);
            pair.land.ReadVersioned(file, version);
        }
    }
    // Emptied before the test of the version, so that crossings of an earlier map don't stay when
    // the file has none.
    map.LandCrossings = {};
    if (version < 1) return;
    map.LandCrossings.resize(ReadCount(file, 2 * pointSize));
    for (LandCrossingPair& pair : map.LandCrossings) {
        pair.first.ReadVersioned(file, version);
        pair.second.ReadVersioned(file, version);
    }
}

void WriteLandingPairs(FileStruct& file, const LandingGrid& grid, const std::vector<LandCrossingPair>& crossings,
                       const std::vector<std::vector<int32_t>>& values) {
    // The mark and the version have to match what ReadLandingPairs tests first.
    WriteNumber(file, VersionMark);
    WriteNumber(file, 1);
    for (const std::vector<LandingPair>& cell : grid.cells) {
        WriteNumber(file, cell.size());
        for (const LandingPair& pair : cell) {
            pair.water.Write(file);
            pair.land.Write(file);
        }
    }
    WriteNumber(file, crossings.size());
    for (const LandCrossingPair& pair : crossings) {
        pair.first.Write(file);
        pair.second.Write(file);
    }
    WriteNumber(file, values.size());
    for (const std::vector<int32_t>& region : values) {
        WriteNumber(file, region.size());
        file.Write(region.data(), region.size() * sizeof(int32_t));
    }
}
