#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "ai/map/settings.h"
#include "state/map/raster.h"

struct City;

// By region and distance band: how much land and how many people of the region lie in the band around a place.
class AIReach {
  public:
    AIReach() = default;
    AIReach(size_t regions, size_t bands)
        : values((regions * bands * 2 + AtOnce - 1) / AtOnce * AtOnce), m_bands(bands) {}

    float& Area(size_t region, size_t band) { return values[region * m_bands * 2 + band]; }
    float& People(size_t region, size_t band) { return values[(region * 2 + 1) * m_bands + band]; }
    float Area(size_t region, size_t band) const { return values[region * m_bands * 2 + band]; }
    float People(size_t region, size_t band) const { return values[(region * 2 + 1) * m_bands + band]; }
    void ClearRegion(size_t region);

    // Each value from those of others at the same place. The processor takes so many side by side.
    static constexpr size_t AtOnce = 8;
    template <class Function, class... Others>
    void SetEach(Function&& value, const Others&... others) {
        for (size_t i = 0; i < values.size(); i += AtOnce) {
            std::array<float, AtOnce> made;
            for (size_t k = 0; k < AtOnce; k++) made[k] = value(others.values[i + k]...);
            std::copy(made.begin(), made.end(), &values[i]);
        }
    }

    std::vector<float> values;

  private:
    size_t m_bands = 0;
};

// A square of the coarse grid.
struct AIMapCell {
    static constexpr int Side = 16;  // pixels
    static constexpr int OrbitDirections = 16;

    Vec2 Centre;
    Vec3 CentreVector;
    AIReach Reach;                                     // of the regions that have no land here
    std::array<float, OrbitDirections> OrbitWeight{};  // how much of its region an orbit over the centre sees, 0 to 1
};

// The normal of the orbit that passes over a place in one of the directions.
Vec3 GetOrbitNormal(Vec2 place, int direction);

// The map as the making of the computer players' places looks at it: pixel by pixel, and in coarse cells.
struct AIMapSurvey {
    AIMapSurvey(const MapStruct& map, AIMapSettings settings);

    const MapStruct& map;
    AIMapSettings settings;  // with the main ocean found
    std::unique_ptr<EncodedMapRaster> water, land;
    std::unique_ptr<EncodedMapRaster> regions;  // as owners; none where regions share the ground
    int width, height;
    int regionCount = 0;
    std::vector<int64_t> waterOfArea;  // pixels by connection area

    struct Pixel {
        uint8_t region;
        bool land, water, ocean;
    };
    std::vector<Pixel> pixels;
    const Pixel& PixelAt(int column, int row) const { return pixels[size_t(row) * width + column]; }
    const Pixel& PixelAt(Vec2 place) const;
    Vec2 PlaceOf(int column, int row) const { return {float(column) / width, float(row) / height}; }

    int columns, rows;
    std::vector<AIMapCell> cells;
    struct LandInCell {
        AIMapCell* cell;
        float weight;
    };
    std::vector<std::vector<LandInCell>> landOfRegion;
    std::vector<std::vector<const City*>> citiesOfRegion;

    AIReach MakeEmptyReach() const { return AIReach(regionCount, settings.bands.size()); }
    // Between the three nearest cells; the place's own region gets none.
    void InterpolateAIMapCellReach(Vec2 place, int ownRegion, AIReach& reach) const;
    // Room for a building: land all around.
    bool IsLandAround(Vec2 place) const;

  private:
    void ReadPixels();
    void FindMainOcean();
    void BuildBigCells();
    void MeasureLand(int column, int row);
    void ComputeAIMapCellReachRow(int row);
    void ComputeSatelliteTrajectories(int region);
};

// Runs the steps side by side. The loading screen shows the text, which takes the percentage done.
void RunWithProgress(const char* text, size_t steps, const std::function<void(size_t step)>& run);
