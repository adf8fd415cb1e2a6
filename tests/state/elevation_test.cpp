/*
 * Checks how a shown height follows the cell under a point: the first sample shows at once, later
 * ones are approached in steps, and a missing raster gives 0.
 */
#include "state/map/elevation.h"

#include <gtest/gtest.h>

#include "state/map/raster.h"

TEST(Elevation, WalksToTheNextCellsHeight) {
    std::vector<int32_t> cells(8 * 4, 300);
    cells[8 + 3] = 400;
    auto heights = EncodedMapRaster::FromCells(8, cells);
    ElevationSample sample;
    EXPECT_TRUE(SampleElevation(heights.get(), 0.3f, 0.3f, sample));
    EXPECT_EQ(sample.shown, 300);  // at once, the first time
    EXPECT_FALSE(SampleElevation(heights.get(), 0.31f, 0.31f, sample));
    EXPECT_TRUE(SampleElevation(heights.get(), 0.4f, 0.3f, sample));
    // A step of 0 still moves by 5, so 19 steps go from 300 to 395. The next could move 15 but
    // stops at the target, 400.
    for (int i = 0; i < 19; i++) StepElevationSample(sample, 0);
    EXPECT_EQ(sample.shown, 395);
    StepElevationSample(sample, 3);
    EXPECT_EQ(sample.shown, 400);
    SampleElevation(heights.get(), 0.3f, 0.3f, sample);
    StepElevationSample(sample, 4);
    EXPECT_EQ(sample.shown, 380);
    SampleElevation(nullptr, 0.3f, 0.3f, sample);
    EXPECT_EQ(sample.shown, 0);
}

TEST(Elevation, GrowsFasterThanTheCellsNumbers) {
    EXPECT_FLOAT_EQ(TerrainElevationFromCell(40960), 1000);
    EXPECT_NEAR(TerrainElevationFromCell(20480), 138, 0.1);
    EXPECT_EQ(TerrainElevationFromCell(-3), 0);
}
