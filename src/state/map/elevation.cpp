/*
 * Tracks the terrain height under a place and lets a second, shown height glide after it.
 * SampleElevation sets the goal when the place enters another cell, and StepElevationSample then
 * closes the gap by a limited step for the ticks that passed. TerrainElevationFromCell turns
 * raster numbers into altitudes.
 */
#include "state/map/elevation.h"

#include <algorithm>
#include <cmath>

#include "state/map/raster.h"

bool SampleElevation(const EncodedMapRaster* heights, float mapX, float mapY, ElevationSample& sample) {
    if (!heights) {
        sample = {0, 0, 0, 0};
        return false;
    }
    RasterCell cell = heights->NormalisedToCell(mapX, mapY);
    if (cell.column == sample.x && cell.row == sample.y) return false;
    // Must be read before x is overwritten; on the first sample the shown height jumps straight to
    // the goal.
    bool first = sample.x == -1;
    sample.x = int16_t(cell.column);
    sample.y = int16_t(cell.row);
    sample.height = int16_t(std::min(heights->SampleAt(mapX, mapY), INT16_MAX));
    if (first) sample.shown = sample.height;
    return true;
}

void StepElevationSample(ElevationSample& sample, int64_t ticks) {
    constexpr int64_t StepPerTick = 5;
    // Three ticks allow a step of 15, so a gap of 100 shrinks to 85 and a gap of 10 closes. Even 0
    // ticks count as one.
    int64_t way = sample.height - sample.shown, step = StepPerTick * std::clamp<int64_t>(ticks, 1, UINT16_MAX);
    sample.shown = int16_t(sample.shown + std::clamp(way, -step, step));
}

// The curve is steep: 40960 gives 1000, but half of that only about 138. Numbers of 0 or less are
// level ground.
float TerrainElevationFromCell(int value) { return value <= 0 ? 0 : 1000 * std::pow(float(value) / 40960, 20.0f / 7); }
