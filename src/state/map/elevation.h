#pragma once

#include <cstdint>

class EncodedMapRaster;

// The ground's height under a unit, in the numbers of the height raster. The shown one walks towards the cell's, so
// that units don't jump from cell to cell.
struct ElevationSample {
    int16_t x = -1, y = 0;  // the cell; x is -1 before the first sample
    int16_t height = 0;
    int16_t shown = 0;
};

// True when the place lies in another cell than before. Without a raster the ground is flat.
bool SampleElevation(const EncodedMapRaster* heights, float mapX, float mapY, ElevationSample& sample);
// Once a frame, with the ticks that passed since the last one.
void StepElevationSample(ElevationSample& sample, int64_t ticks);
// In the unit of altitudes.
float TerrainElevationFromCell(int value);
