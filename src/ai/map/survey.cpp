/*
 * Builds the whole survey in its constructor: the main ocean, the region and terrain of each
 * pixel, and the coarse cells. The order is fixed, as the pixels need the number of the main
 * ocean, the lists of cities need the region count that the pixels give, and the cells need both.
 * The cells first gather the land of each region, then the reach to other regions by distance
 * band, then the weights of orbits. Once built, the reach can be interpolated at a place between
 * cells.
 */
#include "ai/map/survey.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "core/text/text_format.h"
#include "core/threads/parallel.h"
#include "core/threads/thread_settings.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"

namespace {

constexpr size_t ConnectionAreaCount = 0x10000;

// Without a region raster the ownership raster stands in, and without that an empty one. Cells
// with sharers get NoRegion as their owner, so later steps treat them as nobody's ground.
std::unique_ptr<EncodedMapRaster> MakeRegionOwners(const MapStruct& map) {
    RasterReader regions = map.RegionRaster.Read(), shared = map.RegionShareRaster.Read();
    if (!regions) return map.OwnershipRaster ? map.OwnershipRaster.Copy() : std::make_unique<EncodedMapRaster>();
    return CombineRasters(*regions, shared.Get(), [](int32_t region, int32_t sharers) {
        return sharers ? EncodeCellOwner(region, NoRegion) : region;
    });
}

std::unique_ptr<EncodedMapRaster> CopyLayer(const MapStruct& map, int layer) {
    const PublishedRaster& raster = map.GetLayerRaster(layer);
    return raster ? raster.Copy() : std::make_unique<EncodedMapRaster>();
}

// A band by the cosines of its ends, which a dot product is compared with.
struct BandCosines {
    float far, near;
};

std::vector<BandCosines> GetBandCosines(const std::vector<AIDistanceBand>& bands) {
    // Lies outside the range of cosines, so rounding can't cut a band that starts at 0 or reaches
    // the far side of the globe: a dot product of 1.0000001 is still below 2.
    constexpr float beyondAll = 2;
    std::vector<BandCosines> cosines;
    for (const AIDistanceBand& band : bands) {
        float far = float(band.maximum) * RadiansPerKm, near = float(band.minimum) * RadiansPerKm;
        cosines.push_back({far >= Pi ? -beyondAll : std::cos(far), near <= 0 ? beyondAll : std::cos(near)});
    }
    return cosines;
}

// The sums start at the first band's entry. A band whose maximum is too small ends the loop, while
// one whose minimum is too large is only passed over. With maxima of 500 and then 100, a distance
// of 300 can count for the first and stops at the second.
void AddToBands(const std::vector<BandCosines>& bands, float cosine, float amount, float* sums) {
    for (size_t band = 0; band < bands.size() && cosine >= bands[band].far; band++)
        if (cosine <= bands[band].near) sums[band] += amount;
}

// Turns a share of 0.00005 into 0 and 0.99995 into 1, which removes traces of rounding.
float SnapToEnds(float weight) {
    constexpr float tolerance = 0.0001f;
    return std::fabs(weight) < tolerance ? 0 : std::fabs(weight - 1) < tolerance ? 1 : weight;
}

}  // namespace

void RunWithProgress(const char* text, size_t steps, const std::function<void(size_t step)>& run) {
    std::atomic<size_t> done = 0;
    ParallelFor(0, steps, 1, [&](size_t first, size_t end) {
        for (size_t step = first; step < end; step++) {
            run(step);
            // The threads share the counter, so the percentage follows finished steps in whatever
            // order: the third of 8 gives 37. Only the main thread updates the loading screen.
            size_t percent = ++done * 100 / steps;
            if (IsMainThread()) ShowLoadingProgress(FormatText(text, percent).c_str());
        }
    });
}

// A region's land and people lie next to each other, so one fill clears both: with 2 bands, region
// 3 takes values 12 to 15.
void AIReach::ClearRegion(size_t region) { std::fill_n(values.begin() + region * m_bands * 2, m_bands * 2, 0.0f); }

// A place slightly to the east fixes direction 0, and each further direction turns the normal by
// 11.25 degrees. Sixteen of them make half a turn, which is enough because the opposite normal
// belongs to the same great circle.
Vec3 GetOrbitNormal(Vec2 place, int direction) {
    Vec3 centre = MapCoordsToVector(place.x, place.y), east = MapCoordsToVector(place.x + 1.0f / 4096, place.y);
    return RotateVec3Copy(PerpendicularAxis(centre, east), centre, float(direction) * Pi / AIMapCell::OrbitDirections);
}

// Members are set up in the order of their declaration, so the width can use the region raster. It
// is at least 32, which gives a height of 16 and one row of two cells. The survey keeps a
// reference to the map and pointers to its cities, so the map must outlive it.
AIMapSurvey::AIMapSurvey(const MapStruct& map, AIMapSettings settings)
    : map(map),
      settings(std::move(settings)),
      water(CopyLayer(map, WaterLayer)),
      land(CopyLayer(map, LandLayer)),
      regions(MakeRegionOwners(map)),
      width(std::max(regions->Width(), 2 * AIMapCell::Side)),
      height(width / 2),
      columns(width / AIMapCell::Side),
      rows(height / AIMapCell::Side) {
    ShowLoadingProgress("Allocating AI maps...");
    FindMainOcean();
    ReadPixels();
    citiesOfRegion.resize(regionCount);
    for (const auto& city : map.Cities) {
        // Goes by the pixel under the city, so a city on shared or unowned ground is in no list.
        int region = PixelAt({city->Position.mapX, city->Position.mapY}).region;
        if (region != NoRegion) citiesOfRegion[region].push_back(city.get());
    }
    BuildBigCells();
}

void AIMapSurvey::FindMainOcean() {
    waterOfArea.assign(ConnectionAreaCount, 0);
    for (int row = 0; row < water->Height(); row++)
        for (int column = 0; column < water->Width(); column++) {
            int32_t cell = water->SampleCell(column, row);
            if (DecodeCellTerrainClass(cell) == TerrainWater) waterOfArea[DecodeCellConnectionArea(cell)]++;
        }
    // A valid number from the settings is kept. Otherwise the area with the most water wins, the
    // lowest number on a tie, and 0 if there is no water.
    if (settings.WATER_SEGMENT < 0 || size_t(settings.WATER_SEGMENT) >= ConnectionAreaCount)
        settings.WATER_SEGMENT = int(std::ranges::max_element(waterOfArea) - waterOfArea.begin());
}

void AIMapSurvey::ReadPixels() {
    pixels.resize(size_t(width) * height);
    const int step = FixedMapSize / width;
    ParallelFor(0, height, 16, [&](size_t first, size_t end) {
        for (int row = int(first); row < int(end); row++)
            for (int column = 0; column < width; column++) {
                int x = column * step, y = row * step;
                int32_t sea = water->SampleFixed(x, y);
                Pixel& pixel = pixels[size_t(row) * width + column];
                // Capped before narrowing, so that a larger owner number can't wrap around to that
                // of a region.
                pixel.region = uint8_t(std::min(DecodeCellOwner(regions->SampleFixed(x, y)), NoRegion));
                pixel.land = DecodeCellTerrainClass(land->SampleFixed(x, y)) == TerrainLand;
                pixel.water = DecodeCellTerrainClass(sea) == TerrainWater;
                pixel.ocean = pixel.water && DecodeCellConnectionArea(sea) == settings.WATER_SEGMENT;
            }
    });
    // The highest region found plus one: regions 0 and 4 give 5, and those between simply have
    // empty lists.
    for (const Pixel& pixel : pixels)
        if (pixel.region != NoRegion) regionCount = std::max(regionCount, pixel.region + 1);
}

const AIMapSurvey::Pixel& AIMapSurvey::PixelAt(Vec2 place) const {
    RasterCell cell = MapToCell(place.x, place.y, width);
    return PixelAt(cell.column, cell.row);
}

bool AIMapSurvey::IsLandAround(Vec2 place) const {
    constexpr float room = 2;
    return water->AreaHasOnlyClasses(place.x, place.y + map.SHORE_VERTICAL_SHIFT / 4096.0f,
                                     (room + map.MIN_SHORE_DIST) / 4096, 1 << TerrainLand);
}

void AIMapSurvey::BuildBigCells() {
    // landOfRegion will hold pointers into this vector, so it mustn't be resized later.
    cells.resize(size_t(columns) * rows);
    landOfRegion.resize(regionCount);
    for (int column = 0; column < columns; column++) {
        ShowLoadingProgress(FormatText("Generating AI map cells... %d%% done.", column * 100 / columns).c_str());
        // Runs on one thread, as the cells append to shared lists, and ends before the reach is
        // computed, which reads the land of other cells.
        for (int row = 0; row < rows; row++) MeasureLand(column, row);
    }
    RunWithProgress("Computing AI cells reach... %d%% done.", rows,
                    [&](size_t row) { ComputeAIMapCellReachRow(int(row)); });
    // One after the other: a cell on a border takes part in several.
    for (int region = 0; region < regionCount; region++) {
        ShowLoadingProgress(
            FormatText("Computing satellite trajectories... %d%% done.", region * 100 / regionCount).c_str());
        ComputeSatelliteTrajectories(region);
    }
}

void AIMapSurvey::MeasureLand(int column, int row) {
    constexpr int side = AIMapCell::Side;
    AIMapCell& cell = cells[size_t(row) * columns + column];
    cell.Centre = PlaceOf(column * side + side / 2, row * side + side / 2);
    cell.CentreVector = MapCoordsToVector(cell.Centre.x, cell.Centre.y);
    for (int y = row * side; y < (row + 1) * side; y++) {
        float weight = std::cos(float(y - height / 2) * Pi / float(width));
        for (int x = column * side; x < (column + 1) * side; x++) {
            const Pixel& pixel = PixelAt(x, y);
            if (pixel.region == NoRegion) continue;
            Vec2 place = PlaceOf(x, y);
            if (DecodeCellTerrainClass(water->SampleAt(place.x, place.y)) != TerrainLand) continue;
            std::vector<LandInCell>& list = landOfRegion[pixel.region];
            // The pixels of a cell are visited together, so checking the last entry is enough to
            // keep one entry per region and cell.
            if (list.empty() || list.back().cell != &cell) list.push_back({&cell, 0});
            list.back().weight += weight;
        }
    }
}

void AIMapSurvey::ComputeAIMapCellReachRow(int row) {
    if (settings.bands.empty()) return;
    const std::vector<BandCosines> bands = GetBandCosines(settings.bands);
    for (AIMapCell& cell : std::span(cells).subspan(size_t(row) * columns, columns)) {
        cell.Reach = MakeEmptyReach();
        for (int region = 0; region < regionCount; region++) {
            if (std::ranges::count(landOfRegion[region], &cell, &LandInCell::cell)) continue;
            for (const LandInCell& other : landOfRegion[region])
                AddToBands(bands, DotVec3(cell.CentreVector, other.cell->CentreVector), other.weight,
                           &cell.Reach.Area(region, 0));
            for (const City* city : citiesOfRegion[region])
                AddToBands(bands, DotVec3(cell.CentreVector, city->Position.vector), float(city->Population.reference),
                           &cell.Reach.People(region, 0));
        }
    }
}

void AIMapSurvey::ComputeSatelliteTrajectories(int region) {
    const std::vector<LandInCell>& ground = landOfRegion[region];
    // The sine of a place's distance from the track is its dot product with the orbit's normal,
    // sign aside. The range is capped at a quarter turn, beyond which the sine would fall again.
    const float trackSine = std::sin(std::min(float(settings.SATELLITE_RANGE) * RadiansPerKm, Pi / 2));
    ParallelFor(0, ground.size(), 8, [&](size_t first, size_t end) {
        for (const LandInCell& over : std::span(ground).subspan(first, end - first))
            for (int direction = 0; direction < AIMapCell::OrbitDirections; direction++) {
                Vec3 normal = GetOrbitNormal(over.cell->Centre, direction);
                for (const LandInCell& seen : ground)
                    if (&seen == &over || std::fabs(DotVec3(normal, seen.cell->CentreVector)) < trackSine)
                        over.cell->OrbitWeight[direction] += seen.weight;
            }
    });
    float greatest = 0;
    for (const LandInCell& entry : ground) greatest = std::max(greatest, std::ranges::max(entry.cell->OrbitWeight));
    // A region without land has nothing to scale, and dividing by 0 is avoided. Otherwise sums of
    // 30 and 60 become 0.5 and 1.
    if (greatest <= 0) return;
    for (const LandInCell& entry : ground)
        for (float& weight : entry.cell->OrbitWeight) weight /= greatest;
}

void AIMapSurvey::InterpolateAIMapCellReach(Vec2 place, int ownRegion, AIReach& reach) const {
    constexpr int side = AIMapCell::Side;
    int x = int(std::lround(place.x * float(width))) % width, y = int(std::lround(place.y * float(height))) % height;
    int column = x / side, row = y / side;
    // The neighbour is on the side of the half that holds the place, around the globe if need be:
    // of 64 columns, column 0 has 63 to its left.
    int nextColumn = (column + (x % side < side / 2 ? columns - 1 : 1)) % columns;
    int nextRow = std::clamp(row + (y % side < side / 2 ? -1 : 1), 0, rows - 1);  // at a pole the cell itself
    const AIMapCell& own = cells[size_t(row) * columns + column];
    const AIMapCell& beside = cells[size_t(row) * columns + nextColumn];
    const AIMapCell& beyond = cells[size_t(nextRow) * columns + column];

    // Distances from the cell's centre, measured in cells. A place 0.25 of a cell to the east and
    // 0.125 to the south takes 0.625 from its own cell, so the shares add up to 1.
    float besideShare = SnapToEnds(std::fabs(place.x - own.Centre.x) * float(columns));
    float beyondShare = SnapToEnds(std::fabs(place.y - own.Centre.y) * float(rows));
    float ownShare = 1 - besideShare - beyondShare;
    // SetEach walks through the target's values and reads the same positions in the cells, so the
    // reach passed in must have their size, as MakeEmptyReach gives it.
    reach.SetEach([&](float a, float b, float c) { return ownShare * a + besideShare * b + beyondShare * c; },
                  own.Reach, beside.Reach, beyond.Reach);
    // NoRegion is not below the region count, so nothing is cleared for unowned ground.
    if (ownRegion < regionCount) reach.ClearRegion(ownRegion);
}
